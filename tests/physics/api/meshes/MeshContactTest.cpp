/*
 * Drops, slides, rolls and throws bodies at ground built from meshes, height fields and separate
 * static pieces, then checks that they neither fall through, catch on seams nor gain energy. A
 * typical test sets up the ground with startOn, or adds static actors to the fixture's scene,
 * loads material 0, adds bodies, steps with run and compares poses or velocities with values
 * worked out by hand. Material and group settings belong to the current scene, so tests that call
 * startOn in a loop make them again after it. Distances expected here, such as twice the speed
 * after run(100), put one step at 0.02 s.
 */
#include "tests/physics/api/meshes/MeshTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

class MeshContacts : public MeshTest {
protected:
    // A flat grid of 16 by 16 cells with one corner at the origin, so its middle is at x = z = 8.
    // It is const: tests that need it bent or raised change a copy. Two tests declare a local of
    // the same name, which hides this one inside them.
    const MeshData floor = gridMesh(16);
};

// Energy is taken as kinetic energy plus kGravity times the height gained since the start, which
// is right for a body of mass one. A body starts at rest, so the sum begins at zero, and damping
// and friction can only lower it. The margin of 0.1 covers small errors of the solver. Both checks
// run after each step, so a brief dip or kick fails as well.
TEST_F(MeshContacts, NothingFallsThroughHillsOrGainsEnergyOnThem) {
    const PhBoxShapeDesc plate({0.5f, 0.08f, 0.4f});
    const PhCapsuleShapeDesc stick(0.1f, 1);
    const PhConvexShapeDesc rock(makeHull(icosahedron(0.5f)));
    const PhConvexShapeDesc shard(makeHull(boxMesh({0.5f, 0.08f, 0.3f})));
    const PhShapeDesc* const shapes[] = {&kUnitBall, &kUnitBox, &plate, &stick, &rock, &shard};
    // Each entry ties a kind of ground to the function that gives its height. The same function
    // builds the mesh and later serves as the measure of where the surface is, so the two have to
    // stay paired.
    const std::pair<Ground, float (*)(float, float)> grounds[] = {{Ground::kPlainMesh, terrainHeight},
                                                                  {Ground::kHeightFieldMesh, terrainHeight},
                                                                  {Ground::kHeightFieldMesh, furrowHeight}};

    for (const auto& [kind, heightAt] : grounds) {
        const MeshData hills = gridMesh(60, 1, heightAt);
        startOn(describeGround(hills, kind));
        RandomGeometry random;
        std::vector<std::pair<PhActor*, float>> bodies;
        for (int i = 0; i < 36; ++i) {
            // Bodies stand in six columns and six rows, 5 m apart, moved by up to 1 m, so
            // neighbours begin at least 4 m from each other. Body 7, for instance, gets x and z
            // between 22 and 23. The grid is 60 m wide, which leaves some 17 m to its border.
            // Since i % 6 also picks the shape, each column holds one shape.
            const float x = 17 + 5 * (i % 6) + random.between(0, 1);
            const float z = 17 + 5 * (i / 6) + random.between(0, 1);
            // The centre begins 1 m above the surface. Half the diagonal of a box with half sides
            // of 0.5 is about 0.87, so even a turned one is not pushed far into gentle ground when
            // its orientation is set below.
            PhActor& body = addBody({x, heightAt(x, z) + 1, z}, *shapes[i % 6], {.angularDamping = 1});
            body.setGlobalOrientation(random.rotation());
            bodies.emplace_back(&body, body.getGlobalPosition().y);
        }
        for (int step = 0; step < 150; ++step) {
            run(1);
            for (size_t i = 0; i < bodies.size(); ++i) {
                const auto [body, startHeight] = bodies[i];
                const PhVec3 place = body->getGlobalPosition();
                // An ASSERT leaves the test at the first failure. With 36 bodies and 150 steps for
                // each ground, an EXPECT could print the same lost body over and over.
                ASSERT_GT(place.y, heightAt(place.x, place.z) - 0.1f) << static_cast<int>(kind) << " body " << i;
                ASSERT_LT(body->computeKineticEnergy() + kGravity * (place.y - startHeight), 0.1f)
                    << static_cast<int>(kind) << " body " << i;
            }
        }
    }
}

// Depth is judged only after 40 steps: a body may dip into the ground when it hits, but has to be
// out again by then. The ground is tried with one side and with both, as a body that is past a
// sheet with two sides also meets a face that looks down.
TEST_F(MeshContacts, ABodyThatStrikesHillsOrWallsFastComesOutOfThemAgain) {
    const PhSphereShapeDesc marble(0.05f);
    const PhSphereShapeDesc ball(0.25f);
    const PhBoxShapeDesc crate(PhVec3(0.1f));
    const PhCapsuleShapeDesc pill(0.1f, 0.3f);
    const PhConvexShapeDesc rock(makeHull(icosahedron(0.3f)));
    const MeshData hills = gridMesh(100, 1, terrainHeight);
    for (const MeshData& ground : {hills, withBothSides(hills)}) {
        startOn(ground.triangleDesc());
        RandomGeometry random;
        for (const PhShapeDesc* shape :
             std::initializer_list<const PhShapeDesc*>{&marble, &ball, &crate, &pill, &rock}) {
            // At 90 m/s a step covers 1.8 m, while the marble is 0.1 m across, so comparing
            // positions at the ends of steps would miss the hit. As way is not a unit vector, the
            // true speed is higher still: with both slants at 0.5 its length is about 1.22, which
            // gives 110 m/s.
            for (const float speed : {30.0f, 60.0f, 90.0f}) {
                for (int i = 0; i < 20; ++i) {
                    // One draw to a line: compilers differ in which of two arguments they take first.
                    PhVec3 aim, way{0, -1, 0};
                    aim.z = random.between(45, 55);
                    aim.x = random.between(45, 55);
                    way.z = random.between(-0.5f, 0.5f);
                    way.x = random.between(-0.5f, 0.5f);
                    // Starting 2 to 5 times way behind the aim varies the moment within a step at
                    // which the body meets the ground. Multiplying the same way by speed sends it
                    // straight back towards the aim, apart from what gravity adds.
                    PhActor& body = addBody(aim - way * random.between(2, 5), *shape, {.linearVelocity = way * speed});
                    run(40);
                    const PhVec3 place = body.getGlobalPosition();
                    EXPECT_GT(place.y, terrainHeight(place.x, place.z) - 0.1f)
                        << static_cast<int>(shape->getType()) << " at " << speed << " on " << ground.triangles.size();
                    // Releasing the body before the next throw keeps the 300 throws on one ground
                    // independent, as none can land on another.
                    scene->releaseActor(body);
                }
            }
        }
    }

    // Turning by -90 degrees about z maps a grid point (x, 0, z) to (0, -x, z), and the shift then
    // puts it at (0, 8 - x, z - 4). The wall therefore stands in the plane x = 0 from y = 0 to 8,
    // and what was its upper side faces +x, towards the balls.
    const MeshData wall = gridMesh(8).transformed({PhMat33(PhQuat::fromAxisAngle(kAxisZ, -kPi / 2)), {0, 8, -4}});
    startOn(wall.triangleDesc());
    for (int i = 0; i < 20; ++i) {
        // The balls cover 1.2 m in a step and their starting points range from x = 2 to 3.9. That
        // is more than one step's way, so the hits are spread over the whole of a step.
        const PhActor& body = addBody({2 + 0.1f * i, 4, 0}, ball, {.linearVelocity = {-60, 0, 0}});
        run(20);
        EXPECT_GT(body.getGlobalPosition().x, -0.1f) << i;
    }
}

// Without friction a body on a flat floor has no reason to change speed or height, so any push
// from an edge inside the mesh shows up as a difference in velocity. The way of 5 m in x and 3 m
// in z per second crosses cell borders in both directions.
TEST_F(MeshContacts, TheSeamsOfAFlatMeshAreNoObstacle) {
    PhCapsuleShapeDesc log(0.5f, 1);
    // Lays the capsule on its side, along x. Its centre is then one radius above the floor, as it
    // is for the ball and the boxes, and one kRestHeight serves for all four shapes.
    log.localPose.M = PhMat33(PhQuat::fromAxisAngle(kAxisZ, kPi / 2));
    const PhConvexShapeDesc block(makeHull(boxMesh(PhVec3(0.5f))));
    for (const Ground kind : kGrounds) {
        for (const PhShapeDesc* shape :
             std::initializer_list<const PhShapeDesc*>{&kUnitBall, &kUnitBox, &log, &block}) {
            SCOPED_TRACE(testing::Message()
                         << static_cast<int>(kind) << " under " << static_cast<int>(shape->getType()));
            startOn(describeGround(floor, kind));
            // A default material has no friction, which the check of an unchanged velocity depends
            // on. It has to be loaded after startOn, into the scene that the body is then added
            // to.
            scene->getMaterialFromIndex(0)->loadFromDesc({});
            const PhVec3 velocity{5, 0, 3};
            const PhActor& body = addBody({2, kRestHeight, 2.3f}, *shape, {.linearVelocity = velocity});
            run(100);
            EXPECT_THAT(body.getLinearVelocity(), IsNear(velocity, 0.05f));
            EXPECT_NEAR(body.getGlobalPosition().y, kRestHeight, 0.02f);
        }
    }
}

// Three models offer the same flat top at y = 0: cubes side by side, a fine sheet with two sides,
// and blocks of unequal depth. Each is 12 m long in x, enough for the longest run: 3.1 m/s over
// 110 steps is 6.8 m from x = 1.1.
TEST_F(MeshContacts, NothingCatchesOnAModelOfBlocksOrOfSheetsWithTwoSides) {
    MeshData blocks;
    // Integer division and remainder lay out 12 blocks along x and 3 along z. Block 13, for
    // example, has its centre at (1.5, -0.5, 1.5). Faces of neighbours coincide inside the model,
    // which is where a sliding body could find a false wall.
    for (int i = 0; i < 36; ++i)
        blocks.append(boxMesh(PhVec3(0.5f)).transformed({PhMat33(), PhVec3(0.5f + i % 12, -0.5f, 0.5f + i / 12)}));
    MeshData bothSides = withBothSides(gridMesh(48, 0.25f));
    const PhBoxShapeDesc crate(PhVec3(0.3f));
    const PhConvexShapeDesc sled(makeHull(boxMesh({0.5f, 0.1f, 0.3f})));
    const PhSphereShapeDesc marble(0.05f);
    const PhSphereShapeDesc ball(0.3f);
    MeshData deepBlocks;
    for (int i = 0; i < 36; ++i) {
        // The factor i * 7 % 5 runs through 0, 2, 4, 1, 3, so neighbours differ in depth while all
        // tops stay at y = 0. Block 1 has a half height of 1 and its centre at y = -1. Unequal
        // depths give side faces that no longer match those beside them.
        const float depth = 0.5f + 0.25f * (i * 7 % 5);
        deepBlocks.append(
            boxMesh({0.5f, depth, 0.5f}).transformed({PhMat33(), PhVec3(0.5f + i % 12, -depth, 0.5f + i / 12)}));
    }
    for (const MeshData* model : {&blocks, &bothSides, &deepBlocks}) {
        startOn(model->triangleDesc());
        scene->getMaterialFromIndex(0)->loadFromDesc({});
        for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&crate, &sled, &marble, &ball}) {
            for (const float speed : {0.9f, 3.1f}) {
                // At z = 2.02 the crate and the sled lie across the seam at z = 2, so they follow
                // one seam lengthwise while they cross others. The 40 steps that follow let the
                // landing die away before the speed is set, so that only the sliding is measured.
                PhActor& body = addBody({1.1f, 0.31f, 2.02f}, *shape);
                run(40);
                body.setLinearVelocity({speed, 0, 0});
                run(110);
                EXPECT_NEAR(body.getLinearVelocity().x, speed, 0.01f * speed)
                    << model->triangles.size() << " under " << static_cast<int>(shape->getType());
                scene->releaseActor(body);
            }
        }
    }
}

// Rows of blocks, 1 m long in x, are cut into different numbers of pieces across z, so the corners
// of one row lie in the middle of the next row's edges. The rock slides 7 m in its 70 steps, and
// the rows reach from x = -0.5 to 9.5.
TEST_F(MeshContacts, RocksSlideOnWhereWideAndNarrowBlocksOfAModelMeet) {
    const PhConvexShapeDesc rock(makeHull(icosahedron(0.3f)));
    for (const bool inTurns : {true, false}) {
        MeshData floor;
        for (int row = 0; row < 10; ++row) {
            // Either rows of 2 and 7 blocks take turns, or three rows of 2 are followed by seven
            // rows of 10. The first gives a mismatch at every row, the second one change from wide
            // to narrow.
            const int count = inTurns ? (row % 2 != 0 ? 7 : 2) : (row > 2 ? 10 : 2);
            // A row spans z = -3 to 3 whatever the count, so a block's half width is 3 / count and
            // its centre lies at half width * (2 * i + 1) - 3. With a count of 2 the half width is
            // 1.5 and the centres are at -1.5 and 1.5.
            const PhVec3 size(0.5f, 0.5f, 3.0f / count);
            for (int i = 0; i < count; ++i)
                floor.append(boxMesh(size).transformed({PhMat33(), PhVec3(row, -0.5f, size.z * (2 * i + 1) - 3)}));
        }
        startOn(floor.triangleDesc());
        scene->getMaterialFromIndex(0)->loadFromDesc({});
        for (int i = 0; i < 16; ++i) {
            // Sixteen headings from 0 to 1.5 rad make the rock lie and meet the seams with
            // different corners and edges first. The turn is about y, so its height stays right
            // for the start.
            const float turn = 0.1f * static_cast<float>(i);
            PhActor& body = addBody({0, 0.31f, 0.3f}, rock);
            body.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, turn)));
            run(40);
            body.setLinearVelocity({5, 0, 0});
            run(70);
            EXPECT_NEAR(body.getLinearVelocity().x, 5, 0.05f) << turn;
            scene->releaseActor(body);
        }
    }
}

// The floor here is made of eleven actors, not of one mesh, so pairs of shapes that know nothing
// of each other must still act like one surface. The second part stacks the pieces into a wall and
// lets boxes drop along it.
TEST_F(MeshContacts, TheSeamsBetweenThePiecesOfAFloorOrAWallAreNoObstacle) {
    const MeshData cube = boxMesh(PhVec3(1));
    // A single square of two triangles at the height of the cube's top. It has no side faces and
    // no body below, so it tests the seams of thin tiles, while the other pieces are full blocks.
    const MeshData sheet{{{-1, 1, -1}, {-1, 1, 1}, {1, 1, 1}, {1, 1, -1}}, {{0, 1, 2}, {0, 2, 3}}};
    const PhBoxShapeDesc block(PhVec3(1));
    const PhConvexShapeDesc rock(makeHull(cube));
    const PhTriangleMeshShapeDesc model(makeMesh(cube));
    const PhTriangleMeshShapeDesc tile(makeMesh(sheet));
    const PhConvexShapeDesc crate(makeHull(boxMesh(PhVec3(0.5f))));
    PhCapsuleShapeDesc log(0.5f, 1);
    log.localPose.M = PhMat33(PhQuat::fromAxisAngle(kAxisZ, kPi / 2));
    // A box is then exactly as far over the second piece as it lies in it.
    constexpr PhVec3 kStart(0.5f + 0.03125f, 0.5f - 0.03125f, 0);

    for (const PhShapeDesc* piece : std::initializer_list<const PhShapeDesc*>{&block, &rock, &model, &tile}) {
        for (const PhShapeDesc* shape :
             std::initializer_list<const PhShapeDesc*>{&kUnitBox, &crate, &kUnitBall, &log}) {
            for (const float speed : {0.7f, 2.3f, 7.9f}) {
                SCOPED_TRACE(testing::Message() << static_cast<int>(piece->getType()) << " under "
                                                << static_cast<int>(shape->getType()) << " at " << speed);
                std::vector<PhActor*> pieces;
                for (int i = 0; i < 11; ++i) pieces.push_back(&addStatic({2.0f * i, -1, 0}, *piece));
                PhActor& body = addBody(kStart, *shape, {.linearVelocity = {speed, 0, 0}});
                run(100);
                // One hundred steps are two seconds, hence 2 * speed. The limit grows with the
                // speed: at 7.9 m/s the box travels 15.8 m and may be off by about 0.24 m. The
                // eleven pieces end at x = 21, so it does not run off.
                EXPECT_NEAR(body.getGlobalPosition().x, kStart.x + 2 * speed, 0.03f * speed);
                EXPECT_NEAR(body.getGlobalPosition().y, kRestHeight, 0.01f);
                scene->releaseActor(body);
                for (PhActor* actor : pieces) scene->releaseActor(*actor);
            }
        }
    }

    for (int i = 0; i < 11; ++i) addStatic({0, -2.0f * i, 0}, block);
    // One leans against the wall, and one falls right beside it.
    for (const float x : {1.45f, 1.46f}) {
        PhActor& body = addBody({x, 0, 0}, kUnitBox);
        run(80);
        // The speed is raised before the position in each step, so after n steps the fall is g *
        // dt² * (1 + 2 + ... + n), which gives n * (n + 1) / 2. For 80 steps the factor is 3240,
        // slightly more than the 3200 of a continuous fall. The stack reaches down to y = -21,
        // below where the box ends.
        EXPECT_THAT(body.getGlobalPosition(), IsNear({x, -kGravity * kDt * kDt * 80 * 81 / 2, 0}, 0.02f));
        scene->releaseActor(body);
    }
}

