#pragma once

#include "physics/collision/ccd/CCDPosedSkeleton.h"

// When a skeleton that travels along `motion` first comes within the epsilon of a fixed one. It is 0 for features that
// start nearer than that and approach; features that start behind each other are ignored.

namespace ph {

std::optional<CCDImpact> linearTimeOfImpact(const CCDPosedSkeleton& moving, const CCDPosedSkeleton& fixed,
                                            const PhVec3& motion);

/// Here a triangle reaches to its pushed-out edges, so a vertex also stops where it would only just miss a convex one.
/// Warns of a skeleton with more vertices than the SDK builds.
std::optional<CCDImpact> linearMeshTimeOfImpact(const CCDPosedSkeleton& moving, const CCDPosedSkeleton& mesh,
                                                const PhVec3& motion);

}  // namespace ph
