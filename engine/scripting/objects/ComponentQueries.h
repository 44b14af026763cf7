#pragma once

#include <string_view>

#include "engine/scene/Component.h"
#include "engine/scripting/runtime/Mono.h"

// Finding and adding components by the classes that scripts know. A class of the scripting API stands for the engine
// class of its name; any other class, and `MonoBehaviour`, stands for the scripts that extend or implement it.

namespace vexil {

/// The first match; null if there is none, and for a null class.
Component* GetComponentOfType(const GameObject& gameObject, MonoClass* klass);

/// All matches, in their order, as a managed array.
MonoArray* GetComponentsOfType(const GameObject& gameObject, MonoClass* klass, MonoClass* elementClass);

/// By the name of an engine class or of a script's class.
Component* GetComponentByName(const GameObject& gameObject, std::string_view name);

/// Both log a refusal and give null. Null for the class raises a `NullReferenceException`.
Component* AddComponentWithType(GameObject& gameObject, MonoClass* klass);
Component* AddComponentByClassName(GameObject& gameObject, std::string_view name);

}  // namespace vexil
