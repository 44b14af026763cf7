/*
 * Derives directions, planes and bounding shapes from oriented boxes and capsules. Corner and edge
 * directions come from one compile-time table of unit-box corners, so they ignore a box's size and
 * rotation.
 */
#include "physics/geo/BoxGeometry.h"

namespace ph {
namespace {

constexpr std::array<PhVec3, 8> kUnitCorners = PhBox{{}, PhVec3(1), {}}.corners();

}  // namespace

PhVec3 boxCornerNormal(size_t corner) {
    return kUnitCorners.at(corner).unit();
}

PhVec3 boxEdgeNormal(size_t edge) {
    const auto [from, to] = kBoxEdges.at(edge);
    // The two corners differ only along the edge, so that component cancels and the other two
    // remain, equal in size.
    return (kUnitCorners[from] + kUnitCorners[to]).unit();
}

std::array<PhPlane, 6> boxFacePlanes(const PhBox& box) {
    std::array<PhPlane, 6> planes;
    for (int face = 0; face < 6; ++face) {
        const int axis = face / 2;
        const PhVec3 normal = face % 2 == 0 ? box.rot.column(axis) : -box.rot.column(axis);
        planes[face] = PhPlane::through(box.center + normal * box.extents[axis], normal);
    }
    return planes;
}

bool isEnclosedBy(const PhBox& inner, const PhBox& outer) {
    return outer.localBounds().contains(inner.localBounds().transformed(outer.pose().inverseTimes(inner.pose())));
}

PhBounds3 enclosingCube(const PhBounds3& bounds) {
    const PhVec3 extents = bounds.extents();
    return PhBounds3::fromCenterExtents(bounds.center(), PhVec3(extents[largestAxis(extents)]));
}

PhBox CapsuleBoundingOBB(const PhCapsule& capsule) {
    PhVec3 along = capsule.segment.direction();
    const float length = along.unitize();
    // A segment of length 0 has no direction; a fixed axis still gives a valid frame, and the box
    // becomes a cube.
    if (length == 0) along = kAxisX;

    const int major = largestAxis(absolute(along));
    const int minor = (major + 1) % 3;
    PhVec3 across;
    // Swapping two components and negating one gives a right angle. Starting from the largest
    // keeps the result from vanishing: along (0, 1, 0) gives across (0, 0, 1).
    across[major] = -along[minor];
    across[minor] = along[major];
    across.unitize();
    return {capsule.segment.center(),
            {capsule.radius + length / 2, capsule.radius, capsule.radius},
            PhMat33::fromColumns(along, across, cross(along, across))};
}

PhCapsule OBBToCapsule(const PhBox& box) {
    const int axis = largestAxis(box.extents);
    const float radius = (box.extents[(axis + 1) % 3] + box.extents[(axis + 2) % 3]) / 2;
    // Extents (5, 2, 1) give radius 1.5 and a half segment of 3.5, so the caps still end at 5.
    const PhVec3 half = box.rot.column(axis) * (box.extents[axis] - radius);
    return {{box.center - half, box.center + half}, radius};
}

}  // namespace ph
