/*
 * Builds convex hulls from point clouds, loose triangles and ready polygons, and judges them by
 * geometry more than by stored results. A cloud is cooked with makeConvexMesh or handed straight
 * to ConvexHullBuilder, and the resulting ConvexHull goes to expectHullOf with the points it must
 * enclose. Where the answer is known, counts and sizes are compared too. Further tests take single
 * steps: welding points, closing an outline and collapsing slivers.
 */
#include <gmock/gmock.h>

#include "physics/cooking/convex/ConvexHullBuilder.h"
#include "physics/cooking/convex/HullSurface.h"
#include "physics/cooking/convex/Outline.h"
#include "physics/cooking/hull/PointCleanup.h"
#include "physics/cooking/hull/PointCloudHull.h"
#include "physics/foundation/math/BoundingVolumes.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using testing::ElementsAre;
using Points = std::vector<PhVec3>;

/// Every point lies behind every plane, every polygon in its own, and the tables agree with each other.
void expectHullOf(const ConvexHull& hull, std::span<const PhVec3> points) {
    // The tolerance grows with the hull's diagonal, so clouds scaled by 0.01 and by 300 are held
    // to the same standard. A cube of side 2 may leave a point 0.0052 outside.
    const PhBounds3 bounds = PhPointsAABB(hull.vertices);
    const float tolerance = 0.0015f * distance(bounds.min, bounds.max);
    // Euler's formula for a closed surface, written without subtracting unsigned sizes: a cube has
    // 8 + 6 = 12 + 2.
    EXPECT_EQ(hull.vertices.size() + hull.polygons.size(), hull.edges.size() + 2);

    float farthestOutside = 0;
    float farthestOffPlane = 0;
    bool consistent = true;
    for (size_t index = 0; index < hull.polygons.size(); ++index) {
        const auto& [corners, edges, plane, projection, flags] = hull.polygons[index];
        for (const PhVec3& point : points) farthestOutside = std::max(farthestOutside, plane.distance(point));
        PhVec3 winding;
        for (size_t k = 0; k < corners.size(); ++k) {
            const uint8_t next = corners[(k + 1) % corners.size()];
            farthestOffPlane = std::max(farthestOffPlane, std::fabs(plane.distance(hull.vertices[next])));
            // Adds up a fan from the first corner. For the first and the last k two corners
            // coincide and contribute nothing. The sum points along the plane normal if the
            // corners run the right way round.
            winding += triangleAt({corners[0], corners[k], next}, hull.vertices).scaledNormal();
            const HullEdge& edge = hull.edges[edges[k]];
            consistent &= edge.vertices == std::array{std::min(corners[k], next), std::max(corners[k], next)};
            consistent &= std::ranges::count(edge.polygons, index) == 1;
        }
        consistent &= dot(winding, plane.normal) > 0;
    }
    EXPECT_LE(farthestOutside, tolerance);
    EXPECT_LE(farthestOffPlane, 4 * tolerance);
    EXPECT_TRUE(consistent);
}

// The generator is copied on the way, but the lambdas passed in hold their RandomGeometry by
// reference, so its sequence carries on from one cloud to the next.
Points cloudOf(size_t count, const std::function<PhVec3()>& makePoint) {
    Points points(count);
    std::ranges::generate(points, makePoint);
    return points;
}

