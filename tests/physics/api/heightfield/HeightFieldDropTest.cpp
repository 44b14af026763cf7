/*
 * Drops, pushes and slides bodies on height fields, and on triangle meshes cooked as height
 * fields, and checks their positions, speeds and energy while the scene steps. Samples become a
 * field through describeTerrain, addTerrain puts it in the scene, then bodies are added and run()
 * steps them between the checks. replaceScene discards the old scene with its actors, so
 * references into it must be taken anew. The energy checks have no factor for mass and rely on
 * bodies that weigh 1.
 */
#include "physics/api/meshes/PhMeshShape.h"
#include "tests/physics/api/heightfield/TerrainTest.h"
#include "tests/physics/support/CookedMeshes.h"

namespace ph::test {
namespace {

// Adds the rough bowl and the drop into it, plus hulls cooked from points. addBowl fixes the pose
// of the bowl and clearance undoes that pose by hand, so the two must change together.
class HeightFieldDropTest : public TerrainTest {
protected:
    PhConvexShapeDesc describeHull(const MeshData& points) {
        MemoryStream cooked = cookConvex(points.vertices);
        return PhConvexShapeDesc(sdk.createConvexMesh(cooked));
    }

    /// A rough bowl of 16 x 16 cells with its middle at the origin, mirrored in x. With `up` = -1 it hangs upside down.
    PhHeightFieldShape& addBowl(float up) {
        RandomGeometry random;
        HeightSamples samples = HeightSamples::rough(17, 17, random, 10);
        for (uint32_t i = 0; i < samples.samples.size(); ++i) {
            // The rise is 3 units for every squared step from the middle sample (8, 8): 0 there
            // and 3 * (64 + 64) = 384 at a corner, which kHeightScale turns into 3.84. It is added
            // to the random height, so the roughness stays.
            const float rise = 3 * (square(float(i / 17) - 8) + square(float(i % 17) - 8));
            samples.samples[i].height += static_cast<int16_t>(up * rise);
        }
        // The thickness has the opposite sign of `up`, so the solid side lies behind the surface
        // as the bodies meet it: -1 for the standing bowl, 1 for the hanging one. Gravity is
        // turned to match and pulls towards the surface in both.
        PhHeightFieldShapeDesc desc = describeTerrain(samples, -up);
        // Row r now lies at shape x = -r, and the pose below takes row 8 to world x = 8 - 8 = 0.
        // Columns run along +z, so column 8 lands on z = -8 + 8 = 0.
        desc.rowScale = -1;
        scene->setGravity(kAxisY * (-up * kGravity));
        scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
        return addTerrain(desc, {.t = {8, 0, -8}});
    }

    /// The height over the bowl of a point in the world.
    static float clearance(const PhHeightFieldShape& bowl, const PhVec3& point) {
        // Undoes the translation (8, 0, -8) of addBowl; there is no rotation to undo. World x = 0
        // asks at shape x = -8, which is row 8. Under the hanging bowl the result is negative on
        // the free side, so callers multiply it by `up`.
        return point.y - bowl.getHeightAtShapePoint(point.x - 8, point.z + 8);
    }

