#include "physics/scene/joints/kinds/RevoluteJoint.h"

#include "physics/scene/Scene.h"
#include "physics/scene/actors/Body.h"
#include "physics/scene/joints/kinds/AnchorProjection.h"

namespace ph {
namespace {

constexpr size_t kDriveRow = 0;

bool hasMotor(const RevoluteSettings& settings) {
    return settings.flags.has(PhRevoluteFlag::kMotor) && settings.motor.maxForce != 0;
}

bool hasSpring(const RevoluteSettings& settings) {
    return !hasMotor(settings) && settings.flags.has(PhRevoluteFlag::kSpring) &&
           (settings.spring.spring != 0 || settings.spring.damper != 0);
}

PhJointLimitPairDesc limitOf(const RevoluteSettings& settings) {
    return settings.flags.has(PhRevoluteFlag::kLimit) ? settings.limit
                                                      : PhJointLimitPairDesc{{-kMaxFloat}, {kMaxFloat}};
}

}  // namespace

float RevoluteJoint::getAngle(PoseView view) const {
    const JointFrame frame0 = getWorldFrame(0, view);
    const PhVec3 normal1 = getWorldFrame(1, view).normal;
    return std::atan2(dot(normal1, frame0.binormal), dot(normal1, frame0.normal));
}

// A motor or a spring may be steered at every step. If that made the hinge anew, it would forget its load each time.
void RevoluteJoint::releaseChanged(const RevoluteSettings& former) {
    if (limitOf(former) != limitOf(settings)) return releaseLowLevel();
    if (hasMotor(former) != hasMotor(settings) || hasSpring(former) != hasSpring(settings)) releaseRow(kDriveRow);
}

void RevoluteJoint::createLowLevel() {
    if (!getD6()) createHinge();
    if (hasMotor(settings)) updateMotor();
    if (hasSpring(settings)) updateSpring();
}

void RevoluteJoint::createHinge() {
    using enum DynD6Motion;
    DynD6JointDesc desc{.frame0 = getD6Frame(0),
                        .frame1 = getD6Frame(1),
                        .motions = {kLocked, kLocked, kLocked, kFree, kLocked, kLocked}};
    // A range of a turn or more is never left, and from two turns on the solver's tangents of it would wrap around.
    const auto& [low, high] = settings.limit;
    if (settings.flags.has(PhRevoluteFlag::kLimit) && high.value - low.value < 4 * kPi) {
        // The twist is measured from the middle of the range, which may then reach past half a turn. It runs against
        // the joint's angle.
        const float halfRange = std::max((high.value - low.value) / 2, 0.0f);
        desc.frame0.q = desc.frame0.q * PhQuat::fromAxisAngle(kAxisX, -(low.value + halfRange));
        desc.motions[desc.kTwist] = halfRange > 0 ? kLimited : kLocked;
        desc.limits[desc.kTwistUpperLimit] = {halfRange, low.restitution};
        desc.limits[desc.kTwistLowerLimit] = {-halfRange, high.restitution};
    }
    createD6(desc);
}

JointRowDesc RevoluteJoint::describeDrive() const {
    const PhVec3 axis = getWorldFrame(0).axis;
    // A row that also pushes at the anchors would hide a part of the load by which the joint may break.
    return {.kind = isBreakable() ? DynCustomKind::kAngular : DynCustomKind::kHinge,
            .points = {getWorldAnchor(0), getWorldAnchor(1)},
            .directions = {axis, axis}};
}

RevoluteJoint::Room RevoluteJoint::getRoom() const {
    const auto& [low, high] = limitOf(settings);
    const float halfRange = std::max((high.value - low.value) / 2, 0.0f);
    if (halfRange >= kPi) return {kMaxFloat, kMaxFloat};
    const float angle = std::remainder(getAngle(PoseView::kStep) - low.value - halfRange, 2 * kPi);
    return {halfRange + angle, halfRange - angle};
}

float RevoluteJoint::getInertia() const {
    float inverse = 0;
    for (int side = 0; side < 2; ++side) {
        const Body* body = getBodies()[side];
        if (!body || body->isKinematic()) continue;
        const PhPose& pose = body->getComPose();
        const PhVec3 axis = getWorldFrame(side).axis;
        const PhVec3 ownAxis = pose.q.inverseRotate(axis);
        const PhVec3 arm = cross(axis, getWorldAnchor(side) - pose.p);
        inverse += 1 / (1 / dot(ownAxis, multiply(ownAxis, body->getInverseInertia())) +
                        arm.lengthSquared() / body->getInverseMass());
    }
    return 1 / inverse;
}

// A motor stops where its limit does. Would it go on, it and the limit would push against each other harder with every
// pass, and a strong one would win.
void RevoluteJoint::stopAtLimits(JointRowDesc& motor) const {
    const auto [below, above] = getRoom();
    const float perSecond = getScene().getInverseTimestep();
    motor.targetVelocity =
        std::clamp(motor.targetVelocity, std::min(-below * perSecond, 0.0f), std::max(above * perSecond, 0.0f));
}

// A spring that aims past its limit presses against it. So that it does not win either, it is the softer there the
// farther it aims. On its way it is as strong as ever, or a small hub could not lift a heavy arm. The limit starts each
// step with the whole load that it bore, and so does the spring. Else every step would begin with a blow, and an arm of
// several parts would shake itself past its limits.
void RevoluteJoint::pressAgainstLimits(JointRowDesc& spring) const {
    constexpr float kHardestPress = 5;  // In relation to a push that turns the bodies by a radian within a step.
    constexpr float kLeastExcess = 0.25f;
    constexpr float kNear = 0.05f;
    constexpr float kRounding = 1e-3f;  // Of a spring that aims right at the limit.
    const auto [below, above] = getRoom();
    const float excess = std::max(-above - spring.error, spring.error - below);
    if (excess <= kRounding) return;
    const float perSecond = getScene().getInverseTimestep();
    const float hardest = kHardestPress * getInertia() * perSecond * perSecond / std::max(excess, kLeastExcess);
    const float shareThere = std::min(hardest / spring.spring, 1.0f);
    const float share = 1 - (1 - shareThere) * std::min(std::max(excess, kNear) / std::abs(spring.error), 1.0f);
    spring.spring *= share;
    spring.springStart = 1;
}

void RevoluteJoint::updateMotor() {
    const auto& [velocity, maxForce, freeSpin] = settings.motor;
    JointRowDesc row = describeDrive();
    row.targetVelocity = velocity;
    stopAtLimits(row);
    row.minImpulse = freeSpin && velocity > 0 ? 0 : -maxForce;
    row.maxImpulse = freeSpin && velocity < 0 ? 0 : maxForce;
    row.canBreak = false;
    setRow(kDriveRow, row);
}

void RevoluteJoint::updateSpring() {
    JointRowDesc row = describeDrive();
    row.error = std::remainder(getAngle(PoseView::kStep) - settings.spring.targetValue, 2 * kPi);
    row.minImpulse = -kMaxFloat;
    row.maxImpulse = kMaxFloat;
    row.spring = settings.spring.spring;
    row.damping = settings.spring.damper;
    if (row.spring > 0) pressAgainstLimits(row);
    setRow(kDriveRow, row);
}

bool RevoluteJoint::isDriving() const {
    return hasMotor(settings) && settings.motor.velTarget != 0;
}

void RevoluteJoint::project(Body& body) const {
    const int side = getBodies()[0] == &body ? 0 : 1;
    const JointFrame own = getWorldFrame(side);
    const PhVec3 otherAxis = getWorldFrame(1 - side).axis;

    PhPose pose = body.getComPose();
    PhVec3 tiltAxis = cross(own.axis, otherAxis);
    const float excess = std::atan2(tiltAxis.unitize(), dot(own.axis, otherAxis)) - settings.projectionAngle;
    if (settings.projectionMode == PhProjectionMode::kPose && excess > 0 && !tiltAxis.isZero()) {
        const PhQuat turn = PhQuat::fromAxisAngle(tiltAxis, excess);
        pose = {(turn * pose.q).unit(), own.anchor + turn.rotate(pose.p - own.anchor)};
    }
    const PhVec3 correction = anchorCorrection(*this, body, settings.projectionDistance);
    projectBody(*this, body, {pose.q, pose.p + correction}, correction);
}

}  // namespace ph
