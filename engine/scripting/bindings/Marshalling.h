#pragma once

#include <concepts>
#include <span>
#include <string>
#include <type_traits>

#include "engine/object/PPtr.h"
#include "engine/scripting/objects/NativeRecord.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/ManagedArray.h"
#include "engine/scripting/runtime/ManagedString.h"

// How the parameters and results of a binding cross over from and to managed code:
//
//   C++                                 C#
//   numbers, enumerations, bool         the same
//   Transform&                          Transform; a missing object raises a NullReferenceException
//   Renderer&, Camera&, ...             the same; one without a game object and transform raises a VexilException
//   Transform*                          Transform; a missing object is null
//   std::string, std::string_view       string; null is empty
//   const Vector3f&, Vector3f&          ref Vector3, out Vector3; as a result, Vector3
//   std::span<const Vector3f>           Vector3[]; null has no data
//   MonoClass*                          Type
//   NativeRecord<T>                     an object whose m_NativePtr points to a T
//   any other pointer                   a managed object or IntPtr, unconverted

namespace vexil {

class Behaviour;
class Component;
class MonoBehaviour;
class Transform;

template <class T>
concept Complete = requires { sizeof(T); };

template <class T>
concept EngineObject = Complete<T> && std::derived_from<std::remove_cvref_t<T>, Object>;

/// The components of the engine's modules, which take their transform for granted. The repair of a damaged level cuts
/// them loose, while a script's field may still hold them.
template <class T>
concept PlacedComponent = std::is_base_of_v<Component, T> && !std::same_as<T, Component> &&
                          !std::same_as<T, Behaviour> && !std::same_as<T, MonoBehaviour> && !std::same_as<T, Transform>;

void RaiseUnlessPlaced(const Component& component);

template <class T>
concept Text = std::convertible_to<T, std::string_view> && !std::is_null_pointer_v<T>;

template <class T>
inline constexpr bool kIsHandle = false;
template <class T>
inline constexpr bool kIsHandle<std::span<T>> = true;
template <class T>
inline constexpr bool kIsHandle<NativeRecord<T>> = true;
/// Scripts would take its number for an object. Bind a pointer or a reference.
template <class T>
inline constexpr bool kIsHandle<PPtr<T>> = true;

/// A structure that has the same layout on both sides.
template <class T>
concept ValueType = std::is_class_v<std::remove_cvref_t<T>> && std::is_trivially_copyable_v<std::remove_cvref_t<T>> &&
                    !Text<T> && !kIsHandle<std::remove_cvref_t<T>>;

/// Crosses over as it is. A pointer to a class that is only declared might be an engine object, and so may not.
template <class T>
concept Unconverted = std::is_scalar_v<T> && (Complete<std::remove_pointer_t<T>> || std::same_as<T, MonoString*> ||
                                              std::same_as<T, MonoArray*>);

/// Makes a parameter of type `T` from what the runtime passes.
template <class T>
struct Parameter {
    static_assert(Unconverted<T>, "this type cannot come from a script");
    using Managed = T;
    static T From(T value) { return value; }
};

template <>
struct Parameter<bool> {
    using Managed = MonoBoolean;
    static bool From(MonoBoolean value) { return value != 0; }
};

template <EngineObject T>
struct Parameter<T&> {
    using Managed = MonoObject*;
    static T& From(MonoObject* wrapper) {
        T& object = ManagedToNative<std::remove_const_t<T>>(wrapper);
        if constexpr (PlacedComponent<std::remove_const_t<T>>) RaiseUnlessPlaced(object);
        return object;
    }
};

template <EngineObject T>
struct Parameter<T*> {
    using Managed = MonoObject*;
    static T* From(MonoObject* wrapper) { return ManagedToNativeOrNull<std::remove_const_t<T>>(wrapper); }
};

template <Text T>
struct Parameter<T> {
    using Managed = MonoString*;
    static std::string From(MonoString* text) { return MonoStringToString(text); }
};

template <ValueType T>
struct Parameter<T> {
    using Managed = std::remove_reference_t<T>*;
    static T From(Managed value) { return *value; }
};

template <class T>
struct Parameter<std::span<T>> {
    using Managed = MonoArray*;
    static std::span<T> From(MonoArray* array) { return GetArrayElements<T>(array); }
};

template <>
struct Parameter<MonoClass*> {
    using Managed = MonoReflectionType*;
    static MonoClass* From(MonoReflectionType* type) { return MonoClassFromType(type); }
};

template <class T>
struct Parameter<NativeRecord<T>> {
    using Managed = MonoObject*;
    static NativeRecord<T> From(MonoObject* holder) { return NativeRecord<T>(holder); }
};

/// A result in the form that the runtime expects.
template <class T>
auto ToManaged(T&& result) {
    using Value = std::remove_cvref_t<T>;
    if constexpr (Text<T>) {
        return MonoStringNew(result);
    } else if constexpr (EngineObject<T>) {
        return GetOrCreateScriptWrapper(const_cast<Value*>(&result));
    } else if constexpr (requires { static_cast<const Object*>(result); }) {
        return GetOrCreateScriptWrapper(const_cast<Object*>(static_cast<const Object*>(result)));
    } else {
        static_assert(Unconverted<Value> || ValueType<Value>, "this type cannot go to a script");
        return Value(result);
    }
}

}  // namespace vexil
