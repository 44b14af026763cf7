#pragma once

#include "physics/foundation/math/Frames.h"
#include "physics/foundation/math/Primitives.h"

namespace ph {

/// The box around everything that `box` passes through on its way along a unit direction. Its first axis is that
/// direction.
PhBox ComputeSweepOBB(const PhBox& box, const PhVec3& direction, float distance);

/// Two axes across a unit direction. The first is horizontal.
PerpendicularAxes ComputePerpendicularBasis(const PhVec3& direction);

/// The transforms between the frames of two objects.
struct RelativePoses {
    PhMat34 aToB;
    PhMat34 bToA;
};

constexpr RelativePoses ComputeRelativePoses(const PhMat34& a, const PhMat34& b) {
    return {b.inverseTimes(a), a.inverseTimes(b)};
}

}  // namespace ph
