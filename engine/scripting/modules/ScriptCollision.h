#pragma once

#include "engine/physics/messages/Collision.h"
#include "engine/physics/messages/ControllerColliderHit.h"

namespace vexil {

/// The managed `Collision` that a script's collision message is given.
ManagedObject* CreateScriptCollision(const Collision& collision);

/// The same for "OnControllerColliderHit". Null while the scripting API is not loaded.
ManagedObject* CreateScriptControllerHit(const ControllerColliderHit& hit);

}  // namespace vexil
