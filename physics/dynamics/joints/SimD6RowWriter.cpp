#include "physics/dynamics/joints/SimD6RowWriter.h"

namespace ph {

SimSoftRow& SimD6RowWriter::addRow(SimJointLoad& load) const {
    auto& row = context.rows.append<SimSoftRow>();
    row.pair = pair;
    row.load = &load;
    row.relaxation = joint.solverExtrapolationFactor;
    row.setBound(load.breakingImpulse);
    return row;
}

SimSoftRow& SimD6RowWriter::withError(SimSoftRow& row, float error) const {
    row.setError(error, context.step);
    return row;
}

SimSoftRow& SimD6RowWriter::addLinear(const PhVec3& direction, const PhVec3& arm0, const PhVec3& arm1,
                                      float error) const {
    SimSoftRow& row = addRow(force);
    row.axis.setLinear(pair, toFloat4(direction), toFloat4(arm0), toFloat4(direction), toFloat4(arm1));
    return withError(row, error);
}

SimSoftRow& SimD6RowWriter::addAngular(const PhVec3& axis0, const PhVec3& axis1, float error) const {
    SimSoftRow& row = addRow(torque);
    row.isAngular = true;
    row.axis.setAngular(pair, toFloat4(axis0), toFloat4(axis1));
    return withError(row, error);
}

void SimD6RowWriter::makeLimit(SimSoftRow& row, const DynD6Limit& limit) const {
    row.isOneSided = true;
    row.minImpulse = 0;
    applySpringAndBounce(row, limit);
}

void SimD6RowWriter::applySpringAndBounce(SimSoftRow& row, const DynD6Limit& limit) const {
    if (limit.spring != 0) row.soften(limit.spring, limit.damping, context.step, joint.useAccelerationSpring);

    const SimBounce bounce{limit.restitution, context.step.bounceThreshold};
    const float approach = row.axis.relativeVelocity(pair.side0.body->velocity, pair.side1.body->velocity);
    if (bounce.happensAt(approach)) row.targetVelocity = bounce.separationSpeed(approach);
}

void SimD6RowWriter::makePositionDrive(SimSoftRow& row, const DynD6Drive& drive) const {
    row.setBound(drive.forceLimit);
    row.soften(drive.spring, drive.damping, context.step, joint.useAccelerationSpring);
}

void SimD6RowWriter::makeVelocityDrive(SimSoftRow& row, const DynD6Drive& drive, float targetVelocity) const {
    row.setBound(drive.forceLimit);
    row.targetVelocity = targetVelocity;
    row.canBreak = false;
}

}  // namespace ph
