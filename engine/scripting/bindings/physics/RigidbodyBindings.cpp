/*
 * Lets scripts move and rotate a rigidbody through its own methods, not by way of its transform.
 */
#include "engine/physics/Rigidbody.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterRigidbodyBindings() {
    InternalCalls calls("Rigidbody");
    calls.Add<&Rigidbody::MovePosition>("INTERNAL_CALL_MovePosition");
    calls.Add<&Rigidbody::MoveRotation>("INTERNAL_CALL_MoveRotation");
}

}  // namespace vexil
