/*
 * Checks contacts with triangle meshes: plain sheets and closed solids through Pair, and meshes
 * cooked with a vertical extent through Terrain, which calls their generators directly. The
 * supports are simple enough that depth, normal and points follow from a few numbers, and many are
 * placed so that shapes stand on seams, where neighbouring triangles could report a corner twice
 * or push sideways. Other tests fix when a triangle ignores a shape behind it. One runs a Pair
 * that keeps its cache beside one that is reset before each step, and wants the same answer from
 * both.
 */
#include "physics/collision/terrain/TerrainContacts.h"
#include "tests/physics/collision/ContactRecorder.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using testing::Each;
using testing::Field;
using testing::FloatNear;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

// Handed to the terrain generators. The separations expected from them are still the full depths,
// such as 0.4 - 0.5 = -0.1 for the cube.
constexpr float kRestDepth = 0.05f;

/// Level, from -4 to 4 along x and z.
MeshData levelGrid() {
    // Sixteen cells of 0.5 make 8, and the shift centres them, so the origin is on a vertex and
    // seams run through every multiple of 0.5.
    return gridMesh(16, 0.5f).transformed({.t = {-4, 0, -4}});
}

/// Falls off at 45 degrees on both sides of the z axis.
MeshData ridge() {
    // The height is taken before the shift, so the crest at x = 4 ends up at 0. Two cells a side
    // give heights of -4, 0 and -4 across it.
    return gridMesh(2, 4, [](float x, float) { return -std::fabs(x - 4); }).transformed({.t = {-4, 0, -4}});
}

MeshData oneTriangle() {
    // Wound to face up, with its centroid at the origin and its sides far from the shapes that are
    // put on its middle.
    return {{{-20, 0, -10}, {0, 0, 20}, {20, 0, -10}}, {{0, 1, 2}}};
}

auto allHave(const PhVec3& normal, float separation) {
    // Each() holds for an empty list, so emptiness has to be ruled out first.
    return testing::AllOf(testing::Not(IsEmpty()), Each(Field(&LowContact::normal, IsNear(normal))),
                          Each(Field(&LowContact::separation, FloatNear(separation, 1e-4f))));
}

auto areBottomCornersAt(float y) {
    // Wants exactly these four points, so a corner reported by two triangles fails.
    return UnorderedElementsAre(IsNear({-0.5f, y, -0.5f}), IsNear({0.5f, y, -0.5f}), IsNear({-0.5f, y, 0.5f}),
                                IsNear({0.5f, y, 0.5f}));
}

TEST(MeshContacts, ABoxRestsOnItsFourCornersWhateverItsSupportIsMadeOf) {
    const PhVec3 extents(2, 1, 2);
    const auto hull = makeConvexMesh(boxMesh(extents).vertices);
    const auto closed = makeTriangleMesh(boxMesh(extents));
    const auto grid = makeTriangleMesh(levelGrid());
    const auto single = makeTriangleMesh(oneTriangle());
    const auto cube = makeConvexMesh(boxMesh(PhVec3(0.5f)).vertices);
    // The number is the height of the support's top above its origin. The pose lowers the support
    // by it, so all tops come to 0 and the cube at 0.4 is sunk by 0.1 everywhere. On the grid its
    // corners fall on vertices that several triangles share.
    const std::pair<LowGeometry, float> supports[] = {{LowGeometry::plane(), 0},
                                                      {LowGeometry::convex(*hull), 1},
                                                      {LowGeometry::triangles(*closed), 1},
                                                      {LowGeometry::triangles(*grid), 0},
                                                      {LowGeometry::triangles(*single), 0}};
    for (const LowGeometry& box : {LowGeometry::box(PhVec3(0.5f)), LowGeometry::convex(*cube)}) {
        for (const auto& [support, top] : supports) {
            SCOPED_TRACE(testing::Message() << int(box.type) << " on " << int(support.type) << " at " << top);
            const PhMat34 pose{support.type == LowGeometryType::kPlane ? turn(kAxisZ, 90) : PhMat33(), {0, -top, 0}};
            const Recorder found = Pair{box, support}.collide({.t = {0, 0.4f, 0}}, pose);
            EXPECT_THAT(found.contacts, allHave(kAxisY, -0.1f));
            EXPECT_THAT(found.points(), areBottomCornersAt(-0.1f));
        }
    }
}

