/*
 * Builds the low-level D6 joint from the settings, and projects or draws the joint from the same
 * settings. Loading first turns limits without room into locks, which everything later relies on.
 * The solver and projection share the frames from `getFrames`, while drawing uses the unshifted
 * ones. Projection finds the nearest allowed pose of frame 1 in frame 0, treating position, twist
 * and swing apart, and then moves one body to match. Angles are compared as tangents of a quarter
 * of the angle.
 */
#include "physics/scene/joints/kinds/D6Joint.h"

#include "physics/foundation/math/SwingTwist.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/joints/JointDrawing.h"
#include "physics/scene/joints/JointSides.h"
#include "physics/scene/joints/kinds/AnchorProjection.h"

namespace ph {
namespace {

using enum PhD6Motion;

DynD6Motion toLowLevel(PhD6Motion motion) {
    return motion == kLocked ? DynD6Motion::kLocked : motion == kLimited ? DynD6Motion::kLimited : DynD6Motion::kFree;
}

// With a spring, even a limit of zero can give way, so it is not the same as a lock.
bool leavesNoRoom(const PhSoftLimitDesc& limit) {
    return limit.value == 0 && limit.spring == 0;
}

bool isHard(PhD6Motion motion, const PhSoftLimitDesc& limit) {
    return motion == kLimited && limit.spring == 0;
}

// A quarter of the angle keeps the tangent finite and growing up to a full turn either way. Half a
// turn gives tan(pi / 4) = 1.
float quarterTangent(float angle) {
    return std::tan(angle / 4);
}

}  // namespace

void D6Joint::onLoaded() {
    const auto lockIf = [](PhD6Motion& motion, bool noRoom) {
        if (motion == kLimited && noRoom) motion = kLocked;
    };
    // Twist has two ends, and both must be zero and without a spring. A range from 0 to 0.5 stays
    // limited.
    lockIf(settings.twistMotion, leavesNoRoom(settings.twistLimit.low) && leavesNoRoom(settings.twistLimit.high));
    lockIf(settings.swing1Motion, leavesNoRoom(settings.swing1Limit));
    lockIf(settings.swing2Motion, leavesNoRoom(settings.swing2Limit));
}

void D6Joint::setDriveTarget(const PhPose& target) {
    settings.drivePosition = target.p;
    settings.driveOrientation = target.q;
    // The settings are written as well, so that a joint created later starts from the same target.
    // An existing one is told directly, since `createLowLevel` leaves it as it is.
    if (getD6()) DynD6JointSetVec(getD6(), DynD6Vec::kDrivePose, target);
}

void D6Joint::setDriveVelocity(const PhVec3& linear, const PhVec3& angular) {
    settings.driveLinearVelocity = linear;
    settings.driveAngularVelocity = angular;
    if (getD6()) DynD6JointSetVecPair(getD6(), DynD6VecPair::kDriveVelocity, {linear, angular});
}

std::array<PhPose, 2> D6Joint::getFrames() const {
    std::array frames{getD6Frame(0), getD6Frame(1)};
    const D6Settings& s = settings;
    const bool isWeld =
        std::ranges::all_of(std::array{s.xMotion, s.yMotion, s.zMotion, s.twistMotion, s.swing1Motion, s.swing2Motion},
                            [](PhD6Motion motion) { return motion == kLocked; });
    if (isWeld && getBodies()[0] && getBodies()[1]) {
        // A weld may sit anywhere, and is solved best at a centre of mass.
        frames[0].p = (frames[0] * frames[1].inverse()).p;
        frames[1].p = {};
    }
    return frames;
}

void D6Joint::createLowLevel() {
    if (getD6()) return;
    const D6Settings& s = settings;
    const auto [frame0, frame1] = getFrames();
    DynD6JointDesc desc{.frame0 = frame0,
                        .frame1 = frame1,
                        .motions = {toLowLevel(s.xMotion), toLowLevel(s.yMotion), toLowLevel(s.zMotion),
                                    toLowLevel(s.twistMotion), toLowLevel(s.swing1Motion), toLowLevel(s.swing2Motion)},
                        .gearRatio = s.flags.has(PhD6Flag::kGear) ? s.ratio : 0,
                        .limits = {s.linearLimit, s.swing1Limit, s.swing2Limit, s.twistLimit.high, s.twistLimit.low},
                        .drives = {s.xDrive, s.yDrive, s.zDrive, s.twistDrive, s.swingDrive,
                                   s.flags.has(PhD6Flag::kSlerpDrive) ? s.orientationDrive : PhDriveDesc()},
                        .drivePose = {s.driveOrientation, s.drivePosition},
                        .driveLinearVelocity = s.driveLinearVelocity,
                        .driveAngularVelocity = s.driveAngularVelocity};
    createD6(desc);
}

void D6Joint::project(Body& body) const {
    const std::array<PhPose, 2> frames = getFrames();
    const PhPose world0 = massPoseOf(getBodies()[0]) * frames[0];
    const PhPose world1 = massPoseOf(getBodies()[1]) * frames[1];
    // Where frame 1 stands as seen from frame 0. The helpers below all work in this space.
    const PhPose relative = world0.inverseTimes(world1);

    PhPose allowed{relative.q, projectPosition(relative.p)};
    if (settings.projectionMode == PhProjectionMode::kPose) {
        // A quaternion and its negative are the same rotation, so one of the two is picked before
        // the split, to keep the angles comparable with the limits.
        const auto [swing, twist] = SwingTwist::of(shorterWay(relative.q));
        const SwingTwist projected{projectSwing(swing), projectTwist(twist)};
        if (projected.swing != swing || projected.twist != twist) allowed.q = projected.swing * projected.twist;
    }
    // Exact comparison works because each helper returns its input untouched when it is within
    // bounds, and the rotation is put together again only after a change.
    if (allowed == relative) return;

    // Both cases solve world0 * allowed = world1, for whichever body is to move, and then step
    // from its joint frame back to its centre of mass.
    const PhPose pose = getBodies()[1] == &body ? world0 * allowed * frames[1].inverse()
                                                : world1 * allowed.inverse() * frames[0].inverse();
    const PhVec3 anchorShift = world0.rotate(allowed.p - relative.p);
    // An unchanged orientation is taken from the body itself, so that a shift of position does not
    // add rounding to it.
    projectBody(*this, body, {allowed.q == relative.q ? body.getComPose().q : pose.q.unit(), pose.p},
                getBodies()[1] == &body ? anchorShift : -anchorShift);
}

// Locked axes count with their whole offset, hard limited ones only with what exceeds the common
// radius, and free or soft ones not at all. Say x is locked and at 3, and y is limited to 2 and at
// 6. The error is then (3, 4), of length 5. With a projection distance of 1, the position moves
// back by 4 along it, to (0.6, 2.8).
PhVec3 D6Joint::projectPosition(const PhVec3& position) const {
    PhVec3 locked;
    PhVec3 limited;
    for (int axis = 0; axis < 3; ++axis) {
        if (getLinearMotions()[axis] == kLocked) locked[axis] = position[axis];
        if (isHard(getLinearMotions()[axis], settings.linearLimit)) limited[axis] = position[axis];
    }
    const float radius = limited.unitize();
    PhVec3 outward = locked + limited * std::max(radius - settings.linearLimit.value, 0.0f);
    const float excess = outward.unitize() - settings.projectionDistance;
    return excess > 0 ? position - outward * excess : position;
}

PhQuat D6Joint::projectTwist(const PhQuat& twist) const {
    // A locked twist may stray by the projection angle about zero, and a hard end by that angle
    // beyond its value. An end that is free or soft gets half a turn, whose tangent is 1. Each end
    // is judged by its own spring.
    const auto boundOf = [this](const PhSoftLimitDesc& limit, float sign) {
        if (settings.twistMotion == kLocked) return quarterTangent(sign * settings.projectionAngle);
        if (!isHard(settings.twistMotion, limit)) return sign;
        return quarterTangent(limit.value + sign * settings.projectionAngle);
    };
    const float tangent = quarterTangents(twist).x;
    // Unlike `std::clamp`, this is defined even if the low bound lies above the high one; the high
    // one then wins.
    const float allowed =
        std::min(std::max(tangent, boundOf(settings.twistLimit.low, -1)), boundOf(settings.twistLimit.high, 1));
    return allowed == tangent ? twist : fromQuarterTangents({allowed, 0, 0});
}

PhQuat D6Joint::projectSwing(const PhQuat& swing) const {
    const D6Settings& s = settings;
    const bool hard1 = isHard(s.swing1Motion, s.swing1Limit);
    const bool hard2 = isHard(s.swing2Motion, s.swing2Limit);
    // Swing is projected only if both of its axes are locked or hard; one free or soft axis leaves
    // all of it alone.
    if (!(hard1 || s.swing1Motion == kLocked) || !(hard2 || s.swing2Motion == kLocked)) return swing;

    const PhVec3 tangents = quarterTangents(swing);
    PhVec3 allowed = tangents;
    if (hard1 != hard2) {
        float& limited = allowed[hard1 ? 1 : 2];
        // The absolute value keeps the lower bound of the clamp from exceeding the upper one.
        const float bound =
            std::fabs(quarterTangent((hard1 ? s.swing1Limit : s.swing2Limit).value + s.projectionAngle));
        limited = std::clamp(limited, -bound, bound);
    } else {
        const PhVec3 axis = tangents.unit();
        const float cone =
            hard1 ? blendAroundCone(axis, quarterTangent(s.swing1Limit.value), quarterTangent(s.swing2Limit.value)) : 0;
        // The cone's tangent becomes an angle again before the tolerance is added, because
        // tangents do not add up like angles: 0.8 with a tolerance of 0.1 gives the tangent for
        // 0.9. Two locked axes make a cone of 0, which leaves just the tolerance.
        const float bound = quarterTangent(4 * std::atan(cone) + s.projectionAngle);
        if (tangents.length() > bound) allowed = axis * bound;
    }
    return allowed == tangents ? swing : fromQuarterTangents(allowed);
}

void D6Joint::visualize(DebugGeometryBuffer& buffer) const {
    constexpr JointColors kTargetColors{0xF06060, 0x60F060, 0x6060F0};
    const std::array frames{massPoseOf(getBodies()[0]) * getD6Frame(0), massPoseOf(getBodies()[1]) * getD6Frame(1)};

    if (const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeJointFrames); size != 0) {
        for (const int side : {0, 1}) buffer.addAxes(frames[side].toMatrix(), PhVec3(1), size, kJointFrameColors[side]);
        if (!settings.flags.has(PhD6Flag::kGear)) buffer.addLine(frames[0].p, frames[1].p, kJointGapColor);
        // The drive that is in force decides whether there is a target to show: the slerp drive if
        // its flag is set, otherwise swing and twist together.
        const auto driveTypes = settings.flags.has(PhD6Flag::kSlerpDrive)
                                    ? settings.orientationDrive.type
                                    : settings.swingDrive.type | settings.twistDrive.type;
        if (driveTypes.has(PhDriveType::kPosition)) {
            buffer.addAxes((frames[0] * PhPose{settings.driveOrientation}).toMatrix(), PhVec3(1), size, kTargetColors);
        }
    }

