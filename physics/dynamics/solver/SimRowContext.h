#pragma once

#include "physics/dynamics/solver/SimRowStream.h"
#include "physics/dynamics/solver/SimSolverBody.h"

namespace ph {

/// The share of a contact's position error that one step corrects.
inline constexpr float kSimContactErrorReduction = 0.8f;
/// The same for joints and custom constraints.
inline constexpr float kSimJointErrorReduction = 0.7f;

/// The values of the step that go into rows.
struct SimStepSettings {
    float dt = 0;
    float inverseDt = 0;  ///< 0 for a step of no length.
    float bounceThreshold = -2;
    bool compliantSprings = false;
    bool drivesAtOwnAnchors = false;
};

/// What a constraint is given to build its rows with.
struct SimRowContext {
    SimRowStream& rows;
    SimSolverBody& world;
    const SimStepSettings& step;
};

/// When a contact bounces, and how hard.
struct SimBounce {
    float restitution;
    float threshold;

    /// `approach` is the relative normal velocity, negative while the bodies close in.
    bool happensAt(float approach) const { return restitution > 0 && approach < threshold; }
    float separationSpeed(float approach) const { return -approach * restitution; }
};

}  // namespace ph
