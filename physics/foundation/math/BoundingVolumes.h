#pragma once

#include <optional>
#include <span>

#include "physics/foundation/math/Primitives.h"

namespace ph {

/// The bounds of the points; empty when there are none.
PhBounds3 PhPointsAABB(std::span<const PhVec3> points);

/// A sphere around one or more points, found in two passes and usually a few percent too large.
PhSphere PhApproximateSphere(std::span<const PhVec3> points);

/// The smallest sphere around the points, plus 0.0001. Degenerate input can make it non-finite.
PhSphere PhMinimalSphere(std::span<const PhVec3> points);

enum class BoundingSphereMethod { kApproximate = 1, kMinimal = 2 };

struct BoundingSphere {
    PhSphere sphere;
    BoundingSphereMethod method;
};

/// The better of the two spheres above; nothing when there are no points.
std::optional<BoundingSphere> PhBestBoundingSphere(std::span<const PhVec3> points);

/// The smallest sphere that holds both.
PhSphere PhSphereEnclosingSpheres(const PhSphere& a, const PhSphere& b);

}  // namespace ph
