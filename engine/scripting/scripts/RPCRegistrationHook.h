#pragma once

#include <string_view>

namespace vexil {

/// Told of each method that has the `RPC` attribute, in order of name, when the methods of a script class are looked
/// up. That may be on the loading thread.
using RPCRegistrationHook = void (*)(std::string_view methodName);

/// Null in a player without the network layer.
inline RPCRegistrationHook gRPCRegistrationHook = nullptr;

}  // namespace vexil
