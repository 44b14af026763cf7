#include <gmock/gmock.h>

#include "physics/geo/BlockArray.h"
#include "physics/spatial/HybridModel.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using namespace Spatial;

/// Nine triangles in the plane z = 0, each in its own unit square along the x axis.
class Strip : public testing::Test {
protected:
    Strip() {
        for (uint32_t i = 0; i < 9; ++i) {
            const auto x = static_cast<float>(i);
            vertices.insert(vertices.end(), {{x, 0, 0}, {x + 1, 0, 0}, {x + 0.5f, 1, 0}});
            triangles.push_back({3 * i, 3 * i + 1, 3 * i + 2});
        }
        mesh = {triangles, vertices};
    }

    std::vector<PhVec3> vertices;
    std::vector<TriangleIndices> triangles;
    MeshInterface mesh;
};

TEST_F(Strip, AHybridModelSavesTheseBytes) {
    HybridModel model;
    GeoBlockArray stream;
    ASSERT_TRUE(model.Build(mesh, {.layout = {.quantized = false}, .allowRemap = true}));
    ASSERT_TRUE(model.Save(stream, std::endian::big));

    // clang-format off
    const uint8_t expected[] = {
        'O', 'P', 'C', 0,  0, 0, 0, 1,  0, 0, 0, 2,                // big-endian, version 1, no-leaf floats
        0, 0, 0, 1,                                                // one node
        0x40, 0x90, 0, 0,  0x3F, 0, 0, 0,  0, 0, 0, 0,             // its centre (4.5, 0.5, 0)
        0x40, 0x90, 0, 0,  0x3F, 0, 0, 0,  0, 0, 0, 0,             // its extents, the same
        0xC0, 0, 0, 0,  0, 0, 0, 0,                                // leaves 0 and 1, nothing below
        'H', 'B', 'M', 0,  0, 0, 0, 0,                             // version 0
        0, 0, 0, 2,  0, 0, 0, 0x44,  0x03, 0x44,                   // two leaves: 4 triangles from 0, 5 from 4
        0, 0, 0, 0};                                               // no index array
    // clang-format on
    EXPECT_THAT(stream.GetBytes(), testing::ElementsAreArray(std::as_bytes(std::span(expected))));
}

TEST_F(Strip, TheOwnerLearnsTheNewOrderAndMayMoveTheTrianglesItself) {
    for (const bool letsTheModelMoveThem : {true, false}) {
        const std::vector<TriangleIndices> before = triangles;
        std::vector<uint32_t> order;
        mesh.onRemap = [&](std::span<const uint32_t> permutation) {
            EXPECT_EQ(triangles, before);
            order.assign(permutation.begin(), permutation.end());
            return letsTheModelMoveThem;
        };
        ASSERT_TRUE(HybridModel().Build(mesh, {.allowRemap = true}));

        ASSERT_THAT(order, testing::UnorderedElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8));
        EXPECT_FALSE(std::ranges::is_sorted(order));
        for (size_t k = 0; k < order.size(); ++k) EXPECT_EQ(triangles[k], before[letsTheModelMoveThem ? order[k] : k]);
        std::ranges::copy(before, triangles.begin());
    }
}

TEST_F(Strip, TheSourceTreeStaysOnlyOnRequestAndDegenerateTrianglesAreCounted) {
    for (const bool keep : {true, false}) {
        Model model;
        ASSERT_TRUE(model.Build(mesh, {.keepSourceTree = keep}));
        EXPECT_EQ(model.GetSourceTree() ? model.GetSourceTree()->GetNodes().size() : 0, keep ? 17u : 0u);
    }
    triangles[2] = {1, 5, 1};
    triangles[3] = {1, 5, 5};
    EXPECT_EQ(mesh.CountDegenerates(), 2u);
}

TEST_F(Strip, APlainModelRefusesLeavesOfSeveralTriangles) {
    LoggingFoundation log;
    Model model;
    EXPECT_FALSE(model.Build(mesh, {.tree = {.limit = 2}}));
    EXPECT_EQ(model.GetMesh(), nullptr);
    EXPECT_THAT(log.take(), testing::ElementsAre(
                                Report{PhErrorCode::kInvalidOperation,
                                       "COLLISION TREE WARNING: supports complete trees only! Use mLimit = 1.\n"}));
}

}  // namespace
}  // namespace ph::test