    PhActor& drop(const PhShapeDesc& shape, const PhHeightFieldShape& bowl, float up, RandomGeometry& random) {
        PhVec3 position = random.vector(-3, 3);
        // The random y cancels out: y + 1.5 * up - (y - h) leaves h + 1.5 * up, where h is the
        // height of the bowl at that x and z. The body starts 1.5 from the surface on its free
        // side.
        position.y += up * 1.5f - clearance(bowl, position);
        PhActor& body = addBody(position, shape);
        body.setGlobalOrientation(random.rotation());
        return body;
    }
};

TEST_F(HeightFieldDropTest, NothingFallsThroughOrGainsEnergy) {
    const PhSphereShapeDesc pea(0.1f);
    const PhCapsuleShapeDesc pill(0.3f, 0.8f);
    const PhCapsuleShapeDesc rod(0.08f, 2);
    const PhBoxShapeDesc plate({1, 0.06f, 0.7f});
    const PhBoxShapeDesc beam({0.06f, 0.06f, 1.1f});
    const PhConvexShapeDesc rock = describeHull(icosahedron(0.5f));
    const PhConvexShapeDesc slab = describeHull(boxMesh({0.5f, 0.06f, 0.4f}));
    const PhShapeDesc* shapes[] = {&kUnitBall, &pea, &pill, &rod, &kUnitBox, &plate, &beam, &rock, &slab};

    RandomGeometry random;
    for (const float up : {1.0f, -1.0f}) {
        replaceScene();
        const PhHeightFieldShape& bowl = addBowl(up);
        // Kinetic plus potential energy for a mass of 1, with `up` turning the height against
        // gravity. Contacts and friction should only take energy away, so a rise means that a
        // contact pushed too hard.
        const auto energyOf = [&](const PhActor& body) {
            return body.computeKineticEnergy() + kGravity * up * body.getGlobalPosition().y;
        };
        // Nine shapes with four drops each make 36 trials per bowl. Each body is released at the
        // end of its trial, so it never meets another.
        for (size_t trial = 0; trial < 4 * std::size(shapes); ++trial) {
            SCOPED_TRACE(testing::Message()
                         << "shape " << trial % std::size(shapes) << ", trial " << trial << ", up " << up);
            PhActor& body = drop(*shapes[trial % std::size(shapes)], bowl, up, random);
            const float startEnergy = energyOf(body);
            for (int step = 0; step < 150; ++step) {
                run(1);
                // Checked after every step, because friction could eat up a kick before the last
                // one.
                ASSERT_LT(energyOf(body), startEnergy + 0.01f) << step;
            }
            // Even the thin plate and beam lie with their centre about 0.06 off the ground, so a
            // centre more than 0.03 behind the surface has gone through.
            EXPECT_GT(up * clearance(bowl, body.getGlobalPosition()), -0.03f);
            EXPECT_LT(body.getGlobalPosition().length(), 7);
            scene->releaseActor(body);
        }
    }
}

TEST_F(HeightFieldDropTest, AHoleOrAPitInAHilltopKeepsWhatIsPushedAgainstItsWalls) {
    // In height units: 200 at the middle, which is 2.0 in the world, and 200 - 4 * 128 = -312 at a
    // corner.
    const auto hilltop = [](float x, float z) { return 200 - 4 * (square(x - 8) + square(z - 8)); };
    // The strict bounds pick two different sets. Asked with cell centres, cells 6, 7 and 8 are in,
    // which makes 3 x 3 holes. Asked with samples, only 7 and 8 are, so four samples sink and the
    // cells around them become steep walls.
    const auto isInHole = [](float x, float z) { return x > 6 && x < 9 && z > 6 && z < 9; };
    HeightSamples holed(17, 17);
    HeightSamples dug(17, 17);
    for (uint32_t i = 0; i < 17 * 17; ++i) {
        const uint32_t row = i / 17, column = i % 17;
        const auto height = static_cast<int16_t>(hilltop(float(row), float(column)));
        holed.samples[i].height = dug.samples[i].height = height;
        if (isInHole(row + 0.5f, column + 0.5f)) holed.setCellMaterial(row, column, HeightSamples::kHole);
        if (isInHole(float(row), float(column))) dug.samples[i].height -= 300;
    }
    // The same hole in a mesh that was cooked as a height field.
    MeshData mesh = gridMesh(16, 1, [&](float x, float z) { return hilltop(x, z) * kHeightScale; });
    // The copy must be made before the triangles are erased: the dug mesh keeps them all and has
    // its vertices lowered by 3, the same as 300 units in the field.
    MeshData dugData = mesh;
    for (PhVec3& vertex : dugData.vertices) vertex.y -= isInHole(vertex.x, vertex.z) ? 3 : 0;
    std::erase_if(mesh.triangles, [&](const TriangleIndices& triangle) {
        const PhVec3 center = triangleAt(triangle, mesh.vertices).centroid();
        return isInHole(center.x, center.z);
    });
    TriangleMeshCookDesc meshDesc = mesh.triangleDesc();
    meshDesc.heightFieldVerticalAxis = PhHeightFieldAxis::kY;
    meshDesc.heightFieldVerticalExtent = -20;
    MemoryStream cooked = cookTriangles(meshDesc);
    const PhTriangleMeshShapeDesc holedMesh(sdk.createTriangleMesh(cooked));
    meshDesc = dugData.triangleDesc();
    meshDesc.heightFieldVerticalAxis = PhHeightFieldAxis::kY;
    meshDesc.heightFieldVerticalExtent = -20;
    cooked = cookTriangles(meshDesc);
    const PhTriangleMeshShapeDesc dugMesh(sdk.createTriangleMesh(cooked));

    const PhConvexShapeDesc rock = describeHull(icosahedron(0.45f));
    const PhBoxShapeDesc crate(PhVec3(0.4f));
    const PhSphereShapeDesc ball(0.4f);
    const PhCapsuleShapeDesc pill(0.3f, 0.5f);
    const PhHeightFieldShapeDesc holedField = describeTerrain(holed, 0);
    const PhHeightFieldShapeDesc dugField = describeTerrain(dug, 0);
    for (const PhShapeDesc* ground :
         std::initializer_list<const PhShapeDesc*>{&holedField, &dugField, &holedMesh, &dugMesh}) {
        replaceScene();
        addStatic({}, *ground);
        RandomGeometry random;
        for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&crate, &rock, &ball, &pill}) {
            for (int trial = 0; trial < 12; ++trial) {
                SCOPED_TRACE(testing::Message() << int(ground->getType()) << " with " << int(shape->getType()));
                const PhVec3 push(random.between(-6, 6), 0, random.between(-6, 6));
                // The centre starts 1.2 to 1.5 high, below the rim, whose lowest corner (6, 6) is
                // at 200 - 4 * 8 = 168, or 1.68. The push is level, so a body that comes out on
                // top was lifted by the walls.
                PhActor& body = addBody({7.5f, 2 - random.between(0.5f, 0.8f), 7.5f}, *shape, {.linearVelocity = push});
                body.setGlobalOrientation(random.rotation());
                for (int step = 0; step < 80; ++step) {
                    run(1);
                    const PhVec3 place = body.getGlobalPosition();
                    // The limit is the hill as if it had no hole, taken at the body's own x and z,
                    // plus 0.1. Falling down the hole is allowed; only the way up is closed.
                    ASSERT_LT(place.y, hilltop(place.x, place.z) * kHeightScale + 0.1f) << push;
                }
                scene->releaseActor(body);
            }
        }
    }
}

