/*
 * Tells the open edges of a height-field mesh from the shared ones, and uses them to find the wall
 * nearest to a ball or a way out for a point. Both searches loop over candidate triangles picked
 * by the caller, so a wall on a triangle left out is not seen. They read the up direction from the
 * height field mode, which must be present.
 */
#include "physics/collision/terrain/TerrainExit.h"

#include "physics/collision/mesh/TriangleFeatures.h"

namespace ph {

bool isWallEdge(const TriangleMesh& mesh, uint32_t triangle, int k) {
    const EdgeList* edges = mesh.getEdgeList();
    // Without an edge list no edge counts as a wall.
    return edges != nullptr && edges->getFacesOfEdge(edges->getFaceLinks(triangle)[k].edge).size() == 1;
}

PhVec3 clampNormalAtEdge(const TriangleMesh& mesh, uint32_t triangle, int k, PhVec3 normal) {
    const EdgeList* edges = mesh.getEdgeList();
    if (edges == nullptr) return normal;
    const uint32_t index = edges->getFaceLinks(triangle)[k].edge;
    const EdgeList::Edge& edge = edges->getEdges()[index];
    const PhVec3 origin = mesh.getVertices()[edge.ref0];
    const PhVec3 along = (mesh.getVertices()[edge.ref1] - origin).unit();
    for (const uint32_t face : edges->getFacesOfEdge(index)) {
        const PhVec3 toThird = mesh.getVertices()[oppositeVertex(mesh.getTriangles()[face], edge)] - origin;
        const PhVec3 way = (toThird - along * dot(toThird, along)).unit();
        // Only a lean toward the face is removed: normal (0.6, 0.8, 0) with way (1, 0, 0) becomes
        // (0, 0.8, 0). The result is not brought back to length 1.
        normal -= way * std::max(dot(normal, way), 0.0f);
    }
    return normal;
}

void addNearestWall(const PhSphere& ball, const TriangleMesh& mesh, std::span<const uint32_t> triangles,
                    ContactWriter& contacts) {
    const PhVec3 up = GetHeightFieldModeUp(*mesh.getHeightFieldMode());
    PhVec3 nearest;
    float distance = ball.radius;
    uint32_t touched = 0;
    for (const uint32_t index : triangles) {
        for (int k = 0; k < 3; ++k) {
            const auto way = findWayToWall(triangleEdge(mesh.getTriangle(index), k), up, ball.center);
            // The bound shrinks with each hit: with radius 1, walls at 0.8 and then 0.5 leave 0.5.
            // A zero offset is skipped because it gives no direction for the normal.
            if (!way || way->offset.lengthSquared() >= square(distance) || way->offset.isZero()) continue;
            if (!isWallEdge(mesh, index, k)) continue;
            nearest = way->offset;
            distance = nearest.length();
            touched = index;
        }
    }
    if (distance < ball.radius) contacts.addRound(ball, -nearest / distance, distance, touched);
}

std::optional<GroundExit> findShorterExit(const TriangleMesh& mesh, std::span<const uint32_t> triangles,
                                          const PhVec3& point, float lift, float reach) {
    ExitSearch search(point, GetHeightFieldModeUp(*mesh.getHeightFieldMode()), lift, reach);
    for (const uint32_t index : triangles) {
        const PhTriangle triangle = mesh.getTriangle(index);
        search.offerFace(triangle, index);
        for (int k = 0; k < 3; ++k) {
            if (isWallEdge(mesh, index, k)) search.offerWall(triangleEdge(triangle, k), index);
        }
    }
    return search.result();
}

}  // namespace ph