// Bodies land with a forward speed of 5 m/s on tiles only 0.2 m thick. What counts is that the
// landing does not trap them against the side of the next tile: those slower than 3.5 m/s
// afterwards count as stopped.
TEST_F(MeshContacts, ABodyThatLandsHardSlidesOnOverTheSeamsOfItsFloor) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    const PhVec3 size(0.5f, 0.1f, 0.5f);
    const PhBoxShapeDesc tile(size);
    const PhTriangleMeshShapeDesc model(makeMesh(boxMesh(size)));
    const PhBoxShapeDesc plate({0.25f, 0.03f, 0.25f});
    const PhBoxShapeDesc die(PhVec3(0.08f));
    const PhConvexShapeDesc rock(makeHull(icosahedron(0.2f)));
    for (const PhShapeDesc* piece : std::initializer_list<const PhShapeDesc*>{&tile, &model}) {
        // Two rows of ten tiles cover x = 0 to 10 and z = 0 to 2. In 75 steps a body gets 7.5 m
        // ahead from at most x = 1.46, so it ends before the last tile does.
        for (int i = 0; i < 20; ++i) addStatic({0.5f + i / 2, -0.1f, 0.5f + i % 2}, *piece);
        for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&plate, &die, &rock}) {
            // A mesh may still stop what gets below the floor with its middle.
            if (piece == &model && shape != &rock) continue;
            int stopped = 0;
            for (int i = 0; i < 24; ++i) {
                // From 4.2 m a body lands at about 9 m/s if kGravity is near 9.8, or 0.18 m in a
                // step, which is more than the die's height of 0.16 m. From 1.7 m it is nearer
                // 0.12 m. Starting points 1/24 m apart spread the landings over the length of one
                // tile.
                const float height = i % 2 ? 1.7f : 4.2f;
                PhActor& body = addBody({0.5f + i / 24.0f, height, 0.7f}, *shape, {.linearVelocity = {5, 0, 0}});
                run(75);
                stopped += body.getLinearVelocity().x < 3.5f;
                scene->releaseActor(body);
            }
            // One may be wholly below the floor in the very step in which it lands and gets to a seam.
            EXPECT_LE(stopped, 1) << static_cast<int>(shape->getType()) << " on " << static_cast<int>(piece->getType());
        }
        while (scene->getNbActors() > 0) scene->releaseActor(*scene->getActors().back());
    }
}

// Many balls at once sample many places of the same floor. Their group does not collide with
// itself, so a hundred of them can lie as close as 0.1 m although the largest have a radius of
// 0.25 m. Hops show in the greatest rise, false pushes in the greatest speed.
TEST_F(MeshContacts, BallsRollOverAFloorOfTilesWithoutAHopAndGetNoFaster) {
    const PhTriangleMeshShapeDesc model(makeMesh(boxMesh(PhVec3(0.5f))));
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    scene->setGroupCollisionFlag(1, 1, false);
    for (const PhShapeDesc* tile : std::initializer_list<const PhShapeDesc*>{&kUnitBox, &model}) {
        // Ten by seven tiles cover x = 0 to 10 and z = 0 to 7, with all tops at y = 0.
        for (int i = 0; i < 70; ++i) addStatic({0.5f + i / 7, -0.5f, 0.5f + i % 7}, *tile);
        // The fast balls run 60 steps, which takes them 9.6 m along the slanted way, some 8.4 m of
        // it in x, just short of the end of the tiles. The slow ones need 500 steps for 3 m, and
        // they stay close to each edge for a long time.
        for (const auto& [speed, steps] : {std::pair{8.0f, 60}, {0.3f, 500}}) {
            for (const float radius : {0.05f, 0.1f, 0.25f}) {
                SCOPED_TRACE(testing::Message()
                             << radius << " at " << speed << " on " << static_cast<int>(tile->getType()));
                PhSphereShapeDesc shape(radius);
                shape.group = 1;
                std::vector<PhActor*> balls;
                for (int i = 0; i < 100; ++i)
                    balls.push_back(&addBody({0.5f + i % 10 / 10.0f, radius, 0.5f + i / 10 / 10.0f}, shape));
                run(40);
                // All balls of a round have the same radius, so the settled height of the first
                // one serves as the base for all. It is read after the 40 steps in which they
                // settle, as they start at y = radius and may sink in a little.
                const float height = balls[0]->getGlobalPosition().y;
                for (PhActor* ball : balls) ball->setLinearVelocity(PhVec3(0.87f, 0, 0.49f) * speed);
                // Starting from zero, this keeps only rises above the settled height. A ball that
                // sinks does not change it.
                float highest = 0;
                float fastest = 0;
                for (int step = 0; step < steps; ++step) {
                    run(1);
                    for (const PhActor* ball : balls) {
                        highest = std::max(highest, ball->getGlobalPosition().y - height);
                        fastest = std::max(fastest, ball->getLinearVelocity().length());
                    }
                }
                EXPECT_LT(highest, 0.03f);
                EXPECT_LT(fastest, speed + 0.05f);
                for (PhActor* ball : balls) scene->releaseActor(*ball);
            }
        }
        while (scene->getNbActors() > 0) scene->releaseActor(*scene->getActors().back());
    }
}

// Forty beams begin in the same place, which their group allows, and differ only in their turn
// about y, by 4.5 degrees from one to the next. Thus one run tries edges at forty angles to the
// seams. The tiles cover 13 m by 10 m, and the beams end near (10.4, 6.8).
TEST_F(MeshContacts, BeamsSlideAskewOverAFloorOfTilesWithoutAHop) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    scene->setGroupCollisionFlag(1, 1, false);
    const PhTriangleMeshShapeDesc tile(makeMesh(boxMesh(PhVec3(0.5f))));
    for (int i = 0; i < 130; ++i) addStatic({0.5f + i / 10, -0.5f, 0.5f + i % 10}, tile);
    PhBoxShapeDesc beam({0.9f, 0.3f, 0.3f});
    beam.group = 1;
    std::vector<PhActor*> beams;
    for (int i = 0; i < 40; ++i) {
        beams.push_back(&addBody({2, 0.3f, 2}, beam));
        beams[i]->setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, kPi * i / 40)));
    }
    run(30);
    for (PhActor* body : beams) body->setLinearVelocity({7, 0, 4});
    for (int step = 0; step < 60; ++step) {
        run(1);
        // Each beam is put in with its centre at half its height. After settling it lies a little
        // lower, so staying below 0.3 leaves just that small depth as room for a hop.
        for (const PhActor* body : beams) ASSERT_LT(body->getGlobalPosition().y, 0.3f);
    }
}

// The balls touch only the inner edges of two rails and roll along them past the joints between
// the pieces. An edge that pushes back at a joint would lift the ball, since it has no flat
// surface to rest on.
TEST_F(MeshContacts, BallsRollOnRailsOfSeveralPiecesWithoutAHop) {
    const float radius = 0.5f;
    const PhBoxShapeDesc rail({2, 0.05f, 0.05f});
    // Twelve pieces of 4 m on either side reach from x = -2 to 46. The fastest ball, at 10.9 m/s
    // for 180 steps, covers about 39 m. The rails' centres are at z = -0.25 and 0.25, which leaves
    // a gap of 0.4 m between them.
    for (int i = 0; i < 24; ++i) addStatic({4.0f * (i / 2), -0.05f, i % 2 ? 0.25f : -0.25f}, rail);
    // The inner edges are 0.2 m from the middle at y = 0, so a ball of radius 0.5 that touches
    // both has its centre at sqrt(0.25 - 0.04), about 0.458. That is also its lever arm for
    // rolling, so the spin below is speed / height and not speed / radius.
    const float height = std::sqrt(square(radius) - square(0.2f));
    for (int i = 0; i < 20; ++i) {
        const float speed = 9 + 0.1f * i;
        PhActor& ball = addBody({0, height, 0}, PhSphereShapeDesc(radius),
                                {.linearVelocity = {speed, 0, 0}, .angularVelocity = {0, 0, -speed / height}});
        float highest = 0;
        for (int step = 0; step < 180; ++step) {
            run(1);
            highest = std::max(highest, ball.getGlobalPosition().y - height);
        }
        EXPECT_LT(highest, 0.03f) << speed;
        scene->releaseActor(ball);
    }
}

// Shifting the floor by -8 puts one of its inner edges along the line x = 0, on which the balls
// roll. They begin beside it by less than any length that matters, which tests how the side of an
// edge is told when the difference almost vanishes.
TEST_F(MeshContacts, ABallRollsOnAHairsBreadthBesideAnEdge) {
    startOn(floor.transformed({PhMat33(), PhVec3(-8, 0, -8)}).triangleDesc());
    // The offsets shrink tenfold each round. Their squares begin at 1e-26, and from an offset of
    // 1e-19 on fall below the smallest normal float, about 1.2e-38. A length or a normal worked
    // out from such a square may come out as zero or lose its digits.
    for (float offset = 1e-13f; offset > 1e-23f; offset *= 0.1f) {
        for (const float x : {-offset, offset}) {
            PhActor& ball =
                addBody({x, kRestHeight, 0.3f}, kUnitBall, {.linearVelocity = {0, 0, 2}, .angularVelocity = {4, 0, 0}});
            run(10);
            EXPECT_NEAR(ball.getGlobalPosition().z, 0.7f, 0.05f) << x;
            scene->releaseActor(ball);
        }
    }
}

// The cells are 0.05 m wide and the balls have a radius of 0.2, so a ball may touch many triangles
// at once. If each braked it a little, the mean energy would fall. The quadratic term makes a bowl
// around (3, 3), which keeps the balls away from the border at 0 and 6.
TEST_F(MeshContacts, TheManySmallTrianglesOfSmoothHillsDoNotBrakeABall) {
    const auto heightAt = [](float x, float z) {
        return 0.25f * std::sin(2 * x) * std::sin(2 * z) + 0.05f * (square(x - 3) + square(z - 3));
    };
    const MeshData hills = gridMesh(120, 0.05f, heightAt);
    PhSphereShapeDesc shape(0.2f);
    shape.group = 1;
    for (const Ground kind : kGrounds) {
        startOn(describeGround(hills, kind));
        scene->getMaterialFromIndex(0)->loadFromDesc({});
        scene->setGroupCollisionFlag(1, 1, false);
        for (int i = 0; i < 36; ++i) {
            const float x = 2 + 0.4f * (i % 6);
            const float z = 2 + 0.4f * (i / 6);
            addBody({x, heightAt(x, z) + shape.radius, z}, shape);
        }
        // Gives the mean of kinetic plus potential energy, taking a ball's mass as one. The first
        // actor is the ground and is left out by subspan(1), so the sum has 36 terms, like the
        // divisor.
        const auto measureMeanEnergy = [&] {
            float energy = 0;
            for (const PhActor* ball : scene->getActors().subspan(1))
                energy += ball->computeKineticEnergy() + kGravity * ball->getGlobalPosition().y;
            return energy / 36;
        };
        // The first 25 steps let the balls drop onto the slope from where they were put, so that
        // this loss does not count against the 250 steps that are measured.
        run(25);
        const float start = measureMeanEnergy();
        run(250);
        // They hop a little, and their landings cost some.
        EXPECT_NEAR(measureMeanEnergy(), start, 0.5f) << static_cast<int>(kind);
    }
}

// A slab ends at x = 0 with its top at y = 0, and a ramp of 5 or 15 degrees goes on from there.
// Forty rocks that ignore each other begin 0.05 m apart, so they meet the bend at different
// moments of a step.
TEST_F(MeshContacts, RocksSlideOnWhereTheirWayBendsALittle) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    scene->setGroupCollisionFlag(1, 1, false);
    const PhBoxShapeDesc slab({5, 0.5f, 5});
    PhConvexShapeDesc rock(makeHull(icosahedron(0.5f)));
    rock.group = 1;
    addStatic({-5, -0.5f, 0}, slab);
    for (const float degrees : {5.0f, 15.0f}) {
        const PhMat33 tilt(PhQuat::fromAxisAngle(kAxisZ, degrees * kPi / 180));
        // Turning the slab's centre (5, -0.5, 0) together with the slab puts the corner of its top
        // exactly at the origin, where the level slab ends. So there is neither a step nor a gap
        // at the bend.
        PhActor& ramp = addStaticShape({tilt, tilt * PhVec3(5, -0.5f, 0)}, slab).getActor();
        std::vector<PhActor*> rocks;
        for (int i = 0; i < 40; ++i) rocks.push_back(&addBody({-5 + i * 0.05f, 0.5f, 0}, rock));
        run(100);
        for (PhActor* actor : rocks) actor->setLinearVelocity({8, 0, 0});
        run(50);
        for (PhActor* actor : rocks) {
            // Climbing alone costs speed, so 8 m/s cannot be kept. On the steeper ramp the rocks
            // still have roughly 6 m/s in x after this second, if kGravity is near 9.8, so a limit
            // of 5 tells climbing from being caught.
            EXPECT_GT(actor->getLinearVelocity().x, 5) << degrees;
            scene->releaseActor(*actor);
        }
        scene->releaseActor(ramp);
    }
}

// A ring of 24 boxes stands on a larger floor. Flat books are shot at it, and those that get
// through are found by their height: they slide off the floor's edge at 4 m and drop below it
// within the 60 steps.
TEST_F(MeshContacts, ARoundArenaHoldsFlatThingsThatHitItHard) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    scene->setGroupCollisionFlag(1, 1, false);
    constexpr int kPieces = 24;
    constexpr float kRadius = 3;
    addStatic({0, -0.5f, 0}, PhBoxShapeDesc({4, 0.5f, 4}));
    // The inner faces are tangent to a circle of radius 3. Half a width of 3 * tan(pi / 24), about
    // 0.395, makes the inner edges of neighbours just meet. With less there would be gaps, and
    // with more the faces would cut into each other. The centre lies at 3.25, half a thickness
    // farther out.
    const PhBoxShapeDesc piece({0.25f, 0.5f, kRadius * std::tan(kPi / kPieces)});
    for (int i = 0; i < kPieces; ++i) {
        const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, 2 * kPi * i / kPieces));
        addStaticShape({turn, turn * PhVec3(kRadius + 0.25f, 0.5f, 0)}, piece);
    }
    PhBoxShapeDesc book({0.3f, 0.07f, 0.2f});
    book.group = 1;
    // Towards where two pieces meet, and against a piece from where they slide on into the next.
    for (const PhVec3& velocity : {PhVec3(1.05f, 0, 7.4f), {1.4f, 0, 9.9f}, {5, 0, 8.7f}}) {
        std::vector<PhActor*> books;
        // The books start 0.02 m apart in both directions, from x = -0.2 and z = 1, and overlap,
        // which their group allows. The small shifts vary where and at which moment of a step they
        // strike; the fastest ones cover 0.2 m in a step.
        for (int i = 0; i < 400; ++i)
            books.push_back(&addBody({i % 20 * 0.02f - 0.2f, 0.07f, 1 + i / 20 * 0.02f}, book));
        run(30);
        for (PhActor* actor : books) actor->setLinearVelocity(velocity);
        run(60);
        const auto isOut = [](const PhActor* actor) { return actor->getGlobalPosition().y < -0.2f; };
        EXPECT_EQ(std::ranges::count_if(books, isOut), 0) << velocity.x;
        for (PhActor* actor : books) scene->releaseActor(*actor);
    }
}

// The beam's lower face is at y = 1, so a ball of radius 0.25 has to stop at 0.75. Without the
// beam it would be near y = 1.5 after these 0.6 s if kGravity is near 9.8, so the check cannot
// pass merely because the ball has already fallen back.
TEST_F(MeshContacts, ABeamStopsWhatIsThrownUpAgainstIt) {
    addStatic({0, 2, 0}, PhBoxShapeDesc({0.3f, 1, 3}));
    PhActor& ball = addBody({0, 0.3f, 0}, PhSphereShapeDesc(0.25f));
    ball.setLinearVelocity({0, 5, 0});
    run(30);
    EXPECT_LT(ball.getGlobalPosition().y, 0.75f);
}

// The press comes down with its lower face from y = 1.5 to the floor, right into a crate 0.6 m
// high that stands off its centre. The crate cannot give way downwards, and must not be squeezed
// out to the side.
TEST_F(MeshContacts, APressLeavesInPlaceWhatItComesDownOn) {
    addStatic({0, -0.5f, 0}, PhBoxShapeDesc({4, 0.5f, 4}));
    PhActor& press = addKinematic({0, 2.25f, 0}, PhBoxShapeDesc({0.78f, 0.75f, 0.78f}));
    const PhActor& crate = addBody({0.3f, 0.3f, 0}, PhBoxShapeDesc(PhVec3(0.3f)));
    for (int step = 0; step < 150; ++step) {
        // The press sinks by kDt in each step, which is 1 m/s, and stops when its centre is at
        // 0.75, that is when its lower face is level with the floor. It gets there after 75 steps
        // and stays for the other 75, so the crate is also watched under a press at rest.
        press.moveGlobalPosition({0, std::max(2.25f - step * kDt, 0.75f), 0});
        run(1);
    }
    EXPECT_NEAR(crate.getGlobalPosition().x, 0.3f, 0.02f);
}

