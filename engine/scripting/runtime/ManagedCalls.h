#pragma once

#include <initializer_list>

#include "engine/object/ClassID.h"
#include "engine/scripting/runtime/Mono.h"

// Calls into managed code. None lets an exception through: it is logged with the `context` object, and the result is
// null. Script code may destroy any object, so look at what is still alive afterwards.

namespace vexil {

/// References as they are, and the addresses of values.
using ManagedArguments = std::initializer_list<void*>;

/// The arguments must fit the method. A null method does nothing; see also `ScriptCallGuard`.
MonoObject* InvokeMethod(MonoMethod* method, MonoObject* instance, ManagedArguments arguments = {},
                         InstanceID context = 0);

inline MonoObject* CallStaticMonoMethod(MonoMethod* method, ManagedArguments arguments = {}) {
    return InvokeMethod(method, nullptr, arguments);
}

/// An object as `InvokeMethod` takes it for a parameter that it is an instance of.
void* AsArgument(MonoObject* value, MonoClass* parameter);

/// Calls a method of no or one parameter with an argument of any class, or none. Numbers are converted among int,
/// float and double; other arguments that do not fit are left to the class library's binder.
MonoObject* CallScriptMethod(MonoMethod* method, MonoObject* instance, MonoObject* argument, InstanceID context);

/// The same for a method of the instance's class or its bases.
MonoObject* CallMethodByName(MonoObject* instance, const char* name, MonoObject* argument = nullptr,
                             InstanceID context = 0);

/// Calls the static method that `MonoManager::GetScriptingMethod` finds. The arguments must fit it.
MonoObject* CallStaticMethodByName(const char* className, const char* methodName, ManagedArguments arguments = {});

/// Runs the parameterless constructor, if the object's own class has one.
void CallDefaultConstructor(MonoObject* object, InstanceID context = 0);

/// A new object, constructed that way.
MonoObject* CreateManagedObject(MonoClass* klass);

}  // namespace vexil
