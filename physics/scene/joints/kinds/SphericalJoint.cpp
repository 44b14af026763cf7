/*
 * Describes a ball joint to the solver as a single D6 joint and draws its limits. The description
 * starts with locked anchors, then the limits may turn side 0's frame and restrict twist and
 * swing, and the springs may soften the anchors and add drives. It is built once and kept for as
 * long as the D6 joint exists. Projection and drawing work from the current poses and the settings
 * instead.
 */
#include "physics/scene/joints/kinds/SphericalJoint.h"

#include "physics/foundation/math/Frames.h"
#include "physics/foundation/math/Repeatable.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/joints/JointDrawing.h"
#include "physics/scene/joints/kinds/AnchorProjection.h"

namespace ph {

using enum PhSphericalFlag;

void SphericalJoint::createLowLevel() {
    // An existing joint is kept as it is, so changed settings take effect only after it has been
    // released.
    if (getD6()) return;
    DynD6JointDesc desc{.frame0 = getD6Frame(0),
                        .frame1 = getD6Frame(1),
                        .motions = {DynD6Motion::kLocked, DynD6Motion::kLocked, DynD6Motion::kLocked}};
    describeLimits(desc);
    describeSprings(desc);
    createD6(desc);
}

PhQuat SphericalJoint::getConeOrientation() const {
    constexpr float kParallelCosine = 0.999f;
    const auto [alongNormal, alongBinormal, alongAxis] = settings.swingAxis;
    // The swing axis is given along normal, binormal and axis, while the D6 frame has the joint
    // axis as x, the normal as y and the reversed binormal as z. A swing axis of (0, 0, 1) thus
    // becomes x = (1, 0, 0), and the result is no turn at all.
    const PhVec3 x = PhVec3(alongAxis, alongNormal, -alongBinormal).unit();
    if (x.isZero()) return {};
    // The cross product needs a helper that is not nearly parallel to x, or its length would
    // vanish. Close to the y axis, the x axis takes over.
    const PhVec3 z = cross(x, std::fabs(x.y) > kParallelCosine ? kAxisX : kAxisY).unit();
    return PhMat33::fromColumns(x, cross(z, x), z).toQuat();
}

void SphericalJoint::describeLimits(DynD6JointDesc& desc) const {
    // Multiplied from the right, so the turn is made in the frame's own axes.
    if (settings.flags.has({kTwistLimit, kSwingLimit})) desc.frame0.q = desc.frame0.q * getConeOrientation();

    if (settings.flags.has(kSwingLimit)) {
        const PhJointLimitDesc& cone = settings.swingLimit;
        // Both swings get the same limit, which makes the cone round. A cone without any opening
        // is locked rather than limited to zero.
        desc.motions[desc.kSwing1] = desc.motions[desc.kSwing2] =
            cone.value > 0 ? DynD6Motion::kLimited : DynD6Motion::kLocked;
        desc.limits[desc.kSwing1Limit] = desc.limits[desc.kSwing2Limit] = {cone.value, cone.restitution};
    }

    if (!settings.flags.has(kTwistLimit)) return;
    // The twist of a D6 joint runs against the joint's angle.
    const auto& [low, high] = settings.twistLimit;
    if (low.value < high.value) {
        desc.motions[desc.kTwist] = DynD6Motion::kLimited;
        // The change of sign also swaps the ends, and each restitution moves with its own end. A
        // range from -0.5 to 1.0 becomes a twist from -1.0 to 0.5, with the low end's restitution
        // at 0.5.
        desc.limits[desc.kTwistUpperLimit] = {-low.value, low.restitution};
        desc.limits[desc.kTwistLowerLimit] = {-high.value, high.restitution};
    } else {
        desc.motions[desc.kTwist] = DynD6Motion::kLocked;
        // A lock holds the twist at zero, so the frame is turned until zero lies at the low value.
        // With both ends at 0.3, the joint is held at an angle of 0.3. If the ends are reversed,
        // the high one is ignored. This must follow the cone's turn, as it is made about the x
        // axis which that leaves.
        desc.frame0.q = desc.frame0.q * PhQuat::fromAxisAngle(kAxisX, -low.value);
    }
}

void SphericalJoint::describeSprings(DynD6JointDesc& desc) const {
    const auto driveOf = [](const PhSpringDesc& spring) {
        return DynD6Drive{DynD6DriveBit::kPosition, spring.spring, spring.damper};
    };
    if (settings.flags.has(kJointSpring)) {
        // The first three motions are the linear ones. A locked one could not yield to the spring,
        // so they become limited, and the spring and damper act through that limit.
        std::fill_n(desc.motions.begin(), 3, DynD6Motion::kLimited);
        desc.limits[desc.kLinearLimit] = {.spring = settings.jointSpring.spring,
                                          .damping = settings.jointSpring.damper};
    }
    desc.sphericalLinearLimit = settings.flags.has(kSidewaysSpring);
    if (settings.flags.has(kSwingSpring)) desc.drives[desc.kSwingDrive] = driveOf(settings.swingSpring);
    if (settings.flags.has(kTwistSpring)) {
        desc.drives[desc.kTwistDrive] = driveOf(settings.twistSpring);
        desc.drivePose.q = PhQuat::fromAxisAngle(kAxisX, withinTwoTurns(settings.twistSpring.targetValue));
    }
}

void SphericalJoint::project(Body& body) const {
    const PhPose& pose = body.getComPose();
    const PhVec3 correction = anchorCorrection(*this, body, settings.projectionDistance);
    // Only the position is corrected, because a ball joint leaves the orientation free.
    projectBody(*this, body, {pose.q, pose.p + correction}, correction);
}

void SphericalJoint::visualize(DebugGeometryBuffer& buffer) const {
    const JointFrame frame0 = getWorldFrame(0);
    if (const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeJointFrames); size != 0) {
        drawJointFrames(buffer, {frame0, getWorldFrame(1)}, size);
    }

