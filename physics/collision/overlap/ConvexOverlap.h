#pragma once

#include "physics/collision/overlap/TriggerOverlapCache.h"

namespace ph {

class ConvexMesh;
class InternalTriangleMesh;
class LowConvexInterface;
class VertexStamps;

/// Whether a `PhSphere`, `PhBox` or `PhCapsule`, given in a hull's frame, touches the hull or lies in it. `cache`
/// belongs to the pair and must be reset when the hull changes; `stamps` belongs to the calling thread.
template <typename Solid>
bool OverlapSolidConvex(const Solid& solid, const ConvexMesh& mesh, TriggerOverlapCache& cache, VertexStamps& stamps);

/// Whether two convex solids have a point in common. `poseOfB` is seen from `a`.
bool ConvexConvexOverlap(const LowConvexInterface& a, const LowConvexInterface& b, const PhMat34& poseOfB,
                         VertexStamps& stamps);

/// Whether a hull, placed in a mesh's frame, touches one of the triangles.
bool OverlapConvexMesh(const LowConvexInterface& hull, const PhMat34& hullPose, const InternalTriangleMesh& mesh);

}  // namespace ph
