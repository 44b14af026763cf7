/*
 * Calls script methods by name with arguments read from a network payload. InvokeRPCOnScripts
 * walks a game object's scripts, FindRPCMethod decides whether one may be called, and
 * UnpackAndInvoke turns the payload into managed objects and runs the method. The payload carries
 * no types that are checked here: the method's own parameter list says how the bits are read.
 * Failures are logged against the view that the caller passes in.
 */
#include "engine/network/calls/PackMonoRPC.h"

#include "engine/network/NetworkLog.h"
#include "engine/network/state/StateSerializer.h"
#include "engine/scene/ComponentWalk.h"
#include "engine/scripting/behaviour/Coroutine.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ExceptionLog.h"
#include "engine/scripting/runtime/ManagedArray.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/StackOverflow.h"
#include "transport/text/StringCompressor.h"

namespace vexil {
namespace {

constexpr int kMaxStringArgument = 4096;

/// Turns a payload into managed objects, one parameter at a time.
class ArgumentReader {
public:
    // The serializer works on the same stream as the direct reads, so both advance one position
    // and arguments of either kind can follow each other.
    ArgumentReader(BitStream& payload, const NetworkMessageInfo& info)
        : m_Payload(payload), m_Serializer(payload, StateSerializer::kReading), m_Info(info) {}

    /// Whether every parameter so far has its argument.
    bool Matches() const { return m_Matches && m_Serializer.IsOk(); }

    /// A value comes boxed.
    MonoObject* Read(MonoClass* parameter) {
        const CommonClasses& classes = GetCommonClasses();
        // Classes are compared by identity, so an enum parameter is a mismatch even if its
        // underlying type is int.
        if (parameter == mono_get_boolean_class()) return ReadValue<bool>(parameter, &StateSerializer::SerializeBool);
        // A network player travels as a plain int, but is boxed as the parameter's own class.
        if (parameter == mono_get_int32_class() || parameter == classes.networkPlayer) {
            return ReadValue<int32_t>(parameter, &StateSerializer::SerializeInt);
        }
        if (parameter == mono_get_single_class()) {
            // The last argument is the epsilon. It has to be spelled out, because a call through a
            // member pointer does not apply default arguments.
            return ReadValue<float>(parameter, &StateSerializer::SerializeFloat, 0.0f);
        }
        if (parameter == classes.vector3)
            return ReadValue<Vector3f>(parameter, &StateSerializer::SerializeVector3, 0.0f);
        if (parameter == classes.quaternion) {
            return ReadValue<Quaternionf>(parameter, &StateSerializer::SerializeQuaternion, 0.0f);
        }
        if (parameter == classes.networkViewID) {
            return ReadValue<NetworkViewID>(parameter, &StateSerializer::SerializeViewID);
        }
        // This takes nothing from the payload. For a method with an int, a NetworkMessageInfo and
        // a float, the float follows directly after the int.
        if (parameter == classes.networkMessageInfo) return Box(parameter, m_Info);
        if (parameter == mono_get_string_class()) return ReadString();
        if (parameter == mono_array_class_get(mono_get_byte_class(), 1)) return ReadByteArray();
        return Mismatch();
    }

private:
    template <class T, class Serialize>
    MonoObject* ReadValue(MonoClass* klass, Serialize serialize, auto... epsilon) {
        // A read that fails still yields a boxed value; Matches then reports the failure through
        // the serializer.
        T value{};
        (m_Serializer.*serialize)(value, epsilon...);
        return Box(klass, value);
    }

    /// Null for a text that does not decode.
    MonoObject* ReadString() {
        std::string text;
        // Unlike Mismatch, this leaves m_Matches as it is, so a null string is passed on as an
        // argument.
        if (!net::StringCompressor::Reference()->DecodeString(text, kMaxStringArgument, m_Payload)) return nullptr;
        return reinterpret_cast<MonoObject*>(MonoStringNew(text));
    }

    MonoObject* ReadByteArray() {
        uint32_t length;
        // The length is checked before anything is allocated. With 80 bits left, 10 bytes are
        // accepted and 11 are a mismatch.
        if (!m_Payload.ReadUInt32(length) || length > m_Payload.GetUnreadBits() / 8) return Mismatch();
        MonoArray* array = AllocateArray(mono_get_byte_class(), length);
        m_Serializer.SerializeBytes(GetArrayElements<uint8_t>(array));
        return reinterpret_cast<MonoObject*>(array);
    }

    MonoObject* Mismatch() {
        // Nothing sets this back, so one bad parameter spoils the whole call even if later ones
        // read well.
        m_Matches = false;
        return nullptr;
    }

