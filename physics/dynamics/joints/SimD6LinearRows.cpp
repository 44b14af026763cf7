#include "physics/dynamics/joints/SimD6LinearRows.h"

#include "physics/dynamics/solver/rows/SimSteadyLink.h"
#include "physics/foundation/math/Frames.h"

namespace ph {

using enum DynD6Motion;

void SimD6LinearRows::addDrives() const {
    const DynD6JointDesc& joint = rows.joint;
    for (int i = 0; i < 3; ++i) {
        const DynD6Drive& drive = joint.drives[i];
        if (rows.is(i, kLocked) || !drive.type.any()) continue;

        const float velocity = joint.driveLinearVelocity[i];
        const float sign = velocity >= 0 ? 1.0f : -1.0f;
        const float position = dot(offset, axis(i));
        const bool pushesPastLimit = velocity != 0 && sign * position > joint.limits[joint.kLinearLimit].value;
        if (rows.is(i, kLimited) && pushesPastLimit) continue;

        const bool drivesPosition = drive.type.has(DynD6DriveBit::kPosition);
        const float error = drivesPosition ? sign * (position - joint.drivePose.p[i]) : 0;
        // Both sides are pushed at one point. Else the two pushes would make a torque.
        const bool actsAtAnchor0 = drivesPosition && !rows.context.step.drivesAtOwnAnchors;
        const PhVec3 pushedArm0 = drivesPosition ? arm0 : arm0ToAnchor1();
        SimSoftRow& row = rows.addLinear(axis(i) * -sign, pushedArm0, actsAtAnchor0 ? arm1ToAnchor0() : arm1, error);
        if (drivesPosition) rows.makePositionDrive(row, drive);
        if (drive.type.has(DynD6DriveBit::kVelocity)) rows.makeVelocityDrive(row, drive, std::fabs(velocity));
    }
}

// There is one limit for all limited axes: a radius.
void SimD6LinearRows::addLimit() const {
    constexpr float kMargin = 0.01f;  // A share of the room.
    const DynD6Limit& limit = rows.joint.limits[DynD6JointDesc::kLinearLimit];

    PhVec3 outward = offset;
    for (int i = 0; i < 3; ++i) {
        if (!rows.is(i, kLimited)) outward -= axis(i) * dot(offset, axis(i));
    }
    const float radius = outward.unitize();
    if (radius == 0 || radius <= (1 - kMargin) * limit.value) return;
    rows.makeLimit(rows.addLinear(outward, arm0ToAnchor1(), arm1, limit.value - radius), limit);

    if (rows.layout.limitedLinearCount < 3 || !rows.joint.sphericalLinearLimit) return;
    const auto [first, second] = PhBuildPerpendicularAxes(outward);
    for (const PhVec3& sideways : {first, second}) {
        rows.applySpringAndBounce(rows.addLinear(sideways, arm0, arm1ToAnchor0(), 0), limit);
    }
}

void SimD6LinearRows::addLocks() const {
    // Once anchor 1 has slid away, side 0 carries it where it now is. Else the two pushes would make a torque.
    const PhVec3 carryingArm = rows.layout.lockedLinearCount == 3 ? arm0 : arm0ToAnchor1();
    SimLock& lock = rows.lockAnchors(carryingArm, arm1);
    SimSteadyLink(lock.pair, carryingArm, arm1, rows.lockImpulses.linear, rows.context.step);
    if (rows.layout.lockedLinearCount == 3 && offset.lengthSquared() > 0) {
        // A gap has opened along the load, so that one row takes nearly all of it.
        PhVec3 along = offset;
        const float gap = along.unitize();
        const auto [first, second] = PhBuildPerpendicularAxes(along);
        lock.add(along, -gap);
        lock.add(first, 0);
        lock.add(second, 0);
    } else {
        for (int i = 0; i < 3; ++i) {
            if (!rows.is(i, kLocked)) continue;
            const PhVec3 direction = axis(i);
            lock.add(direction, -dot(offset, direction));
        }
    }
}

}  // namespace ph
