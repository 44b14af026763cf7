/*
 * Decides overlap either by looking for an axis that separates the two shapes or by comparing a
 * distance with a sum of radii. The sphere, segment and ray tests against an oriented box first
 * move the other shape into the box's frame, so the helpers for lines and edges only deal with an
 * axis-aligned box around the origin. Those helpers share one formula for the products of a
 * direction with the box axes.
 */
#include "physics/geo/Overlap.h"

#include "physics/geo/BoxPairAxes.h"
#include "physics/geo/Quadratic.h"

namespace ph {
namespace {

bool exceeds(const PhVec3& value, const PhVec3& limit) {
    return value.x > limit.x || value.y > limit.y || value.z > limit.z;
}

/// The shadows of a box on the three products cross(direction, box axis).
PhVec3 radiiAcross(const PhVec3& direction, const PhVec3& extents) {
    // cross(d, x) is (0, d.z, -d.y), so the box reaches extents.y * |d.z| + extents.z * |d.y|
    // along it. Nothing is divided by the length of d, so d need not be a unit vector as long as
    // the other side of the comparison scales with it too.
    const PhVec3 d = absolute(direction);
    return {extents.y * d.z + extents.z * d.y, extents.x * d.z + extents.z * d.x, extents.x * d.y + extents.y * d.x};
}

/// Whether the line through `point` misses the box of `extents` around the origin.
bool lineMissesBox(const PhVec3& point, const PhVec3& direction, const PhVec3& extents) {
    return exceeds(absolute(cross(direction, point)), radiiAcross(direction, extents));
}

bool segmentTouchesBox(const PhVec3& middle, const PhVec3& halfSegment, const PhVec3& extents) {
    // A segment of no length makes the products and their radii zero. As 0 > 0 fails, the first
    // test alone then decides, as it should for a point.
    return !exceeds(absolute(middle), extents + absolute(halfSegment)) && !lineMissesBox(middle, halfSegment, extents);
}

bool rayTouchesBox(const PhVec3& origin, const PhVec3& direction, const PhVec3& extents) {
    for (int axis = 0; axis < 3; ++axis) {
        // A zero component counts as heading away, because a ray that starts outside a slab and
        // runs parallel to it never gets in.
        const bool headsAway = origin[axis] * direction[axis] >= 0;
        if (std::fabs(origin[axis]) > extents[axis] && headsAway) return false;
    }
    return !lineMissesBox(origin, direction, extents);
}

/// Whether a product of the edge from `a` to `b` with a box axis separates the triangle from the box.
bool edgeSeparates(const PhVec3& a, const PhVec3& b, const PhVec3& opposite, const PhVec3& extents) {
    const PhVec3 edge = b - a;
    // `b` would give the same product as `a`, since cross(edge, b - a) is zero. Two values per
    // axis therefore span the triangle's whole shadow.
    const PhVec3 onEdge = cross(edge, a);
    const PhVec3 atOpposite = cross(edge, opposite);
    const PhVec3 radii = radiiAcross(edge, extents);
    return exceeds(minimum(onEdge, atOpposite), radii) || exceeds(-maximum(onEdge, atOpposite), radii);
}

}  // namespace

bool PlaneBoxIntersect(const PhPlane& plane, const PhBox& box) {
    // The distance is signed, so a box wholly behind the plane passes as well.
    return plane.distance(box.center) <= box.radiusAlong(plane.normal);
}

bool PlaneCapsuleIntersect(const PhPlane& plane, const PhCapsule& capsule) {
    return std::min(plane.distance(capsule.segment.p0), plane.distance(capsule.segment.p1)) < capsule.radius;
}

bool SphereBoxOverlapTest(const PhSphere& sphere, const PhBox& box) {
    return SphereTouchesAABB({box.toLocal(sphere.center), sphere.radius}, box.localBounds());
}

bool SphereCapsuleOverlapTest(const PhSphere& sphere, const PhCapsule& capsule) {
    return PhSegmentPointDistSq(capsule.segment, sphere.center).distanceSquared <
           square(sphere.radius + capsule.radius);
}

bool PhBoxBoxOverlapTest(const PhBox& a, const PhBox& b, bool fullTest) {
    const BoxPairAxes axes(a, b);
    return std::ranges::max(axes.faceGaps()) <= 0 && !(fullTest && axes.separatedByEdges());
}

bool BoxCapsuleOverlapTest(const PhBox& box, const PhCapsule& capsule) {
    // The sphere tests include equality and the segment test does not, which is why touching
    // counts at the caps only.
    return SphereBoxOverlapTest({capsule.segment.p0, capsule.radius}, box) ||
           SphereBoxOverlapTest({capsule.segment.p1, capsule.radius}, box) ||
           SegmentBoxDistSq(capsule.segment, box).distanceSquared < square(capsule.radius);
}

bool CapsuleCapsuleOverlapTest(const PhCapsule& a, const PhCapsule& b) {
    return SegmentSegmentDistSq(a.segment, b.segment).distanceSquared < square(a.radius + b.radius);
}

bool PhSegmentAABBOverlap(const PhSegment& segment, const PhBounds3& bounds) {
    return segmentTouchesBox(segment.center() - bounds.center(), segment.direction() * 0.5f, bounds.extents());
}

bool PhSegmentOBBOverlap(const PhSegment& segment, const PhBox& box) {
    const PhVec3 halfSegment = box.rot.transposeMultiply(segment.direction() * 0.5f);
    return segmentTouchesBox(box.toLocal(segment.center()), halfSegment, box.extents);
}

bool PhRayOBBOverlap(const PhRay& ray, const PhBox& box) {
    return rayTouchesBox(box.toLocal(ray.orig), box.rot.transposeMultiply(ray.dir), box.extents);
}

bool PhTriangleAABBOverlap(const PhTriangle& triangle, const PhVec3& center, const PhVec3& extents, bool fullTest) {
    const PhTriangle local{{triangle.verts[0] - center, triangle.verts[1] - center, triangle.verts[2] - center}};
    if (!local.bounds().intersects({-extents, extents})) return false;

    const auto& [a, b, c] = local.verts;
    const PhVec3 normal = local.scaledNormal();
    // The normal is not of unit length, but both sides grow with it alike. A triangle without area
    // gives 0 > 0 and goes on to the edge tests.
    if (std::fabs(dot(normal, a)) > dot(absolute(normal), extents)) return false;
    return !fullTest ||
           !(edgeSeparates(a, b, c, extents) || edgeSeparates(b, c, a, extents) || edgeSeparates(c, a, b, extents));
}

bool isEnclosedBy(const PhCapsule& inner, const PhCapsule& outer) {
    const auto holdsCap = [&](const PhVec3& end) {
        // A capsule is convex, so if it holds the balls at both ends of `inner` it holds
        // everything between them.
        return std::sqrt(PhSegmentPointDistSq(outer.segment, end).distanceSquared) + inner.radius < outer.radius;
    };
    return holdsCap(inner.segment.p0) && holdsCap(inner.segment.p1);
}

std::optional<TouchInterval> sweptSpheresTimes(const PhSphere& a, const PhVec3& motionA, const PhSphere& b,
                                               const PhVec3& motionB) {
    const PhVec3 offset = b.center - a.center;
    const float gap = offset.lengthSquared() - square(a.radius + b.radius);
    if (gap <= 0) return TouchInterval{0, 0};

    const PhVec3 motion = motionB - motionA;
    // Solves |offset + t * motion| = sum of radii. With radii of 1, centres 4 apart and a closing
    // motion of 4, that is 16t^2 - 32t + 12 = 0, so t is 0.5 and 1.5. The second root is returned
    // unclamped and may exceed 1. Spheres without relative motion give no roots.
    const auto roots = solveQuadratic(motion.lengthSquared(), 2 * dot(offset, motion), gap);
    if (!roots || roots->high < 0 || roots->low > 1) return std::nullopt;
    return TouchInterval{roots->low, roots->high};
}

}  // namespace ph
