/*
 * Holds up to three directions of a joint rigid, either between two anchors or between two
 * rotations. One of the lock methods sets the directions, and `prepare` turns them into responses,
 * coupling and effective masses, for which `pair` must be set first. Each `solve` then reads both
 * velocities, corrects row after row and writes them back. The concluding pass also hands the
 * impulses to `load`.
 */
#include "physics/dynamics/solver/SimLockBlock.h"

namespace ph {

inline Float4 SimLockBlock::relativeVelocities(const SimSolverVelocity& v0, const SimSolverVelocity& v1) const {
    return linearDirections.dot(v0.linear - v1.linear) +
           (angularDirections0.dot(v0.angular) - angularDirections1.dot(v1.angular));
}

void SimLockBlock::lockAnchors(const Axes& axes, const PhVec3& arm0, const PhVec3& arm1, float inverseDt) {
    isAngular = false;
    linearDirections = axes.directions;
    // Crossing with the negated arm gives arm x direction, the torque of a unit impulse at the
    // anchor.
    angularDirections0 = axes.directions.cross(-arm0);
    angularDirections1 = axes.directions.cross(-arm1);
    prepare(axes, inverseDt);
}

void SimLockBlock::lockRotations(const Axes& axes, float inverseDt) {
    isAngular = true;
    linearDirections = Vec3x4{};
    angularDirections0 = angularDirections1 = axes.directions;
    prepare(axes, inverseDt);
}

void SimLockBlock::prepare(const Axes& axes, float inverseDt) {
    count = axes.count;
    impulses = {};

    // An unused lane has no direction, so it gets no effective mass and never an impulse.
    Float4 mobilities{};
#pragma GCC unroll 3
    for (int i = 0; i < kMaxRows; ++i) {
        const Float4 linear = toFloat4(linearDirections.get(i));
        const auto responseOf = [&](const SimSolverSide& side, const Vec3x4& angular) {
            return SimSolverVelocity{side.linearResponse(linear),
                                     side.angularResponse(angular.x[i], angular.y[i], angular.z[i])};
        };
        responses0[i] = responseOf(pair.side0, angularDirections0);
        responses1[i] = responseOf(pair.side1, angularDirections1);
        // `relativeVelocities` subtracts side 1, so its response goes in negated and the
        // mobilities of both sides add up.
        coupling[i] = relativeVelocities(responses0[i], {-responses1[i].linear, -responses1[i].angular});
        mobilities[i] = coupling[i][i];
    }
    effectiveMasses = mobilities != 0 ? 1 / mobilities : Float4{};
    // Lane j is scaled by the effective mass of row j, which turns a velocity change there into an
    // impulse.
    for (Float4& row : coupling) row *= effectiveMasses;
    biasImpulses = axes.errors * (kSimJointErrorReduction * inverseDt) * effectiveMasses;
}

void SimLockBlock::solve(SimSolverPass pass) {
    // The last pass drops the error correction, so that its push does not stay in the final
    // velocities.
    if (pass == SimSolverPass::kConclude) {
        biasImpulses = Float4{};
        relaxation = 1;
    }

    SimSolverVelocity v0 = pair.side0.body->velocity;
    SimSolverVelocity v1 = pair.side1.body->velocity;
    const float bound = load->breakingImpulse;
    Float4 wanted = -biasImpulses - relativeVelocities(v0, v1) * effectiveMasses;
#pragma GCC unroll 3
    for (int i = 0; i < kMaxRows; ++i) {
        float change = wanted[i] * relaxation;
        float total = impulses[i] + change;
        // The bound holds for the sum over all passes. With a bound of 10 and 8 already given, a
        // change of 5 is cut to 2.
        if (std::fabs(total) > bound) [[unlikely]] {
            total = std::copysign(bound, total);
            change = total - impulses[i];
        }
        impulses[i] = total;
        // Later rows see this impulse through `wanted`, as the velocities are not measured again
        // within a pass.
        wanted -= coupling[i] * change;
        v0.linear += responses0[i].linear * change;
        v0.angular += responses0[i].angular * change;
        v1.linear -= responses1[i].linear * change;
        v1.angular -= responses1[i].angular * change;
    }
    pair.side0.body->velocity = v0;
    pair.side1.body->velocity = v1;

    if (pass != SimSolverPass::kConclude) return;
    const Vec3x4& directions = isAngular ? angularDirections0 : linearDirections;
    for (int i = 0; i < count; ++i) load->add(toFloat4(directions.get(i)), impulses[i], true);
}

}  // namespace ph
