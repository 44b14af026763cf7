// The routines behind the utility library have tests of their own. These are about its tables and its conventions.

#include "physics/api/PhUtilLib.h"
#include "tests/physics/support/ReportLog.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

const PhUtilLib& util = PhysicsUtilLibGet();
// Boxes are given by half extents: the corners are at -1 and 1, and the edges are 2 long.
constexpr PhBox kCube{{}, PhVec3(1), {}};
constexpr PhVec3 kUntouched{7, 7, 7};

TEST(UtilLib, TheBoxTablesDescribeOneBox) {
    const std::array<PhVec3, 8> corners = util.computeBoxCorners(kCube);
    for (size_t edge = 0; edge < 12; ++edge) {
        const auto [from, to] = util.getBoxEdges()[edge];
        const int axis = util.getBoxEdgeAxes()[edge];
        // Axes count from 1 so that the sign can tell the direction even for x. With -2, the edge
        // runs against y and the difference is (0, -2, 0).
        EXPECT_EQ(corners[to] - corners[from], PhVec3::unitAxis(std::abs(axis) - 1) * (axis > 0 ? 2 : -2)) << edge;
        // The sum of the two corners cancels along the edge: (1, 1, -1) and (1, 1, 1) give (2, 2,
        // 0), the diagonal between the two faces.
        EXPECT_THAT(util.getBoxLocalEdgeNormals()[edge], IsNear((corners[from] + corners[to]).unit()));
    }
    for (uint32_t face = 0; face < 6; ++face) {
        const auto& quad = util.getBoxQuads()[face];
        const PhTriangle half{{corners[quad[0]], corners[quad[1]], corners[quad[2]]}};
        // Faces 0 to 2 look along x, y and z, 3 to 5 the opposite way. The winding of the quad's
        // first three corners decides the sign.
        EXPECT_EQ(half.unitNormal(), PhVec3::unitAxis(face % 3) * (face < 3 ? 1 : -1)) << face;
        for (const uint32_t corner : quad) EXPECT_THAT(util.getBoxCornerFaces(corner), testing::Contains(face));
    }
    EXPECT_THAT(util.computeBoxCornerNormals(kCube)[6], IsNear(PhVec3(1).unit()));
    EXPECT_TRUE(util.boxContainsPoint(kCube, PhVec3(0.99f)));
    // This point lies on the top face, which does not count as inside.
    EXPECT_FALSE(util.boxContainsPoint(kCube, kAxisY));
}

TEST(UtilLib, GivesKnownNumbers) {
    EXPECT_EQ(util.crc32("abc", 3), 0xCA6598D0u);
    EXPECT_EQ(util.crc32(nullptr, 0), 0u);
    // Here the sizes are full sides: 12 / 12 * (2² + 3²) = 13 about x.
    EXPECT_EQ(util.computeBoxInertiaTensor(12, {1, 2, 3}), PhVec3(13, 10, 5));
    // A side of 0 is left out of the product: 2 * 3 = 6.
    EXPECT_EQ(util.computeBoxMass({2, 0, 3}, 1), 6);

    PhVec3 point;
    float distance = 0;
    // The result is the face's index plus one, 2 + 1 for the face at z = 1, which leaves 0 free
    // for a miss.
    EXPECT_EQ(util.rayAABBIntersectFace(kCube.bounds(), {{0, 0, 5}, -kAxisZ}, point, distance), 3);
    EXPECT_EQ(std::pair(point, distance), std::pair(kAxisZ, 4.0f));
    // The near end (3, 0, 0) is 2 from the face, squared 4. `distance` receives the place along
    // the segment, 1 for its end.
    EXPECT_EQ(util.segmentOBBDistanceSquared({{5, 0, 0}, {3, 0, 0}}, kCube, &distance, &point), 4);
    EXPECT_EQ(std::pair(point, distance), std::pair(kAxisX, 1.0f));

    const PhVec3 vertices[] = {{}, kAxisX, kAxisY};
    const uint16_t indices[] = {0, 1, 2};
    PhVec3 normals[3];
    ASSERT_TRUE(util.buildSmoothNormals(1, vertices, nullptr, indices, normals, true));
    const uint16_t beyond[] = {0, 1, 60000};
    // An index past the three vertices makes the call fail. The check below then shows that the
    // normals of the first call are still there.
    EXPECT_FALSE(util.buildSmoothNormals(1, vertices, nullptr, beyond, normals, true));
    EXPECT_THAT(normals, testing::Each(IsNear(kAxisZ)));
}

