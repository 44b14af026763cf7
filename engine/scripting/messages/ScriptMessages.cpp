#include "engine/scripting/messages/ScriptMessages.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/scene/Transform.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/modules/ScriptCollision.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/ManagedCalls.h"

namespace vexil {
namespace {

// Receivers may destroy and move objects, so the walks hold references and look them up at every step.

Transform* FindTransform(PPtr<GameObject> reference) {
    const GameObject* gameObject = reference.GetIfLoaded();
    return gameObject ? gameObject->FindComponent<Transform>() : nullptr;
}

MonoObject* ToManagedArgument(const MessageData& data, MonoClass* parameter) {
    switch (data.type) {
        case MessageParameter::kInteger:
            // The integer may stand for an enumeration or a handle of the scripting API.
            return Box(mono_class_is_valuetype(parameter) ? parameter : mono_get_int32_class(), data.value.integer);
        case MessageParameter::kBoolean: return Box(mono_get_boolean_class(), data.value.boolean);
        case MessageParameter::kFloat: return Box(mono_get_single_class(), data.value.number);
        case MessageParameter::kManagedObject: return data.value.managed;
        case MessageParameter::kCollision:
            return CreateScriptCollision(*static_cast<const Collision*>(data.value.record));
        case MessageParameter::kNone: return nullptr;
        default: return GetOrCreateScriptWrapper(data.value.object);
    }
}

}  // namespace

bool SendMessageToScripts(GameObject& gameObject, std::string_view name, MonoObject* argument) {
    if (!gameObject.IsActive()) return false;

    bool received = false;
    const PPtr<GameObject> target = &gameObject;
    for (size_t i = 0; target.GetIfLoaded() && i < gameObject.GetComponentCount(); ++i) {
        if (gameObject.GetComponentClassIDAtIndex(i) != ClassID::kMonoBehaviour) continue;
        auto* behaviour = static_cast<MonoBehaviour*>(gameObject.GetComponentAtIndex(i));
        if (MonoMethod* method = behaviour ? behaviour->FindMethodByName(name) : nullptr) {
            behaviour->InvokeMethodWithArgument(method, argument);
            received = true;
        }
    }
    return received;
}

bool SendMessageUpwards(GameObject& gameObject, std::string_view name, MonoObject* argument) {
    const PPtr<GameObject> target = &gameObject;
    const bool received = SendMessageToScripts(gameObject, name, argument);

    const Transform* transform = FindTransform(target);
    const Transform* parent = transform ? transform->GetParent() : nullptr;
    return (parent && SendMessageUpwards(*parent->GetGameObject(), name, argument)) || received;
}

bool BroadcastMessage(GameObject& gameObject, std::string_view name, MonoObject* argument) {
    const PPtr<GameObject> target = &gameObject;
    bool received = SendMessageToScripts(gameObject, name, argument);

    const Transform* transform = FindTransform(target);
    for (size_t i = 0; transform && i < transform->GetChildCount(); ++i, transform = FindTransform(target)) {
        const Transform* child = transform->GetChild(i);
        if (child && BroadcastMessage(*child->GetGameObject(), name, argument)) received = true;
    }
    return received;
}

void DeliverEngineMessage(MonoBehaviour& behaviour, MonoMethod* method, const MessageData& data) {
    if (GetParameterCount(method) == 0) {
        behaviour.CallMethod(method);
        return;
    }

    MonoClass* parameter = GetParameterClass(method, 0);
    MonoObject* argument = ToManagedArgument(data, parameter);
    if (argument ? IsInstanceOf(argument, parameter) : !mono_class_is_valuetype(parameter)) {
        behaviour.CallMethod(method, {AsArgument(argument, parameter)});
        return;
    }
    LogError(
        Format("%s couldn't be called because the expected parameter %s doesn't match %s.",
               mono_method_get_name(method), argument ? mono_class_get_name(mono_object_get_class(argument)) : "null",
               mono_class_get_name(parameter)),
        behaviour.GetInstanceID());
}

}  // namespace vexil
