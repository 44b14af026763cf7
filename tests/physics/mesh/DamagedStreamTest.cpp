/*
 * Feeds cut, altered, endless and outdated streams to the loaders and requires them either to
 * refuse or to produce an object whose indices all stay in range. The fixture's damage() drives
 * this: it spoils a stream position by position and hands the result to a callback, which loads it
 * and, on success, walks the loaded data. A counting allocator beneath the logging foundation
 * shows whether failed loads leave memory behind. The last test covers the number format of the
 * streams themselves.
 */
#include <gmock/gmock.h>

#include "physics/geo/BlockArray.h"
#include "physics/mesh/convex/VertexStamps.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/CountingAllocator.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using Bytes = std::span<const std::byte>;

// Each of these follows every index of a mesh, as queries and contact generation would.

void expectSoundModel(const Spatial::HybridModel& model, size_t triangleCount) {
    bool sound = true;
    // The first callback accepts whatever it is given, so that nothing is pruned and the triangles
    // of the whole model are seen.
    model.Walk([](const auto&) { return true; }, [&](uint32_t triangle) { return sound &= triangle < triangleCount; });
    EXPECT_TRUE(sound);
}

void expectSound(const ConvexMesh& mesh) {
    const ConvexHull& hull = mesh.getHull();
    bool sound = true;
    for (const HullPolygon& polygon : hull.polygons) {
        // std::ranges::max needs a range that isn't empty, so a polygon without vertices or edges
        // must already have been refused by the loader.
        sound &= std::ranges::max(polygon.vertexRefs) < hull.vertices.size() &&
                 std::ranges::max(polygon.edgeRefs) < hull.edges.size();
    }
    for (const HullEdge& edge : hull.edges) {
        sound &= std::ranges::max(edge.vertices) < hull.vertices.size() &&
                 std::ranges::max(edge.polygons) < hull.polygons.size();
    }
    EXPECT_TRUE(sound);
    VertexStamps stamps;
    // The corners of a cube serve as eight diagonal axes. The results are dropped, as the point is
    // only to make the queries follow the loaded data.
    for (const PhVec3& axis : boxMesh(PhVec3(1)).vertices) mesh.projectHull(axis, stamps);
    EXPECT_NE(mesh.getEdgeList(), nullptr);
    expectSoundModel(mesh.getModel(), mesh.getTriangles().size());
}

void expectSound(const TriangleMesh& mesh) {
    bool sound = true;
    for (uint32_t triangle = 0; triangle < mesh.getTriangleCount(); ++triangle) {
        sound &= std::ranges::max(mesh.getTriangles()[triangle]) < mesh.getVertices().size();
        // Part numbers are looked up only when the mesh has parts; the order of the two conditions
        // ensures that.
        sound &= !mesh.hasParts() || (mesh.getConvexPart(triangle) < mesh.getConvexPartCount() &&
                                      mesh.getFlatPart(triangle) < mesh.getFlatPartCount());
        mesh.getEdgeFlags(triangle);
    }
    // Stops here on a bad index, because the calls below derive their data from the triangles and
    // would follow it.
    ASSERT_TRUE(sound);
    mesh.getVertexNormals();
    mesh.getAdjacencies();
    expectSoundModel(mesh.getModel(), mesh.getTriangleCount());
}

// The result only tells whether the stream was accepted. An accepted but unsound mesh is reported
// by expectSound() and still returns true, so callers can't rely on the result for soundness.
template <typename Mesh>
bool loads(Bytes bytes) {
    MemoryStream stream(bytes);
    Mesh mesh;
    if (!mesh.load(stream)) return false;
    expectSound(mesh);
    return true;
}

class DamagedStream : public testing::Test {
protected:
    /// Cuts the stream short at, and spoils, every `stride`-th byte.
    void damage(Bytes whole, size_t stride, const std::function<bool(Bytes)>& load) {
        // The undamaged stream must load, or refusing the damaged ones would prove nothing.
        ASSERT_TRUE(load(whole));
        // Counted after a first successful load, so that blocks allocated once and then kept don't
        // look like leaks.
        const int blocksBefore = allocator.liveBlocks;
        RandomGeometry random;
        for (size_t position = 0; position < whole.size(); position += stride) {
            // Runs from the empty stream up to a prefix at most one byte short; none of them may
            // load.
            EXPECT_FALSE(load(whole.first(position))) << position;
            // The first mask inverts the whole byte, the second a single bit, which is more likely
            // to give a value that is wrong but plausible.
            for (const uint32_t flipped : {0xffu, 1u << random.below(8)}) {
                std::vector<std::byte> spoilt(whole.begin(), whole.end());
                spoilt[position] ^= static_cast<std::byte>(flipped);
                // The result is ignored, because a changed coordinate, for example, can still make
                // a valid mesh. The callback does the checking.
                load(spoilt);
            }
        }
        EXPECT_EQ(allocator.liveBlocks, blocksBefore);
    }

