#pragma once

#include <span>

#include "physics/collision/sweeps/SweepHit.h"

// Round movers against lists of triangles. Triangles that face along the motion are passed through. Of contacts
// that come within a fiftieth of the radius of the first, the one on the triangle that is met most squarely gives the
// point and the normal; of equal ones, the triangle that is searched first. A triangle that the mover overlaps from the
// start is hit only if one of its vertices lies inside the mover, and then at distance 0.

namespace ph {

/// `first` is the triangle to try before the others, usually the one that a similar sweep hit last.
std::optional<TriangleSweepHit> SweepCapsuleVsTriangles(const PhCapsule& capsule, std::span<const PhTriangle> triangles,
                                                        const SweepPath& path, uint32_t first = 0);

/// A sphere does not hit a triangle that it moves parallel to.
inline std::optional<TriangleSweepHit> SweepSphereVsTriangles(const PhSphere& sphere,
                                                              std::span<const PhTriangle> triangles,
                                                              const SweepPath& path, uint32_t first = 0) {
    return SweepCapsuleVsTriangles({{sphere.center, sphere.center}, sphere.radius}, triangles, path, first);
}

/// A capsule that runs along a coordinate axis.
struct UprightCapsule {
    int upAxis;
    PhVec3 center;
    float radius;
    float height;  ///< Between the centres of the two caps.

    PhCapsule toCapsule() const {
        const PhVec3 halfAxis = PhVec3::unitAxis(upAxis) * (height / 2);
        return {{center - halfAxis, center + halfAxis}, radius};
    }
};

/// Along its own axis only the leading cap is swept.
std::optional<TriangleSweepHit> SweepUpAxisCapsuleVsTriangles(const UprightCapsule& capsule,
                                                              std::span<const PhTriangle> triangles,
                                                              const SweepPath& path, uint32_t first = 0);

}  // namespace ph
