#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/overlap/ConvexOverlap.h"
#include "physics/geo/RayTests.h"
#include "physics/mesh/triangle/InternalTriangleMesh.h"

namespace ph {
namespace {

bool pierces(const PhSegment& segment, const PhTriangle& triangle) {
    const auto hit = PhIntersectRayWithTriangle({segment.p0, segment.direction()}, triangle, TriangleSides::kBoth);
    return hit && hit->distance >= 0 && hit->distance <= 1;
}

}  // namespace

bool OverlapConvexMesh(const LowConvexInterface& hull, const PhMat34& hullPose, const InternalTriangleMesh& mesh,
                       Spatial::OBBCollider& collider) {
    const PhBox box = PhBox::fromBounds(hull.getLocalBounds()).transformed(hullPose);
    const PhMat34 toHull = hullPose.inverse();
    // What a hull cuts out of a triangle has a corner inside of it, or reaches at least two of its sides.
    return std::ranges::any_of(collider.Collide(box, mesh.getModel()), [&](uint32_t index) {
        const PhTriangle triangle = mesh.getTriangle(index).transformed(toHull);
        const auto& [a, b, c] = triangle.verts;
        return hull.touches({a, b}) || hull.touches({b, c}) ||
               std::ranges::any_of(hull.edges, [&](const HullEdge& edge) {
                   return pierces({hull.vertices[edge.vertices[0]], hull.vertices[edge.vertices[1]]}, triangle);
               });
    });
}

}  // namespace ph
