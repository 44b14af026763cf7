/*
 * Registers the constructor of `ScriptableObject`, which covers objects that a script makes with
 * `new`. ConstructScriptableObject warns about this use, looks up the script for the class and, if
 * it is suitable, creates the native behaviour and ties it to the managed object.
 */
#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/scripts/MonoManager.h"

namespace vexil {
namespace {

/// Logs why a class cannot have instances, and gives null.
MonoScript* FindScriptableObjectScript(MonoClass* klass) {
    MonoScript* script = GetMonoManager().FindScriptByClass(klass);
    if (script && IsScriptableObjectKind(script->GetKind())) return script;

    // The ending tells two failures apart: a script was found but is of the wrong kind, or no
    // script matches the class.
    LogError(Format("Instance of %s couldn't be created%s", mono_class_get_name(klass),
                    script ? ". The the script class needs to derive from ScriptableObject."
                           : " because there is no script with that name."));
    return nullptr;
}

/// Gives an object that a script made with `new` its engine side.
void ConstructScriptableObject(MonoObject* self) {
    // An object that already has a native side needs nothing more, and returning here also avoids
    // the warning.
    if (GetCachedNativePointer(self)) return;
    if (!ScriptReading::IsSceneOpen()) RefuseCall("VexilEngine.ScriptableObject::.ctor");

    MonoClass* klass = mono_object_get_class(self);
    const char* nameSpace = mono_class_get_namespace(klass);
    const char* name = mono_class_get_name(klass);
    // The dot appears only with a namespace: class Foo in Game gives "Game.Foo", and without one
    // just "Foo".
    LogWarning(Format("%s%s%s must be instantiated using the ScriptableObject.CreateInstance method instead of new %s.",
                      nameSpace, *nameSpace ? "." : "", name, name));

    // If no suitable script is found, the error is already logged and the managed object stays
    // without a native side.
    if (MonoScript* script = FindScriptableObjectScript(klass)) {
        MonoBehaviour& behaviour = CreateObject<MonoBehaviour>();
        // The script and the managed instance are attached before the awake call, which would
        // otherwise run on a behaviour without either.
        behaviour.SetScript(script, self);
        behaviour.AwakeAfterLoad(AwakeMode::kCreated);
    }
}

}  // namespace

void RegisterScriptableObjectBindings() {
    InternalCalls calls("ScriptableObject");
    calls.AllowInConstructors();
    calls.Add<ConstructScriptableObject>(".ctor");
}

}  // namespace vexil
