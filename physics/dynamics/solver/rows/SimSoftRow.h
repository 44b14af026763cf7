#pragma once

#include "physics/dynamics/DynCustomConstraint.h"
#include "physics/dynamics/solver/rows/SimJointLoad.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"

namespace ph {

/// The sums of a soft row, in N·s.
struct SimSolverImpulseAccumulator {
    float velocityOnly = 0;  ///< Leaves out the position correction and the limits.
    float applied = 0;
    float borne = 0;  ///< That without the position correction, to start from in the next step.
};

/// Drives the relative velocity along one axis to a target: rigidly, or through a spring and a damper.
struct SimSoftRow : SimRun {
    static constexpr SimRowKind kKind = SimRowKind::kSoft;

    SimSolverVelocity direction0;  ///< How much each part of a side's velocity counts along the axis.
    SimSolverVelocity direction1;
    float error = 0;  ///< Grows when side 0 moves along the axis.
    float targetVelocity = 0;
    float minImpulse = 0;
    float maxImpulse = 0;
    bool carriesLoad = false;  ///< Starts from what it applied in the last step.
    float startImpulse = 0;
    float springStart = kDynSpringStart;  ///< A spring takes over only this share of it.
    float restitution = 0;                ///< A bounce takes the place of `targetVelocity`.
    float relaxation = 1;                 ///< Scales every correction but the last.
    float springShare = 1;                ///< These three are set by `soften`.
    float softness = 0;
    bool isPerUnitMass = false;
    bool isOneSided = false;  ///< A limit, whose positive error is room that the bodies may use up.
    bool isAngular = false;
    bool canBreak = true;                           ///< For `load`.
    SimSolverImpulseAccumulator* result = nullptr;  ///< Receives the sums in the end.
    SimJointLoad* load = nullptr;                   ///< Has the applied impulse added in the end.

    /// Motion along a direction at the end of a lever arm, for each side.
    void setLinear(const PhVec3& along0, const PhVec3& arm0, const PhVec3& along1, const PhVec3& arm1) {
        direction0 = {toFloat4(along0), toFloat4(cross(arm0, along0))};
        direction1 = {toFloat4(along1), toFloat4(cross(arm1, along1))};
    }

    /// Rotation about an axis, for each side.
    void setAngular(const PhVec3& axis0, const PhVec3& axis1) {
        direction0 = {Float4{}, toFloat4(axis0)};
        direction1 = {Float4{}, toFloat4(axis1)};
        isAngular = true;
    }

    /// For a row that turns two bodies which are held together at the ends of these arms: it then also pushes them
    /// there, so that the ends do not part. Else the rows that hold them would turn the bodies back, and a motor or a
    /// limit would give way under any load.
    void turnAbout(const PhVec3& arm0, const PhVec3& arm1);

    void setBound(float bound) {
        minImpulse = -bound;
        maxImpulse = bound;
    }

    /// Turns a rigid row into a spring (N/m) and a damper (N·s/m). With `perUnitMass` both are accelerations.
    void soften(float spring, float damping, const SimStepSettings& step, bool perUnitMass = false);
};

}  // namespace ph
