/*
 * Writes meshes to bytes, reads them into new meshes and compares the two, with and without
 * compression. It also pins the exact layout of a small mesh and patches single bytes of a written
 * one to check that loading repairs or refuses bad data. The random source has a fixed seed, so a
 * failure repeats with the same mesh.
 */
#include <gmock/gmock.h>

#include "base/math/XorshiftRandom.h"
#include "engine/assets/TransferUtility.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshClasses.h"
#include "tests/base/MathMatchers.h"
#include "tests/support/TestEngine.h"

namespace vexil {
namespace {

using Bytes = std::vector<uint8_t>;

class MeshStorage : public testing::Test {
protected:
    static Bytes Write(Mesh& source) {
        Bytes bytes;
        WriteObjectToVector(source, bytes);
        return bytes;
    }

    static Mesh& Read(const Bytes& bytes) {
        Mesh& result = CreateObject<Mesh>();
        ReadObjectFromVector(result, bytes);
        return result;
    }

    /// Gives the mesh every channel.
    void FillAtRandom(size_t vertexCount) {
        // Calls `make` once per vertex; the element type follows from what it returns.
        const auto generate = [&](auto make) {
            std::vector<decltype(make())> values(vertexCount);
            std::ranges::generate(values, make);
            return values;
        };
        const auto makeUV = [&] { return Vector2f{random.RangeFloat(-3, 3), random.NextFloat()}; };
        // The vertices come first, because they set the count that the other channels and the
        // indices are checked against.
        mesh.SetVertices(generate([&] { return random.InsideUnitSphere() * 50; }));
        mesh.SetNormals(generate([&] { return random.OnUnitSphere(); }));
        mesh.SetUV(generate(makeUV));
        mesh.SetUV1(generate(makeUV));
        // (0.6, 0, -0.8) has length 1, and the fourth component is a random sign.
        mesh.SetTangents(generate([&] { return Vector4f{0.6f, 0, -0.8f, random.Next() % 2 ? 1.0f : -1.0f}; }));
        mesh.SetColors(std::vector(vertexCount, ColorRGBA32{1, 2, 3, 4}));
        mesh.SetSkin(std::vector(vertexCount, BoneInfluence{{0.5f, 0.5f, 0, 0}, {1, 0, 0, 0}}));
        mesh.SetBindPoses(std::vector(2, Matrix4x4f().SetTranslate({1, 2, 3})));
        // Yields as many indices as there are vertices, so `vertexCount` must be a multiple of 3
        // and above zero.
        mesh.SetTriangles(generate([&] { return static_cast<uint32_t>(random.Next() % vertexCount); }));
    }

