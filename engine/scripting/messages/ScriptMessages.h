#pragma once

#include <string_view>

#include "engine/scene/messages/MessageIdentifier.h"
#include "engine/scripting/runtime/Mono.h"

namespace vexil {

class GameObject;
class MonoBehaviour;

// Messages by method name. They reach the scripts of active game objects, disabled scripts too, and answer whether any
// had the method. `argument` may be null.

bool SendMessageToScripts(GameObject& gameObject, std::string_view name, MonoObject* argument);
/// To the game object, then to its ancestors.
bool SendMessageUpwards(GameObject& gameObject, std::string_view name, MonoObject* argument);
/// To the game object, then to its descendants, depth first.
bool BroadcastMessage(GameObject& gameObject, std::string_view name, MonoObject* argument);

/// Calls the script's method for one of the engine's messages, with the argument in managed form.
void DeliverEngineMessage(MonoBehaviour& behaviour, MonoMethod* method, const MessageData& data);

}  // namespace vexil
