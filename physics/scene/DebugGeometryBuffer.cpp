/*
 * Breaks shapes down into coloured world-space lines and collects them beside points and
 * triangles. Round shapes go through addCircle and axes through addArrow, and both end in addLine.
 * getRenderable returns spans over the same arrays, so adding, appending or clearing afterwards
 * can invalidate them.
 */
#include "physics/scene/DebugGeometryBuffer.h"

#include "physics/foundation/math/Frames.h"
#include "physics/geo/BoxGeometry.h"

namespace ph {

void DebugGeometryBuffer::addCircle(uint32_t segments, const PhMat34& pose, uint32_t color, float radius, bool half) {
    const auto vertex = [&](uint32_t index) {
        const float angle = 2 * kPi * static_cast<float>(index) / static_cast<float>(segments);
        return pose.transform(PhVec3(std::cos(angle), std::sin(angle), 0) * radius);
    };
    const uint32_t count = half ? segments / 2 : segments;
    // Twenty segments give 20 lines, or 10 with half, which run from angle 0 to pi. Zero segments
    // draw nothing, so the division by segments is never reached.
    for (uint32_t i = 0; i < count; ++i) addLine(vertex(i), vertex(i + 1), color);
}

void DebugGeometryBuffer::addSphere(const PhMat34& pose, float radius, uint32_t color) {
    for (int axis = 0; axis < 3; ++axis) {
        // Rotating the columns puts the circles in the xy, yz and zx planes in turn. The third
        // column has no influence, since circle points have z = 0.
        const PhMat33 plane =
            PhMat33::fromColumns(pose.M.column(axis), pose.M.column((axis + 1) % 3), pose.M.column((axis + 2) % 3));
        addCircle(kCircleSegments, {plane, pose.t}, color, radius);
    }
}

void DebugGeometryBuffer::addCapsule(const PhMat34& pose, float radius, float halfHeight, uint32_t color) {
    const PhVec3 x = pose.M.column(0);
    const PhVec3 y = pose.M.column(1);
    const PhVec3 z = pose.M.column(2);

    const PhSegment axis{pose.t - y * halfHeight, pose.t + y * halfHeight};
    for (const PhVec3& side : {x, -x, z, -z}) addLine(axis.p0 + side * radius, axis.p1 + side * radius, color);

    for (const PhVec3& outward : {y, -y}) {
        const PhVec3 end = pose.t + outward * halfHeight;
        addCircle(kCircleSegments, {PhMat33::fromColumns(z, x, y), end}, color, radius);
        // A half circle covers the +y side of its frame, so passing outward as the second column
        // makes the cap bulge away from the capsule's centre at both ends.
        addCircle(kCircleSegments, {PhMat33::fromColumns(x, outward, z), end}, color, radius, true);
        addCircle(kCircleSegments, {PhMat33::fromColumns(z, outward, x), end}, color, radius, true);
    }
}

void DebugGeometryBuffer::addArrow(const PhVec3& origin, const PhVec3& direction, float length, float scale,
                                   uint32_t color) {
    // Written as a negated test so that NaN is turned away too.
    if (!(length > 0 && scale > 0)) return;
    constexpr float kHeadShare = 0.15f;
    const float head = length * scale * kHeadShare;
    const PhVec3 tip = origin + direction * (length * scale);
    addLine(origin, tip, color);

    const auto [first, second] = PhBuildPerpendicularAxes(direction);
    // With length 2 and scale 1 the head is 0.3, so each of the four strokes runs 0.3 back from
    // the tip and 0.3 sideways.
    for (const PhVec3& side : {first, -first, second, -second}) addLine(tip, tip + (side - direction) * head, color);
}

void DebugGeometryBuffer::addAxes(const PhMat34& pose, const PhVec3& lengths, float scale,
                                  const std::array<uint32_t, 3>& colors) {
    // A length of 0 leaves out the arrow of that axis.
    for (int axis = 0; axis < 3; ++axis) addArrow(pose.t, pose.M.column(axis), lengths[axis], scale, colors[axis]);
}

void DebugGeometryBuffer::addBox(const PhBox& box, uint32_t color, bool withAxes) {
    const std::array<PhVec3, 8> corners = box.corners();
    for (const auto [from, to] : kBoxEdges) addLine(corners[from], corners[to], color);
    if (!withAxes) return;

    constexpr uint32_t kAxisColors[] = {0xFF0000, 0x00FF00, 0x0000FF};
    for (int axis = 0; axis < 3; ++axis) {
        addLine(box.center, box.center + box.rot.column(axis) * box.extents[axis], kAxisColors[axis]);
    }
}

void DebugGeometryBuffer::append(const DebugGeometryBuffer& other) {
    points.insert(points.end(), other.points.begin(), other.points.end());
    lines.insert(lines.end(), other.lines.begin(), other.lines.end());
    triangles.insert(triangles.end(), other.triangles.begin(), other.triangles.end());
}

void DebugGeometryBuffer::clear() {
    points.clear();
    lines.clear();
    triangles.clear();
}

}  // namespace ph
