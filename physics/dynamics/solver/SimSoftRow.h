#pragma once

#include "physics/dynamics/solver/SimJointLoad.h"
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
    bool isOneSided = false;  ///< A limit, whose positive error is room that the bodies may use up.
    bool isAngular = false;   ///< These two are for `load`.
    bool canBreak = true;
    float relaxation = 1;  ///< Scales every correction but the last.
    SimSolverPair pair;
    SimRowAxis axis;
    float targetVelocity = 0;
    float biasImpulse;     ///< Taken off at every pass to correct the position error.
    float compliance = 0;  ///< The share of the applied impulse that each pass gives back.
    float minImpulse;
    float maxImpulse;
    SimSolverImpulseAccumulator impulse;
    SimSolverImpulseAccumulator* result = nullptr;  ///< Receives `impulse` in the end.
    SimJointLoad* load = nullptr;                   ///< Has the applied impulse added in the end.

    void setBound(float bound) {
        minImpulse = -bound;
        maxImpulse = bound;
    }

    /// Needs `axis`.
    void setError(float error, const SimStepSettings& step) {
        biasImpulse = error * step.inverseDt * kSimJointErrorReduction * axis.effectiveMass;
    }

    /// Turns a rigid row into a spring (N/m) and a damper (N·s/m). With `perUnitMass` both are accelerations.
    void soften(float spring, float damping, const SimStepSettings& step, bool perUnitMass = false);

    void solve(SimSolverPass pass);

    size_t size() const { return sizeof(SimSoftRow); }
    /// Only contacts count towards a pair's report threshold.
    float reportedImpulse() const { return 0; }
};

}  // namespace ph
