#pragma once

#include <span>

#include "base/math/Vector3.h"
#include "engine/object/PPtr.h"

namespace vexil {

class Collider;

/// One point at which two colliders touch, as the receiver of the message sees it.
struct ContactPoint {
    Vector3f point;
    Vector3f normal;  ///< Points away from the other collider.
    PPtr<Collider> thisCollider;
    PPtr<Collider> otherCollider;
};

/// The argument of "OnCollisionEnter", "OnCollisionStay" and "OnCollisionExit"; valid during the message.
struct Collision {
    PPtr<Collider> collider;                 ///< What the receiver hit.
    Vector3f relativeVelocity;               ///< Of the other side against the receiver, before the step.
    std::span<const ContactPoint> contacts;  ///< Empty on exit.
};

}  // namespace vexil
