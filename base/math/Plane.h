#pragma once

#include "base/math/Vector3.h"

namespace vexil {

/// The points p with normal . p + distance = 0. The normal points to the front.
struct Plane {
    Vector3f normal;
    float distance = 0;

    /// Negative behind the plane; a true distance when the normal has unit length.
    constexpr float GetDistanceToPoint(const Vector3f& point) const { return Dot(normal, point) + distance; }

    /// Gives the normal unit length without moving the plane.
    void NormalizeRobust() {
        const float scale = 1 / Magnitude(normal);
        normal *= scale;
        distance *= scale;
    }
};

}  // namespace vexil
