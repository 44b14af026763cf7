#pragma once

#include <optional>
#include <span>

#include "physics/foundation/math/Primitives.h"
#include "physics/geo/GeoContainer.h"

namespace ph {

inline PhTriangle triangleAt(const TriangleIndices& indices, std::span<const PhVec3> vertices) {
    return {{vertices[indices[0]], vertices[indices[1]], vertices[indices[2]]}};
}

/// The point with weight `u` on the second vertex and `v` on the third.
constexpr PhVec3 barycentricPoint(const PhTriangle& triangle, float u, float v) {
    return triangle.verts[0] * (1 - u - v) + triangle.verts[1] * u + triangle.verts[2] * v;
}

float surfaceArea(const PhTriangle& triangle);

/// Whether the point lies in the triangle's plane or in front of it.
bool facesPoint(const PhTriangle& triangle, const PhVec3& point);

/// Whether the point lies inside the triangle or on its outline, when both are seen along a coordinate axis.
bool PointInTriangle2D(const PhVec3& point, const PhTriangle& triangle, int axis);

/// The normal is zero when the triangle has no area.
inline PhPlane ComputeTrianglePlane(const PhTriangle& triangle) {
    return PhPlane::through(triangle.verts[0], triangle.unitNormal());
}

GeoScratch<PhPlane> ComputeTrianglePlanes(std::span<const TriangleIndices> triangles, std::span<const PhVec3> vertices);

/// The plane that fits a polygon best, by Newell's method; nothing for a polygon without vertices.
std::optional<PhPlane> ComputePolygonPlane(std::span<const uint32_t> polygon, std::span<const PhVec3> vertices);

/// The centre of a surface, with each triangle weighted by its area; nothing for a surface without area.
std::optional<PhVec3> ComputeAreaWeightedCenter(std::span<const TriangleIndices> triangles,
                                                std::span<const PhVec3> vertices);

enum class Inflation {
    kProportional,  ///< The amount is a fraction of each vertex's distance from the centroid.
    kAbsolute,      ///< The amount is a length.
};

/// Moves the vertices away from the centroid.
PhTriangle PhInflateTriangle(const PhTriangle& triangle, float amount, Inflation kind);

void swapWinding(TriangleIndices& indices);
void swapWinding(PhTriangle& triangle);

/// Replaces the first index that equals `from`; false when there is none.
bool replaceIndex(TriangleIndices& indices, uint32_t from, uint32_t to);

bool hasRepeatedIndex(const TriangleIndices& indices);

/// Which edge joins the vertices a and b, in either order: 0 for the corners 0 and 1, 1 for 0 and 2, 2 for 1 and 2.
std::optional<int> edgeSlot(const TriangleIndices& indices, uint32_t a, uint32_t b);

}  // namespace ph