TEST(UtilLib, WeighsSolidsAndGivesTheirDensitiesBack) {
    const PhVec3 size{1, 2, 3};
    // Each row has the mass at density 5, the volume, and the density that gives a mass of 7. The
    // same numbers mean different things: a box takes full sides (1 * 2 * 3 = 6), an ellipsoid
    // half axes (4/3 * pi * 6). The cylinder's 3 is half its length (pi * 4 * 6), the cone's its
    // full height (pi * 4 * 3 / 3).
    const std::array<float, 3> cases[] = {
        {util.computeSphereMass(3, 5), 36 * kPi, util.computeSphereDensity(3, 7)},
        {util.computeBoxMass(size, 5), 6, util.computeBoxDensity(size, 7)},
        {util.computeEllipsoidMass(size, 5), 8 * kPi, util.computeEllipsoidDensity(size, 7)},
        {util.computeCylinderMass(2, 3, 5), 24 * kPi, util.computeCylinderDensity(2, 3, 7)},
        {util.computeConeMass(2, 3, 5), 4 * kPi, util.computeConeDensity(2, 3, 7)},
    };
    for (const auto& [mass, volume, density] : cases) {
        EXPECT_FLOAT_EQ(mass, 5 * volume);
        EXPECT_FLOAT_EQ(density, 7 / volume);
    }
    // `true` asks for a hollow sphere: 2/3 * 6 * 2² = 16, where a solid one would have 9.6.
    EXPECT_THAT(util.computeSphereInertiaTensor(6, 2, true), IsNear(PhVec3(16)));
}

TEST(UtilLib, FindsWhereARayMeetsEachKindOfShape) {
    // All of them have their top at y = 1.
    const PhRay down{{0, 5, 0}, -kAxisY};
    const PhSegment drop{down.orig, {}};
    PhVec3 point;
    float distance = 0;
    const auto expectPoint = [&](bool found) {
        EXPECT_TRUE(found);
        // The exchange clears the point, so a call that writes nothing can't pass on the answer of
        // the one before.
        EXPECT_THAT(std::exchange(point, {}), IsNear(kAxisY));
    };
    expectPoint(util.rayPlaneIntersect(down, {kAxisY, -1}, distance, point));
    EXPECT_EQ(distance, 4);
    expectPoint(util.raySphereIntersect(down, 9, {{}, 1}, distance, point));
    // The surface is 4 away, beyond the limit of 3.
    EXPECT_FALSE(util.raySphereIntersect(down, 3, {{}, 1}, distance, point));
    expectPoint(util.rayAABBIntersect(kCube.bounds(), down, point));
    expectPoint(util.segmentBoxIntersect({down.orig, -down.orig}, kCube.bounds(), point));

    std::array<float, 2> crossings{};
    EXPECT_EQ(util.rayCapsuleIntersect(down, {{-kAxisX, kAxisX}, 1}, crossings), 2);
    EXPECT_THAT(crossings, testing::UnorderedElementsAre(4, 6));
    // Its winding gives a normal along -y, the way the ray goes, so it is skipped when back faces
    // are culled. The hit at (0, 1, 0) is a quarter of the first edge and half of the second from
    // the first corner.
    const PhTriangle facingDown{{{-1, 1, -2}, {3, 1, -2}, {-1, 1, 2}}};
    float u = 0, v = 0;
    EXPECT_FALSE(util.rayTriangleIntersect(down, facingDown, distance, u, v, true));
    EXPECT_TRUE(util.rayTriangleIntersect(down, facingDown, distance, u, v, false));
    EXPECT_EQ((std::array{distance, u, v}), (std::array{4.0f, 0.25f, 0.5f}));

    EXPECT_EQ(util.rayPointDistanceSquared(down, {3, -2, 0}, &distance), 9);
    EXPECT_EQ(distance, 7);
    // The segment ends at the origin, so the end is nearest: 3² + 2² = 13. The ray above goes on
    // to y = -2 and gets 9.
    EXPECT_EQ(util.segmentPointDistanceSquared(drop, {3, -2, 0}, &distance), 13);
    EXPECT_EQ(distance, 1);
    EXPECT_EQ(util.pointOBBDistanceSquared(down.orig, kCube, &point), 16);
    EXPECT_EQ(point, kAxisY);
}

TEST(UtilLib, TellsWhatTouchesABoxFromWhatJustMissesIt) {
    for (const auto& [x, touches] : {std::pair{0.9f, true}, {1.1f, false}}) {
        const PhSegment post{{x, 5, 0}, {x, -5, 0}};
        // Its near face is at x, like the post, so 0.9 overlaps the cube's face at 1 and 1.1
        // leaves a gap.
        const PhBox beside{{x + 1, 0, 0}, PhVec3(1), {}};
        EXPECT_EQ(util.segmentOBBOverlap(post, kCube), touches);
        EXPECT_EQ(util.segmentAABBOverlap(post, kCube.bounds()), touches);
        EXPECT_EQ(util.rayOBBOverlap({post.p0, -kAxisY}, kCube), touches);
        EXPECT_EQ(util.triangleBoxOverlap({{post.p0, post.p1, {9, 0, 0}}}, {}, kCube.extents), touches);
        EXPECT_EQ(util.boxBoxOverlap(kCube, beside, true), touches);
        // 0 means that no axis separates the boxes; 1 is the first axis, x.
        EXPECT_EQ(util.boxBoxSeparatingAxis(kCube, beside, true), touches ? 0 : 1);
        EXPECT_EQ(util.isBoxAInsideBoxB({{}, PhVec3(x), {}}, kCube), touches);
        // The radii add up to 1, and the post passes the resting sphere's centre at a distance of
        // x.
        EXPECT_EQ(util.sweptSpheresIntersect({post.p0, 0.5f}, post.direction(), {{}, 0.5f}, {}), touches);
    }
}

