/*
 * Builds one row from a description that its owner may rewrite between steps. `buildRows` takes
 * the last impulses out of the accumulator, has `setAxis` lay out the row, and passes the
 * accumulator on for the next result. `getImpulse` reads what the solve left there.
 */
#include "physics/dynamics/constraints/SimCustomConstraint.h"

#include <utility>

#include "physics/dynamics/solver/blocks/SimRowAxis.h"
#include "physics/dynamics/solver/rows/SimSteadyLink.h"

namespace ph {

void SimCustomConstraint::init(const DynCustomConstraintDesc& desc, SimBodyAtom* first, SimBodyAtom* second) {
    properties = desc;
    accumulator = {};
    lastAxis = {};
    attach(first, second, &SimBodyAtom::constraints);
}

void SimCustomConstraint::buildRows(const SimRowContext& context) {
    // Emptied before the early return, so that a constraint switched to `kNone` reports no old
    // impulse.
    const SimSolverImpulseAccumulator last = std::exchange(accumulator, {});
    if (properties.kind == DynCustomKind::kNone) return;

    auto& row = beginRun<SimSoftRow>(context, properties.dominance0, properties.dominance1);
    // Has to come first, as the branch below reads `isAngular` and `direction0` from the row.
    setAxis(row);
    if (!row.isAngular) {
        const PhVec3 arm0 = SimFrameOf(getAtom0()).rotate(properties.anchor0);
        const PhVec3 arm1 = SimFrameOf(getAtom1()).rotate(properties.anchor1);
        SimSteadyLink(row.pair, arm0, arm1, toVec3(row.direction0.linear) * last.applied, context.step);
    }
    const PhVec3 axis = SimFrameOf(getAtom0()).rotate(properties.axis0);
    const bool isRigid = properties.spring == FLT_MAX && properties.damping <= 0;
    if (properties.carriesLoad) {
        row.carriesLoad = true;
        context.island.hasArm |= row.isAngular || lastAxis.isZero();
        // Projects the old load on the new axis, which need not be of unit length. With 10 borne
        // along a unit axis, a turn by 60 degrees starts at 5, and doubling the axis gives 10 * 2
        // / 4 = 5. A zero axis would divide by zero.
        if (!axis.isZero()) row.startImpulse = last.borne * dot(lastAxis, axis) / axis.lengthSquared();
    }
    // Replaced only now, as the projection needs the previous axis.
    lastAxis = axis;
    row.targetVelocity = properties.targetVelocity;
    row.error = properties.positionError;
    row.minImpulse = properties.minImpulse;
    row.maxImpulse = properties.maxImpulse;
    row.result = properties.accumulateImpulse || properties.carriesLoad ? &accumulator : nullptr;
    row.springStart = properties.springStart;
    if (!isRigid) row.soften(properties.spring, properties.damping, context.step);
}

void SimCustomConstraint::setAxis(SimSoftRow& row) const {
    const PhMat34& frame0 = SimFrameOf(getAtom0());
    const PhMat34& frame1 = SimFrameOf(getAtom1());
    const PhVec3 axis0 = frame0.rotate(properties.axis0);
    const PhVec3 axis1 = frame1.rotate(properties.axis1);
    const PhVec3 arm0 = frame0.rotate(properties.anchor0);
    const PhVec3 arm1 = frame1.rotate(properties.anchor1);
    if (properties.kind == DynCustomKind::kLinear) return row.setLinear(axis0, arm0, axis1, arm1);
    row.setAngular(axis0, axis1);
    if (properties.kind == DynCustomKind::kHinge) row.turnAbout(arm0, arm1);
}

// Returns 0 without `accumulateImpulse`, even if `carriesLoad` has the accumulator filled.
float SimCustomConstraint::getImpulse() const {
    if (!properties.accumulateImpulse) return 0;
    const bool velocityOnly = properties.impulseSelect == DynImpulseSelect::kVelocityOnly;
    return SimLimitImpulse(velocityOnly ? accumulator.velocityOnly : accumulator.applied, properties.minImpulse,
                           properties.maxImpulse);
}

}  // namespace ph