    if (const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeJointLimits); size != 0) {
        drawLinearLimit(buffer, frames[0].toMatrix());
        drawAngularLimits(buffer, frames[0].toMatrix(), size);
    }
}

void D6Joint::drawLinearLimit(DebugGeometryBuffer& buffer, const PhMat34& frame) const {
    const std::array<PhD6Motion, 3> motions = getLinearMotions();
    const float radius = settings.linearLimit.value;
    for (int axis = 0; axis < 3; ++axis) {
        if (motions[axis] != kLimited) continue;
        const PhVec3 along = frame.M.column(axis);
        const PhVec3 next = frame.M.column((axis + 1) % 3);
        // Each pair of limited axes is drawn once, by the axis that comes first in cyclic order.
        // One limited axis gives a line, two give a circle, and three give the three circles of a
        // sphere.
        if (motions[(axis + 1) % 3] == kLimited) {
            buffer.addCircle(buffer.kCircleSegments, {PhMat33::fromColumns(along, next, cross(along, next)), frame.t},
                             kJointLimitColor, radius);
        } else if (motions[(axis + 2) % 3] != kLimited) {
            buffer.addLine(frame.t - along * radius, frame.t + along * radius, kJointLimitColor);
        }
    }
}

void D6Joint::drawAngularLimits(DebugGeometryBuffer& buffer, const PhMat34& frame, float size) const {
    constexpr int kSegments = DebugGeometryBuffer::kCircleSegments;
    const D6Settings& s = settings;
    const auto drawArc = [&](int axis, int from, float low, float high) {
        const PhVec3 about = frame.M.column(axis);
        const PhVec3 start = frame.M.column(from);
        drawLimitArc(buffer, {frame.t, start, cross(about, start), about}, size, low, high, low, kSegments);
    };

    if (s.twistMotion == kLimited) drawArc(0, 1, s.twistLimit.low.value, s.twistLimit.high.value);
    // With a single limited swing there is no cone, so it is drawn as an arc to both sides of the
    // x axis.
    if (s.swing1Motion != kLimited || s.swing2Motion != kLimited) {
        if (s.swing1Motion == kLimited) drawArc(1, 0, -s.swing1Limit.value, s.swing1Limit.value);
        if (s.swing2Motion == kLimited) drawArc(2, 0, -s.swing2Limit.value, s.swing2Limit.value);
        return;
    }

    // A point on the cone's rim: the x axis, tilted about an axis in the y-z plane by the angle
    // allowed in that direction.
    const auto rimAt = [&](int step) {
        const PhVec3 axis =
            PhQuat::fromAxisAngle(kAxisX, 2 * kPi * static_cast<float>(step) / kSegments).rotate(kAxisY);
        const float tangent =
            blendAroundCone(axis, quarterTangent(s.swing1Limit.value), quarterTangent(s.swing2Limit.value));
        return frame.transform(fromQuarterTangents(axis * tangent).rotate(kAxisX * size));
    };
    for (int step = 0; step < kSegments; ++step) {
        buffer.addLine(frame.t, rimAt(step), kJointLimitColor);
        // The last step asks for the rim at a whole turn, which is where step 0 began, so the
        // outline closes.
        buffer.addLine(rimAt(step), rimAt(step + 1), kJointLimitColor);
    }
}

}  // namespace ph
