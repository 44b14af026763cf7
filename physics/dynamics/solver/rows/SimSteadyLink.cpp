#include "physics/dynamics/solver/rows/SimSteadyLink.h"

#include <algorithm>
#include <utility>

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/SimHangingLoads.h"

namespace ph {
namespace {

void raiseInertia(SimSolverBody& body, float least) {
    PhVec3& inverse = body.inverseMass.inertia;
    for (int axis = 0; axis < 3; ++axis) {
        if (inverse[axis] * least > 1) inverse[axis] = 1 / least;
    }
}

/// What hangs on the body alone moves as it turns it. Only between several can the passes leave anything undone, so the
/// heaviest, which may as well be what the body itself hangs on, does not count.
void steadyHub(const SimSolverSide& hub, const SimSolverSide& load, const SimHubArm& arm,
               const SimRowContext& context) {
    constexpr float kLeastShare = 0.05f;
    // A towed hub is found unmovable.
    if (!hub.isPushed || !hub.body->isMovable || !load.isPushed || load.body->inverseMass.mass == 0) return;

    const float reach = std::max(arm.toLoad.lengthSquared(), arm.toAnchor.lengthSquared());
    const float inertia = reach / load.body->inverseMass.mass;
    SimHangingLoad& hanging = context.hangingLoads[*hub.body];
    if (hanging.heaviest == load.body) {
        hanging.ofHeaviest += inertia;
    } else if (hanging.ofHeaviest < inertia) {
        hanging.heaviest = load.body;
        hanging.ofOthers += std::exchange(hanging.ofHeaviest, inertia);
    } else {
        hanging.ofOthers += inertia;
    }

    PhVec3& inverse = hub.body->inverseMass.inertia;
    const float least = hanging.ofOthers * kLeastShare;
    if (reach == 0 || std::max({inverse.x, inverse.y, inverse.z}) * least <= 1) return;
    const SimBodyAtom& atom = *hub.atom;
    const PhQuat& turn = atom.getPose().q;
    const PhVec3 toAnchor = turn.inverseRotate(arm.toAnchor);
    const PhVec3 toLoad = turn.inverseRotate(arm.toLoad);
    const PhVec3 hinge = turn.inverseRotate(arm.hinge);
    const PhVec3 gain = turn.inverseRotate(atom.acceleration.angular) * context.step.dt;
    PhVec3 lost;
    for (int axis = 0; axis < 3; ++axis) {
        const float held = toLoad.lengthSquared() - square(toLoad[axis]);
        const float hinged = toAnchor.lengthSquared() - square(toAnchor[axis]);
        const float leastHere = least * (held + (hinged - held) * square(hinge[axis])) / reach;
        if (inverse[axis] * leastHere <= 1) continue;
        lost[axis] = gain[axis] * (inverse[axis] - 1 / leastHere) / atom.inverseMass.inertia[axis];
        inverse[axis] = 1 / leastHere;
    }
    // Whatever turns the wheel by a torque does so as before.
    hub.body->velocity.angular -= toFloat4(turn.rotate(lost));
}

}  // namespace

void SimSteadyLink(const SimSolverPair& pair, const PhVec3& arm0, const PhVec3& arm1, const PhVec3& lastImpulse,
                   const SimStepSettings& step) {
    constexpr float kAnchorsOfALink = 2;
    const PhVec3 pull = lastImpulse * (kAnchorsOfALink * step.forceScale * step.dt);
    raiseInertia(*pair.side0.body, dot(arm0, pull));
    raiseInertia(*pair.side1.body, -dot(arm1, pull));
}

void SimSteadyHub(const SimSolverPair& pair, const SimHubArm& arm0, const SimHubArm& arm1,
                  const SimRowContext& context) {
    steadyHub(pair.side0, pair.side1, arm0, context);
    steadyHub(pair.side1, pair.side0, arm1, context);
}

}  // namespace ph
