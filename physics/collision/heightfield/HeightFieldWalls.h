#pragma once

#include "physics/collision/GroundExit.h"
#include "physics/collision/heightfield/LowHeightField.h"

namespace ph {

/// Whether a wall hangs from the edge.
bool isWallEdge(const LowHeightField& field, uint32_t edge);

/// The level direction, of any length, that leads away from the solid triangles around a vertex; nothing if no wall
/// hangs from its edges.
std::optional<PhVec3> findWayOffWall(const LowHeightField& field, uint32_t vertex);

/// See `ExitSearch`.
std::optional<GroundExit> findShorterExit(const LowHeightField& field, const PhVec3& point, float lift, float reach);

/// Calls `visit(edge, triangle)` for the edges of the range's cells from which a wall hangs, with the solid triangle
/// behind it.
template <typename Visit>
void forEachWall(const LowHeightField& field, const GridRange& range, const Visit& visit) {
    range.forEachCell([&](uint32_t row, uint32_t column) {
        const uint32_t first = 2 * field.vertexAt(row, column);
        for (const uint32_t triangle : {first, first + 1}) {
            if (!field.isSolid(triangle)) continue;
            for (const uint32_t edge : field.getTriangleEdges(triangle)) {
                if (isWallEdge(field, edge)) visit(edge, triangle);
            }
        }
    });
}

}  // namespace ph
