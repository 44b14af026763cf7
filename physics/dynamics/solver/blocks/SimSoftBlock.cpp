#include "physics/dynamics/solver/blocks/SimSoftBlock.h"

namespace ph {

[[gnu::flatten]] void SimSoftBlock::build(const SimBlockContext& context) {
    const auto& [bodies0, bodies1, step] = context;
    const Lanes<SimSoftRow> rows = runsAs<SimSoftRow>();
    axis.set(bodies0, SimGatherVelocities(rows.follow(&SimSoftRow::direction0)), bodies1,
             SimGatherVelocities(rows.follow(&SimSoftRow::direction1)));

    const Float4 softness = rows.gather(&SimSoftRow::softness);
    const Float4 give = rows.gather(&SimSoftRow::isPerUnitMass) ? softness : axis.effectiveMass * softness;
    const Float4 rigidShare = 1 / (1 + give);
    compliance = step.compliantSprings ? give * rigidShare : Float4{};
    axis.effectiveMass *= rigidShare;
    biasImpulse = rows.gather(&SimSoftRow::error) * (kSimJointErrorReduction * step.inverseDt) *
                  rows.gather(&SimSoftRow::springShare) * axis.effectiveMass;

    const Float4 pushedSpeed = SimPushedSpeed(rows, axis.linear0, step);
    const SimBounce bounce(axis.relativeVelocity(load()) - pushedSpeed, rows.gather(&SimSoftRow::restitution),
                           splat(step.bounceThreshold));
    targetVelocity = bounce.happens ? bounce.speed : rows.gather(&SimSoftRow::targetVelocity);
    // The room that is left must not slow the bounce down.
    biasImpulse = bounce.happens ? Float4{} : biasImpulse;
    relaxation = rows.gather(&SimSoftRow::relaxation);
    minImpulse = rows.gather(&SimSoftRow::minImpulse);
    maxImpulse = rows.gather(&SimSoftRow::maxImpulse);
    velocityOnly = applied = Float4{};
}

inline void SimSoftBlock::dropCorrection() {
    constexpr float kNegligibleImpulse = 1e-10f;
    biasImpulse = runsAs<SimSoftRow>().gather(&SimSoftRow::isOneSided) ? maximum(biasImpulse, Float4{}) : Float4{};
    relaxation = splat(1);
    // A spring goes on pushing, and goes on yielding to what the passes that follow may ask of it. A rigid row stays
    // rigid, even if it is a motor whose boundless target has made the sum overflow.
    const Int4 yields = (compliance != 0) & (absolute(applied) > kNegligibleImpulse);
    biasImpulse += yields ? (velocityOnly - applied) * compliance : Float4{};
}

[[gnu::flatten]] void SimSoftBlock::solve(SimSolverPass pass) {
    if (pass == SimSolverPass::kConclude) dropCorrection();

    SimLaneMotion motion = load();
    const Float4 toTarget = (targetVelocity - axis.relativeVelocity(motion)) * axis.effectiveMass;
    velocityOnly += (toTarget - velocityOnly * compliance) * relaxation;

    const Float4 wanted = applied + (toTarget - (biasImpulse + applied * compliance)) * relaxation;
    const Float4 limited = SimLimitImpulse(wanted, minImpulse, maxImpulse);
    axis.applyImpulse(limited - applied, motion);
    applied = limited;
    store(motion);
}

float SimSoftBlock::handOut(int lane) {
    const auto& row = static_cast<const SimSoftRow&>(runs[lane]);
    const Float4 direction = row.isAngular ? row.direction0.angular : row.direction0.linear;
    if (row.result) *row.result = {velocityOnly[lane], applied[lane]};
    if (row.load) row.load->add(direction, applied[lane], row.canBreak);
    return 0;
}

}  // namespace ph
