#pragma once

#include "physics/foundation/math/Quat.h"

// Rotations written as the axis times the angle, in world space.

namespace ph {

/// The shorter rotation that takes `from` to `to`.
inline PhVec3 rotationBetween(const PhQuat& from, const PhQuat& to) {
    if (from == to) return {};
    PhQuat relative = to * from.conjugate();
    if (relative.w < 0) relative = -relative;
    constexpr float kNoRotation = 1e-8f;
    const float sine = relative.vector().length();
    return sine < kNoRotation ? PhVec3() : relative.vector() * (2 * std::atan2(sine, relative.w) / sine);
}

inline PhQuat turnedBy(const PhQuat& orientation, PhVec3 rotation) {
    const float angle = rotation.unitize();
    return (PhQuat::fromAxisAngle(rotation, angle) * orientation).unit();
}

}  // namespace ph
