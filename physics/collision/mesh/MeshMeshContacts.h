#pragma once

#include "physics/collision/LowContactMethod.h"

namespace ph {

class TriangleMesh;

/// One contact for each vertex of either mesh that lies inside the other, as the other's penetration map tells. Both
/// meshes must have one. The contacts name no triangles: both features are all ones.
bool ContactMeshMesh(const TriangleMesh& a, const PhMat34& poseA, const TriangleMesh& b, const PhMat34& poseB,
                     LowContactCallback& callback, LowContactCache& scratch);

}  // namespace ph
