#pragma once

#include <optional>
#include <span>

#include "physics/foundation/math/Primitives.h"

// Where rays and segments meet shapes. Distances are in units of the ray direction's length.

namespace ph {

struct RayHit {
    float distance;
    PhVec3 point;
};

/// The distance may be negative. Nothing when the ray runs parallel to the plane.
std::optional<RayHit> PhIntersectRayWithPlane(const PhRay& ray, const PhPlane& plane);

/// The same for the line through a segment; the distance is a true length from `p0` and is not limited to the segment.
std::optional<RayHit> PhIntersectSegmentWithPlane(const PhSegment& segment, const PhPlane& plane);

/// The direction has length 1. A ray that starts inside or on the sphere misses it.
std::optional<RayHit> PhIntersectRayWithSphere(const PhRay& ray, float maxDistance, const PhSphere& sphere);

/// The places where a line crosses the skin of a capsule, in no particular order and of any sign.
struct CapsuleCrossings {
    int count = 0;
    float distances[2] = {};
};

CapsuleCrossings PhIntersectRayWithCapsule(const PhRay& ray, const PhCapsule& capsule);

struct TriangleHit {
    float distance;  ///< Negative for a triangle behind the origin.
    float u;         ///< Weight of the second vertex.
    float v;         ///< Weight of the third.
};

enum class TriangleSides { kBoth, kFrontOnly };

/// The front is the side that `PhTriangle::scaledNormal` points to. `edgeTolerance` widens the triangle by about that
/// length.
[[gnu::always_inline]] inline std::optional<TriangleHit> PhIntersectRayWithTriangle(const PhRay& ray,
                                                                                    const PhTriangle& triangle,
                                                                                    TriangleSides sides,
                                                                                    float edgeTolerance = 0) {
    // The squared share of a triangle's edges below which its area, as seen along the ray, is all rounding.
    constexpr float kLeastShareSquared = 1e-12f;
    const PhVec3 edge1 = triangle.verts[1] - triangle.verts[0];
    const PhVec3 edge2 = triangle.verts[2] - triangle.verts[0];
    const PhVec3 p = cross(ray.dir, edge2);
    const float determinant = dot(edge1, p);
    const float side = sides == TriangleSides::kBoth ? std::copysign(1.0f, determinant) : 1;
    // A weight is the distance from an edge times the edge's length, both as seen along the ray. This is near enough.
    const auto slackAt = [edgeTolerance](const PhVec3& edge) {
        return edgeTolerance * (std::fabs(edge.x) + std::fabs(edge.y) + std::fabs(edge.z));
    };

    // The weights stay multiplied by `whole` until the hit is certain.
    const float whole = determinant * side;
    const PhVec3 offset = ray.orig - triangle.verts[0];
    const float u = dot(offset, p) * side;
    const float slackU = slackAt(p);
    if (!(whole > 0) || u < -slackU || u > whole + slackU) return std::nullopt;
    const PhVec3 q = cross(offset, edge1);
    const float v = dot(ray.dir, q) * side;
    const float slackV = slackAt(edge1);
    if (v < -slackV || u + v > whole + slackU + slackV) return std::nullopt;
    if (square(whole) <= kLeastShareSquared * edge1.lengthSquared() * edge2.lengthSquared() * ray.dir.lengthSquared())
        return std::nullopt;
    return TriangleHit{dot(edge2, q) / determinant, u / whole, v / whole};
}

/// The distance to a convex polygon, from either side and of any sign. The polygon is enlarged by two percent, so
/// that no ray slips between neighbours.
std::optional<float> PhIntersectRayWithPolygonFan(const PhRay& ray, std::span<const PhVec3> vertices,
                                                  std::span<const uint8_t> polygon);

struct BoxCrossing {
    int face;     ///< Where the line enters: 0 to 2 the lower faces of x, y and z, 3 to 5 the upper ones.
    float entry;  ///< Negative when the ray starts inside.
    float exit;
};

/// The slab test. Nothing when the line misses the box or the box lies behind the origin.
std::optional<BoxCrossing> PhIntersectRayWithBox(const PhRay& ray, const PhBounds3& bounds);

struct BoxFaceHit {
    int axis;  ///< The axis of the face's normal.
    float distance;
    PhVec3 point;
};

/// The face through which a ray enters, with a little tolerance at its edges, to which `rim` is added. A ray that
/// starts inside misses.
std::optional<BoxFaceHit> PhRayAABBFaceHit(const PhRay& ray, const PhBounds3& bounds, float rim = 0);

/// The same, but a ray that starts inside hits at its origin.
std::optional<PhVec3> PhRayAABBHitPoint(const PhRay& ray, const PhBounds3& bounds);

/// One bit for each face that the point lies beyond: +x 0x01, -x 0x02, +y 0x04, -y 0x08, -z 0x10, +z 0x20.
uint32_t PhAABBOutcode(const PhBounds3& bounds, const PhVec3& point);

/// A point of the segment inside the box: an end that lies inside, else the place where it enters.
std::optional<PhVec3> PhSegmentAABBClipPoint(const PhSegment& segment, const PhBounds3& bounds);

/// Moves both ends outward by `length`.
inline PhSegment ExtendSegment(const PhSegment& segment, float length) {
    const PhVec3 extension = segment.direction().unit() * length;
    return {segment.p0 - extension, segment.p1 + extension};
}

/// Moves `moving` along `direction` until it meets `fixed`. The hit's point is the one of `moving`, before the move,
/// that gets there. Nothing when they pass each other, meet only at an end of `moving`, or are parallel.
std::optional<RayHit> LowSweepSegmentAgainstSegment(const PhSegment& moving, const PhVec3& direction,
                                                    const PhSegment& fixed);

}  // namespace ph
