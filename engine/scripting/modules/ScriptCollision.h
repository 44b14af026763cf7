#pragma once

#include "engine/physics/Collision.h"
#include "engine/physics/ControllerColliderHit.h"

namespace vexil {

/// The managed `Collision` that a script's collision message is given.
ManagedObject* CreateScriptCollision(const Collision& collision);

/// The same for "OnControllerColliderHit". Null while the scripting API is not loaded.
ManagedObject* CreateScriptControllerHit(const ControllerColliderHit& hit);

}  // namespace vexil