TEST(MeshContacts, OnALevelMeshEveryShapeMeetsThePlaneOfItsTriangles) {
    const auto grid = makeTriangleMesh(levelGrid());
    const auto ball = makeConvexMesh(icosahedron(0.5f).vertices);
    RandomGeometry random;
    for (const LowGeometry& shape : {LowGeometry::sphere(0.5f), LowGeometry::capsule(0.1f, 0.8f),
                                     LowGeometry::box({0.9f, 0.1f, 0.5f}), LowGeometry::convex(*ball)}) {
        Pair onMesh{shape, LowGeometry::triangles(*grid)};
        Pair onPlane{shape, LowGeometry::plane()};
        for (int trial = 0; trial < 200; ++trial) {
            SCOPED_TRACE(int(shape.type));
            const PhMat34 world = random.pose();
            PhMat34 pose{random.rotation(), multiply(random.point(), {1, 0, 1})};
            // Every other one stands right on a seam.
            if (trial % 2) pose.t.x = std::round(pose.t.x);
            // At height 0 the shape crosses the plane, so there is a contact to measure, and its
            // depth is how far the shape reaches down. A sphere of 0.5 gives -0.5 and is put at
            // 0.5 + 0.02 = 0.52, just clear of the mesh.
            pose.t.y = -onPlane.collide(pose, {turn(kAxisZ, 90)}).deepest() + 0.02f;
            ASSERT_THAT(onMesh.collide(world * pose, world).contacts, IsEmpty());

            // From 0.02 above to 0.05 below: the sphere is now at 0.45.
            pose.t.y -= 0.07f;
            const Recorder found = onMesh.collide(world * pose, world);
            ASSERT_FALSE(found.contacts.empty());
            ASSERT_NEAR(found.deepest(), -0.05f, 0.01f);
            ASSERT_THAT(found.contacts, Each(Field(&LowContact::normal, IsNear(world.rotate(kAxisY), 1e-2f))));
            // The second feature is the index of a triangle of the mesh, and the point, taken back
            // into mesh space, must be within 0.1 of that triangle.
            const PhTriangle named = grid->getTriangle(found.contacts[0].feature1);
            ASSERT_LT(PointTriangleDistSq(world.inverseTransform(found.contacts[0].point), named).distanceSquared,
                      0.01f);
        }
    }
}

TEST(MeshContacts, ARidgePushesStraightUpOnWhatLiesAcrossIt) {
    const auto mesh = makeTriangleMesh(ridge());
    const PhMat33 onEdge = turn(kAxisX, 45);
    // The number is how far the shape reaches down in its rotation. A box of half size 0.5 stood
    // on its edge reaches 0.5 * sqrt(2) = 0.70711. The long sides lie along x, across the crest,
    // where neither slope's own normal is the right answer.
    const std::tuple<LowGeometry, PhMat33, float> cases[] = {{LowGeometry::sphere(0.5f), {}, 0.5f},
                                                             {LowGeometry::capsule(0.3f, 1), {}, 0.3f},
                                                             {LowGeometry::capsule(0.06f, 1), {}, 0.06f},
                                                             {LowGeometry::box({1, 0.2f, 0.5f}), {}, 0.2f},
                                                             {LowGeometry::box({1, 0.5f, 0.5f}), onEdge, 0.70711f}};
    for (const auto& [shape, rotation, reach] : cases) {
        SCOPED_TRACE(reach);
        const Recorder found = Pair{shape, LowGeometry::triangles(*mesh)}.collide({rotation, {0, reach - 0.05f, 1}});
        ASSERT_THAT(found.contacts, Each(Field(&LowContact::normal, IsNear(kAxisY))));
        EXPECT_NEAR(found.deepest(), -0.05f, 1e-4f);
    }
}

