/*
 * Sweeps spheres and capsules by shrinking the mover to the point at its middle and growing the
 * obstacle to match, so that the question becomes where a ray enters a rounded solid. Against
 * round obstacles the ray test gives the distance, and the contact is then read off the closest
 * points of the two cores at that distance. A box is handed on as a list of triangles and a plane
 * as a test of two points. A capsule against a sphere is solved as the opposite sweep with the
 * roles exchanged.
 */
#include "physics/collision/sweeps/CapsuleSweeps.h"

#include "physics/collision/sweeps/CapsuleTriangleSweeps.h"
#include "physics/collision/sweeps/PlaneSweep.h"
#include "physics/collision/sweeps/RoundedSolids.h"
#include "physics/geo/BoxGeometry.h"
#include "physics/geo/Overlap.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {
namespace {

/// The contact of two capsules once the first has moved by `distance`.
SweepHit contactAt(float distance, const PhCapsule& mover, const PhCapsule& obstacle, const SweepPath& path) {
    const PhSegment moved = mover.segment.transformed({.t = path.direction * distance});
    const SegmentDistance closest = SegmentSegmentDistSq(moved, obstacle.segment);
    const PhVec3 onAxis = obstacle.segment.pointAt(closest.t);
    const PhVec3 normal = contactNormal(moved.pointAt(closest.s) - onAxis, path);
    return {distance, onAxis + normal * obstacle.radius, normal};
}

}  // namespace

std::optional<SweepHit> SweepSphereVsCapsule(const PhSphere& sphere, const PhCapsule& capsule, const SweepPath& path) {
    const PhCapsule grown{capsule.segment, capsule.radius + sphere.radius};
    const auto& [start, end] = capsule.segment;
    const bool spheresOverlap = start == end && PhSphere{start, grown.radius}.contains(sphere.center);
    // Overlapping spheres get distance 0 outright, because `enterCapsule` accepts no entry behind
    // the start. With radii 1 and 0.5 and centres 1.2 apart, the grown radius of 1.5 holds the
    // centre.
    const auto distance = spheresOverlap ? 0.0f : enterCapsule({sphere.center, path.direction}, path.length, grown);
    if (!distance) return std::nullopt;
    return contactAt(*distance, {{sphere.center, sphere.center}, sphere.radius}, capsule, path);
}

std::optional<SweepHit> SweepCapsuleVsCapsule(const PhCapsule& mover, const PhCapsule& obstacle,
                                              const SweepPath& path) {
    // The middle of the mover touches when it reaches the obstacle's segment smeared by half the
    // mover's axis to either side and rounded by both radii.
    const auto distance =
        enterRoundedParallelogram({mover.segment.center(), path.direction}, path.length, obstacle.segment,
                                  mover.segment.direction() / 2, mover.radius + obstacle.radius);
    // The solid's rim is tested piece by piece, so a ray that starts inside the solid can still
    // enter one of the pieces. The overlap test throws such entries away, and it runs only once
    // there is an entry.
    if (!distance || CapsuleCapsuleOverlapTest(mover, obstacle)) return std::nullopt;
    return contactAt(*distance, mover, obstacle, path);
}

std::optional<SweepHit> SweepCapsuleVsSphere(const PhCapsule& capsule, const PhSphere& sphere, const SweepPath& path) {
    // The opposite sweep leaves the capsule at rest, so `exchangeRoles` carries its contact point
    // along by the hit distance to where the sphere is touched, and flips the normal.
    return exchangeRoles(SweepSphereVsCapsule(sphere, capsule, path.reversed()), path.reversed());
}

std::optional<SweepHit> SweepCapsuleVsBox(const PhCapsule& capsule, const PhBox& box, const SweepPath& path) {
    // A box that is only a line, such as a blade, has no surface to hit.
    const int longest = largestAxis(box.extents);
    const PhVec3 half = box.rot.column(longest) * box.extents[longest];
    // True when the two other extents are zero. The box is then swept as a capsule of radius 0
    // around its longest axis.
    if (box.extents == PhVec3::unitAxis(longest) * box.extents[longest]) {
        return SweepCapsuleVsCapsule(capsule, {{box.center - half, box.center + half}, 0}, path);
    }

    const std::array<PhVec3, 8> corners = box.corners();
    std::array<PhTriangle, kBoxTriangles.size()> surface;
    std::ranges::transform(kBoxTriangles, surface.begin(), [&](const auto& face) { return triangleAt(face, corners); });

    const auto hit = SweepCapsuleVsTriangles(capsule, surface, path);
    // The triangle sweep reports distance 0 for a corner that lies inside the capsule from the
    // start, which here must count as no hit. The comparison is strict, so a capsule that exactly
    // touches the box keeps its hit.
    if (!hit || SegmentBoxDistSq(capsule.segment, box).distanceSquared < square(capsule.radius)) return std::nullopt;
    return hit;
}

std::optional<SweepHit> SweepCapsuleVsPlane(const PhCapsule& capsule, const PhPlane& plane, const SweepPath& path) {
    // The lowest point of a capsule over a plane is one of its ends moved back along the normal by
    // the radius. When both are equally low, `p0` makes the contact.
    const PhVec3 reach = plane.normal * capsule.radius;
    return SweepPointsVsPlane(std::array{capsule.segment.p0 - reach, capsule.segment.p1 - reach}, plane, path);
}

}  // namespace ph
