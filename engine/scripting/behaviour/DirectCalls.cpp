#include "engine/scripting/behaviour/DirectCalls.h"

#include <mono/metadata/reflection.h>

#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ExceptionLog.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/StackOverflow.h"

namespace vexil {
namespace {

/// The code is part of the executable, so it stays where it is for as long as the process runs.
template <class Function>
Function* GetEntryPoint(MonoMethod* method) {
    return reinterpret_cast<Function*>(mono_compile_method(method));
}

/// The script's own field for the delegate of a method.
MonoObject*& GetDelegateField(MonoObject* script, ScriptMethod slot) {
    const auto find = [](const char* name) { return GetMonoFieldOffset(GetCommonClasses().monoBehaviour, name); };
    static const uint32_t kUpdate = find("m_UpdateCall"), kLate = find("m_LateUpdateCall"),
                          kFixed = find("m_FixedUpdateCall");
    return FieldAt<MonoObject*>(script, slot == ScriptMethod::kUpdate       ? kUpdate
                                        : slot == ScriptMethod::kLateUpdate ? kLate
                                                                            : kFixed);
}

/// Null for a method that is static or returns something.
MonoObject* MakeDelegate(MonoMethod* method, MonoObject* script, InstanceID context) {
    MonoMethodSignature* signature = mono_method_signature(method);
    const bool returnsNothing = mono_type_get_type(mono_signature_get_return_type(signature)) == MONO_TYPE_VOID;
    if (!returnsNothing || !mono_signature_is_instance(signature)) return nullptr;
    return InvokeMethod(GetCommonClasses().bindDirectCall, nullptr,
                        {script, mono_method_get_object(mono_domain_get(), method, nullptr)}, context);
}

}  // namespace

void InvokeUpdateMethod(ScriptMethod slot, MonoMethod* method, MonoObject* script, InstanceID context) {
    if (!method || !script) return;
    MonoObject* action = GetDelegateField(script, slot);
    if (!action && (action = MakeDelegate(method, script, context))) {
        mono_gc_wbarrier_generic_store(&GetDelegateField(script, slot), action);
    }

    static const auto run = GetEntryPoint<MonoObject*(MonoObject*)>(GetCommonClasses().runDirectCall);
    if (!action) {
        InvokeMethod(method, script, {}, context);
        return;
    }
    MonoObject* exception = run(action);
    RestoreStackEnd();
    if (exception) LogMonoException(exception, context);
}

CoroutineStep StepEnumerator(MonoObject* enumerator) {
    static const auto run =
        GetEntryPoint<MonoObject*(MonoObject*, MonoBoolean*, MonoObject**)>(GetCommonClasses().stepCoroutine);
    CoroutineStep step;
    step.exception = run(enumerator, &step.goesOn, &step.yielded);
    return step;
}

}  // namespace vexil
