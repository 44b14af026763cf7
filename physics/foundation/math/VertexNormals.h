#pragma once

#include <span>

#include "physics/foundation/math/SimpleTriangleMesh.h"

namespace ph {

/// The angle of a triangle at its corner 0, 1 or 2, in radians.
float PhTriangleVertexAngle(const PhTriangle& triangle, int corner);

/// Fills one unit normal per vertex: the mean of the faces around it, weighted by their angles there. A vertex of no
/// face gets +y. The normals oppose `PhTriangle::scaledNormal` unless the mesh has `kFlipNormals`.
/// False, with nothing written, when the mesh is empty or `normals` is too short.
bool PhSmoothVertexNormals(const PhSimpleTriangleMesh& mesh, std::span<PhVec3> normals);

}  // namespace ph