// The pucks come at 12 m/s, or 0.24 m in a step, while the board is only 0.05 m thick. Their
// starting points are spread over 0.5 m, so that some end a step on either side of the board or
// within it.
TEST_F(MeshContacts, AThinLeaningBoardStopsWhatSlidesUnderIt) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    scene->setGroupCollisionFlag(1, 1, false);
    addStatic({0, -0.5f, 0}, PhBoxShapeDesc({4, 0.5f, 4}));
    const PhMat33 tilt(PhQuat::fromAxisAngle(kAxisZ, 0.6f));
    // The board's centre is 1 m along its own turned axis, so its foot is at the origin. A
    // positive turn about z leans its top towards -x, over the side that the pucks come from. The
    // way out of a deep contact may thus point down into the floor.
    addStaticShape({tilt, tilt * PhVec3(0, 1, 0)}, PhBoxShapeDesc({0.025f, 1, 4}));
    PhBoxShapeDesc puck({0.15f, 0.05f, 0.15f});
    puck.group = 1;
    std::vector<PhActor*> pucks;
    for (int i = 0; i < 50; ++i) pucks.push_back(&addBody({-2 - i * 0.01f, 0.05f, 0}, puck));
    run(20);
    for (PhActor* actor : pucks) actor->setLinearVelocity({12, 0, 0});
    run(60);
    for (const PhActor* actor : pucks) EXPECT_LT(actor->getGlobalPosition().x, 0.1f);
}

// Six tiles form the floor from x = -4 to 2, and a wall stands on them with its face at x = 0.
// Each throw ends a step deep in the wall, in the floor or in both, where the shortest way out
// could be through the far side.
TEST_F(MeshContacts, AWallOnTilesStopsWhatIsStillDeepInItOrInTheFloor) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    const PhBoxShapeDesc tile({0.5f, 0.1f, 0.5f});
    for (int i = 0; i < 6; ++i) addStatic({i - 3.5f, -0.1f, 0}, tile);

    struct Throw {
        const char* name;
        float thickness;
        PhVec3 size;
        PhVec3 velocity;
        PhVec3 start;
    };
    const Throw throws[] = {
        {"inside the wall", 1, PhVec3(0.08f), {15, 0, 0}, {-2, 0.2f, 0}},
        {"nearly through the wall", 0.04f, PhVec3(0.1f), {11, 0, 0}, {-1, 0.1f, 0}},
        {"below the floor", 0.2f, PhVec3(0.02f), {2, -2, 0}, {-0.25f, 0.175f, 0}},
        {"half below the floor", 0.2f, {0.25f, 0.03f, 0.25f}, {2, -2, 0}, {-1, 0.8f, 0}},
    };
    // The wall is built anew for each throw, as its thickness differs, with its centre at
    // thickness / 2 so that its near face stays at x = 0. This is what lets one limit on x serve
    // for all throws.
    for (const auto& [name, thickness, size, velocity, start] : throws) {
        PhActor& wall = addStatic({thickness / 2, 0.75f, 0}, PhBoxShapeDesc({thickness / 2, 0.75f, 0.5f}));
        for (int i = 0; i < 24; ++i) {
            // The start moves by 0.01 m from body to body, 0.23 m in all. At 11 m/s a step covers
            // 0.22 m, so these starts run through all the depths at which a step can end in the
            // thin wall. At 15 m/s they cover most of the 0.3 m.
            const PhVec3 offset{i * 0.01f, 0, 0};
            PhActor& body = addBody(start + offset, PhBoxShapeDesc(size), {.linearVelocity = velocity});
            run(60);
            EXPECT_LT(body.getGlobalPosition().x, 0.02f) << name << " " << i;
            EXPECT_GT(body.getGlobalPosition().y, -0.02f) << name << " " << i;
            scene->releaseActor(body);
        }
        scene->releaseActor(wall);
    }
}

// The ball's centre is within the wall, which reaches to z = 0.45 while the ball is at 0.3, and
// its lowest point just touches the tiles. It has to be moved out along z, to about z = 1.35,
// which is still above the tiles, as they end at 2. Pushed down instead, it would drop through the
// floor.
TEST_F(MeshContacts, ABallThatIsSetIntoAWallOnTilesDoesNotLeaveThroughThem) {
    for (int i = 0; i < 16; ++i) addStatic({i % 4 - 1.5f, -0.1f, i / 4 - 1.5f}, PhBoxShapeDesc({0.5f, 0.1f, 0.5f}));
    addStatic({0, 1.5f, 0}, PhBoxShapeDesc({2, 1.5f, 0.45f}));
    const PhActor& ball = addBody({0.3f, 0.9f, 0.3f}, PhSphereShapeDesc(0.9f));
    run(150);
    EXPECT_GT(ball.getGlobalPosition().y, 0.8f);
}

// Thin shards meet the corner of a floor at y = 0 and a wall whose face is at x = 2. Their
// tapering ends can get into the floor, and so below the wall's lower edge, where the nearest way
// out leads under it.
TEST_F(MeshContacts, ShardsThatSlideAgainstAWallDoNotSlipOutBelowIt) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    addStatic({0, -0.5f, 0}, PhBoxShapeDesc({3, 0.5f, 20}));
    addStatic({2.15f, 1, 0}, PhBoxShapeDesc({0.15f, 1, 20}));
    const MeshData splinter{.vertices = {{-0.2f, 0, 0}, {0.2f, 0, 0.05f}, {0, 0.04f, 0.12f}, {0, 0, -0.1f}}};
    const MeshData wedge{
        .vertices = {{-0.2f, 0, -0.1f}, {-0.2f, 0, 0.1f}, {0.2f, 0, -0.1f}, {0.2f, 0, 0.1f}, {-0.2f, 0.05f, 0}}};
    std::vector<PhActor*> shards;
    for (int i = 0; i < 60; ++i) {
        // The two shapes take turns, and each is given by points alone, from which makeHull builds
        // the solid. The origin is not at the mass centre, so the check below asks for the mass
        // centre and not for the actor's position.
        const PhConvexShapeDesc shape(makeHull(i % 2 ? splinter : wedge));
        shards.push_back(&addBody({1, 0.05f, i * 0.6f - 18}, shape));
        // Turns of 0.3 rad from one shard to the next go round several times in 60 shards, so they
        // meet the wall with their points, edges and flat sides. With 0.6 m between them along z
        // they do not depend on each other at the start.
        shards.back()->setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, 0.3f * static_cast<float>(i))));
    }
    run(40);
    for (PhActor* shard : shards) shard->setLinearVelocity({7, 0, 0});
    run(60);
    const auto isInRoom = [](const PhActor* shard) { return shard->getCMassGlobalPosition().x < 2.02f; };
    EXPECT_EQ(std::ranges::count_if(shards, isInRoom), 60);
}

// The floor is 0.1 m thick. A long splinter or rod that lands on one corner begins to spin, and
// its ends then move much faster than its middle, so one end may swing through the slab and pull
// the rest after it.
TEST_F(MeshContacts, SplintersAndRodsThatLandOnACornerDoNotSpinThroughAThinFloor) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    addStatic({0, -0.05f, 0}, PhBoxShapeDesc({12, 0.05f, 12}));
    const MeshData splinter{.vertices = {{-0.3f, 0, 0}, {0.3f, 0, 0.05f}, {0, 0.06f, 0.15f}, {0, -0.04f, -0.15f}}};
    // As those of a vase that was modelled as a whole, far from the origin.
    const PhVec3 away(9, 0, 9);
    const PhConvexShapeDesc hull(makeHull(splinter.transformed({.t = away})));
    const PhBoxShapeDesc rod({0.4f, 0.02f, 0.02f});
    RandomGeometry random;
    std::vector<PhActor*> pieces;
    for (int i = 0; i < 200; ++i) {
        // The remainder by 4 sets the height and the remainder by 2 the shape, so both shapes are
        // dropped from 1 m and from 2 m. The 1.2 m between them exceeds the rod's length of 0.8 m,
        // and all lie well within the floor's 12 m.
        const PhVec3 place(1.2f * static_cast<float>(i % 16) - 9, i % 4 < 2 ? 1 : 2,
                           1.2f * static_cast<float>(i / 16) - 7);
        pieces.push_back(i % 2 ? &addBody(place, hull) : &addBody(place, rod));
        // The order matters for the hull: its points are 9 m from the actor's origin, so turning
        // the actor swings it to some far place. Setting the mass centre afterwards brings it to
        // where it should start. For the rods, whose middle is at the origin, the second call
        // changes nothing.
        pieces.back()->setGlobalOrientation(random.rotation());
        pieces.back()->setCMassGlobalPosition(place);
        pieces.back()->setAngularVelocity(random.direction() * 4);
    }
    run(150);
    const auto isOnFloor = [](const PhActor* piece) { return piece->getCMassGlobalPosition().y > -0.02f; };
    EXPECT_GE(std::ranges::count_if(pieces, isOnFloor), 199);
}

TEST_F(MeshContacts, ShardsThatAreSweptToAPavementStopAtItsKerb) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    addStatic({0, -0.2f, 0}, PhBoxShapeDesc({5, 0.2f, 20}));
    addStatic({4, 0.075f, 0}, PhBoxShapeDesc({2, 0.075f, 20}));
    const MeshData splinter{.vertices = {{-0.3f, 0, 0}, {0.3f, 0, 0.05f}, {0, 0.06f, 0.15f}, {0, -0.04f, -0.15f}}};
    const PhConvexShapeDesc shape(makeHull(splinter));
    std::vector<PhActor*> shards;
    for (int i = 0; i < 50; ++i) {
        shards.push_back(&addBody({1, 0.08f, i * 0.75f - 18}, shape));
        shards.back()->setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, 0.3f * static_cast<float>(i))));
    }
    for (int step = 0; step < 100; ++step) {
        // Setting the velocity before each step drives the shard into the kerb again and again,
        // like a broom that does not yield. The vertical part is kept, so gravity and the ground
        // go on acting on its height.
        for (PhActor* shard : shards) shard->setLinearVelocity({1.5f, shard->getLinearVelocity().y, 0});
        run(1);
    }
    // Their thin ends are in the floor, and so under the kerb.
    const auto isOnStreet = [](const PhActor* shard) { return shard->getCMassGlobalPosition().x < 2.1f; };
    EXPECT_EQ(std::ranges::count_if(shards, isOnStreet), 50);
}

// The wall stands beside the floor and not on it. Its face is at x = 0, where the floor ends, and
// it reaches down to y = -0.4, like the floor's lower side. Between the two there is only a joint
// without width, into which contacts that push down and aside could drive a thin shard.
TEST_F(MeshContacts, ShardsThatAreSweptToAWallDoNotSlipBetweenItAndTheFloorBesideIt) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    addStatic({-1, -0.2f, 0}, PhBoxShapeDesc({1, 0.2f, 40}));
    addStatic({0.2f, 1.6f, 0}, PhBoxShapeDesc({0.2f, 2, 40}));
    const MeshData splinter{.vertices = {{-0.3f, 0, 0}, {0.3f, 0, 0.05f}, {0, 0.06f, 0.15f}, {0, -0.04f, -0.15f}}};
    const PhConvexShapeDesc shape(makeHull(splinter));
    RandomGeometry random;
    std::vector<PhActor*> shards;
    for (int i = 0; i < 100; ++i) {
        shards.push_back(&addBody({-0.4f, 1, 0.75f * static_cast<float>(i) - 37}, shape));
        shards.back()->setGlobalOrientation(random.rotation());
    }
    // One second of sweeping from x = -0.4 at 1.5 m/s is more than enough to press the shards
    // against the wall. The 300 steps that follow are without a push, so they show whether a shard
    // left in the joint gets free and comes to rest.
    for (int step = 0; step < 50; ++step) {
        for (PhActor* shard : shards) shard->setLinearVelocity({1.5f, shard->getLinearVelocity().y, 0});
        run(1);
    }
    run(300);
    const auto isOnFloor = [](const PhActor* shard) { return shard->getCMassGlobalPosition().y > -0.02f; };
    EXPECT_EQ(std::ranges::count_if(shards, isOnFloor), 100);
    // Nor do they hop there for ever.
    EXPECT_GE(std::ranges::count_if(shards, &PhActor::isSleeping), 97);
}

// Loose things are carried round in a kinematic room made of five boxes. The room is turned in two
// ways, by moves that the bodies can be pushed with and by simply setting its orientation, and in
// both the walls and the floor have to hold what is inside.
TEST_F(MeshContacts, ARoomOfBoxesThatTurnsKeepsWhatIsInIt) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    constexpr uint16_t kLoose = 1;
    scene->setGroupCollisionFlag(kLoose, kLoose, false);
    PhBoxShapeDesc sides[] = {PhBoxShapeDesc({3, 0.15f, 3}), PhBoxShapeDesc({0.1f, 1, 3}), PhBoxShapeDesc({0.1f, 1, 3}),
                              PhBoxShapeDesc({3, 1, 0.1f}), PhBoxShapeDesc({3, 1, 0.1f})};
    const PhVec3 places[] = {{0, -0.15f, 0}, {2.9f, 1, 0}, {-2.9f, 1, 0}, {0, 1, 2.9f}, {0, 1, -2.9f}};
    // The offsets build a tray from the boxes: the floor's top is at y = 0, the inner faces of the
    // walls are 2.8 m from the middle, and the walls are 2 m high. As they are shapes of one
    // actor, they turn about its origin together.
    for (int i = 0; i < 5; ++i) sides[i].localPose.t = places[i];
    PhBoxShapeDesc bars[] = {PhBoxShapeDesc({0.4f, 0.04f, 0.04f}), PhBoxShapeDesc({0.04f, 0.4f, 0.04f}),
                             PhBoxShapeDesc({0.04f, 0.04f, 0.4f})};
    const MeshData splinter{.vertices = {{-0.3f, 0, 0}, {0.3f, 0, 0.05f}, {0, 0.06f, 0.15f}, {0, -0.04f, -0.15f}}};
    PhConvexShapeDesc hull(makeHull(splinter));
    // Both kinds of loose things get the same group, which does not collide with itself, so a
    // hundred of them cannot pile up or push each other over the walls. The room's shapes keep
    // their own group and still touch them.
    for (PhShapeDesc* shape : std::initializer_list<PhShapeDesc*>{&hull, &bars[0], &bars[1], &bars[2]})
        shape->group = kLoose;

    const BodyDescriptor platform{.mass = 1, .flags = PhBodyFlag::kKinematic};
    const BodyDescriptor loose{.mass = 1};
    for (const bool isPut : {false, true}) {
        PhActor& room =
            *scene->createActor({.body = &platform, .shapes = {&sides[0], &sides[1], &sides[2], &sides[3], &sides[4]}});
        std::vector<PhActor*> things;
        for (int i = 0; i < 100; ++i) {
            const PhMat34 pose{PhMat33(PhQuat::fromAxisAngle(kAxisY, static_cast<float>(i))),
                               {0.4f * static_cast<float>(i % 10) - 1.8f, i % 2 ? 0.05f : 0.4f,
                                0.4f * static_cast<float>(i / 10) - 1.8f}};
            // Things with an odd number are splinters of one hull. The others consist of three
            // crossed bars, which makes them touch the room with several shapes at once. The bars
            // reach 0.4 m down, hence their higher start.
            things.push_back(i % 2
                                 ? scene->createActor({.globalPose = pose, .body = &loose, .shapes = {&hull}})
                                 : scene->createActor(
                                       {.globalPose = pose, .body = &loose, .shapes = {&bars[0], &bars[1], &bars[2]}}));
        }
        for (int step = 0; step < 500; ++step) {
            const float time = 0.02f * static_cast<float>(step);
            // The angle grows as time² / 4 for two seconds and then as time - 1, times 1.75. At
            // two seconds both give 1 and both have the slope 1, so neither the angle nor the
            // speed jumps. The room ends at 1.75 rad/s and makes about two and a half turns.
            const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, 1.75f * (time < 2 ? time * time / 4 : time - 1)));
            isPut ? room.setGlobalOrientation(turn) : room.moveGlobalOrientation(turn);
            run(1);
        }
        const auto isInside = [](const PhActor* thing) {
            const PhVec3 place = thing->getCMassGlobalPosition();
            // The room's inner corners are 2.8 * sqrt(2), about 3.96 m, from its axis. A limit of
            // 4.2 on the distance therefore fits every orientation of the room, so the turn need
            // not be undone.
            return place.y > -0.05f && std::hypot(place.x, place.z) < 4.2f;
        };
        EXPECT_GE(std::ranges::count_if(things, isInside), 98) << isPut;
        for (PhActor* thing : things) scene->releaseActor(*thing);
        scene->releaseActor(room);
    }
}

TEST_F(MeshContacts, ThinThingsLieOnAPlanet) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    constexpr float kRadius = 50;
    addStatic({0, -kRadius, 0}, PhSphereShapeDesc(kRadius));
    constexpr PhVec3 kPlate(0.2f, 0.025f, 0.2f);
    const PhBoxShapeDesc box(kPlate);
    const PhConvexShapeDesc hull(makeHull(boxMesh(kPlate)));
    std::vector<PhActor*> plates;
    for (int i = 0; i < 32; ++i) {
        const PhVec3 place(0.8f * static_cast<float>(i % 8) - 3, 0.3f, 0.8f * static_cast<float>(i / 8) - 1);
        plates.push_back(i % 2 ? &addBody(place, box) : &addBody(place, hull));
        plates.back()->setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisZ, 0.1f * static_cast<float>(i))));
    }
    run(200);
    const auto isOnGround = [](const PhActor* plate) {
        // The sphere's centre is at (0, -50, 0). Adding 50 along y thus gives the vector from it
        // to the plate, and its length is the height above the centre. Measuring y alone would go
        // wrong for plates that lie away from the top.
        return (plate->getCMassGlobalPosition() + kAxisY * kRadius).length() > kRadius - 0.01f;
    };
    EXPECT_EQ(std::ranges::count_if(plates, isOnGround), 32);
}

