#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/object/ClassID.h"

namespace vexil {

/// Stands on the stack for the length of a call into a script, which may only be made if this is true.
///
/// The runtime turns an overflow in managed code into an exception, but one in the engine ends the process. So a
/// recursion that runs through the engine is cut off while there is still room, and that is logged with the `context`
/// object. If it branches, each branch is cut off, and there may be more of them than time. So after a few refusals all
/// internal calls throw until the outermost script call has returned. Of the thousands of exceptions in which such a
/// recursion may end, only the first few are logged.
class ScriptCallGuard {
public:
    explicit ScriptCallGuard(InstanceID context);
    ScriptCallGuard(const ScriptCallGuard&) = delete;
    ~ScriptCallGuard();

    explicit operator bool() const { return m_IsAllowed; }

private:
    bool m_IsAllowed;
};

/// Whether a script call would be allowed and have some stack to itself. Logs nothing.
bool HasRoomForScriptCall();

/// Stands on the stack while a script instantiates an object and that awakens. Throws a `ScriptException` if too many
/// do so inside each other: each level may add a whole hierarchy, so that a prefab which instantiates itself would fill
/// the memory before it filled the stack. Counts as a refusal.
class InstantiationGuard {
public:
    InstantiationGuard();
    InstantiationGuard(const InstantiationGuard&) = delete;
    ~InstantiationGuard();
};

/// Empty if the system does not tell.
std::span<std::byte> GetStackOfThread();

/// To be asked once for each exception that a script call ends in.
bool IsExceptionWorthLogging();

/// The lowest stack address from which scripts may call the engine; 0 on a thread that never entered a script from it.
inline constinit thread_local uintptr_t gLowestInternalCall = 0;

/// Whether an internal call must be refused. The overflow of a recursion among scripts would else fall into it.
[[gnu::always_inline]] inline bool IsStackTooFullForInternalCall() {
    return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) < gLowestInternalCall;
}

}  // namespace vexil