TEST(MeshContacts, ASolidThatRestsBesideARidgeIsNotThrownByTheFarSide) {
    const auto mesh = makeTriangleMesh(gridMesh(4, 1, [](float x, float) { return -0.7f * std::fabs(x - 2); }));
    const PhVec3 slopeNormal = PhVec3(-0.7f, 1, 0).unit();
    RandomGeometry random;
    Pair pair{LowGeometry::box(PhVec3(0.5f)), LowGeometry::triangles(*mesh)};
    for (int trial = 0; trial < 2000; ++trial) {
        const PhMat33 tilt(PhQuat::fromAxisAngle(random.direction(), random.between(0, 0.08f)));
        // A slope of 0.7 rises at about 35 degrees, so this lays the box on the near side, with a
        // small random tilt of up to 0.08 radians on top.
        const PhMat33 rotation = tilt * turn(kAxisZ, 35) * turn(kAxisY, random.between(-20, 20));
        const float height = PhBox{{}, PhVec3(0.5f), rotation}.radiusAlong(slopeNormal) - 0.05f;
        // The foot is this far from the crest along x, little enough for the box to reach up to
        // the crest or past it, where the far side's plane comes near as well.
        const float down = random.between(0.35f, 0.55f);
        const PhVec3 foot(2 - down, -0.7f * down, random.between(1.5f, 2.5f));
        const Recorder found = pair.collideAfresh({rotation, foot + slopeNormal * height});
        // The box is sunk by 0.05 into the near side. A contact made with the plane of the far
        // side could be far deeper and would throw the box off.
        ASSERT_THAT(found.contacts, Each(Field(&LowContact::separation, testing::Gt(-0.1f)))) << trial;
    }
}

TEST(MeshContacts, OverAHumpABoardLiesOnTheSameFacesWithAndWithoutAnUnderside) {
    // Flat up to x = 2, then falling by 0.4 over the next 2. Continued back to x = 1.88, the
    // falling plane is at 0.2 * 0.12 = 0.024, above the board's centre at 0.015.
    const MeshData hump = gridMesh(2, 2, [](float x, float) { return x > 2 ? -0.4f : 0; });
    const auto oneSided = makeTriangleMesh(hump);
    const auto twoSided = makeTriangleMesh(withBothSides(hump));
    const LowGeometry board = LowGeometry::box({0.3f, 0.02f, 0.1f});
    // Its middle is just behind the plane of the falling side.
    const PhMat34 pose{turn(kAxisZ, -8.5f), {1.88f, 0.015f, 1.5f}};
    const Recorder expected = Pair{board, LowGeometry::triangles(*oneSided)}.collide(pose);
    const Recorder found = Pair{board, LowGeometry::triangles(*twoSided)}.collide(pose);
    EXPECT_THAT(found.contacts, SizeIs(expected.contacts.size()));
    // The underside faces down, so a contact taken from it would fail here.
    EXPECT_THAT(found.contacts, Each(Field(&LowContact::normal, Field(&PhVec3::y, testing::Gt(0.9f)))));
}

TEST(MeshContacts, ATipInTheCreaseOfAGentleHollowIsHeld) {
    // The sides rise by only 0.05 per unit from the crease at x = 2. The tip of the spike is its
    // local origin and goes 0.05 under the crease, and the single contact must be at the tip
    // itself.
    const auto mesh = makeTriangleMesh(gridMesh(2, 2, [](float x, float) { return 0.05f * std::fabs(x - 2); }));
    const auto spike = makeConvexMesh(std::vector<PhVec3>{{0, 0, 0}, {1, 1, 0}, {-1, 1, 1}, {-1, 1, -1}});
    const Recorder found =
        Pair{LowGeometry::convex(*spike), LowGeometry::triangles(*mesh)}.collide({.t = {2, -0.05f, 1}});
    EXPECT_THAT(found.points(), testing::ElementsAre(IsNear({2, -0.05f, 1})));
}

