/*
 * Exercises the data a triangle mesh derives from its triangles: concurrent first requests must
 * agree on one copy, and a new load must discard the old. A load that fails must leave the mesh as
 * it was. The last test checks the raw array views and a round trip through a description.
 */
#include <gmock/gmock.h>

#include <thread>

#include "tests/physics/support/CookedMeshes.h"

namespace ph::test {
namespace {

TEST(TriangleMesh, ThreadsThatAskAtOnceShareTheDerivedData) {
    const auto mesh = makeTriangleMesh(sphereMesh(1, 16, 16));
    std::array<std::array<const void*, 3>, 4> seen{};
    {
        // The inner scope joins the threads before the answers are read. Each thread writes its
        // own element, so the array needs no lock.
        std::vector<std::jthread> threads;
        for (auto& answers : seen) {
            threads.emplace_back(
                [&] { answers = {mesh->getVertexNormals().data(), mesh->getEdgeList(), mesh->getAdjacencies()}; });
        }
    }
    EXPECT_THAT(seen[0], testing::Each(testing::NotNull()));
    EXPECT_THAT(seen, testing::Each(seen[0]));
    // On a unit sphere around the origin a vertex's position is also its outward normal.
    EXPECT_GT(dot(mesh->getVertexNormals()[7], mesh->getVertices()[7]), 0.99f) << "normals point outward";
}

TEST(TriangleMesh, ALoadReplacesEverythingOrNothing) {
    const auto mesh = makeTriangleMesh(boxMesh(PhVec3(1)));
    // Derives the edge list before loading, so that a stale one would show up below as 18 edges
    // instead of 5.
    ASSERT_EQ(mesh->getEdgeList()->getEdges().size(), 18u);

    MemoryStream floor = cookTriangles(gridMesh(1));
    MemoryStream cut(floor.getBytes().first(floor.getBytes().size() - 1));
    EXPECT_FALSE(mesh->load(cut));
    EXPECT_EQ(mesh->getTriangleCount(), 12u);

    ASSERT_TRUE(mesh->load(floor));
    EXPECT_EQ(mesh->getEdgeList()->getEdges().size(), 5u);
    EXPECT_EQ(mesh->getModel().GetMesh()->GetTriangle(1).verts[2], mesh->getTriangle(1).verts[2]);
    // An open floor encloses no volume.
    EXPECT_FALSE(mesh->getMassInformation());
    EXPECT_EQ(mesh->getTriangleMaterial(0), 0xffff);
}

TEST(TriangleMesh, DescribesItself) {
    const auto mesh = makeTriangleMesh(icosahedron(1));
    const PhInternalArrayView remap = mesh->getInternalArray(0, PhInternalArray::kTriangleRemap);
    EXPECT_EQ(remap.count, 20u);
    EXPECT_EQ(static_cast<const uint32_t*>(remap.base)[5], mesh->getOriginalIndex(5));
    EXPECT_EQ(mesh->getInternalArray(0, PhInternalArray::kNormals).count, 12u);
    EXPECT_EQ(mesh->getInternalArray(0, PhInternalArray::kHullVertices).format, PhInternalFormat::kNoData);
    // The volume of an icosahedron with circumradius 1, at density 1.
    EXPECT_NEAR(makeTriangleMesh(mesh->saveToDesc())->getMassInformation()->mass, 2.53615f, 1e-4f);
}

}  // namespace
}  // namespace ph::test
