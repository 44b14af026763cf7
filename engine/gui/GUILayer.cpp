/*
 * Gathers the enabled elements that the camera sees, sorts them and has them draw themselves in
 * that order, so that later ones cover earlier ones.
 */
#include "engine/gui/GUILayer.h"

#include <algorithm>

#include "engine/gui/GUIElement.h"
#include "engine/render/camera/Camera.h"
#include "engine/scene/Transform.h"

namespace vexil {

bool GUILayer::Shows(const GUIElement& element) const {
    return GetEnabled() && (FindComponent<Camera>()->GetCullingMask() & element.GetGameObject()->GetLayerMask());
}

void GUILayer::Render() {
    Camera& camera = *FindComponent<Camera>();

    m_DrawOrder.clear();
    for (GUIElement& element : GUIElement::GetEnabledElements()) {
        if (!Shows(element)) continue;
        const float z = element.GetTransform().GetLocalPosition().z;
        const InstanceID id = element.GetInstanceID();
        // A NaN would break the ordering that `std::sort` relies on. At equal z, the IDs 4, 10, -2
        // and -6 are drawn in just this order.
        m_DrawOrder.push_back({std::isnan(z) ? 0 : z, id < 0, std::abs(id), &element});
    }
    std::sort(m_DrawOrder.begin(), m_DrawOrder.end());
    for (const Entry& entry : m_DrawOrder) entry.element->RenderGUIElement(camera);
}

}  // namespace vexil
