/*
 * Finds where a height field's surface ends at holes or the rim, and searches there for ways out.
 * The edge test decides what counts as a wall for both searches. The exit search offers walls
 * first, then solid faces, from one range of cells.
 */
#include "physics/collision/heightfield/HeightFieldWalls.h"

namespace ph {

bool isWallEdge(const LowHeightField& field, uint32_t edge) {
    // A rim edge has a single triangle. Edges around inner holes have two, so the flag leaves
    // their walls standing.
    const bool isOnRim = field.getEdgeTriangles(edge).size() < 2;
    return field.isBoundaryEdge(edge) && !(isOnRim && field.getDesc().flags.has(LowHeightFieldFlag::kNoBoundaryEdges));
}

std::optional<PhVec3> findWayOffWall(const LowHeightField& field, uint32_t vertex) {
    PhVec3 outward;
    bool hasWall = false;
    for (const uint32_t edge : field.getVertexEdges(vertex)) {
        hasWall |= isWallEdge(field, edge);
        for (const uint32_t triangle : field.getEdgeTriangles(edge)) {
            // Each triangle is met through two edges, which changes only the length.
            if (field.isSolid(triangle)) outward += field.getVertex(vertex) - field.getTriangle(triangle).centroid();
        }
    }
    return hasWall ? std::optional(multiply(outward, {1, 0, 1})) : std::nullopt;
}

std::optional<GroundExit> findShorterExit(const LowHeightField& field, const PhVec3& point, float lift, float reach) {
    ExitSearch search(point, field.toFreeSide(kAxisY), lift, reach);
    const GridRange range = field.getRangeUnder(search.bounds());
    forEachWall(field, range,
                [&](uint32_t edge, uint32_t triangle) { search.offerWall(field.getEdgeSegment(edge), triangle); });
    range.forEachCell([&](uint32_t row, uint32_t column) {
        const uint32_t first = 2 * field.vertexAt(row, column);
        for (const uint32_t triangle : {first, first + 1}) {
            if (field.isSolid(triangle)) search.offerFace(field.getTriangle(triangle), triangle);
        }
    });
    return search.result();
}

}  // namespace ph
