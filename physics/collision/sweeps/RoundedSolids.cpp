/*
 * Finds where a ray enters a capsule, or a parallelogram with a radius around it. The
 * parallelogram is tried first as two flat faces, lifted off its plane by the radius, and then as
 * a rim of four capsules along its sides. A parallelogram with no second side is a single capsule,
 * and one that is nearly a line is left to the rim alone.
 */
#include "physics/collision/sweeps/RoundedSolids.h"

#include "physics/geo/RayTests.h"

namespace ph {
namespace {

/// The squared sine below which two sides span no usable plane. So thin a parallelogram is all rim.
constexpr float kParallelSineSquared = 1e-6f;

std::optional<float> enterRim(const PhRay& ray, float limit, const PhSegment& edge, const PhVec3& halfAxis,
                              float radius) {
    // The corners go round in order, so that neighbours span the sides. Each entry found shortens
    // the limit for the sides still to come.
    const PhVec3 corners[] = {edge.p0 - halfAxis, edge.p1 - halfAxis, edge.p1 + halfAxis, edge.p0 + halfAxis};
    std::optional<float> nearest;
    for (int k = 0; k < 4; ++k) {
        const PhCapsule side{{corners[k], corners[(k + 1) % 4]}, radius};
        if (const auto entry = enterCapsule(ray, nearest.value_or(limit), side)) nearest = entry;
    }
    return nearest;
}

}  // namespace

std::optional<float> enterCapsule(const PhRay& ray, float limit, const PhCapsule& capsule) {
    // Most rays pass the capsule's whole line by more than the radius.
    const PhVec3 across = cross(ray.dir, capsule.segment.direction());
    // Divided by the length of `across` this is the distance between the two lines; comparing
    // squares saves the root and the division. Nearly parallel lines skip the test, as their cross
    // product is too short to give a distance.
    const float passing = dot(capsule.segment.p0 - ray.orig, across);
    if (across.lengthSquared() > kParallelSineSquared * capsule.segment.direction().lengthSquared() &&
        square(passing) > square(capsule.radius) * across.lengthSquared()) {
        return std::nullopt;
    }

    const auto [count, distances] = PhIntersectRayWithCapsule(ray, capsule);
    if (count == 0) return std::nullopt;
    const float entry = count == 1 ? distances[0] : std::min(distances[0], distances[1]);
    // A negative entry lies behind the start, as it does for a ray that begins inside the capsule.
    return entry >= 0 && entry <= limit ? std::optional(entry) : std::nullopt;
}

std::optional<float> enterRoundedParallelogram(const PhRay& ray, float limit, const PhSegment& edge,
                                               const PhVec3& halfAxis, float radius) {
    if (halfAxis.isZero()) return enterCapsule(ray, limit, {edge, radius});

    const PhVec3 along = edge.direction();
    const PhVec3 normal = cross(along, halfAxis);
    const float normalSquared = normal.lengthSquared();
    if (normalSquared <= kParallelSineSquared * along.lengthSquared() * halfAxis.lengthSquared()) {
        return enterRim(ray, limit, edge, halfAxis, radius);
    }

    // Both in units of the normal's length.
    const float height = dot(ray.orig - edge.p0, normal);
    // Gap and approach are both scaled by the normal's length, which cancels in their quotient.
    // For sides (2, 0, 0) and (0, 1, 0) that length is 2: from 3 above with radius 0.5, the gap is
    // 6 - 1 = 5, a straight descent approaches at 2, and the distance is 2.5.
    const float gap = std::fabs(height) - radius * std::sqrt(normalSquared);
    if (gap >= 0) {
        const float approach = height < 0 ? dot(ray.dir, normal) : -dot(ray.dir, normal);
        if (approach <= 0 || gap > approach * limit) return std::nullopt;
        const PhVec3 offset = ray.pointAt(gap / approach) - edge.p0;
        // The shares of `along` and `halfAxis` in the offset, times `normalSquared`. The first
        // runs from 0 to 1 because it starts at `edge.p0`, the second from -1 to 1 because the
        // edge is moved both ways.
        const float u = dot(cross(offset, halfAxis), normal);
        const float v = dot(cross(along, offset), normal);
        if (u >= 0 && u <= normalSquared && std::fabs(v) <= normalSquared) return gap / approach;
    }
    // Reached from between the two faces, or when the ray meets a face's plane outside the face.
    return enterRim(ray, limit, edge, halfAxis, radius);
}

}  // namespace ph
