#pragma once

namespace vexil {

/// Puts the physics manager, the rigid body, the colliders, the constant force and the hinge joint on the class list.
void UsePhysicsClasses();

}  // namespace vexil
