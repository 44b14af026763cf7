#include "physics/dynamics/solver/blocks/SimSoftBlock.h"

namespace ph {
namespace {

/// How much a row may give and still count as rigid. A pure damper comes with a spring of nearly this kind.
constexpr float kRigidGive = 1e-6f;

/// The share of its error by which a spring pulls.
constexpr float kSpringErrorShare = 0.7f;

}  // namespace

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
    const Int4 isSpring = give > kRigidGive;
    error = rows.gather(&SimSoftRow::error);
    errorRate = isSpring ? kSpringErrorShare * step.inverseDt * rows.gather(&SimSoftRow::springShare)
                         : splat(context.errorRate());
    seenErrorRate = context.errorRate();
    holdsError = isSpring;
    isOneSided = rows.gather(&SimSoftRow::isOneSided);
    const Lanes<SimSolverPair> pairs = runs.follow(&SimRun::pair);
    motion0 = pairs.follow([](const SimSolverPair& pair) -> auto& { return pair.side0.body->motion; });
    motion1 = pairs.follow([](const SimSolverPair& pair) -> auto& { return pair.side1.body->motion; });

    const SimBounce bounce(axis.relativeVelocity(load()), rows.gather(&SimSoftRow::restitution),
                           splat(step.bounceThreshold));
    targetVelocity = bounce.happens ? bounce.speed : rows.gather(&SimSoftRow::targetVelocity);
    relaxation = rows.gather(&SimSoftRow::relaxation);
    minImpulse = rows.gather(&SimSoftRow::minImpulse) * step.share;
    maxImpulse = rows.gather(&SimSoftRow::maxImpulse) * step.share;
    velocityOnly = applied = rows.gather(&SimSoftRow::startImpulse) * step.impulseScale;
    totalVelocityOnly = total = Float4{};
}

[[gnu::flatten]] void SimSoftBlock::start() {
    SimLaneMotion motion = load();
    axis.applyImpulse(applied, motion);
    store(motion);
}

template <SimSolverPass pass>
[[gnu::flatten]] void SimSoftBlock::solve() {
    SimLaneMotion motion = load();
    Float4 speed = axis.relativeVelocity(motion);
    Float4 bias = (holdsError | (isOneSided & (biasVelocity > 0))) ? biasVelocity : Float4{};
    if (pass == SimSolverPass::kCorrecting) {
        const Float4 drift =
            axis.relativeVelocity({SimGatherVelocities(motion0), SimGatherVelocities(motion1), Float4{}, Float4{}});
        speed -= drift * seenErrorRate;
        bias = biasVelocity = (error + drift) * errorRate;
    }
    const Float4 toTarget = (targetVelocity - speed) * axis.effectiveMass;
    const Float4 formerVelocityOnly = velocityOnly;
    velocityOnly += (toTarget - velocityOnly * compliance) * relaxation;

    const Float4 wanted = applied + (toTarget - (bias * axis.effectiveMass + applied * compliance)) * relaxation;
    Float4 limited = SimLimitImpulse(wanted, minImpulse, maxImpulse);
    if (pass == SimSolverPass::kRelaxing) {
        // A limit that nothing has reached leaves the room before it.
        limited = (isOneSided & (applied == 0)) ? Float4{} : limited;
    }
    totalVelocityOnly += pass == SimSolverPass::kRelaxing ? velocityOnly - formerVelocityOnly : velocityOnly;
    total += pass == SimSolverPass::kRelaxing ? limited - applied : limited;
    axis.applyImpulse(limited - applied, motion);
    applied = limited;
    store(motion);
}

template void SimSoftBlock::solve<SimSolverPass::kCorrecting>();
template void SimSoftBlock::solve<SimSolverPass::kRelaxing>();

float SimSoftBlock::handOut(int lane) {
    const auto& row = static_cast<const SimSoftRow&>(runs[lane]);
    const Float4 direction = row.isAngular ? row.direction0.angular : row.direction0.linear;
    if (row.result) *row.result = {totalVelocityOnly[lane], total[lane]};
    if (row.load) row.load->add(direction, total[lane], row.canBreak);
    return 0;
}

}  // namespace ph
