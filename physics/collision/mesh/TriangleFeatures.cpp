/*
 * Measures how a point or sphere lies to the triangles near it, so that contact code can choose a
 * direction to push in. One test accepts a sphere clear of all three edges, one gives the greatest
 * height over a list, and one looks for the nearest surface that a point has sunk through.
 */
#include "physics/collision/mesh/TriangleFeatures.h"

#include "physics/collision/convex/PolygonClipper.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {

bool liesWellInside(const PhSphere& sphere, const PhTriangle& triangle) {
    const PhVec3 normal = triangle.scaledNormal();
    for (int k = 0; k < 3; ++k) {
        const PhSegment edge = triangleEdge(triangle, k);
        // The distance is negative inside the wall. Written as a negated `>=`, the test also turns
        // down a NaN.
        if (!(-wallOnEdge(edge.p0, edge.p1, normal).distance(sphere.center) >= sphere.radius)) return false;
    }
    return true;
}

float heightOver(std::span<const NearTriangle> triangles, const PhVec3& point) {
    // Stays at this value for an empty list.
    float height = -kMaxFloat;
    for (const NearTriangle& near : triangles)
        height = std::max(height, ComputeTrianglePlane(near.shape).distance(point));
    return height;
}

// Needs the triangles that face the point in the list too, since `isOuterSide` looks among them.
std::optional<SunkenPoint> findSunkenPoint(const PhVec3& point, float allowance,
                                           std::span<const NearTriangle> triangles, const InternalTriangleMesh& mesh) {
    constexpr float kLeastCosine = 0.5f;
    constexpr float kOppositeCosine = -0.99f;
    constexpr float kRounding = 0.01f;
    std::optional<SunkenPoint> nearest;
    // Shrinks to each depth found, so a later triangle must be strictly nearer.
    float reach = allowance;
    for (const NearTriangle& near : triangles) {
        if (facesPoint(near.shape, point)) continue;
        const TriangleDistance closest = PointTriangleDistSq(point, near.shape);
        if (closest.distanceSquared >= square(reach) || isOnActiveEdge(closest, mesh.getEdgeFlags(near.index)))
            continue;
        const PhVec3 surface = barycentricPoint(near.shape, closest.u, closest.v);
        const PhVec3 normal = near.shape.unitNormal();
        PhVec3 way = surface - point;
        const float depth = way.unitize();
        if (depth > 0 && dot(way, normal) < kLeastCosine) continue;
        // A point in front of one side of a sheet is behind the other, but has not come through it.
        const float height = dot(point - near.shape.verts[0], normal);
        // With an allowance of 0.1, a height of -0.05 and an opposite plane at 0.0505, the two
        // differ by 0.0005, under the 0.001 allowed, and count as one sheet.
        const auto isOuterSide = [&](const NearTriangle& other) {
            const PhPlane plane = ComputeTrianglePlane(other.shape);
            return dot(plane.normal, normal) < kOppositeCosine && plane.distance(point) > 0 &&
                   std::fabs(plane.distance(point) + height) < kRounding * allowance;
        };
        if (std::ranges::any_of(triangles, isOuterSide)) continue;
        nearest = SunkenPoint{depth > 0 ? way : normal, depth, near.index};
        reach = depth;
    }
    return nearest;
}

}  // namespace ph
