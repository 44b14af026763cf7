#include "physics/dynamics/solver/SimPushers.h"

#include <algorithm>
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

Push pushOf(const SimRun& run) {
    const auto& [side0, side1, threshold] = run.pair;
    if (run.kind != SimRowKind::kPatch || side0.body->isMovable == side1.body->isMovable) return {};
    const bool pushes0 = side0.body->isMovable;
    const PhVec3 normal = toVec3(static_cast<const SimPatch&>(run).normal);
    const PhVec3 direction = pushes0 ? normal : -normal;
    const PhVec3& weight = (pushes0 ? side0 : side1).atom->acceleration.linear;
    const float along = dot(direction, weight);
    const bool isAside = 2 * square(along) <= weight.lengthSquared();
    return {pushes0 ? &side1 : &side0, direction, isAside, !isAside && along < 0};
}

/// Which way a pusher draws the body that it holds; nowhere if the lock only turns it.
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
    if (isAside) pusher.pushes.include(direction);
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
    }
    return isAnyYielding;
}

bool SimPushers::yields(const SimRun& run) const {
    const Push push = pushOf(run);
    return push.isAside && std::ranges::find(pushers, push.pusher->body, &Pusher::body)->isYielding;
}

}  // namespace ph
