#pragma once

#include "physics/foundation/math/Primitives.h"

// Slow distances that share no code with the library: the distance from a convex solid is a convex function, so a
// ternary search finds its minimum along a segment, and nested searches find it over a triangle.

namespace ph::test {

/// The least value of a convex function on [0, 1].
template <typename Function>
float minimize(const Function& function) {
    float low = 0;
    float high = 1;
    for (int i = 0; i < 36; ++i) {
        const float third = (high - low) / 3;
        if (function(low + third) < function(high - third)) {
            high -= third;
        } else {
            low += third;
        }
    }
    return function(low);
}

// Signed distances from a point to each solid: negative inside.

inline float signedDistance(const PhVec3& point, const PhSphere& sphere) {
    return distance(point, sphere.center) - sphere.radius;
}

inline float signedDistance(const PhVec3& point, const PhPlane& plane) {
    return plane.distance(point);
}

inline float signedDistance(const PhVec3& point, const PhBox& box) {
    const PhVec3 beyond = absolute(box.toLocal(point)) - box.extents;
    return maximum(beyond, {}).length() + std::min(beyond[largestAxis(beyond)], 0.0f);
}

inline float signedDistance(const PhVec3& point, const PhCapsule& capsule) {
    return minimize([&](float t) { return distance(point, capsule.segment.pointAt(t)); }) - capsule.radius;
}

inline float signedDistance(const PhVec3& point, const PhTriangle& triangle);

/// The least signed distance from any point of a segment, or of a triangle, to a solid.
template <typename Solid>
float leastDistance(const PhSegment& segment, const Solid& solid) {
    return minimize([&](float t) { return signedDistance(segment.pointAt(t), solid); });
}

template <typename Solid>
float leastDistance(const PhTriangle& triangle, const Solid& solid) {
    const auto& [a, b, c] = triangle.verts;
    return minimize([&](float t) { return leastDistance(PhSegment{lerp(a, b, t), lerp(a, c, t)}, solid); });
}

inline float signedDistance(const PhVec3& point, const PhTriangle& triangle) {
    return leastDistance(triangle, PhSphere{point, 0});
}

}  // namespace ph::test
