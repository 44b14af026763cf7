#pragma once

#include "engine/object/ClassID.h"

namespace vexil {

/// Whether the calling thread has stack enough to enter a script; if not, that is logged with the `context` object.
///
/// The runtime turns an overflow in managed code into an exception, but one in the engine ends the process. So a
/// recursion that runs through the engine is cut off while there is still room.
bool CheckStackForScriptCall(InstanceID context);

}  // namespace vexil
