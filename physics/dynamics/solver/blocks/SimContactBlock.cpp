#include "physics/dynamics/solver/blocks/SimContactBlock.h"

#include <utility>

namespace ph {

[[gnu::flatten]] void SimContactBlock::build(const SimBlockContext& context) {
    const auto& [bodies0, bodies1, step] = context;
    const Lanes<SimContactRow> contacts = runsAs<SimContactRow>();
    const Vec3x4 arm0 = contacts.gather(&SimContactRow::arm0);
    const Vec3x4 arm1 = contacts.gather(&SimContactRow::arm1);

    normal.setLinear(contacts.gather(&SimContactRow::normal), bodies0, arm0, bodies1, arm1);
    const SimBounce bounce(normal.relativeVelocity(load()), contacts.gather(&SimContactRow::restitution),
                           contacts.gather(&SimContactRow::bounceThreshold));
    targetVelocity = bounce.happens ? bounce.speed : contacts.gather(&SimContactRow::targetVelocity);
    const Vec3x4 startImpulse = contacts.gather(&SimContactRow::startImpulse) * splat(step.impulseScale);
    normalImpulse = startImpulse.x;
    const Float4 error = contacts.gather(&SimContactRow::error);
    const Float4 rate = ((error > 0) & (normalImpulse == 0))
                            ? splat(std::max(context.errorRate(), step.inverseDt * step.share))
                            : splat(context.errorRate());
    biasImpulse = bounce.happens ? Float4{} : error * rate * normal.effectiveMass;
    minImpulse = contacts.gather(&SimContactRow::minImpulse) * step.share;
    maxImpulse = contacts.gather(&SimContactRow::maxImpulse) * step.share;
    total = Vec3x4{};

    isAnisotropic = contacts.gather(&SimContactRow::isAnisotropic);
    for (size_t i = 0; i < tangents.size(); ++i) {
        using Given = SimContactRow::Tangent;
        const Lanes<Given> given = contacts.follow([i](const SimContactRow& row) -> auto& { return row.tangents[i]; });
        tangents[i].axis.setLinear(given.gather(&Given::direction), bodies0, arm0, bodies1, arm1);
        tangents[i].driftVelocity = given.gather(&Given::drift) * context.errorRate();
        tangents[i].staticFriction = given.gather(&Given::staticFriction);
        tangents[i].dynamicFriction = given.gather(&Given::dynamicFriction);
        tangents[i].impulse = i == 0 ? startImpulse.y : startImpulse.z;
    }
}

[[gnu::flatten]] void SimContactBlock::start() {
    SimLaneMotion motion = load();
    normal.applyImpulse(normalImpulse, motion);
    for (const Tangent& tangent : tangents) tangent.axis.applyImpulse(tangent.impulse, motion);
    store(motion);
}

inline void SimContactBlock::solveFriction(SimSolverPass pass, SimLaneMotion& motion) {
    const Float4 load = maximum(normalImpulse, Float4{});
    std::array<Float4, 2> wanted;
    for (size_t i = 0; i < tangents.size(); ++i) {
        const Tangent& tangent = tangents[i];
        const Float4 drift = pass == SimSolverPass::kCorrecting ? tangent.driftVelocity : Float4{};
        const Float4 slip = tangent.axis.relativeVelocity(motion) + drift;
        wanted[i] = tangent.impulse - slip * tangent.axis.effectiveMass;
    }

    const Float4 length = squareRoot(wanted[0] * wanted[0] + wanted[1] * wanted[1]);
    const Int4 leavesCone = (length > 0) & (length > tangents[0].staticFriction * load);
    const Float4 coneScale = leavesCone ? tangents[0].dynamicFriction * load / length : splat(1);

    for (size_t i = 0; i < tangents.size(); ++i) {
        Tangent& tangent = tangents[i];
        const Float4 byItself =
            SimLimitFriction(wanted[i], tangent.staticFriction * load, tangent.dynamicFriction * load);
        const Float4 limited = isAnisotropic ? byItself : wanted[i] * coneScale;
        tangent.axis.applyImpulse(limited - tangent.impulse, motion);
        tangent.impulse = limited;
    }
}

template <SimSolverPass pass>
[[gnu::flatten]] void SimContactBlock::solve() {
    SimLaneMotion motion = load();
    const Float4 bias = pass == SimSolverPass::kCorrecting ? biasImpulse : Float4{};
    const Float4 toTarget = (targetVelocity - normal.relativeVelocity(motion)) * normal.effectiveMass;
    const Float4 wanted = SimLimitImpulse(normalImpulse + (toTarget - bias), minImpulse, maxImpulse);
    const Float4 limited = pass == SimSolverPass::kRelaxing ? (normalImpulse != 0 ? wanted : Float4{}) : wanted;
    normal.applyImpulse(limited - normalImpulse, motion);
    const Float4 former = std::exchange(normalImpulse, limited);
    const Vec3x4 before = {former, tangents[0].impulse, tangents[1].impulse};
    solveFriction(pass, motion);
    const Vec3x4 after = {normalImpulse, tangents[0].impulse, tangents[1].impulse};
    total += pass == SimSolverPass::kRelaxing ? after - before : after;
    store(motion);
}

template void SimContactBlock::solve<SimSolverPass::kCorrecting>();
template void SimContactBlock::solve<SimSolverPass::kRelaxing>();

float SimContactBlock::handOut(int lane) {
    PhVec3* result = static_cast<const SimContactRow&>(runs[lane]).result;
    *result = {total.x[lane], total.y[lane], total.z[lane]};
    return result->x;
}

}  // namespace ph