TEST(MeshContacts, TrianglesIgnoreWhatIsBehindThemUnlessItCanOnlyHaveSunkIn) {
    const auto grid = makeTriangleMesh(levelGrid());
    const auto single = makeTriangleMesh(oneTriangle());
    // Puts the centres 0.2 under the surface. The grid lets such a round shape go, but the middle
    // of the single large triangle pushes it back up by 0.2 + 0.5 = 0.7.
    const PhMat34 behind{.t = {0, -0.2f, 0}};
    for (const LowGeometry& round : {LowGeometry::sphere(0.5f), LowGeometry::capsule(0.5f, 1)}) {
        EXPECT_THAT((Pair{round, LowGeometry::triangles(*grid)}.collide(behind).contacts), IsEmpty());
        EXPECT_THAT((Pair{round, LowGeometry::triangles(*single)}.collide(behind).contacts), allHave(kAxisY, -0.7f));
        // Only 0.02 under, the grid holds it too, at a depth of 0.02 + 0.5 = 0.52.
        EXPECT_THAT((Pair{round, LowGeometry::triangles(*grid)}.collide({.t = {0, -0.02f, 0.1f}}).contacts),
                    allHave(kAxisY, -0.52f));
    }
    // Past any of its three sides nothing can have sunk in.
    const PhTriangle face = oneTriangle().triangle(0);
    for (int k = 0; k < 3; ++k) {
        const PhVec3 middle = (face.verts[k] + face.verts[(k + 1) % 3]) / 2;
        // Goes 0.35 outwards from the middle of a side and 0.2 down. That is sqrt(0.35 * 0.35 +
        // 0.2 * 0.2) = 0.40 from the side, so a radius of 0.5 does reach it, and there must still
        // be no contact.
        const PhVec3 beside = middle + (middle - face.centroid()).unit() * 0.35f - kAxisY * 0.2f;
        for (const LowGeometry& round : {LowGeometry::sphere(0.5f), LowGeometry::capsule(0.5f, 0.01f)})
            EXPECT_THAT((Pair{round, LowGeometry::triangles(*single)}.collide({.t = beside}).contacts), IsEmpty()) << k;
    }
    // A box follows the same rule: let go at 0.2 under the grid, held at 0.05 with a depth of 0.05
    // + 0.5 = 0.55.
    Pair box{LowGeometry::box(PhVec3(0.5f)), LowGeometry::triangles(*grid)};
    EXPECT_THAT(box.collide(behind).contacts, IsEmpty());
    EXPECT_THAT(box.collide({.t = {0, -0.05f, 0}}).contacts, allHave(kAxisY, -0.55f));
}

TEST(MeshContacts, ABallThatHasFallenThroughAHoleIsNotPulledToItsRim) {
    MeshData holed = levelGrid();
    // Takes out the triangles whose centre is between 0 and 1 along both x and z, which leaves a
    // square hole with sides of 1.
    std::erase_if(holed.triangles, [&](const TriangleIndices& triangle) {
        const PhVec3 center = triangleAt(triangle, holed.vertices).centroid();
        return std::floor(center.x) == 0 && std::floor(center.z) == 0;
    });
    const auto mesh = makeTriangleMesh(holed);
    Pair pair{LowGeometry::sphere(0.08f), LowGeometry::triangles(*mesh)};
    // The centre moves all over the hole at 0.01 under the level. At 0.03 from the rim a radius of
    // 0.08 overlaps the triangles there, yet they must not pull the ball back.
    for (float x = 0.03f; x < 0.98f; x += 0.047f) {
        for (float z = 0.03f; z < 0.98f; z += 0.047f)
            EXPECT_THAT(pair.collideAfresh({.t = {x, -0.01f, z}}).contacts, IsEmpty()) << x << " " << z;
    }
}

