/*
 * Checks how a collision skeleton is built from a mesh, which inputs it refuses, and how it is
 * stored as bytes and read back. Triangles refer to shared edges, and edges to vertices, so
 * loading has to check both kinds of index. A failed build or load leaves an empty skeleton, which
 * takes 8 bytes for its two lengths.
 */
#include <cstring>

#include "physics/collision/ccd/SourceCCDSkeleton.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/ReportLog.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

SourceCCDSkeleton build(const MeshData& data) {
    SourceCCDSkeleton skeleton;
    EXPECT_TRUE(skeleton.build(data.triangleDesc()));
    return skeleton;
}

std::vector<std::byte> save(const SourceCCDSkeleton& skeleton) {
    std::vector<std::byte> bytes(skeleton.getDataSize());
    EXPECT_EQ(skeleton.save(bytes), bytes.size());
    return bytes;
}

const MeshData kTriangle{{{0, 0, 1}, {1, 0, 1}, {0, 1, 1}}, {{0, 1, 2}}};

TEST(CCDSkeleton, EdgeNormalsPointOutBetweenTheTrianglesBesideThem) {
    const std::vector<PhVec3> vertices{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, -1}};
    // The edge from 0 to 1 gets the normalized sum of its triangles' normals: +z and -y give (0,
    // -1, 1). On the blade they cancel, and the result points away from the third vertex instead.
    // The degenerate triangle is also dropped, so triangle 0 remains {0, 1, 2}.
    const std::pair<std::vector<TriangleIndices>, PhVec3> cases[] = {
        {{{0, 1, 2}}, kAxisZ},                                         // open
        {{{0, 1, 2}, {1, 0, 3}}, PhVec3(0, -1, 1).unit()},             // a right angle
        {{{0, 1, 2}, {1, 0, 2}}, -kAxisY},                             // a blade
        {{{0, 0, 1}, {0, 1, 2}, {1, 0, 3}}, PhVec3(0, -1, 1).unit()},  // a degenerate triangle has no say
    };
    for (const auto& [triangles, normal] : cases) {
        const SourceCCDSkeleton skeleton = build({vertices, triangles});
        ASSERT_EQ(skeleton.getEdges()[0].higher, 1u);
        EXPECT_THAT(skeleton.getEdges()[0].normal, IsNear(normal));
        EXPECT_EQ(skeleton.getTriangleData().getIndices(0), (TriangleIndices{0, 1, 2}));
    }
}

TEST(CCDSkeleton, TakesUpTo256EdgesAndOnlyIndicesInRange) {
    LoggingFoundation log;
    MeshData strip{std::vector<PhVec3>(200)};
    for (uint32_t i = 0; i < 125; ++i) strip.triangles.push_back({i, i + 1, i + 2});  // 251 edges
    // The first adds two edges, as 0-1 exists already, and the second adds three: 251 + 5 = 256.
    strip.triangles.insert(strip.triangles.end(), {{0, 1, 150}, {160, 161, 162}});
    SourceCCDSkeleton skeleton = build(strip);
    EXPECT_EQ(skeleton.getEdges().size(), 256u);

    const std::pair<TriangleIndices, const char*> cases[] = {{{0, 1, 3}, "CCD skeletons must have <= 256 edges!"},
                                                             {{0, 1, 200}, "CCD skeleton: vertex index out of range!"}};
    for (const auto& [triangle, message] : cases) {
        // The triangles pile up. {0, 1, 3} adds just the edge 0-3, the 257th; it is still there in
        // the second round, where the index error must nevertheless be the only report.
        strip.triangles.push_back(triangle);
        EXPECT_FALSE(skeleton.build(strip.triangleDesc()));
        EXPECT_THAT(log.take(), testing::ElementsAre(Report{PhErrorCode::kInvalidParameter, message}));
        EXPECT_EQ(skeleton.getDataSize(), 8u);
    }
}

TEST(CCDSkeleton, IsStoredAsTwoLengthsThenTrianglesEdgesAndVertices) {
    const std::vector<std::byte> bytes = save(build(kTriangle));
    std::array<uint32_t, 33> words;
    ASSERT_EQ(bytes.size(), sizeof(words));
    std::memcpy(words.data(), bytes.data(), bytes.size());
    constexpr uint32_t kOne = 0x3F800000;
    constexpr uint32_t kMinusOne = 0xBF800000;
    // The second length includes the first: 28 bytes of triangles and 3 * 20 of edges make 88,
    // where the vertices begin. A triangle holds its plane and three edge numbers; the top bit in
    // 0x80000001 says that edge 1 is followed backwards, from vertex 2 to 0.
    EXPECT_THAT(words, testing::ElementsAreArray<uint32_t>({28, 88,                                        // lengths
                                                            0,  0,  kOne, kMinusOne, 0, 2,    0x80000001,  // triangle
                                                            0,  0,  kOne, 0,         1, 0,    0,          kOne, 0,
                                                            2,  0,  0,    kOne,      1, 2,  // edges
                                                            0,  0,  kOne, kOne,      0, kOne, 0,          kOne, kOne}));

    SourceCCDSkeleton loaded;
    ASSERT_TRUE(loaded.load(bytes));
    EXPECT_EQ(save(loaded), bytes);
    EXPECT_EQ(loaded.getTriangleData().getIndices(0), kTriangle.triangles[0]);
    EXPECT_EQ(loaded.save(std::as_writable_bytes(std::span(words)).subspan(1)), 0u);
}

TEST(CCDSkeleton, RefusesStoredDataThatIsCutOrPointsOutside) {
    const std::vector<std::byte> sound = save(build(kTriangle));
    SourceCCDSkeleton skeleton;
    for (size_t size = 0; size < sound.size(); ++size) EXPECT_FALSE(skeleton.load({sound.data(), size})) << size;

    // Pairs of a word's position and its new value. 27 and 87 cut an element, 112 exceeds the
    // second length, and 0xFFFFFFF8 wraps to 0 when 8 is added in 32 bits. The last three name an
    // edge or a vertex beyond 2.
    const std::pair<size_t, uint32_t> damage[] = {{0, 27},         {0, 112}, {1, 87},         {1, 0xFFFFFFF8},
                                                  {8, 0x80000003}, {12, 3},  {13, 0x01000001}};
    for (const auto& [word, value] : damage) {
        std::vector<std::byte> bytes = sound;
        std::memcpy(&bytes[4 * word], &value, sizeof(value));
        EXPECT_FALSE(skeleton.load(bytes)) << word;
        EXPECT_EQ(skeleton.getDataSize(), 8u);
    }
}

}  // namespace
}  // namespace ph::test
