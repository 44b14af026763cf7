#pragma once

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/rows/SimSoftRow.h"

namespace ph {

/// Four `SimSoftRow`s.
struct SimSoftBlock : SimBlock {
    static constexpr SimRowKind kKind = SimRowKind::kSoft;

    void build(const SimBlockContext& context);
    void solve(SimSolverPass pass);
    float handOut(int lane);

    SimRowAxis axis;
    Float4 relaxation;
    Float4 targetVelocity;
    Float4 biasImpulse;  ///< Taken off at every pass to correct the position error.
    Float4 compliance;   ///< The share of the applied impulse that each pass gives back.
    Float4 minImpulse;
    Float4 maxImpulse;
    Float4 velocityOnly;  ///< The two sums of a `SimSolverImpulseAccumulator`.
    Float4 applied;

private:
    void dropCorrection();
};

}  // namespace ph