TEST(MeshContacts, ABallThatComesFastIsPushedStraightOffARoundRock) {
    const auto rock = makeTriangleMesh(sphereMesh(3, 12, 24));
    Pair pair{LowGeometry::sphere(0.5f), LowGeometry::triangles(*rock)};
    RandomGeometry random;
    for (int trial = 0; trial < 1000; ++trial) {
        const PhVec3 out = random.direction();
        // The rock has a radius of 3, so the ball is up to about 0.45 deep but its centre is still
        // outside. At such depths it overlaps many triangles, and none may push it far from
        // straight out.
        const Recorder found = pair.collideAfresh({.t = out * random.between(3.05f, 3.4f)});
        ASSERT_THAT(found.contacts, testing::Not(IsEmpty()));
        for (const LowContact& contact : found.contacts) ASSERT_GT(dot(contact.normal, out), 0.9f) << trial;
    }
}

TEST(MeshContacts, ACapRightOverAGentleSeamIsHeldThoughItStandsOnNeitherSide) {
    // The seam is at x = 4 and the centre of the lower cap is 0.45 above it. Straight down onto
    // the left slope it lands about 0.04 * 0.45 = 0.018 to the right of the seam, off that slope,
    // and likewise for the other. The seam has to hold the cap, which reaches to 1.45 - 1 - 0.5 =
    // -0.05.
    const auto roof = makeTriangleMesh(gridMesh(2, 4, [](float x, float) { return -0.04f * std::fabs(x - 4); }));
    const Recorder found =
        Pair{LowGeometry::capsule(0.5f, 1), LowGeometry::triangles(*roof)}.collide({turn(kAxisZ, 90), {4, 1.45f, 1}});
    EXPECT_THAT(found.contacts, allHave(kAxisY, -0.05f));
}

TEST(MeshContacts, APlaneGetsEachVertexBehindItOnce) {
    // The triangles of a box share its corners, so going through them corner by corner would give
    // the same vertex several times.
    const auto mesh = makeTriangleMesh(boxMesh(PhVec3(0.5f)));
    const Recorder found =
        Pair{LowGeometry::triangles(*mesh), LowGeometry::plane()}.collide({.t = {0, 0.4f, 0}}, {turn(kAxisZ, 90)});
    EXPECT_THAT(found.contacts, allHave(kAxisY, -0.1f));
    EXPECT_THAT(found.points(), areBottomCornersAt(-0.1f));
}

