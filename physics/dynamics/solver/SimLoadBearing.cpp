#include "physics/dynamics/solver/SimLoadBearing.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace ph {
namespace {

bool countsAsHeavier(const SimSolverSide& side) {
    return side.body->inverseMass.mass < side.atom->inverseMass.mass;
}

/// 0 for a body that does not turn.
float inertiaAbout(const PhVec3& axis, const SimBodyAtom& atom, const DynInverseMass& inverseMass) {
    const PhVec3 local = atom.getPose().q.inverseRotate(axis);
    const float inverse = dot(multiply(local, local), inverseMass.inertia);
    return inverse > 0 ? 1 / inverse : 0;
}

}  // namespace

void SimLoadBearing::add(const SimSolverPair& pair, const PhVec3& normal, float load, const bool& slides,
                         const SimStepSettings& step) {
    constexpr float kBearableWeights = 4;
    load *= step.impulseScale;
    if (load == 0) return;
    const std::array sides{&pair.side0, &pair.side1};
    for (size_t i = 0; i < sides.size(); ++i) {
        const SimBodyAtom& other = *sides[1 - i]->atom;
        // The speed that the other gains in the step under its own weight.
        const float fall = other.acceleration.linear.length() * step.dt;
        DynInverseMass& inverse = sides[i]->body->inverseMass;
        const float least = std::max(other.solvedInverseMass, kBearableWeights * fall / load);
        if (fall == 0 || inverse.mass <= least) continue;
        const float share = least / inverse.mass;
        sides[i]->setInverseMass(least, step.dt);
        sides[i]->setInverseInertia(inverse.inertia * share, step.dt);
    }
    const auto isBearing = [](const SimSolverSide* side) {
        return countsAsHeavier(*side) || side->atom->solvedInverseMass < side->atom->inverseMass.mass;
    };
    if (std::ranges::any_of(sides, isBearing)) contacts.push_back({pair, normal, &slides});
}

void SimLoadBearing::giveBack(const SimStepSettings& step) {
    loads.clear();
    bearers.clear();
    // Where light bodies stand on each other, the momentum of the lower ones came from the heavy one on top.
    for (bool hasFound = !contacts.empty(); hasFound;) {
        hasFound = false;
        for (const Contact& contact : contacts) {
            const auto& [side0, side1, threshold] = contact.pair;
            hasFound |= findLoad(side0, side1, contact, step) || findLoad(side1, side0, contact, step);
        }
    }
    // All of them get the same speed. Else they would begin to slide on each other.
    const auto push = [](SimSolverBody& body, const DynVelocity& gain) {
        for (SimSolverVelocity* velocity : {&body.velocity, &body.integrationVelocity}) {
            velocity->linear += toFloat4(gain.linear);
            velocity->angular += toFloat4(gain.angular);
        }
        body.givenBack = gain.linear;
    };
    for (Load& load : loads) {
        load.findGain(step);
        push(*load.body, load.gain);
    }
    for (SimSolverBody* body : bearers) push(*body, loads[body->load - 1].gain);
}

void SimLoadBearing::Load::findGain(const SimStepSettings& step) {
    // Friction moves a body that rests on others, and is no more than a few times its weight. A heap that tumbles adds
    // up to more, which would throw it about.
    constexpr float kMostWeights = 3;
    // In rad/s. A slower body may only tremble, and would never come to rest.
    constexpr float kSlowTurn = 0.2f;

    const float most = kMostWeights * atom->acceleration.linear.length() * step.dt;
    gain.linear = momentum / mass;
    const float speed = gain.linear.length();
    if (speed > most) gain.linear *= most / speed;

    if (inertia == 0 || std::fabs(dot(toVec3(body->velocity.angular), normal)) < kSlowTurn) return;
    const float mostTurn = most * std::sqrt(mass / inertia);
    gain.angular = normal * std::clamp(spin / inertia, -mostTurn, mostTurn);
}

bool SimLoadBearing::findLoad(const SimSolverSide& bearer, const SimSolverSide& other, const Contact& contact,
                              const SimStepSettings& step) {
    SimSolverBody& body = *bearer.body;
    if (body.load != 0 || !countsAsHeavier(bearer)) return false;
    if (!countsAsHeavier(other) && other.body->load == 0 && other.body->inverseMass.mass <= body.inverseMass.mass) {
        loads.push_back({.body = other.body,
                         .atom = other.atom,
                         .normal = contact.normal,
                         .mass = 1 / other.body->inverseMass.mass,
                         .inertia = inertiaAbout(contact.normal, *other.atom, other.atom->inverseMass)});
        other.body->load = static_cast<uint32_t>(loads.size());
    }
    if (other.body->load == 0) return false;
    body.load = other.body->load;
    bearers.push_back(&body);

    Load& load = loads[body.load - 1];
    const SimBodyAtom& atom = *bearer.atom;
    const float mass = 1 / atom.inverseMass.mass;
    const float inertia = inertiaAbout(load.normal, atom, atom.inverseMass);
    PhVec3 gain = toVec3(body.velocity.linear) - (atom.velocity.linear - atom.acceleration.linear * step.dt);
    // A bearer tied to a steadily moving body has lost the speed that was given back. Its load would shake for ever.
    const float lost = -dot(gain, atom.givenBack);
    if (lost > 0) gain += atom.givenBack * std::min(lost / atom.givenBack.lengthSquared(), 1.0f);
    // A bearer that slides below its load takes only friction from it.
    if (*contact.slides) gain = contact.normal * dot(gain, contact.normal);
    load.momentum += gain * (1 / body.inverseMass.mass - mass);
    load.mass += mass;

    const PhVec3 turn = toVec3(body.velocity.angular) - (atom.velocity.angular - atom.acceleration.angular * step.dt);
    load.spin += dot(turn, load.normal) * (inertiaAbout(load.normal, atom, body.inverseMass) - inertia);
    load.inertia += inertia;
    return true;
}

}  // namespace ph
