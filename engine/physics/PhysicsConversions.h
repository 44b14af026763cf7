#pragma once

// Between the engine's values and those of the physics library. Both use the same axes and units.

#include "base/math/Quaternion.h"
#include "engine/scene/Transform.h"
#include "physics/foundation/math/Pose.h"

namespace vexil {

inline ph::PhVec3 ToPhysics(const Vector3f& v) {
    return {v.x, v.y, v.z};
}

inline ph::PhQuat ToPhysics(const Quaternionf& rotation) {
    const Quaternionf q = NormalizeQuaternionSafe(rotation);
    return {q.x, q.y, q.z, q.w};
}

inline Vector3f FromPhysics(const ph::PhVec3& v) {
    return {v.x, v.y, v.z};
}

inline Quaternionf FromPhysics(const ph::PhQuat& q) {
    return {q.x, q.y, q.z, q.w};
}

/// Physics knows no scale; colliders take it into the size of their shapes.
inline ph::PhPose GetWorldPose(const Transform& transform) {
    Vector3f position;
    Quaternionf rotation;
    transform.GetPositionAndRotation(position, rotation);
    return {ToPhysics(rotation), ToPhysics(position)};
}

}  // namespace vexil