    const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeJointLimits);
    if (size == 0) return;
    const PhVec3 coneAxis =
        (PhMat33::fromColumns(frame0.normal, frame0.binormal, frame0.axis) * settings.swingAxis).unit();
    if (settings.flags.has(kTwistLimit)) drawTwistLimit(buffer, coneAxis, size);
    if (settings.flags.has(kSwingLimit)) drawSwingLimit(buffer, coneAxis, size);
}

void SphericalJoint::drawTwistLimit(DebugGeometryBuffer& buffer, const PhVec3& coneAxis, float size) const {
    constexpr float kSetBack = 0.1f;
    JointFrame dial = getWorldFrame(0);
    const JointFrame frame1 = getWorldFrame(1);
    const PhVec3 meanAxis = (dial.axis + frame1.axis).unit();
    // Both normals are compared across the mean of the two axes, so that a swing between the sides
    // is not mistaken for twist.
    const PhVec3 across = cross(meanAxis, dial.normal).unit();
    const float twist = -std::atan2(dot(frame1.normal, across), dot(frame1.normal, cross(across, meanAxis)));

    dial.anchor = getGlobalAnchorMidpoint() - coneAxis * (kSetBack * size);
    drawLimitArc(buffer, dial, size, settings.twistLimit.low.value, settings.twistLimit.high.value, twist);
    buffer.addArrow(dial.anchor, dial.normal * std::cos(twist) + dial.binormal * std::sin(twist), 1, size,
                    kJointPointerColor);
}

void SphericalJoint::drawSwingLimit(DebugGeometryBuffer& buffer, const PhVec3& coneAxis, float size) const {
    constexpr int kSegments = 23;
    const PhVec3 apex = getGlobalAnchorMidpoint();
    const PhVec3 axis1 = getWorldFrame(1).axis;
    buffer.addArrow(apex, axis1, 1, size, kJointPointerColor);

    const float cosine = std::cos(settings.swingLimit.value);
    const PhVec3 firstSpoke =
        coneAxis * cosine + PhBuildPerpendicularAxes(coneAxis).first * std::sin(settings.swingLimit.value);
    const auto rimAt = [&](int step) {
        return apex +
               PhQuat::fromAxisAngle(coneAxis, 2 * kPi * static_cast<float>(step) / kSegments).rotate(firstSpoke) *
                   size;
    };
    // A cosine falls as its angle grows, so a smaller dot product means that the axis is outside
    // the cone. For a limit of 60 degrees the cosine is 0.5: an axis at 90 degrees gives 0 and
    // exceeds it, one at 30 degrees gives 0.87 and does not.
    const uint32_t spokeColor = dot(axis1, coneAxis) < cosine ? kJointExceededColor : kJointLimitColor;
    for (int step = 0; step < kSegments; ++step) {
        buffer.addLine(apex, rimAt(step), spokeColor);
        // The last step ends at a full turn, which closes the rim.
        buffer.addLine(rimAt(step), rimAt(step + 1), kJointLimitColor);
    }
}

}  // namespace ph
