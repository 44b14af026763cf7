/*
 * Repairs a triangle list in place: repeated triangles are dropped, inward ones are turned, and
 * near-flat ones are merged away. The repairs share no state but the mesh. Their results differ in
 * meaning: false from the first two reports a change that has been made, while false from the last
 * means that too little surface is left.
 */
#include "physics/cooking/convex/HullSurface.h"

#include "physics/cooking/cleaning/VertexReducer.h"
#include "physics/foundation/math/BoundingVolumes.h"

namespace ph {
namespace {

/// Of a triangle's scaled normal, as a share of the square of the surface's diagonal.
constexpr float kSliverShare = 3e-5f;

struct Merge {
    uint32_t removed;
    uint32_t kept;
};

// Compares squared lengths. With ab = 9, ac = 1 and bc = 9 the result is {c, a}, so c gives way to
// a.
Merge shortestEdgeOf(const TriangleIndices& triangle, std::span<const PhVec3> vertices) {
    const auto [a, b, c] = triangle;
    const float ab = distanceSquared(vertices[a], vertices[b]);
    const float ac = distanceSquared(vertices[a], vertices[c]);
    if (distanceSquared(vertices[b], vertices[c]) < std::min(ab, ac)) return {c, b};
    return {ab > ac ? c : b, a};
}

}  // namespace

bool removeDuplicateFaces(IndexedMesh& surface) {
    auto reduced = VertexReducer<TriangleIndices>::reduce(surface.triangles);
    if (reduced.unique.size() == surface.triangles.size()) return true;
    surface.triangles = std::move(reduced.unique);
    return false;
}

bool fixWinding(IndexedMesh& surface) {
    PhVec3 offsetSum;
    // Summing offsets from the first vertex keeps the numbers small when the mesh is far from the
    // origin. Needs at least one vertex.
    for (const PhVec3& vertex : surface.vertices) offsetSum += vertex - surface.vertices[0];
    const PhVec3 centroid = surface.vertices[0] + offsetSum / static_cast<float>(surface.vertices.size());

    bool allOutward = true;
    for (TriangleIndices& triangle : surface.triangles) {
        if (!facesPoint(triangleAt(triangle, surface.vertices), centroid)) continue;
        swapWinding(triangle);
        allOutward = false;
    }
    return allOutward;
}

bool collapseSlivers(IndexedMesh& surface) {
    const PhBounds3 bounds = PhPointsAABB(surface.vertices);
    const float sliverSize = kSliverShare * distanceSquared(bounds.min, bounds.max);
    const auto isSliver = [&](const TriangleIndices& triangle) {
        return triangleAt(triangle, surface.vertices).scaledNormal().length() < sliverSize;
    };
    // Each pass gives the sliver a repeated index and so erases it, which means the loop must end.
    while (true) {
        const auto sliver = std::ranges::find_if(surface.triangles, isSliver);
        if (sliver == surface.triangles.end()) return true;

        const auto [removed, kept] = shortestEdgeOf(*sliver, surface.vertices);
        // The removed vertex stays in the vertex array, unused, so the other indices remain valid.
        for (TriangleIndices& triangle : surface.triangles) replaceIndex(triangle, removed, kept);
        std::erase_if(surface.triangles, hasRepeatedIndex);
        if (surface.triangles.size() <= 4) return false;
    }
}

}  // namespace ph
