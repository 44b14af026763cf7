/*
 * Turns a rigid row into a spring and damper, and runs its solver passes on the velocities of the
 * two bodies. `soften` rescales what the row already holds, so `axis` and `biasImpulse` must be
 * set first. The kConclude pass overwrites bias, relaxation and compliance, so it has to come
 * last.
 */
#include "physics/dynamics/solver/SimSoftRow.h"

#include <algorithm>
#include <cmath>

namespace ph {

void SimSoftRow::soften(float spring, float damping, const SimStepSettings& step, bool perUnitMass) {
    constexpr float kMinDamping = 0.00001f;

    // In double precision, because a pure damper comes with a spring of FLT_MAX.
    const double springRate = double{spring} * step.dt;
    const double totalRate = std::max(damping, kMinDamping) + springRate;
    const auto softness = static_cast<float>(step.inverseDt / totalRate);
    const auto springShare = static_cast<float>(springRate / totalRate);

    // An infinite spring makes this NaN, which fails the test and leaves the bias whole.
    if (springShare >= 0) biasImpulse *= springShare;
    if (softness >= 0) {
        // With dt 0.01, spring 900 and damping 1, softness is 100 / 10 = 10. An effective mass of
        // 0.1 then gives 1, and `rigidShare` halves it.
        const float give = perUnitMass ? softness : axis.effectiveMass * softness;
        const float rigidShare = 1 / (1 + give);
        if (step.compliantSprings) compliance = give * rigidShare;
        biasImpulse *= rigidShare;
        axis.effectiveMass *= rigidShare;
    }
}

void SimSoftRow::solve(SimSolverPass pass) {
    constexpr float kNegligibleImpulse = 1e-10f;
    if (pass == SimSolverPass::kConclude) {
        biasImpulse = isOneSided ? std::max(biasImpulse, 0.0f) : 0;
        relaxation = 1;
        // A rigid row stays rigid, even if it is a motor whose boundless target has made the sum overflow.
        if (compliance != 0 && std::fabs(impulse.applied) > kNegligibleImpulse) {
            // `impulse.applied * compliance` below thus becomes the old compliance times
            // `velocityOnly`.
            compliance *= impulse.velocityOnly / impulse.applied;
        }
    }

    SimSolverVelocity& v0 = pair.side0.body->velocity;
    SimSolverVelocity& v1 = pair.side1.body->velocity;
    const float toTarget = (targetVelocity - axis.relativeVelocity(v0, v1)) * axis.effectiveMass;
    impulse.velocityOnly += (toTarget - impulse.velocityOnly * compliance) * relaxation;

    const float wanted = impulse.applied + (toTarget - biasImpulse - impulse.applied * compliance) * relaxation;
    const float limited = SimLimitImpulse(wanted, minImpulse, maxImpulse);
    // The limits bound the sum, so only the difference is applied: from 5, a wanted 8 under a
    // maximum of 6 adds 1.
    axis.applyImpulse(limited - impulse.applied, v0, v1);
    impulse.applied = limited;

    if (pass != SimSolverPass::kConclude) return;
    if (result) *result = impulse;
    if (load) load->add(isAngular ? axis.direction0.angular : axis.direction0.linear, impulse.applied, canBreak);
}

}  // namespace ph
