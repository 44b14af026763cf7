#pragma once

#include "physics/foundation/math/Mat34.h"

namespace ph {

class CCDPosedSkeleton;
class DebugGeometryBuffer;
class SourceCCDSkeleton;

/// Its triangles, vertices and normals, if the parameters ask for skeletons.
void drawSkeleton(DebugGeometryBuffer& buffer, const SourceCCDSkeleton& skeleton, const PhMat34& pose);

/// The triangles that take part in a test whose frame has its origin at `origin`.
void drawTestedTriangles(DebugGeometryBuffer& buffer, const CCDPosedSkeleton& skeleton, const PhVec3& origin);

}  // namespace ph
