#include "physics/dynamics/solver/rows/SimSteadyLink.h"

#include <algorithm>

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/SimHangingLoads.h"

namespace ph {
namespace {

void countAsHarderToTurn(const SimSolverSide& side, const Float4& least, float dt) {
    const Float4 inverse = toFloat4(side.body->inverseMass.inertia);
    const Int4 isTooLight = inverse * least > 1;
    if (any(isTooLight)) side.setInverseInertia(toVec3(isTooLight ? 1 / least : inverse), dt);
}

/// What a hub counts for at least, as a share of its loads.
constexpr float kLeastShare = 0.05f;

float ownInertia(const SimBodyAtom& atom, const Float4& along) {
    constexpr float kLeastInverse = 1e-20f;  // It may be 0 about some axes.
    return sum3(along / maximum(toFloat4(atom.inverseMass.inertia), splat(kLeastInverse)));
}

/// Its own, not the one that it may count for, or two bodies would make each other ever heavier.
float trueInverseMass(const SimSolverSide& side) {
    return side.isPushed ? side.atom->inverseMass.mass : 0;
}

/// The mass that the hub counts for besides its own belongs to its loads, so it goes on as it did in the last step.
/// Else it would hold back falling loads, weigh down hovering ones, and turn either if the hub is not in their middle.
/// Of a push, it has only as much as the load was given too.
PhVec3 findLentSpeed(const SimBodyAtom& hub, const SimSolverSide& load, float dt) {
    const PhVec3 gain = hub.gain + cross(hub.getSpinBeforeForces() * dt, hub.gain);
    if (hub.push.isZero()) return gain;
    const float share = load.atom ? dot(load.atom->push, hub.push) / hub.push.lengthSquared() : 0;
    return gain - hub.push * (1 - std::clamp(share, 0.0f, 1.0f));
}

/// A hub whose centre of mass is beside its axle must swing about that as easily as before.
void countAsHeavier(const SimSolverSide& hub, const SimSolverSide& load, const SimHangingLoad& hanging, float dt) {
    float least = hanging.others * kLeastShare;
    if (hanging.axleOffsetSquared > 0) {
        const Float4 along = toFloat4(hanging.axle) * toFloat4(hanging.axle);
        const float aboutAxle = ownInertia(*hub.atom, along) + hanging.inertiaAboutAxle();
        least = std::min(least, aboutAxle / hanging.axleOffsetSquared * kLeastShare);
    }
    const float former = hub.body->inverseMass.mass;
    if (former * least <= 1) return;
    hub.setInverseMass(1 / least, dt);
    const PhVec3 lent = findLentSpeed(*hub.atom, load, dt) * (1 - 1 / (former * least));
    hub.body->velocity.linear += toFloat4(lent);
    hub.body->lentSpeed += lent;
}

/// Most loads are too light to matter, as in a chain, and cost no more than this.
bool isHub(const SimSolverSide& side, const SimSolverSide& load, const SimHubArm& arm) {
    if (!side.isPushed || !side.body->isMovable) return false;
    const float inverseMass = trueInverseMass(load);
    if (arm.turnsLoad || inverseMass == 0) return true;
    const auto& [mass, inertia] = side.body->inverseMass;
    const float swing = arm.anchor.lengthSquared() * std::max({inertia.x, inertia.y, inertia.z});
    side.body->lightLoads += (swing + mass) / inverseMass * kLeastShare;
    return side.body->lightLoads >= 1;
}

void steadyHub(const SimSolverSide& hub, const SimSolverSide& load, const SimHubArm& arm,
               const SimRowContext& context) {
    const SimBodyAtom& atom = *hub.atom;
    const float inverseMass = trueInverseMass(load);
    SimHangingLoad& hanging = context.hangingLoads[*hub.body];
    if (inverseMass > 0) hanging.addMass(1 / inverseMass);
    if (arm.turnsLoad) {
        const PhMat34& frame = atom.getFrame();
        // An immovable body counts as a point. The middle of the static world may be far away.
        const PhVec3 anchorToLoad = inverseMass > 0 ? frame.inverseRotate(arm.anchorToLoad) : PhVec3();
        hanging.add(inverseMass, arm.anchor, anchorToLoad, arm.hinge);
        if (load.isPushed) hanging.addTurned(frame, *load.atom, arm.hinge);
    } else {
        const bool isAlone = hanging.isEmpty();
        hanging.isLoose = true;
        hanging.add(inverseMass, arm.anchor, {}, {});
        if (isAlone) return;
    }

    // Between two balls the hub may swing about an unknown axle.
    const bool mayHoldMass = !hanging.isLoose || !hanging.axle.isZero();
    const float ownMassInverse = hub.body->inverseMass.mass;
    if (mayHoldMass && hanging.others * kLeastShare * ownMassInverse > 1) {
        countAsHeavier(hub, load, hanging, context.step.dt);
    }

    Float4 least = hanging.inertia * kLeastShare;
    if (!any(toFloat4(hub.body->inverseMass.inertia) * least > 1)) return;
    if (!hanging.axle.isZero()) {
        // An axle may lie askew in the body, which must still turn about it as freely as before.
        const Float4 along = toFloat4(hanging.axle) * toFloat4(hanging.axle);
        const float own = ownInertia(atom, along);
        const float most = (own + hanging.inertiaAboutAxle()) * kLeastShare;
        least = along * least > most ? splat(most) / along : least;
    }
    countAsHarderToTurn(hub, least, context.step.dt);
}

}  // namespace

void SimSteadyLink(const SimSolverPair& pair, const PhVec3& arm0, const PhVec3& arm1, const PhVec3& lastImpulse,
                   const SimStepSettings& step) {
    constexpr float kAnchorsOfALink = 2;
    const PhVec3 pull = lastImpulse * (kAnchorsOfALink * step.forceScale * step.dt);
    countAsHarderToTurn(pair.side0, splat(dot(arm0, pull)), step.dt);
    countAsHarderToTurn(pair.side1, splat(-dot(arm1, pull)), step.dt);
}

void SimSteadyHub(const SimSolverPair& pair, const SimHubArm& arm0, const SimHubArm& arm1,
                  const SimRowContext& context) {
    if (isHub(pair.side0, pair.side1, arm0)) steadyHub(pair.side0, pair.side1, arm0, context);
    if (isHub(pair.side1, pair.side0, arm1)) steadyHub(pair.side1, pair.side0, arm1, context);
}

}  // namespace ph
