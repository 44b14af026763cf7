#pragma once

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/rows/SimSoftRow.h"

namespace ph {

/// Four `SimSoftRow`s.
struct SimSoftBlock : SimBlock {
    static constexpr SimRowKind kKind = SimRowKind::kSoft;

    void build(const SimBlockContext& context);
    void start();
    template <SimSolverPass pass>
    void solve();
    float handOut(int lane);

    SimRowAxis axis;
    Float4 relaxation;
    Float4 targetVelocity;
    Float4 error;  ///< At the start of the step.
    Float4 errorRate;
    float seenErrorRate;  ///< The rate at which the motion is part of the velocities of a correcting pass.
    Float4 biasVelocity;  ///< What the error asks for in this substep.
    Int4 holdsError;      ///< For a spring, whose pull is no correction.
    Int4 isOneSided;
    Lanes<SimSolverVelocity> motion0;
    Lanes<SimSolverVelocity> motion1;
    Float4 compliance;  ///< The share of the applied impulse that each pass gives back.
    Float4 minImpulse;
    Float4 maxImpulse;
    Float4 velocityOnly;  ///< The two sums of a `SimSolverImpulseAccumulator`.
    Float4 applied;
    Float4 totalVelocityOnly;
    Float4 total;
};

}  // namespace ph
