#pragma once

#include "engine/physics/Collision.h"

namespace vexil {

/// The managed `Collision` that a script's collision message is given.
ManagedObject* CreateScriptCollision(const Collision& collision);

}  // namespace vexil
