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

const Transform& GUIElement::GetTransform() const {
    return *FindComponent<Transform>();
}

Vector2f GUIElement::GetViewportSize(Camera* camera) {
    const Rectf rect = camera ? camera->GetScreenViewportRect() : GetRenderManager().GetWindowRect();
    return {rect.width, rect.height};
}

}  // namespace vexil
