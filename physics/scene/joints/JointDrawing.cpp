/*
 * Turns joint frames, points and angles into world-space lines and axes that are added to the
 * caller's buffer, with no state kept between calls.
 */
#include "physics/scene/joints/JointDrawing.h"

namespace ph {

void drawJointFrames(DebugGeometryBuffer& buffer, const std::array<JointFrame, 2>& frames, float size) {
    for (const int side : {0, 1}) {
        const auto& [anchor, normal, binormal, axis] = frames[side];
        // The binormal is normal x axis, so these columns form a mirrored basis and not a
        // rotation. They have to stay a matrix, since no quaternion could hold them.
        buffer.addAxes({PhMat33::fromColumns(normal, binormal, axis), anchor}, PhVec3(1), size,
                       kJointFrameColors[side]);
    }
    buffer.addLine(frames[0].anchor, frames[1].anchor, kJointGapColor);
}

void drawCross(DebugGeometryBuffer& buffer, const PhVec3& center, float size, const JointColors& colors) {
    for (int axis = 0; axis < 3; ++axis) {
        const PhVec3 arm = PhVec3::unitAxis(axis) * size;
        buffer.addLine(center - arm, center + arm, colors[axis]);
    }
}

void drawCrossAndAxis(DebugGeometryBuffer& buffer, const PhVec3& center, const PhVec3& axis, float size, float back) {
    drawCross(buffer, center, size);
    buffer.addLine(center - axis * (size * back), center + axis * size, kJointAxisColor);
}

void drawLimitArc(DebugGeometryBuffer& buffer, const JointFrame& frame, float radius, float low, float high,
                  float angle, int segments) {
    const auto pointAt = [&](int step) {
        // With 12 segments from -1 to 1, step 3 gives -0.5. The casts matter, since 3 / 12 in
        // integers would be 0.
        const float turn = std::lerp(low, high, static_cast<float>(step) / static_cast<float>(segments));
        return frame.anchor + (frame.normal * std::cos(turn) + frame.binormal * std::sin(turn)) * radius;
    };
    buffer.addLine(frame.anchor, pointAt(0), angle < low ? kJointExceededColor : kJointLimitColor);
    for (int step = 0; step < segments; ++step) buffer.addLine(pointAt(step), pointAt(step + 1), kJointLimitColor);
    buffer.addLine(frame.anchor, pointAt(segments), angle > high ? kJointExceededColor : kJointLimitColor);
}

}  // namespace ph
