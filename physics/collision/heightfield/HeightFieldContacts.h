#pragma once

#include "physics/collision/LowContactMethod.h"
#include "physics/foundation/math/Primitives.h"

// The contacts of solids, given in world space, with a height field at a pose. The second feature of each is a solid
// triangle of the field. Every generator returns whether it reported any.

namespace ph {

class LowConvexInterface;

/// One contact wherever the surface comes closest to the centre. A centre that has sunk to within a tenth of the radius
/// gets a single one that leads it out, or over a hole those with the walls around that.
bool LowContactSphereHeightField(const PhSphere& sphere, const LowHeightField& field, const PhMat34& fieldPose,
                                 LowContactCallback& callback, const LowContactMethodContext& context);

/// The contacts of the two caps with the triangles, and those of the segment with the edges and vertices, also where it
/// has sunk under an active edge.
bool LowContactCapsuleHeightField(const PhCapsule& capsule, const LowHeightField& field, const PhMat34& fieldPose,
                                  LowContactCallback& callback, const LowContactMethodContext& context);

/// The box's corners in the field, its edges under the field's active ones, and the active vertices in the box. Where
/// it stands against a wall or a cliff, that pushes it sideways.
bool LowContactBoxHeightField(const PhBox& box, const LowHeightField& field, const PhMat34& fieldPose,
                              LowContactCallback& callback, const LowContactMethodContext& context);

/// The same without the field's vertices: a peak may enter a face, until the face's edges come to rest.
bool LowContactConvexHeightField(const LowConvexInterface& hull, const PhMat34& hullPose, const LowHeightField& field,
                                 const PhMat34& fieldPose, LowContactCallback& callback,
                                 const LowContactMethodContext& context);

}  // namespace ph
