#include "physics/dynamics/joints/SimD6RowWriter.h"

namespace ph {

template <class Run>
Run& SimD6RowWriter::beginRun(SimJointLoad& load) const {
    Run& run = owner.beginRun<Run>(context, joint.dominance0, joint.dominance1);
    run.load = &load;
    run.relaxation = joint.solverExtrapolationFactor;
    return run;
}

SimSoftRow& SimD6RowWriter::addRow(SimJointLoad& load, float error) const {
    auto& row = beginRun<SimSoftRow>(load);
    row.error = error;
    row.setBound(load.breakingImpulse);
    return row;
}

SimSoftRow& SimD6RowWriter::addLinear(const PhVec3& direction, const PhVec3& arm0, const PhVec3& arm1,
                                      float error) const {
    SimSoftRow& row = addRow(force, error);
    row.setLinear(direction, arm0, direction, arm1);
    return row;
}

SimSoftRow& SimD6RowWriter::addAngular(const PhVec3& axis0, const PhVec3& axis1, float error) const {
    SimSoftRow& row = addRow(torque, error);
    row.setAngular(axis0, axis1);
    return row;
}

/// The joints of a closed loop, such as the rim of a wheel or a crank with its rod and beam, also brace themselves
/// against each other. No pass undoes that, as it moves no body. So in each step that impulse turns along with the
/// loop, which it would else tear apart. Of two bodies, the one that turns less tells how far.
void SimD6RowWriter::turnAlong(PhVec3& impulse, const SimSolverPair& pair) const {
    const PhVec3 spin0 = toVec3(pair.side0.body->velocity.angular);
    const PhVec3 spin1 = toVec3(pair.side1.body->velocity.angular);
    const PhVec3& spin = spin0.lengthSquared() < spin1.lengthSquared() ? spin0 : spin1;
    if (!spin.isZero()) impulse = PhQuat(spin * (context.step.dt / 2), 1).unit().rotate(impulse);
}

SimLock& SimD6RowWriter::lockAnchors(const PhVec3& arm0, const PhVec3& arm1) const {
    auto& lock = beginRun<SimLock>(force);
    turnAlong(lockImpulses.linear, lock.pair);
    lock.impulse = &lockImpulses.linear;
    lock.arm0 = arm0;
    lock.arm1 = arm1;
    return lock;
}

SimLock& SimD6RowWriter::lockRotations() const {
    auto& lock = beginRun<SimLock>(torque);
    turnAlong(lockImpulses.angular, lock.pair);
    // Where a joint turns, the impulse that braced the loop no longer does, and has to fade.
    constexpr float kFadePerRadian = 2;
    const Float4 turning = lock.pair.side0.body->velocity.angular - lock.pair.side1.body->velocity.angular;
    lockImpulses.angular /= 1 + kFadePerRadian * toVec3(turning).length() * context.step.dt;
    lock.impulse = &lockImpulses.angular;
    lock.isAngular = true;
    return lock;
}

void SimD6RowWriter::makeLimit(SimSoftRow& row, const DynD6Limit& limit) const {
    row.isOneSided = true;
    row.minImpulse = 0;
    applySpringAndBounce(row, limit);
}

void SimD6RowWriter::applySpringAndBounce(SimSoftRow& row, const DynD6Limit& limit) const {
    if (limit.spring != 0) row.soften(limit.spring, limit.damping, context.step, joint.useAccelerationSpring);
    row.restitution = limit.restitution;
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