TEST_F(MeshContacts, SmallRoundedThingsComeToRestOnABoxOrRollOverIt) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    addStatic({0, -0.5f, 0}, PhBoxShapeDesc({50, 0.5f, 50}));
    // Stretches a unit sphere of 8 by 16 into a lens and then turns the points themselves, so that
    // the hull's flat side need not follow the axes of its body. Angles given to the actor later
    // come on top of this.
    const auto makeRound = [&](const PhVec3& extents, float askew) {
        MeshData ball = sphereMesh(1, 8, 16);
        for (PhVec3& vertex : ball.vertices) vertex = multiply(vertex, extents);
        return PhConvexShapeDesc(makeHull(ball.transformed({PhMat33(PhQuat::fromAxisAngle(kAxisZ, askew))})));
    };
    std::vector<PhActor*> pebbles;
    for (const PhVec3 extents : {PhVec3(0.05f, 0.003f, 0.05f), {0.04f, 0.006f, 0.06f}, {0.1f, 0.005f, 0.1f}}) {
        for (const float angle : {0.0f, 0.4f, 1.2f}) {
            for (const float askew : {0.0f, 0.8f}) {
                // The position uses the number of pebbles there are before this one is added, so
                // they stand 1 m apart from x = 0 to 17. The same x is what a failure prints, and
                // tells which of the 18 it was.
                pebbles.push_back(&addBody({static_cast<float>(pebbles.size()), 0.2f, 0}, makeRound(extents, askew)));
                pebbles.back()->setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisX, angle)));
            }
        }
    }

    // Down a ramp.
    const PhMat33 tilt(PhQuat::fromAxisAngle(kAxisZ, -0.2f));
    // The ramp lies at z = 10, 8 m from the pebbles, so the tin cannot reach them. It goes down
    // towards +x by 0.2 rad. Its surface above the middle is 0.5 / cos(0.2), about 0.51, so the
    // tin's axis at 0.56 leaves a gap of a centimetre or less.
    addStaticShape({tilt, {0, 0, 10}}, PhBoxShapeDesc({50, 0.5f, 2}));
    std::vector<PhVec3> rims;
    for (int i = 0; i < 48; ++i) {
        // Twenty-four corners, one every 15 degrees, each with a point at both ends, make a prism
        // along z that can roll in x. It tips over an edge by itself where the slope exceeds half
        // that angle, 0.131 rad, and the ramp has 0.2. So it should not come to a stop on one of
        // its faces.
        const float angle = static_cast<float>(i / 2) * kPi / 12;
        rims.push_back({0.04f * std::cos(angle), 0.04f * std::sin(angle), i % 2 ? 0.05f : -0.05f});
    }
    const PhActor& tin = addBody({0, 0.56f, 10}, PhConvexShapeDesc(makeHull({rims})));
    run(500);
    for (const PhActor* pebble : pebbles) EXPECT_TRUE(pebble->isSleeping()) << pebble->getGlobalPosition().x;
    EXPECT_GT(tin.getGlobalPosition().x, 2.2f);
}

// A crate slides down a smooth ramp and meets either a level floor or one whose edge stands 0.25 m
// higher. In the first case most of its speed has to survive, in the second it must not: both are
// judged by the same limit.
TEST_F(MeshContacts, ACrateSlidesFromARampOntoTheFloorAtItsFootButNotThroughAKerb) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    const PhBoxShapeDesc slab({3, 0.1f, 2});
    const PhBoxShapeDesc crate(PhVec3(0.2f));
    for (const float slope : {0.35f, 0.6f, 0.85f}) {
        const PhMat33 tilt(PhQuat::fromAxisAngle(kAxisZ, -slope));
        // A negative turn raises the side towards -x, and the turned centre puts the lower corner
        // of the slab's top at the origin. The floor's slab begins at x = 0 too, so without a kerb
        // the two tops meet there.
        PhActor& ramp = addStaticShape({tilt, tilt * PhVec3(-3, -0.1f, 0)}, slab).getActor();
        for (const float kerb : {0.0f, 0.25f}) {
            PhActor& floor = addStatic({3, kerb - 0.1f, 0}, slab);
            for (int i = 0; i < 8; ++i) {
                const float way = 1 + 0.2f * i;
                PhActor& body = addBody(tilt * PhVec3(-way, 0.2f, 0), crate);
                body.setGlobalOrientation(tilt);
                run(90);
                // Without friction a slide of way metres gives sqrt(2 * g * way * sin(slope)), and
                // cos(slope) takes its level part. For a slope of 0.35 and a way of 1 that is
                // about 2.4 m/s if kGravity is near 9.8, so the limit of 60 percent is about 1.5
                // m/s.
                const float speed = std::sqrt(2 * kGravity * way * std::sin(slope)) * std::cos(slope);
                if (kerb == 0) {
                    EXPECT_GT(body.getLinearVelocity().x, 0.6f * speed) << slope << " " << way;
                } else {
                    EXPECT_LT(body.getLinearVelocity().x, 0.6f * speed) << slope << " " << way;
                }
                scene->releaseActor(body);
            }
            scene->releaseActor(floor);
        }
        scene->releaseActor(ramp);
    }
}

// Boards of several sizes go down a ramp onto the floor, and on the gentler ramps also from the
// floor up. A change of direction costs some energy, but an edge of one slab must not stop a board
// while it lies across the bend.
TEST_F(MeshContacts, ABoardLosesLittleAtTheFootOfARamp) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    const PhBoxShapeDesc slab({3, 0.25f, 2});
    addStatic({3, -0.25f, 0}, slab);
    for (const float slope : {0.44f, 0.61f, 0.91f}) {
        const PhMat33 tilt(PhQuat::fromAxisAngle(kAxisZ, -slope));
        PhActor& ramp = addStaticShape({tilt, tilt * PhVec3(-3, -0.25f, 0)}, slab).getActor();
        for (const float size : {0.17f, 0.2f, 0.23f, 0.27f, 0.3f}) {
            const PhBoxShapeDesc board({size, 0.5f * size, size});
            PhActor& falling = addBody(tilt * PhVec3(-2.5f, 0.5f * size, 0), board);
            falling.setGlobalOrientation(tilt);
            run(100);
            EXPECT_GT(falling.getLinearVelocity().x, 2.5f) << slope << " " << size;
            scene->releaseActor(falling);
            // The way up is tried only for slopes of 0.44 and 0.61. At 0.91, more than 50 degrees,
            // the ramp meets a board almost like a wall.
            if (slope > 0.7f) continue;

            PhActor& rising = addBody({2, 0.5f * size, 0}, board, {.linearVelocity = {-2.5f, 0, 0}});
            float height = 0;
            for (int step = 0; step < 100; ++step) {
                run(1);
                height = std::max(height, rising.getGlobalPosition().y);
            }
            // A speed of 2.5 m/s can lift a body without friction by v² / (2 * g), about 0.32 m if
            // kGravity is near 9.8. The board has to reach 60 percent of that, about 0.19 m. The
            // largest height is kept because it slides back down before the 100 steps are over.
            EXPECT_GT(height, 0.6f * square(2.5f) / (2 * kGravity)) << slope << " " << size;
            scene->releaseActor(rising);
        }
        scene->releaseActor(ramp);
    }
}

// A low step must hold what comes against it, although it is small enough to be taken for the seam
// of a flat floor. First it lies between two boxes and is 0.04 m high, then it is part of one mesh
// and only 0.02 m high.
TEST_F(MeshContacts, NeitherASlowBallNorACrateOrBoardGetsOverAKerb) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    const PhBoxShapeDesc slab({3, 0.5f, 2});
    addStatic({-3, -0.5f, 0}, slab);
    addStatic({3, -0.46f, 0}, slab);
    // The ball begins 0.5 m before the step, and in 100 steps at 1 m/s would get 1.5 m beyond it,
    // so x < 0 shows that it was held.
    const PhActor& ball = addBody({-0.5f, 0.15f, 0}, PhSphereShapeDesc(0.2f), {.linearVelocity = {1, 0, 0}});
    run(100);
    EXPECT_LT(ball.getGlobalPosition().x, 0);

    // Nor does what slides, if both are in one model.
    MeshData road = boxMesh({3, 0.5f, 2}).transformed({PhMat33(), {-3, -0.5f, 0}});
    road.append(boxMesh({3, 0.5f, 2}).transformed({PhMat33(), {3, -0.48f, 0}}));
    startOn(road.triangleDesc());
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    const PhBoxShapeDesc crate(PhVec3(0.2f));
    const PhBoxShapeDesc board({0.5f, 0.04f, 0.2f});
    // The board is only 0.08 m high in all, and is tried at several speeds since a faster one gets
    // deeper past the step within a single step of time. At 4 m/s that is 0.08 m, four times the
    // height of the kerb.
    for (const auto& [shape, speed] : {std::pair(&crate, 2.0f), {&board, 2.0f}, {&board, 3.5f}, {&board, 4.0f}}) {
        PhActor& body = addBody({-1, shape->dimensions.y, 0}, *shape);
        run(30);
        body.setLinearVelocity({speed, 0, 0});
        run(100);
        EXPECT_LT(body.getGlobalPosition().x, 0) << shape->dimensions.y << " at " << speed;
        scene->releaseActor(body);
    }
}

// The crate's centre is 0.5 m along its way and its half side is 0.5, so its front face is exactly
// in the plane x or z = 1 or -1 where its block ends and the next begins. At that tie the
// neighbour's side face touches it without any overlap.
TEST_F(MeshContacts, ACrateThatStandsFlushWithItsBlockCanBePushedOntoTheNext) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    const PhTriangleMeshShapeDesc block(makeMesh(boxMesh(PhVec3(1))));
    // A square of 5 by 5 blocks is centred on the origin, with tops at y = 10. Each block is a
    // separate actor with the same mesh, and the middle one, i = 12, is at x = z = 0.
    for (int i = 0; i < 25; ++i) addStatic({2.0f * (i % 5 - 2), 9, 2.0f * (i / 5 - 2)}, block);
    for (const PhVec3& way : {kAxisX, -kAxisX, kAxisZ, -kAxisZ}) {
        PhActor& crate = addBody(way * 0.5f + kAxisY * 10.5f, kUnitBox);
        run(50);
        crate.setLinearVelocity(way * 1.7f);
        run(50);
        EXPECT_THAT(crate.getLinearVelocity(), IsNear(way * 1.7f, 0.02f));
        scene->releaseActor(crate);
    }
}

// The crate runs at z = 1.3, and the two rows of blocks meet at z = 1, so it covers the corners
// where four blocks come together. Turned by 0.2 to 1.3 rad it crosses them with a corner or a
// slanted edge ahead. The longest run of 15.8 m stays on the blocks, which end at x = 19.
TEST_F(MeshContacts, ACrateSlidesAtAnAngleOverTheCornersWhereBlocksMeet) {
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    const PhTriangleMeshShapeDesc block(makeMesh(boxMesh(PhVec3(1))));
    for (int i = 0; i < 20; ++i) addStatic({2.0f * (i / 2), -1, 2.0f * (i % 2)}, block);
    for (const float speed : {1.3f, 4.1f, 7.9f}) {
        for (const float angle : {0.2f, 0.8f, 1.3f}) {
            PhActor& crate = addBody({0, kRestHeight, 1.3f}, kUnitBox, {.linearVelocity = {speed, 0, 0}});
            crate.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, angle)));
            run(100);
            EXPECT_THAT(crate.getLinearVelocity(), IsNear({speed, 0, 0}, 0.02f * speed)) << angle;
            scene->releaseActor(crate);
        }
    }
}

// The table and its four boards are one mesh. A bouncing puck slides against the boards at a slant
// and must stay within their inner faces at 2 m, also in the corners. Its centre is checked after
// each step, since a puck that gets out could otherwise come back unseen.
TEST_F(MeshContacts, APuckStaysWithinTheBoardsThatStandOnItsTable) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.restitution = 0.8f});
    MeshData table = boxMesh({4, 0.5f, 4}).transformed({.t = {0, -0.5f, 0}});
    for (const float side : {-2.2f, 2.2f}) {
        table.append(boxMesh({0.2f, 0.5f, 4}).transformed({.t = {side, 0.5f, 0}}));
        table.append(boxMesh({2, 0.5f, 0.2f}).transformed({.t = {0, 0.5f, side}}));
    }
    addStatic({}, PhTriangleMeshShapeDesc(makeMesh(table)));
    std::vector<PhVec3> rims;
    // Sixteen corners, 22.5 degrees apart, each with a point above and below, make a disc of
    // radius 0.15 and height 0.06. The integer division i / 2 gives both points of a pair the same
    // angle. The triangles are left empty, as makeHull gets by with points.
    for (int i = 0; i < 32; ++i)
        rims.push_back(PhMat33(PhQuat::fromAxisAngle(kAxisY, kPi / 8 * (i / 2))) *
                       PhVec3(0.15f, i % 2 ? 0.03f : -0.03f, 0));
    const PhConvexShapeDesc puck(makeHull({rims, {}}));
    for (const float speed : {3.1f, 4.7f, 6.3f}) {
        PhActor& body = addBody({0, 0.01f, 0}, puck, {.linearVelocity = {speed, 0, speed / 2}});
        for (int step = 0; step < 300; ++step) {
            run(1);
            const PhVec3 place = absolute(body.getGlobalPosition());
            ASSERT_LT(std::max(place.x, place.z), 2) << speed;
        }
        scene->releaseActor(body);
    }
}

// Kinematic rollers turn on the spot and carry two stacked boards along by friction alone. The
// boards have to move with the rollers' surface, while the facets and gaps of the rollers must not
// kick the thin lower board up.
TEST_F(MeshContacts, FastRollersCarryThinBoardsAndDoNotThrowThemUp) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    std::vector<PhVec3> rims;
    for (int i = 0; i < 48; ++i)
        rims.push_back(PhMat33(PhQuat::fromAxisAngle(kAxisX, kPi / 12 * (i / 2))) *
                       PhVec3(i % 2 ? 0.6f : -0.6f, 0.2f, 0));
    const PhConvexShapeDesc roller(makeHull({rims, {}}));
    std::vector<PhActor*> rollers;
    // The rollers have a radius of 0.2 and their axes at y = -0.2, so their tops are at y = 0.
    // With 0.44 m from one to the next there is a gap of 0.04 m. A board 1 m long lies on at least
    // two of them.
    for (int i = 0; i < 24; ++i) rollers.push_back(&addKinematic({0, -0.2f, 0.44f * i}, roller));
    const PhBoxShapeDesc box({0.4f, 0.025f, 0.5f});
    const PhConvexShapeDesc hull(makeHull(boxMesh(box.dimensions)));
    const std::pair<float, const PhShapeDesc*> cases[] = {{3, &box}, {4, &box}, {5, &box}, {7, &box}, {5, &hull}};
    float angle = 0;
    for (const auto& [speed, shape] : cases) {
        PhActor* boards[2];
        for (int i = 0; i < 2; ++i) boards[i] = &addBody({0, 0.006f + 0.031f * i, 0.6f}, *shape);
        for (int step = 0; step < 100; ++step) {
            // The surface moves at speed, so the angle grows by speed / radius * kDt: at 5 m/s
            // that is 0.5 rad a step. The angle is carried on from case to case and not set back
            // to zero, as a jump back would be a huge turn in a single step.
            angle += speed / 0.2f * kDt;
            for (PhActor* actor : rollers)
                actor->moveGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisX, std::remainder(angle, 2 * kPi)));
            run(1);
            ASSERT_LT(boards[0]->getGlobalPosition().y, 0.2f) << speed << " " << step;
        }
        EXPECT_GT(boards[0]->getGlobalPosition().z, 3) << speed;
        for (PhActor* board : boards) scene->releaseActor(*board);
    }
}

// One list of boxes gives the same room twice, first as separate static boxes and then as one
// mesh. Flat things are thrown from the middle in many directions, and a wall that hits one off
// its centre sets it spinning, so its ends sweep far ahead of its middle.
TEST_F(MeshContacts, FlatThingsThatAWallSetsSpinningStayInTheirRoom) {
    std::vector<PhBox> blocks{{{0, -0.5f, 0}, {4, 0.5f, 4}}};
    MeshData model = boxMesh({4, 0.5f, 4}).transformed(blocks[0].pose());
    for (const float side : {-2.2f, 2.2f}) {
        for (const PhBox& wall : {PhBox{{side, 0.5f, 0}, {0.2f, 0.5f, 4}}, PhBox{{0, 0.5f, side}, {2, 0.5f, 0.2f}}}) {
            blocks.push_back(wall);
            model.append(boxMesh(wall.extents).transformed(wall.pose()));
        }
    }
    const PhBoxShapeDesc slat({0.35f, 0.04f, 0.06f});
    const PhBoxShapeDesc board({0.6f, 0.03f, 0.1f});
    // Throws one body after another and counts those whose centre ends more than 2 m from the
    // middle in x or z, beyond the walls' inner faces. Heading, speed and turn each follow from i,
    // so a failure can be repeated. The function uses scene as it is when called, so its second
    // use runs on the mesh.
    const auto countLost = [&](const PhBoxShapeDesc& shape, int throws) {
        int lost = 0;
        for (int i = 0; i < throws; ++i) {
            const float heading = 0.37f * static_cast<float>(i);
            const PhVec3 velocity = PhVec3(std::cos(heading), 0, std::sin(heading)) * static_cast<float>(6 + i % 5);
            PhActor& body = addBody({0, 0.05f, 0}, shape, {.linearVelocity = velocity});
            body.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, 0.21f * static_cast<float>(i))));
            run(60);
            const PhVec3 place = absolute(body.getGlobalPosition());
            lost += std::max(place.x, place.z) > 2;
            scene->releaseActor(body);
        }
        return lost;
    };

    scene->getMaterialFromIndex(0)->loadFromDesc({.restitution = 0.8f});
    for (const PhBox& block : blocks) addStatic(block.center, PhBoxShapeDesc(block.extents));
    EXPECT_EQ(countLost(board, 60), 0);
    startOn(describeGround(model, Ground::kPlainMesh));
    scene->getMaterialFromIndex(0)->loadFromDesc(
        {.dynamicFriction = 0.6f, .staticFriction = 0.6f, .restitution = 0.3f});
    EXPECT_EQ(countLost(slat, 300), 0);
}