TEST(UtilLib, BuildsFramesAndEnclosingSolids) {
    const PhVec3 normal = PhVec3(1, 2, 2) / 3;
    PhVec3 first, second;
    util.computeBasis(normal, first, second);
    EXPECT_THAT(cross(first, second), IsNear(normal));
    const PhMat33 turn = util.findRotationMatrix(kAxisZ, normal);
    EXPECT_THAT(turn * kAxisZ, IsNear(normal));

    const PhMat33 tensor = PhMat33::fromColumns({2, 1, 0}, {1, 2, 0}, {0, 0, 5});
    PhVec3 moments;
    PhMat33 axes;
    ASSERT_TRUE(util.diagonalizeInertiaTensor(tensor, moments, axes));
    // Checks the defining equation, so the moments 1, 3 and 5 may come in any order and the axes
    // with either sign.
    for (int k = 0; k < 3; ++k) EXPECT_THAT(tensor * axes.column(k), IsNear(axes.column(k) * moments[k]));

    const PhBox beam = util.createBox({{-1, -1, 0}, {1, 1, 8}}, {turn, kAxisX});
    PhCapsule capsule;
    EXPECT_EQ(util.computeCapsuleAroundBox(beam, capsule), 2);
    EXPECT_THAT(capsule.segment.center(), IsNear(kAxisX + normal * 4));
    // The capsule's axis comes first in its box: 4 is half the segment plus the radius of 1.
    EXPECT_THAT(util.computeBoxAroundCapsule(capsule).extents, IsNear({4, 1, 1}));
    EXPECT_NEAR(util.computeBoxPlanes(beam)[5].distance(kAxisX), 0, 1e-5f);
    EXPECT_EQ(util.mergeSpheres({-kAxisX, 1}, {kAxisX * 3, 1}).radius, 3);
}

TEST(UtilLib, LeavesOutputsAloneWhenThereIsNoAnswer) {
    LoggingFoundation foundation;
    PhSphere sphere{kUntouched};
    PhVec3 point = kUntouched;
    float distance = 7;
    EXPECT_EQ(util.computeSphere(sphere, {}), 0);
    util.computeSphereFast(sphere, {});
    util.computeBounds(point, point, {});
    // The ray starts inside the box, which counts as no hit.
    EXPECT_EQ(util.rayAABBIntersectFace(kCube.bounds(), {{}, kAxisZ}, point, distance), 0);
    util.computeBoxWorldEdgeNormal(kCube, 12, point);
    EXPECT_THAT(foundation.take(), testing::ElementsAre(Report{PhErrorCode::kInvalidOperation, "edge_index<12"}));
    EXPECT_EQ(std::pair(sphere.center, point), std::pair(kUntouched, kUntouched));

    // The segment runs parallel to the plane. The point is set to its start even so, while the
    // distance keeps its 7.
    util.segmentPlaneIntersect({{1, 2, 3}, {4, 2, 3}}, {kAxisY, 0}, distance, point);
    EXPECT_EQ(std::pair(point, distance), std::pair(PhVec3(1, 2, 3), 7.0f));
}

TEST(UtilLib, EachSweepMovesTheShapeThatItNames) {
    // The path leads down, so a hit proves that the upper shape moved; the lower one would only
    // get away. The gap is 5 - 1 - 1 = 3 throughout. The sign of the normal is not the same for
    // all routines, and the expectations below record which one gives which.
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
    // 99 is no index into `floor`, so the 1 has to come from the sweep: triangle 0 is far off to
    // the side.
    uint32_t cached = 99;
    expectHit(util.sweepBoxTriangles(floor, {}, {}, PhBox{above, PhVec3(1)}.bounds(), down, hit, &cached), kAxisY);
    EXPECT_EQ(cached, 1u);
    expectHit(util.sweepCapsuleTriangles(floor, {1, above, 0.5f, 1}, down, hit, &cached), kAxisY);

    hit.distance = 7;
    // Boxes that overlap from the start give false with a distance of 0, so false alone does not
    // mean a free path.
    EXPECT_FALSE(util.sweepBoxBox(kCube, kCube, down, hit));
    EXPECT_EQ(hit.distance, 0);
}

}  // namespace
}  // namespace ph::test
