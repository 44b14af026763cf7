// The routines behind the utility library have tests of their own. These are about its tables and its conventions.

#include "physics/api/PhUtilLib.h"
#include "tests/physics/support/ReportLog.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

const PhUtilLib& util = PhysicsUtilLibGet();
constexpr PhBox kCube{{}, PhVec3(1), {}};
constexpr PhVec3 kUntouched{7, 7, 7};

TEST(UtilLib, TheBoxTablesDescribeOneBox) {
    const std::array<PhVec3, 8> corners = util.computeBoxCorners(kCube);
    for (size_t edge = 0; edge < 12; ++edge) {
        const auto [from, to] = util.getBoxEdges()[edge];
        const int axis = util.getBoxEdgeAxes()[edge];
        EXPECT_EQ(corners[to] - corners[from], PhVec3::unitAxis(std::abs(axis) - 1) * (axis > 0 ? 2 : -2)) << edge;
        EXPECT_THAT(util.getBoxLocalEdgeNormals()[edge], IsNear((corners[from] + corners[to]).unit()));
    }
    for (uint32_t face = 0; face < 6; ++face) {
        const auto& quad = util.getBoxQuads()[face];
        const PhTriangle half{{corners[quad[0]], corners[quad[1]], corners[quad[2]]}};
        EXPECT_EQ(half.unitNormal(), PhVec3::unitAxis(face % 3) * (face < 3 ? 1 : -1)) << face;
        for (const uint32_t corner : quad) EXPECT_THAT(util.getBoxCornerFaces(corner), testing::Contains(face));
    }
    EXPECT_THAT(util.computeBoxCornerNormals(kCube)[6], IsNear(PhVec3(1).unit()));
    EXPECT_TRUE(util.boxContainsPoint(kCube, PhVec3(0.99f)));
    EXPECT_FALSE(util.boxContainsPoint(kCube, kAxisY));
}

TEST(UtilLib, GivesKnownNumbers) {
    EXPECT_EQ(util.crc32("abc", 3), 0xCA6598D0u);
    EXPECT_EQ(util.crc32(nullptr, 0), 0u);
    EXPECT_EQ(util.computeBoxInertiaTensor(12, {1, 2, 3}), PhVec3(13, 10, 5));
    EXPECT_EQ(util.computeBoxMass({2, 0, 3}, 1), 6);

    PhVec3 point;
    float distance = 0;
    EXPECT_EQ(util.rayAABBIntersectFace(kCube.bounds(), {{0, 0, 5}, -kAxisZ}, point, distance), 3);
    EXPECT_EQ(std::pair(point, distance), std::pair(kAxisZ, 4.0f));
    EXPECT_EQ(util.segmentOBBDistanceSquared({{5, 0, 0}, {3, 0, 0}}, kCube, &distance, &point), 4);
    EXPECT_EQ(std::pair(point, distance), std::pair(kAxisX, 1.0f));

    const PhVec3 vertices[] = {{}, kAxisX, kAxisY};
    const uint16_t indices[] = {0, 1, 2};
    PhVec3 normals[3];
    ASSERT_TRUE(util.buildSmoothNormals(1, vertices, nullptr, indices, normals, true));
    EXPECT_THAT(normals, testing::Each(IsNear(kAxisZ)));
}

TEST(UtilLib, LeavesOutputsAloneWhenThereIsNoAnswer) {
    LoggingFoundation foundation;
    PhSphere sphere{kUntouched};
    PhVec3 point = kUntouched;
    float distance = 7;
    EXPECT_EQ(util.computeSphere(sphere, {}), 0);
    util.computeSphereFast(sphere, {});
    util.computeBounds(point, point, {});
    EXPECT_EQ(util.rayAABBIntersectFace(kCube.bounds(), {{}, kAxisZ}, point, distance), 0);
    util.computeBoxWorldEdgeNormal(kCube, 12, point);
    EXPECT_THAT(foundation.take(), testing::ElementsAre(Report{PhErrorCode::kInvalidOperation, "edge_index<12"}));
    EXPECT_EQ(std::pair(sphere.center, point), std::pair(kUntouched, kUntouched));

    util.segmentPlaneIntersect({{1, 2, 3}, {4, 2, 3}}, {kAxisY, 0}, distance, point);
    EXPECT_EQ(std::pair(point, distance), std::pair(PhVec3(1, 2, 3), 7.0f));
}

TEST(UtilLib, EachSweepMovesTheShapeThatItNames) {
    const SweepPath down{-kAxisY, 10};
    const PhVec3 above{0, 5, 0};
    const PhCapsule lowBar{{-kAxisX, kAxisX}, 1};
    const PhCapsule highBar{{above - kAxisZ * 0.5f, above + kAxisZ * 0.5f}, 1};
    const PhTriangle floor[] = {{{{50, 1, 50}, {50, 1, 60}, {60, 1, 50}}}, {{{-9, 1, -9}, {0, 1, 9}, {9, 1, -9}}}};

    TriangleSweepHit hit{};
    const auto expectHit = [&](bool found, const PhVec3& normal) {
        EXPECT_TRUE(found);
        EXPECT_NEAR(hit.distance, 3, 1e-3f);
        EXPECT_THAT(hit.normal, IsNear(normal, 1e-3f));
        hit = {};
    };
    expectHit(util.sweepBoxCapsule(kCube, highBar, down, hit), kAxisY);
    expectHit(util.sweepBoxSphere(kCube, {above, 1}, down, hit), -kAxisY);
    expectHit(util.sweepCapsuleCapsule(lowBar, highBar, down, hit), -kAxisY);
    expectHit(util.sweepSphereCapsule({above, 1}, lowBar, down, hit), -kAxisY);
    expectHit(util.sweepBoxBox({above, {0.5f, 1, 0.5f}}, kCube, down, hit), kAxisY);
    uint32_t cached = 99;
    expectHit(util.sweepBoxTriangles(floor, {}, {}, PhBox{above, PhVec3(1)}.bounds(), down, hit, &cached), kAxisY);
    EXPECT_EQ(cached, 1u);
    expectHit(util.sweepCapsuleTriangles(floor, {1, above, 0.5f, 1}, down, hit, &cached), kAxisY);

    hit.distance = 7;
    EXPECT_FALSE(util.sweepBoxBox(kCube, kCube, down, hit));
    EXPECT_EQ(hit.distance, 0);
}

}  // namespace
}  // namespace ph::test
