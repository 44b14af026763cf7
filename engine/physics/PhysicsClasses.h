#pragma once

namespace vexil {

/// Puts the physics manager, the rigid body, the colliders and the constant force on the class list.
void UsePhysicsClasses();

}  // namespace vexil
