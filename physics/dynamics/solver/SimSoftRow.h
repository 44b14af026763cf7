#pragma once

#include "physics/dynamics/solver/SimRowAxis.h"
#include "physics/dynamics/solver/SimRowContext.h"

namespace ph {

/// The two sums of a soft row, in N·s.
struct SimSolverImpulseAccumulator {
    float velocityOnly = 0;  ///< Leaves out the position correction and the limits.
    float applied = 0;
};

/// Drives the relative velocity along one axis to a target: rigidly, or through a spring and a damper.
struct SimSoftRow {
    SimRowKind kind = SimRowKind::kSoft;
    SimSolverPair pair;
    SimRowAxis axis;
    float targetVelocity;
    float biasImpulse;     ///< Taken off at every pass to correct the position error.
    float compliance = 0;  ///< The share of the applied impulse that each pass gives back.
    float minImpulse;
    float maxImpulse;
    SimSolverImpulseAccumulator impulse;
    SimSolverImpulseAccumulator* result;  ///< Receives `impulse` in the end; may be null.

    /// Turns a rigid row into a spring (N/m) and a damper (N·s/m).
    void soften(float spring, float damping, const SimStepSettings& step);

    void solve(SimSolverPass pass);

    size_t size() const { return sizeof(SimSoftRow); }
    /// Only contacts count towards a pair's report threshold.
    float reportedImpulse() const { return 0; }
};

}  // namespace ph
