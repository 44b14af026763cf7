/*
 * Builds frames around a unit direction: the box that encloses a sweep, and a pair of axes across
 * the direction.
 */
#include "physics/geo/SweptBox.h"

namespace ph {
namespace {

int leastAlignedAxis(const PhVec3& alignment) {
    if (alignment.z > alignment.x && alignment.z > alignment.y) return alignment.y < alignment.x ? 1 : 0;
    const int axis = alignment.x < alignment.y ? 0 : 1;
    return alignment.z < alignment[axis] ? 2 : axis;
}

}  // namespace

PhBox ComputeSweepOBB(const PhBox& box, const PhVec3& direction, float distance) {
    // The box axis least aligned with the direction keeps the longest part after the projection
    // below, which keeps `unit` away from a vector near zero.
    const PhVec3 boxAxis = box.rot.column(leastAlignedAxis(absolute(box.rot.transposeMultiply(direction))));
    const PhVec3 side = (boxAxis - direction * dot(direction, boxAxis)).unit();
    const PhVec3 up = cross(direction, side);
    // Moving the centre by half the distance and growing the first half-extent by as much covers
    // both start and end.
    return {box.center + direction * (distance / 2),
            {box.radiusAlong(direction) + distance / 2, box.radiusAlong(side), box.radiusAlong(up)},
            PhMat33::fromColumns(direction, side, up)};
}

PerpendicularAxes ComputePerpendicularBasis(const PhVec3& direction) {
    constexpr float kVertical = 0.9999f;
    // The cross product with the y axis vanishes for a vertical direction, so the x axis stands in
    // there.
    const PhVec3 first = std::fabs(direction.y) > kVertical ? kAxisX : cross(kAxisY, direction).unit();
    return {first, cross(direction, first)};
}

}  // namespace ph
