/*
 * Passes the concrete physics classes to one UseClass call as template arguments, which is why
 * their headers are pulled in here; a further kind of joint or collider would have to join that
 * list.
 */
#include "engine/physics/PhysicsClasses.h"

#include "engine/object/UseClass.h"
#include "engine/physics/ConstantForce.h"
#include "engine/physics/HingeJoint.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/BoxCollider.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/physics/colliders/MeshCollider.h"
#include "engine/physics/colliders/SphereCollider.h"

namespace vexil {

void UsePhysicsClasses() {
    UseClass<PhysicsManager, Rigidbody, BoxCollider, SphereCollider, MeshCollider, CharacterController, ConstantForce,
             HingeJoint>();
}

}  // namespace vexil
