/*
 * Calls script methods in two ways: by a name looked up on each script of a game object, or by a
 * method already found for an engine message. The upward and downward sends go through
 * SendMessageToScripts for one game object at a time and join the answers. A called script may
 * destroy game objects, so both hold a PPtr and test it before they go on. Engine messages have
 * their native data turned into a managed argument, which must fit the method's first parameter
 * before the call is made.
 */
#include "engine/scripting/messages/ScriptMessages.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/scene/ComponentWalk.h"
#include "engine/scene/Transform.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/modules/ScriptCollision.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/ManagedCalls.h"

namespace vexil {
namespace {

GameObject* FindParentObject(const GameObject& gameObject) {
    const Transform* transform = gameObject.FindComponent<Transform>();
    const Transform* parent = transform ? transform->GetParent() : nullptr;
    return parent ? parent->GetGameObject() : nullptr;
}

// Data types without a case of their own are taken as engine objects and passed as their wrappers.
// An integer for a parameter of a reference type, such as object, is boxed as a plain int.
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
    // An inactive game object only leaves itself out: SendMessageUpwards still goes on to its
    // parent, and BroadcastMessage to its children.
    if (!gameObject.IsActive()) return false;

    bool received = false;
    ComponentWalk walk(gameObject);
    while (auto* behaviour = static_cast<MonoBehaviour*>(walk.NextScript())) {
        if (MonoMethod* method = behaviour->FindMethodByName(name)) {
            behaviour->InvokeMethodWithArgument(method, argument);
            received = true;
        }
    }
    return received;
}

bool SendMessageUpwards(GameObject& gameObject, std::string_view name, MonoObject* argument) {
    bool received = false;
    for (GameObject* target = &gameObject; target;) {
        const PPtr<GameObject> survivor = target;
        received |= SendMessageToScripts(*target, name, argument);
        // The parent is read after the scripts have run, so a script that moves the game object
        // under another parent changes the rest of the path. If the object is gone, the climb ends
        // here.
        target = survivor.GetIfLoaded() ? FindParentObject(*target) : nullptr;
    }
    return received;
}

bool BroadcastMessage(GameObject& gameObject, std::string_view name, MonoObject* argument) {
    const PPtr<GameObject> survivor = &gameObject;
    bool received = SendMessageToScripts(gameObject, name, argument);
    if (!survivor.GetIfLoaded()) return received;

    for (const PPtr<GameObject> reference : ListChildObjects(gameObject)) {
        // Each reference is resolved just before its turn, so a child destroyed by the scripts of
        // an earlier one is passed over.
        if (GameObject* child = reference.GetIfLoaded()) received |= BroadcastMessage(*child, name, argument);
    }
    return received;
}

void DeliverEngineMessage(MonoBehaviour& behaviour, MonoMethod* method, const MessageData& data) {
    // A method that takes nothing is called without its data, and no managed argument is built for
    // it.
    if (GetParameterCount(method) == 0) {
        behaviour.CallMethod(method);
        return;
    }

    MonoClass* parameter = GetParameterClass(method, 0);
    MonoObject* argument = ToManagedArgument(data, parameter);
    // Null fits any reference type but no value type. A message without data thus reaches a method
    // that takes a string, while one that takes an int ends in the error below.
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
