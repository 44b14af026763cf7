#include "physics/dynamics/joints/SimD6LinearRows.h"

#include <algorithm>
#include <limits>

#include "physics/dynamics/solver/rows/SimSteadyLink.h"
#include "physics/foundation/math/Frames.h"

namespace ph {

using enum DynD6Motion;

namespace {

/// Of the pendulum that swings about the anchor as the body would.
float pendulumLength(const SimSolverSide& side, const PhVec3& arm) {
    const auto& [mass, inertia] = side.body->inverseMass;
    const float length = arm.length();
    const float swing = length * std::max({inertia.x, inertia.y, inertia.z});
    return swing > 0 ? length + mass / swing : std::numeric_limits<float>::max();
}

/// The arm of the side that is easier to turn by it.
PhVec3 easierArm(const SimLock& lock) {
    const auto ease = [](const SimSolverSide& side, const PhVec3& arm) {
        const PhVec3& inverse = side.body->inverseMass.inertia;
        return arm.lengthSquared() * std::max({inverse.x, inverse.y, inverse.z});
    };
    return ease(lock.pair.side0, lock.arm0) > ease(lock.pair.side1, lock.arm1) ? lock.arm0 : lock.arm1;
}

}  // namespace

void SimD6LinearRows::addDrives() const {
    const DynD6JointDesc& joint = rows.joint;
    for (int i = 0; i < 3; ++i) {
        const DynD6Drive& drive = joint.drives[i];
        if (rows.is(i, kLocked) || !drive.type.any()) continue;

        const float velocity = joint.driveLinearVelocity[i];
        const float position = dot(offset, axis(i));
        const float limit = joint.limits[joint.kLinearLimit].value;
        const bool pushesPastLimit = velocity > 0 ? position > limit : velocity < 0 && position < -limit;
        if (rows.is(i, kLimited) && pushesPastLimit) continue;

        const bool drivesPosition = drive.type.has(DynD6DriveBit::kPosition);
        const float error = drivesPosition ? position - joint.drivePose.p[i] : 0;
        // Both sides are pushed at anchor 1. Else the two pushes would make a torque, or turn side 1.
        const bool isAtOwnAnchors = drivesPosition && rows.context.step.drivesAtOwnAnchors;
        SimSoftRow& row = rows.addLinear(-axis(i), isAtOwnAnchors ? arm0 : arm0ToAnchor1(), arm1, error);
        if (drivesPosition) rows.makePositionDrive(row, drive);
        if (drive.type.has(DynD6DriveBit::kVelocity)) rows.makeVelocityDrive(row, drive, velocity);
        rows.startFromLast(row, SimD6SoftImpulses::kLinearDrives + i);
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
    SimSoftRow& row = rows.addLinear(outward, arm0ToAnchor1(), arm1, limit.value - radius);
    rows.makeLimit(row, limit);
    rows.startFromLast(row, SimD6SoftImpulses::kLinearLimit);

    if (rows.layout.limitedLinearCount < 3 || !rows.joint.sphericalLinearLimit) return;
    const auto [first, second] = PhBuildPerpendicularAxes(outward);
    for (const PhVec3& sideways : {first, second}) {
        rows.applySpringAndBounce(rows.addLinear(sideways, arm0, arm1ToAnchor0(), 0), limit);
    }
}

/// Whether the anchors are farther apart than either body reaches when it swings.
bool SimD6LinearRows::isTorn(const SimSolverPair& pair) const {
    return offset.length() > std::min(pendulumLength(pair.side0, arm0), pendulumLength(pair.side1, arm1));
}

void SimD6LinearRows::addLocks() const {
    // Once an anchor has slid away, both sides are pushed at one point. Else the two pushes would make a torque.
    const bool slides = rows.layout.lockedLinearCount < 3;
    const PhVec3 pushedArm0 = slides ? arm0ToAnchor1() : arm0;
    SimLock& lock = rows.lockAnchors(pushedArm0, arm1);
    SimSteadyLink(lock.pair, pushedArm0, arm1, rows.lockImpulses.linear, rows.context.step);
    // Torn anchors are drawn together without turning the bodies. Else the links of a chain would turn too far in every
    // step, and whirl about for good. Those that a heavy load stretches are harder to turn by now, and not torn.
    const bool torn = !slides && isTorn(lock.pair);
    if (torn) lock.arm0 = lock.arm1 = {};
    if (!slides && !torn) {
        SimHubArm hubArm0{rows.joint.frame0.p};
        SimHubArm hubArm1{rows.joint.frame1.p};
        if (rows.layout.lockedAngularCount >= 2) {
            hubArm0 = {hubArm0.anchor, true, rows.joint.frame0.rotate(rows.layout.hinge), -arm1};
            hubArm1 = {hubArm1.anchor, true, rows.joint.frame1.rotate(rows.layout.hinge), -arm0};
        }
        SimSteadyHub(lock.pair, hubArm0, hubArm1, rows.context);
    }
    const auto hold = [&](const PhVec3& direction) { lock.add(direction, -dot(offset, direction)); };
    PhVec3 along = easierArm(lock);
    if (!slides && along.unitize() > 0) {
        // A push along the arm turns neither body, so that it takes nothing from the other two.
        const auto [first, second] = PhBuildPerpendicularAxes(along);
        hold(along);
        hold(first);
        hold(second);
    } else {
        for (int i = 0; i < 3; ++i) {
            if (rows.is(i, kLocked)) hold(axis(i));
        }
    }
}

}  // namespace ph
