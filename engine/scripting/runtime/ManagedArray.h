#pragma once

#include <algorithm>
#include <span>

#include "engine/scripting/runtime/Mono.h"

namespace vexil {

/// The elements of a managed array, in place; for null, an empty span without data. References among them must be
/// written with `StoreReference`.
template <class T>
std::span<T> GetArrayElements(MonoArray* array) {
    if (!array) return {};
    return {reinterpret_cast<T*>(mono_array_addr_with_size(array, sizeof(T), 0)), mono_array_length(array)};
}

inline MonoArray* AllocateArray(MonoClass* elementClass, size_t length) {
    return mono_array_new(mono_domain_get(), elementClass, length);
}

/// A managed copy of values that hold no references and have the layout of `elementClass`.
template <class T>
MonoArray* CreateManagedArrayFromBuffer(std::span<const T> values, MonoClass* elementClass) {
    MonoArray* array = AllocateArray(elementClass, values.size());
    std::ranges::copy(values, GetArrayElements<T>(array).begin());
    return array;
}

}  // namespace vexil
