#pragma once

#include "base/math/AABB.h"

namespace vexil {

class GameObject;

enum class PrimitiveType { kSphere, kCapsule, kCylinder, kCube, kPlane };

/// A new game object with a built-in mesh, a collider that fits it and the default material; null for an unknown type.
GameObject* CreatePrimitive(PrimitiveType type);

/// The local bounds of what a game object shows: those of its renderer or, if that is off, of its mesh. Without either
/// the box is empty and the answer false. Colliders fit themselves to it.
bool GetGameObjectLocalAABB(const GameObject& gameObject, AABB& bounds);

}  // namespace vexil
