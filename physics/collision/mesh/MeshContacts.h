#pragma once

#include "physics/collision/LowContactMethod.h"
#include "physics/collision/convex/LowConvexInterface.h"

// The contacts of a cooked triangle mesh with the convex shapes. Spheres, planes and capsules are given in the world.
// `feature1` is the mesh's own index of the triangle. Every generator returns whether it reported any.
//
// A triangle pushes only toward its front, and only a shape whose centre is on that side or has just come through. Its
// normal is used wherever a shape meets no active edge, so that nothing catches on the seams of a smooth surface.

namespace ph {

/// One contact for each triangle under the sphere, for each active edge or vertex that it touches, and for each
/// slightly convex seam that it is right above.
bool LowContactSphereMesh(const PhSphere& sphere, const InternalTriangleMesh& mesh, const PhMat34& pose,
                          LowContactCallback& callback, const LowContactMethodContext& context);

/// One contact for each vertex on or behind the plane, naming the first triangle that was found to use it.
bool LowContactPlaneMesh(const PhPlane& plane, const InternalTriangleMesh& mesh, const PhMat34& pose,
                         LowContactCallback& callback, const LowContactMethodContext& context);

/// The same outside a contact manager: the scene calls it for a height-field mesh.
bool ContactPlaneTriangleMesh(const PhPlane& plane, const InternalTriangleMesh& mesh, const PhMat34& pose,
                              LowContactCallback& callback, LowContactCache& scratch);

/// Contacts under the caps and where the segment crosses edges.
bool LowContactCapsuleMesh(const PhCapsule& capsule, const InternalTriangleMesh& mesh, const PhMat34& pose,
                           LowContactCallback& callback, const LowContactMethodContext& context);

/// Treats each convex part of the mesh by itself; a mesh without parts gives no contacts. The pair remembers the
/// features that touch for as long as it hardly moves.
bool LowCollideConvexMesh(const LowConvexInterface& solid, const PhMat34& solidPose, const InternalTriangleMesh& mesh,
                          const PhMat34& meshPose, LowContactCallback& callback,
                          const LowContactMethodContext& context);

}  // namespace ph
