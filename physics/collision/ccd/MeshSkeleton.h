#pragma once

#include "physics/collision/ccd/CCDPosedSkeleton.h"
#include "physics/spatial/MeshInterface.h"

namespace ph {

class EdgeList;

/// A mesh has no skeleton: its own triangles serve. Adds those `listed`, placed by `pose`, except the ones that face
/// along `motion`, which a body that moves so could meet only from behind. `edgeList` is the mesh's own.
void buildMeshSkeleton(CCDPosedSkeleton& skeleton, const Spatial::MeshInterface& mesh, const EdgeList& edgeList,
                       std::span<const uint32_t> listed, const PhMat34& pose, const PhVec3& motion = {});

}  // namespace ph
