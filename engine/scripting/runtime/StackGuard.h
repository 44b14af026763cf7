#pragma once

#include <cstdint>

#include "engine/object/ClassID.h"

namespace vexil {

/// Whether the calling thread has stack enough to enter a script; if not, that is logged with the `context` object.
///
/// The runtime turns an overflow in managed code into an exception, but one in the engine ends the process. So a
/// recursion that runs through the engine is cut off while there is still room.
bool CheckStackForScriptCall(InstanceID context);

/// The lowest stack address from which scripts may call the engine; 0 on a thread that never entered a script from it.
inline constinit thread_local uintptr_t gLowestInternalCall = 0;

/// Whether an internal call must be refused. The overflow of a recursion among scripts would else fall into it.
[[gnu::always_inline]] inline bool IsStackTooFullForInternalCall() {
    return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) < gLowestInternalCall;
}

}  // namespace vexil