TEST_F(HeightFieldDropTest, AHoleSwallowsWhatFitsAndFlingsNothing) {
    constexpr float kBottom = -3;
    HeightSamples samples(9, 9);
    samples.setCellMaterial(4, 4, HeightSamples::kHole);
    MeshData mesh = gridMesh(8);
    // The centroids of both triangles of cell (4, 4) lie within it, so flooring finds just these
    // two. The opening is the square from 4 to 5, as in the field.
    std::erase_if(mesh.triangles, [&](const TriangleIndices& triangle) {
        const PhVec3 center = triangleAt(triangle, mesh.vertices).centroid();
        return std::floor(center.x) == 4 && std::floor(center.z) == 4;
    });
    TriangleMeshCookDesc meshDesc = mesh.triangleDesc();
    meshDesc.heightFieldVerticalAxis = PhHeightFieldAxis::kY;
    meshDesc.heightFieldVerticalExtent = kBottom;
    MemoryStream cooked = cookTriangles(meshDesc);
    const PhTriangleMeshShapeDesc holedMesh(sdk.createTriangleMesh(cooked));
    // The field is as thick as the mesh is extended, so the one limit kBottom serves for both
    // grounds.
    const PhHeightFieldShapeDesc holedField = describeTerrain(samples, kBottom);

    PhSphereShapeDesc pea(0.08f);
    PhCapsuleShapeDesc pill(0.05f, 0.6f);
    PhBoxShapeDesc plank({0.4f, 0.05f, 0.15f});
    PhConvexShapeDesc rock = describeHull(icosahedron(0.4f));
    PhCapsuleShapeDesc rod(0.05f, 1.6f);
    PhBoxShapeDesc board({0.8f, 0.06f, 0.15f});
    // The order counts, for the last check tells the shapes apart by `i % 6 < 4`. The first four
    // are each shorter than the opening of 1. The rod, 1.6 + 2 * 0.05 = 1.7 long, and the board,
    // 1.6 long, can lie across it.
    PhShapeDesc* const shapes[] = {&pea, &pill, &plank, &rock, &rod, &board};
    for (PhShapeDesc* shape : shapes) shape->group = 1;
    for (const PhShapeDesc* ground : std::initializer_list<const PhShapeDesc*>{&holedMesh, &holedField}) {
        replaceScene();
        // The bodies are all in group 1, which does not collide with itself, so 360 of them can
        // start in one spot and fall as if alone.
        scene->setGroupCollisionFlag(1, 1, false);
        addStatic({}, *ground);
        RandomGeometry random;
        std::vector<PhActor*> bodies;
        for (int i = 0; i < 360; ++i) {
            const PhVec3 start(random.between(4.1f, 4.9f), 1, random.between(4.1f, 4.9f));
            bodies.push_back(&addBody(start, *shapes[i % 6]));
            bodies.back()->setGlobalOrientation(random.rotation());
        }
        for (int step = 0; step < 150; ++step) {
            run(1);
            for (size_t i = 0; i < bodies.size(); ++i) {
                const float height = bodies[i]->getGlobalPosition().y;
                // Counted from height 1, where a body at rest has 0. At height -1 it may have up
                // to 2 * kGravity + 0.5 of kinetic energy.
                ASSERT_LT(bodies[i]->computeKineticEnergy() + kGravity * (height - 1), 0.5f)
                    << int(ground->getType()) << " shape " << i % 6 << " step " << step;
            }
        }
        for (size_t i = 0; i < bodies.size(); ++i) {
            const bool fits = i % 6 < 4;
            // What fits must have passed the bottom, so a body stuck in the opening fails. For the
            // long ones it is enough to end below their start.
            EXPECT_LT(bodies[i]->getGlobalPosition().y, fits ? kBottom : 1)
                << int(ground->getType()) << " shape " << i % 6;
        }
    }
}

