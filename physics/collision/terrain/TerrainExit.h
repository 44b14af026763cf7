#pragma once

#include <span>

#include "physics/collision/ContactWriter.h"
#include "physics/collision/GroundExit.h"
#include "physics/mesh/triangle/TriangleMesh.h"

// All is in the frame of a mesh that was cooked as a height field.

namespace ph {

/// The unit vector that points away from the solid.
inline PhVec3 GetHeightFieldModeUp(const HeightFieldMode& mode) {
    return PhVec3::unitAxis(mode.axis) * (mode.solidAbove ? -1.0f : 1.0f);
}

/// Whether a wall hangs from the edge that runs from a triangle's vertex k to the next: it has no other triangle.
bool isWallEdge(const TriangleMesh& mesh, uint32_t triangle, int k);

/// Takes from a normal the part that leans over the triangles at the edge from a triangle's vertex k to the next.
PhVec3 clampNormalAtEdge(const TriangleMesh& mesh, uint32_t triangle, int k, PhVec3 normal);

/// For a ball whose centre is beside the ground: the contact with the nearest wall, if it reaches that.
void addNearestWall(const PhSphere& ball, const TriangleMesh& mesh, std::span<const uint32_t> triangles,
                    ContactWriter& contacts);

/// See `ExitSearch`. The way out leads past one of `triangles`.
std::optional<GroundExit> findShorterExit(const TriangleMesh& mesh, std::span<const uint32_t> triangles,
                                          const PhVec3& point, float lift, float reach);

}  // namespace ph
