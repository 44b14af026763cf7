#pragma once

#include "engine/network/calls/NetworkMessageInfo.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"

// Runs a call from another player on a script. The method's parameters say how the arguments are read:
//
//     bool                                one bit
//     int, float, NetworkPlayer           32 bits
//     Vector3, Quaternion                 their floats
//     NetworkViewID, string               their compact forms; of a text only the first 4095 bytes
//     byte[]                              a 32-bit length and the bytes
//     NetworkMessageInfo                  nothing: it describes the call
//
// `view` is the context of what is logged.

namespace vexil {

/// Tries the scripts in order until one has run the method. `arguments` stands at the first of them.
bool InvokeRPCOnScripts(GameObject& gameObject, std::string_view name, const BitStream& arguments,
                        const NetworkMessageInfo& info, InstanceID view);

enum class RPCLookup { kRefused = -1, kAbsent = 0, kFound = 1 };

/// A refusal, such as for a method without the `RPC` attribute, is logged.
RPCLookup FindRPCMethod(Component& component, std::string_view name, MonoMethod*& method, InstanceID view);

/// False if the arguments do not fit the method, which is then not called, or if it throws.
bool UnpackAndInvoke(MonoBehaviour& script, MonoMethod* method, BitStream& arguments, const NetworkMessageInfo& info,
                     InstanceID view);

}  // namespace vexil
