/*
 * Raises an exception for a component that lacks the game object or transform that bindings of
 * placed components rely on.
 */
#include "engine/scripting/bindings/Marshalling.h"

#include "engine/scene/Transform.h"

namespace vexil {

void RaiseUnlessPlaced(const Component& component) {
    if (!component.GetGameObject()) RaiseVexilException("The component is not attached to any game object!");
    if (!component.FindComponent<Transform>()) RaiseVexilException("The component's game object has no transform!");
}

}  // namespace vexil
