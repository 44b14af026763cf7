#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/overlap/ConvexOverlap.h"
#include "physics/geo/RayTests.h"
#include "physics/mesh/triangle/InternalTriangleMesh.h"
#include "physics/spatial/PreparedQueries.h"

namespace ph {
namespace {

bool pierces(const PhSegment& segment, const PhTriangle& triangle) {
    const auto hit = PhIntersectRayWithTriangle({segment.p0, segment.direction()}, triangle, TriangleSides::kBoth);
    return hit && hit->distance >= 0 && hit->distance <= 1;
}

}  // namespace

bool OverlapConvexMesh(const LowConvexInterface& hull, const PhMat34& hullPose, const InternalTriangleMesh& mesh) {
    const PhMat34 toHull = hullPose.inverse();
    // Most triangles that the box around a large hull touches lie beside the hull, in a terrain thousands of them.
    const auto isBesideHull = [&](const PhBounds3& box) {
        const PhVec3 center = toHull.transform(box.center());
        return std::ranges::any_of(hull.polygons, [&](const HullPolygon& polygon) {
            const float height = polygon.plane.distance(center);
            return height > 0 && height > dot(box.extents(), absolute(hullPose.rotate(polygon.plane.normal)));
        });
    };
    const auto touchesHull = [&](const PhTriangle& triangle) {
        const auto& [a, b, c] = triangle.verts;
        const bool isBeside = std::ranges::any_of(hull.polygons, [&](const HullPolygon& polygon) {
            return std::ranges::all_of(triangle.verts, [&](const PhVec3& v) { return polygon.plane.distance(v) > 0; });
        });
        if (isBeside) return false;
        // The piece that a hull cuts out of a triangle has a corner inside of it, or reaches at least two of its sides.
        return hull.touches({a, b}) || hull.touches({b, c}) ||
               std::ranges::any_of(hull.edges, [&](const HullEdge& edge) {
                   return pierces({hull.vertices[edge.vertices[0]], hull.vertices[edge.vertices[1]]}, triangle);
               });
    };

    bool found = false;
    const auto hullBox = Spatial::prepare(PhBox::fromBounds(hull.getLocalBounds()).transformed(hullPose));
    mesh.getModel().Walk(
        [&](const Spatial::NodeBox& box) { return hullBox.touches(box) && !isBesideHull(box.bounds()); },
        [&](uint32_t index) {
            found = touchesHull(mesh.getTriangle(index).transformed(toHull));
            return !found;
        });
    return found;
}

}  // namespace ph
