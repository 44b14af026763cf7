#pragma once

#include <map>
#include <optional>

#include "base/math/Color.h"
#include "base/math/Vector3.h"
#include "engine/object/PPtr.h"
#include "engine/scene/TagManager.h"

namespace vexil {

class Camera;
class Flare;

/// A light that causes a lens flare.
struct FlareEntry {
    static constexpr uint32_t kDefaultIgnoreLayers = 1u << kTransparentFXLayer | 1u << kIgnoreRaycastLayer;

    PPtr<Flare> flare{};
    Vector3f position{};  ///< For a directional one, the direction in which its light travels.
    bool isDirectional = false;
    float brightness = 0;
    ColorRGBAf color{};
    uint32_t layerMask = ~0u;
    uint32_t ignoreLayers = kDefaultIgnoreLayers;  ///< Colliders on these do not hide it.
};

/// All lens flares. For each camera a flare fades in while a ray reaches it, and out, at half the speed, while not.
class FlareManager {
public:
    /// Gives the handle of a new flare, which starts faded out.
    size_t AddFlare();
    void UpdateFlare(size_t handle, const FlareEntry& entry) { m_Entries[handle] = entry; }
    void DeleteFlare(size_t handle) { m_Entries[handle].reset(); }

    /// Advances the camera's fades by the frame's time and draws its flares.
    void RenderFlares(const Camera& camera);
    void RemoveCamera(const Camera& camera);

private:
    void UpdateVisibility(const Camera& camera, std::vector<float>& visibilities) const;

    std::vector<std::optional<FlareEntry>> m_Entries;         ///< By handle.
    std::map<InstanceID, std::vector<float>> m_Visibilities;  ///< For each camera, from 0 to 1 by handle.
};

FlareManager& GetFlareManager();

}  // namespace vexil
