#pragma once

#include "physics/collision/ccd/CCDPosedSkeleton.h"
#include "physics/collision/ccd/CCDTurn.h"

// When a turning skeleton first comes within the epsilon of a fixed one. It is 0 for features that start nearer than
// that and approach; those that start by parting meet only if the turn brings them back.

namespace ph {

/// Warns of a fixed skeleton that is far larger than the SDK builds them.
std::optional<CCDImpact> rotationalTimeOfImpact(const CCDPosedSkeleton& turning, const CCDPosedSkeleton& fixed,
                                                const CCDTurn& turn);

/// For a piece of a mesh, which may be of any size.
std::optional<CCDImpact> rotationalMeshTimeOfImpact(const CCDPosedSkeleton& turning, const CCDPosedSkeleton& mesh,
                                                    const CCDTurn& turn);

}  // namespace ph
