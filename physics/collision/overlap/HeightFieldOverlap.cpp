/*
 * Decides whether a sphere, capsule, box or convex hull overlaps a height field, all in the
 * field's frame. Spheres and capsules are first rejected by their bounds and then share one sphere
 * test, which a capsule runs at both ends before its edges and axis are tried. A box is turned
 * into a hull, and hulls are tested by their corners, their edges and the field's own vertices.
 * The tests are chained so that the first hit ends the work, and nothing is kept between calls.
 */
#include "physics/collision/overlap/HeightFieldOverlap.h"

#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/convex/PlacedVertices.h"
#include "physics/collision/heightfield/HeightFieldFootprint.h"
#include "physics/collision/heightfield/HeightFieldQueries.h"
#include "physics/collision/heightfield/HeightFieldWalls.h"
#include "physics/geo/Distance.h"

namespace ph {
namespace {

/// Whether a sphere that lies beside the solid, in a hole or past the rim, touches an upright side of it.
bool sphereReachesWalls(const PhSphere& sphere, const LowHeightField& field) {
    bool reaches = false;
    // The callback has no way to stop the walk, so hits are gathered with `|=`. The radius test is
    // strict: a wall at exactly the radius does not count.
    forEachWall(field, field.getRangeUnder(sphere.bounds()), [&](uint32_t edge, uint32_t) {
        const auto way = findWayToWall(field.getEdgeSegment(edge), field.toFreeSide(kAxisY), sphere.center);
        reaches |= way && field.isSolidSide(field.isFlipped() ? way->depth : -way->depth) &&
                   way->offset.lengthSquared() < square(sphere.radius);
    });
    return reaches;
}

// The solid under the centre decides which quick test applies: the surface offset over solid
// ground, the walls over a hole or past the rim. If that gives no hit, the closest features of
// each cell under the bounds are tried. `withEdges` is false for a capsule's ends, since
// `capsuleReachesEdges` covers the edges along its whole length.
bool sphereReachesFeatures(const PhSphere& sphere, const LowHeightField& field, bool withEdges) {
    const bool isOverSolid = field.getSolidTriangleAt(sphere.center).has_value();
    if (isOverSolid && field.findSolidOffset(sphere.center)) return true;
    if (!isOverSolid && sphereReachesWalls(sphere, field)) return true;
    return field.getRangeUnder(sphere.bounds()).anyCell([&](uint32_t row, uint32_t column) {
        return std::ranges::any_of(field.findClosestFeatures(row, column, sphere.center, withEdges),
                                   [&](const FeaturePoint& closest) { return sphere.contains(closest.point); });
    });
}

bool capsuleReachesEdges(const PhCapsule& capsule, const LowHeightField& field) {
    const auto reaches = [&](uint32_t edge) {
        // The distance comes first, so that the solid triangle is looked up only for edges within
        // the radius.
        return SegmentSegmentDistSq(capsule.segment, field.getEdgeSegment(edge)).distanceSquared <
                   square(capsule.radius) &&
               field.getSolidEdgeTriangle(edge);
    };
    const GridRange range = field.getRangeUnder(capsule.bounds());
    return range.anyVertex([&](uint32_t row, uint32_t column) {
        return std::ranges::any_of(field.getOwnEdges(row, column, range), reaches);
    });
}

/// A segment can run through a thin field and have both of its ends in the open.
bool piercesField(const PhSegment& segment, const LowHeightField& field) {
    // With a thickness of 0 this is skipped, and the sunken crossings alone decide for a hull's
    // edge.
    return field.getLayout().thickness != 0 && IntersectSegmentWithHeightField(segment, field);
}

}  // namespace

bool OverlapSphereHeightField(const PhSphere& sphere, const LowHeightField& field) {
    return !field.isBeyondSolid(sphere.bounds()) && sphereReachesFeatures(sphere, field, true);
}

bool OverlapCapsuleHeightField(const PhCapsule& capsule, const LowHeightField& field) {
    if (field.isBeyondSolid(capsule.bounds())) return false;
    // The axis is tested last because it can run through the middle of a triangle while both ends
    // and all edges are farther away than the radius.
    return sphereReachesFeatures({capsule.segment.p0, capsule.radius}, field, false) ||
           sphereReachesFeatures({capsule.segment.p1, capsule.radius}, field, false) ||
           capsuleReachesEdges(capsule, field) || IntersectSegmentWithHeightField(capsule.segment, field);
}

bool OverlapBoxHeightField(const PhBox& box, const LowHeightField& field) {
    return OverlapConvexHeightField(LowConvexBox(box.extents), box.pose(), field);
}

bool OverlapConvexHeightField(const Polyhedron& hull, const PhMat34& hullPose, const LowHeightField& field) {
    const PlacedVertices corners(hull, hullPose);
    // Without a footprint there is no overlap, and the lambdas below rely on it being there.
    const auto footprint = HeightFieldFootprint::under(corners, field);
    if (!footprint) return false;

    const auto isSunken = [&](const PhVec3& corner) { return footprint->findSunkenCorner(corner).has_value(); };
    const auto reachesSolid = [&](const HullEdge& edge) {
        const PhSegment segment = corners.segmentOf(edge);
        // The visitor returns false to stop at the first crossing, so a false result means that
        // one was found.
        return !footprint->visitSunkenCrossings(segment, [](const EdgeCrossing&) { return false; }) ||
               piercesField(segment, field);
    };
    const auto isInsideHull = [&](uint32_t vertex, const PhVec3& position) {
        return hull.contains(hullPose.inverseTransform(position)) && field.isVertexActive(vertex);
    };
    // The field's vertices catch a peak that pokes into a face of the hull while none of the
    // hull's corners or edges is sunk.
    return std::ranges::any_of(corners, isSunken) || std::ranges::any_of(hull.edges, reachesSolid) ||
           footprint->anyVertex(isInsideHull);
}

}  // namespace ph