// The panel is dropped flat across the top of a wall 1 m high and 0.2 m thick, with its middle
// outside the wall, so it tips over and slides down beside it. It must neither stay hooked on the
// edge nor come to rest inside the wall.
TEST_F(MeshContacts, APanelThatFallsOffAWallComesToRestOnTheFloorBelow) {
    MeshData yard = boxMesh({6, 0.25f, 6}).transformed({.t = {0, -0.25f, 0}});
    yard.append(boxMesh({0.1f, 0.5f, 4}).transformed({.t = {0, 0.5f, 0}}));
    startOn(yard.triangleDesc());
    const PhBoxShapeDesc panel({0.6f, 0.02f, 0.6f});
    for (const float beyond : {0.25f, 0.3f, 0.35f, 0.4f, 0.45f}) {
        for (const float turn : {-0.4f, 0.2f}) {
            PhActor& body = addBody({beyond, 1.7f, 0}, panel);
            body.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, turn)));
            run(250);
            EXPECT_TRUE(body.isSleeping()) << beyond << " beside the middle, turned by " << turn;
            // The wall's face is at x = 0.1, so the whole panel has to be beyond 0.05, which
            // allows for a slight depth of contact. Asking the bounds finds a panel of which only
            // a corner is stuck, which its centre would not tell.
            EXPECT_GT(body.getShapes()[0]->getWorldBounds().min.x, 0.05f) << "It is stuck in the wall.";
            scene->releaseActor(body);
        }
    }
}

// Both the rug and the floor below belong to one mesh, and their tops are only 0.01 to 0.08 m
// apart. Contacts with the floor must not draw the crate down through the rug: it has to settle
// with respect to the higher surface, within 2 mm.
TEST_F(MeshContacts, ThingsLieOnTheRugsOfAModelAndNotOnTheFloorBelow) {
    for (const float thickness : {0.01f, 0.03f, 0.08f}) {
        MeshData room = boxMesh({3, 0.25f, 3}).transformed({.t = {0, -0.25f, 0}});
        room.append(boxMesh({1, thickness / 2, 1}).transformed({.t = {0, thickness / 2, 0}}));
        startOn(room.triangleDesc());
        const PhActor& crate = addBody({0.1f, 0.6f + thickness, 0.2f}, kUnitBox);
        run(100);
        EXPECT_NEAR(crate.getGlobalPosition().y, thickness + kRestHeight, 2e-3f) << thickness;
    }
}

// The shelf's lower face is at 0.09 and the plank is 0.1 m thick, so it fits only because a body
// at rest lies slightly in the floor. Pressed from both sides, it could be driven out sideways
// from under the shelf, which covers just its half beyond x = 0.
TEST_F(MeshContacts, ABodyThatJustFitsBelowAShelfIsNotPushedOut) {
    MeshData shelf = boxMesh({3, 0.25f, 3}).transformed({.t = {0, -0.25f, 0}});
    shelf.append(boxMesh({1, 0.05f, 3}).transformed({.t = {1, 0.14f, 0}}));
    startOn(shelf.triangleDesc());
    const PhActor& plank = addBody({0, 0.05f, 0}, PhBoxShapeDesc({0.6f, 0.05f, 0.2f}));
    run(200);
    EXPECT_NEAR(plank.getGlobalPosition().x, 0, 0.01f);
}

// Both faces of each wall and of the floor are in the mesh twice, once per side, so a thin
// splinter near a surface also touches triangles that would push it the other way. If the two
// pushes took turns it would tremble, and it would not fall asleep.
TEST_F(MeshContacts, SplintersComeToRestInARoomWhoseWallsAndFloorHaveTwoSides) {
    MeshData room = boxMesh({3, 0.25f, 3}).transformed({.t = {0, -0.25f, 0}});
    for (const float side : {-3.0f, 3.0f}) {
        room.append(boxMesh({0.1f, 2, 3}).transformed({.t = {side, 2, 0}}));
        room.append(boxMesh({3, 2, 0.1f}).transformed({.t = {0, 2, side}}));
    }
    startOn(withBothSides(room).triangleDesc());
    RandomGeometry random(2, 2);
    std::vector<const PhActor*> splinters;
    for (int i = 0; i < 100; ++i) {
        MeshData splinter;
        // Four points near each end, within 0.03 m of the axis, make a rod 0.7 m long of irregular
        // section. No two are alike, so they do not lie in the same few positions.
        for (const float end : {0.0f, 0.7f}) {
            for (int k = 0; k < 4; ++k)
                splinter.vertices.emplace_back(random.between(-0.03f, 0.03f), end, random.between(-0.03f, 0.03f));
        }
        PhActor& body = addBody(random.vector(-2, 2) + PhVec3(0, 3, 0), PhConvexShapeDesc(makeHull(splinter)));
        body.setGlobalOrientation(random.rotation());
        splinters.push_back(&body);
    }
    run(600);
    EXPECT_GT(std::ranges::count_if(splinters, &PhActor::isSleeping), 95);
}

// Two meshes of waves meet at x = 16. A body that crosses must not lose its speed at once, though
// the slopes may slow it, or even turn it back, bit by bit.
TEST_F(MeshContacts, NothingCatchesWhereTwoPiecesOfHillyGroundMeet) {
    const auto heightAt = [](float x, float z) { return 0.1f * (std::sin(0.9f * x + z) + std::cos(1.7f * z - x)); };
    const MeshData hills = gridMesh(16, 1, heightAt);
    // The second grid asks for the height 16 m farther on, and its points are moved there
    // afterwards. Thus both meshes have the same points along x = 16, with neither a step nor a
    // gap between them.
    MeshData beyond = gridMesh(16, 1, [&](float x, float z) { return heightAt(x + 16, z); });
    for (PhVec3& vertex : beyond.vertices) vertex.x += 16;
    const PhBoxShapeDesc crate(PhVec3(0.4f));
    const PhConvexShapeDesc sled(makeHull(boxMesh({0.8f, 0.15f, 0.4f})));
    const PhShapeDesc* shapes[] = {&crate, &sled};
    startOn(hills.triangleDesc());
    scene->getMaterialFromIndex(0)->loadFromDesc({});
    addStatic({}, PhTriangleMeshShapeDesc(makeMesh(beyond)));
    RandomGeometry random;
    for (int i = 0; i < 80; ++i) {
        const float z = random.between(3, 13);
        const float speed = random.between(2, 8);
        PhActor& body =
            addBody({14.5f, heightAt(14.5f, z) + 0.5f, z}, *shapes[i % 2], {.linearVelocity = {speed, 0, 0}});
        body.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, random.between(0, 2 * kPi))));
        // Ends when the body is safely over the seam or when a slope has stopped it. The limit
        // compares one step with the one before: from 4 m/s it may drop to 1.8 but not below.
        // Taking off 0.2 lets slow bodies come to a halt without a failure.
        while (body.getGlobalPosition().x < 17 && body.getLinearVelocity().x > 0) {
            const float former = body.getLinearVelocity().x;
            run(1);
            ASSERT_GT(body.getLinearVelocity().x, 0.5f * former - 0.2f) << i;
        }
        scene->releaseActor(body);
    }
}

// A sledge with two narrow runners goes down a winding valley that is made of eight meshes. Its
// energy may not jump at their borders. Falling into the ground and being pushed out again would
// show as such a jump, as would a kick from an edge.
TEST_F(MeshContacts, ASledgeIsNotFlungOffWhereThePiecesOfAValleyMeet) {
    // All pieces share an origin, which is far from where the sledge crosses from one to the next.
    constexpr float kAway = 100;
    // A trough whose middle winds as 4 * sin(0.1 * z) and which falls by 0.5 m for each metre of
    // z. The pitch of 0.46 rad below is close to atan(0.5), and the velocity of 14 ahead and 7
    // down has the same slope, so the sledge starts along the ground.
    const auto heightAt = [](float x, float z) { return 0.06f * square(x - 4 * std::sin(0.1f * z)) - 0.5f * z; };
    startOn(gridMesh(1).triangleDesc());
    for (int i = 0; i < 8; ++i) {
        // The pieces form two columns and four rows of 10 m, from x = -10 to 10 and z = 100 to
        // 140. The vertices are moved by the corner and the actors stay at the origin, which is
        // what puts the contacts so far from their mesh's origin.
        const PhVec3 corner(10.0f * (i % 2) - 10, 0, 10.0f * (i / 2) + kAway);
        MeshData piece = gridMesh(10, 1, [&](float x, float z) { return heightAt(corner.x + x, corner.z + z); });
        for (PhVec3& vertex : piece.vertices) vertex += corner;
        addStatic({}, PhTriangleMeshShapeDesc(makeMesh(piece)));
    }
    PhBoxShapeDesc left({0.025f, 0.06f, 0.6f});
    left.localPose.t.x = -0.22f;
    PhBoxShapeDesc right = left;
    right.localPose.t.x = 0.22f;
    const BodyDescriptor moving{.mass = 1, .linearVelocity = {0, -7, 14}};
    for (int i = 0; i < 40; ++i) {
        const float x = 0.1f * i - 2;
        const PhMat34 start{PhMat33(PhQuat::fromAxisAngle(kAxisX, 0.46f)),
                            {x, heightAt(x, kAway + 2) + 0.3f, kAway + 2}};
        PhActor& sledge = *scene->createActor({.globalPose = start, .body = &moving, .shapes = {&left, &right}});
        const auto energy = [&] { return sledge.computeKineticEnergy() + kGravity * sledge.getGlobalPosition().y; };
        // The run ends at z = 138, 2 m before the last piece does, so that the drop off its end is
        // not measured. One step may add at most 1 to the energy, against a kinetic energy of
        // about 122 at the start.
        while (sledge.getGlobalPosition().z < kAway + 38) {
            const float before = energy();
            run(1);
            ASSERT_LT(energy(), before + 1) << i << " at " << sledge.getGlobalPosition().z;
        }
        scene->releaseActor(sledge);
    }
}

// Pieces of 1 m in a row are crossed by things only 0.02 to 0.1 m high, for which the depth they
// settle to is a large part of their height. In 100 steps at 2 m/s they have to get from x = 0 to
// 4, and the row ends at 5.5.
TEST_F(MeshContacts, SmallAndThinThingsSlideOverAFloorOfPiecesToo) {
    const MeshData cube = boxMesh(PhVec3(0.5f));
    const PhBoxShapeDesc block(PhVec3(0.5f));
    const PhConvexShapeDesc rock(makeHull(cube));
    const PhTriangleMeshShapeDesc model(makeMesh(cube));
    const PhBoxShapeDesc die(PhVec3(0.05f));
    const PhBoxShapeDesc plank({0.4f, 0.02f, 0.1f});
    const PhConvexShapeDesc slate(makeHull(boxMesh({0.2f, 0.01f, 0.2f})));
    const PhSphereShapeDesc marble(0.02f);
    for (const PhShapeDesc* piece : std::initializer_list<const PhShapeDesc*>{&block, &rock, &model}) {
        for (int i = 0; i < 6; ++i) addStatic({1.0f * i, -0.5f, 0}, *piece);
        std::vector<PhActor*> bodies;
        for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&die, &plank, &slate, &marble})
            bodies.push_back(&addBody({0, 0.05f, 0.25f * bodies.size() - 0.4f}, *shape));
        run(30);
        for (PhActor* body : bodies) body->setLinearVelocity({2, 0, 0});
        run(100);
        for (PhActor* body : bodies) {
            EXPECT_NEAR(body->getGlobalPosition().x, 4, 0.2f) << static_cast<int>(piece->getType());
            EXPECT_GT(body->getGlobalPosition().y, 0) << static_cast<int>(piece->getType());
        }
        while (scene->getNbActors() > 0) scene->releaseActor(*scene->getActors().back());
    }
}

// Fast bodies hit floors 0.1 m thick, or cubes laid side by side, and must end above them. They
// cover 0.12 to 0.18 m in a step from their first speed alone, so a step may end with the middle
// of a body nearer to the lower side than to the upper.
TEST_F(MeshContacts, ABodyThatFallsFastLeavesAFloorOnTheSideThatItCameFrom) {
    const PhVec3 thin(2, 0.05f, 2);
    const PhVec3 cube(0.5f, 0.5f, 0.5f);
    const PhBoxShapeDesc slab(thin);
    const PhConvexShapeDesc flag(makeHull(boxMesh(thin)));
    const PhBoxShapeDesc tile(cube);
    const PhBoxShapeDesc crate(PhVec3(0.1f));
    const PhConvexShapeDesc rock(makeHull(icosahedron(0.12f)));
    const PhSphereShapeDesc ball(0.1f);
    const PhCapsuleShapeDesc pill(0.1f, 0.2f);
    for (const PhShapeDesc* piece : std::initializer_list<const PhShapeDesc*>{&slab, &flag, &tile}) {
        const PhVec3 size = piece == &tile ? cube : thin;
        // The step is the width of a piece, so the same loops lay a single slab of 4 by 4 m, or
        // sixteen cubes with centres at -1.5, -0.5, 0.5 and 1.5. In both cases the top is at y =
        // 0.
        for (float x = -2 + size.x; x < 2; x += 2 * size.x) {
            for (float z = -2 + size.z; z < 2; z += 2 * size.z) addStatic({x, -size.y, z}, *piece);
        }
        RandomGeometry random;
        for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&crate, &rock, &ball, &pill}) {
            for (int i = 0; i < 12; ++i) {
                const PhVec3 place(-1.05f + 0.7f * (i % 4), 0, 0.7f * (i / 4) - 0.7f);
                PhActor& body = addBody(place + kAxisY * random.between(0.5f, 1), *shape,
                                        {.linearVelocity = {0, -random.between(6, 9), 0}, .angularDamping = 5});
                body.setGlobalOrientation(random.rotation());
                run(15);
                EXPECT_GT(body.getGlobalPosition().y, 0)
                    << static_cast<int>(shape->getType()) << " on " << static_cast<int>(piece->getType()) << " " << i;
                scene->releaseActor(body);
            }
        }
        while (scene->getNbActors() > 0) scene->releaseActor(*scene->getActors().back());
    }
}

// The stones' points lie 100 m from their model's origin, and the actors stand 100 m the other
// way, so the stones end up around the world's origin. Sums with such large offsets lose digits,
// and a wrong contact could throw the crate up.
TEST_F(MeshContacts, ACrateLandsOnStonesWhoseModelWasMadeFarFromItsOrigin) {
    const PhVec3 away(100, 0, 100);
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    const PhConvexShapeDesc stone(makeHull(boxMesh({0.24f, 0.5f, 0.24f}).transformed({.t = away})));
    for (int i = 0; i < 49; ++i) addStatic(PhVec3(0.5f * (i % 7) - 1.5f, -0.5f, 0.5f * (i / 7) - 1.5f) - away, stone);
    RandomGeometry random;
    for (int i = 0; i < 40; ++i) {
        const PhBoxShapeDesc crate(
            {random.between(0.2f, 0.5f), random.between(0.2f, 0.5f), random.between(0.2f, 0.5f)});
        const PhVec3 speed(random.between(-3, 3), 0, random.between(-3, 3));
        PhActor& body = addBody({0, 3, 0}, crate, {.linearVelocity = speed});
        body.setGlobalOrientation(random.rotation());
        const auto energy = [&] { return body.computeKineticEnergy() + kGravity * body.getGlobalPosition().y; };
        const float atStart = energy();
        run(60);
        // The crate starts in free fall and lands within the 60 steps, a landing that has to cost
        // something. So its energy, counted for a mass of one, must be strictly below that of the
        // start.
        EXPECT_LT(energy(), atStart) << i;
        scene->releaseActor(body);
    }
}