TEST_F(HeightFieldDropTest, NoCliffOfAMeshFlingsUpWhatTouchesItsFoot) {
    constexpr float kLines[] = {-9, -1.51f, -1.5f, 1.5f, 1.51f, 9};
    MeshData mesa = gridMesh(5);
    for (PhVec3& vertex : mesa.vertices) {
        const bool isOnTop = std::max(std::fabs(vertex.x - 2.5f), std::fabs(vertex.z - 2.5f)) < 1;
        vertex = {kLines[std::lround(vertex.x)], isOnTop ? 6.0f : 0.0f, kLines[std::lround(vertex.z)]};
    }
    TriangleMeshCookDesc solid = mesa.triangleDesc();
    solid.heightFieldVerticalAxis = PhHeightFieldAxis::kY;
    solid.heightFieldVerticalExtent = -3;
    MemoryStream cooked = cookTriangles(solid);
    addStatic({}, PhTriangleMeshShapeDesc(sdk.createTriangleMesh(cooked)));
    scene->setGroupCollisionFlag(1, 1, false);

    PhBoxShapeDesc crate({0.5f, 0.3f, 0.2f});
    PhConvexShapeDesc rock = describeHull(icosahedron(0.4f));
    RandomGeometry random;
    for (PhShapeDesc* shape : std::initializer_list<PhShapeDesc*>{&crate, &rock}) {
        shape->group = 1;
        for (int i = 0; i < 60; ++i) {
            // A ring of radius 5 at height 1. The velocity below is -1.5 times the position, so
            // 7.5 inwards and 1.5 down, and the bodies run into the wall near its foot.
            const PhVec3 start = PhMat33(PhQuat::fromAxisAngle(kAxisY, random.between(0, 2 * kPi))) * PhVec3(5, 1, 0);
            PhActor& body = addBody(start, *shape);
            body.setGlobalOrientation(random.rotation());
            body.setLinearVelocity(start * -1.5f);
        }
    }
    for (int step = 0; step < 200; ++step) {
        run(1);
        for (const PhActor* actor : scene->getActors()) ASSERT_LT(actor->getGlobalPosition().y, 2) << step;
    }
}

