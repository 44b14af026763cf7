#pragma once

#include "physics/collision/LowContactMethod.h"
#include "physics/collision/convex/LowConvexInterface.h"

// The contacts of a cooked hull with the other convex shapes. Spheres, planes and capsules are given in the world.
// Every generator returns whether it reported any.

namespace ph {

/// One contact: on the sphere when its centre is over a polygon or inside the hull, else on the hull's edge.
/// The pair remembers the polygon, and tries it first the next time.
bool LowContactSphereConvex(const PhSphere& sphere, const ConvexMesh& mesh, const PhMat34& pose,
                            LowContactCallback& callback, const LowContactMethodContext& context);

/// One contact for each vertex on or behind the plane.
bool LowContactPlaneConvex(const PhPlane& plane, const ConvexMesh& mesh, const PhMat34& pose,
                           LowContactCallback& callback, const LowContactMethodContext& context);

/// Contacts with one normal, on the capsule's surface: the deepest, and the ends of a stretch that lies on a polygon.
bool LowContactCapsuleConvex(const PhCapsule& capsule, const ConvexMesh& mesh, const PhMat34& pose,
                             LowContactCallback& callback, const LowContactMethodContext& context);

/// Finds the axis along which the solids overlap least and clips the two polygons that meet there. The pair remembers
/// them for as long as it hardly moves, and while it is apart it remembers the axis that showed so.
bool LowCollideConvexConvex(const LowConvexInterface& a, const PhMat34& poseA, const LowConvexInterface& b,
                            const PhMat34& poseB, LowContactCallback& callback, const LowContactMethodContext& context);

}  // namespace ph