TEST(Hull, EnclosesAwkwardCloudsOfAnySizeAndThickness) {
    LoggingFoundation log;
    RandomGeometry random(1);
    const auto step = [&](uint32_t count) { return static_cast<float>(random.below(count)); };
    const std::pair<const char*, std::function<PhVec3()>> kinds[] = {
        {"cube", [&] { return random.point(); }},
        {"sphere", [&] { return random.direction(); }},
        {"lattice", [&] { return PhVec3(step(4), step(4), step(4)); }},
        {"cylinder",
         [&] {
             const float turn = step(24) * kPi / 12;
             return PhVec3(std::cos(turn), step(3), std::sin(turn));
         }},
        {"rough box", [&] { return clamp(random.point() * 3, PhVec3(-1), PhVec3(1)) + random.point() * 1e-3f; }},
        {"flat", [&] { return multiply(random.point(), {1, 0, 1}); }},
        {"line", [&] { return kAxisX * random.between(-1, 1); }},
    };
    for (const auto& [name, makePoint] : kinds) {
        for (const PhVec3& scale : {PhVec3(1), PhVec3(0.01f), PhVec3(300), PhVec3(1, 0.003f, 1), PhVec3(1, 2e-4f, 1)}) {
            SCOPED_TRACE(testing::Message() << name << " scaled " << scale.x << " " << scale.y);
            const PhMat34 pose = random.pose();
            // Scaling comes before the pose, so a flattened cloud is thin along its own y axis and
            // not along an axis of the world.
            const Points points =
                cloudOf(4 + random.below(80), [&] { return pose.transform(multiply(makePoint(), scale)); });
            ConvexMeshCookDesc desc = hullDesc(points);
            expectHullOf(makeConvexMesh(desc)->getHull(), points);
            desc.flags |= PhConvexFlag::kInflateHull;
            expectHullOf(makeConvexMesh(desc)->getHull(), points);
        }
    }
    EXPECT_THAT(log.take(), testing::IsEmpty());
}

TEST(Hull, OfAFinelyDividedBoxIsABox) {
    Points points;
    for (const float y : {0.0f, 2.5f, 5.0f})
        std::ranges::copy(gridMesh(40).transformed({.t = kAxisY * y}).vertices, std::back_inserter(points));
    const auto mesh = makeConvexMesh(MeshData{points}.transformed(RandomGeometry().pose()).vertices);
    EXPECT_EQ(mesh->getVertices().size(), 8u);
    EXPECT_EQ(mesh->getTriangles().size(), 12u);
    EXPECT_EQ(mesh->getHull().polygons.size(), 6u);
}

TEST(Hull, OfARoundLidKeepsItsShallowTop) {
    constexpr int kCorners = 60;
    // At 0 the inner ring shrinks to an apex repeated 60 times, and at 0.5 it bounds a flat disc.
    // It rises just 0.015 above the rim, but the tolerance is about 2.83 * 0.0015 = 0.0042, so a
    // hull that dropped it would fail.
    for (const float flatMiddle : {0.0f, 0.5f}) {
        Points points;
        for (int corner = 0; corner < kCorners; ++corner) {
            const float turn = 2 * kPi / kCorners * static_cast<float>(corner);
            const PhVec3 rim(std::cos(turn), 0, std::sin(turn));
            points.insert(points.end(), {rim, rim + kAxisY * 0.1f, rim * flatMiddle + kAxisY * 0.115f});
        }
        expectHullOf(makeConvexMesh(points)->getHull(), points);
    }
}

TEST(Hull, OfACloudWithoutVolumeIsAThinBoxOfItsOwnSize) {
    const std::pair<Points, PhVec3> cases[] = {
        {gridMesh(10).vertices, {5, 0.5f, 5}},
        {gridMesh(10).transformed({.M = PhMat33(PhQuat{{0, 0, 3e-7f}, 1}.unit())}).vertices, {5, 0.5f, 5}},
        {{{}, kAxisZ, kAxisZ * 4}, {0.2f, 0.2f, 2}},
        {Points(3, PhVec3(7)), PhVec3(0.01f)},
        {boxMesh({5, 0.002f, 5}).vertices, {5, 0.002f, 5}},
    };
    for (const auto& [points, extents] : cases) {
        const auto mesh = makeConvexMesh(points);
        EXPECT_EQ(mesh->getVertices().size(), 8u);
        EXPECT_LT(distance(mesh->getBounds().extents(), extents), 1e-5f);
    }
}

