#pragma once

#include <csignal>

namespace vexil {

/// The runtime throws a `StackOverflowException` if a script's own code runs into the end of the stack. But if its
/// native code does, mostly in an allocation, it ends the process. From this call on, the main thread gets the
/// exception then, too. Call it there once the runtime has started.
void ThrowOverflowsOfNativeCode();

/// Since such an overflow, nothing notices the next one.
inline constinit thread_local volatile std::sig_atomic_t gIsStackEndOpen = false;

void CloseStackEnd();

/// To be called whenever a script has returned to the engine.
inline void RestoreStackEnd() {
    if (gIsStackEndOpen) [[unlikely]]
        CloseStackEnd();
}

}  // namespace vexil
