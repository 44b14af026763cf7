#include "physics/dynamics/solver/SimPushers.h"

#include <algorithm>

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/rows/SimPatch.h"

namespace ph {
namespace {

/// How a run pushes a body aside.
struct Push {
    const SimSolverSide* pusher = nullptr;  ///< Null if it does not.
    PhVec3 direction;
};

Push pushOf(const SimRun& run) {
    const auto& [side0, side1, threshold] = run.pair;
    if (run.kind != SimRowKind::kPatch || side0.body->isMovable == side1.body->isMovable) return {};
    const PhVec3 normal = toVec3(static_cast<const SimPatch&>(run).normal);
    const bool pushes0 = side0.body->isMovable;
    const PhVec3& weight = (pushes0 ? side0 : side1).atom->acceleration.linear;
    const bool isAside = 2 * square(dot(normal, weight)) <= weight.lengthSquared();
    if (!isAside) return {};
    return {pushes0 ? &side1 : &side0, pushes0 ? normal : -normal};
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

void SimPushers::add(const SimRun& run, const SimSolverBody& world) {
    const bool isOfWorld = run.pair.side0.body == &world || run.pair.side1.body == &world;
    // A door on its hinges holds against any push.
    if (isOfWorld && run.kind == SimRowKind::kLock) find(world, 0).pushes = {PhVec3(-1), PhVec3(1)};
    const auto [pusher, direction] = pushOf(run);
    if (!pusher) return;
    const SimStamp lastMoved = pusher->body == &world ? 0 : pusher->atom->getPoseStamp();
    find(*pusher->body, lastMoved).pushes.include(direction);
}

SimPushers::Pusher& SimPushers::find(const SimSolverBody& body, SimStamp lastMoved) {
    const auto found = std::ranges::find(pushers, &body, &Pusher::body);
    return found != pushers.end() ? *found : pushers.emplace_back(Pusher{&body, lastMoved});
}

bool SimPushers::findYielding() {
    bool isAnyYielding = false;
    for (Pusher& pusher : pushers) {
        pusher.isYielding = std::ranges::any_of(pushers, [&](const Pusher& other) {
            return other.lastMoved < pusher.lastMoved && areOpposed(pusher.pushes, other.pushes);
        });
        isAnyYielding |= pusher.isYielding;
    }
    return isAnyYielding;
}

bool SimPushers::yields(const SimRun& run) const {
    const SimSolverSide* pusher = pushOf(run).pusher;
    return pusher && std::ranges::find(pushers, pusher->body, &Pusher::body)->isYielding;
}

}  // namespace ph
