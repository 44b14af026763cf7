#pragma once

#include "engine/object/Object.h"

namespace vexil {

class GameObject;

/// Destroys any object at once: a component leaves its game object, a game object takes its subtree along. A refusal
/// is logged and gives false.
bool DestroyObjectWithChecks(Object* object, bool skipDependencyCheck = false);

/// The same after `delay` seconds of game time, in a fixed step or after an update queue.
void DestroyObjectDelayed(Object* object, float delay = 0);

/// Destroys a game object and those below it. All are told before the first is deleted; children go before parents.
void DestroyGameObjectHierarchy(GameObject& root);

}  // namespace vexil