TEST(Hull, IsBevelledWhereTheSkinWouldGrowASpike) {
    const Points wedge{{0, 0, -1}, {0, 0, 1}, {3, -0.1f, 2}, {3, 0.1f, 2}, {3, -0.1f, -2}, {3, 0.1f, -2}};
    const Points turned = MeshData{wedge}.transformed({.M = PhMat33(PhQuat{{0, 0, 0.4f}, 1}.unit())}).vertices;
    const PointHullResult skin = PointCloudHull({turned, PointHullFlag::kUseSkinWidth, 0.001f, 0.1f}).value();
    // Corners 2 and 5 are diagonally opposite, so their heights and widths cancel and the
    // direction runs straight out through the sharp edge, which lies at projection 0.
    const PhVec3 towardEdge = (turned[0] + turned[1] - turned[2] - turned[5]).unit();
    // Without a bevel, faces moved out by 0.1 would meet about 3 units beyond the edge, since the
    // sine of half the wedge angle is 0.1 / 3.
    EXPECT_NEAR(Polyhedron{skin.vertices}.projectVertices(towardEdge).max, 0.1f, 0.01f);
}

TEST(PointCloudHull, HonoursItsLimitAndItsFlags) {
    const Points points = sphereMesh(1, 10, 11).vertices;
    const PointHullResult plain = PointCloudHull({.points = points, .vertexLimit = 6}).value();
    EXPECT_EQ(plain.vertices.size(), 6u);
    EXPECT_EQ(plain.indices.size(), 3 * plain.faceCount);

    // These flags replace the default ones, and the index list changes form: a face now begins
    // with its corner count, 3, followed by its corners in reverse.
    const PointHullResult reversed =
        PointCloudHull({.points = points, .flags = PointHullFlag::kReverseWinding, .vertexLimit = 6}).value();
    EXPECT_THAT(std::span(reversed.indices).first(4),
                ElementsAre(3, plain.indices[2], plain.indices[1], plain.indices[0]));
}

TEST(PointCloudHull, WeldsNearPointsIntoTheOuterOne) {
    // Nearness is a share of the cloud's span along each axis. In x, 0.1 of 200 is 0.0005 and
    // below the limit of 0.001, so three points become one, the outermost, in the place of the
    // first. In y, 0.01 of 2 is 0.005, so the last point stays.
    const Points points{{99.95f, 0, 0}, {-100, 1, 0}, {0, -1, 1}, {100, 0, 0}, {99.9f, 0, 0}, {100, 0.01f, 0}};
    EXPECT_THAT(cleanUpPoints(points, 0.001f), ElementsAre(points[3], points[1], points[2], points[5]));
}

TEST(ConvexHullBuilder, ComputesTheExactHullOfACloud) {
    RandomGeometry random;
    ConvexHull hull;
    // The same hull object serves for all builds, so each must replace what the one before left in
    // it.
    for (const size_t count : {4, 10, 50, 200}) {
        const Points points = cloudOf(count, [&] { return random.point(); });
        ASSERT_EQ(ConvexHullBuilder(hull).computeHull(points), HullOutcome::kBuilt);
        expectHullOf(hull, points);
    }

    Points cube = cloudOf(20, [&] { return random.point(); });
    for (int copy = 0; copy < 2; ++copy) std::ranges::copy(boxMesh(PhVec3(3)).vertices, std::back_inserter(cube));
    ASSERT_EQ(ConvexHullBuilder(hull).computeHull(cube), HullOutcome::kBuilt);
    EXPECT_EQ(hull.vertices.size(), 8u);
    EXPECT_EQ(hull.polygons.size(), 6u);
    EXPECT_LT(distance(hull.getVertexNormals()[0], hull.vertices[0].unit()), 1e-5f);
}

TEST(ConvexHullBuilder, RepairsASurfaceAndKeepsOnlyItsCorners) {
    // A loose triangle for each face, two of them split at a point of their common edge, one flipped and one doubled.
    MeshData box = boxMesh(PhVec3(1));
    box.vertices.push_back({0, 0, -1});
    // Vertex 8 is the middle of the face 0 1 2 3, which is now four triangles around it. Of these,
    // 1 2 8 runs against the others, and 2 8 3 repeats 8 3 2. The repaired face is flat, so vertex
    // 8 is no corner and must go.
    box.triangles[0] = {0, 3, 8};
    box.triangles[1] = {0, 8, 1};
    box.triangles.insert(box.triangles.end(), {{8, 3, 2}, {1, 2, 8}, {2, 8, 3}});
    IndexedMesh loose;
    for (uint32_t index = 0; index < box.triangles.size(); ++index) {
        std::ranges::copy(box.triangle(index).verts, std::back_inserter(loose.vertices));
        loose.triangles.push_back({3 * index, 3 * index + 1, 3 * index + 2});
    }

    ConvexHull hull;
    ASSERT_EQ(ConvexHullBuilder(hull).init(loose), HullOutcome::kBuilt);
    expectHullOf(hull, box.vertices);
    EXPECT_EQ(hull.vertices.size(), 8u);
}

