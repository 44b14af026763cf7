#pragma once

#include "physics/collision/LowContactMethod.h"
#include "physics/foundation/math/Primitives.h"

// The contacts of solids, given in world space, with a height field at a pose. The second feature of each is a solid
// triangle of the field. Every generator returns whether it reported any.

namespace ph {

struct Polyhedron;

/// One contact wherever the surface comes closest to the centre. A centre that has sunk to within a tenth of the radius
/// gets a single one that lifts it along y, or none over a hole.
bool LowContactSphereHeightField(const PhSphere& sphere, const LowHeightField& field, const PhMat34& fieldPose,
                                 LowContactCallback& callback);

/// Those of the two caps with the triangles, and those of the segment with the edges and vertices, also
/// where it has sunk under an active edge.
bool LowContactCapsuleHeightField(const PhCapsule& capsule, const LowHeightField& field, const PhMat34& fieldPose,
                                  LowContactCallback& callback);

/// The box's corners in the field, its edges under the field's active ones, and the active vertices in the box.
bool LowContactBoxHeightField(const PhBox& box, const LowHeightField& field, const PhMat34& fieldPose,
                              LowContactCallback& callback);

/// The same without the field's vertices: a peak may enter a face, until the face's edges come to rest.
bool LowContactConvexHeightField(const Polyhedron& hull, const PhMat34& hullPose, const LowHeightField& field,
                                 const PhMat34& fieldPose, LowContactCallback& callback);

}  // namespace ph
