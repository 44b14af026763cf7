/*
 * Registers the `MonoBehaviour` calls that start and stop coroutines and schedule or cancel
 * delayed invocations. A coroutine starts either from a routine object or from a method name, and
 * both ways need an active behaviour. A refused start is logged against the behaviour's instance
 * ID and gives the script null, not an exception.
 */
#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/scripting/behaviour/Coroutine.h"
#include "engine/scripting/behaviour/Invocations.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

// Passes a null coroutine on as null, so callers can wrap a start result without testing it.
MonoObject* ToManagedObject(Coroutine* coroutine) {
    return coroutine ? coroutine->CreateManagedObject() : nullptr;
}

MonoObject* StartCoroutineManaged(MonoBehaviour& self, MonoObject* routine) {
    // A null routine is the one case that raises an exception; an inactive object only logs an
    // error.
    if (!routine) RaiseNullException();
    if (self.IsActive()) return ToManagedObject(Coroutine::Start(self, routine));

    LogError(
        Format("Coroutine couldn't be started because the the game object '%s' is inactive!", self.GetName().c_str()),
        self.GetInstanceID());
    return nullptr;
}

MonoObject* StartCoroutineByName(MonoBehaviour& self, const std::string& name, MonoObject* argument) {
    MonoMethod* method = self.FindMethodByName(name);
    // Two things can fail here, a missing method or an inactive behaviour, and both end in the
    // shared error below.
    if (method && self.IsActive()) return ToManagedObject(self.InvokeMethodWithArgument(method, argument));

    // The reason is added only for an inactive object. For an active one with no method Foo, the
    // log reads "Coroutine 'Foo' couldn't be started!".
    const std::string reason =
        self.IsActive() ? "" : " because the the game object '" + self.GetName() + "' is inactive";
    LogError("Coroutine '" + name + "' couldn't be started" + reason + "!", self.GetInstanceID());
    return nullptr;
}

}  // namespace

void RegisterMonoBehaviourBindings() {
    InternalCalls calls("MonoBehaviour");
    calls.AddSetter<&MonoBehaviour::SetUseGUILayout>("useGUILayout");
    calls.Add<StartCoroutineManaged>("StartCoroutine_Auto");
    calls.Add<StartCoroutineByName>("StartCoroutine");
    calls.Add<Coroutine::StopByName>("StopCoroutine");
    calls.Add<Coroutine::StopAll>("StopAllCoroutines");
    calls.Add<InvokeRepeating>("InvokeRepeating");
    calls.Add<CancelInvoke>("CancelInvoke");

    // Comes after the calls above so that only the empty constructor is registered with this
    // permission.
    calls.AllowInConstructors();
    // The engine makes the instance and binds it before any constructor runs.
    calls.Add(".ctor", [](MonoObject*) {});
}

}  // namespace vexil
