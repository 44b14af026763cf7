#pragma once

#include <map>

#include "base/math/Rect.h"
#include "engine/object/ManagerTable.h"
#include "engine/object/PPtr.h"
#include "engine/render/camera/RenderObjectCall.h"

namespace vexil {

class Camera;

/// Something that every camera draws when its render loop reaches a certain queue.
class Renderable {
public:
    virtual void RenderRenderable(const Camera& camera) = 0;

protected:
    ~Renderable() = default;
};

/// The enabled cameras, in the order in which they render: by depth, and those of equal depth as they were added.
class RenderManager final : public GlobalGameManager {
    VEXIL_CLASS(RenderManager, GlobalGameManager)

public:
    using Renderables = std::multimap<int, Renderable*>;

    static void InitializeClass();

    /// Adding a camera again moves it to its proper place. While cameras render, both wait for the end of the pass.
    void AddCamera(Camera& camera);
    void RemoveCamera(Camera& camera);

    /// Once a frame, in this order: the cameras with a target texture, then the others.
    void RenderOffscreenCameras() { RenderCameraList(m_OffscreenCameras); }
    void RenderCameras();
    const std::vector<PPtr<Camera>>& GetOnscreenCameras() const { return m_OnscreenCameras; }

    /// The camera that is rendering or, between passes, rendered last. May be null.
    Camera* GetCurrentCamera() const { return m_CurrentCamera; }
    void SetCurrentCamera(Camera* camera) { m_CurrentCamera = camera; }

    /// The picture's size in pixels, as it is oriented now.
    const Rectf& GetWindowRect() const { return m_WindowRect; }
    void SetWindowRect(const Rectf& rect);

    void AddRenderable(Renderable& renderable, int queue) { m_Renderables.emplace(queue, &renderable); }
    void RemoveRenderable(const Renderable& renderable);
    /// By queue.
    const Renderables& GetRenderables() const { return m_Renderables; }

    /// It stays until its link is taken out of the list.
    void AddRenderObjectCall(RenderObjectCall& call) { m_RenderObjectCalls.push_back(call.link); }
    void InvokeOnRenderObjectCallbacks();

private:
    using CameraList = std::vector<PPtr<Camera>>;

    /// Paints the parts that no camera covers black, as they would show the frame before.
    void ClearUncoveredScreen();
    void RenderCameraList(const CameraList& cameras);
    void UpdateCameraLists(PPtr<Camera> camera, bool isAdded);

    CameraList m_OnscreenCameras;
    CameraList m_OffscreenCameras;
    bool m_IsRendering = false;
    std::vector<std::pair<PPtr<Camera>, bool>> m_DeferredChanges;  ///< Cameras, and whether each was added.

    Camera* m_CurrentCamera = nullptr;
    Rectf m_WindowRect = {0, 0, 128, 128};
    Renderables m_Renderables;
    List<RenderObjectCall> m_RenderObjectCalls;
};

inline RenderManager& GetRenderManager() {
    return GetManager<RenderManager>(kRenderManagerIndex);
}

/// Null before the global managers are loaded and after they are gone.
inline RenderManager* FindRenderManager() {
    return static_cast<RenderManager*>(GetManagerFromContext(kRenderManagerIndex));
}

}  // namespace vexil