TEST_F(HeightFieldDropTest, ABodyThatFallsFromHighStaysOnAFlatFieldAndBesideAThickOneThatItRunsInto) {
    const PhSphereShapeDesc ball(0.1f);
    const PhBoxShapeDesc crate(PhVec3(0.1f));
    const PhCapsuleShapeDesc pill(0.1f, 0.1f);
    const PhConvexShapeDesc rock = describeHull(icosahedron(0.1f));
    PhHeightFieldShape& flat = addTerrain(describeTerrain(HeightSamples(21, 21), 0));
    std::vector<PhActor*> bodies;
    for (int i = 0; i < 80; ++i) {
        const PhShapeDesc* shapes[] = {&ball, &crate, &pill, &rock};
        // Ten by eight bodies, 1.6 apart; the integer division comes before the factor. Start
        // heights go from 25 to 28.95, so the bodies do not all strike at the same moment.
        bodies.push_back(&addBody({2.2f + i % 10 * 1.6f, 25 + 0.05f * i, 2.2f + i / 10 * 1.6f}, *shapes[i % 4]));
    }
    run(180);
    for (const PhActor* body : bodies) EXPECT_NEAR(body->getGlobalPosition().y, 0.05f, 0.06f);

    // A block from x = 10 to 14 and z = 8 to 12, with its top at 2 and 2 thick, so it stands on
    // the flat field and the ball meets its side.
    addTerrain(describeTerrain(HeightSamples(5, 5, 200), -2), {.t = {10, 0, 8}});
    // One row of the small bodies came down around z = 10.2, in the way of the ball at 10.1.
    for (PhActor* body : bodies) scene->releaseActor(*body);
    PhActor& rolling = addBody({7, kRestHeight, 10.1f}, kUnitBall, {.linearVelocity = {5, 0, 0}});
    run(100);
    EXPECT_NEAR(rolling.getGlobalPosition().y, kRestHeight, 0.02f);
    EXPECT_LT(rolling.getGlobalPosition().x, 9.6f);
    scene->releaseActor(flat.getActor());
}

TEST_F(HeightFieldDropTest, BodiesThatCoverHundredsOfCellsComeToRest) {
    RandomGeometry random;
    PhHeightFieldShapeDesc gravel = describeTerrain(HeightSamples::rough(60, 60, random, 3));
    // Cells of 0.1 put 30 x 30 = 900 of them under the crate, which is 3 wide.
    gravel.rowScale = gravel.columnScale = 0.1f;
    addTerrain(gravel, {.t = {-3, 0, -3}});
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});

    const PhBoxShapeDesc crate({1.5f, 0.5f, 1.5f});
    const PhConvexShapeDesc block = describeHull(boxMesh(crate.dimensions));
    const PhCapsuleShapeDesc trunk(0.5f, 3);
    for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&crate, &block, &trunk}) {
        PhActor& body = addBody({0, 0.8f, 0}, *shape);
        // Lays the capsule down along x, so that its whole length bears on the gravel.
        if (shape == &trunk) body.setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisZ, kPi / 2));
        run(100);
        EXPECT_TRUE(body.isSleeping()) << int(shape->getType());
        // Half height and radius are 0.5 for all three, so one place serves them. It includes x
        // and z, so creeping sideways fails too.
        EXPECT_THAT(body.getGlobalPosition(), IsNear({0, 0.48f, 0}, 0.06f)) << int(shape->getType());
        scene->releaseActor(body);
    }
}

