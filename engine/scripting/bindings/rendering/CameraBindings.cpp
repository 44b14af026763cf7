/*
 * Registers the script calls of `Camera`: the main camera lookup, which needs no instance, the
 * field of view as a read-write property, and the projection of a world point to the screen.
 */
#include "engine/render/camera/Camera.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterCameraBindings() {
    InternalCalls calls("Camera");
    calls.Add<&FindMainCamera>("get_main");
    calls.AddProperty<&Camera::GetFieldOfView, &Camera::SetFieldOfView>("fieldOfView");
    calls.Add("INTERNAL_CALL_WorldToScreenPoint",
              [](Camera& self, const Vector3f& position) { return self.WorldToScreenPoint(position); });
}

}  // namespace vexil