// A board 2 m long lies with only 0.03 or 0.05 m of each end on a ledge. The contacts sit at the
// very edge of both shapes, where a push might be turned sideways, and then the board would drop
// between the ledges.
TEST_F(MeshContacts, ABoardLiesOnNarrowLedges) {
    const PhVec3 pier(0.5f, 0.5f, 0.5f);
    const PhBoxShapeDesc block(pier);
    const PhConvexShapeDesc rock(makeHull(boxMesh(pier)));
    const PhTriangleMeshShapeDesc model(makeMesh(boxMesh(pier)));
    // Walls with two sides below a roof that ends flush with them.
    MeshData sheets{{{-0.5f, 0.5f, -0.5f}, {-0.5f, 0.5f, 0.5f}, {0.5f, 0.5f, 0.5f}, {0.5f, 0.5f, -0.5f}},
                    {{0, 1, 2}, {0, 2, 3}}};
    for (const float x : {-0.5f, 0.5f}) {
        // Each wall lists its two triangles and then both again with two corners exchanged, so it
        // faces both ways. The walls reach 0.1 m farther in z than the roof, and their upper edges
        // lie in the plane of the roof.
        sheets.append({{{x, 0.5f, -0.6f}, {x, 0.5f, 0.6f}, {x, -0.5f, 0.6f}, {x, -0.5f, -0.6f}},
                       {{0, 1, 2}, {0, 2, 3}, {0, 2, 1}, {0, 3, 2}}});
    }
    const PhTriangleMeshShapeDesc shed(makeMesh(sheets));
    for (const float thickness : {0.04f, 0.2f}) {
        const PhVec3 size(1, thickness / 2, 0.15f);
        const PhBoxShapeDesc plank(size);
        const PhConvexShapeDesc slab(makeHull(boxMesh(size)));
        for (const PhShapeDesc* ledge : std::initializer_list<const PhShapeDesc*>{&block, &rock, &model, &shed}) {
            for (const PhShapeDesc* board : std::initializer_list<const PhShapeDesc*>{&plank, &slab}) {
                for (const float bearing : {0.03f, 0.05f}) {
                    // A ledge has a half width of 0.5, so with its centre at 1.5 - bearing its
                    // inner edge is at 1 - bearing. The board ends at 1, which leaves exactly the
                    // bearing to lie on.
                    for (const int side : {-1, 1}) addStatic({side * (1.5f - bearing), -0.5f, 0}, *ledge);
                    PhActor& body = addBody({0, size.y + 0.01f, 0}, *board);
                    run(15);
                    // Also when it is woken by a push, when the pair starts anew, and under a load.
                    body.putToSleep();
                    run(2);
                    // Ten steps at 2 m/s move the board by 0.4 m along the ledges, and then it is
                    // stopped. That is why the load is put at z = 0.4, where the board is by now,
                    // and right on top of it at 2 * size.y plus its own half height.
                    body.setLinearVelocity({0, 0, 2});
                    run(10);
                    body.setLinearVelocity({});
                    body.getShapes()[0]->setFlag(PhShapeFlag::kPointForces, true);
                    addBody({0, 2 * size.y + 0.1f, 0.4f}, PhBoxShapeDesc(PhVec3(0.1f)));
                    run(100);
                    EXPECT_GT(body.getGlobalPosition().y, size.y - 0.06f)
                        << thickness << " thick, " << bearing << " on " << static_cast<int>(ledge->getType());
                    while (scene->getNbActors() > 0) scene->releaseActor(*scene->getActors().back());
                }
            }
        }
    }
}

// The centre of each body is beyond the table's edge by 0.05 to 0.3 m, so its weight has to tip it
// off. The lower face of a thin top, or its faces turned inwards, must not hold the inner end
// down. The bodies are not released, but each is gone when the next is put in the same place.
TEST_F(MeshContacts, ABodyMostlyBeyondTheEdgeOfATableFallsOffAlsoWhenBothSidesAreModelled) {
    for (const float thickness : {0.2f, 0.1f, 0.03f}) {
        startOn(withBothSides(boxMesh({1, thickness / 2, 1})).triangleDesc());
        const PhBoxShapeDesc rod({0.6f, 0.05f, 0.05f});
        const PhBoxShapeDesc plank({1.2f, 0.03f, 0.1f});
        const PhConvexShapeDesc board(makeHull(boxMesh({0.5f, 0.04f, 0.2f})));
        for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&rod, &plank, &board}) {
            for (const float beyond : {0.05f, 0.15f, 0.3f}) {
                const PhActor& body = addBody({1 + beyond, 0.2f, 0.3f}, *shape);
                run(150);
                EXPECT_LT(body.getGlobalPosition().y, -1) << beyond << " beyond a top " << thickness << " thick";
            }
        }
    }
}

// The ball first lies still on the table and is then pushed without any spin. It rolls off the
// edge at x = 1, and after that nothing changes its level speed, so a brake at the edge would
// still be seen at the end.
TEST_F(MeshContacts, NoEdgeHoldsBackABallThatRollsOffATableWhoseFacesHaveTwoSides) {
    startOn(withBothSides(boxMesh({1, 0.1f, 1})).triangleDesc());
    for (const float radius : {0.05f, 0.1f, 0.2f}) {
        for (const float speed : {1.5f, 4.0f}) {
            // The smallest ball at the highest speed rolls with 4 * 5 / 7 / 0.05, about 57 rad/s.
            // The raised limit keeps the spin from being cut off, which would let friction brake
            // the ball further.
            PhActor& ball = addBody({0, 0.1f + radius, 0.1f}, PhSphereShapeDesc(radius), {.maxAngularVelocity = 200});
            run(20);
            ball.setLinearVelocity({speed, 0, 0});
            run(60);
            // A solid ball that is set sliding loses speed to friction until it rolls. The angular
            // momentum about the point of contact is kept, which leaves 5/7 of the first speed: 4
            // m/s becomes about 2.86. This holds for any friction that is strong enough to end the
            // sliding in time.
            EXPECT_NEAR(ball.getLinearVelocity().x, speed * 5 / 7, 0.05f * speed) << radius << " at " << speed;
            scene->releaseActor(ball);
        }
    }
}

// Eighty tiny balls and pills, and eighty with a radius of 0.1, are dropped at random angles. The
// pills must topple as well: only when one lies on its side is its centre as high as that of a
// ball with the same radius.
TEST_F(MeshContacts, SmallRoundThingsRestOnAMesh) {
    startOn(floor.triangleDesc());
    RandomGeometry random;
    std::vector<std::pair<PhActor*, float>> bodies;
    for (int i = 0; i < 160; ++i) {
        const float radius = i < 80 ? random.between(0.01f, 0.05f) : 0.1f;
        const PhSphereShapeDesc ball(radius);
        const PhCapsuleShapeDesc pill(radius, 3 * radius);
        const PhShapeDesc* shapes[] = {&ball, &pill};
        PhActor& body = addBody({1.4f + i % 14, i < 80 ? 0.3f : 2, 1.5f + i / 14}, *shapes[i % 2]);
        body.setGlobalOrientation(random.rotation());
        bodies.emplace_back(&body, radius);
    }
    run(150);
    // A round body sinks in by 0.05, or by three quarters of its radius if that is less. With a
    // radius of 0.1 the centre rests at 0.05, and with 0.02 it rests at 0.005. The two rules meet
    // at a radius of about 0.067, so the first eighty follow the second rule and the others the
    // first.
    for (const auto& [body, radius] : bodies)
        EXPECT_NEAR(body->getGlobalPosition().y, radius - std::min(0.05f, 0.75f * radius), 0.01f) << radius;
}

// The top of the dome is a vertex of the grid, at (4, 4), and the ball stands right on it. The
// triangles around fall away on all sides, so the ball's centre may be outside the space straight
// above each of them. The slope is so slight that it hardly rolls within the second.
TEST_F(MeshContacts, ABallRestsOnABluntTipWhereItIsAboveNoTriangle) {
    const MeshData dome = gridMesh(8, 1, [](float x, float z) { return -0.005f * (square(x - 4) + square(z - 4)); });
    for (const Ground kind : kGrounds) {
        startOn(describeGround(dome, kind));
        const PhActor& ball = addBody({4, kRestHeight, 4}, kUnitBall);
        for (int step = 0; step < 50; ++step) {
            run(1);
            ASSERT_NEAR(ball.getGlobalPosition().y, kRestHeight, 0.02f) << static_cast<int>(kind);
        }
    }
}

// The ball rests on two slopes that meet at x = 4. If the contacts on the two sides took turns, it
// would swing to and fro. Its place after a second is kept, and from then on it may not leave it
// by more than 2 mm.
TEST_F(MeshContacts, ABallLiesStillInAGutter) {
    const MeshData gutter = gridMesh(8, 1, [](float x, float) { return 0.4f * std::fabs(x - 4); });
    for (const Ground kind : kGrounds) {
        startOn(describeGround(gutter, kind));
        const PhActor& ball = addBody({4, 1.5f, 4.5f}, kUnitBall);
        run(50);
        const PhVec3 place = ball.getGlobalPosition();
        for (int step = 0; step < 50; ++step) {
            run(1);
            ASSERT_THAT(ball.getGlobalPosition(), IsNear(place, 0.002f)) << static_cast<int>(kind);
        }
    }
}

TEST_F(MeshContacts, ABallIsHeldUpByARidgeThatItIsHardlyBeside) {
    const MeshData roof = gridMesh(8, 1, [](float x, float) { return -0.1f * std::fabs(x - 4); });
    for (const Ground kind : kGrounds) {
        startOn(describeGround(roof, kind));
        // A slope of 0.1 has a normal that leans by about 0.0995. From a centre 0.08 * r beside
        // the ridge, the foot on the near slope's plane lies 0.0995 * r back, so about 0.02 * r
        // past the ridge and outside that slope's triangles. Only the ridge itself can then hold
        // the ball.
        const PhActor& ball = addBody({4 - 0.08f * kRestHeight, kRestHeight, 4}, kUnitBall);
        run(5);
        EXPECT_NEAR(ball.getGlobalPosition().y, kRestHeight, 0.01f) << static_cast<int>(kind);
    }
}

// The pillar's near face is at x = 4.5 and its side at z = 4.5. The ball's centre passes within
// 0.02 m of that side, so it hits the edge almost head on. It should stop near x = 4, while
// without a contact it would reach 5.
TEST_F(MeshContacts, ABallStopsAtAPillarWhoseEdgeItIsHardlyBeside) {
    MeshData ground = gridMesh(8);
    ground.append(boxMesh({0.5f, 1, 0.5f}).transformed({PhMat33(), {5, 1, 4}}));
    for (const float beside : {-0.01f, 0.005f, 0.01f, 0.02f}) {
        startOn(ground.triangleDesc());
        const PhActor& ball = addBody({3, kRestHeight, 4.5f + beside}, kUnitBall, {.linearVelocity = {2, 0, 0}});
        run(50);
        EXPECT_LT(ball.getGlobalPosition().x, 4.1f) << beside;
    }
}

TEST_F(MeshContacts, ABallThatRestsOnTheGroundAlsoTouchesASlightlyBentSlope) {
    MeshData ground = gridMesh(2, 4);
    for (PhVec3& vertex : ground.vertices) {
        if (vertex.x > 0)
            vertex = {3 + vertex.x / 4 + 0.05f * std::fabs(vertex.z - 4), 3 * (vertex.x / 4 - 1), vertex.z};
    }
    for (const Ground kind : kGrounds) {
        startOn(describeGround(ground, kind));
        const PhActor& ball = addBody({2, kRestHeight, 4}, kUnitBall, {.linearVelocity = {2, 0, 0}});
        for (int step = 0; step < 100; ++step) {
            run(1);
            const PhVec3 place = ball.getGlobalPosition();
            // The slope passes through (4, 0) and rises by 3 for each metre, so this is the
            // distance from the plane y = 3 * (x - 4), positive on the ball's side. With a radius
            // of 0.5 a distance above 0.4 lets the ball go in by less than 0.1, while it also
            // touches the floor.
            ASSERT_GT((place.y - 3 * (place.x - 4)) / std::sqrt(10.0f), 0.4f) << static_cast<int>(kind);
        }
    }
}

// Very thin things fall on a sheet with no body beneath it, also with long steps. The card is only
// 0.004 m thick, and a fall from more than 3 m ends at about 8 m/s, which at 30 steps a second is
// some 0.27 m from one step to the next.
TEST_F(MeshContacts, NothingIsTooThinOrTooFastToLandOnASheet) {
    const MeshData slate =
        boxMesh({0.15f, 0.008f, 0.1f}).transformed({PhMat33(PhQuat::fromAxisAngle(kAxisX, 0.8f)), {}});
    const PhBoxShapeDesc card({0.045f, 0.002f, 0.03f});
    const PhBoxShapeDesc domino({0.024f, 0.048f, 0.0075f});
    const PhBoxShapeDesc plank({0.5f, 0.025f, 0.1f});
    const PhConvexShapeDesc leaning(makeHull(slate));
    const PhCapsuleShapeDesc pole(0.02f, 0.6f);
    const PhSphereShapeDesc marble(0.02f);
    const auto wave = [](float x, float z) { return 0.4f * std::sin(2 * x) * std::cos(2 * z); };
    const MeshData hills = gridMesh(32, 0.5f, wave);
    for (const auto& [ground, dt] : {std::pair(&floor, 1 / 30.0f), {&floor, kDt}, {&hills, 1 / 30.0f}}) {
        startOn(ground->triangleDesc());
        RandomGeometry random;
        std::vector<PhActor*> bodies;
        for (const PhShapeDesc* shape :
             std::initializer_list<const PhShapeDesc*>{&card, &domino, &plank, &leaning, &pole, &marble}) {
            for (const float height : {0.02f, 0.3f, 1.0f, 3.0f}) {
                for (const bool isFlat : {false, true}) {
                    // The number of bodies so far gives the column and the row, eight to a row, so
                    // the 48 bodies lie between 1.3 and 12.5 m in x and up to 8.8 m in z, all
                    // within the 16 m of either ground.
                    const PhVec3 place(1.3f + 1.6f * (bodies.size() % 8), 0, 1.3f + 1.5f * (bodies.size() / 8));
                    const float rise = ground == &hills ? wave(place.x, place.z) : 0;
                    PhActor& body =
                        addBody(place + kAxisY * (rise + 0.35f + height), *shape, {.maxAngularVelocity = 100});
                    if (isFlat) {
                        body.raiseBodyFlag(PhBodyFlag::kFrozenPositionZ);
                    } else {
                        body.setGlobalOrientation(random.rotation());
                    }
                    bodies.push_back(&body);
                }
            }
        }
        // The number of steps follows from their length, so that each case runs for about three
        // seconds. On the hills the limit is -0.5, as the lowest valley is at -0.4, and the flat
        // floor is at zero.
        run(static_cast<int>(3 / dt), dt);
        for (size_t i = 0; i < bodies.size(); ++i)
            EXPECT_GT(bodies[i]->getGlobalPosition().y, ground == &hills ? -0.5f : 0) << dt << " body " << i;
    }
}

TEST_F(MeshContacts, AFlatFloorStopsSmallThingsThatFallFromATower) {
    startOn(gridMesh(10).triangleDesc());
    const PhSphereShapeDesc pebble(0.05f);
    std::vector<PhActor*> pebbles;
    for (int i = 0; i < 81; ++i) {
        // A step takes them 0.6 m farther, and they meet the floor at every moment of it.
        const PhVec3 place(1.0f + i % 9, 3 + 0.6f * i / 81, 1.0f + i / 9);
        pebbles.push_back(&addBody(place, pebble, {.linearVelocity = {0, -29, 0}}));
    }
    run(60);
    for (const PhActor* body : pebbles) EXPECT_GT(body->getGlobalPosition().y, -0.01f);
}

// Tiles of 1 m, flat or as blocks, make a floor of 12 by 12. The bodies fly at a slant, 0.12 m
// ahead and 0.32 m down in a step, so one can pass the plane of the floor over one tile and be
// beneath the next when the step ends.
TEST_F(MeshContacts, ABodyThatHasComeThroughOnePieceOfAFloorDoesNotFallBelowTheNext) {
    const PhBoxShapeDesc die(PhVec3(0.05f));
    const PhSphereShapeDesc marble(0.05f);
    const PhShapeDesc* const shapes[] = {&die, &marble};
    const MeshData block = boxMesh(PhVec3(0.5f)).transformed({PhMat33(), {0.5f, -0.5f, 0.5f}});
    for (const MeshData& piece : {gridMesh(1), block}) {
        startOn(piece.triangleDesc());
        const PhTriangleMeshShapeDesc tile(makeMesh(piece));
        // Begins at 1 because startOn has already put the first tile at the origin. The pieces'
        // points start at the origin too, so tile i covers the square from (i % 12, i / 12) on.
        for (int i = 1; i < 144; ++i) addStatic({1.0f * (i % 12), 0, 1.0f * (i / 12)}, tile);
        std::vector<PhActor*> bodies;
        for (int i = 0; i < 162; ++i) {
            // Height runs through 0.3 m, close to the 0.32 m of one step, and x shifts by 0.01 m
            // for every two bodies. Together they vary both the moment of the hit and the distance
            // to the next seam.
            const PhVec3 place(1.0f + i % 9 + 0.01f * (i / 2), 2 + 0.3f * i / 162, 1.25f + 0.5f * (i / 9));
            bodies.push_back(&addBody(place, *shapes[i % 2], {.linearVelocity = {6, -16, 0}}));
        }
        run(20);
        for (const PhActor* body : bodies) EXPECT_GT(body->getGlobalPosition().y, -0.1f);
    }
}

