#pragma once

#include "base/Log.h"

namespace vexil {

/// The `LogCallback` that hands each entry to the handler that a script has registered.
void ForwardLogToScripts(const std::string& message, const std::string& stack, LogType type);

}  // namespace vexil
