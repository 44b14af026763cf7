/*
 * Answers geometric questions about single triangles, triangle lists and polygons: areas, planes,
 * centres, containment and edge lookup. Where indices are resolved against a vertex array, their
 * range is not checked here, so the caller must pass indices that exist in it. The functions keep
 * no state between calls.
 */
#include "physics/geo/TriangleGeometry.h"

#include <utility>

namespace ph {

float surfaceArea(const PhTriangle& triangle) {
    // The scaled normal is twice as long as the area.
    return triangle.scaledNormal().length() / 2;
}

bool facesPoint(const PhTriangle& triangle, const PhVec3& point) {
    // Only the sign counts, so the normal need not have unit length. A triangle without area has a
    // zero normal and accepts any finite point.
    return dot(triangle.scaledNormal(), point - triangle.verts[0]) >= 0;
}

bool PointInTriangle2D(const PhVec3& point, const PhTriangle& triangle, int axis) {
    // Two triangles get the same number with opposite signs for the edge that they share, so no point slips between.
    const auto side = [&](int from, int to) {
        // The component along `axis` depends only on the other two coordinates, which does the
        // projection.
        return cross(triangle.verts[from] - point, triangle.verts[to] - point)[axis];
    };
    const auto [least, most] = std::minmax({side(0, 1), side(1, 2), side(2, 0)});
    // Either winding works: sides of 2, 3 and 0 pass, and so do -2, -3 and 0. Three zeros fail, as
    // when the triangle is seen edge-on with the point in line with it.
    return (least >= 0) != (most <= 0);
}

GeoScratch<PhPlane> ComputeTrianglePlanes(std::span<const TriangleIndices> triangles,
                                          std::span<const PhVec3> vertices) {
    GeoScratch<PhPlane> planes;
    planes.reserve(triangles.size());
    for (const TriangleIndices& indices : triangles)
        planes.push_back(ComputeTrianglePlane(triangleAt(indices, vertices)));
    return planes;
}

std::optional<PhPlane> ComputePolygonPlane(std::span<const uint32_t> polygon, std::span<const PhVec3> vertices) {
    if (polygon.empty()) return std::nullopt;
    // Working from one of its own vertices keeps a small polygon far from the origin precise.
    const PhVec3 origin = vertices[polygon.back()];
    PhVec3 normal;
    PhVec3 sum;
    // Starts at zero, which is the last vertex relative to `origin`, so the first step closes the
    // polygon. A counterclockwise unit square in the xy plane sums to a z of 2, twice its area.
    PhVec3 previous;
    for (const uint32_t index : polygon) {
        const PhVec3 vertex = vertices[index] - origin;
        const PhVec3 step = previous - vertex;
        const PhVec3 both = previous + vertex;
        normal += {step.y * both.z, step.z * both.x, step.x * both.y};
        sum += vertex;
        previous = vertex;
    }
    return PhPlane::through(origin + sum / static_cast<float>(polygon.size()), normal.unit());
}

std::optional<PhVec3> ComputeAreaWeightedCenter(std::span<const TriangleIndices> triangles,
                                                std::span<const PhVec3> vertices) {
    if (triangles.empty() || vertices.empty()) return std::nullopt;
    // Centroids are measured from a vertex, so that a mesh far from the origin loses less
    // precision in the sum.
    const PhVec3 origin = vertices[0];
    PhVec3 sum;
    float totalArea = 0;
    for (const TriangleIndices& indices : triangles) {
        const PhTriangle triangle = triangleAt(indices, vertices);
        sum += (triangle.centroid() - origin) * surfaceArea(triangle);
        totalArea += surfaceArea(triangle);
    }
    // The test also keeps a total of zero out of the division.
    return totalArea > 0 ? std::optional(origin + sum / totalArea) : std::nullopt;
}

PhTriangle PhInflateTriangle(const PhTriangle& triangle, float amount, Inflation kind) {
    // Taken once, before a vertex moves, so that all three move away from the same point.
    const PhVec3 centroid = triangle.centroid();
    PhTriangle inflated = triangle;
    for (PhVec3& vertex : inflated.verts) {
        const PhVec3 outward = vertex - centroid;
        // With an amount of 0.5, a vertex at distance 2 ends at 3 when proportional and at 2.5
        // when absolute.
        vertex += (kind == Inflation::kAbsolute ? outward.unit() : outward) * amount;
    }
    return inflated;
}

// Corner 0 stays in place while the order around the triangle, and with it the normal, is
// reversed.
void swapWinding(TriangleIndices& indices) {
    std::swap(indices[1], indices[2]);
}

void swapWinding(PhTriangle& triangle) {
    std::swap(triangle.verts[1], triangle.verts[2]);
}

bool replaceIndex(TriangleIndices& indices, uint32_t from, uint32_t to) {
    const auto found = std::ranges::find(indices, from);
    if (found == indices.end()) return false;
    *found = to;
    return true;
}

bool hasRepeatedIndex(const TriangleIndices& indices) {
    return indices[0] == indices[1] || indices[1] == indices[2] || indices[2] == indices[0];
}

std::optional<int> edgeSlot(const TriangleIndices& indices, uint32_t a, uint32_t b) {
    const auto joins = [&](int first, int second) {
        // Both pairs are sorted before they are compared, so indices 7, 4, 9 and the edge 9, 7
        // match at corners 0 and 2, which is slot 1.
        return std::minmax(indices[first], indices[second]) == std::minmax(a, b);
    };
    if (joins(0, 1)) return 0;
    if (joins(0, 2)) return 1;
    if (joins(1, 2)) return 2;
    return std::nullopt;
}

}  // namespace ph
