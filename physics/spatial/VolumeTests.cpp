#include "physics/spatial/VolumeTests.h"

namespace ph::Spatial {

bool touchesBounds(const PhBox& box, const PhBounds3& bounds) {
    return PhBoxBoxOverlapTest(box, PhBox::fromBounds(bounds));
}

bool touchesBounds(const PhCapsule& capsule, const PhBounds3& bounds) {
    if (!PhSegmentAABBOverlap(capsule.segment, bounds.fattened(capsule.radius))) return false;

    // The bounds of a plane span all floats and would overflow the exact test; only their near part matters.
    const PhBounds3 reach = capsule.bounds().fattened(capsule.radius);
    const PhBounds3 nearPart{clamp(reach.min, bounds.min, bounds.max), clamp(reach.max, bounds.min, bounds.max)};
    return SegmentBoxDistSq(capsule.segment, PhBox::fromBounds(nearPart)).distanceSquared < square(capsule.radius);
}

bool touchesBounds(const PlaneSet& planes, const PhBounds3& bounds) {
    return planes.cull(bounds, planes.allPlanes()).has_value();
}

bool touchesTriangle(const PhSphere& sphere, const PhTriangle& triangle) {
    return std::ranges::any_of(triangle.verts, [&](const PhVec3& vertex) { return sphere.contains(vertex); }) ||
           PointTriangleDistSq(sphere.center, triangle).distanceSquared < square(sphere.radius);
}

bool touchesTriangle(const PhBounds3& box, const PhTriangle& triangle) {
    return PhTriangleAABBOverlap(triangle, box.center(), box.extents());
}

bool touchesTriangle(const PhBox& box, const PhTriangle& triangle) {
    const auto& [a, b, c] = triangle.verts;
    return PhTriangleAABBOverlap({{box.toLocal(a), box.toLocal(b), box.toLocal(c)}}, {}, box.extents);
}

bool touchesTriangle(const PhCapsule& capsule, const PhTriangle& triangle) {
    return SegmentTriangleDistSq(capsule.segment, triangle).distanceSquared < square(capsule.radius);
}

bool touchesTriangle(const PlaneSet& planes, const PhTriangle& triangle) {
    return planes.mayTouch(triangle);
}

}  // namespace ph::Spatial
