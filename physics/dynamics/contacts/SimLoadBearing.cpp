#include "physics/dynamics/contacts/SimLoadBearing.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

namespace ph {

void SimLoadBearing::update(const SimSolverPair& pair, const PhVec3& normal, float load, const SimStepSettings& step) {
    constexpr float kBearableWeights = 8;
    const std::array ends{&pair.side0, &pair.side1};
    // The speed that a body gains in the step under its own weight.
    const float fall = step.dt * std::sqrt(std::max(ends[0]->atom->acceleration.linear.lengthSquared(),
                                                    ends[1]->atom->acceleration.linear.lengthSquared()));
    const float bearableShare = load > 0 ? kBearableWeights * fall / (load * step.impulseScale) : FLT_MAX;

    for (size_t i = 0; i < ends.size(); ++i) {
        const SimBodyAtom& atom = *ends[i]->atom;
        const SimBodyAtom& other = *ends[1 - i]->atom;
        const PhVec3 gravityGain = atom.acceleration.linear * step.dt;
        const PhVec3 velocity = atom.velocity.linear - gravityGain;

        // The mass that was added has taken its momentum from the other body, which gets it back. Along the normal
        // both rest on each other, and what has gained more speed than friction gives was pushed by somebody else.
        const auto [formerVelocity, formerMass] = std::exchange(sides[i], {velocity, 0});
        const PhVec3 gain = velocity - formerVelocity;
        const PhVec3 sideways = gain - normal * dot(gain, normal);
        if (formerMass > 0 && sideways.lengthSquared() < square(fall)) {
            ends[1 - i]->body->velocity.linear += toFloat4(sideways * (formerMass * other.solvedInverseMass));
        }

        DynInverseMass& inverse = ends[i]->body->inverseMass;
        const float least = std::max(other.solvedInverseMass, bearableShare);
        if (fall == 0 || inverse.mass <= least) continue;
        const float share = least / inverse.mass;
        sides[i].addedMass = (1 - share) / least;
        // Its weight stays what it is.
        ends[i]->body->velocity.linear -= toFloat4(gravityGain * ((1 - share) * inverse.mass / atom.inverseMass.mass));
        inverse.mass = least;
        inverse.inertia *= share;
    }
}

}  // namespace ph
