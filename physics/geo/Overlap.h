#pragma once

#include <optional>

#include "physics/foundation/math/Primitives.h"
#include "physics/geo/Distance.h"

// Yes-or-no tests between solids given in one frame. Unless a test says otherwise, touching counts as overlapping.

namespace ph {

inline bool PlaneSphereIntersect(const PhPlane& plane, const PhSphere& sphere) {
    return plane.distance(sphere.center) - sphere.radius <= 0;
}

bool PlaneBoxIntersect(const PhPlane& plane, const PhBox& box);

/// Touching does not count.
bool PlaneCapsuleIntersect(const PhPlane& plane, const PhCapsule& capsule);

/// Touching does not count.
inline bool SphereSphereOverlapTest(const PhSphere& a, const PhSphere& b) {
    return distanceSquared(a.center, b.center) < square(a.radius + b.radius);
}

inline bool SphereTouchesAABB(const PhSphere& sphere, const PhBounds3& bounds) {
    return PointBoundsDistSq(sphere.center, bounds) <= square(sphere.radius);
}

bool SphereBoxOverlapTest(const PhSphere& sphere, const PhBox& box);

/// Touching does not count.
bool SphereCapsuleOverlapTest(const PhSphere& sphere, const PhCapsule& capsule);

/// Without `fullTest` the nine edge-pair axes are skipped, so boxes that are close may pass as overlapping.
bool PhBoxBoxOverlapTest(const PhBox& a, const PhBox& b, bool fullTest = true);

/// Touching counts at the capsule's caps only.
bool BoxCapsuleOverlapTest(const PhBox& box, const PhCapsule& capsule);

/// Touching does not count.
bool CapsuleCapsuleOverlapTest(const PhCapsule& a, const PhCapsule& b);

bool PhSegmentAABBOverlap(const PhSegment& segment, const PhBounds3& bounds);
bool PhSegmentOBBOverlap(const PhSegment& segment, const PhBox& box);
bool PhRayOBBOverlap(const PhRay& ray, const PhBox& box);

/// `fullTest` as for two boxes: it adds the nine products of the triangle's edges with the box's axes.
bool PhTriangleAABBOverlap(const PhTriangle& triangle, const PhVec3& center, const PhVec3& extents,
                           bool fullTest = true);

/// Whether `inner` lies inside `outer` without touching its surface.
inline bool isEnclosedBy(const PhSphere& inner, const PhSphere& outer) {
    return distance(outer.center, inner.center) + inner.radius < outer.radius;
}

bool isEnclosedBy(const PhCapsule& inner, const PhCapsule& outer);

/// When two moving spheres touch, as fractions of their motion.
struct TouchInterval {
    float first;
    float last;
};

/// Nothing when they do not meet during the motion; {0, 0} when they touch from the start.
std::optional<TouchInterval> sweptSpheresTimes(const PhSphere& a, const PhVec3& motionA, const PhSphere& b,
                                               const PhVec3& motionB);

inline bool sweptSpheresTouch(const PhSphere& a, const PhVec3& motionA, const PhSphere& b, const PhVec3& motionB) {
    return sweptSpheresTimes(a, motionA, b, motionB).has_value();
}

}  // namespace ph