    BitStream& m_Payload;
    StateSerializer m_Serializer;
    const NetworkMessageInfo& m_Info;
    bool m_Matches = true;
};

/// Null if the payload does not fit the method. A managed array holds the arguments, so that the collector finds
/// the earlier ones while the later ones are made.
MonoArray* UnpackArguments(MonoMethod* method, BitStream& payload, const NetworkMessageInfo& info) {
    if (HasReferenceParameter(method)) return nullptr;

    const int count = GetParameterCount(method);
    // A method without parameters gets an empty array, not null, so null can stand for a mismatch
    // alone.
    MonoArray* arguments = AllocateArray(mono_get_object_class(), count);
    ArgumentReader reader(payload, info);
    for (int i = 0; i < count; ++i) {
        MonoObject* argument = reader.Read(GetParameterClass(method, i));
        StoreReference(GetArrayElements<MonoObject*>(arguments)[i], argument);
    }
    return reader.Matches() ? arguments : nullptr;
}

}  // namespace

// Stops at the first script whose method runs to its end. A script without the method is passed
// over, and one whose arguments do not fit or whose method throws gives way to the next, but a
// refusal ends the search.
bool InvokeRPCOnScripts(GameObject& gameObject, std::string_view name, const BitStream& arguments,
                        const NetworkMessageInfo& info, InstanceID view) {
    bool isDeclared = false;
    // A method that throws may have destroyed the scripts after it.
    ComponentWalk walk(gameObject);
    while (auto* script = static_cast<MonoBehaviour*>(walk.NextScript())) {
        MonoMethod* method = nullptr;
        const RPCLookup lookup = FindRPCMethod(*script, name, method, view);
        if (lookup == RPCLookup::kRefused) return false;
        if (lookup == RPCLookup::kAbsent) continue;

        isDeclared = true;
        // An earlier script may have used up its stream, so each attempt gets a fresh one, moved
        // to where the caller stopped reading. If the caller has read 40 bits, every attempt
        // starts at bit 40.
        BitStream fromTheStart(arguments.Bits());
        fromTheStart.IgnoreBits(arguments.GetReadOffset());
        if (UnpackAndInvoke(*script, method, fromTheStart, info, view)) return true;
    }
    // The other failures have been logged where they arose, so only a name that no script knows is
    // reported here.
    if (!isDeclared) {
        NetLogError(view, "RPC call failed because the function '%s' does not exist in any script attached to'%s'",
                    name, gameObject.GetName());
    }
    return false;
}

// `method` is written only for kFound. Refusals are logged here, while kAbsent stays silent
// because another script may still have the method.
RPCLookup FindRPCMethod(Component& component, std::string_view name, MonoMethod*& method, InstanceID view) {
    const auto* script = ObjectCast<MonoBehaviour>(&component);
    if (!script) {
        NetLogError(view, "RPC call failed because the observed object is not a script.");
        return RPCLookup::kRefused;
    }
    if (!script->GetInstance()) {
        NetLogError(view, "RPC call failed because the script couldn't be loaded. The function was '%s'.", name);
        return RPCLookup::kRefused;
    }

    MonoMethod* found = script->FindMethodByName(name);
    if (!found) return RPCLookup::kAbsent;
    // The attribute is what opens a method to the network; without this test a peer could call any
    // method whose name it sent.
    if (!HasAttribute(found, GetCommonClasses().rpc)) {
        NetLogError(
            view,
            "RPC call failed because the function '%s' in '%s' does not have the RPC attribute. You need to add "
            "the RPC attribute in front of the function declaration",
            name, mono_class_get_name(script->GetScriptClass()));
        return RPCLookup::kRefused;
    }
    method = found;
    return RPCLookup::kFound;
}

bool UnpackAndInvoke(MonoBehaviour& script, MonoMethod* method, BitStream& arguments, const NetworkMessageInfo& info,
                     InstanceID view) {
    MonoArray* values = UnpackArguments(method, arguments, info);
    if (!values) {
        NetLogError(view,
                    "Failed to invoke arriving RPC method because the parameters didn't match the function "
                    "declaration. '%s' of '%s'.",
                    mono_method_get_name(method), mono_class_get_name(script.GetScriptClass()));
        return false;
    }

    // The method may destroy its own script. The reference is taken beforehand, so that its ID can
    // still be logged and its survival tested afterwards.
    const PPtr<MonoBehaviour> reference = &script;
    MonoObject* exception = nullptr;
    MonoObject* result = mono_runtime_invoke_array(method, script.GetInstance(), values, &exception);
    // This comes before the exception is examined, so that it happens on both ways out.
    RestoreStackEnd();
    if (exception) {
        LogMonoException(exception, reference.GetInstanceID());
        return false;
    }
    // Only a script that is still there can run a coroutine. The call counts as made either way,
    // so no further script is tried.
    if (reference.GetIfLoaded()) Coroutine::StartIfReturnedBy(method, script, result);
    return true;
}

}  // namespace vexil
