/*
 * Lets scripts switch the collisions between two colliders off or on again, by way of the physics
 * manager.
 */
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/colliders/Collider.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterPhysicsBindings() {
    InternalCalls calls("Physics");
    calls.Add("IgnoreCollision",
              [](Collider& a, Collider& b, bool ignore) { GetPhysicsManager().IgnoreCollision(a, b, ignore); });
}

}  // namespace vexil
