#pragma once

#include <string>
#include <vector>

#include "engine/scripting/runtime/Mono.h"

// The internal calls that an assembly declares. The runtime binds them by name alone: it would pass garbage to a
// function that takes other values, and end the program where there is none.

namespace vexil {

std::vector<MonoMethod*> ListDeclaredCalls(MonoImage* image);

/// As it is bound, such as "VexilEngine.Object::get_name".
std::string GetFullCallName(MonoMethod* call);

/// Says how a call differs from the C++ function of its name; empty if it fits.
std::string DescribeMisfit(MonoMethod* call);

/// Has each call that doesn't fit throw when a script calls it. Not earlier: tools load a game's scripts without its
/// C++.
void RefuseMisfits(MonoImage* image);

}  // namespace vexil