TEST_F(HeightFieldDropTest, NothingCatchesOnTheInnerEdgesOfFlatGround) {
    RandomGeometry random;
    addTerrain(describeTerrain(HeightSamples::rough(12, 12, random, 0)));
    const PhCapsuleShapeDesc pill(0.5f, 1);
    const PhConvexShapeDesc cube = describeHull(boxMesh(PhVec3(0.5f)));
    const PhShapeDesc* shapes[] = {&kUnitBall, &pill, &kUnitBox, &cube};

    for (const PhShapeDesc* shape : shapes) {
        for (const PhVec3 velocity : {PhVec3(4, 0, 0), PhVec3(3, 0, 3), PhVec3(1.3f, 0, 3.7f)}) {
            PhActor& body = addBody({2, kRestHeight, 2}, *shape, {.linearVelocity = velocity});
            body.setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisZ, kPi / 2));
            run(90);
            // Needs a default material without friction. A contact normal taken from an inner edge
            // instead of the face would brake, turn or lift the body.
            EXPECT_THAT(body.getLinearVelocity(), IsNear(velocity, 0.01f)) << int(shape->getType());
            EXPECT_NEAR(body.getGlobalPosition().y, kRestHeight, 0.005f);
            scene->releaseActor(body);
        }
    }
}

TEST_F(HeightFieldDropTest, EachTriangleHasItsOwnMaterial) {
    // The index of the sandpaper has a high bit, and that of the ice is the one before it.
    PhMaterial* sandpaper = nullptr;
    while (sandpaper == nullptr || sandpaper->getMaterialIndex() < 0x82) sandpaper = scene->createMaterial({});
    sandpaper->loadFromDesc({.dynamicFriction = 2, .staticFriction = 2});

    // A field of one material and holes needs no look at the triangles, but must give the same.
    for (const uint8_t otherLane : {HeightSamples::kSoil, HeightSamples::kHole}) {
        HeightSamples samples(12, 5);
        // Columns 0 and 1, z from 0 to 2, get the 2 that the high bits 0x80 turn into 0x82, the
        // sandpaper. The rest is the other lane, and the boxes run along the middle of each.
        for (uint32_t i = 0; i < 12 * 5; ++i) samples.setCellMaterial(i / 5, i % 5, i % 5 < 2 ? 2 : otherLane);
        PhHeightFieldShapeDesc desc = describeTerrain(samples);
        desc.materialIndexHighBits = 0x80;
        PhActor& ground = addTerrain(desc).getActor();

        PhActor& rough = addBody({1, kRestHeight, 1}, kUnitBox, {.linearVelocity = {2, 0, 0}});
        PhActor& other = addBody({1, kRestHeight, 3}, kUnitBox, {.linearVelocity = {2, 0, 0}});
        run(60);
        EXPECT_LT(rough.getLinearVelocity().length(), 0.1f);
        // Holds for both lanes: nothing brakes the box on the ice, and in the hole it falls
        // without a contact.
        EXPECT_NEAR(other.getLinearVelocity().x, 2, 0.01f);
        EXPECT_EQ(other.getGlobalPosition().y < -1, otherLane == HeightSamples::kHole);
        // The next field takes the same place, so all three must be gone before it is added.
        for (PhActor* actor : {&ground, &rough, &other}) scene->releaseActor(*actor);
    }
}

