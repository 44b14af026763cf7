/*
 * Turns the world axes and anchors of a joint's two sides into rows, each of which holds a pair of
 * points together along one direction. A direction that no row covers stays free, and that is
 * where the sliding comes from. Cylindrical and prismatic joints share the four rows that keep two
 * axes on one line, and the prismatic one adds a hold on the orientation it recorded at loading.
 * The point joints need just two rows for a line or one for a plane.
 */
#include "physics/scene/joints/kinds/SlidingJoints.h"

#include "physics/foundation/math/Frames.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/joints/JointDrawing.h"
#include "physics/scene/joints/JointSides.h"

namespace ph {
namespace {

// The axis must have unit length, since the dot product serves as the distance along it.
PhVec3 footOnAxis(const JointFrame& frame, const PhVec3& point) {
    return frame.anchor + frame.axis * dot(point - frame.anchor, frame.axis);
}

/// The line that two axes are brought onto, and the two points at which that is done. These are far enough apart that
/// the rows also keep the axes from tilting.
struct CommonLine {
    PhVec3 direction;
    std::array<PhVec3, 2> points;
};

/// Twice the distance from the anchor at which a body's mass lies on average: 1 for a unit cube that is held by its
/// middle. Zero for a body that the joint cannot turn.
float leverOf(const Body* body, const PhVec3& anchor) {
    if (BodyIsFixed(body)) return 0;
    const PhVec3& inverse = body->getInverseInertia();
    float inertia = 0;
    // The three moments add up to twice the mass times the mean squared distance from the centre
    // of mass. A unit cube of mass 1 has 1/6 each, so the root is taken of 0.5 / 2 = 0.25 and the
    // lever is 1. An axis with no inverse inertia adds nothing, which avoids a division by zero.
    for (int axis = 0; axis < 3; ++axis) inertia += inverse[axis] > 0 ? 1 / inverse[axis] : 0;
    return 2 * std::sqrt(inertia * body->getInverseMass() / 2 + (body->getComPose().p - anchor).lengthSquared());
}

CommonLine lineBetween(const JointFrame& frame0, const JointFrame& frame1, float lever) {
    const PhVec3 direction = (frame0.axis + frame1.axis).unit();
    const PhVec3 middle = (frame0.anchor + frame1.anchor) * 0.5f;
    const float along0 = dot(frame0.anchor - middle, direction);
    // Mirroring gives the place of anchor 1 along the line, but only if that is at least a lever
    // away. With a lever of 1, 0.8 is paired with -0.8, while 0.2 is paired with 1.2.
    const float along1 = std::fabs(along0) < lever / 2 ? along0 + lever : -along0;
    return {direction, {middle + direction * along0, middle + direction * along1}};
}

// The side without a body sets the line alone, rather than meeting the other halfway.
CommonLine lineOfRail(const JointFrame& rail, const JointFrame& slider, float lever) {
    return {rail.axis, {slider.anchor, slider.anchor + slider.axis * lever}};
}

void drawGuidedPoint(DebugGeometryBuffer& buffer, const Joint& joint, float axisBack) {
    constexpr JointColors kPointColors{0xCF0000, 0x00CF00, 0x0000CF};
    const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeJointFrames);
    if (size == 0) return;
    drawCrossAndAxis(buffer, joint.getGlobalAnchorMidpoint(), joint.getWorldFrame(0).axis, size, axisBack);
    drawCross(buffer, joint.getWorldAnchor(1), size, kPointColors);
}

}  // namespace

template <PhJointType kJointType>
void AxisLineJoint<kJointType>::createLowLevel() {
    const auto [body0, body1] = this->getBodies();
    const JointFrame frame0 = this->getWorldFrame(0);
    const JointFrame frame1 = this->getWorldFrame(1);
    const float lever = std::max(leverOf(body0, frame0.anchor), leverOf(body1, frame1.anchor));
    const CommonLine line = !body0   ? lineOfRail(frame0, frame1, lever)
                            : !body1 ? lineOfRail(frame1, frame0, lever)
                                     : lineBetween(frame0, frame1, lever);

    const auto [first, second] = PhBuildPerpendicularAxes(line.direction);
    size_t row = 0;
    for (const PhVec3& point : line.points) {
        for (const PhVec3& across : {first, second}) {
            // Both feet come from the same point, so the row measures the gap across the line and
            // not how far the sides have slid.
            this->holdPoints(row++, {footOnAxis(frame0, point), footOnAxis(frame1, point)}, across);
        }
    }
}

template <PhJointType kJointType>
void AxisLineJoint<kJointType>::visualize(DebugGeometryBuffer& buffer) const {
    const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeJointFrames);
    for (const int side : {0, 1}) {
        const JointFrame frame = this->getWorldFrame(side);
        buffer.addArrow(frame.anchor, frame.axis, 1, size, kJointFrameColors[side].back());
    }
}

// The members are defined in this source file, so other files can link only to the kinds
// instantiated here.
template class AxisLineJoint<PhJointType::kCylindrical>;
template class AxisLineJoint<PhJointType::kPrismatic>;

void PrismaticJoint::onLoaded() {
    restOrientation = actorPoseOf(getBodies()[0]).q.conjugate() * actorPoseOf(getBodies()[1]).q;
}

void PrismaticJoint::createLowLevel() {
    AxisLineJoint::createLowLevel();
    // Starts right after the rows of the line, which would otherwise be overwritten.
    holdOrientation(kLineRows, restOrientation);
}

void PointOnLineJoint::createLowLevel() {
    const JointFrame line = getWorldFrame(0);
    const PhVec3 point = getWorldAnchor(1);
    // The foot is taken from the point itself, so the two differ only across the line and no row
    // resists travel along it.
    holdPoints(0, {footOnAxis(line, point), point}, line.normal);
    holdPoints(1, {footOnAxis(line, point), point}, line.binormal);
}

void PointOnLineJoint::visualize(DebugGeometryBuffer& buffer) const {
    drawGuidedPoint(buffer, *this, 1);
}

void PointInPlaneJoint::createLowLevel() {
    const JointFrame frame = getWorldFrame(0);
    const PhVec3 point = getWorldAnchor(1);
    // Taking away the part along the axis drops the point onto the plane: with an axis of z
    // through the origin, (2, 3, 0.5) is held to (2, 3, 0).
    holdPoints(0, {point - frame.axis * dot(point - frame.anchor, frame.axis), point}, frame.axis);
}

void PointInPlaneJoint::visualize(DebugGeometryBuffer& buffer) const {
    drawGuidedPoint(buffer, *this, 0);
}

}  // namespace ph