    TestEngine engine{UseMeshClasses};
    XorshiftRandom random{7};
    Mesh& mesh = CreateObject<Mesh>();
};

TEST_F(MeshStorage, APlainTriangleHasTheDocumentedBytes) {
    mesh.SetName("Tri");
    mesh.SetVertices(std::array<Vector3f, 3>{{{0, 0, 0}, {2, 0, 0}, {0, 4, 0}}});
    mesh.SetTriangles(std::array{2u, 1u, 0u});

    Bytes expected;
    const auto add = [&](auto... words) {
        // Floats and integers alike are taken as 32-bit patterns and stored with the lowest byte
        // first.
        for (const uint32_t word : {std::bit_cast<uint32_t>(words)...}) {
            for (int shift = 0; shift < 32; shift += 8) expected.push_back(word >> shift & 0xFF);
        }
    };
    // Centre, then half size: the points span 0 to 2 in x and 0 to 4 in y, which gives (1, 2, 0)
    // for both.
    const auto addBounds = [&] { add(1.0f, 2.0f, 0.0f, 1.0f, 2.0f, 0.0f); };
    // The length is followed by the text "Tri" and one zero byte that fills the word.
    add(3, 0x00697254, 1);     // Name, 16-bit indices.
    // The count of sub-meshes comes first; the last two words are the first vertex and the vertex
    // count.
    add(1, 0, 3, 0, 1, 0, 3);  // One sub-mesh.
    addBounds();
    // Indices 2 and 1 share a word with the first in the low half; index 0 and two padding bytes
    // fill the next.
    add(0, 6, 0x00010002, 0);  // No compression, six index bytes and padding.
    add(3, 0.0f, 0.0f, 0.0f, 2.0f, 0.0f, 0.0f, 0.0f, 4.0f, 0.0f);
    // The added bytes are zero: 6 + 25 + 15 = 46 words, or 184 bytes.
    expected.resize(expected.size() + 4 * (6 + 5 * 5 + 5 * 3));  // Six empty arrays and ten empty packed ones.
    addBounds();
    add(0, 3, 2, 1, 0, 3, 0);  // No colours, the collision triangle, its vertex count, usage flags.
    EXPECT_EQ(Write(mesh), expected);
}

TEST_F(MeshStorage, APlainMeshComesBackBitForBit) {
    FillAtRandom(30);
    Mesh& copy = Read(Write(mesh));
    // Compared directly, since a channel that was lost on the first write would be missing from
    // both byte streams below and go unnoticed there.
    EXPECT_EQ(copy.GetGeometry().tangents, mesh.GetGeometry().tangents);
    EXPECT_EQ(Write(copy), Write(mesh));
}

TEST_F(MeshStorage, ACompressedMeshComesBackWithinItsSteps) {
    FillAtRandom(300);
    const size_t plainSize = Write(mesh).size();
    mesh.SetMeshCompression(MeshCompression::kMedium);
    EXPECT_LT(Write(mesh).size(), plainSize / 2);

    const Mesh& copy = Read(Write(mesh));
    const MeshGeometry& before = mesh.GetGeometry();
    const MeshGeometry& after = copy.GetGeometry();
    // Compression may shift positions and directions but must leave indices, colours and bind
    // poses exact.
    ASSERT_EQ(after.indices.bytes, before.indices.bytes);
    EXPECT_EQ(after.colors, before.colors);
    EXPECT_EQ(copy.GetBindPoses(), mesh.GetBindPoses());
    for (size_t i = 0; i < before.vertices.size(); ++i) {
        // The points lie in a sphere of radius 50, so an axis spans at most 100. The tolerance is
        // two steps of 1/2^20 of that, about 0.0002.
        EXPECT_TRUE(IsNear(after.vertices[i], before.vertices[i], 2 * 100.0f / (1 << 20)));
        // A cosine of 0.985 allows a normal to turn by about 10 degrees.
        EXPECT_GT(Dot(after.normals[i], before.normals[i]), 0.985f);
        EXPECT_LT(Magnitude(after.uv[i] - before.uv[i]) + Magnitude(after.uv1[i] - before.uv1[i]), 5e-5f);
        EXPECT_NEAR(after.tangents[i].z, -0.8f, 0.01f);
        EXPECT_EQ(after.tangents[i].w, before.tangents[i].w);
    }
}

TEST_F(MeshStorage, CompressedWeightsAreThirtyFirstsThatAddUp) {
    mesh.SetVertices(std::vector<Vector3f>(4));
    // Weights are cut down to whole 31sts and the last one in use takes the rest. For 0.35, 0.33,
    // 0.32 that is 10.85 to 10, 10.23 to 10, and 31 - 20 = 11. Bones with no weight lose their
    // index and come back as 0.
    mesh.SetSkin(std::array<BoneInfluence, 4>{{{{1, 0, 0, 0}, {7, 1, 1, 1}},
                                               {{0.5f, 0.5f, 0, 0}, {1, 2, 3, 4}},
                                               {{0.35f, 0.33f, 0.32f, 0}, {5, 6, 7, 0}},
                                               {{0.4f, 0.3f, 0.2f, 0.1f}, {4, 3, 2, 1}}}});
    mesh.SetMeshCompression(MeshCompression::kLow);
    EXPECT_THAT(Read(Write(mesh)).GetGeometry().skin,
                testing::ElementsAre(BoneInfluence{{1, 0, 0, 0}, {7, 0, 0, 0}},
                                     BoneInfluence{{15 / 31.0f, 16 / 31.0f, 0, 0}, {1, 2, 0, 0}},
                                     BoneInfluence{{10 / 31.0f, 10 / 31.0f, 11 / 31.0f, 0}, {5, 6, 7, 0}},
                                     BoneInfluence{{12 / 31.0f, 9 / 31.0f, 6 / 31.0f, 4 / 31.0f}, {4, 3, 2, 1}}));
}

TEST_F(MeshStorage, ASecondUVSetAloneIsDroppedWithAnError) {
    FillAtRandom(3);
    // Leaves the second set without a first one, a combination that the compressed form does not
    // keep.
    mesh.SetUV({});
    mesh.SetMeshCompression(MeshCompression::kLow);
    EXPECT_TRUE(Read(Write(mesh)).GetGeometry().uv1.empty());
    EXPECT_TRUE(engine.log.Contains("UVs will be dropped."));
}

TEST_F(MeshStorage, WideIndicesAreReadAndSet) {
    mesh.SetVertices(std::vector<Vector3f>(3));
    Bytes bytes = Write(mesh);
    // The mesh has no name, so its length takes bytes 0 to 3 and the flag follows at once. Zero
    // there means 32-bit indices.
    constexpr size_t kIndexSizeFlag = 4;
    bytes[kIndexSizeFlag] = 0;

    Mesh& wide = Read(bytes);
    wide.SetTriangles(std::array<uint16_t, 3>{2, 0, 1});
    // The 16-bit input is widened to the format of the mesh: 3 indices of 4 bytes.
    EXPECT_EQ(wide.GetGeometry().indices.bytes.size(), 12u);
    EXPECT_THAT(Read(Write(wide)).GetGeometry().collisionTriangles, testing::ElementsAre(2, 0, 1));
}

TEST_F(MeshStorage, NoDamagedByteLeavesAMeshThatIndexesOutOfBounds) {
    FillAtRandom(6);
    for (const MeshCompression level : {MeshCompression::kOff, MeshCompression::kHigh}) {
        mesh.SetMeshCompression(level);
        const Bytes intact = Write(mesh);
        int refusedCount = 0;
        for (size_t at = 0; at < intact.size(); ++at) {
            Bytes damaged = intact;
            // Flips one bit in each half of the byte.
            damaged[at] ^= 0x11;
            // Cleared for each byte, so that a message found below belongs to this read.
            engine.log.Clear();
            Mesh& copy = Read(damaged);
            // These two walk the loaded data again, so a bad index that slipped through the read
            // would be followed here.
            copy.RecalculateBounds();
            copy.RebuildCollisionTriangles();
            // The cast also catches a negative count, which would turn into a huge one.
            EXPECT_LE(static_cast<size_t>(copy.GetGeometry().collisionVertexCount), copy.GetVertexCount()) << at;
            if (engine.log.Contains("The mesh is left empty.")) {
                EXPECT_EQ(copy.GetVertexCount() + copy.GetTotalIndexCount(), 0u) << at;
                ++refusedCount;
            }
            Object::DeleteObject(&copy);
        }
        // Shows that the refusing path was really taken, and not just that the damage did no harm.
        EXPECT_GT(refusedCount, 50);
    }
}

TEST_F(MeshStorage, ASubMeshSpansItsIndicesWhateverTheFileClaims) {
    mesh.SetVertices(std::vector<Vector3f>(100));
    mesh.SetTriangles(std::vector<uint32_t>{5, 6, 7});
    Bytes bytes = Write(mesh);
    // First vertex and vertex count as stored for indices 5, 6, 7, and a false claim that covers
    // all 100 vertices.
    const Bytes stored = {5, 0, 0, 0, 3, 0, 0, 0}, wide = {0, 0, 0, 0, 100, 0, 0, 0};
    const auto range = std::ranges::search(bytes, stored);
    ASSERT_FALSE(range.empty());
    std::ranges::copy(wide, range.begin());

    Mesh& read = Read(bytes);
    const SubMesh subMesh = read.GetGeometry().subMeshes.at(0);
    // The range is worked out from the indices, 5 to 7, and the claim in the file is overruled.
    EXPECT_EQ(std::pair(subMesh.firstVertex, subMesh.vertexCount), std::pair(5u, 3u));
    // An absurd count is refused and leaves the one sub-mesh in place.
    read.SetSubMeshCount(INT32_MAX);
    EXPECT_EQ(read.GetGeometry().subMeshes.size(), 1u);
}

}  // namespace
}  // namespace vexil
