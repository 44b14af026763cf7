#include "physics/dynamics/constraints/SimCustomConstraint.h"

namespace ph {

void SimCustomConstraint::init(const DynCustomConstraintDesc& desc, SimBodyAtom* first, SimBodyAtom* second) {
    properties = desc;
    accumulator = {};
    attach(first, second, &SimBodyAtom::constraints);
}

void SimCustomConstraint::buildRows(const SimRowContext& context) {
    accumulator = {};
    if (properties.kind != DynCustomKind::kLinear && properties.kind != DynCustomKind::kAngular) return;

    auto& row = context.rows.append<SimSoftRow>();
    row.pair = makeSolverPair(context, properties.dominance0, properties.dominance1);
    setAxis(row);
    row.targetVelocity = properties.targetVelocity;
    row.setError(properties.positionError, context.step);
    row.minImpulse = properties.minImpulse;
    row.maxImpulse = properties.maxImpulse;
    row.result = properties.accumulateImpulse ? &accumulator : nullptr;
    if (properties.spring != FLT_MAX || properties.damping > 0) {
        row.soften(properties.spring, properties.damping, context.step);
    }
}

void SimCustomConstraint::setAxis(SimSoftRow& row) const {
    const auto inWorld = [](const SimBodyAtom* atom, const PhVec3& v) { return toFloat4(SimFrameOf(atom).rotate(v)); };
    const Float4 axis0 = inWorld(getAtom0(), properties.axis0);
    const Float4 axis1 = inWorld(getAtom1(), properties.axis1);
    if (properties.kind == DynCustomKind::kAngular) return row.axis.setAngular(row.pair, axis0, axis1);
    row.axis.setLinear(row.pair, axis0, inWorld(getAtom0(), properties.anchor0), axis1,
                       inWorld(getAtom1(), properties.anchor1));
}

float SimCustomConstraint::getImpulse() const {
    const bool velocityOnly = properties.impulseSelect == DynImpulseSelect::kVelocityOnly;
    return SimLimitImpulse(velocityOnly ? accumulator.velocityOnly : accumulator.applied, properties.minImpulse,
                           properties.maxImpulse);
}

}  // namespace ph
