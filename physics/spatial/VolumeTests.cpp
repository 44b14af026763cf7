/*
 * Reduces each volume to a basic geometric test. Round volumes compare a squared distance with
 * their squared radius after a cheap check of bounds, both kinds of box share one overlap test,
 * and a plane set answers for itself.
 */
#include "physics/spatial/VolumeTests.h"

namespace ph::Spatial {

bool touchesTriangle(const PhSphere& sphere, const PhTriangle& triangle) {
    if (!sphere.bounds().intersects(triangle.bounds())) return false;
    // A vertex inside settles it without the distance, which is still needed when only an edge or
    // the face comes near.
    return std::ranges::any_of(triangle.verts, [&](const PhVec3& vertex) { return sphere.contains(vertex); }) ||
           PointTriangleDistSq(sphere.center, triangle).distanceSquared < square(sphere.radius);
}

bool touchesTriangle(const PhBounds3& box, const PhTriangle& triangle) {
    return PhTriangleAABBOverlap(triangle, box.center(), box.extents());
}

bool touchesTriangle(const PhBox& box, const PhTriangle& triangle) {
    const auto& [a, b, c] = triangle.verts;
    // In the box's own frame it is axis-aligned and centered on the origin, hence the empty
    // center.
    return PhTriangleAABBOverlap({{box.toLocal(a), box.toLocal(b), box.toLocal(c)}}, {}, box.extents);
}

bool touchesTriangle(const PhCapsule& capsule, const PhTriangle& triangle) {
    // Most triangles of a touched leaf lie well apart, and the distance is dear.
    return capsule.bounds().intersects(triangle.bounds()) &&
           SegmentTriangleDistSq(capsule.segment, triangle).distanceSquared < square(capsule.radius);
}

bool touchesTriangle(const PlaneSet& planes, const PhTriangle& triangle) {
    return planes.mayTouch(triangle);
}

}  // namespace ph::Spatial