TEST(MeshContacts, APairThatRemembersAgreesWithANewOne) {
    // The shift is a whole period of the sine, so the surface at x is still sin(x) * cos(z) / 3,
    // and the mesh now reaches to both sides of x = 0.
    const auto hills = makeTriangleMesh(gridMesh(8, 1, [](float x, float z) {
                                            return std::sin(x) * std::cos(z) / 3;
                                        }).transformed({.t = {-2 * kPi, 0, 0}}));
    const auto slab = makeConvexMesh(boxMesh({4, 0.1f, 4}).vertices);
    const auto ball = makeConvexMesh(icosahedron(0.5f).vertices);
    // The round shapes remember only which triangles are near, which must not show at all.
    const std::tuple<LowGeometry, LowGeometry, float> cases[] = {
        {LowGeometry::sphere(0.5f), LowGeometry::triangles(*hills), 0},
        {LowGeometry::capsule(0.4f, 0.5f), LowGeometry::triangles(*hills), 0},
        {LowGeometry::convex(*ball), LowGeometry::triangles(*hills), 0.03f},
        {LowGeometry::convex(*ball), LowGeometry::convex(*slab), 0.03f}};
    for (const auto& [shape, support, tolerance] : cases) {
        // The old pair keeps its cache over all steps, while the fresh one drops its pair cache
        // before each. The steps are small, 0.003 along x and 0.1 degrees, so that what was kept
        // from one step can be used in the next.
        Pair old{shape, support};
        Pair fresh{shape, support};
        int touching = 0;
        for (int step = 0; step < 1000; ++step) {
            const float x = 0.003f * step - 1.5f;
            const PhMat34 pose{turn(kAxisZ, 0.1f * step), {x, 0.45f + std::sin(x) / 6, 0.7f}};
            // deepest() needs at least one contact, so none counts as a depth of 0.
            const auto depthOf = [](const Recorder& found) { return found.contacts.empty() ? 0 : found.deepest(); };
            const Recorder found = old.collide(pose);
            const Recorder expected = fresh.collideAfresh(pose);
            touching += !found.contacts.empty();
            ASSERT_NEAR(depthOf(found), depthOf(expected), tolerance) << int(shape.type) << " at " << step;
            // Round shapes must give the very same points in the same order. Hulls may differ by
            // the tolerance in depth, and their points are not compared.
            if (tolerance == 0) {
                ASSERT_EQ(found.points(), expected.points());
            }
        }
        EXPECT_GT(touching, 200);
    }
}

/// A unit cube as a box and as a hull against a mesh that is solid down, or up, to `extent`.
struct Terrain {
    // The extent is what makes a mesh terrain: cooked without it, the same triangles give the
    // terrain generators nothing to report.
    Terrain(const MeshData& data, float extent) {
        TriangleMeshCookDesc desc = data.triangleDesc();
        desc.heightFieldVerticalAxis = PhHeightFieldAxis::kY;
        desc.heightFieldVerticalExtent = extent;
        mesh = makeTriangleMesh(desc);
    }

    // Index 0 holds what the box met and index 1 what the hull met. Both generators must also
    // return true exactly when they reported a contact.
    std::array<Recorder, 2> meetCube(const PhMat34& pose, const PhMat34& meshPose = {}) {
        std::array<Recorder, 2> found;
        const bool byBox =
            ContactBoxHeightFieldMesh({pose.t, PhVec3(0.5f), pose.M}, *mesh, meshPose, kRestDepth, found[0], scratch);
        const bool byHull = ContactConvexHeightFieldMesh(*cube, pose, *mesh, meshPose, kRestDepth, found[1], scratch);
        EXPECT_EQ(byBox, !found[0].contacts.empty());
        EXPECT_EQ(byHull, !found[1].contacts.empty());
        return found;
    }

    std::unique_ptr<TriangleMesh> mesh;
    // As large as the box in meetCube, so both can be held to the same expectations.
    std::unique_ptr<ConvexMesh> cube = makeConvexMesh(boxMesh(PhVec3(0.5f)).vertices);
    LowContactCache scratch;
};

TEST(TerrainContacts, CornersOnSeamsAndVerticesInsideCountOnceWhicheverWayIsUp) {
    MeshData ceiling = gridMesh(4).transformed({.t = {-2, 0, -2}});
    // Built before the winding is swapped, so these triangles face up and the mesh is solid below
    // them.
    Terrain floor(ceiling, -5);
    // Now the same triangles face down, for a mesh that is solid above.
    for (TriangleIndices& triangle : ceiling.triangles) swapWinding(triangle);
    Terrain roof(ceiling, 5);
    RandomGeometry random;
    for (const PhMat34& world : {PhMat34(), random.pose()}) {
        for (const auto& [terrain, up] : {std::pair{&floor, kAxisY}, {&roof, -kAxisY}}) {
            for (const Recorder& found : terrain->meetCube(world * PhMat34{.t = up * 0.4f}, world)) {
                EXPECT_THAT(found.contacts, allHave(world.rotate(up), -0.1f));
                // Four corners of the cube, each on the diagonal of a cell, and the one grid
                // vertex at the origin, which is inside the cube.
                EXPECT_THAT(found.contacts, SizeIs(4 + 1));
            }
        }
    }
}

