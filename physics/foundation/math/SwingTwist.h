#pragma once

#include "physics/foundation/math/Quat.h"

namespace ph {

/// A rotation as a twist about x, followed by a swing about an axis in the yz plane.
struct SwingTwist {
    PhQuat swing;
    PhQuat twist;

    /// With `q.w` >= 0 both parts are the short way round. A swing by half a turn has no twist.
    static SwingTwist of(const PhQuat& q) {
        const float c = std::sqrt(square(q.w) + square(q.x));
        if (c == 0) return {q, {}};
        return {{0, (q.w * q.y - q.z * q.x) / c, (q.x * q.y + q.w * q.z) / c, c}, {q.x / c, 0, 0, q.w / c}};
    }
};

/// The same rotation, the short way round.
constexpr PhQuat shorterWay(const PhQuat& q) {
    return q.w < 0 ? -q : q;
}

/// The axis of a rotation times tan(angle / 4), which grows steadily with the angle over the whole turn.
constexpr PhVec3 quarterTangents(const PhQuat& q) {
    return q.vector() / (q.w + 1);
}

constexpr PhQuat fromQuarterTangents(const PhVec3& t) {
    return PhQuat(t * 2, 1 - t.lengthSquared()) * (1 / (1 + t.lengthSquared()));
}

/// What an elliptic cone makes of a value that is `aboutY` for swings about y and `aboutZ` for swings about z.
/// `swingAxis` is a unit vector in the yz plane.
constexpr float blendAroundCone(const PhVec3& swingAxis, float aboutY, float aboutZ) {
    const float denominator = square(swingAxis.y) * aboutZ + square(swingAxis.z) * aboutY;
    return denominator != 0 ? aboutY * aboutZ / denominator : 0;
}

}  // namespace ph
