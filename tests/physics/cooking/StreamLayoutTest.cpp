// The stored formats, walked by a parser that shares no code with the loaders.

#include <gmock/gmock.h>

#include "tests/physics/support/CookedMeshes.h"

namespace ph::test {
namespace {

// Reads a cooked stream from front to back. It has its own copy of the bytes, so the stream can
// still be loaded afterwards. Reading past the end throws through at(), but skip() checks nothing,
// and a wrong size shows at a later read or in atEnd().
class Walker {
public:
    Walker(const MemoryStream& stream, bool isBigEndian)
        : bytes(stream.getBytes().begin(), stream.getBytes().end()), bigEndian(isBigEndian) {}

    // Takes at most four bytes. The bytes 01 02 give 0x0102 in big endian order and 0x0201 in
    // little endian order.
    uint32_t number(size_t size = 4) {
        uint32_t value = 0;
        for (size_t i = 0; i < size; ++i)
            value |= std::to_integer<uint32_t>(bytes.at(position++)) << 8 * (bigEndian ? size - 1 - i : i);
        return value;
    }

    float real() { return std::bit_cast<float>(number()); }
    void skip(size_t size) { position += size; }
    bool atEnd() const { return position == bytes.size(); }

    /// Returns the largest index.
    uint32_t skipIndices(size_t count) {
        // The largest index is stored first and sets the width of those that follow: one byte up
        // to 255, two up to 65535, otherwise four.
        const uint32_t largest = number();
        skip(count * (largest < 256 ? 1 : (largest < 65536 ? 2 : 4)));
        return largest;
    }

