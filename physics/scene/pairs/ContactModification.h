#pragma once

#include "physics/dynamics/DynHandle.h"
#include "physics/scene/UserCallbacks.h"

namespace ph {

/// Shows one low-level contact to the user and writes back what was changed.
void invokeContactModify(DynHandle contact, PhUserContactModify& user, const PhShape* shape0, const PhShape* shape1);

}  // namespace ph
