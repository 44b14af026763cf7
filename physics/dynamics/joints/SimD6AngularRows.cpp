#include "physics/dynamics/joints/SimD6AngularRows.h"

#include "physics/foundation/math/SwingTwist.h"

namespace ph {
namespace {

using enum DynD6Motion;
using enum DynD6DriveBit;
using enum DynD6JointDesc::Freedom;
using enum DynD6JointDesc::Limit;
using enum DynD6JointDesc::Drive;

constexpr int kX = 0;
constexpr int kY = 1;
constexpr int kZ = 2;

/// A limit gets its row a tenth of a radian before it is reached.
constexpr float kQuarterTangentMargin = 0.025005f;
constexpr float kHalfTangentMargin = 0.05001f;

std::array<PhVec3, 3> axesOf(const PhQuat& orientation) {
    const PhMat33 rotation(orientation);
    return {rotation.column(kX), rotation.column(kY), rotation.column(kZ)};
}

PhQuat nearestTo(const PhQuat& reference, const PhQuat& q) {
    return dot(reference, q) < 0 ? -q : q;
}

/// Lets a joint that is aligned up to rounding have no error at all.
PhQuat withoutNoise(const PhQuat& q) {
    constexpr float kNoise = 0.0001f;
    const auto clean = [](float value) { return std::fabs(value) < kNoise ? 0 : value; };
    return PhQuat(clean(q.x), clean(q.y), clean(q.z), clean(q.w)).unit();
}

/// The world axis about which turning changes one component of conjugate(a) * b. For a = b it is that axis of a.
PhVec3 mixedAxis(const PhQuat& a, const PhQuat& b, int component) {
    return (a * PhQuat(PhVec3::unitAxis(component), 0) * b.conjugate()).vector();
}

/// The world axis about which turning changes the twist from one x axis to the other: the bisector of the two. About
/// any other axis, a limit or a spring would feed on the swing. Opposite axes have no twist, and give no axis.
PhVec3 twistAxisBetween(const PhVec3& x0, const PhVec3& x1) {
    constexpr float kOppositeLengthSquared = 0.01f;
    const PhVec3 sum = x0 + x1;
    return sum.lengthSquared() > kOppositeLengthSquared ? sum.unit() : PhVec3();
}

}  // namespace

SimD6AngularRows::SimD6AngularRows(const SimD6RowWriter& writer, const PhQuat& atomOrientation0,
                                   const PhQuat& atomOrientation1)
    : rows(writer),
      orientation0(atomOrientation0 * writer.joint.frame0.q),
      orientation1(nearestTo(orientation0, atomOrientation1 * writer.joint.frame1.q)),
      relative(withoutNoise(orientation0.conjugate() * orientation1)),
      axes0(axesOf(orientation0)),
      axes1(axesOf(orientation1)) {}

SimSoftRow& SimD6AngularRows::addTurn(const PhVec3& axis, float error) const {
    SimSoftRow& row = rows.addAngular(axis, error);
    // A row that also pushes at the anchors would hide a part of the load by which the joint may break.
    if (rows.layout.lockedLinearCount == 3 && !rows.joint.breakable) {
        row.turnAbout(SimPoseOf(rows.owner.getAtom0()).q.rotate(rows.joint.frame0.p),
                      SimPoseOf(rows.owner.getAtom1()).q.rotate(rows.joint.frame1.p));
    }
    return row;
}

void SimD6AngularRows::addDrives() const {
    const PhQuat target = nearestTo(orientation1, orientation0 * rows.joint.drivePose.q);
    if (rows.joint.drives[kSlerpDrive].type.any() && rows.layout.lockedAngularCount == 0) return addSlerpDrive(target);
    if (!rows.is(kTwist, kLocked)) addTwistDrive(target);
    addSwingDrive(target);
}

void SimD6AngularRows::addSlerpDrive(const PhQuat& target) const {
    const DynD6Drive& drive = rows.joint.drives[kSlerpDrive];
    const PhVec3 error = (target.conjugate() * orientation1).vector();
    for (int i = 0; i < 3 && drive.type.has(kPosition); ++i) {
        SimSoftRow& row = addTurn(mixedAxis(target, orientation1, i), -2 * error[i]);
        rows.makePositionDrive(row, drive);
        if (drive.type.has(kVelocity)) rows.makeVelocityDrive(row, drive, error[i]);
    }
    // This drive only pushes on: it does not brake a faster spin.
    for (int i = 0; i < 3 && drive.type.has(kVelocity); ++i) {
        SimSoftRow& row = addSpinDrive(axes0, i, drive);
        (row.targetVelocity >= 0 ? row.minImpulse : row.maxImpulse) = 0;
    }
}

void SimD6AngularRows::addTwistDrive(const PhQuat& target) const {
    const DynD6Drive& drive = rows.joint.drives[kTwistDrive];
    if (drive.type.has(kPosition)) {
        const PhQuat twist = SwingTwist::of(target.conjugate() * orientation1).twist;
        const PhVec3 axis = twistAxisBetween(target.rotate(kAxisX), axes1[kX]);
        rows.makePositionDrive(addTurn(axis, -2 * twist.x), drive);
    }
    if (drive.type.has(kVelocity)) addSpinDrive(axes1, kX, drive);
}

void SimD6AngularRows::addSwingDrive(const PhQuat& target) const {
    const DynD6Drive& drive = rows.joint.drives[kSwingDrive];
    const PhVec3 toTarget = cross(axes1[kX], target.rotate(kAxisX));
    for (const int axis : {kY, kZ}) {
        if (rows.is(kTwist + axis, kLocked)) continue;
        if (drive.type.has(kPosition)) {
            rows.makePositionDrive(addTurn(axes1[axis], dot(toTarget, axes1[axis])), drive);
        }
        if (drive.type.has(kVelocity)) addSpinDrive(axes0, axis, drive);
    }
}

SimSoftRow& SimD6AngularRows::addSpinDrive(const std::array<PhVec3, 3>& axes, int axis, const DynD6Drive& drive) const {
    SimSoftRow& row = addTurn(axes[axis], 0);
    rows.makeVelocityDrive(row, drive, rows.joint.driveAngularVelocity[axis]);
    rows.startFromLast(row, SimD6SoftImpulses::kAngularDrives + axis);
    return row;
}

void SimD6AngularRows::addGear() const {
    rows.addAngular(axes0[kX] * rows.joint.gearRatio, axes1[kX], 0).setBound(FLT_MAX);
}

/// For a hinge to a holder that cannot be moved. One that may break must not seem to bear more than the body needs to
/// turn along with the holder.
void SimD6AngularRows::noteHinge(const SimSolverSide& side, const SimSolverSide& other, const PhVec3& axis) const {
    const bool mayBreak = rows.joint.breakable && other.atom;
    if (side.isPushed && !other.body->isMovable && !mayBreak) side.body->hinge = axis;
}

void SimD6AngularRows::addLocks() const {
    SimLock& lock = rows.lockRotations();
    if (rows.layout.lockedAngularCount == 1 && !rows.is(kTwist, kLocked)) {
        // A universal joint: the twist axis of frame 1 stays at right angles to the axis of the free swing.
        const int freeAxis = rows.is(kSwing1, kLocked) ? kZ : kY;
        lock.add(cross(axes1[kX], axes0[freeAxis]), -relative.rotate(kAxisX)[freeAxis]);
    } else {
        for (int i = 0; i < 3; ++i) {
            if (!rows.is(kTwist + i, kLocked)) continue;
            lock.add(mixedAxis(orientation0, orientation1, i), -2 * relative.vector()[i]);
        }
    }
    if (lock.count == 2 && !rows.is(kTwist, kLocked)) {
        // While it is out of true, only this axis lets the locks turn nothing about it. A wheel would else race.
        const PhVec3 axis = cross(lock.axes[0].direction, lock.axes[1].direction).unit();
        noteHinge(lock.pair.side0, lock.pair.side1, axis);
        noteHinge(lock.pair.side1, lock.pair.side0, axis);
    }
}

void SimD6AngularRows::addLimits() const {
    const auto [swing, twist] = SwingTwist::of(relative);
    if (rows.is(kSwing1, kLimited) && rows.is(kSwing2, kLimited)) {
        addConeLimit(swing);
    } else if (rows.is(kSwing1, kLimited) || rows.is(kSwing2, kLimited)) {
        addSwingLimit(rows.is(kSwing1, kLimited) ? kY : kZ, swing);
    }

    if (!rows.is(kTwist, kLimited)) return;
    // Measured from its middle, a range may reach past half a turn. One of a whole turn or more is never left.
    const float halfRange = rows.layout.twistHalfRange;
    if (halfRange >= kPi) return;
    const PhQuat fromMiddle = twist * PhQuat::fromAxisAngle(kAxisX, -rows.layout.twistMiddle);
    const float tangent = quarterTangents(shorterWay(fromMiddle)).x;
    const float bound = std::tan(halfRange / 4);
    const PhVec3 axis = twistAxisBetween(axes0[kX], axes1[kX]);
    const auto& limits = rows.joint.limits;
    addLimitIfNear(2 * kX, -axis, bound + tangent, kQuarterTangentMargin, limits[kTwistLowerLimit]);
    addLimitIfNear(2 * kX + 1, axis, bound - tangent, kQuarterTangentMargin, limits[kTwistUpperLimit]);
}

void SimD6AngularRows::addSwingLimit(int axis, const PhQuat& swing) const {
    const int limit = axis == kY ? kSwing1Limit : kSwing2Limit;
    const int otherAxis = axis == kY ? kZ : kY;
    const auto addBothWays = [&](const PhVec3& about, float tangent, float bound, float margin) {
        addLimitIfNear(2 * axis, -about, bound + tangent, margin, rows.joint.limits[limit]);
        addLimitIfNear(2 * axis + 1, about, bound - tangent, margin, rows.joint.limits[limit]);
    };
    if (rows.is(kTwist + otherAxis, kLocked)) {
        return addBothWays(axes0[axis], quarterTangents(swing)[axis], rows.layout.quarterTangents[limit],
                           kQuarterTangentMargin);
    }

    // The other swing is free, so this one is how far the twist axis has risen out of the plane that it sweeps.
    const PhVec3 twistAxis = relative.rotate(kAxisX);
    const float halfTangent = twistAxis[otherAxis] / (std::sqrt(square(twistAxis.x) + square(twistAxis[axis])) + 1);
    addBothWays(cross(axes1[kX], axes0[otherAxis]), halfTangent, rows.layout.halfTangents[limit], kHalfTangentMargin);
}

void SimD6AngularRows::addConeLimit(const PhQuat& swing) const {
    PhVec3 swingAxis = quarterTangents(swing);
    const float tangent = swingAxis.unitize();
    if (tangent == 0) return;

    const auto blend = [&](float DynD6Limit::* field) {
        return blendAroundCone(swingAxis, rows.joint.limits[kSwing1Limit].*field,
                               rows.joint.limits[kSwing2Limit].*field);
    };
    const auto& bounds = rows.layout.quarterTangents;
    const float bound = blendAroundCone(swingAxis, bounds[kSwing1Limit], bounds[kSwing2Limit]);
    addLimitIfNear(2 * kY, orientation0.rotate(swingAxis), bound - tangent, kQuarterTangentMargin,
                   {.restitution = blend(&DynD6Limit::restitution),
                    .spring = blend(&DynD6Limit::spring),
                    .damping = blend(&DynD6Limit::damping)});
}

void SimD6AngularRows::addLimitIfNear(int end, const PhVec3& axis, float room, float margin,
                                      const DynD6Limit& limit) const {
    // A joint with a free swing comes back slowly from far out of a hard limit, as the swing may turn the twist over in
    // one step. Otherwise a knee that has bent too far would go on bending the wrong way.
    constexpr float kMostCorrected = -0.01f;
    const bool swingsFreely = rows.is(kSwing1, kFree) || rows.is(kSwing2, kFree);
    const float error = limit.spring == 0 && swingsFreely ? std::max(room, kMostCorrected) : room;
    if (room >= margin) return;
    SimSoftRow& row = addTurn(axis, error);
    rows.makeLimit(row, limit);
    rows.startFromLast(row, SimD6SoftImpulses::kAngularLimits + end);
}

}  // namespace ph
