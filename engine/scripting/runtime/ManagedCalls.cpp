/*
 * Runs managed methods for native code and keeps their exceptions from reaching it. Calls end in
 * InvokeMethod, which asks ScriptCallGuard for leave, runs the method and logs what it throws.
 * CallMethodByName finds a method and hands it to CallScriptMethod, which matches one loosely
 * typed argument to the parameter: directly if it fits or is a convertible number, else through
 * managed helpers. A null result can mean a refused call, an exception or a method that returned
 * nothing.
 */
#include "engine/scripting/runtime/ManagedCalls.h"

#include <optional>

#include "base/Log.h"
#include "base/math/Scalar.h"
#include "base/text/Strings.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ExceptionLog.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/StackGuard.h"
#include "engine/scripting/scripts/MonoManager.h"

namespace vexil {
namespace {

// A double holds int and float values exactly, so it can carry the three kinds without loss.
std::optional<double> ReadNumber(MonoObject* boxed) {
    MonoClass* klass = mono_object_get_class(boxed);
    if (klass == mono_get_int32_class()) return Unbox<int32_t>(boxed);
    if (klass == mono_get_single_class()) return Unbox<float>(boxed);
    if (klass == mono_get_double_class()) return Unbox<double>(boxed);
    return std::nullopt;
}

/// The argument as an instance of the parameter's class; null if it is none and cannot be made one.
MonoObject* ConvertArgument(MonoObject* argument, MonoClass* parameter) {
    if (IsInstanceOf(argument, parameter)) return argument;

    const std::optional<double> number = ReadNumber(argument);
    if (!number) return nullptr;
    // A boxed float 2.0 for an int parameter becomes a boxed int 2. A plain cast of a double
    // outside the int range would be undefined behaviour, hence the saturating one.
    if (parameter == mono_get_int32_class()) return Box(parameter, SaturatingCast<int32_t>(*number));
    if (parameter == mono_get_single_class()) return Box(parameter, static_cast<float>(*number));
    return parameter == mono_get_double_class() ? Box(parameter, *number) : nullptr;
}

// Passes the method's name rather than its pointer, along with the instance or, for a static
// method, the declaring class.
MonoObject* CallThroughBinder(MonoMethod* method, MonoObject* instance, MonoObject* argument, InstanceID context) {
    MonoString* name = MonoStringNew(mono_method_get_name(method));
    if (instance) return InvokeMethod(GetCommonClasses().invokeMember, nullptr, {instance, name, argument}, context);

    MonoReflectionType* type = MonoTypeFromClass(mono_method_get_class(method));
    return InvokeMethod(GetCommonClasses().invokeStatic, nullptr, {type, name, argument}, context);
}

std::nullptr_t RefuseWithoutInstance(const char* methodName, InstanceID context) {
    LogError(Format("Failed to call function %s because the instance was null", methodName), context);
    return nullptr;
}

void LogWrongArgumentCount(MonoMethod* method, MonoObject* instance, bool hasArgument, InstanceID context) {
    const char* name = mono_method_get_name(method);
    // The instance may be of a class derived from the one that declares the method; its own class
    // is named then.
    MonoClass* klass = instance ? mono_object_get_class(instance) : mono_method_get_class(method);
    LogError(Format("Failed to call function %s of class %s\nCalling function %s with %s but the function requires %d.",
                    name, mono_class_get_name(klass), name, hasArgument ? "1 parameter" : "no parameters",
                    GetParameterCount(method)),
             context);
}

}  // namespace

MonoObject* InvokeMethod(MonoMethod* method, MonoObject* instance, ManagedArguments arguments, InstanceID context) {
    if (!method) return nullptr;
    // Stays in force until the return, so it covers the logging of an exception too.
    const ScriptCallGuard mayCall(context);
    if (!mayCall) return nullptr;

    MonoObject* exception = nullptr;
    MonoObject* result = mono_runtime_invoke(method, instance, const_cast<void**>(arguments.begin()), &exception);
    if (!exception) return result;

    LogMonoException(exception, context);
    return nullptr;
}

void* AsArgument(MonoObject* value, MonoClass* parameter) {
    // The runtime fills a nullable parameter from the box itself.
    const bool byAddress = mono_class_is_valuetype(parameter) && !mono_class_is_nullable(parameter);
    // An int parameter thus gets the address of the number inside the box, a string parameter the
    // reference itself.
    return byAddress ? mono_object_unbox(value) : value;
}

MonoObject* CallScriptMethod(MonoMethod* method, MonoObject* instance, MonoObject* argument, InstanceID context) {
    if (!method) {
        LogError("Failed to call function because it was null", context);
        return nullptr;
    }
    if (!instance && IsInstanceMethod(method)) return RefuseWithoutInstance(mono_method_get_name(method), context);

    const int parameterCount = GetParameterCount(method);
    // An argument that the method does not take is dropped without an error.
    if (parameterCount == 0) return InvokeMethod(method, instance, {}, context);
    if (parameterCount != 1 || !argument) {
        LogWrongArgumentCount(method, instance, argument != nullptr, context);
        return nullptr;
    }

    MonoClass* parameter = GetParameterClass(method, 0);
    // A by-reference parameter wants the address of a variable, which the direct call below does
    // not supply, so it is left to the binder.
    MonoObject* converted = HasReferenceParameter(method) ? nullptr : ConvertArgument(argument, parameter);
    if (!converted) return CallThroughBinder(method, instance, argument, context);
    return InvokeMethod(method, instance, {AsArgument(converted, parameter)}, context);
}

MonoObject* CallMethodByName(MonoObject* instance, const char* name, MonoObject* argument, InstanceID context) {
    if (!instance) return RefuseWithoutInstance(name, context);

    MonoClass* klass = mono_object_get_class(instance);
    MonoMethod* method = FindInstanceMethod(klass, name, argument ? 1 : 0);
    // With the other count, a method Hit() still runs when an argument is given. Without an
    // argument, finding Hit(x) leads to an error about the count rather than one about a null
    // function.
    if (!method) method = FindInstanceMethod(klass, name, argument ? 0 : 1);
    return CallScriptMethod(method, instance, argument, context);
}

MonoObject* CallStaticMethodByName(const char* className, const char* methodName, ManagedArguments arguments) {
    MonoMethod* method = GetMonoManager().GetScriptingMethod(className, methodName);
    // An instance method is turned away as well, since there is no instance to run it on.
    if (method && !IsInstanceMethod(method)) return CallStaticMonoMethod(method, arguments);
    LogError(Format("Couldn't call method %s because the class %s couldn't be found.", methodName, className));
    return nullptr;
}

void CallDefaultConstructor(MonoObject* object, InstanceID context) {
    // For a class without such a constructor the lookup gives null, which InvokeMethod ignores.
    InvokeMethod(mono_class_get_method_from_name(mono_object_get_class(object), ".ctor", 0), object, {}, context);
}

// The object is returned even if its constructor threw, since InvokeMethod logs the exception and
// goes on.
MonoObject* CreateManagedObject(MonoClass* klass) {
    MonoObject* object = AllocateObject(klass);
    CallDefaultConstructor(object);
    return object;
}

}  // namespace vexil