TEST_F(MeshContacts, ARoomHoldsWhatIsShotIntoItsCornersAlsoIfItsWallsOnlyMeetInTheirEdges) {
    const PhVec3 size(1.5f, 1, 2);
    MeshData room = boxMesh(size);
    // Exchanging two corners of a triangle reverses its winding, and with it the side that it
    // faces. The box thus becomes a room whose walls face inwards.
    for (TriangleIndices& triangle : room.triangles) std::swap(triangle[1], triangle[2]);
    // A body far behind the bounds of a mesh is lost.
    MeshData wideRoom = room;
    wideRoom.append(boxMesh(PhVec3(9)));
    std::vector<MeshData> walls;
    // Two triangles in succession make up one side of the box, so the twelve give six walls. All
    // keep the full list of points, and neighbours share only the edge where they meet, without
    // any thickness behind it.
    for (size_t i = 0; i < room.triangles.size(); i += 2)
        walls.push_back({room.vertices, {room.triangles[i], room.triangles[i + 1]}});

    const PhBoxShapeDesc die(PhVec3(0.05f));
    const PhSphereShapeDesc marble(0.05f);
    const PhCapsuleShapeDesc peg(0.05f, 0.1f);
    const PhShapeDesc* const shapes[] = {&die, &marble, &peg};
    struct Case {
        std::vector<MeshData> pieces;
        float speed;
    };
    for (const auto& [pieces, speed] : {Case{walls, 12}, Case{{wideRoom}, 40}}) {
        startOn(pieces[0].triangleDesc());
        for (size_t i = 1; i < pieces.size(); ++i) addStaticShape({}, PhTriangleMeshShapeDesc(makeMesh(pieces[i])));
        scene->setGroupCollisionFlag(1, 1, false);
        RandomGeometry random;
        std::vector<const PhActor*> bodies;
        for (int i = 0; i < 300; ++i) {
            PhActor& body = addBody({}, *shapes[i % 3]);
            // The shape descriptors are shared and const, so the group is set on the finished
            // shape. This has to come before the first run, since all 300 bodies start in the same
            // place and would burst apart if they touched each other.
            body.getShapes()[0]->setGroup(1);
            body.setLinearVelocity(random.direction() * speed);
            bodies.push_back(&body);
        }
        run(150);
        for (const PhActor* body : bodies) {
            // Taking absolute values folds the room into one corner, so one subtraction tells how
            // far the body is beyond the nearest wall on each axis. The largest of the three
            // decides. At 40 m/s a step is 0.8 m, nearly the room's half height of 1.
            const PhVec3 beyond = absolute(body->getGlobalPosition()) - size;
            EXPECT_LT(std::max({beyond.x, beyond.y, beyond.z}), 0.05f) << speed;
        }
    }
}

TEST_F(MeshContacts, NoRidgeFlingsOffALongPole) {
    // A zigzag with ridges 0.5 m high at even x and valleys at odd x. The cells are 0.5 m wide, so
    // ridges and valleys fall on points of the grid and stay sharp.
    const MeshData ridges = gridMesh(30, 0.5f, [](float x, float) { return 0.5f * std::fabs(std::fmod(x, 2.0f) - 1); });
    startOn(ridges.triangleDesc());
    const PhCapsuleShapeDesc pole(0.02f, 1.5f);
    RandomGeometry random;
    for (int i = 0; i < 100; ++i) {
        PhActor& body = addBody({random.between(6, 8), 2, random.between(6, 8)}, pole, {.maxAngularVelocity = 50});
        body.setGlobalOrientation(random.rotation());
        for (int step = 0; step < 60; ++step) {
            run(1);
            // The pole starts at rest at y = 2, so this sum of kinetic and potential energy for a
            // mass of one begins at zero. A thin pole 1.5 m long can touch several ridges at once,
            // and contacts that push against each other would add energy. Up to 3 is allowed.
            ASSERT_LT(body.computeKineticEnergy() + kGravity * (body.getGlobalPosition().y - 2), 3) << i;
        }
        scene->releaseActor(body);
    }
}

// A carrier speeds up and shakes, and its load must stay on. The first one is a tray of boxes,
// open at the front, which drives off along x. The others are a flat mesh that rises, once moved
// and once simply set from place to place.
TEST_F(MeshContacts, AMovingMeshKeepsTheLooseBodiesOnIt) {
    const PhBoxShapeDesc bed({3, 0.05f, 1.2f});
    PhBoxShapeDesc tailboard({0.04f, 0.4f, 1.2f});
    tailboard.localPose.t = {-3, 0.4f, 0};
    PhBoxShapeDesc left({3, 0.4f, 0.04f});
    PhBoxShapeDesc right = left;
    left.localPose.t = {0, 0.4f, 1.2f};
    right.localPose.t = {0, 0.4f, -1.2f};
    PhTriangleMeshShapeDesc deck(makeMesh(floor));
    deck.localPose.t = {-8, 0, -8};
    const PhSphereShapeDesc marble(0.03f);
    const PhBoxShapeDesc card({0.045f, 0.002f, 0.03f});
    const PhBoxShapeDesc crate(PhVec3(0.15f));
    struct Journey {
        std::vector<const PhShapeDesc*> vehicle;
        PhVec3 acceleration;
        bool isPut = false;  // From place to place, as a script may do.
    };
    for (const auto& [vehicle, acceleration, isPut] : {Journey{{&bed, &tailboard, &left, &right}, {6, 0, 0}},
                                                       {{&deck}, {0, 0.5f, 0}},
                                                       {{&deck}, {0, 0.2f, 0}, true}}) {
        const BodyDescriptor driven{.massSpaceInertia = PhVec3(1), .mass = 1, .flags = PhBodyFlag::kKinematic};
        PhActor& carrier = *scene->createActor({.body = &driven, .shapes = vehicle});
        if (vehicle[0] == &deck) expectReport(kDynamicMeshWarning, PhErrorCode::kWarning);
        std::vector<PhActor*> load;
        for (int i = 0; i < 24; ++i) {
            const PhShapeDesc* shapes[] = {&marble, &crate, &card};
            // Bodies stand in eight rows of three. The tray gets only marbles and crates, by
            // turns, while the mesh also gets the thin cards.
            load.push_back(&addBody({-2.5f + 0.6f * (i / 3), 0.2f, -0.7f + 0.7f * (i % 3)},
                                    *shapes[vehicle[0] == &bed ? i % 2 : i % 3]));
        }
        for (int step = 1; step <= 250; ++step) {
            const PhVec3 bump = kAxisY * (0.03f * std::sin(0.18f * step));
            // Under a steady acceleration the way is a * t² / 2, with a bump of 3 cm on top. After
            // 250 steps, or 5 s, the tray has come 75 m and the faster deck has risen 6.25 m. The
            // tray's load is pressed against its tailboard all the while.
            const PhVec3 place = acceleration * (square(kDt * step) / 2) + bump;
            isPut ? carrier.setGlobalPosition(place) : carrier.moveGlobalPosition(place);
            run(1);
        }
        for (size_t i = 0; i < load.size(); ++i) {
            // The position is taken relative to the carrier, which may be 75 m away by now.
            // Falling through gives a low y, and slipping through the tailboard gives x < -3.
            const PhVec3 place = load[i]->getGlobalPosition() - carrier.getGlobalPosition();
            EXPECT_TRUE(place.y > -0.1f && place.x > -3)
                << static_cast<int>(vehicle[0]->getType()) << isPut << " body " << i;
        }
        while (scene->getNbActors() > 0) scene->releaseActor(*scene->getActors().back());
    }
}

// The sails stay within 0.02 m of the plane z = 0, and the ball lies 0.9 m in front of it, so they
// do not touch. A moving neighbour that does not touch a body must not keep it awake.
TEST_F(MeshContacts, ABallFallsAsleepBeforeAMillWhoseSailsTurn) {
    addStatic({0, -0.5f, 0}, PhBoxShapeDesc({4, 0.5f, 4}));
    const PhTriangleMeshShapeDesc sails(makeMesh(boxMesh({1, 0.1f, 0.02f})));
    PhActor& mill = addKinematic({0, 1.2f, 0}, sails);
    // Takes the warning that a mesh on a movable actor brings about, here and wherever else a mesh
    // is put on a kinematic or dynamic body. It is expected, so it has to be named right after the
    // actor is made.
    expectReport(kDynamicMeshWarning, PhErrorCode::kWarning);
    const PhActor& ball = addBody({0, 0.1f, 0.9f}, PhSphereShapeDesc(0.1f));
    for (int step = 0; step < 150; ++step) {
        mill.moveGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisZ, 0.03f * step)));
        run(1);
    }
    EXPECT_TRUE(ball.isSleeping());
}

// Small and thin things fall inside a hollow sphere and must not get out. In the second round the
// faces that look outwards are in the mesh as well, and these must not pull through what touches
// the inner side.
TEST_F(MeshContacts, ABowlHoldsWhatIsInItAlsoWhenBothSidesAreModelled) {
    MeshData bowl = sphereMesh(0.7f, 10, 14);
    for (TriangleIndices& triangle : bowl.triangles) std::swap(triangle[1], triangle[2]);
    MeshData bothSides = sphereMesh(0.7f, 10, 14);
    bothSides.append(bowl);
    const PhSphereShapeDesc ball(0.05f);
    const PhBoxShapeDesc die(PhVec3(0.025f));
    const PhBoxShapeDesc card({0.045f, 0.002f, 0.03f});
    const PhCapsuleShapeDesc pen(0.006f, 0.24f);
    for (const MeshData* sides : {&bowl, &bothSides}) {
        startOn(sides->triangleDesc());
        RandomGeometry random(0.25f);
        std::vector<PhActor*> bodies;
        for (int i = 0; i < 32; ++i) {
            const PhShapeDesc* shapes[] = {&ball, &die, &card, &pen};
            bodies.push_back(&addBody(random.point(), *shapes[i % 4], {.mass = 0.1f, .maxAngularVelocity = 50}));
        }
        run(200);
        for (size_t i = 0; i < bodies.size(); ++i)
            EXPECT_LT(bodies[i]->getGlobalPosition().length(), 0.71f) << sides->triangles.size() << " body " << i;
    }
}

TEST_F(MeshContacts, ABoardSlidesDownABentChuteAlsoWhenBothSidesAreModelled) {
    // A channel that winds as sin(0.5 * x) about z = 8, goes up and down a little with sin(x), and
    // falls by 0.5 m for each metre of x. With a friction of 0.1 the boards should go on sliding.
    // The grid is 15.6 m long, so x > 15 means that they came to its end or beyond.
    const MeshData chute = gridMesh(24, 0.65f, [](float x, float z) {
        return 0.3f * (std::sin(x) + square(z - 8 - std::sin(0.5f * x))) - 0.5f * x;
    });
    const PhBoxShapeDesc board({0.3f, 0.02f, 0.1f});
    for (const MeshData& sides : {chute, withBothSides(chute)}) {
        startOn(sides.triangleDesc());
        scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.1f, .staticFriction = 0.1f});
        std::vector<const PhActor*> boards;
        for (const float x : {1.f, 3.f, 5.f, 7.f}) boards.push_back(&addBody({x, 0.8f - 0.5f * x, 8.5f}, board));
        run(400);
        for (const PhActor* body : boards) EXPECT_GT(body->getGlobalPosition().x, 15) << sides.triangles.size();
    }
}

// What passes a surface on purpose has to be let go by it. Four cases follow: a shape without
// response, a contact that a callback drops, a building that is set higher, and a body that is set
// lower in a moving boat.
TEST_F(MeshContacts, ABodyThatIsLetThroughOnPurposeIsNotHeldOnTo) {
    MeshData storeys = floor;
    for (PhVec3& vertex : storeys.vertices) vertex.y = 3;
    storeys.append(floor);
    startOn(storeys.triangleDesc());
    PhSphereShapeDesc ghost(0.1f);
    ghost.shapeFlags |= PhShapeFlag::kDisableResponse;
    PhActor& ball = addBody({5.3f, 4, 5}, ghost);
    ball.setContactReportFlags({PhContactPairFlag::kStartTouch, PhContactPairFlag::kEndTouch});
    std::vector<float> heights;
    // Notes the ball's height at each report. Within these 40 steps it falls about 3 m from y = 4
    // if kGravity is near 9.8, so it passes the floor at 3 but does not reach the one at 0. That
    // leaves one start and one end.
    listener.onContact = [&](auto&&...) { heights.push_back(ball.getGlobalPosition().y); };
    run(40);
    // It touches the upper floor and lets go of it.
    EXPECT_THAT(heights, testing::ElementsAre(testing::FloatNear(3, 0.2f), testing::FloatNear(3, 0.3f)));

    struct : PhUserContactModify {
        bool modifyContact(PhContactChanges&, const PhShape*, const PhShape*, uint32_t, uint32_t,
                           PhModifiableContact&) override {
            return false;
        }
    } trapdoor;
    scene->setUserContactModify(&trapdoor);
    PhActor& guest = addBody({5.3f, 4, 8}, PhSphereShapeDesc(0.1f));
    guest.raiseActorFlag(PhActorFlag::kContactModification);
    // In 35 steps the guest falls well below the upper floor at y = 3 but not as far as the lower
    // one. Then the callback is removed, so the lower floor must hold it as usual. Besides, the
    // callback is a local object and may not stay with the scene after this test.
    run(35);
    scene->setUserContactModify(nullptr);
    run(50);
    EXPECT_NEAR(guest.getGlobalPosition().y, 0.05f, 0.05f);

    // Nor is what a building leaves behind that a script puts a storey higher.
    PhActor& house = addKinematic({0, 20, 0}, PhTriangleMeshShapeDesc(makeMesh(storeys)));
    expectReport(kDynamicMeshWarning, PhErrorCode::kWarning);
    PhActor& lodger = addBody({5, 23.6f, 5}, kUnitBall);
    run(5);
    // The house's floors go from 20 and 23 to 23 and 26. The lodger lay on the upper one, and is
    // now just above the lower one, which took that place. It has to settle there, and not follow
    // the old floor up to 26.
    house.setGlobalPosition({0, 23, 0});
    run(50);
    EXPECT_NEAR(lodger.getGlobalPosition().y, 23 + kRestHeight, 0.05f);

    // Nor is what a script puts a deck lower in a boat under way.
    PhActor& boat = addBody({0, 10, 0}, PhTriangleMeshShapeDesc(makeMesh(storeys)),
                            {.massSpaceInertia = PhVec3(1e6f),
                             .mass = 1e6f,
                             .linearVelocity = {3, 0, 0},
                             .flags = PhBodyFlag::kDisableGravity});
    expectReport(kDynamicMeshWarning, PhErrorCode::kWarning);
    PhActor& sailor = addBody({5, 13.2f, 5}, kUnitBall, {.linearVelocity = {3, 0, 0}});
    run(10);
    // The boat is under way, so the new place is taken from where it is now: 1.5 m above its lower
    // deck, which is under the deck that the sailor stood on. With a mass of a million the boat
    // hardly feels the landing, so its deck stays at y = 10.
    sailor.setGlobalPosition(boat.getGlobalPosition() + PhVec3(5, 1.5f, 5));
    run(50);
    EXPECT_NEAR(sailor.getGlobalPosition().y, 10 + kRestHeight, 0.05f);
}

// A sheet that faces up hangs 0.12 m above a solid floor, and small things lie in between. They
// are so near to the sheet's back that they might be taken for bodies that have sunk through it,
// and be lifted onto it.
TEST_F(MeshContacts, ASheetDoesNotPullUpWhatLiesBelowIt) {
    MeshData ceiling = floor;
    for (PhVec3& vertex : ceiling.vertices) vertex.y = 0.12f;
    startOn(ceiling.triangleDesc());
    addStatic({8, -1, 8}, PhBoxShapeDesc({8, 1, 8}));
    const PhSphereShapeDesc marble(0.02f);
    const PhCapsuleShapeDesc pill(0.01f, 0.04f);
    const PhBoxShapeDesc card({0.045f, 0.002f, 0.03f});
    for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&marble, &pill, &card}) {
        PhActor& body = addBody({5, 0.04f, 5}, *shape);
        run(30);
        // It also stays there when it is put there from above.
        body.setGlobalPosition({8, 0.3f, 8});
        run(5);
        body.setGlobalPosition({5, 0.04f, 5});
        run(30);
        EXPECT_LT(body.getGlobalPosition().y, 0.04f) << static_cast<int>(shape->getType());
        scene->releaseActor(body);
    }
}

// The origin of each body is at its lower end or corner, so at the start it lies on the sheet or
// up to 0.05 m below, while the mass is above. The side on which a body belongs must follow from
// its mass and not from its origin, above all on a sheet that faces both ways.
TEST_F(MeshContacts, ABodyThatBeginsOnASheetStaysOnItWhereverItsOriginIs) {
    startOn(withBothSides(floor).triangleDesc());
    PhBoxShapeDesc barrel({0.3f, 0.5f, 0.3f});
    const PhConvexShapeDesc shard(makeHull(boxMesh({0.2f, 0.4f, 0.02f}).transformed({{}, {0.2f, 0.4f, 0.3f}})));
    barrel.localPose.t.y = 0.5f;
    for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&barrel, &shard}) {
        for (const float height : {0.0f, -0.02f, -0.05f}) {
            const PhActor& body = addBody({8.3f, height, 8.2f}, *shape, {});
            // Its mass may be worked out only when it has been turned.
            PhActor& turned = addBody({4.3f, height, 8.2f}, *shape, {.massSpaceInertia = PhVec3(1), .mass = 1});
            turned.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, 1)));
            turned.updateMassFromShapes(0, 1);
            run(50);
            EXPECT_GT(body.getCMassGlobalPosition().y, 0) << static_cast<int>(shape->getType()) << " from " << height;
            EXPECT_GT(turned.getCMassGlobalPosition().y, 0) << static_cast<int>(shape->getType()) << " from " << height;
        }
    }
}

