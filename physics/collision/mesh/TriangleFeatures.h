#pragma once

#include "physics/collision/LowContactMethod.h"
#include "physics/collision/mesh/MeshScratch.h"
#include "physics/mesh/triangle/InternalTriangleMesh.h"

// Edge k of a triangle runs from its vertex k to the next.

namespace ph {

constexpr PhSegment triangleEdge(const PhTriangle& triangle, int k) {
    return {triangle.verts[k], triangle.verts[(k + 1) % 3]};
}

constexpr bool isEdgeActive(PhFlags<TriangleEdgeFlag> flags, int k) {
    using enum TriangleEdgeFlag;
    return flags.has(std::array{kActive01, kActive12, kActive20}[k]);
}

constexpr bool isEdgeOwned(PhFlags<TriangleEdgeFlag> flags, int k) {
    using enum TriangleEdgeFlag;
    return !flags.has(std::array{kNotOwned01, kNotOwned12, kNotOwned02}[k]);
}

/// Whether a closest point lies on an active edge of its triangle, or at the end of one.
constexpr bool isOnActiveEdge(const TriangleDistance& closest, PhFlags<TriangleEdgeFlag> flags) {
    constexpr float kNearlyOne = 0.9999f;
    return (closest.v == 0 && isEdgeActive(flags, 0)) ||
           (closest.u + closest.v >= kNearlyOne && isEdgeActive(flags, 1)) ||
           (closest.u == 0 && isEdgeActive(flags, 2));
}

/// A point right behind a surface that can only have come through it.
struct SunkenPoint {
    PhVec3 wayOut;  ///< The direction of the shortest one.
    float depth;
    uint32_t triangle;
};

/// Nothing for a point that lies in front of the triangles, deeper than `allowance`, or past the rim of the surface.
std::optional<SunkenPoint> findSunkenPoint(const PhVec3& point, float allowance,
                                           std::span<const NearTriangle> triangles, const InternalTriangleMesh& mesh);

/// How far a point is in front of the triangle that it is farthest in front of.
float heightOver(std::span<const NearTriangle> triangles, const PhVec3& point);

/// Whether the sphere, seen along the triangle's normal, lies wholly inside the triangle.
bool liesWellInside(const PhSphere& sphere, const PhTriangle& triangle);

}  // namespace ph