TEST(ConvexHullBuilder, TakesGivenPolygonsIfTheyAreConvexEnough) {
    const DraftPolygon sides[] = {{{0, 1, 2, 3}, 1}, {{4, 5, 6, 7}}, {{0, 1, 5, 4}},
                                  {{1, 2, 6, 5}},    {{2, 3, 7, 6}}, {{3, 0, 4, 7}}};
    // The added vertex belongs to no polygon and stands 0.01 or 0.03 above the top face. The
    // deviation that is still accepted lies between the two.
    for (const auto& [height, outcome] : {std::pair{1.01f, HullOutcome::kBuilt}, {1.03f, HullOutcome::kFailed}}) {
        const MeshData box = boxMesh(PhVec3(1));
        IndexedMesh surface = IndexedMesh::import(box.triangleDesc()).value();
        surface.vertices.push_back({0, height, 0});
        ConvexHull hull;
        ASSERT_EQ(ConvexHullBuilder(hull).init(surface, sides), outcome);
        if (outcome == HullOutcome::kFailed) continue;
        EXPECT_EQ(hull.polygons[0].plane.normal, -kAxisZ);
        EXPECT_EQ(hull.polygons[0].flags, 1);
        EXPECT_EQ(hull.edges.size(), 12u);
    }
}

TEST(Outline, CancelsInnerEdgesAndRefusesLooseOnes) {
    // The triangles 0 1 2 and 0 2 3 share an edge that occurs in both directions and cancels. The
    // loop that remains repeats its first vertex at the end.
    std::vector<OutlineEdge> edges{{0, 1}, {1, 2}, {2, 0}, {0, 2}, {2, 3}, {3, 0}};
    EXPECT_THAT(outlineFromEdges(edges).value(), ElementsAre(0, 1, 2, 3, 0));
    // No edge leads on from vertex 5, so this one cannot be part of a closed loop.
    edges.push_back({1, 5});
    EXPECT_FALSE(outlineFromEdges(edges));
}

TEST(HullSurface, ASliverGoesWithItsShortestEdgeWhicheverCornerComesFirst) {
    // Turning the first triangle moves its short edge, 4 to 6, through the three positions.
    // Collapsing that edge removes both slivers and leaves the octahedron's 8 faces, whose scaled
    // normals have length sqrt(3). Collapsing a long edge would distort them.
    for (int turn = 0; turn < 3; ++turn) {
        // An octahedron whose top, vertex 4, has a twin.
        IndexedMesh surface{{kAxisX, kAxisY, -kAxisX, -kAxisY, kAxisZ, -kAxisZ, {0, -1e-8f, 1}},
                            {{0, 4, 6},
                             {2, 6, 4},
                             {0, 1, 4},
                             {1, 2, 4},
                             {2, 3, 6},
                             {3, 0, 6},
                             {1, 0, 5},
                             {2, 1, 5},
                             {3, 2, 5},
                             {0, 3, 5}}};
        std::ranges::rotate(surface.triangles[0], surface.triangles[0].begin() + turn);
        ASSERT_TRUE(collapseSlivers(surface));
        ASSERT_EQ(surface.triangles.size(), 8u);
        for (size_t i = 0; i < 8; ++i)
            EXPECT_NEAR(surface.getTriangle(i).scaledNormal().length(), std::sqrt(3.0f), 1e-5f);
    }
}

}  // namespace
}  // namespace ph::test
