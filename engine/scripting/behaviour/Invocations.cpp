#include "engine/scripting/behaviour/Invocations.h"

#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ScriptException.h"

namespace vexil {
namespace {

constexpr float kMinimumRepeatRate = 0.00001f;

const std::string& AsName(const void* userData) {
    return *static_cast<const std::string*>(userData);
}

void Invoke(Object* object, void* name) {
    auto& behaviour = static_cast<MonoBehaviour&>(*object);
    if (!behaviour.GetInstance()) return;
    MonoMethod* method = FindInstanceMethod(behaviour.GetScriptClass(), AsName(name).c_str(), 0);
    // An inactive object is called, too, but has no coroutines.
    if (method && (behaviour.IsActive() || !IsCoroutineMethod(method))) behaviour.CallMethod(method);
}

}  // namespace

void InvokeRepeating(MonoBehaviour& behaviour, const std::string& methodName, float delay, float repeatRate) {
    if (repeatRate != 0 && !(repeatRate > kMinimumRepeatRate)) {
        RaiseVexilException("Invoke repeat rate has to be larger than 0.00001F)");
    }
    const auto freeName = [](void* name) { delete &AsName(name); };
    GetDelayedCallManager().ScheduleCall(Invoke, &behaviour, delay, new std::string(methodName), repeatRate, freeName,
                                         kCallInFixedStep | kCallAfterUpdate);
}

void CancelInvoke(MonoBehaviour& behaviour, const std::string& methodName) {
    const auto hasName = [](void* name, const void* wanted) { return AsName(name) == AsName(wanted); };
    GetDelayedCallManager().CancelCalls(&behaviour, Invoke, hasName, &methodName);
}

}  // namespace vexil