    // Declared before the foundation that holds its address, so that it is destroyed after it.
    CountingAllocator allocator;
    LoggingFoundation log{&allocator};
};

TEST_F(DamagedStream, OfAConvexMeshFailsOrGivesASoundMesh) {
    damage(cookConvex(boxMesh({1, 2, 3}).vertices).getBytes(), 1, loads<ConvexMesh>);
    damage(cookConvex(sphereMesh(1, 5, 8).vertices).getBytes(), 13, loads<ConvexMesh>);
}

TEST_F(DamagedStream, OfATriangleMeshFailsOrGivesASoundMesh) {
    const MeshData data = gridMesh(4, 3, terrainHeight);
    // One material per triangle, so that the stream also has material data to spoil. The vector
    // must live until the cooking below has read it through the description.
    const std::vector<uint16_t> materials(data.triangles.size(), 7);
    TriangleMeshCookDesc desc = data.triangleDesc();
    desc.materialIndices = materials.data();
    damage(cookTriangles(desc).getBytes(), 1, loads<TriangleMesh>);
}

TEST_F(DamagedStream, OfAPenetrationMapFailsOrGivesASoundMap) {
    const auto mesh = makeTriangleMesh(icosahedron(1));
    damage(PenetrationMap::Create(*mesh, 5)->save().GetBytes(), 1, [&](Bytes bytes) {
        const auto map = PenetrationMap::Create(*mesh, bytes);
        if (!map) return false;
        // The vertices are at distance 1 from the centre and the faces at about 0.79, so at 0.7
        // the points are inside and the query has to use the stored values.
        for (const PhVec3& vertex : mesh->getVertices()) map->findPenetration(vertex * 0.7f);
        return true;
    });
}

TEST_F(DamagedStream, ThatCannotTellItsEndReadsAsZeros) {
    // Passes on reads but doesn't override anything that tells how much is left. Past the end the
    // inner stream supplies zeros, so the loader has to recognise a short mesh by its content.
    struct EndlessStream : PhStream {
        void readBuffer(void* destination, size_t size) override { bytes.readBuffer(destination, size); }
        PhStream& storeBuffer(const void*, size_t) override { return *this; }
        MemoryStream bytes;
    };
    const MemoryStream whole = cookTriangles(icosahedron(1));
    for (const size_t size : {size_t{0}, size_t{40}, whole.getBytes().size() / 2, whole.getBytes().size()}) {
        EndlessStream stream;
        stream.bytes = MemoryStream(whole.getBytes().first(size));
        EXPECT_EQ(TriangleMesh().load(stream), size == whole.getBytes().size()) << size;
    }
}

TEST_F(DamagedStream, IsRefusedWithAReportOnlyWhenItIsOutdated) {
    const auto withVersion = [](const MemoryStream& stream, uint8_t version) {
        std::vector<std::byte> bytes(stream.getBytes().begin(), stream.getBytes().end());
        // Byte 8 holds the version in both kinds of stream.
        bytes[8] = std::byte{version};
        return bytes;
    };
    const MemoryStream convex = cookConvex(icosahedron(1).vertices);
    const MemoryStream triangles = cookTriangles(icosahedron(1));
    // Data of the wrong kind is refused silently; an outdated version, below, is refused with a
    // report.
    EXPECT_FALSE(loads<ConvexMesh>(triangles.getBytes()));
    EXPECT_TRUE(loads<TriangleMesh>(withVersion(triangles, 2)));
    EXPECT_THAT(log.take(), testing::IsEmpty());

    EXPECT_FALSE(loads<ConvexMesh>(withVersion(convex, 2)));
    EXPECT_THAT(log.take().at(0).message, testing::StartsWith("Loading convex mesh failed: Deprecated"));
    EXPECT_FALSE(loads<TriangleMesh>(withVersion(triangles, 0)));
    EXPECT_THAT(log.take().at(0).message, testing::StartsWith("Loading triangle mesh failed: Deprecated"));
}

TEST(UserStream, NumbersComeBackAndPastTheEndAreZero) {
    MemoryStream stream;
    stream.storeByte(1).storeWord(0x0203).storeDword(0x04050607).storeFloat(0.5f).storeDouble(0.1);
    // 1 + 2 + 4 + 4 + 8 bytes, stored without padding.
    EXPECT_EQ(stream.getRemainingBytes(), 19u);
    EXPECT_EQ(stream.readByte(), 1);
    EXPECT_EQ(stream.readWord(), 0x0203);
    EXPECT_EQ(stream.readDword(), 0x04050607u);
    EXPECT_EQ(stream.readFloat(), 0.5f);
    EXPECT_EQ(stream.readDouble(), 0.1);
    EXPECT_EQ(stream.readDword(), 0u);
}

}  // namespace
}  // namespace ph::test
