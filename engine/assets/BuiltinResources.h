#pragma once

#include <string_view>

#include "engine/object/Object.h"

namespace vexil {

/// Gives every built-in resource its instance ID. Until then none can be found.
void InitializeBuiltinResources();
void CleanupBuiltinResources();

/// Lets an object that comes from no file stand in for a built-in resource, until the next cleanup.
void ProvideBuiltinResource(std::string_view name, const Object& resource);

/// Loads nothing. 0 for a name that is not reserved.
InstanceID GetBuiltinResourceID(ClassID classID, std::string_view name);

/// An asset of the built-in resources file, loaded if need be. Null for a name that is not reserved; null with an
/// error if the file does not hold it. Main thread only.
Object* GetBuiltinResource(ClassID classID, std::string_view name);

/// For example `GetBuiltinResource<Shader>("Internal-Halo.shader")`.
template <class T>
T* GetBuiltinResource(std::string_view name) {
    return static_cast<T*>(GetBuiltinResource(T::kClassID, name));
}

}  // namespace vexil
