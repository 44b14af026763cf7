/*
 * Keeps the flares in slots and, for each camera, a fade value per slot. RenderFlares first lets
 * UpdateVisibility move the camera's fades by what IsInSight finds, then draws the flares whose
 * fade is above zero. Deleting a flare empties its slot without shifting the others, so their
 * handles stay valid, and AddFlare fills the first empty slot before it appends one.
 */
#include "engine/render/effects/FlareManager.h"

#include <algorithm>

#include "engine/graphics/material/Material.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/render/effects/Flare.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

constexpr float kFadeInPerSecond = 3;
constexpr float kFadeOutPerSecond = 1.5f;
constexpr float kDirectionalRayLength = 10000;

bool IsInSight(const FlareEntry& entry, const Camera& camera) {
    const Vector3f eye = camera.GetPosition();
    const Vector3f view = camera.WorldToViewportPoint(entry.isDirectional ? eye + entry.position : entry.position);
    if (!(view.x > 0 && view.x < 1 && view.y > 0 && view.y < 1)) return false;
    if (!entry.isDirectional && !(view.z < camera.GetSettings().farClip)) return false;

    const Vector3f ray = entry.isDirectional ? entry.position * -kDirectionalRayLength : entry.position - eye;
    GameManager* physics = GetManagerFromContext(kPhysicsManagerIndex);
    // Without a physics manager nothing can hide the flare.
    return !physics ||
           !physics->RaycastAny(eye, NormalizeSafe(ray, Vector3f::kZAxis), Magnitude(ray), ~entry.ignoreLayers);
}

/// A directional light has no place, so its flare is drawn just behind the near plane.
Vector3f GetCameraSpacePoint(const FlareEntry& entry, const Camera& camera) {
    const Matrix4x4f& toCamera = camera.GetWorldToCameraMatrix();
    // MultiplyVector3 leaves out the camera's position, as a direction needs. With the near plane
    // at 0.3, a unit direction ends 0.6 from the camera; DrawElements scales with depth, so being
    // this close does not enlarge the flare on screen.
    return entry.isDirectional ? toCamera.MultiplyVector3(entry.position * (-2 * camera.GetSettings().nearClip))
                               : toCamera.MultiplyPoint3(entry.position);
}

}  // namespace

FlareManager& GetFlareManager() {
    static FlareManager manager;
    return manager;
}

size_t FlareManager::AddFlare() {
    const size_t handle =
        std::ranges::find(m_Entries, false, &std::optional<FlareEntry>::has_value) - m_Entries.begin();
    if (handle == m_Entries.size()) m_Entries.emplace_back();
    m_Entries[handle].emplace();
    for (auto& [camera, visibilities] : m_Visibilities) {
        // A reused slot may still hold the fade of its former flare. Shorter lists get their zero
        // when UpdateVisibility next resizes them.
        if (handle < visibilities.size()) visibilities[handle] = 0;
    }
    return handle;
}

void FlareManager::RemoveCamera(const Camera& camera) {
    m_Visibilities.erase(camera.GetInstanceID());
}

void FlareManager::UpdateVisibility(const Camera& camera, std::vector<float>& visibilities) const {
    visibilities.resize(m_Entries.size());
    for (size_t handle = 0; handle < m_Entries.size(); ++handle) {
        const std::optional<FlareEntry>& entry = m_Entries[handle];
        if (!entry || !(entry->layerMask & ~entry->ignoreLayers)) continue;
        const float rate = IsInSight(*entry, camera) ? kFadeInPerSecond : -kFadeOutPerSecond;
        // In a frame of 0.02 s a flare in sight gains 0.06 and a hidden one loses 0.03. The clamp
        // keeps a long-hidden flare from needing extra time to come back.
        visibilities[handle] = Clamp01(visibilities[handle] + rate * GetTimeManager().GetDeltaTime());
    }
}

void FlareManager::RenderFlares(const Camera& camera) {
    if (m_Entries.empty()) return;
    std::vector<float>& visibilities = m_Visibilities[camera.GetInstanceID()];
    // Has to run before the loop, which indexes the fades by handle and needs one for each entry.
    UpdateVisibility(camera, visibilities);

    const CameraSpaceScope cameraSpace;
    for (size_t handle = 0; handle < m_Entries.size(); ++handle) {
        const std::optional<FlareEntry>& entry = m_Entries[handle];
        const Flare* flare = entry && visibilities[handle] > 0 ? entry->flare.Dereference() : nullptr;
        Material* material = flare ? GetBuiltinShaderMaterial("Internal-Flare.shader") : nullptr;
        if (!material) continue;

        ShaderLang::GetBuiltinParams().AssignTexture("_FlareTexture", flare->GetTexture());
        if (const ChannelAssigns* bindings = material->SetPass(0)) {
            // A fade of 0.5 on a brightness of 0.8 draws as 0.4, so fading also shrinks the
            // elements that zoom.
            flare->DrawElements(GetCameraSpacePoint(*entry, camera), visibilities[handle] * entry->brightness,
                                entry->color, *bindings);
        }
    }
}

}  // namespace vexil
