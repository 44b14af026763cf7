#include "physics/dynamics/solver/SimLoadBearing.h"

#include <algorithm>
#include <array>

namespace ph {
namespace {

bool countsAsHeavier(const SimSolverSide& side) {
    return side.body->inverseMass.mass < side.atom->inverseMass.mass;
}

}  // namespace

void SimLoadBearing::add(const SimSolverPair& pair, const PhVec3& normal, float load, const SimStepSettings& step) {
    constexpr float kBearableWeights = 8;
    load *= step.impulseScale;
    if (load == 0) return;
    const std::array sides{&pair.side0, &pair.side1};
    for (size_t i = 0; i < sides.size(); ++i) {
        const SimBodyAtom& atom = *sides[i]->atom;
        const SimBodyAtom& other = *sides[1 - i]->atom;
        // The speed that the other gains in the step under its own weight.
        const float fall = other.acceleration.linear.length() * step.dt;
        DynInverseMass& inverse = sides[i]->body->inverseMass;
        const float least = std::max(other.solvedInverseMass, kBearableWeights * fall / load);
        if (fall == 0 || inverse.mass <= least) continue;
        const float share = least / inverse.mass;
        // Its weight, and whatever else pushes it, stays what it is.
        const float lostShare = (1 - share) * inverse.mass / atom.inverseMass.mass;
        sides[i]->body->velocity.linear -= toFloat4(atom.acceleration.linear * (step.dt * lostShare));
        inverse.mass = least;
        inverse.inertia *= share;
    }
    const auto isBearing = [](const SimSolverSide* side) {
        return countsAsHeavier(*side) || side->atom->solvedInverseMass < side->atom->inverseMass.mass;
    };
    if (std::ranges::any_of(sides, isBearing)) contacts.push_back({pair, normal});
}

void SimLoadBearing::giveBack(const SimStepSettings& step) {
    loads.clear();
    bearers.clear();
    // Where light bodies stand on each other, what the lower ones took came from the heavy one on top.
    for (bool hasFound = !contacts.empty(); hasFound;) {
        hasFound = false;
        for (const auto& [pair, normal] : contacts) {
            hasFound |=
                findLoad(pair.side0, pair.side1, normal, step) || findLoad(pair.side1, pair.side0, normal, step);
        }
    }
    // All of them get the same speed. Else they would begin to slide on each other.
    const auto push = [](SimSolverBody& body, const PhVec3& gain) {
        body.velocity.linear += toFloat4(gain);
        body.integrationVelocity.linear += toFloat4(gain);
    };
    for (Load& load : loads) {
        load.gain = load.momentum / load.mass;
        push(*load.body, load.gain);
    }
    for (SimSolverBody* body : bearers) push(*body, loads[body->load - 1].gain);
}

bool SimLoadBearing::findLoad(const SimSolverSide& bearer, const SimSolverSide& other, const PhVec3& normal,
                              const SimStepSettings& step) {
    SimSolverBody& body = *bearer.body;
    if (body.load != 0 || !countsAsHeavier(bearer)) return false;
    if (!countsAsHeavier(other) && other.body->load == 0 && other.body->inverseMass.mass <= body.inverseMass.mass) {
        loads.push_back({.body = other.body, .mass = 1 / other.body->inverseMass.mass});
        other.body->load = static_cast<uint32_t>(loads.size());
    }
    if (other.body->load == 0) return false;
    body.load = other.body->load;
    bearers.push_back(&body);

    const SimBodyAtom& atom = *bearer.atom;
    const float mass = 1 / atom.inverseMass.mass;
    const PhVec3 gain = toVec3(body.velocity.linear) - (atom.velocity.linear - atom.acceleration.linear * step.dt);
    // Along the normal they rest on each other, and would only be shaken.
    const PhVec3 sideways = gain - normal * dot(gain, normal);
    loads[body.load - 1].momentum += sideways * (1 / body.inverseMass.mass - mass);
    loads[body.load - 1].mass += mass;
    return true;
}

}  // namespace ph
