/*
 * Lets scripts set the center and the size of a box collider, through the collider's own setters.
 */
#include "engine/physics/colliders/BoxCollider.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterBoxColliderBindings() {
    InternalCalls calls("BoxCollider");
    calls.AddSetter<&BoxCollider::SetCenter>("center");
    calls.AddSetter<&BoxCollider::SetSize>("size");
}

}  // namespace vexil
