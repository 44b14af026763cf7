#pragma once

#include "physics/dynamics/solver/SimRowStream.h"
#include "physics/dynamics/solver/SimSolverBody.h"

namespace ph {

class SimLoadBearing;

/// The values of the step that go into rows.
struct SimStepSettings {
    float dt = 0;
    float inverseDt = 0;     ///< 0 for a step of no length.
    float forceScale = 0;    ///< Turns the impulses of the last step into those that its forces would give now.
    float impulseScale = 0;  ///< The same for contacts, which may have struck: at most 1.
    float bounceThreshold = -2;
    bool compliantSprings = false;
    bool drivesAtOwnAnchors = false;
};

/// One or more rows between a pair of bodies, which are solved one after the other.
struct SimRun : SimRowHeader {
    SimSolverPair pair;
};

/// The least depth of a deep contact, for each unit of the depth at which bodies rest.
inline constexpr float kSimDeepContact = 1.3f;

/// What a constraint is given to describe its rows with. All their vectors are in world space, unless they say not.
struct SimRowContext {
    SimRowStream& rows;
    SimSolverBody& world;
    const SimStepSettings& step;
    SimLoadBearing& loadBearing;
    bool& hasDeepContact;  ///< Whether bodies of the island lie so deep in each other that they must be parted.
    bool& hasArm;          ///< Whether a limit or a motor of the island may have to hold up whatever hangs on it.
};

}  // namespace ph
