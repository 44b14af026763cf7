#pragma once

#include "base/Log.h"

namespace vexil {

/// The `LogCallback` that hands each entry to the handler that a script has registered.
void ForwardLogToScripts(const std::string& message, const std::string& stack, LogType type);

/// Whether that handler is running on this thread. The engine logs in the middle of any work, so nothing may be
/// deleted meanwhile.
bool IsInsideScriptLogCallback();

}  // namespace vexil
