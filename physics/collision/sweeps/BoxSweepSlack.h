#pragma once

#include "physics/collision/sweeps/BoxSweeps.h"
#include "physics/geo/RayTests.h"
#include "physics/geo/TriangleGeometry.h"

// The box sweeps for a caller that cannot afford hits that come as early as theirs may.

namespace ph {

/// How much edges are lengthened at each end, and triangles enlarged. The defaults are those of the plain sweeps.
struct BoxSweepSlack {
    float edgeExtension = kEdgeExtension;
    float triangleGrowth = 0.02f;
    Inflation inflation = Inflation::kProportional;
};

std::optional<SweepHit> SweepBoxVsBoxWithSlack(const PhBox& mover, const PhBox& obstacle, const SweepPath& path,
                                               const BoxSweepSlack& slack);

std::optional<TriangleSweepHit> SweepBoxVsTrianglesWithSlack(const PhBounds3& box,
                                                             std::span<const PhTriangle> triangles,
                                                             std::span<const PhTriangle> edgeNormals,
                                                             std::span<const uint32_t> flags, const SweepPath& path,
                                                             uint32_t first, const BoxSweepSlack& slack);

}  // namespace ph
