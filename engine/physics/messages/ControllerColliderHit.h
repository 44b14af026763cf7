#pragma once

#include "base/math/Vector3.h"
#include "engine/object/Object.h"

namespace vexil {

class CharacterController;
class Collider;

/// A collider that a character ran into.
struct ControllerColliderHit {
    CharacterController& controller;
    Collider& collider;
    Vector3f point;
    Vector3f normal;         ///< Points toward the character.
    Vector3f moveDirection;  ///< Of the stretch of the move that ended there.
    float moveLength;        ///< How long that stretch would have been.
};

/// Makes the argument of "OnControllerColliderHit", which only scripts receive. Without one nothing is sent.
inline ManagedObject* (*gControllerHitConverter)(const ControllerColliderHit& hit) = nullptr;

}  // namespace vexil
