/*
 * Compares the answers of mesh and hull shapes to ray casts, overlap queries, triangle lookups and
 * debug drawing with answers found another way: a loop over the triangles, a measured distance, a
 * plain box shape or a count worked out by hand. Vertex and index data is cooked into a mesh,
 * wrapped in a shape descriptor, placed at a pose and queried. A query on a shape concerns that
 * shape alone, while a query on the scene meets whatever else stands there, so tests of the latter
 * kind release earlier shapes or keep them apart.
 */
#include <set>

#include "physics/geo/RayTests.h"
#include "tests/physics/api/meshes/MeshTest.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReferenceDistance.h"

namespace ph::test {
namespace {

using enum PhRaycastBit;
using MeshQueries = MeshTest;

// A hit carries these flags even when the hints are empty; anything beyond them has to be asked
// for.
constexpr PhRaycastFlags kAlwaysGiven{kShape, kPoint, kFaceIndex, kDistance, kUv};

// The grid is 8 cells of 0.5 wide, so the shift by -2 centres it on the origin in x and z, where
// the random rays and boxes gather.
MeshData hills() {
    const auto height = [](float x, float z) { return std::sin(2 * x) * std::cos(z); };
    return gridMesh(8, 0.5f, height).transformed({.t = {-2, 0, -2}});
}

/// The distance and the number of the nearest triangle that a ray hits.
std::optional<std::pair<float, uint32_t>> castAtEvery(const MeshData& mesh, const PhRay& ray, TriangleSides sides) {
    std::optional<std::pair<float, uint32_t>> nearest;
    for (uint32_t i = 0; i < mesh.triangles.size(); ++i) {
        const auto hit = PhIntersectRayWithTriangle(ray, mesh.triangle(i), sides);
        // A negative distance lies behind the start of the ray and doesn't count. The strict
        // comparison keeps the lower index when two triangles are hit at the same distance.
        if (hit && hit->distance >= 0 && (!nearest || hit->distance < nearest->first)) nearest = {hit->distance, i};
    }
    return nearest;
}

TEST_F(MeshQueries, RaysAgreeWithALoopOverAllTriangles) {
    RandomGeometry random(1.5f);
    const MeshData data = hills();
    std::vector<uint16_t> materials(data.triangles.size());
    // Random materials per triangle show that a hit finds its way back to the triangle's place in
    // the input, whatever order cooking gives the triangles.
    std::ranges::generate(materials, [&] { return random.below(50); });
    TriangleMeshCookDesc cooked = data.triangleDesc();
    cooked.materialIndices = materials.data();
    PhTriangleMeshShapeDesc desc(makeMesh(cooked));

    for (const TriangleSides sides : {TriangleSides::kFrontOnly, TriangleSides::kBoth}) {
        // The flag has to match the sides given to castAtEvery, or the two would disagree on each
        // ray that meets a triangle from behind.
        desc.meshFlags.set(PhMeshShapeFlag::kDoubleSided, sides == TriangleSides::kBoth);
        const PhMat34 pose = random.pose();
        const PhShape& shape = addStaticShape(pose, desc);
        const MeshData world = data.transformed(pose);
        int hits = 0;
        for (int i = 0; i < 300; ++i) {
            const PhRay ray = random.ray();
            const auto expected = castAtEvery(world, ray, sides);
            PhRaycastHit hit;
            ASSERT_EQ(shape.raycast(ray, kMaxFloat, kAll, hit, true), expected.has_value());
            // Both forms of the call must agree on whether there is a hit. This one comes last and
            // overwrites the result, so the details checked below are its own.
            ASSERT_EQ(shape.raycast(ray, kMaxFloat, kAll, hit), expected.has_value());
            if (!expected) continue;
            ++hits;
            const auto [distance, face] = *expected;
            EXPECT_NEAR(hit.distance, distance, 1e-3f);
            EXPECT_EQ(hit.faceIndex, face);
            EXPECT_EQ(hit.materialIndex, materials[face]);
            EXPECT_THAT(hit.point, IsNear(ray.pointAt(distance), 1e-3f));
            EXPECT_THAT(hit.normal, IsNear(world.triangle(face).unitNormal(), 1e-4f));

            PhTriangle triangle;
            // The lookup takes the internal index, whereas faceIndex above counts in the order of
            // the input. Without further arguments the triangle comes back in world space, so u
            // and v must lead to the world hit point.
            ASSERT_TRUE(
                shape.is<PhTriangleMeshShape>()->getTriangle(triangle, nullptr, nullptr, hit.internalFaceIndex));
            EXPECT_THAT(barycentricPoint(triangle, hit.u, hit.v), IsNear(hit.point, 1e-4f));
            // A ray that ends at the hit still counts as hitting, and one that ends 1% short
            // doesn't. This cast writes the distance anew, and the next line reads it.
            EXPECT_TRUE(shape.raycast(ray, hit.distance, {}, hit));
            EXPECT_FALSE(shape.raycast(ray, hit.distance * 0.99f, {}, hit));
        }
        // Guards against a run in which nearly all rays miss and the checks above are skipped.
        EXPECT_GT(hits, 20);
    }
}

TEST_F(MeshQueries, HitsCarryWhatWasAskedFor) {
    const MeshData ball = icosahedron(1);
    const PhMat34 pose = RandomGeometry().pose();
    // The point lies 1% of the way from a corner to the middle of triangle 0. That is enough to
    // make triangle 0 the one that is hit, yet so close to the corner that a smoothed normal
    // almost equals the corner's direction, while the face normal is clearly tilted from it. Only
    // the rotation is applied, since this is a direction.
    const PhVec3 nearCorner =
        pose.rotate(lerp(ball.vertices[ball.triangles[0][0]], ball.triangle(0).centroid(), 0.01f)).unit();
    const PhVec3 faceNormal = pose.rotate(ball.triangle(0).unitNormal());
    const PhRay ray{pose.t + nearCorner * 5, -nearCorner};

    for (const PhShape* shape : {&addStaticShape(pose, PhTriangleMeshShapeDesc(makeMesh(ball))),
                                 &addStaticShape(pose, PhConvexShapeDesc(makeHull(ball)))}) {
        const auto cast = [&](PhRaycastFlags hints) {
            PhRaycastHit hit;
            EXPECT_TRUE(shape->raycast(ray, 10, hints, hit));
            return hit;
        };
        EXPECT_EQ(cast({}).flags, kAlwaysGiven);
        EXPECT_EQ(cast({kNormal, kMaterial}).flags, kAlwaysGiven | kNormal | kMaterial);
        // When both normals are asked for, the face normal wins and kNormal is missing from the
        // flags.
        EXPECT_EQ(cast({kNormal, kFaceNormal}).flags, kAlwaysGiven | kFaceNormal);
        EXPECT_THAT(cast(kFaceNormal).normal, IsNear(faceNormal, 1e-4f));
        EXPECT_THAT(cast(kNormal).normal, IsNear(nearCorner, 0.03f));

        PhRaycastHit hit;
        // From the centre the ray meets the surface only from behind, which counts for neither the
        // single-sided mesh nor the hull.
        EXPECT_FALSE(shape->raycast({pose.t, kAxisX}, 10, {}, hit)) << "from inside";
    }
}

TEST_F(MeshQueries, NoRaySlipsBetweenTilesThatAreTurnedByQuarters) {
    const MeshData tile = boxMesh({0.35f, 0.25f, 0.35f});
    const PhTriangleMeshShapeDesc mesh(makeMesh(tile));
    const PhConvexShapeDesc hull(makeHull(tile));
    for (const PhShapeDesc* desc : std::initializer_list<const PhShapeDesc*>{&mesh, &hull}) {
        std::vector<PhShape*> tiles;
        for (int i = 0; i < 100; ++i) {
            // The tiles are square in x and z, so a quarter turn leaves their outline in place.
            // The remainder by 7 gives neighbours different turns, and so different rounding along
            // the edge they share.
            const PhQuat turn = PhQuat::fromAxisAngle(kAxisY, kPi / 2 * (i % 7));
            // The integer division picks the row: tile 23 gets (2.5, 0, 3.5) * 0.7 = (1.75, 0,
            // 2.45). Together the tiles cover 0 to 7 in x and z.
            const PhVec3 at = PhVec3(i / 10 + 0.5f, 0, i % 10 + 0.5f) * 0.7f;
            tiles.push_back(&addStaticShape({PhMat33(turn), at}, *desc));
        }
        PhRaycastHit hit;
        for (int i = 0; i < 324; ++i) {
            // The rays stand half a tile apart, so even multiples of 0.35 fall on seams and odd
            // ones on tile centres. Ray 19 starts at x = z = 2 * 0.35 = 0.7, where four tiles
            // meet.
            const PhVec3 start = PhVec3(i / 18 + 1, 9, i % 18 + 1) * 0.35f;
            EXPECT_TRUE(scene->raycastClosestShape({start, -kAxisY}, hit)) << i;
        }
        // The mesh tiles have to go before the hulls are laid in the same place, or they would
        // catch the rays meant for the hulls.
        for (PhShape* shape : tiles) scene->releaseActor(shape->getActor());
    }
}

TEST_F(MeshQueries, NoRaySlipsBetweenTheTilesOfALongFloor) {
    constexpr float kSide = 2.4f;
    const MeshData tile = boxMesh(PhVec3(kSide / 2));
    const PhTriangleMeshShapeDesc mesh(makeMesh(tile));
    const PhConvexShapeDesc hull(makeHull(tile));
    const PhBoxShapeDesc box(PhVec3(kSide / 2));
    float row = 0;
    for (const PhShapeDesc* desc : std::initializer_list<const PhShapeDesc*>{&mesh, &hull, &box}) {
        // Each kind gets a row of its own, 10 apart in z, so the 2.4 deep tiles of one can't catch
        // the rays of another.
        row += 10;
        for (int i = 0; i < 300; ++i) addStaticShape({.t = {i * kSide, 0, row}}, *desc);
        // The 300 tiles have 299 seams, and each ray aims at one. The last is at 298.5 * 2.4 =
        // 716.4, where floats are much coarser than near the origin.
        for (int i = 0; i < 299; ++i) EXPECT_TRUE(scene->raycastAnyShape({{(i + 0.5f) * kSide, 9, row}, -kAxisY})) << i;
    }
}

TEST_F(MeshQueries, NoRaySlipsThroughTheSeamsOfAFarTerrain) {
    const MeshData data = gridMesh(16, 1, terrainHeight).transformed({.t = {-300, 0, -700}});
    addStatic({}, PhTriangleMeshShapeDesc(makeMesh(data)));
    for (int i = 2; i < 30; ++i) {
        for (int j = 2; j < 30; ++j) {
            // Steps of half a cell hit the grid lines and the cell centres by turns. With i = j =
            // 2 the ray falls on a vertex at (-299, -699); with i = j = 3 it falls on a cell
            // centre, which lies on the diagonal whichever way the cell is split.
            const PhVec3 above{-300 + 0.5f * i, 5, -700 + 0.5f * j};
            ASSERT_TRUE(scene->raycastAnyShape({above, -kAxisY})) << i << ' ' << j;
        }
    }
}

TEST_F(MeshQueries, NoRaySlipsThroughACornerOrAnEdge) {
    RandomGeometry random(1);
    const MeshData ball = sphereMesh(3, 12, 24);
    PhTriangleMeshShapeDesc desc(makeMesh(ball));
    for (const bool doubleSided : {false, true}) {
        desc.meshFlags.set(PhMeshShapeFlag::kDoubleSided, doubleSided);
        const PhMat34 pose = random.pose();
        const PhShape& shape = addStaticShape(pose, desc);
        for (size_t i = 0; i < ball.triangles.size(); ++i) {
            const PhTriangle triangle = ball.triangle(i);
            // One aim is a corner and the other a point 30% along an edge, both shared with
            // neighbouring triangles.
            for (const PhVec3& aim : {triangle.verts[0], lerp(triangle.verts[1], triangle.verts[2], 0.3f)}) {
                const PhVec3 start = pose.transform(aim * 2);
                PhRaycastHit hit;
                // The start is twice as far out as the aim, about 6 from the centre for a radius
                // of 3. A length of 4 reaches the near side at about 3 but not the far side at
                // about 9, which could otherwise hide a slip through a double-sided mesh.
                EXPECT_TRUE(shape.raycast({start, (pose.t - start).unit()}, 4, {}, hit)) << doubleSided << ' ' << i;
            }
        }
    }
}

TEST_F(MeshQueries, AHullOverlapsAsTheSolidAndAMeshAsItsSkin) {
    RandomGeometry random(2);
    const PhVec3 extents{1.5f, 2, 2.5f};
    const PhMat34 pose = random.pose();
    const PhShape& solid = addStaticShape(pose, PhBoxShapeDesc(extents));
    const PhShape& hull = addStaticShape(pose, PhConvexShapeDesc(makeHull(boxMesh(extents))));
    const PhShape& skin = addStaticShape(pose, PhTriangleMeshShapeDesc(makeMesh(boxMesh(extents))));
    EXPECT_THAT(hull.getWorldBounds().min, IsNear(solid.getWorldBounds().min));
    EXPECT_THAT(skin.getWorldBounds().max, IsNear(solid.getWorldBounds().max));

    for (int i = 0; i < 300; ++i) {
        const PhSphere sphere = random.sphere();
        const PhBox box = random.box();
        const PhCapsule capsule = random.capsule();
        ASSERT_EQ(hull.checkOverlapSphere(sphere), solid.checkOverlapSphere(sphere));
        ASSERT_EQ(hull.checkOverlapOBB(box), solid.checkOverlapOBB(box));
        ASSERT_EQ(hull.checkOverlapCapsule(capsule), solid.checkOverlapCapsule(capsule));
        // The skin is touched only if the surface is nearer than the radius, from inside or
        // outside. A sphere of radius 1 at the centre is 1.5 from the nearest side, so it overlaps
        // the solid but not the skin.
        const float toSkin = std::fabs(signedDistance(sphere.center, PhBox{pose.t, extents, pose.M}));
        ASSERT_EQ(skin.checkOverlapSphere(sphere), toSkin < sphere.radius);
    }
}

TEST_F(MeshQueries, ABoxFindsTheTrianglesThatReachIntoIt) {
    RandomGeometry random(1.5f);
    const MeshData data = hills();
    // The offset makes shape space differ from world space, and keeps this shape out of the scene
    // query below, whose bounds lie around the origin.
    const PhVec3 place{20, 0, 0};
    const PhTriangleMeshShapeDesc desc(makeMesh(data));
    const auto& shape = *addStaticShape({.t = place}, desc).is<PhTriangleMeshShape>();
    const PhMat34 turned{random.rotation(), {}};
    addStaticShape(turned, desc);

    size_t total = 0;
    for (int i = 0; i < 5; ++i) {
        const PhBounds3 bounds = random.bounds();
        // Only a negative distance counts, so a triangle that merely touches the box is left out.
        const auto reachesIn = [&](const PhTriangle& t) { return leastDistance(t, PhBox::fromBounds(bounds)) < 0; };
        std::set<uint32_t> expected;
        size_t expectedOfTurned = 0;
        for (uint32_t k = 0; k < data.triangles.size(); ++k) {
            PhTriangle triangle;
            // The two false arguments keep the triangle in shape space, the space in which the
            // bounds are given to the shape.
            shape.getTriangle(triangle, nullptr, nullptr, k, false, false);
            if (triangle.bounds().intersects(bounds) && reachesIn(triangle)) expected.insert(k);
            // This overwrites the triangle with its place in the turned shape, so the test for the
            // unturned one has to come first.
            for (PhVec3& vertex : triangle.verts) vertex = turned.transform(vertex);
            expectedOfTurned += triangle.bounds().intersects(bounds) && reachesIn(triangle);
        }
        // The smaller count is added, so the final check proves that both shapes had triangles to
        // find.
        total += std::min(expected.size(), expectedOfTurned);

        using enum PhTriangleQueryFlag;
        const PhBounds3 inWorld{bounds.min + place, bounds.max + place};
        EXPECT_THAT(shape.overlapAABBTriangles(bounds, {}), testing::UnorderedElementsAreArray(expected));
        EXPECT_THAT(shape.overlapAABBTriangles(inWorld, kWorldSpace), testing::UnorderedElementsAreArray(expected));
        EXPECT_EQ(shape.overlapAABBTriangles(bounds, kFirstContact).size(), expected.empty() ? 0u : 1u);

        std::vector<PhTriangle> found;
        EXPECT_EQ(scene->overlapAABBTriangles(bounds, found), expectedOfTurned);
        // The scene hands out triangles in world space, so they can be held against the bounds as
        // they are.
        EXPECT_TRUE(std::ranges::all_of(found, reachesIn));
    }
    EXPECT_GT(total, 20u);
}

TEST_F(MeshQueries, ATriangleTellsOfItsRidgeAndItsBoundary) {
    // A roof with its ridge along z, and a third triangle in the plane of the first.
    const MeshData roof{{{0, 1, 0}, {0, 1, 1}, {1, 0, 0}, {-1, 0, 0}, {1, 0, 1}}, {{0, 1, 2}, {1, 0, 3}, {2, 1, 4}}};
    const PhMat34 pose = RandomGeometry().pose();
    const auto& shape = *addStaticShape(pose, PhTriangleMeshShapeDesc(makeMesh(roof))).is<PhTriangleMeshShape>();
    PhRaycastHit hit;
    // The ray lands on the first triangle, because 0.2 + 0.2 < 1, and yields the internal index
    // that getTriangle needs.
    ASSERT_TRUE(shape.raycast(PhRay{{0.2f, 5, 0.2f}, -kAxisY}.transformed(pose), 10, {}, hit));

    using enum PhTriangleFlag;
    PhTriangle triangle;
    PhTriangle normals;
    PhTriangleFlags flags;
    ASSERT_TRUE(shape.getTriangle(triangle, &normals, &flags, hit.internalFaceIndex, false, true));
    const float slope = std::sqrt(0.5f);
    // With false and true the triangle is rotated but not moved, so the pose's translation is
    // absent here.
    EXPECT_THAT(triangle.verts[2], IsNear(pose.rotate(kAxisX)));
    // Edge 01 is the ridge and edge 20 has no neighbour, so both are active. Edge 12 borders a
    // triangle in the same plane and is not.
    EXPECT_EQ(flags, (PhTriangleFlags{kActiveEdge01, kActiveEdge20, kBoundaryEdge20}));
    // The ridge's normal is the plain mean of the two slopes' normals: (s, s, 0) and (-s, s, 0)
    // give (0, s, 0), which isn't brought to unit length. An inactive edge gets zero, and a
    // boundary edge its own triangle's normal.
    EXPECT_THAT(normals.verts, testing::ElementsAre(IsNear(pose.rotate({0, slope, 0})), IsNear(PhVec3()),
                                                    IsNear(pose.rotate({slope, slope, 0}))));
    EXPECT_FALSE(shape.getTriangle(triangle, nullptr, nullptr, 3));
}

TEST_F(MeshQueries, EachDrawingHasALineForEachOfItsThings) {
    using enum PhParameter;
    const MeshData box = boxMesh(PhVec3(1));
    PhShape& mesh = addStaticShape({}, PhTriangleMeshShapeDesc(makeMesh(box)));
    PhShape& hull = addStaticShape({}, PhConvexShapeDesc(makeHull(box)));
    sdk.setParameter(kVisualizationScale, 1);

    // The box has 12 triangles, which draw 3 edges each as a mesh, 36 in all, while the hull draws
    // the box's 12 edges. The diagonals of the sides are flat, so only 12 edges of the mesh are
    // active.
    for (const auto& [kind, ofMesh, ofHull] : {std::tuple{kVisualizeShapes, 36u, 12u},
                                               {kVisualizeVertexNormals, 8, 8},
                                               {kVisualizeFaceNormals, 12, 6},
                                               {kVisualizeActiveEdges, 12, 0}}) {
        sdk.setParameter(kind, 0.5f);
        for (const bool meshShows : {true, false}) {
            mesh.setFlag(PhShapeFlag::kVisualization, meshShows);
            // Just one of the two is drawn at a time, because the scene's lines don't tell which
            // shape they belong to.
            hull.setFlag(PhShapeFlag::kVisualization, !meshShows);
            run(1);
            const auto lines = scene->getDebugRenderable()->lines;
            EXPECT_EQ(lines.size(), meshShows ? ofMesh : ofHull);
            const bool areNormals = kind == kVisualizeVertexNormals || kind == kVisualizeFaceNormals;
            // A normal of length 0.5 ends about 0.5 outside the box, whereas an edge ends on its
            // surface, so 0.4 tells them apart.
            for (const PhDebugLine& line : lines)
                EXPECT_EQ(signedDistance(line.p1, PhBox{{}, PhVec3(1)}) > 0.4f, areNormals);
        }
        // Turned off again so that the next kind is counted alone.
        sdk.setParameter(kind, 0);
    }
}

}  // namespace
}  // namespace ph::test
