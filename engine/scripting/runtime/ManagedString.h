#pragma once

#include <string>
#include <string_view>

#include "engine/scripting/runtime/Mono.h"

namespace vexil {

/// Reads `text` as UTF-8, zero characters included. Invalid text gives an empty string, never null.
MonoString* MonoStringNew(std::string_view text);

/// As UTF-8; empty for null.
std::string MonoStringToString(MonoString* text);

/// The UTF-16 units, in place; empty for null.
std::u16string_view GetStringUnits(MonoString* text);

}  // namespace vexil
