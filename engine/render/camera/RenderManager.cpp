#include "engine/render/camera/RenderManager.h"

#include <algorithm>

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/texture/CameraView.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/Viewport.h"

namespace vexil {
namespace {

std::optional<CameraView> DescribeCurrentCamera() {
    const Camera* camera = FindRenderManager() ? GetRenderManager().GetCurrentCamera() : nullptr;
    if (!camera) return std::nullopt;
    const PixelRect pixels = RoundRect(camera->GetScreenViewportRect());
    return CameraView{pixels.width, pixels.height, RoundRect(camera->GetRenderTargetRect()),
                      camera->GetProjectionMatrix()};
}

Camera* FindEnabled(PPtr<Camera> reference) {
    Camera* camera = reference.GetIfLoaded();
    return camera && camera->IsAddedToManager() ? camera : nullptr;
}

/// A destroyed camera stays listed until the end of the pass.
float GetDepth(PPtr<Camera> reference) {
    const Camera* camera = reference.GetIfLoaded();
    return camera ? camera->GetDepth() : 0;
}

}  // namespace

void RenderManager::InitializeClass() {
    SetCameraViewSource(DescribeCurrentCamera);
}

void RenderManager::AddCamera(Camera& camera) {
    UpdateCameraLists(&camera, true);
}

void RenderManager::RemoveCamera(Camera& camera) {
    UpdateCameraLists(&camera, false);
    if (m_CurrentCamera != &camera) return;

    const auto other =
        std::ranges::find_if(m_OnscreenCameras, [&](PPtr<Camera> candidate) { return candidate != &camera; });
    m_CurrentCamera = other != m_OnscreenCameras.end() ? other->GetIfLoaded() : nullptr;
}

void RenderManager::UpdateCameraLists(PPtr<Camera> camera, bool isAdded) {
    if (m_IsRendering) {
        m_DeferredChanges.emplace_back(camera, isAdded);
        return;
    }
    const Camera* added = isAdded ? camera.GetIfLoaded() : nullptr;
    CameraList& list = added && added->GetTargetTexture() ? m_OffscreenCameras : m_OnscreenCameras;
    // An edited camera keeps its place among those of its depth.
    if (added && std::ranges::count(list, camera) > 0 && std::ranges::is_sorted(list, {}, GetDepth)) return;

    std::erase(m_OnscreenCameras, camera);
    std::erase(m_OffscreenCameras, camera);
    if (!added) return;
    const auto deeper = std::ranges::find_if(list, [&](PPtr<Camera> reference) {
        const Camera* other = reference.GetIfLoaded();
        return other && other->GetDepth() > added->GetDepth();
    });
    list.insert(deeper, camera);
}

void RenderManager::RenderCameras() {
    ClearUncoveredScreen();
    RenderCameraList(m_OnscreenCameras);
}

void RenderManager::ClearUncoveredScreen() {
    const Camera* first = m_OnscreenCameras.empty() ? nullptr : FindEnabled(m_OnscreenCameras.front());
    if (first) {
        // One that does not clear the picture is meant to draw on what is there.
        const bool clears = first->GetSettings().clearFlags <= Camera::ClearFlags::kSolidColor;
        if (!clears || first->GetScreenViewportRect() == m_WindowRect) return;
    }
    GetGfxDevice().Clear(kClearColor, ColorRGBAf::kBlack);
}

void RenderManager::RenderCameraList(const CameraList& cameras) {
    m_IsRendering = true;
    for (const PPtr<Camera> reference : cameras) {
        // Scripts run while a camera culls, and may disable or destroy it.
        if (Camera* camera = FindEnabled(reference)) {
            m_CurrentCamera = camera;
            camera->Cull();
        }
        if (Camera* camera = FindEnabled(reference)) camera->Render();
    }
    m_IsRendering = false;
    // The last camera may have drawn into a texture, or left in the middle of its filters.
    RenderTexture::SetActive(nullptr);

    for (const auto& [camera, isAdded] : m_DeferredChanges) UpdateCameraLists(camera, isAdded);
    m_DeferredChanges.clear();
}

void RenderManager::SetWindowRect(const Rectf& rect) {
    m_WindowRect = rect;
    for (const PPtr<Camera> reference : m_OnscreenCameras) {
        if (Camera* camera = reference.GetIfLoaded()) camera->ResetAspect();
    }
}

void RenderManager::RemoveRenderable(const Renderable& renderable) {
    std::erase_if(m_Renderables, [&](const auto& entry) { return entry.second == &renderable; });
}

// Each goes back into the list just before its turn, so any of them may leave during any call.
void RenderManager::InvokeOnRenderObjectCallbacks() {
    List<RenderObjectCall> due;
    due.append(m_RenderObjectCalls);
    while (!due.empty()) {
        RenderObjectCall& next = due.front();
        AddRenderObjectCall(next);
        next.call(next.owner);
    }
}

}  // namespace vexil
