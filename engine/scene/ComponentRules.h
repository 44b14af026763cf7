#pragma once

#include <initializer_list>
#include <vector>

#include "engine/scene/Component.h"

// The rules for putting components on game objects and taking them off. A refusal gives null or false and, if the
// caller passes an `error`, the reason; the caller decides whether to log it.

namespace vexil {

class TextAsset;

/// Adds a component after those it requires. `script` is the script asset for `kMonoBehaviour`. Also null if a script
/// destroyed the new component at once.
Component* AddComponentWithChecks(GameObject& gameObject, ClassID id, TextAsset* script = nullptr,
                                  std::string* error = nullptr);

/// The same by the name of an engine class or of a script's class.
Component* AddComponentByName(GameObject& gameObject, std::string_view name, std::string* error = nullptr);

template <class T>
T* AddComponent(GameObject& gameObject) {
    return static_cast<T*>(AddComponentWithChecks(gameObject, T::kClassID));
}

/// The engine classes that components of an engine class need beside them, in ascending order.
std::vector<ClassID> GetRequiredClasses(ClassID id);

/// Whether components of one engine class need one of exactly the other on their game object.
bool RequiresComponent(ClassID component, ClassID required);

/// False for a transform, and for a component that another on the same game object depends on.
bool CanRemoveComponent(Component& component, std::string* error = nullptr);

/// A new, active game object. A component that cannot be added is logged and left out.
GameObject& CreateGameObjectWithComponents(std::string_view name, std::initializer_list<std::string_view> classNames);

/// The class name or, for a script component, "Name (Script)".
std::string GetComponentDisplayName(Component& component);

}  // namespace vexil
