#pragma once

#include "physics/collision/LowContactMethod.h"
#include "physics/foundation/math/Primitives.h"

// Contacts with a triangle mesh that was cooked as a height field: solid from its surface to its vertical extent.
// Solids are given in the world. Normals point away from the mesh, and `feature1` is the mesh's own index of the
// triangle. `restDepth` is that of `closenessOf`. Every generator returns whether it reported any.

namespace ph {

class ConvexMesh;
class TriangleMesh;

/// One contact for each triangle that the sphere reaches from the front, also with an ordinary mesh; with `smooth`,
/// along the blend of the vertex normals. A centre under the surface of a height field gets one contact, the way out.
bool ContactSphereTriangleMesh(const PhSphere& sphere, const TriangleMesh& mesh, const PhMat34& meshPose, bool smooth,
                               float restDepth, LowContactCallback& callback, LowContactCache& scratch);

/// The corners of the box under the surface, the vertices of the mesh inside the box, and the edges of the box that
/// pass under a ridge. An ordinary mesh gives none.
bool ContactBoxHeightFieldMesh(const PhBox& box, const TriangleMesh& mesh, const PhMat34& meshPose, float restDepth,
                               LowContactCallback& callback, LowContactCache& scratch);

/// The same for a hull.
bool ContactConvexHeightFieldMesh(const ConvexMesh& convex, const PhMat34& convexPose, const TriangleMesh& mesh,
                                  const PhMat34& meshPose, float restDepth, LowContactCallback& callback,
                                  LowContactCache& scratch);

/// Contacts under the caps and where the segment crosses edges, also with an ordinary mesh. A height field adds one for
/// each end of the segment that lies under its surface or touches a wall.
bool ContactCapsuleTriangleMesh(const PhCapsule& capsule, const TriangleMesh& mesh, const PhMat34& meshPose,
                                float restDepth, LowContactCallback& callback, LowContactCache& scratch);

}  // namespace ph
