#pragma once

#include <mono/metadata/appdomain.h>
#include <mono/metadata/attrdefs.h>
#include <mono/metadata/class.h>
#include <mono/metadata/loader.h>
#include <mono/metadata/object.h>
#include <mono/metadata/reflection.h>

#include <cstdint>

// The runtime's embedding interface, and the questions about classes and methods that the bridge keeps asking.
//
// The collector moves objects. It sees the native stacks, so a managed pointer is safe in a local variable; anywhere
// else it needs a `GCHandle`, and storing one in a managed object needs `StoreReference`.

namespace vexil {

/// Whether `klass` is `base`, extends it or implements it. False if either is null.
inline bool IsSubclassOf(MonoClass* klass, MonoClass* base) {
    return klass && base && (klass == base || mono_class_is_subclass_of(klass, base, true));
}

/// False for null.
inline bool IsInstanceOf(MonoObject* object, MonoClass* klass) {
    return object && klass && mono_object_isinst(object, klass);
}

inline bool IsAbstractClass(MonoClass* klass) {
    return (mono_class_get_flags(klass) & MONO_TYPE_ATTR_ABSTRACT) != 0;
}

inline bool IsInstanceMethod(MonoMethod* method) {
    return (mono_method_get_flags(method, nullptr) & MONO_METHOD_ATTR_STATIC) == 0;
}

inline int GetParameterCount(MonoMethod* method) {
    return static_cast<int>(mono_signature_get_param_count(mono_method_signature(method)));
}

/// Whether it has type parameters of its own. The runtime crashes if such a method is invoked without them.
bool IsGenericMethod(MonoMethod* method);

/// Whether it has type parameters, or arguments for them. A file can name neither.
bool IsGenericClass(MonoClass* klass);

MonoClass* GetParameterClass(MonoMethod* method, int index);

/// Whether any parameter is `ref` or `out`.
bool HasReferenceParameter(MonoMethod* method);

/// The class that a `System.Type` stands for, and back. Null gives null.
MonoClass* MonoClassFromType(MonoReflectionType* type);
MonoReflectionType* MonoTypeFromClass(MonoClass* klass);

bool HasAttribute(MonoClass* klass, MonoClass* attribute);
bool HasAttribute(MonoClass* klass, MonoClassField* field, MonoClass* attribute);
bool HasAttribute(MonoMethod* method, MonoClass* attribute);

/// Searches the class, then its bases, passing over generic methods. With a `parameterCount` of -1 any count will do.
MonoMethod* FindInstanceMethod(MonoClass* klass, const char* name, int parameterCount = -1);
/// The overload with so many parameters in the class that declares the method; without one, the method itself.
MonoMethod* ChooseOverload(MonoMethod* method, int parameterCount);

/// A zeroed object; no constructor runs.
inline MonoObject* AllocateObject(MonoClass* klass) {
    return mono_object_new(mono_domain_get(), klass);
}

template <class T>
MonoObject* Box(MonoClass* klass, T value) {
    return mono_value_box(mono_domain_get(), klass, &value);
}

template <class T>
T Unbox(MonoObject* boxed) {
    return *static_cast<T*>(mono_object_unbox(boxed));
}

/// Whether the object is a boxed true.
bool IsManagedTrue(MonoObject* object);

/// Writes a reference into a field or array element of a managed object, and tells the collector.
template <class T>
void StoreReference(T*& slot, T* value) {
    mono_gc_wbarrier_generic_store(&slot, reinterpret_cast<MonoObject*>(value));
}

/// Where a field lies in the objects of a class, its bases included. The runtime chooses the layout, so ask by name.
uint32_t GetMonoFieldOffset(MonoClass* klass, const char* name);

template <class T>
T& FieldAt(MonoObject* object, uint32_t offset) {
    return *reinterpret_cast<T*>(reinterpret_cast<char*>(object) + offset);
}

/// A field that the object is known to have. Code that runs often keeps the offset instead.
template <class T>
T& FieldNamed(MonoObject* object, const char* name) {
    return FieldAt<T>(object, GetMonoFieldOffset(mono_object_get_class(object), name));
}

}  // namespace vexil