TEST_F(HeightFieldDropTest, APileIsTheSameOnAnyNumberOfThreadsAndThenAllocatesNothing) {
    const PhCapsuleShapeDesc pill(0.3f, 0.8f);
    const PhConvexShapeDesc rock = describeHull(icosahedron(0.5f));
    const PhShapeDesc* shapes[] = {&kUnitBall, &pill, &kUnitBox, &rock};

    const auto settle = [&](uint32_t workers) {
        replaceScene(workers);
        addBowl(1);
        std::vector<PhActor*> bodies;
        for (int i = 0; i < 16; ++i) {
            const PhVec3 position(float(i / 4) * 1.7f - 2.5f, 1.5f, float(i % 4) * 1.7f - 2.5f);
            // The high wake-up counter keeps the pile awake, so the steps counted for allocations
            // still have contacts to solve.
            bodies.push_back(&addBody(position, *shapes[i % 4], {.wakeUpCounter = 1000, .angularDamping = 5}));
        }
        run(250);
        std::vector<PhMat34> poses;
        for (const PhActor* body : bodies) poses.push_back(body->getGlobalPose());
        return poses;
    };
    const std::vector<PhMat34> threaded = settle(3);
    // Compared without tolerance, so even a different order of summing forces would show.
    // settle(0) runs last, and its scene is the one used for the allocation check.
    EXPECT_EQ(settle(0), threaded);

    const int allocations = allocator.allocations;
    run(10);
    EXPECT_EQ(allocator.allocations, allocations);
}

TEST_F(HeightFieldDropTest, ReportsMayReplaceOrRedrawTheGroundUnderAPile) {
    const PhCapsuleShapeDesc pill(0.3f, 0.8f);
    const PhConvexShapeDesc rock = describeHull(icosahedron(0.5f));
    const PhShapeDesc* shapes[] = {&kUnitBall, &pill, &kUnitBox, &rock};
    RandomGeometry random;
    // 8 to 13 samples are at least 7 cells, so a field that starts at -3.5 reaches 3.5 or more and
    // stays under the bodies.
    const auto draw = [&] { return HeightSamples::rough(8 + random.below(6), 8 + random.below(6), random, 10); };
    const PhMat34 place{.t = {-3.5f, 0, -3.5f}};
    PhHeightFieldShape* ground = &addTerrain(describeTerrain(draw()), place);

    std::vector<PhActor*> bodies;
    for (int i = 0; i < 8; ++i) {
        bodies.push_back(
            &addBody({i / 3 * 1.5f - 1.5f, 1, i % 3 * 1.5f - 1.5f}, *shapes[i % 4], {.angularDamping = 5}));
        bodies.back()->setContactReportFlags(PhContactPairFlag::kAnyReport);
    }
    int changes = 0;
    // Called from within run(), and acts on about one report in 30. The first change makes the
    // counter 1 and so replaces the ground; the next one redraws the field in place, and so on in
    // turn. `ground` is captured by reference so that later calls find the new shape.
    listener.onContact = [&](const PhContactPair&, PhContactPairFlags) {
        if (random.below(30) != 0) return;
        PhHeightField& field = ground->getHeightField();
        if (++changes % 2 == 0) {
            field.loadFromDesc(draw().describe(-1));
        } else {
            // The actor goes first, since a field is not released while a shape uses it. After
            // that, `field` must not be used again.
            scene->releaseActor(ground->getActor());
            sdk.releaseHeightField(field);
            ground = &addTerrain(describeTerrain(draw()), place);
        }
    };
    run(100);
    EXPECT_GT(changes, 10);
    // A replacement removes one field and makes one, and a redraw makes none, so a count above 1
    // would be a leak.
    EXPECT_EQ(sdk.getNbHeightFields(), 1u);
    for (const PhActor* body : bodies) EXPECT_GT(body->getGlobalPosition().y, 0);
}

}  // namespace
}  // namespace ph::test
