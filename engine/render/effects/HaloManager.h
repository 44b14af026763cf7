#pragma once

#include "base/math/Color.h"
#include "base/math/Vector3.h"
#include "engine/render/camera/RenderManager.h"

namespace vexil {

/// A soft glow around a point.
struct HaloEntry {
    Vector3f position;
    ColorRGBA32 color = {0, 0, 0, 255};
    float size = 1;  ///< Its radius, in world units.
    uint32_t layerMask = 1;
};

/// The halos of a level. Every camera draws them in one call, after the transparent queue, which would hide them.
class HaloManager final : public LevelGameManager, public Renderable {
    VEXIL_CLASS(HaloManager, LevelGameManager)

public:
    ~HaloManager() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    /// Gives the handle of a new halo. The other two ignore a handle that names none.
    int AddHalo();
    void UpdateHalo(int handle, const HaloEntry& halo);
    void DeleteHalo(int handle) { m_Halos.erase(handle); }

    void RenderRenderable(const Camera& camera) override;

private:
    std::map<int, HaloEntry> m_Halos;
};

/// Null between two levels.
inline HaloManager* FindHaloManager() {
    return static_cast<HaloManager*>(GetManagerFromContext(kHaloManagerIndex));
}

}  // namespace vexil
