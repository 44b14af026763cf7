#pragma once

#include "physics/dynamics/DynHandle.h"
#include "physics/scene/UserCallbacks.h"

namespace ph {

class Shape;

/// Shows one low-level contact to the user and writes back what was changed. False when the contact is gone
/// afterwards, like all others of its pair: the user put one of the bodies to sleep.
bool invokeContactModify(DynHandle contact, PhUserContactModify& user, const Shape& shape0, const Shape& shape1);

}  // namespace ph
