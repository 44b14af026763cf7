/*
 * Keeps the list of enabled elements and tests points against their rectangles. Without a camera,
 * `HitTest` tries each on-screen camera whose layer shows the element, and turns to the window
 * only if there is none.
 */
#include "engine/gui/GUIElement.h"

#include "engine/gui/GUILayer.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/scene/Transform.h"

namespace vexil {
namespace {

List<GUIElement> gEnabledElements;

}  // namespace

const List<GUIElement>& GUIElement::GetEnabledElements() {
    return gEnabledElements;
}

void GUIElement::AddToManager() {
    // The link is a member of the element, so it can be taken out without a search.
    gEnabledElements.push_back(m_EnabledLink);
}

bool GUIElement::HitTest(Vector2f point, Camera* camera) {
    if (camera) return Covers(point, camera);
    // In a split screen, each player's buttons lie in a viewport of their own.
    bool isShown = false;
    for (const PPtr<Camera> reference : GetRenderManager().GetOnscreenCameras()) {
        Camera* viewer = reference.GetIfLoaded();
        const auto* layer = viewer ? viewer->FindComponent<GUILayer>() : nullptr;
        if (!layer || !layer->Shows(*this)) continue;
        const Rectf viewport = viewer->GetScreenViewportRect();
        // With a viewport that starts at x = 800, a window point at 900 is tested as 100.
        if (Covers(point - Vector2f{viewport.x, viewport.y}, viewer)) return true;
        isShown = true;
    }
    // An element that was shown but missed is not tried against the whole window, where it is not
    // drawn.
    return !isShown && Covers(point, nullptr);
}

bool GUIElement::Covers(Vector2f point, Camera* camera) {
    const Rectf rect = GetScreenRect(camera);
    // A mirrored rectangle with x = 50 and width -20 becomes 30 to 50.
    const auto [left, right] = std::minmax({rect.x, rect.GetXMax()});
    const auto [bottom, top] = std::minmax({rect.y, rect.GetYMax()});
    return Rectf{left, bottom, right - left, top - bottom}.Contains(point);
}

const Transform& GUIElement::GetTransform() const {
    return *FindComponent<Transform>();
}

Vector2f GUIElement::GetViewportSize(Camera* camera) {
    const Rectf rect = camera ? camera->GetScreenViewportRect() : GetRenderManager().GetWindowRect();
    return {rect.width, rect.height};
}

}  // namespace vexil
