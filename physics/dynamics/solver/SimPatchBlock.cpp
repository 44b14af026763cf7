/*
 * Solves the contact points of a patch in groups of normal rows, then the friction that their
 * total impulse allows. `build` prepares a group from the pair and its points, and reads the
 * bodies' velocities at that moment to decide on bounces. `solve` works on copies of both
 * velocities, which pass through all groups and the friction rows before they are written back.
 * The concluding pass also stores the normal impulses.
 */
#include "physics/dynamics/solver/SimPatchBlock.h"

#include <algorithm>
#include <cmath>

namespace ph {

void SimNormalRows::build(const SimSolverPair& pair, const SimPatchPoints& points, const SimBounce& bounce,
                          float inverseDt) {
    count = points.count;
    normal = toFloat4(points.normal);
    torqueArms0 = points.arms0.cross(points.normal);
    torqueArms1 = points.arms1.cross(points.normal);
    linearResponse0 = pair.side0.linearResponse(normal);
    linearResponse1 = pair.side1.linearResponse(normal);
    impulses = {};

    // The points share one normal, so the linear part of the mobility is the same between any two
    // of them.
    const float linearMobility = dot3(normal, linearResponse0 + linearResponse1);
    Float4 mobilities{};
#pragma GCC unroll 4
    for (int i = 0; i < kMaxPoints; ++i) {
        if (i == count) break;
        angularResponses0[i] = pair.side0.angularResponse(torqueArms0.x[i], torqueArms0.y[i], torqueArms0.z[i]);
        angularResponses1[i] = pair.side1.angularResponse(torqueArms1.x[i], torqueArms1.y[i], torqueArms1.z[i]);
        // Lane j is the speed that a unit impulse at point i causes at point j, along the normal.
        coupling[i] = linearMobility + torqueArms0.dot(angularResponses0[i]) + torqueArms1.dot(angularResponses1[i]);
        mobilities[i] = coupling[i][i];
    }
    effectiveMasses = mobilities != 0 ? 1 / mobilities : Float4{};
    for (int i = 0; i < count; ++i) coupling[i] *= effectiveMasses;

    biasImpulses = points.errors * (kSimContactErrorReduction * inverseDt) * effectiveMasses;
    targetVelocities = Float4{};
    if (bounce.restitution > 0) {
        const Float4 approaches = relativeVelocities(pair.side0.body->velocity, pair.side1.body->velocity);
        for (int i = 0; i < count; ++i) {
            if (bounce.happensAt(approaches[i])) {
                targetVelocities[i] = bounce.separationSpeed(approaches[i]);
                // A point that bounces aims at its separation speed alone. A bias left in would
                // alter that speed.
                biasImpulses[i] = 0;
            }
        }
    }
}

inline Float4 SimNormalRows::relativeVelocities(const SimSolverVelocity& v0, const SimSolverVelocity& v1) const {
    return dot3(normal, v0.linear - v1.linear) + (torqueArms0.dot(v0.angular) - torqueArms1.dot(v1.angular));
}

inline void SimNormalRows::solve(SimSolverVelocity& v0, SimSolverVelocity& v1) {
    // Positive velocities part the bodies. At an approach of -3, with an effective mass of 2 and
    // neither target nor bias, the wanted impulse is 6.
    Float4 wanted = (targetVelocities * effectiveMasses - biasImpulses) - relativeVelocities(v0, v1) * effectiveMasses;
    float total = 0;
#pragma GCC unroll 4
    for (int i = 0; i < kMaxPoints; ++i) {
        if (i == count) break;
        // A contact only pushes: it can take back no more than it has given.
        const float change = std::max(wanted[i], -impulses[i]);
        impulses[i] += change;
        total += change;
        // This corrects the points still to come for the turn and the shift that this impulse
        // causes, so `v0.linear` and `v1.linear` can wait until after the loop.
        wanted -= coupling[i] * change;
        v0.angular += angularResponses0[i] * change;
        v1.angular -= angularResponses1[i] * change;
    }
    v0.linear += linearResponse0 * total;
    v1.linear -= linearResponse1 * total;
}

void SimPatchBlock::solve(SimSolverPass pass) {
    SimSolverVelocity v0 = pair.side0.body->velocity;
    SimSolverVelocity v1 = pair.side1.body->velocity;
    for (SimNormalRows& group : groups()) {
        // A positive bias stays to the end: it lets the bodies close a gap and pushes nothing.
        if (pass == SimSolverPass::kConclude) {
            group.biasImpulses = group.biasImpulses > 0 ? group.biasImpulses : Float4{};
        }
        group.solve(v0, v1);
        if (pass == SimSolverPass::kConclude) *group.result = group.impulses;
    }
    // Friction comes after all groups, since its limits follow from the normal impulses as they
    // stand in this pass.
    if (pass != SimSolverPass::kEarly) solveFriction(pass, v0, v1);
    pair.side0.body->velocity = v0;
    pair.side1.body->velocity = v1;
}

float SimPatchBlock::normalImpulse() {
    float total = 0;
    for (const SimNormalRows& group : groups()) {
        // Lanes beyond `count` are never solved and keep the zero from `build`, so they add
        // nothing.
        for (const float impulse : group.impulses) total += impulse;
    }
    return total;
}

inline void SimPatchBlock::solveFriction(SimSolverPass pass, SimSolverVelocity& v0, SimSolverVelocity& v1) {
    const float load = normalImpulse();
    if (load == 0) return;
    const float staticLimit = staticFriction * load;
    for (SimFrictionRow& row : frictionRows()) {
        const float bias = pass == SimSolverPass::kConclude ? 0 : row.biasVelocity;
        // This is the whole impulse of the row and not a change, because the limit applies to the
        // sum over the passes.
        const float wanted = row.impulse - (row.axis.relativeVelocity(v0, v1) + bias) * row.axis.effectiveMass;
        const float limited = SimLimitFriction(wanted, staticLimit, dynamicFriction * load);
        *slipped |= std::fabs(wanted) > staticLimit;
        // Only the difference is applied: if the row held 2 and is now limited to 5, the bodies
        // receive 3 more.
        row.axis.applyImpulse(limited - row.impulse, v0, v1);
        row.impulse = limited;
    }
}

}  // namespace ph
