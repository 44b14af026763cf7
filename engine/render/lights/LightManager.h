#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/graphics/device/GfxTypes.h"

namespace vexil {

class Light;
struct VisibleNode;

/// The lights of one object, the most important first.
struct VertexLights {
    std::span<const Light* const> Get() const { return {lights.data(), count}; }
    /// In any order: the device adds them up.
    bool HasSameLights(const VertexLights& other) const;
    /// Gives them to the device and switches its other lights off. May reset the world matrix.
    void SetupVertexLights() const;

    std::array<const Light*, kMaxVertexLights> lights{};
    size_t count = 0;
};

/// The enabled lights of a level.
class LightManager {
public:
    /// Takes the first free slot.
    void AddLight(Light& light);
    void RemoveLight(const Light& light);
    /// Free slots are null.
    std::span<Light* const> GetSlots() const { return m_Slots; }

    /// As many as the device can handle of the lights that reach an object. Of two that are equally important, the one
    /// in the earlier slot wins.
    VertexLights FindVertexLightsForObject(const VisibleNode& object, bool isLightmapped) const;

private:
    std::vector<Light*> m_Slots;
};

}  // namespace vexil
