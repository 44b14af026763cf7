/*
 * Computes squared distances and closest points by clamped projection. A pair of segments is
 * solved by guessing a point on the first, projecting it onto the second and projecting the result
 * back. Triangles reuse the point and segment queries for their edges and add a test for points
 * that lie over the interior. Results carry parameters and weights instead of positions.
 */
#include "physics/geo/Distance.h"

#include <optional>

namespace ph {
namespace {

/// The squared sine of the angle below which two directions count as parallel.
constexpr float kParallelSineSquared = 1e-12f;

/// The parameter in [0, 1] of the point of the segment (0, direction) that is closest to `offset`.
float projectOntoSegment(const PhVec3& offset, const PhVec3& direction) {
    const float along = dot(offset, direction);
    // A segment of length 0 gives 0 here and so returns before the division.
    if (along <= 0) return 0;
    const float lengthSquared = direction.lengthSquared();
    return along >= lengthSquared ? 1 : along / lengthSquared;
}

/// Where on `a` to start looking for the point closest to `b`.
float firstGuess(const PhSegment& a, const PhSegment& b) {
    const PhVec3 dirA = a.direction();
    const PhVec3 dirB = b.direction();
    const PhVec3 normal = cross(dirA, dirB);
    // The squared length of the cross product is the product of both squared lengths and the
    // squared sine, so the test does not depend on scale. A segment of length 0 makes both sides 0
    // and goes on to the parallel case.
    if (normal.lengthSquared() > kParallelSineSquared * dirA.lengthSquared() * dirB.lengthSquared()) {
        return std::clamp(dot(cross(b.p0 - a.p0, dirB), normal) / normal.lengthSquared(), 0.0f, 1.0f);
    }
    // Share the offset of the centres out between the segments in proportion to their lengths.
    const float scale = dirA.length() * (dirA.length() + dirB.length());
    // With a from x = 0 to 4 and b beside it from x = 2 to 4, the centres are 1 apart and this
    // gives 0.5 + 4 / 24, about 0.67. That is x = 2.67, inside the common stretch.
    return scale > 0 ? std::clamp(0.5f + dot(b.center() - a.center(), dirA) / scale, 0.0f, 1.0f) : 0;
}

/// The closest approach to the triangle's outline. `toEdge` measures one edge and gives its parameter as `t`.
template <typename ToEdge>
TriangleDistance closestOnOutline(const PhTriangle& triangle, ToEdge toEdge) {
    const auto& [v0, v1, v2] = triangle.verts;
    const SegmentDistance first = toEdge(PhSegment{v0, v1});
    const SegmentDistance second = toEdge(PhSegment{v0, v2});
    const SegmentDistance third = toEdge(PhSegment{v1, v2});
    // Edge parameters become vertex weights: on the last edge, t = 0.25 means 0.75 of v1 and 0.25
    // of v2. On a tie the earlier edge wins.
    return std::ranges::min({TriangleDistance{first.distanceSquared, first.t, 0, first.s},
                             TriangleDistance{second.distanceSquared, 0, second.t, second.s},
                             TriangleDistance{third.distanceSquared, 1 - third.t, third.t, third.s}},
                            {}, &TriangleDistance::distanceSquared);
}

/// The distance to the triangle's plane, if the point lies above or below the triangle itself.
std::optional<TriangleDistance> closestInInterior(const PhVec3& point, const PhTriangle& triangle) {
    const PhVec3 normal = triangle.scaledNormal();
    const float normalSquared = normal.lengthSquared();
    if (normalSquared == 0) return std::nullopt;

    const PhVec3 offset = point - triangle.verts[0];
    // The part of the offset along the normal drops out of the dot product, so the point need not
    // be projected onto the plane first.
    const float u = dot(cross(offset, triangle.verts[2] - triangle.verts[0]), normal) / normalSquared;
    const float v = dot(cross(triangle.verts[1] - triangle.verts[0], offset), normal) / normalSquared;
    if (u < 0 || v < 0 || u + v > 1) return std::nullopt;
    // The normal is not scaled to length 1, hence the division: a dot product of 6 with a normal
    // of length 2 gives 36 / 4 = 9, a distance of 3.
    return TriangleDistance{square(dot(offset, normal)) / normalSquared, u, v, 0};
}

std::optional<TriangleDistance> piercingPoint(const PhSegment& segment, const PhTriangle& triangle) {
    const PhVec3 normal = triangle.scaledNormal();
    const float startHeight = dot(segment.p0 - triangle.verts[0], normal);
    const float endHeight = dot(segment.p1 - triangle.verts[0], normal);
    // Past this test one height is negative and the other is not, so the divisor below cannot be
    // 0; heights 3 and -1 give t = 0.75. A segment within the plane leaves here and is handled by
    // the edge and end tests.
    if ((startHeight < 0) == (endHeight < 0)) return std::nullopt;

    const float t = startHeight / (startHeight - endHeight);
    const std::optional<TriangleDistance> inside = closestInInterior(segment.pointAt(t), triangle);
    if (!inside) return std::nullopt;
    return TriangleDistance{0, inside->u, inside->v, t};
}

}  // namespace

PointLineDistance PhRayPointDistSq(const PhRay& ray, const PhVec3& point) {
    const PhVec3 offset = point - ray.orig;
    // A direction of length 1 makes the dot product the parameter itself. Points behind the origin
    // clamp to 0.
    const float t = std::max(dot(offset, ray.dir), 0.0f);
    return {distanceSquared(offset, ray.dir * t), t};
}

PointLineDistance PhSegmentPointDistSq(const PhSegment& segment, const PhVec3& point) {
    const PhVec3 offset = point - segment.p0;
    const float t = projectOntoSegment(offset, segment.direction());
    return {distanceSquared(offset, segment.direction() * t), t};
}

SegmentDistance SegmentSegmentDistSq(const PhSegment& a, const PhSegment& b) {
    const PhVec3 offset = b.p0 - a.p0;
    const float t = projectOntoSegment(a.direction() * firstGuess(a, b) - offset, b.direction());
    const PhVec3 onB = offset + b.direction() * t;
    // Clamping on b can move the best point on a. For a from (0, 0) to (4, 0) and b from (1, 1) to
    // (3, 3), the guess is 0 and t clamps to 0, but the point (1, 1) is closest to s = 0.25.
    const float s = projectOntoSegment(onB, a.direction());
    return {distanceSquared(a.direction() * s, onB), s, t};
}

TriangleDistance PointTriangleDistSq(const PhVec3& point, const PhTriangle& triangle) {
    if (const auto inside = closestInInterior(point, triangle)) return *inside;
    return closestOnOutline(triangle, [&](const PhSegment& edge) {
        const PointLineDistance toEdge = PhSegmentPointDistSq(edge, point);
        return SegmentDistance{toEdge.distanceSquared, 0, toEdge.t};
    });
}

TriangleDistance SegmentTriangleDistSq(const PhSegment& segment, const PhTriangle& triangle) {
    if (const auto pierced = piercingPoint(segment, triangle)) return *pierced;

    TriangleDistance best =
        closestOnOutline(triangle, [&](const PhSegment& edge) { return SegmentSegmentDistSq(segment, edge); });
    // Without a piercing point, the closest pair involves either an edge or an end of the segment
    // over the interior, so these two tests finish the search.
    for (const float end : {0.0f, 1.0f}) {
        const auto inside = closestInInterior(end == 0 ? segment.p0 : segment.p1, triangle);
        if (inside && inside->distanceSquared < best.distanceSquared) {
            best = {inside->distanceSquared, inside->u, inside->v, end};
        }
    }
    return best;
}

}  // namespace ph
