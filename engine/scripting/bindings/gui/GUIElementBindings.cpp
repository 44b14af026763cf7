/*
 * Lets scripts test whether a screen point hits a GUI element for a given camera; the z of the
 * point is dropped.
 */
#include "engine/gui/GUIElement.h"
#include "engine/render/camera/Camera.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterGUIElementBindings() {
    InternalCalls calls("GUIElement");
    calls.Add("INTERNAL_CALL_HitTest", [](GUIElement& self, const Vector3f& screenPosition, Camera* camera) {
        return self.HitTest({screenPosition.x, screenPosition.y}, camera);
    });
}

}  // namespace vexil
