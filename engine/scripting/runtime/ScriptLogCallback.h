#pragma once

#include "base/Log.h"

namespace vexil {

/// The `LogCallback` that hands each entry to the handler that a script has registered.
///
/// The engine logs in the middle of anything, and a handler may destroy anything. So the main thread's entries wait for
/// the end of the innermost internal call, or else of the frame. Only exceptions of scripts are handed over at once.
void ForwardLogToScripts(const std::string& message, const std::string& stack, LogType type);

/// Hands over what waits, unless a script is being read or the stack is nearly full.
void DeliverLogToScripts();

/// Stands on the stack for the length of an internal call, or while an exception is logged, and then delivers.
class LogDelivery {
public:
    LogDelivery() = default;
    LogDelivery(const LogDelivery&) = delete;
    ~LogDelivery() {
        if (s_IsDue) [[unlikely]]
            DeliverLogToScripts();
    }

private:
    friend void ForwardLogToScripts(const std::string& message, const std::string& stack, LogType type);
    friend void DeliverLogToScripts();

    static inline constinit thread_local bool s_IsDue = false;
};

}  // namespace vexil
