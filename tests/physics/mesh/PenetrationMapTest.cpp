/*
 * Compares penetration maps with distances computed directly from a turned box, and checks that
 * they survive storing, loading and caching. A map samples a cubic grid over the mesh; the tests
 * visit its points through gridOf() and read the side and the closest triangle there. Building a
 * map draws on std::rand, so tests that compare two builds must seed it alike before both. One
 * test writes the bit stream by hand, which pins the stored format independently of the code that
 * saves it.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "physics/geo/BlockArray.h"
#include "physics/geo/Distance.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using GridPoint = PenetrationMap::GridPoint;

/// The box is turned, so that its bounds have room for points outside it.
class PenetrationMapTest : public testing::Test {
protected:
    PenetrationMapTest() { std::srand(1); }

    // x runs fastest, then y, then z. With density 12, i = 157 = 1 + 12 + 144 becomes {1, 1, 1}.
    static std::vector<GridPoint> gridOf(uint32_t density) {
        std::vector<GridPoint> points;
        for (uint32_t i = 0; i < density * density * density; ++i)
            points.push_back({i % density, i / density % density, i / density / density});
        return points;
    }

    static void expectSameValues(const PenetrationMap& a, const PenetrationMap& b) {
        ASSERT_EQ(a.getDensity(), b.getDensity());
        EXPECT_TRUE(std::ranges::all_of(gridOf(a.getDensity()),
                                        [&](const GridPoint& p) { return a.getValue(p) == b.getValue(p); }));
    }

    float distanceTo(uint32_t triangle, const PhVec3& point) const {
        return std::sqrt(PointTriangleDistSq(point, mesh->getTriangle(triangle)).distanceSquared);
    }

    LoggingFoundation log;
    // Must stay above the mesh, whose initializer reads it.
    const PhBox box{{1, 2, 3}, {1, 2, 1.5f}, RandomGeometry().rotation()};
    std::unique_ptr<TriangleMesh> mesh = makeTriangleMesh(boxMesh(box.extents).transformed(box.pose()));
};

TEST_F(PenetrationMapTest, KnowsTheSideAndTheClosestTriangleOfEachPoint) {
    const auto map = PenetrationMap::Create(*mesh, 12);
    int inside = 0;
    for (const GridPoint& point : gridOf(12)) {
        const PhVec3 position = map->getPosition(point);
        float nearest = kMaxFloat;
        for (uint32_t triangle = 0; triangle < 12; ++triangle)
            nearest = std::min(nearest, distanceTo(triangle, position));
        // On the surface itself rounding decides the side, so such points are left out.
        if (nearest < 1e-4f) continue;

        const PenetrationMap::Value value = map->getValue(point);
        EXPECT_EQ(value.outside == 0, box.contains(position));
        inside += value.outside == 0;
        // The triangle is checked only where the cell isn't marked as outside. Distances are
        // compared rather than triangle numbers, because two triangles can be equally close, as
        // along the diagonal of a face.
        if (!value.cellOutside) {
            EXPECT_NEAR(distanceTo(value.triangle, position), nearest, 1e-5f);
        }
    }
    // Guards against a pass in which hardly any inside points were tested.
    EXPECT_GT(inside, 200);
}

TEST_F(PenetrationMapTest, LeadsAPointUnderAFaceOutThroughIt) {
    const auto map = PenetrationMap::Create(*mesh, 24);
    const PhVec3 outward = box.rot.column(0);
    // 0.1 below the face x = 1, but 1.9 and 1.3 from the nearest faces in y and z, so the way out
    // is 0.1 along the box's x axis.
    const PhVec3 under = box.toWorld({0.9f, 0.1f, 0.2f});
    EXPECT_LT(distance(map->findPenetration(under).value(), outward * 0.1f), 1e-3f);
    // With a direction given, a result comes back only when the way out runs against it: yes for
    // -outward, no for outward.
    EXPECT_TRUE(map->findPenetration(under, -outward));
    EXPECT_FALSE(map->findPenetration(under, outward));
    // Just outside the face, farther out, and far beyond the bounds of the grid.
    for (const float x : {1.02f, 1.5f, 100.0f}) EXPECT_FALSE(map->findPenetration(box.toWorld({x, 0.1f, 0.2f}))) << x;
}

TEST_F(PenetrationMapTest, SurvivesBeingStoredAndLoaded) {
    // 33 is the first density whose largest coordinate, 32, no longer fits in 5 bits.
    for (const uint32_t density : {2, 33}) {
        PhPMap pmap;
        std::srand(density);
        ASSERT_TRUE(PhCreatePMap(pmap, *mesh, density));
        ASSERT_TRUE(mesh->loadPMap(pmap));
        EXPECT_THAT(log.take(),
                    testing::ElementsAre(Report{PhErrorCode::kWarning,
                                                "PhCreatePMap: PMaps are legacy objects and should not be used."}));
        // The same seed as before PhCreatePMap, so that both builds draw the same numbers and can
        // be compared value by value.
        std::srand(density);
        expectSameValues(*mesh->getPenetrationMap(), *PenetrationMap::Create(*mesh, density));

        std::vector<std::byte> copy(mesh->getPMapSize());
        // A buffer one byte short is refused; the exact size is enough.
        EXPECT_FALSE(mesh->getPMapData({pmap.dataSize - 1, copy.data()}));
        EXPECT_TRUE(mesh->getPMapData({pmap.dataSize, copy.data()}));
        EXPECT_TRUE(std::ranges::equal(copy, std::span(static_cast<std::byte*>(pmap.data), pmap.dataSize)));
        // Comes last because the comparison above still reads pmap.data.
        PhReleasePMap(pmap);
    }
}

TEST_F(PenetrationMapTest, ReadsAStreamWrittenByHand) {
    // Coordinates up to 31 take 5 bits, and up to 32 they take 6, so the jump fields below change
    // width with the density.
    for (const auto& [density, bits] : {std::pair<uint32_t, int>{32, 5}, {33, 6}}) {
        GeoBlockArray stream;
        const uint32_t header[] = {0x50414d50, 4, density};
        stream.StoreBuffer(std::as_bytes(std::span(header)));
        const std::pair<uint32_t, int> fields[] = {
            {0, 1},  {4, 32},          {2, 32},   {19, 5},
            {30, 5}, {31, bits},       {7, bits},  // Triangle 4: a step, a jump in x and z.
            {1, 1},  {1, 32},          {8, 5},     // The next triangle: x - 1, y + 1.
            {0, 1},  {UINT32_MAX, 32}, {1, 1},     // Only the first point is inside.
        };
        // Writes the highest bit first: 19 in 5 bits goes out as 1, 0, 0, 1, 1.
        for (auto [value, count] : fields) {
            while (count-- > 0) stream.PushBit((value >> count & 1) != 0);
        }
        // One bit per grid point closes the stream. That of the first point is the last field
        // above, so this starts at 1 and adds 32767 bits for density 32.
        for (uint32_t point = 1; point < density * density * density; ++point) stream.PushBit(false);

        const auto map = PenetrationMap::Create(*mesh, stream.GetBytes());
        ASSERT_TRUE(map);
        using Value = PenetrationMap::Value;
        EXPECT_EQ(map->getValue({0, 0, 0}), (Value{4, false, false}));
        EXPECT_EQ(map->getValue({31, 0, 7}), (Value{4, true, true}));
        EXPECT_EQ(map->getValue({30, 1, 7}), (Value{5, true, true}));
    }
}

TEST_F(PenetrationMapTest, SaysWhyItRefuses) {
    // Just below the smallest density accepted above, 2, and one beyond 256.
    for (const uint32_t density : {1, 257}) {
        EXPECT_FALSE(PenetrationMap::Create(*mesh, density, &log));
        EXPECT_EQ(log.take().at(0).code, PhErrorCode::kInvalidParameter);
    }
    uint32_t outdated[] = {0x50414d50, 3, 8};
    EXPECT_FALSE(PenetrationMap::Create(*mesh, std::as_bytes(std::span(outdated)), &log));
    EXPECT_EQ(log.take().at(0).message, "PenetrationMap::Create: the pmap file is invalid (bad version number)");
    EXPECT_FALSE(mesh->loadPMap({sizeof outdated, outdated}));
    // The first report is the one from loadPMap itself; the reason for the refusal doesn't come
    // before it.
    EXPECT_EQ(log.take().at(0).message, "TriangleMesh::loadPMap: pmap creation failed!");
    EXPECT_FALSE(mesh->loadPMap({}));
    EXPECT_EQ(log.take().at(0).message, "TriangleMesh::loadPMap: invalid pmap data!");
}

TEST_F(PenetrationMapTest, IsComputedOnceWhenCachedInAFile) {
    // The process number keeps test runs that go on at the same time from sharing a file.
    const std::string file = testing::TempDir() + "cached" + std::to_string(getpid()) + ".pmap";
    const auto computed = PenetrationMap::Create(*mesh, 6, file.c_str(), nullptr);
    EXPECT_THAT(log.take(), testing::IsEmpty());
    // The random numbers aren't seeded again here, so the values have to come from the file to be
    // sure of matching.
    expectSameValues(*PenetrationMap::Create(*mesh, 6, file.c_str(), nullptr), *computed);
    EXPECT_THAT(log.take(), testing::SizeIs(1)) << "the warning that comes with loading";
    // A cached map of another density must not be returned in place of the one asked for.
    EXPECT_EQ(PenetrationMap::Create(*mesh, 7, file.c_str(), nullptr)->getDensity(), 7u);
    std::filesystem::remove(file);
}

}  // namespace
}  // namespace ph::test
