#include "engine/gui/GUIElement.h"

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
    gEnabledElements.push_back(m_EnabledLink);
}

bool GUIElement::HitTest(Vector2f point, Camera* camera) {
    const Rectf rect = GetScreenRect(camera);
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
