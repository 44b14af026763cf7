#pragma once

#include "engine/scripting/bindings/Marshalling.h"

namespace vexil {

/// What a binding takes one of its parameters, or its result, to be. DeclaredCalls.h compares these with the
/// declarations.
struct BoundValue {
    enum class Kind {
        kNothing,
        kInteger,  ///< Also a boolean, character or enumeration.
        kFloat,
        kStructure,  ///< By value.
        kAddress,    ///< A `ref` or `out` parameter, or an `IntPtr` to a known type.
        kText,
        kArray,
        kType,
        kEngineObject,
        kManagedObject,
        kPointer,  ///< An `IntPtr`.
    };

    Kind kind = Kind::kNothing;
    size_t size = 0;  ///< In bytes, of the value or of an array's element; 0 if any will do.
    ClassID classID = ClassID::kUndefined;
};

template <class T>
constexpr BoundValue DescribeResult() {
    using enum BoundValue::Kind;
    using Value = std::remove_cvref_t<T>;
    using Target = std::remove_cv_t<std::remove_pointer_t<Value>>;
    if constexpr (std::is_void_v<T>) {
        return {};
    } else if constexpr (Text<T> || std::same_as<Target, MonoString>) {
        return {kText};
    } else if constexpr (std::same_as<Target, MonoArray>) {
        return {kArray};
    } else if constexpr (std::same_as<Target, MonoClass>) {
        return {kType};
    } else if constexpr (std::same_as<Target, MonoObject>) {
        return {kManagedObject};
    } else if constexpr (EngineObject<Target>) {
        return {kEngineObject, 0, Target::kClassID};
    } else if constexpr (std::is_pointer_v<Value>) {
        return {kPointer};
    } else if constexpr (std::is_class_v<Value>) {
        return {kStructure, sizeof(Value)};
    } else {
        return {std::is_floating_point_v<Value> ? kFloat : kInteger, sizeof(Value)};
    }
}

template <class T>
constexpr BoundValue DescribeParameter() {
    using enum BoundValue::Kind;
    using Value = std::remove_cvref_t<T>;
    constexpr BoundValue asResult = DescribeResult<T>();
    if constexpr (kIsHandle<Value> && requires { typename Value::element_type; }) {
        return {kArray, sizeof(typename Value::element_type)};
    } else if constexpr (kIsHandle<Value>) {
        return {kManagedObject};
    } else if constexpr (asResult.kind == kStructure) {
        return {kAddress, asResult.size};
    } else if constexpr (asResult.kind == kPointer && Complete<std::remove_pointer_t<Value>>) {
        return {kAddress, sizeof(std::remove_pointer_t<Value>)};
    } else {
        return asResult;
    }
}

}  // namespace vexil
