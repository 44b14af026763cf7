/*
 * Connects animation code with scripts in both directions. ConnectAnimatedScripts installs one
 * Scripts object, through which clip events call script methods by name and the animation code
 * gets at a script's class and instance memory. GetOrCreateStateWrapper pairs an animation state
 * with a managed object that points back to it. The state keeps the StateWrapper, whose destructor
 * clears that pointer, so the managed object never leads to a state that is gone.
 */
#include "engine/scripting/modules/ScriptAnimation.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/animation/AnimationEvent.h"
#include "engine/animation/AnimationState.h"
#include "engine/animation/binding/AnimatedScripts.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/objects/NativeRecord.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/GCHandle.h"
#include "engine/scripting/runtime/ManagedString.h"

namespace vexil {
namespace {

using ManagedState = NativeRecord<AnimationState>;

struct StateWrapper final : AnimationState::ScriptWrapper {
    // A weak handle leaves the object's lifetime to the scripts that refer to it. A strong one
    // would keep the object for as long as the state lives.
    explicit StateWrapper(MonoObject* object) : handle(GCHandle::Weak(object)) {}

    ~StateWrapper() override {
        if (MonoObject* object = handle.Get()) ManagedState(object).Set(nullptr);
    }

    GCHandle handle;
};

/// The managed event borrows the record, and only for the call.
void CallWithEvent(MonoBehaviour& behaviour, MonoMethod* method, AnimationEvent& event) {
    const auto managed = NativeRecord<AnimationEvent>::Create(GetCommonClasses().animationEvent, &event);
    behaviour.CallMethod(method, {managed.GetHolder()});
    // The script may have stored the event. Without this, its pointer would still lead to the
    // record after the call.
    managed.Set(nullptr);
}

/// False if the event has nothing of the parameter's type.
bool CallWithParameter(MonoBehaviour& behaviour, MonoMethod* method, AnimationEvent& event) {
    const CommonClasses& common = GetCommonClasses();
    MonoClass* parameter = GetParameterClass(method, 0);
    if (parameter == mono_get_int32_class() || mono_class_is_enum(parameter)) {
        // The runtime reads as many bytes as the enumeration is wide, starting at this address. On
        // a little-endian machine a 5 is read as 5 at one byte and at eight, and the sign
        // extension keeps a -1 intact at the full width.
        int64_t widened = event.intParameter;  // An enumeration may be of any width.
        behaviour.CallMethod(method, {&widened});
    } else if (parameter == mono_get_single_class()) {
        behaviour.CallMethod(method, {&event.floatParameter});
    } else if (parameter == mono_get_string_class()) {
        behaviour.CallMethod(method, {MonoStringNew(event.data)});
    } else if (parameter == common.animationEvent) {
        CallWithEvent(behaviour, method, event);
    } else if (IsSubclassOf(parameter, common.object)) {
        MonoObject* wrapper = InstanceIDToScriptWrapper(event.objectReferenceParameter.GetInstanceID());
        // An object of another class, say a texture where the method wants a sound, becomes null.
        // The method is still called and no error is logged.
        behaviour.CallMethod(method, {IsInstanceOf(wrapper, parameter) ? wrapper : nullptr});
    } else {
        return false;
    }
    return true;
}

class Scripts final : public AnimatedScripts {
    void CallEventHandler(Component& script, AnimationEvent& event) override {
        auto& behaviour = static_cast<MonoBehaviour&>(script);
        MonoMethod* method = behaviour.FindMethodByName(event.functionName);
        // A clip may name a method that this script lacks, which is passed over in silence. Only a
        // method with unsuitable parameters is logged.
        if (!method) return;
        // The count comes first because CallWithParameter reads parameter 0 and also makes the
        // call. It stands last in the condition below, so it runs for exactly one parameter that
        // is not passed by reference.
        const int parameterCount = GetParameterCount(method);
        if (parameterCount == 0) {
            behaviour.CallMethod(method);
        } else if (parameterCount > 1 || HasReferenceParameter(method) ||
                   !CallWithParameter(behaviour, method, event)) {
            LogError(Format("Failed to call AnimationEvent %s of class %s.\nThe function must have either 0 or 1 "
                            "parameters and the parameter can only be: string, float, int, enum, Object and "
                            "AnimationEvent.",
                            event.functionName.c_str(), mono_class_get_name(behaviour.GetScriptClass())),
                     behaviour.GetInstanceID());
        }
    }

    const void* GetClass(Component& script) override {
        const auto& behaviour = static_cast<MonoBehaviour&>(script);
        return behaviour.GetInstance() ? behaviour.GetScriptClass() : nullptr;
    }

    std::span<std::byte> GetInstanceMemory(Component& script) override {
        MonoObject* instance = static_cast<MonoBehaviour&>(script).GetInstance();
        if (!instance) return {};
        // The span starts at the object itself, header included, so offsets into it count from
        // there and not from the first field.
        return {reinterpret_cast<std::byte*>(instance), mono_object_get_size(instance)};
    }
};

Scripts gScripts;

}  // namespace

void ConnectAnimatedScripts() {
    SetAnimatedScripts(&gScripts);
}

MonoObject* GetOrCreateStateWrapper(AnimationState* state) {
    if (!state) return nullptr;
    const auto* wrapper = static_cast<StateWrapper*>(state->GetScriptWrapper());
    if (MonoObject* known = wrapper ? wrapper->handle.Get() : nullptr) return known;

    MonoObject* object = ManagedState::Create(GetCommonClasses().animationState, state).GetHolder();
    // This replaces a StateWrapper whose object was collected. The old one's handle is empty by
    // then, so its destructor has no pointer to clear.
    state->SetScriptWrapper(std::make_unique<StateWrapper>(object));
    return object;
}

}  // namespace vexil
