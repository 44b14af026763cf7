#include "physics/dynamics/solver/rows/SimSteadyLink.h"

#include <algorithm>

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

constexpr float kLeastShare = 0.05f;
constexpr float kLeastInverse = 1e-20f;

float ownInertia(const SimBodyAtom& atom, const Float4& along) {
    return sum3(along / maximum(toFloat4(atom.inverseMass.inertia), splat(kLeastInverse)));
}

/// What the hub hangs on itself must not make its centre of mass any harder to swing about it.
void raiseMass(const SimSolverSide& hub, const SimHangingLoad& hanging, const SimRowContext& context) {
    const SimBodyAtom& atom = *hub.atom;
    const float aboutAxle =
        ownInertia(atom, toFloat4(hanging.axle) * toFloat4(hanging.axle)) + hanging.inertiaAboutAxle();
    const float least = kLeastShare * std::min(hanging.others, aboutAxle / std::max(hanging.axleOffset, 1e-12f));
    float& inverse = hub.body->inverseMass.mass;
    if (inverse * least <= 1) return;
    const PhVec3 gain = (atom.acceleration.linear - hanging.fall) * context.step.dt;
    hub.body->velocity.linear -= toFloat4(gain * ((inverse - 1 / least) / atom.inverseMass.mass));
    inverse = 1 / least;
}

void steadyHub(const SimSolverSide& hub, const SimSolverSide& load, const SimHubArm& arm,
               const SimRowContext& context) {
    // A towed hub is found unmovable.
    if (!hub.isPushed || !hub.body->isMovable) return;

    const SimBodyAtom& atom = *hub.atom;
    const float inverseMass = load.isPushed ? load.body->inverseMass.mass : 0;
    if (!arm.turnsLoad && inverseMass > 0) {
        const DynInverseMass& own = hub.body->inverseMass;
        const float swing = arm.anchor.lengthSquared() * std::max({own.inertia.x, own.inertia.y, own.inertia.z});
        if (context.hangingLoads.passOver(*hub.body, (swing + own.mass) / inverseMass * kLeastShare)) return;
    }

    SimHangingLoad& hanging = context.hangingLoads[*hub.body];
    if (load.isPushed) hanging.addMass(*load.atom);
    if (arm.turnsLoad) {
        const PhMat34& frame = atom.getFrame();
        hanging.add(inverseMass, arm.anchor, frame.inverseRotate(arm.anchorToLoad), arm.hinge);
        if (load.isPushed) hanging.addTurned(frame, *load.atom, arm.hinge);
    } else {
        const bool isAlone = hanging.isEmpty();
        hanging.add(inverseMass, arm.anchor, {}, {});
        if (isAlone) return;
    }

    const float ownMassInverse = hub.body->inverseMass.mass;
    if (hanging.others * kLeastShare * ownMassInverse > 1 && !hanging.axle.isZero()) raiseMass(hub, hanging, context);

    PhVec3& inverse = hub.body->inverseMass.inertia;
    Float4 least = hanging.inertia * kLeastShare;
    if (!any(toFloat4(inverse) * least > 1)) return;
    if (!hanging.axle.isZero()) {
        // An axle may lie askew in the body, which must still turn about it as freely as before.
        const Float4 along = toFloat4(hanging.axle) * toFloat4(hanging.axle);
        const float own = ownInertia(atom, along);
        const float most = (own + hanging.inertiaAboutAxle()) * kLeastShare;
        least = along * least > most ? splat(most) / along : least;
    }
    const Int4 isTooLight = toFloat4(inverse) * least > 1;

    const PhVec3 gain = atom.getFrame().inverseRotate(atom.acceleration.angular) * context.step.dt;
    PhVec3 lost;
    for (int axis = 0; axis < 3; ++axis) {
        if (!isTooLight[axis]) continue;
        lost[axis] = gain[axis] * (inverse[axis] - 1 / least[axis]) / atom.inverseMass.inertia[axis];
        inverse[axis] = 1 / least[axis];
    }
    // Whatever turns the wheel by a torque does so as before.
    hub.body->velocity.angular -= toFloat4(atom.getFrame().rotate(lost));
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
