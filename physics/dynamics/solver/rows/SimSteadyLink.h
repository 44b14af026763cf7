#pragma once

#include "physics/dynamics/solver/rows/SimRowContext.h"

namespace ph {

/// To be called for each constraint that ties two bodies at the end of their lever arms, with the impulse that it gave
/// side 0 in the last step.
///
/// A body that is pulled away by its anchor swings about the way of the pull. If a light link of a taut chain swung
/// faster than the steps can follow, every step would add to the swing, until the chain came apart. So the rows of this
/// step find it as hard to turn as one that they can follow.
void SimSteadyLink(const SimSolverPair& pair, const PhVec3& arm0, const PhVec3& arm1, const PhVec3& lastImpulse,
                   const SimStepSettings& step);

/// How a body holds another.
struct SimHubArm {
    PhVec3 anchor;           ///< In the frame of the body.
    bool turnsLoad = false;  ///< About all axes but one at most.
    PhVec3 hinge;            ///< That one, in the frame of the body; zero for none.
    PhVec3 anchorToLoad;     ///< To the other's centre of mass, in the world.
};

/// The same for a light body that others hang on by long arms, such as the hub of a big wheel. To be called for each
/// constraint that locks their anchors to each other.
///
/// The passes hand on between the others only as much as the hub's own inertia is of theirs. The rest would come back
/// in the next step, and more of it in each, until the wheel flew apart. So a hub is found no easier to turn or to move
/// than a small share of its loads.
void SimSteadyHub(const SimSolverPair& pair, const SimHubArm& arm0, const SimHubArm& arm1,
                  const SimRowContext& context);

}  // namespace ph
