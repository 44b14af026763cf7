/*
 * Keeps the enabled lights in slots and picks for each object the strongest that reach it, as a
 * small sorted array that can be compared with another and sent to the device. The lights are not
 * owned, so each must be removed before it dies.
 */
#include "engine/render/lights/LightManager.h"

#include <algorithm>

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/render/culling/SceneNode.h"
#include "engine/render/lights/Light.h"

namespace vexil {

bool VertexLights::HasSameLights(const VertexLights& other) const {
    return std::ranges::is_permutation(Get(), other.Get());
}

void VertexLights::SetupVertexLights() const {
    GfxDevice& device = GetGfxDevice();
    // The lights are given in world space, so no object's matrix may apply to them. The caller
    // must set its own again afterwards.
    if (count > 0) device.SetWorldMatrix(Matrix4x4f::kIdentity);
    int index = 0;
    for (const Light* light : Get()) device.SetLight(index++, light->ComputeVertexLight());
    device.DisableLights(index);
}

void LightManager::AddLight(Light& light) {
    const auto freeSlot = std::ranges::find(m_Slots, nullptr);
    (freeSlot != m_Slots.end() ? *freeSlot : m_Slots.emplace_back()) = &light;
}

void LightManager::RemoveLight(const Light& light) {
    // Emptying the slot instead of erasing it keeps the other lights in place, and with them the
    // order that settles ties.
    std::ranges::replace(m_Slots, &light, nullptr);
}

VertexLights LightManager::FindVertexLightsForObject(const VisibleNode& object, bool isLightmapped) const {
    const auto limit = static_cast<size_t>(std::min(gGraphicsCaps.maxLights, kMaxVertexLights));
    VertexLights best;
    std::array<float, kMaxVertexLights> importances;

    for (const Light* light : m_Slots) {
        if (!light || !light->Affects(object, isLightmapped)) continue;
        const float importance = light->GetImportance(object.sceneNode->bounds.m_Center);

        // An insertion sort whose last place falls off the end.
        size_t place = best.count;
        best.count = std::min(best.count + 1, limit);
        // With a limit of 2 and importances 5 and 3, a new 4 starts at place 2, moves to 1 and
        // overwrites the 3.
        for (; place > 0 && importances[place - 1] < importance; --place) {
            if (place == limit) continue;
            importances[place] = importances[place - 1];
            best.lights[place] = best.lights[place - 1];
        }
        if (place == limit) continue;
        importances[place] = importance;
        best.lights[place] = light;
    }
    return best;
}

}  // namespace vexil
