#pragma once

#include "physics/geo/Overlap.h"
#include "physics/spatial/PreparedQueries.h"

// The same few questions for every kind of query volume, so that colliders and pruners are written once.

namespace ph::Spatial {

// Whether a volume touches a triangle. Only the test of a plane set can answer yes for a near miss.

bool touchesTriangle(const PhSphere& sphere, const PhTriangle& triangle);
bool touchesTriangle(const PhBounds3& box, const PhTriangle& triangle);
bool touchesTriangle(const PhBox& box, const PhTriangle& triangle);
bool touchesTriangle(const PhCapsule& capsule, const PhTriangle& triangle);
bool touchesTriangle(const PlaneSet& planes, const PhTriangle& triangle);

}  // namespace ph::Spatial
