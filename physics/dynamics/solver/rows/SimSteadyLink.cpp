#include "physics/dynamics/solver/rows/SimSteadyLink.h"

namespace ph {
namespace {

void raiseInertia(SimSolverBody& body, float least) {
    PhVec3& inverse = body.inverseMass.inertia;
    for (int axis = 0; axis < 3; ++axis) {
        if (inverse[axis] * least > 1) inverse[axis] = 1 / least;
    }
}

}  // namespace

void SimSteadyLink(const SimSolverPair& pair, const PhVec3& arm0, const PhVec3& arm1, const PhVec3& lastImpulse,
                   const SimStepSettings& step) {
    constexpr float kAnchorsOfALink = 2;
    const PhVec3 pull = lastImpulse * (kAnchorsOfALink * step.forceScale * step.dt);
    raiseInertia(*pair.side0.body, dot(arm0, pull));
    raiseInertia(*pair.side1.body, -dot(arm1, pull));
}

}  // namespace ph
