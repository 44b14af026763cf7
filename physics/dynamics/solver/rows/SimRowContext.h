#pragma once

#include <algorithm>

#include "physics/dynamics/solver/SimRowStream.h"
#include "physics/dynamics/solver/SimSolverBody.h"

namespace ph {

class SimHangingLoads;
class SimLoadBearing;

/// The values of the step that go into rows.
struct SimStepSettings {
    float dt = 0;
    float inverseDt = 0;     ///< 0 for a step of no length.
    float forceScale = 0;    ///< Turns the impulses of the last step into those that its forces would give now.
    float impulseScale = 0;  ///< The same for contacts, which may have struck: at most 1.
    float bounceThreshold = -2;
    float gravity = 0;  ///< Its strength.
    bool compliantSprings = false;
    bool drivesAtOwnAnchors = false;
};

/// One or more rows between a pair of bodies, which are solved one after the other.
struct SimRun : SimRowHeader {
    SimSolverPair pair;
    bool isDeep = false;  ///< Whether its bodies lie so deep in each other that they are to be parted.
    bool isHeld = false;  ///< Whether they are as deep as a step before.
};

/// How many more passes it takes until touching bodies have lost the speed that the corrections gave them. With fewer,
/// towers tremble and never fall asleep.
inline constexpr uint32_t kSimSettlingPasses = 2;
/// The same where bodies lie so deep in each other that they must be parted, for half a dozen of them in a row.
inline constexpr uint32_t kSimPartingPasses = 19;

/// Bodies that lie deep in each other are parted no faster than this. Which speed is fast depends on the size of the
/// world, which shows in the speed at which bodies bounce, in the depth at which they rest, and in gravity.
inline float SimMaxPartingSpeed(const SimStepSettings& step, float contactDistance) {
    constexpr float kBouncingShare = 0.5f;
    constexpr float kDepthsPerSecond = 20;
    constexpr float kSecondsOfFall = 0.1f;
    return std::max(
        {step.bounceThreshold * -kBouncingShare, contactDistance * kDepthsPerSecond, step.gravity * kSecondsOfFall});
}

/// For the depth of bodies in each other, and its changes. A short step corrects as much as a long one, and so parts
/// them faster: it must notice less.
inline float SimNoticeableDepth(float contactDistance, float dt) {
    constexpr float kShare = 0.3f;
    constexpr float kUsualStep = 0.02f;
    return kShare * contactDistance * std::min(dt / kUsualStep, 1.0f);
}

/// What the constraints of an island tell of it.
struct SimIslandNotes {
    bool hasContact = false;
    bool isDeep = false;  ///< Whether any of its runs is.
    /// Whether a limit, a motor, a weld or a new joint may have to hold up whatever hangs on it.
    bool hasArm = false;
};

/// What a constraint is given to describe its rows with. All their vectors are in world space, unless they say not.
struct SimRowContext {
    SimRowStream& rows;
    SimSolverBody& world;
    const SimStepSettings& step;
    SimLoadBearing& loadBearing;
    SimHangingLoads& hangingLoads;
    SimIslandNotes& island;
};

}  // namespace ph