TEST(TerrainContacts, ARidgeIsMetByTheEdgesThatCrossIt) {
    // The cube's lower corners are at -0.1 where the slopes have fallen to -0.5, so no corner is
    // inside. The crest enters only through the lower edges at z = 0.5 and 1.5, and these give the
    // points.
    for (const Recorder& found : Terrain(ridge(), -10).meetCube({.t = {0, 0.4f, 1}})) {
        EXPECT_THAT(found.contacts, allHave(kAxisY, -0.1f));
        EXPECT_THAT(found.points(), Each(testing::AnyOf(IsNear({0, -0.1f, 0.5f}), IsNear({0, -0.1f, 1.5f}))));
    }
}

TEST(TerrainContacts, ASolidThatGrazesACliffIsOnlyAsDeepAsItReachesIntoIt) {
    // The edges of a spire run almost straight up, so a point just inside one lies far below it.
    Terrain spire(gridMesh(2, 1, [](float x, float z) { return x == 1 && z == 1 ? 20.0f : 0.0f; }), -5);
    const PhMat33 edgeFirst(PhQuat::fromAxisAngle(kAxisY, kPi / 2) * PhQuat::fromAxisAngle(kAxisX, kPi / 4));
    const float reach = std::sqrt(0.5f);
    // Along z = 1 the spire rises by 20 per unit, so at height 10 its surface is at x = 0.5. The
    // cube's leading edge goes to 0.52, only 0.02 in, though the surface straight above it is at
    // 10.4. Measured upwards the depth would be 0.4.
    for (const Recorder& found : spire.meetCube({edgeFirst, {0.5f - reach + 0.02f, 10, 1}})) {
        EXPECT_FALSE(found.contacts.empty());
        EXPECT_THAT(found.contacts, Each(Field(&LowContact::separation, testing::Gt(-0.05f))));
    }
}

TEST(TerrainContacts, ASingleTriangleIsAPlaneAndAnOrdinaryMeshIsNoTerrain) {
    Terrain terrain(oneTriangle(), -5);
    const Recorder found = terrain.meetCube({.t = {0, 0.4f, 0}})[0];
    EXPECT_THAT(found.points(), areBottomCornersAt(-0.1f));
    EXPECT_THAT(found.contacts, Each(Field(&LowContact::feature1, 0u)));

    // The same triangle cooked as an ordinary mesh must give no contacts, from the box or from the
    // hull.
    terrain.mesh = makeTriangleMesh(oneTriangle());
    EXPECT_THAT(terrain.meetCube({.t = {0, 0.4f, 0}}), Each(Field(&Recorder::contacts, IsEmpty())));
}

TEST(TerrainContacts, ACapsuleWhoseCentreIsUnderTheSurfaceIsPushedOutByItsEnds) {
    Terrain terrain(levelGrid(), -5);
    Recorder found;
    // The axis is 0.2 under the level surface, deep enough for a plain grid to ignore the capsule.
    // This mesh is solid to -5, so it pushes up by 0.2 + 0.5 = 0.7, with a point at the lowest
    // spot of each end.
    const PhCapsule sunk{{{-1, -0.2f, 0}, {1, -0.2f, 0}}, 0.5f};
    EXPECT_TRUE(ContactCapsuleTriangleMesh(sunk, *terrain.mesh, {}, kRestDepth, found, terrain.scratch));
    EXPECT_THAT(found.contacts, allHave(kAxisY, -0.7f));
    EXPECT_THAT(found.points(), UnorderedElementsAre(IsNear({-1, -0.7f, 0}), IsNear({1, -0.7f, 0})));
}

}  // namespace
}  // namespace ph::test
