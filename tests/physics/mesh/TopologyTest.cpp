/*
 * Builds edge lists and adjacencies for meshes small enough to number by hand, and checks the
 * links between faces and edges, which edges and vertices count as active, and the refusal of an
 * edge with three triangles. Most cases start from hinge(), whose angle decides whether the shared
 * edge is flat, convex or concave.
 */
#include <gmock/gmock.h>

#include "physics/mesh/topology/Adjacencies.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using testing::ElementsAre;

/// Two triangles on the edge (1, 2), the second turned down by `angle`.
MeshData hinge(float angle) {
    // Both triangles are wound to face up at angle 0 and run along the shared edge in opposite
    // directions. A positive angle therefore makes it convex, a negative one concave.
    return {{{-1, 0, 0}, {0, 0, 1}, {0, 0, -1}, {std::cos(angle), -std::sin(angle), 0}}, {{0, 1, 2}, {2, 1, 3}}};
}

TEST(EdgeList, NumbersEdgesByTheirVerticesAndLinksThemBothWays) {
    const EdgeList list = EdgeList::Build(hinge(0).triangles).value();
    using Edge = EdgeList::Edge;
    EXPECT_THAT(list.getEdges(), ElementsAre(Edge{0, 1}, Edge{0, 2}, Edge{1, 2}, Edge{1, 3}, Edge{2, 3}));
    EXPECT_THAT(list.getFacesOfEdge(2), ElementsAre(0, 1));
    EXPECT_THAT(list.getFacesOfEdge(4), ElementsAre(1));
    // Link k belongs to the edge from corner k to the next: triangle {2, 1, 3} gives (2, 1), (1,
    // 3), (3, 2), which are edges 2, 3 and 4.
    const auto [first, second, third] = list.getFaceLinks(1);
    EXPECT_THAT((std::array<uint32_t, 3>{first.edge, second.edge, third.edge}), ElementsAre(2, 3, 4));
}

TEST(EdgeList, AnInnerEdgeIsActiveOnlyWhenConvexByMoreThanTheAngle) {
    // The threshold lies between 0.09 and 0.11 radians.
    for (const auto& [angle, active] :
         {std::pair{0.0f, false}, {0.09f, false}, {0.11f, true}, {3.0f, true}, {-1.0f, false}}) {
        const MeshData mesh = hinge(angle);
        const EdgeList list = EdgeList::Build(mesh.triangles, mesh.vertices).value();
        EXPECT_EQ(bool{list.getFaceLinks(0)[1].edgeActive != 0}, active) << angle;
        EXPECT_TRUE(list.getEdges()[0].active) << "a boundary edge";

        // Slots are numbered differently here: edge (1, 2) is slot 2, while in the edge list it is
        // link 1.
        const Adjacencies::Link link = Adjacencies::CreateDatabase(mesh.triangles, mesh.vertices)->getFaceLinks(0)[2];
        EXPECT_EQ(link.active != 0, active) << angle;
    }
}

TEST(EdgeList, TheMiddleOfAFloorIsItsOnlyInactiveVertex) {
    const MeshData floor = gridMesh(2);
    const EdgeList list = EdgeList::Build(floor.triangles, floor.vertices).value();
    for (uint32_t face = 0; face < 8; ++face) {
        // Vertex 4 is the centre of the 3 by 3 grid. It touches only flat inner edges, while the
        // other eight lie on the boundary.
        for (size_t k = 0; k < 3; ++k)
            EXPECT_EQ(list.getFaceLinks(face)[k].vertexActive != 0, floor.triangles[face][k] != 4);
    }
}

TEST(Adjacencies, EveryLinkOfAClosedMeshPointsBack) {
    const Adjacencies adjacencies = Adjacencies::CreateDatabase(icosahedron(1).triangles).value();
    for (uint32_t face = 0; face < 20; ++face) {
        for (const Adjacencies::Link link : adjacencies.getFaceLinks(face)) {
            ASSERT_TRUE(link.hasNeighbour());
            EXPECT_EQ(uint32_t{adjacencies.getFaceLinks(link.face)[link.slot].face}, face);
        }
    }
    EXPECT_FALSE(Adjacencies::CreateDatabase(hinge(0).triangles)->getFaceLinks(0)[0].hasNeighbour());
}

TEST(Adjacencies, RefusesAnEdgeWithThreeTriangles) {
    LoggingFoundation log;
    const TriangleIndices fan[] = {{0, 1, 2}, {1, 0, 3}, {0, 1, 4}};
    EXPECT_FALSE(Adjacencies::CreateDatabase(fan));
    // The second report; another one precedes it.
    EXPECT_EQ(log.take().at(1).message, "Adjacencies::CreateDatabase: can't work on non-manifold meshes.");
}

}  // namespace
}  // namespace ph::test
