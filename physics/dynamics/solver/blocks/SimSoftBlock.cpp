#include "physics/dynamics/solver/blocks/SimSoftBlock.h"

#include "physics/foundation/VectorCode.h"

namespace ph {

PH_VECTOR_CODE void SimSoftBlock::build(const SimBlockContext& context) {
    const auto& [bodies0, bodies1, step] = context;
    const Lanes<SimSoftRow> rows = runsAs<SimSoftRow>();
    axis.set(bodies0, SimGatherVelocities(rows.follow(&SimSoftRow::direction0)), bodies1,
             SimGatherVelocities(rows.follow(&SimSoftRow::direction1)));

    const Float4 softness = rows.gather(&SimSoftRow::softness);
    const Float4 give = rows.gather(&SimSoftRow::isPerUnitMass) ? softness : axis.effectiveMass * softness;
    const Float4 rigidShare = 1 / (1 + give);
    compliance = step.compliantSprings ? give * rigidShare : Float4{};
    axis.effectiveMass *= rigidShare;
    const Float4 bias = rows.gather(&SimSoftRow::error) * (kSimJointErrorReduction * step.inverseDt) *
                        rows.gather(&SimSoftRow::springShare) * axis.effectiveMass;

    const Float4 pushedSpeed = SimPushedSpeed(rows, axis.linear0, step);
    const SimBounce bounce(axis.relativeVelocity(load()) - pushedSpeed, rows.gather(&SimSoftRow::restitution),
                           splat(step.bounceThreshold));
    targetVelocity = bounce.happens ? bounce.speed : rows.gather(&SimSoftRow::targetVelocity);
    relaxation = rows.gather(&SimSoftRow::relaxation);
    minImpulse = rows.gather(&SimSoftRow::minImpulse);
    maxImpulse = rows.gather(&SimSoftRow::maxImpulse);

    isRigid = softness == 0;
    // Without compliance, a spring would add to its impulse in every step.
    carriesLoad = (isRigid | (compliance != 0)) & ~bounce.happens & rows.gather(&SimSoftRow::carriesLoad);
    const Float4 room = rows.gather(&SimSoftRow::isOneSided) ? maximum(bias, Float4{}) : Float4{};
    // The room that is left must not slow a bounce down.
    biasImpulse = bounce.happens ? Float4{} : isRigid ? room : bias;
    goal = isRigid & ~bounce.happens ? room - bias : Float4{};
    const Float4 startImpulse = rows.gather(&SimSoftRow::startImpulse) *
                                (isRigid ? splat(1) : rows.gather(&SimSoftRow::springStart)) * step.forceScale;
    applied = carriesLoad ? SimLimitImpulse(startImpulse, minImpulse, maxImpulse) : Float4{};
    velocityOnly = applied;
    correction = Float4{};
}

PH_VECTOR_CODE void SimSoftBlock::start() {
    SimLaneMotion motion = load();
    axis.applyImpulse(applied, motion);
    store(motion);
}

inline void SimSoftBlock::dropCorrection() {
    constexpr float kNegligibleImpulse = 1e-10f;
    borne = applied - correction;
    if (!isArm) applied = borne;
    biasImpulse = runsAs<SimSoftRow>().gather(&SimSoftRow::isOneSided) ? maximum(biasImpulse, Float4{}) : Float4{};
    relaxation = splat(1);
    // A spring goes on pushing, and goes on yielding to what the passes that follow may ask of it. A rigid row stays
    // rigid, even if it is a motor whose boundless target has made the sum overflow.
    const Int4 yields = (compliance != 0) & (absolute(applied) > kNegligibleImpulse);
    biasImpulse += yields ? (velocityOnly - applied) * compliance : Float4{};
}

/// As long as a row holds, it answers to the corrections of other rows as well.
inline void SimSoftBlock::followCorrection() {
    SimLaneMotion motion = load(&SimSolverBody::integrationVelocity);
    const Int4 holds = isRigid & (applied > minImpulse) & (applied < maxImpulse);
    const Float4 wanted = correction + (goal - axis.relativeVelocity(motion) * axis.effectiveMass) * relaxation;
    const Float4 held = holds ? wanted : Float4{};
    axis.applyImpulse(held - correction, motion);
    correction = held;
    store(motion, &SimSolverBody::integrationVelocity);
}

PH_VECTOR_CODE void SimSoftBlock::solve(SimSolverPass pass) {
    if (pass == SimSolverPass::kBrace && !any(carriesLoad)) return;
    if (pass == SimSolverPass::kConclude) dropCorrection();
    const Float4 bias = SimCorrects(pass) ? biasImpulse - goal : biasImpulse;
    // The bar of a strong motor would go through the ground if that did not have the last word.
    const Int4 isMotor = carriesLoad & (targetVelocity != 0);
    const Int4 takesPart = pass == SimSolverPass::kBrace   ? carriesLoad
                           : pass == SimSolverPass::kFinal ? ~isMotor
                                                           : Int4{} == 0;

    SimLaneMotion motion = load();
    const Float4 toTarget = (targetVelocity - axis.relativeVelocity(motion)) * axis.effectiveMass;
    velocityOnly += takesPart ? (toTarget - velocityOnly * compliance) * relaxation : Float4{};

    const Float4 wanted = applied + (toTarget - (bias + applied * compliance)) * relaxation;
    const Float4 limited = takesPart ? SimLimitImpulse(wanted, minImpulse, maxImpulse) : applied;
    axis.applyImpulse(limited - applied, motion);
    applied = limited;
    store(motion);
    if (SimCorrects(pass)) followCorrection();
}

float SimSoftBlock::handOut(int lane) {
    const auto& row = static_cast<const SimSoftRow&>(runs[lane]);
    const Float4 direction = row.isAngular ? row.direction0.angular : row.direction0.linear;
    if (row.result) *row.result = {velocityOnly[lane], applied[lane], borne[lane]};
    if (row.load) row.load->add(direction, applied[lane], row.canBreak);
    return 0;
}

}  // namespace ph
