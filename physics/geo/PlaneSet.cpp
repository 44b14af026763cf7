/*
 * Tests boxes and triangles against a set of planes, where a positive distance means outside;
 * passing is no proof of contact.
 */
#include "physics/geo/PlaneSet.h"

#include <bit>

namespace ph {

PlaneSet::PlaneSet(std::span<const PhPlane> source) : count(std::min(source.size(), kMaxPlanes)) {
    std::copy_n(source.begin(), count, planes.begin());
}

std::optional<PlaneSet::Mask> PlaneSet::cull(const PhBounds3& box, Mask mask) const {
    const PhVec3 center = box.center();
    const PhVec3 extents = box.extents();
    Mask cutting = 0;
    for (; mask != 0; mask &= mask - 1) {
        const int index = std::countr_zero(mask);
        const float radius = dot(extents, absolute(planes[index].normal));
        const float height = planes[index].distance(center);
        if (height > radius) return std::nullopt;
        // A plane with the whole box behind it is dropped, so boxes inside this one can be tested
        // with the returned mask alone. With radius 1, a height of 0.5 keeps the plane and -2
        // drops it. A result of 0 means wholly inside.
        if (height > -radius) cutting |= Mask{1} << index;
    }
    return cutting;
}

bool PlaneSet::mayTouch(const PhTriangle& triangle) const {
    return std::none_of(planes.begin(), planes.begin() + count, [&](const PhPlane& plane) {
        return std::ranges::all_of(triangle.verts, [&](const PhVec3& vertex) { return plane.distance(vertex) > 0; });
    });
}

PlaneSet PlaneSet::transformed(const PhMat34& pose) const {
    PlaneSet moved = *this;
    for (size_t i = 0; i < count; ++i) moved.planes[i] = planes[i].transformed(pose);
    return moved;
}

}  // namespace ph
