#pragma once

#include "physics/foundation/math/Primitives.h"

// Whether a solid, given in a height field's frame, reaches the field's surface or lies in its solid.

namespace ph {

class LowHeightField;
struct Polyhedron;

/// A sphere whose centre is down in a hole does not overlap the field, however wide it is.
bool OverlapSphereHeightField(const PhSphere& sphere, const LowHeightField& field);
bool OverlapCapsuleHeightField(const PhCapsule& capsule, const LowHeightField& field);
bool OverlapBoxHeightField(const PhBox& box, const LowHeightField& field);
bool OverlapConvexHeightField(const Polyhedron& hull, const PhMat34& hullPose, const LowHeightField& field);

}  // namespace ph
