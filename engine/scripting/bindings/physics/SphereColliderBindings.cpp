/*
 * Lets scripts set the center of a sphere collider, and both read and set its radius.
 */
#include "engine/physics/colliders/SphereCollider.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterSphereColliderBindings() {
    InternalCalls calls("SphereCollider");
    calls.AddSetter<&SphereCollider::SetCenter>("center");
    calls.AddProperty<&SphereCollider::GetRadius, &SphereCollider::SetRadius>("radius");
}

}  // namespace vexil
