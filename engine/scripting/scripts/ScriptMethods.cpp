/*
 * Finds the methods of a script class that the engine can call and keeps those whose signatures
 * fit. The constructor first collects instance methods by name, then passes the names marked as
 * RPCs to the hook, and last fills one table for the fixed names and one for the messages. Both
 * tables look their candidates up in the collected names, so that step has to come first. A
 * candidate goes through `ChooseFitting` with a check that answers an error text, and a slot
 * without a fitting method stays null.
 */
#include "engine/scripting/scripts/ScriptMethods.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/scripting/scripts/RPCRegistrationHook.h"

namespace vexil {
namespace {

// Each check answers the error that a method earns; empty if it fits.
using Check = std::string (*)(MonoMethod* method);

struct Parameter {
    MonoClass* klass;  ///< Null if the API lacks it.
    const char* name;
};

// The declared type may be broader than the argument, because the argument's class has to derive
// from it. A plain `object` fits even where the argument's class is null. The test for reference
// parameters looks at the whole method, not at the index.
bool Accepts(MonoMethod* method, int index, const Parameter& argument) {
    MonoClass* parameter = GetParameterClass(method, index);
    return !HasReferenceParameter(method) &&
           (parameter == mono_get_object_class() || IsSubclassOf(argument.klass, parameter));
}

std::string Ignored(MonoMethod* method, const std::string& reason) {
    return Format("%s.\n%s\nThe function will be ignored.", mono_method_get_name(method), reason.c_str());
}

std::string CheckOneParameter(MonoMethod* method, const Parameter& only) {
    if (GetParameterCount(method) != 1) return Ignored(method, "The function must have exactly 1 parameter.");
    if (Accepts(method, 0, only)) return {};
    return Ignored(method, Format("The function parameter has to be of type: %s", only.name));
}

std::string CheckTwoParameters(MonoMethod* method, const Parameter& first, const Parameter& second) {
    if (GetParameterCount(method) != 2) return Ignored(method, "The function must have exactly 2 parameters.");
    if (Accepts(method, 0, first) && Accepts(method, 1, second)) return {};
    return Ignored(method, Format("The function parameters have to of type: %s and %s", first.name, second.name));
}

std::string CheckNoParameters(MonoMethod* method) {
    return GetParameterCount(method) == 0 ? "" : Format("%s() can not take parameters.", mono_method_get_name(method));
}

// A wrong parameter count is reported before the return type, so a coroutine with parameters gets
// the parameter error. `Start` and `Main` use `CheckNoParameters` directly, which lets them be
// coroutines.
std::string CheckPlain(MonoMethod* method) {
    if (GetParameterCount(method) != 0 || !IsCoroutineMethod(method)) return CheckNoParameters(method);
    return Format("%s() can not be a coroutine.", mono_method_get_name(method));
}

std::string CheckRenderImage(MonoMethod* method) {
    const Parameter texture{GetCommonClasses().renderTexture, "RenderTexture"};
    return CheckTwoParameters(method, texture, texture);
}

Parameter MessageInfo() {
    return {GetCommonClasses().networkMessageInfo, "NetworkMessageInfo"};
}

std::string CheckSerializeNetworkView(MonoMethod* method) {
    const Parameter stream{GetCommonClasses().bitStream, "BitStream"};
    // The stream alone is enough. Any count but 1 goes on to the check for two, so a method with 0
    // or 3 parameters is told that it needs exactly 2.
    if (GetParameterCount(method) == 1) return CheckOneParameter(method, stream);
    return CheckTwoParameters(method, stream, MessageInfo());
}

std::string CheckNetworkInstantiate(MonoMethod* method) {
    return CheckOneParameter(method, MessageInfo());
}

/// In the order of `ScriptMethod`.
constexpr struct {
    const char* name;
    Check check;
} kFixedMethods[] = {
    {"Update", CheckPlain},
    {"LateUpdate", CheckPlain},
    {"FixedUpdate", CheckPlain},
    {"Awake", CheckPlain},
    {"Start", CheckNoParameters},
    {"Main", CheckNoParameters},
    {"OnRenderObject", CheckPlain},
    {"OnEnable", CheckPlain},
    {"OnDisable", CheckPlain},
    {"OnDisableINTERNAL", CheckPlain},
    {"OnRenderImage", CheckRenderImage},
    {"OnDrawGizmos", CheckPlain},
    {"OnGUI", CheckPlain},
    {"OnValidate", CheckPlain},
    {"OnSerializeNetworkView", CheckSerializeNetworkView},
    {"OnNetworkInstantiate", CheckNetworkInstantiate},
    {"OnDestroy", CheckPlain},
};
// Slots are used as indices into the table, so an enumerator without a row must not compile. This
// compares only the counts; two swapped rows would still pass.
static_assert(std::size(kFixedMethods) == static_cast<size_t>(ScriptMethod::kCount));

bool AcceptsMessageArgument(MonoClass* parameter, const MessageIdentifier& message) {
    if (parameter == mono_get_object_class()) return true;
    // The type is compared by name, so the image has to match too. Otherwise a script's own class
    // of the same name would be taken for the engine's.
    if (message.scriptParameterType && mono_class_get_image(parameter) == GetEngineImage() &&
        std::string_view(message.scriptParameterType) == mono_class_get_name(parameter)) {
        return true;
    }
    switch (message.parameter) {
        case MessageParameter::kInteger: return parameter == mono_get_int32_class();
        case MessageParameter::kBoolean: return parameter == mono_get_boolean_class();
        case MessageParameter::kFloat: return parameter == mono_get_single_class();
        case MessageParameter::kManagedObject: return true;
        case MessageParameter::kCollision: return parameter == GetCommonClasses().collision;
        // The remaining values are class IDs. The derivation runs the other way than in `Accepts`:
        // here the parameter has to be the wrapper class or derive from it.
        default: return IsSubclassOf(parameter, GetWrapperClass(static_cast<ClassID>(message.parameter)));
    }
}

std::string GetExpectedTypeName(const MessageIdentifier& message) {
    if (message.parameter == MessageParameter::kCollision) return "Collision";
    // Values below `kInteger` are class IDs, so the name comes from the object system. Those above
    // rely on the script type name, and without one the error ends after "type: ".
    if (message.parameter < MessageParameter::kInteger) {
        return Object::ClassIDToName(static_cast<ClassID>(message.parameter));
    }
    return message.scriptParameterType ? message.scriptParameterType : "";
}

std::string CheckMessage(MonoMethod* method, const MessageIdentifier& message) {
    const auto ignored = [&](const std::string& reason) {
        return Format("%s\n%s\nThe message will be ignored.", message.name, reason.c_str());
    };
    const int count = GetParameterCount(method);
    if (count == 0) return {};
    if (count > 1) return ignored("The message must have 0 or 1 parameters.");
    // This has to come before the type check, which would let an `object` parameter through
    // although the message carries nothing to pass.
    if (message.parameter == MessageParameter::kNone) return ignored("The message may not have any parameters.");
    if (!HasReferenceParameter(method) && AcceptsMessageArgument(GetParameterClass(method, 0), message)) return {};
    return ignored("This message parameter has to be of type: " + GetExpectedTypeName(message));
}

/// The method, or else its overload without parameters. If neither fits, that is logged and gives null.
template <class Rule>
MonoMethod* ChooseFitting(MonoMethod* method, Rule check, InstanceID script) {
    const std::string error = check(method);
    if (error.empty()) return method;
    // The same rule judges the overload. With `Update(int)` found first, `Update()` can still take
    // the slot, whereas an `OnRenderImage()` without parameters fails again. The error logged
    // below is that of the first method.
    if (MonoMethod* plain = ChooseOverload(method, 0); check(plain).empty()) return plain;
    // The class that declares the method, which can be a base of the script's class.
    const char* owner = mono_class_get_name(mono_method_get_class(method));
    DebugLog(Format("Script error: %s\nThe method is in the class %s.", error.c_str(), owner),
             kLogLine | kLogScriptCompileError, script);
    return nullptr;
}

}  // namespace

ScriptMethods::ScriptMethods(MonoClass* klass, InstanceID script) {
    CollectByName(klass);
    // The map holds one method for a name, so a base method hidden by a derived one is not
    // examined for the attribute.
    for (const auto& [name, method] : m_ByName) {
        if (gRPCRegistrationHook && HasAttribute(method, GetCommonClasses().rpc)) gRPCRegistrationHook(name);
    }

    for (size_t slot = 0; slot < m_Fixed.size(); ++slot) {
        MonoMethod* method = FindMethodByName(kFixedMethods[slot].name);
        if (method) m_Fixed[slot] = ChooseFitting(method, kFixedMethods[slot].check, script);
    }

    const MessageHandler& handler = GetMessageHandler();
    // New entries are null, so a message that is not sent to scripts, or that the class does not
    // handle, stays absent without a log entry.
    m_Messages.resize(handler.GetMessageCount());
    for (int id = 0; id < handler.GetMessageCount(); ++id) {
        const MessageIdentifier& message = handler.GetMessageIdentifier(id);
        MonoMethod* method = message.HasOption(MessageOptionSendToScripts) ? FindMethodByName(message.name) : nullptr;
        const auto check = [&](MonoMethod* candidate) { return CheckMessage(candidate, message); };
        if (method) m_Messages[id] = ChooseFitting(method, check, script);
    }
}

void ScriptMethods::CollectByName(MonoClass* klass) {
    // The walk goes from the class towards its bases, and `emplace` keeps an entry that is already
    // there. That is what makes a derived method hide the base's. Among overloads in one class,
    // the first that the runtime lists wins.
    for (; klass && klass != GetCommonClasses().monoBehaviour; klass = mono_class_get_parent(klass)) {
        void* iterator = nullptr;
        while (MonoMethod* method = mono_class_get_methods(klass, &iterator)) {
            // A method without a signature is dropped here because later steps, such as
            // `IsCoroutineMethod`, use the signature without testing it.
            if (IsInstanceMethod(method) && mono_method_signature(method) && !IsGenericMethod(method)) {
                m_ByName.emplace(mono_method_get_name(method), method);
            }
        }
    }
}

// The map's transparent comparison lets a `string_view` be looked up without building a string.
MonoMethod* ScriptMethods::FindMethodByName(std::string_view name) const {
    const auto found = m_ByName.find(name);
    return found == m_ByName.end() ? nullptr : found->second;
}

bool IsCoroutineMethod(MonoMethod* method) {
    // The declared type decides, not what a call returns: a method declared to return `object` is
    // no coroutine even if it hands back an enumerator.
    MonoType* result = mono_signature_get_return_type(mono_method_signature(method));
    return IsSubclassOf(mono_class_from_mono_type(result), GetCommonClasses().enumerator);
}

}  // namespace vexil
