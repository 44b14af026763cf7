#include "physics/dynamics/solver/SimPushers.h"

#include <algorithm>
#include <cfloat>
#include <utility>

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/rows/SimLock.h"
#include "physics/dynamics/solver/rows/SimPatch.h"

namespace ph {
namespace {

/// What a contact with a pusher does to a body.
struct Push {
    const SimSolverSide* pusher = nullptr;  ///< Null for anything else.
    PhVec3 direction;
    bool isAside = false;
    bool bears = false;
};

/// How little it heeds impulses: what a script puts farther still yields to what has no mass.
int getFirmness(const SimSolverSide& side) {
    return !side.body->isMovable ? 2 : side.atom->wasJustPutFarther() ? 1 : 0;
}

/// Positive if the first pushes the other. Of two cars that scripts put farther it is the heavier.
int getLead(const SimSolverSide& one, const SimSolverSide& other) {
    const int lead = getFirmness(one) - getFirmness(other);
    if (lead != 0 || getFirmness(one) != 1) return lead;
    constexpr float kClearlyHeavier = 2;
    const float inverse = one.atom->inverseMass.mass;
    const float otherInverse = other.atom->inverseMass.mass;
    return (otherInverse > kClearlyHeavier * inverse) - (inverse > kClearlyHeavier * otherInverse);
}

Push pushOf(const SimRun& run) {
    const auto& [side0, side1, threshold] = run.pair;
    const int lead = getLead(side1, side0);
    if (run.kind != SimRowKind::kPatch || lead == 0) return {};
    const bool pushes0 = lead > 0;
    const PhVec3 normal = toVec3(static_cast<const SimPatch&>(run).normal);
    const PhVec3 direction = pushes0 ? normal : -normal;
    const PhVec3& weight = (pushes0 ? side0 : side1).atom->acceleration.linear;
    const float along = dot(direction, weight);
    const bool isAside = 2 * square(along) <= weight.lengthSquared();
    return {pushes0 ? &side1 : &side0, direction, isAside, !isAside && along < 0};
}

/// Which way a hand draws what it holds; nowhere if the lock only turns it.
PhVec3 pullOf(const SimLock& lock) {
    PhVec3 stray;
    for (int i = 0; i < lock.count && !lock.isAngular; ++i) stray += lock.axes[i].direction * lock.axes[i].error;
    return (lock.pair.side0.body->isMovable ? -stray : stray).unit();
}

/// Whether some of the directions are about opposite. The components of two that are differ in sign on some axis, and
/// their product is a third or more.
bool areOpposed(const PhBounds3& directions, const PhBounds3& others) {
    constexpr float kLeastProduct = 0.25f;
    const PhVec3 forth = multiply(directions.max, -others.min);
    const PhVec3 back = multiply(-directions.min, others.max);
    return std::max({forth.x, forth.y, forth.z, back.x, back.y, back.z}) > kLeastProduct;
}

}  // namespace

void SimPushers::add(const SimRun& run, SimSolverBody& world) {
    if (run.kind == SimRowKind::kLock) {
        const auto& [side0, side1, threshold] = run.pair;
        for (const SimSolverSide& side : {side0, side1}) {
            if (side.atom && side.atom->island.tower) towed.push_back(side.atom);
        }
        if (side0.body->isMovable == side1.body->isMovable) return;
        const SimSolverSide& hand = side0.body->isMovable ? side1 : side0;
        if (hand.body == &world) return;
        find(*hand.body, hand.atom->getPoseStamp()).pulls.include(pullOf(static_cast<const SimLock&>(run)));
        return;
    }
    if (run.kind == SimRowKind::kPatch) {
        // A shut door is as firm as the wall, but one that can swing open is not.
        const auto& patch = static_cast<const SimPatch&>(run);
        if (patch.isHeld0) find(world, 0).pushes.include(-toVec3(patch.normal));
        if (patch.isHeld1) find(world, 0).pushes.include(toVec3(patch.normal));
    }
    const auto [side, direction, isAside, bears] = pushOf(run);
    if (!side) return;
    const bool isWorld = side->body == &world;
    Pusher& pusher = find(*side->body, isWorld ? 0 : side->atom->getPoseStamp());
    pusher.holds.include(direction);
    if (isAside) {
        pusher.pushes.include(direction);
        const SimSolverSide& pushed = side == &run.pair.side0 ? run.pair.side1 : run.pair.side0;
        pusher.lightest = std::max(pusher.lightest, pushed.body->inverseMass.mass);
    }
    pusher.bears |= bears && !isWorld;
}

SimPushers::Pusher& SimPushers::find(SimSolverBody& body, SimStamp lastMoved) {
    const auto found = std::ranges::find(pushers, &body, &Pusher::body);
    return found != pushers.end() ? *found : pushers.emplace_back(Pusher{&body, lastMoved});
}

bool SimPushers::findYielding() {
    bool isAnyYielding = false;
    for (Pusher& pusher : pushers) {
        pusher.isYielding = std::ranges::any_of(pushers, [&](const Pusher& other) {
            const bool isFirmer = std::pair(other.lastMoved, !other.bears) < std::pair(pusher.lastMoved, !pusher.bears);
            return isFirmer && (areOpposed(pusher.pushes, other.pushes) || areOpposed(pusher.pulls, other.holds));
        });
        isAnyYielding |= pusher.isYielding;
        if (pusher.isYielding) yield(pusher);
    }
    return isAnyYielding;
}

/// The passes would not tell a heavy car in time that the light crate before it has no room. But a hull as light as an
/// empty box would be thrown about by its own wheels, and lifted by heavy ones. So these count as lighter, too.
void SimPushers::yield(const Pusher& pusher) {
    constexpr float kMostTimes = 50;
    constexpr float kTimesItsParts = 20;
    auto& [mass, inertia] = pusher.body->inverseMass;
    if (mass == 0 || mass >= pusher.lightest) return;
    const float ease = std::min(pusher.lightest / mass, pusher.body->isJointed ? kMostTimes : FLT_MAX);
    pusher.body->isEased = true;
    mass *= ease;
    inertia *= ease;
    for (const SimBodyAtom* part : towed) {
        if (part->island.tower->island.solverBody != pusher.body) continue;
        const DynInverseMass& own = part->inverseMass;
        const float partEase = std::clamp(kTimesItsParts * mass / own.mass, 1.0f, ease);
        part->island.solverBody->inverseMass = {own.mass * partEase, own.inertia * partEase};
    }
}

const SimSolverBody* SimPushers::getYielding(const SimRun& run) const {
    const Push push = pushOf(run);
    if (!push.isAside) return nullptr;
    return std::ranges::find(pushers, push.pusher->body, &Pusher::body)->isYielding ? push.pusher->body : nullptr;
}

}  // namespace ph