TEST_F(MeshContacts, EachTriangleBringsItsOwnMaterial) {
    // Ice where x < 8, rubber beyond.
    std::vector<uint16_t> materials;
    // The centroid decides for each triangle. The line x = 8 runs along a border of cells, so no
    // triangle lies on both sides of it. The vector has to outlive startOn, as the descriptor only
    // holds a pointer to it.
    for (size_t i = 0; i < floor.triangles.size(); ++i) materials.push_back(floor.triangle(i).centroid().x < 8 ? 1 : 2);
    for (const Ground kind : kGrounds) {
        TriangleMeshCookDesc desc = describeGround(floor, kind);
        desc.materialIndices = materials.data();
        startOn(desc);
        // The order matters: material 0 is there already, so the first one created is 1, the ice,
        // and the next is 2, the rubber, as the triangles' list expects. With the combine mode
        // kMin the ice stays smooth whatever touches it.
        scene->createMaterial({.frictionCombineMode = PhCombineMode::kMin});
        scene->createMaterial({.dynamicFriction = 0.5f, .staticFriction = 0.5f, .restitution = 1});

        const PhActor& crate = addBody({2, kRestHeight, 3.3f}, kUnitBox, {.linearVelocity = {3, 0, 0}});
        const PhActor& onIce = addBody({4.3f, 5.5f, 12.6f}, kUnitBall);
        const PhActor& onRubber = addBody({12.3f, 5.5f, 12.6f}, kUnitBall);
        run(75);
        // After 1.5 s at 3 m/s the crate is at x = 6.5 and still on the ice. It reaches the rubber
        // at x = 8 half a second later, and two seconds after this check it has to stand. The
        // balls have by now fallen and hit: one stays down, the other is on its way up again.
        EXPECT_NEAR(crate.getLinearVelocity().x, 3, 0.01f);
        EXPECT_LT(onIce.getGlobalPosition().y, 0.6f);
        EXPECT_GT(onRubber.getGlobalPosition().y, 1.3f);
        run(100);
        EXPECT_NEAR(crate.getLinearVelocity().x, 0, 0.01f);
    }
}

// Follows one ball through landing, lying, sleeping and taking off. The reports must give one
// start, touches and one end in this order, the ball's weight as the force, and the number of the
// triangle as it is in the mesh that the test describes.
TEST_F(MeshContacts, ReportsTellTheTouchItsForceAndTheTriangleAsTheUserNumberedIt) {
    using enum PhContactPairFlag;
    for (const Ground kind : kGrounds) {
        for (const uint32_t face : {37u, 300u}) {
            PhShape& ground = startOn(describeGround(floor, kind));
            ground.setFlag(PhShapeFlag::kFeatureIndices, true);
            PhActor& ball =
                addBody(floor.triangle(face).centroid() + kAxisY * 0.3f, PhSphereShapeDesc(0.2f), {.mass = 3});
            ball.setContactReportFlags({kStartTouch, kTouch, kEndTouch, kForces});

            std::vector<PhContactPairFlags> events;
            PhVec3 forceOnBall;
            std::vector<uint32_t> faces;
            listener.onContact = [&](const PhContactPair& pair, PhContactPairFlags event) {
                // Touches are reported again and again, so an event is noted only if it differs
                // from the last one. The list then has just the changes.
                if (events.empty() || events.back() != event) events.push_back(event);
                // The order of the two actors in a pair is not taken for granted. The side of the
                // ground picks the right feature index, and it also decides the sign, so that the
                // force is the one that acts on the ball.
                const int groundSide = pair.actors[0] == &ball ? 1 : 0;
                forceOnBall = pair.normalForceSum * (groundSide == 1 ? 1 : -1);
                // Only the newest report counts, so the list starts afresh each time. The ball is
                // dropped above a centroid, about 0.24 m from the nearest edge, and so it should
                // touch this one triangle in a single point.
                faces.clear();
                for (ContactStreamIterator contacts(pair.stream); contacts.nextPair();) {
                    while (contacts.nextPatch()) {
                        while (contacts.nextPoint()) faces.push_back(contacts.getPoint().featureIndices[groundSide]);
                    }
                }
            };
            run(20);
            EXPECT_THAT(forceOnBall, IsNear(kAxisY * (3 * kGravity), 0.5f));
            EXPECT_THAT(faces, testing::ElementsAre(face));

            run(50);
            ASSERT_TRUE(ball.isSleeping());
            // An upward speed of 5 m/s wakes the ball and takes it some 0.4 m up in five steps,
            // which ends the touch. That the list has only three entries also shows that falling
            // asleep is not reported as an end.
            ball.setLinearVelocity(kAxisY * 5);
            run(5);
            EXPECT_THAT(events, testing::ElementsAre(kStartTouch, kTouch, kEndTouch));
        }
    }
}

TEST_F(MeshContacts, CorePairsObeyResponseDominanceAndModification) {
    const PhTriangleMeshShapeDesc terrain(makeMesh(describeGround(floor, Ground::kHeightFieldMesh)));
    // Builds a new scene, lets a crate settle for five steps on a kinematic height field, makes
    // the change and tells whether the crate is still up after 30 steps more. The change thus
    // comes while a contact already exists. A crate that is let go falls well over a metre in this
    // time.
    const auto restsAfter = [&](const std::function<void(PhActor&)>& change) {
        scene = sdk.createScene(describeSceneWithoutGround());
        addKinematic({}, terrain).setDominanceGroup(1);
        expectReport(kDynamicMeshWarning, PhErrorCode::kWarning);
        PhActor& crate = addBody({5, kRestHeight, 5}, kUnitBox);
        crate.setDominanceGroup(1);
        run(5);
        change(crate);
        run(30);
        return crate.getGlobalPosition().y > 0.4f;
    };
    EXPECT_TRUE(restsAfter([](PhActor&) {}));
    EXPECT_FALSE(restsAfter([](PhActor& crate) { crate.raiseActorFlag(PhActorFlag::kDisableResponse); }));
    // The terrain is in dominance group 1, and so was the crate until now. Once it is in group 0,
    // the terrain no longer moves it, and a kinematic terrain does not yield either, so it sinks
    // in.
    EXPECT_FALSE(restsAfter([](PhActor& crate) { crate.setDominanceGroup(0); }));

    int modifications = 0;
    EXPECT_TRUE(restsAfter([&](PhActor& crate) {
        crate.raiseActorFlag(PhActorFlag::kContactModification);
        // The crate is put to sleep from within the callback, at the first contact offered. A
        // count of exactly one shows that a sleeping pair is not offered again, and the crate has
        // to stay where it is.
        listener.onModify = [&] {
            ++modifications;
            crate.putToSleep();
        };
    }));
    EXPECT_EQ(modifications, 1);
}

TEST_F(MeshContacts, FrictionHoldsACrateOnATiltedHeightFieldMeshWithoutCreep) {
    const MeshData slope = gridMesh(16, 1, [](float x, float) { return 0.3f * x; });
    startOn(describeGround(slope, Ground::kHeightFieldMesh));
    const PhMat33 tilt(PhQuat::fromAxisAngle(kAxisZ, std::atan(0.3f)));
    // Goes from the point of the surface at x = 8.2, which is 0.3 * 8.2 high, along the slope's
    // normal by kRestHeight. With the same tilt the crate then lies flat on the slope, so it does
    // not have to settle far.
    PhActor& crate = addBody(PhVec3(8.2f, 0.3f * 8.2f, 8.4f) + tilt * kAxisY * kRestHeight, kUnitBox);
    crate.setGlobalOrientation(tilt);
    // Keeps the crate awake for the whole test. If it fell asleep it would stand still for that
    // reason alone, and creep could not be seen.
    crate.wakeUp(100);
    run(20);
    const PhVec3 settled = crate.getGlobalPosition();
    // The number of allocations is read once the contacts exist. In the 200 steps that follow, a
    // crate at rest should not need any new block of memory.
    const int blocks = allocator.allocations;
    run(200);
    EXPECT_THAT(crate.getGlobalPosition(), IsNear(settled, 2e-3f));
    EXPECT_EQ(allocator.allocations, blocks);
}

// A height field mesh counts as solid below its surface. A ball that starts 2 m under the floor
// therefore has to come up and rest on top, with and without the smooth contacts for spheres. The
// damping slows its way up.
TEST_F(MeshContacts, AHeightFieldMeshLiftsABuriedBall) {
    for (const PhMeshShapeFlags flags :
         {PhMeshShapeFlags(), PhMeshShapeFlags(PhMeshShapeFlag::kSmoothSphereCollisions)}) {
        startOn(describeGround(floor, Ground::kHeightFieldMesh), flags);
        const PhActor& ball = addBody({3.2f, -2, 3.5f}, kUnitBall, {.linearDamping = 5});
        run(150);
        EXPECT_NEAR(ball.getGlobalPosition().y, kRestHeight, 0.02f);
    }
}

// The solid part of the height field reaches down at its border x = 0, so what slides there on a
// plane at y = -3 meets it as a wall. Without it a body would be at x = 0.9 after 60 steps.
TEST_F(MeshContacts, TheSideOfAHeightFieldMeshIsAWall) {
    const PhCapsuleShapeDesc post(0.5f, 0.6f);
    const PhConvexShapeDesc block(makeHull(boxMesh(PhVec3(0.5f))));
    for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&kUnitBall, &kUnitBox, &post, &block}) {
        startOn(describeGround(floor, Ground::kHeightFieldMesh));
        scene->getMaterialFromIndex(0)->loadFromDesc({});
        addStatic({}, PhPlaneShapeDesc(kAxisY, -3));
        const BodyDescriptor pushed{.linearVelocity = {2, 0, 0}, .flags = PhBodyFlag::kFrozenRotation};
        // The post is longer than the others: its half height is 0.5 + 0.3 = 0.8, so it has to
        // start 0.3 m higher to stand on the plane in the same way. Rotation is frozen, so that
        // the friction at the foot or the blow against the wall cannot tip the body over.
        const PhActor& body = addBody({-1.5f, shape == &post ? -2.25f : -2.55f, 4.3f}, *shape, pushed);
        run(60);
        EXPECT_NEAR(body.getGlobalPosition().x, -kRestHeight, 0.01f) << static_cast<int>(shape->getType());
    }
}

TEST_F(MeshContacts, ACapsuleInRayModeTouchesOnlyWhereItsSegmentEnters) {
    startOn(describeGround(floor, Ground::kHeightFieldMesh));
    PhCapsuleShapeDesc leg(0.4f, 2);
    leg.flags = kPhCapsuleRayMode;
    // A half turn about z points the capsule's segment down, since in this mode its direction
    // matters.
    leg.localPose.M = PhMat33(PhQuat::fromAxisAngle(kAxisZ, kPi));
    // The segment is 2 m long, so its lower end is at y = 0.1, while the round cap of radius 0.4
    // already reaches 0.3 m into the ground. In three steps the leg falls by only about 0.02 m, so
    // there is no contact yet. The end passes y = 0 within the next ten steps.
    PhActor& walker = addBody({8.2f, 1.1f, 8.5f}, leg);
    walker.setContactReportFlags(PhContactPairFlag::kStartTouch);

    std::vector<PhVec3> points;
    listener.onContact = [&](const PhContactPair& pair, PhContactPairFlags) {
        for (ContactStreamIterator contacts(pair.stream); contacts.nextPair() && contacts.nextPatch();) {
            while (contacts.nextPoint()) points.push_back(contacts.getPoint().position);
        }
    };
    run(3);
    EXPECT_THAT(points, testing::IsEmpty()) << "its cap is in the ground already";
    run(10);
    // Only the start of a touch is reported, hence a single point. It lies on the surface, right
    // below the leg, and not at the deepest point of the segment or of the cap.
    EXPECT_THAT(points, testing::ElementsAre(IsNear({8.2f, 0, 8.5f}, 1e-4f)));
}

// Three moving meshes must come to rest: a plain one and a height field on a plane, and one with a
// map on a static mesh that has a map as well. A fourth without a map is then dropped on the
// static mesh, and has to pass through it with a warning.
TEST_F(MeshContacts, MovingMeshesRestOnAPlaneAndThroughTheirMapsOnEachOther) {
    addStatic({}, PhPlaneShapeDesc());
    const MeshData box = boxMesh(PhVec3(0.5f));
    const PhActor& plain = addBody({0, 0.6f, 0}, PhTriangleMeshShapeDesc(makeMesh(box)));
    const PhActor& solid =
        addBody({5, 0.6f, 0}, PhTriangleMeshShapeDesc(makeMesh(describeGround(box, Ground::kHeightFieldMesh))),
                {.massSpaceInertia = PhVec3(0.2f)});

    // Makes a mesh, works out a map of it with resolution 16 and loads that into the mesh. The
    // size is compared before the map is released, as its fields are needed for that. The calls
    // for cooking have to enclose all uses of this function.
    const auto withMap = [&](const MeshData& data) {
        PhTriangleMesh* mesh = makeMesh(data);
        PhPMap map;
        EXPECT_TRUE(PhCreatePMap(map, *mesh->getInternal(), 16));
        EXPECT_TRUE(mesh->loadPMap(map) && mesh->hasPMap());
        EXPECT_EQ(mesh->getPMapSize(), map.dataSize);
        EXPECT_EQ(mesh->getPMapResolution(), 16u);
        PhReleasePMap(map);
        return mesh;
    };
    PhInitCooking(&allocator, &log);
    addStatic({10, 1, 0}, PhTriangleMeshShapeDesc(withMap(boxMesh({2, 1, 2}))));
    const PhActor& mapped = addBody({10, 2.6f, 0}, PhTriangleMeshShapeDesc(withMap(box)));
    PhCloseCooking();
    log.take();

    run(100);
    EXPECT_NEAR(plain.getGlobalPosition().y, kRestHeight, 0.02f);
    EXPECT_NEAR(solid.getGlobalPosition().y, kRestHeight, 0.02f);
    EXPECT_NEAR(mapped.getGlobalPosition().y, 2 + kRestHeight, 0.03f);

    // The box is above a corner of the static mesh, which reaches to x = 12 and z = 2, and clear
    // of the mapped box on it. If the two meshes collided it would stay near y = 2.5, so resting
    // just above the plane shows that they do not.
    const PhActor& unmapped = addBody({11.2f, 2.4f, 1.2f}, PhTriangleMeshShapeDesc(makeMesh(box)));
    // Empties the log of what making this actor has added, so that the only report found below is
    // the one from the collision itself.
    log.take();
    run(50);
    EXPECT_NEAR(unmapped.getGlobalPosition().y, kRestHeight, 0.1f);
    expectReport("Trying to collide two pmap-less, nonconvex, nonheightfield meshes: this is no longer supported!",
                 PhErrorCode::kWarning);
}

// Simulates the same heap with three worker threads and with none, and demands equal poses to the
// last bit. Bodies are removed and added from within the contact reports, so the order of the
// reports has to be the same as well: it decides who goes and what comes next.
TEST_F(MeshContacts, AHeapThatIsThinnedOutFromItsReportsFallsTheSameOnAnyNumberOfThreads) {
    const PhConvexShapeDesc rock(makeHull(icosahedron(0.6f)));
    const PhCapsuleShapeDesc pill(0.3f, 0.6f);
    const PhShapeDesc* const shapes[] = {&rock, &kUnitBox, &kUnitBall, &pill};
    const MeshData hills = gridMesh(12, 1, terrainHeight);

    const auto simulateHeap = [&](uint32_t workers) {
        SceneDescriptor desc = describeSceneWithoutGround();
        // No workers means a plain step without threads. The small solver batches split the heap
        // into many portions of work, which gives differences in their order a chance to show.
        desc.flags.set(PhSceneFlag::kParallelStep, workers != 0);
        desc.internalThreadCount = workers;
        desc.solverBatchSize = 4;
        scene = sdk.createScene(desc);
        addStatic({-12, 0, -6}, PhTriangleMeshShapeDesc(makeMesh(describeGround(hills, Ground::kPlainMesh))));
        addStatic({0, 0, -6}, PhTriangleMeshShapeDesc(makeMesh(describeGround(hills, Ground::kHeightFieldMesh))));

        RandomGeometry random(4);
        const auto drop = [&] {
            PhActor& body = addBody(random.point() + kAxisY * 6, *shapes[random.below(4)]);
            body.setGlobalOrientation(random.rotation());
            body.setContactReportFlags({PhContactPairFlag::kStartTouch, PhContactPairFlag::kEndTouch});
        };
        for (int i = 0; i < 100; ++i) drop();
        listener.onContact = [&](const PhContactPair& pair, PhContactPairFlags) {
            // The draw comes first, so each report uses up exactly one number, whatever it is
            // about. About one in twenty goes on. A body may appear in several reports of one step
            // and may be gone already, hence the look at actorDeleted before the actor itself is
            // used. The ground is not dynamic and stays.
            if (random.below(20) != 0 || pair.actorDeleted[1] || !pair.actors[1]->isDynamic()) return;
            scene->releaseActor(*pair.actors[1]);
            drop();
        };
        run(80);
        // The poses are copied before the scene is released, as the actors go with it. Their order
        // is that of the scene's list, so the comparison also covers the order in which bodies
        // were removed and added.
        std::vector<PhMat34> poses;
        for (const PhActor* actor : scene->getActors()) poses.push_back(actor->getGlobalPose());
        sdk.releaseScene(*scene);
        return poses;
    };
    EXPECT_EQ(simulateHeap(3), simulateHeap(0));
}

}  // namespace
}  // namespace ph::test