    void expectHeader(const std::string& magic, const std::string& id, uint32_t version) {
        std::string letters;
        while (letters.size() < 8) letters += static_cast<char>(number(1));
        // Three letters, a mark for the byte order and four more letters are read one byte at a
        // time, so they do not depend on that order. The version after them does.
        EXPECT_EQ(letters, magic + (bigEndian ? '\0' : '\1') + id);
        EXPECT_EQ(number(), version) << id;
    }

private:
    std::vector<std::byte> bytes;
    bool bigEndian;
    size_t position = 0;
};

// Checks the hull section and leaves the walker behind it. A failed ASSERT ends just this
// function, so the caller carries on from the wrong position.
void walkHull(Walker& walker, uint32_t vertices, bool fullPrecision) {
    const size_t normalSize = fullPrecision ? 12 : 2;
    walker.expectHeader("ICE", "CVHL", 5);
    ASSERT_EQ(walker.number(), vertices);
    // Each declarator is a full expression, so these reads happen from left to right.
    const uint32_t triangles = walker.number(), edges = walker.number(), polygons = walker.number();
    // The unsigned difference may wrap but comes back: 32 - 90 + 60 is 2.
    ASSERT_EQ(vertices - edges + polygons, 2u);
    EXPECT_EQ(walker.number(), 2 * edges);
    EXPECT_EQ(walker.number(), 2 * edges);
    walker.skip(12 * vertices);
    EXPECT_EQ(walker.skipIndices(3 * triangles), vertices - 1);
    EXPECT_EQ(walker.number(2), fullPrecision);
    walker.skip(normalSize * vertices + 12);

    for (uint32_t polygon = 0, corner = 0; polygon < polygons; ++polygon) {
        const uint32_t size = walker.number(2);
        EXPECT_EQ(walker.number(2), 0u);
        // The polygons' corners lie in one run, and corner counts those already passed. Among
        // triangles the third polygon starts at 6, and its second offset is 12.
        EXPECT_EQ(walker.number(), corner);
        EXPECT_EQ(walker.number(), 2 * corner);
        walker.skip(12);
        const float d = walker.real();
        EXPECT_LT(walker.real(), 0);
        EXPECT_EQ(walker.real(), -d);
        corner += size;
    }
    walker.skip(2 * edges);
    EXPECT_EQ(walker.skipIndices(2 * edges), edges - 1);
    walker.skip(8 + 2 * edges + normalSize * edges);
    for (const uint32_t largest : {0u, 2u, 2 * edges - 2}) EXPECT_EQ(walker.skipIndices(edges), largest);
    walker.skip(2 * edges);
}

TEST(StreamLayout, OfAConvexMesh) {
    struct Case {
        uint32_t vertices;
        uint32_t platform;
        bool fullPrecision;
    };
    // Platforms 0 and 5 are little endian, 2 and 9 big endian, and each order meets both kinds of
    // normals. Hulls of 32 and 33 vertices stand on either side of the limit above which a further
    // section follows.
    for (const auto [vertices, platform, fullPrecision] :
         {Case{32, 0, false}, {33, 5, true}, {33, 2, false}, {32, 9, true}}) {
        const MeshData data = sphereMesh(1, 2, vertices - 2);
        ConvexMeshCookDesc desc = data.convexDesc();
        desc.flags.set(PhConvexFlag::kFullPrecisionNormals, fullPrecision);
        MemoryStream stream = cookConvex(desc, {.targetPlatform = platform});

        Walker walker(stream, platform != 0 && platform != 5);
        walker.expectHeader("NXS", "CVXM", 3);
        EXPECT_EQ(walker.number(), 0u);
        walker.expectHeader("ICE", "CLHL", 0);
        walkHull(walker, vertices, fullPrecision);
        walker.expectHeader("ICE", "VALE", 2);
        EXPECT_EQ(walker.number(), vertices);
        const uint32_t neighbours = walker.number();
        EXPECT_EQ(walker.skipIndices(vertices), vertices - 2);
        walker.skip(neighbours);
        walker.skip(walker.number());  // The tree.
        EXPECT_EQ(walker.real(), 0x1p-22f);
        walker.skip(4 * (4 + 6 + 13));
        if (vertices > 32) {
            walker.expectHeader("ICE", "SUPM", 0);
            walker.expectHeader("ICE", "GAUS", 0);
            EXPECT_EQ(walker.number(), 16u);
            EXPECT_EQ(walker.number(), 1536u);
            walker.skip(2 * 1536);
        }
        EXPECT_TRUE(walker.atEnd());

        // A stream in either byte order must load to the same values as a mesh cooked for this
        // machine, down to the last bit of the edge normals.
        ConvexMesh loaded;
        ASSERT_TRUE(loaded.load(stream));
        const auto native = makeConvexMesh(desc);
        EXPECT_TRUE(std::ranges::equal(loaded.getVertices(), native->getVertices()));
        EXPECT_TRUE(std::ranges::equal(loaded.getHull().edges, native->getHull().edges, {}, &HullEdge::normal,
                                       &HullEdge::normal));
    }
}

/// Returns the bytes that each vertex index takes.
size_t walkTriangleMesh(Walker walker, const MeshData& data) {
    const size_t triangles = data.triangles.size();
    walker.expectHeader("NXS", "MESH", 1);
    const uint32_t flags = walker.number();
    EXPECT_EQ(flags & 7, 2u);
    EXPECT_EQ(walker.real(), 0.001f);
    EXPECT_EQ(walker.number(), 255u);
    EXPECT_EQ(walker.real(), 0);
    // Both counts must equal those of the input, so the data may hold nothing that cooking would
    // weld or drop.
    EXPECT_EQ(walker.number(), data.vertices.size());
    EXPECT_EQ(walker.number(), triangles);
    const size_t indexSize = (flags & 8) != 0 ? 1 : ((flags & 16) != 0 ? 2 : 4);
    walker.skip(12 * data.vertices.size() + 3 * triangles * indexSize);
    EXPECT_EQ(walker.skipIndices(triangles), triangles - 1);
    EXPECT_GT(walker.number(), 0u);
    EXPECT_LT(walker.number(), 256u);
    walker.skip(2 * triangles + triangles);
    walker.skip(walker.number());  // The tree.
    walker.skip(4 * (1 + 4 + 6));
    EXPECT_EQ(walker.real(), -1);
    EXPECT_EQ(walker.number(), triangles);
    walker.skip(triangles);
    EXPECT_TRUE(walker.atEnd());
    return indexSize;
}

TEST(StreamLayout, OfATriangleMeshHasIndicesAsNarrowAsTheLargestAllows) {
    struct Case {
        uint32_t largestIndex;
        size_t indexSize;
        uint32_t platform;
    };
    // 255 is the last index to fit one byte, 256 the first to need two and 65536 the first to need
    // four.
    for (const auto [largestIndex, indexSize, platform] : {Case{255, 1, 0}, {256, 2, 2}, {65536, 4, 0}}) {
        // Loose triangles take the fewest for so many vertices. A strip uses up the last ones.
        MeshData data;
        for (uint32_t index = 0; index <= largestIndex; ++index) {
            data.vertices.emplace_back(static_cast<float>(index), 0, static_cast<float>(index % 3 == 1));
            // Whole triples up to 255 end at 254, so the triangle 253 254 255 brings the last
            // vertex into use. Left unused, it could be dropped, and the largest index would
            // shrink.
            if (index % 3 == 2 || (index + 2 > largestIndex && index >= 2))
                data.triangles.push_back({index - 2, index - 1, index});
        }
        MemoryStream stream = cookTriangles(data.triangleDesc(), {.targetPlatform = platform});
        EXPECT_EQ(walkTriangleMesh(Walker(stream, platform != 0), data), indexSize);

        TriangleMesh loaded;
        ASSERT_TRUE(loaded.load(stream));
        // Cooking may reorder triangles, so the ninth is compared with the original that it names.
        EXPECT_EQ(loaded.getTriangle(9).verts[1], data.triangle(loaded.getOriginalIndex(9)).verts[1]);
    }
}

}  // namespace
}  // namespace ph::test
