#pragma once

#include "physics/geo/Overlap.h"
#include "physics/geo/PlaneSet.h"

// The same few questions for every kind of query volume, so that colliders and pruners are written once.

namespace ph::Spatial {

// Whether a volume touches an axis-aligned box. Only the test of a plane set can answer yes for a near miss.

inline bool touchesBounds(const PhSphere& sphere, const PhBounds3& bounds) {
    return SphereTouchesAABB(sphere, bounds);
}

inline bool touchesBounds(const PhBounds3& box, const PhBounds3& bounds) {
    return box.intersects(bounds);
}

bool touchesBounds(const PhBox& box, const PhBounds3& bounds);
bool touchesBounds(const PhCapsule& capsule, const PhBounds3& bounds);
bool touchesBounds(const PlaneSet& planes, const PhBounds3& bounds);

// Whether a volume touches a triangle, with the same exception.

bool touchesTriangle(const PhSphere& sphere, const PhTriangle& triangle);
bool touchesTriangle(const PhBounds3& box, const PhTriangle& triangle);
bool touchesTriangle(const PhBox& box, const PhTriangle& triangle);
bool touchesTriangle(const PhCapsule& capsule, const PhTriangle& triangle);
bool touchesTriangle(const PlaneSet& planes, const PhTriangle& triangle);

}  // namespace ph::Spatial
