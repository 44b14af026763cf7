/*
 * Tests a sphere, box or capsule against a convex hull and remembers what settled the answer. The
 * cached mode picks one cheap test to try first; if that settles it, the cache stays as it is.
 * Otherwise the full test finds the polygon facing the solid's centre, then looks for a touched
 * triangle, and rewrites the cache. The overloads of `centerOf` and `reachAlong` let one template
 * serve all three solids.
 */
#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/overlap/ConvexOverlap.h"
#include "physics/mesh/convex/ConvexMesh.h"
#include "physics/spatial/VolumeCollider.h"
#include "physics/spatial/VolumeTests.h"

namespace ph {
namespace {

using enum TriggerOverlapCache::Mode;

PhVec3 centerOf(const PhSphere& sphere) {
    return sphere.center;
}
PhVec3 centerOf(const PhBox& box) {
    return box.center;
}
PhVec3 centerOf(const PhCapsule& capsule) {
    return capsule.segment.center();
}

// How far each solid reaches from its centre along a unit vector.

float reachAlong(const PhSphere& sphere, const PhVec3&) {
    return sphere.radius;
}
float reachAlong(const PhBox& box, const PhVec3& axis) {
    return box.radiusAlong(axis);
}
float reachAlong(const PhCapsule& capsule, const PhVec3& axis) {
    // The direction spans the whole segment, hence the half: a length of 4 along the axis and a
    // radius of 1 reach 3.
    return std::fabs(dot(capsule.segment.direction(), axis)) / 2 + capsule.radius;
}

// Tries a single axis, from the solid's centre to the hull's. True proves a gap; false proves
// nothing, so the caller must go on to the full test.
template <typename Solid>
bool isApartBetweenCenters(const Solid& solid, const ConvexMesh& mesh, VertexStamps& stamps) {
    const PhVec3 axis = (mesh.getHull().center - centerOf(solid)).unit();
    return mesh.projectHull(axis, stamps).min > dot(centerOf(solid), axis) + reachAlong(solid, axis);
}

}  // namespace

template <typename Solid>
bool OverlapSolidConvex(const Solid& solid, const ConvexMesh& mesh, TriggerOverlapCache& cache, VertexStamps& stamps) {
    const PhVec3 center = centerOf(solid);
    switch (cache.mode) {
        case kOuterPolygon:
            if (isApartBetweenCenters(solid, mesh, stamps)) return false;
            break;
        case kInnerSphere:
            if (cache.innerSphere.contains(center)) return true;
            break;
        case kTouchedTriangle:
            if (Spatial::touchesTriangle(solid, triangleAt(mesh.getTriangles()[cache.index], mesh.getVertices())))
                return true;
            break;
    }

    // Only in `kOuterPolygon` mode is `index` a polygon to start the search from; in
    // `kTouchedTriangle` mode it numbers a triangle.
    const uint32_t polygon = findFacingPolygon(mesh.getHull(), center, cache.mode == kOuterPolygon ? cache.index : 0);
    const float height = mesh.getHull().polygons[polygon].plane.distance(center);
    if (height < 0) {
        // A height of -0.3 gives a sphere of radius 0.3 that stays behind the facing plane. While
        // the centre remains in it, later calls return at once.
        cache = {.mode = kInnerSphere, .innerSphere = {center, -height}};
    } else if (const std::optional<uint32_t> triangle = Spatial::FindTouchedTriangle(solid, mesh.getModel())) {
        cache = {kTouchedTriangle, *triangle};
    } else {
        cache = {kOuterPolygon, polygon};
    }
    return cache.mode != kOuterPolygon;
}

// The header only declares the template, so each solid that callers may pass needs its
// instantiation here.
template bool OverlapSolidConvex(const PhSphere&, const ConvexMesh&, TriggerOverlapCache&, VertexStamps&);
template bool OverlapSolidConvex(const PhBox&, const ConvexMesh&, TriggerOverlapCache&, VertexStamps&);
template bool OverlapSolidConvex(const PhCapsule&, const ConvexMesh&, TriggerOverlapCache&, VertexStamps&);

}  // namespace ph
