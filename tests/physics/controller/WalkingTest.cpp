/*
 * Sends character controllers on walks through small scenes of floors, ramps, stairs, walls and
 * other characters, and checks where they end up, which collision flags they report and what the
 * hit callback hears. A test adds static geometry, places a character, drives it with many small
 * moves that have the fall built in, and compares its position with numbers worked out from the
 * scene. Scenes and characters are reused in loops, so what one case added has to be released
 * before the next case is set up, or it would stand in the way.
 */
#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "tests/physics/controller/ControllerTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

// One tenth ahead and one tenth down, so a walk keeps pressing on the ground. 30 strides ask for 3
// units along x, whatever the fall is used up on.
constexpr PhVec3 kForward{0.1f, -0.1f, 0};

// A quaternion holds half the angle, hence 360 and not 180: 90 degrees give a half of pi / 4. The
// axis has to be of unit length, as it is only scaled by the sine.
PhMat33 turn(const PhVec3& axis, float degrees) {
    const float half = degrees * kPi / 360;
    return PhMat33(PhQuat{axis * std::sin(half), std::cos(half)});
}

// Adds to the base fixture the ramp, the low animal and the chase that several tests share. It
// keeps no state of its own; the scene and the manager come from the base.
class WalkingTest : public ControllerTest {
protected:
    /// Rises from the origin toward +x.
    PhShape& addRamp(float degrees, const PhMat33& world = {}) {
        // The shift by -1 acts in the box's own frame, before any turn, and equals its half
        // height. So the top face runs through the origin at any angle, and with 0 degrees the
        // ramp serves as a floor. The half below the origin goes on down toward -x.
        const PhMat34 pose = PhMat34{world * turn(kAxisZ, degrees)} * PhMat34{.t = {0, -1, 0}};
        return addStaticShape(pose, PhBoxShapeDesc({20, 1, 20}));
    }

    /// As low as it is wide.
    PhController& addAnimal(float radius, const PhVec3& position) {
        return addCharacter(kCapsule, position, [&](PhControllerDesc& desc) {
            // The cast holds only because kCapsule is passed one line above. A height of 0.01
            // leaves the body 2 * radius + 0.01 tall, nearly a ball, so its centre stands about
            // radius + 0.01 + skin above level ground.
            auto& capsule = static_cast<PhCapsuleControllerDesc&>(desc);
            capsule.radius = radius;
            capsule.height = 0.01f;
            desc.stepOffset = 0.3f;
            desc.skinWidth = 0.08f;
        });
    }

    // Only the horizontal direction to the goal counts; the fall is added after scaling, so it
    // does not shorten the stride. The stride has its full length even when the goal is nearer
    // than that, so a chaser passes the goal and turns back on the next call.
    static void stepTowards(PhController& character, const PhVec3& goal, float length, float fall) {
        PhVec3 way = goal - positionOf(character);
        way.y = 0;
        character.move(way.unit() * length - kAxisY * fall);
    }
};

TEST_F(WalkingTest, FlagsTellWhereAMoveWasStopped) {
    addFloor();
    addBlock({{2, 0, -20}, {3, 5, 20}});
    addBlock({{-5, 3, -20}, {3, 4, 20}});
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, {0, 1.5f, 0});
        // A move by nothing reports nothing. The character hangs at 1.5 here, half a unit away
        // from where either the floor or the ceiling would stop it.
        EXPECT_FALSE(character.move({}).any());
        EXPECT_EQ(character.move({0, 5, 0}), kAbove);
        // The ceiling is at 3 and the floor at 0, and the centre stops at 2 and 1: 0.9 of body and
        // 0.1 of skin on either side.
        EXPECT_THAT(positionOf(character), IsNear({0, 2, 0}));
        EXPECT_EQ(character.move({0, -5, 0}), kBelow);
        EXPECT_THAT(positionOf(character), IsNear({0, 1, 0}));

        // Starts on the ground, where the move before left it, so the fall is stopped at once and
        // the wall at x = 2 stops the rest of x. All 3 units of z must survive both contacts.
        EXPECT_EQ(character.move({4, -1, 3}), ControllerCollisionFlags({kSides, kBelow}));
        EXPECT_THAT(positionOf(character), IsNear({1.6f - 0.08f, 1, 3})) << "it slides along the wall";
        manager->releaseController(character);
    }
}

TEST_F(WalkingTest, ClimbsALowStepButNotAHighOneNorOneUnderACeiling) {
    // A body with its skin is 2.0 tall. Over a step of 0.3, a ceiling at 2.3 leaves exactly that,
    // while one at 2.05 leaves 1.75, less than even the bare body of 1.8, so the same step must
    // then act as a wall.
    struct Case {
        float step;
        float ceiling;
        bool climbs;
    };
    addFloor();
    for (const auto& [step, ceiling, climbs] :
         {Case{0.3f, 9, true}, {0.3f, 2.3f, true}, {0.3f, 2.05f, false}, {0.7f, 9, false}, {1, 9, false}}) {
        PhShape& stair = addBlock({{1, 0, -5}, {9, step, 5}});
        PhShape& roof = addBlock({{-5, ceiling, -5}, {9, 10, 5}});
        for (const PhControllerType kind : kKinds) {
            SCOPED_TRACE(testing::Message() << step << " under " << ceiling << ", kind " << static_cast<int>(kind));
            PhController& character = addCharacter(kind, {0, 1, 0});
            // The flag and the place have to agree: a climbed step may not be reported as a side
            // contact at any time in the walk, and a refused one must be.
            EXPECT_EQ(walk(character, kForward, 30).has(kSides), !climbs);
            if (climbs) {
                // 30 strides of 0.1 lead to x = 3 only if the step costs no way at all; the
                // tolerance allows the loss of half a stride.
                EXPECT_THAT(positionOf(character), IsNear({3, 1 + step, 0}, 0.05f));
            } else {
                EXPECT_LT(positionOf(character).x, 1);
            }
            manager->releaseController(character);
        }
        // Both go before the next case, whose stair fills the same space and would be hidden
        // inside a higher one left behind.
        for (PhShape* shape : {&stair, &roof}) scene->releaseActor(shape->getActor());
    }
}

TEST_F(WalkingTest, ASlowWalkAtAHighFrameRateGetsOnAndKeepsItsFooting) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, kAxisY);
        // Moves this short are easily lost to a minimum distance or to rounding. 500 times 0.0004
        // make 0.2, and the check below allows for the loss of two strides at most. The ground
        // must be felt on every single move, although the fall is only 0.0002.
        for (int frame = 0; frame < 500; ++frame) ASSERT_EQ(character.move({0.0004f, -0.0002f, 0}), kBelow) << frame;
        EXPECT_THAT(positionOf(character), IsNear({0.2f, 1, 0}, 1e-3f));
        manager->releaseController(character);
    }
}

TEST_F(WalkingTest, ANewStepOffsetCountsFromTheNextMove) {
    addFloor();
    addBlock({{1, 0, -9}, {9, 0.6f, 9}});
    for (const PhControllerType kind : kKinds) {
        // These characters are not released, so each kind walks in its own lane, 6 units from the
        // other lane, and they never meet.
        PhController& character = addCharacter(kind, {0, 1, kind == kBox ? -3.0f : 3.0f});
        for (const auto& [offset, climbs] : {std::pair{0.1f, false}, {0.8f, true}}) {
            // The same character goes on from where the block of 0.6 stopped it. With 0.1 it must
            // stay in front of x = 1; with 0.8 the next 30 strides of 0.1 carry it up and beyond x
            // = 2.
            character.setStepOffset(offset);
            walk(character, {0.1f, -0.05f, 0}, 30);
            EXPECT_EQ(positionOf(character).x > 2, climbs);
        }
    }
}

TEST_F(WalkingTest, ClimbsAFlightOfStairsAtAnyPace) {
    addFloor();
    for (const auto& [rise, tread] : {std::pair{0.2f, 0.4f}, {0.18f, 0.28f}, {0.25f, 0.36f}}) {
        MeshData flight;
        for (int i = 0; i < 6; ++i) {
            // Each stair reaches back to x = 9 and lies on the one before, so only a strip of one
            // tread stays open. The six boxes are merged into one mesh, which leaves inner faces
            // between the layers that a walker must not catch on.
            const PhBounds3 stair{{1 + tread * i, rise * i, -2}, {9, rise * (i + 1), 2}};
            flight.append(boxMesh(stair.extents()).transformed({.t = stair.center()}));
        }
        PhActor& stairs = addStatic({}, PhTriangleMeshShapeDesc(makeMesh(flight)));
        for (const PhControllerType kind : kKinds) {
            for (const int strides : {10, 100, 500}) {
                PhController& character = addCharacter(kind, {0, 1, 0});
                // The whole way is 5 units at any pace: 10 strides are 0.5 long, more than any
                // tread here, and 500 are 0.01. The end must be the same, on top of the sixth
                // stair, 6 * 0.2 = 1.2 up in the first flight.
                walk(character, {5.0f / strides, -0.05f, 0}, strides);
                EXPECT_THAT(positionOf(character), IsNear({5, 1 + 6 * rise, 0}, 0.05f))
                    << "tread " << tread << ", kind " << static_cast<int>(kind) << ", " << strides << " strides";
                manager->releaseController(character);
            }
            // With a step offset of one stair, a long stride ends in front of the next but one.
            for (const float stride : {0.2f, 0.3f, 0.4f, 0.55f, 0.8f, 1.2f}) {
                PhController& runner =
                    addCharacter(kind, {0, 1, 0}, [&](PhControllerDesc& desc) { desc.stepOffset = 0.3f; });
                // Adds up what was asked for, since the last stride may pass 8. The runner may
                // lose some way on the stairs but must get over the flight, and may never end up
                // farther than it was sent.
                float way = 0;
                for (; way < 8; way += stride) runner.move({stride, -0.1f, 0});
                EXPECT_THAT(positionOf(runner).x, testing::AllOf(testing::Gt(1 + 6 * tread), testing::Lt(way + 0.01f)))
                    << "tread " << tread << ", kind " << static_cast<int>(kind) << ", stride " << stride;
                manager->releaseController(runner);
            }
        }
        scene->releaseActor(stairs);
    }
}

TEST_F(WalkingTest, StepsOverABeamThatLiesOnItsEdge) {
    addFloor();
    // Turned by 55 degrees, the beam shows an edge and no level top. The edge is 0.13 + 0.15 *
    // (sin 55 + cos 55) = 0.34 above the floor, a little more than the step offset of 0.3.
    addStaticShape({turn(kAxisZ, 55), {2, 0.13f, 0}}, PhBoxShapeDesc({0.15f, 0.15f, 20}));
    for (const float stride : {0.03f, 0.1f}) {
        PhController& character =
            addCharacter(kCapsule, {0, 1, 0}, [](PhControllerDesc& desc) { desc.stepOffset = 0.3f; });
        // Rounds to whole strides: 4 / 0.03 gives 133, which make 3.99. So the limit of 3.8 leaves
        // less than 0.2 to be lost on the beam.
        walk(character, {stride, -0.1f, 0}, static_cast<int>(std::lround(4 / stride)));
        EXPECT_GT(positionOf(character).x, 3.8f) << stride;
        manager->releaseController(character);
    }
}

TEST_F(WalkingTest, ALongStrideThatMeetsASteepBankGoesOnAlongIt) {
    addFloor();
    // The bank rises toward +z at 60 degrees and runs along x. The runner's way points into it at
    // a slant, 6 units along and 3 across.
    addStaticShape({turn(kAxisX, -60), {0, 0, 2}}, PhBoxShapeDesc({20, 0.1f, 4}));
    for (const PhControllerType kind : kKinds) {
        for (const int strides : {6, 12, 60}) {
            PhController& runner = addCharacter(kind, {-6, 1, 0});
            walk(runner, {6.0f / strides, -0.1f, 3.0f / strides}, strides);
            // The z of the result is compared with itself, so it does not matter how far the
            // runner got into the foot of the bank. What counts is that x loses nothing and y
            // shows no climb, even with 6 strides of a full unit each.
            EXPECT_THAT(positionOf(runner), IsNear({0, 1, positionOf(runner).z}, 0.05f))
                << "kind " << static_cast<int>(kind) << ", strides " << strides;
            manager->releaseController(runner);
        }
    }
}

TEST_F(WalkingTest, SlidesPastTheSeamsOfAWallOfBlocks) {
    addFloor();
    const PhVec3 extents{0.5f, 2, 5};
    const PhBoxShapeDesc box(extents);
    const PhConvexShapeDesc hull(makeHull(boxMesh(extents)));
    for (const PhShapeDesc* block : std::initializer_list<const PhShapeDesc*>{&box, &hull}) {
        std::vector<PhActor*> wall;
        // The blocks fill x from -1 to 4 with a seam at each whole number, and their common face
        // is at z = 0.5. That is 0.1 from a body of 0.4 at z = 0, so a skin of 0.1 touches from
        // the start, while one of 0.01 first has 0.09 to cross.
        for (int i = 5; i-- > 0;) wall.push_back(&addStatic({i - 0.5f, 2, 5.5f}, *block));
        for (const PhControllerType kind : kKinds) {
            // From here, the last one sends the box's edge right into a seam.
            for (const auto& [skin, stride] : {std::pair{0.01f, 0.01f}, {0.1f, 0.01f}, {0.1f, 0.02f}}) {
                PhController& character =
                    addCharacter(kind, {0, 1, 0}, [&](PhControllerDesc& desc) { desc.skinWidth = skin; });
                // The strides always add up to 2 units. In the last case the box's side starts at
                // 0.4 and, after 30 strides of 0.02, is at 1.0, exactly between two blocks. A
                // wrong sideways normal there would stop it short of 2.
                walk(character, {stride, -0.1f, 0.005f}, static_cast<int>(std::lround(2 / stride)));
                EXPECT_NEAR(positionOf(character).x, 2, 0.05f)
                    << "skin " << skin << ", stride " << stride << ", kind " << static_cast<int>(kind);
                manager->releaseController(character);
            }
        }
        for (PhActor* piece : wall) scene->releaseActor(*piece);
    }
}

TEST_F(WalkingTest, GoesAlongWhatHangsLow) {
    addFloor();
    std::vector<std::pair<PhMat34, PhBoxShapeDesc>> solids;
    // The straight side of the capsule ends at 1.5 and the round head at 1.9. So an edge at 1.45
    // meets the side, and the higher ones meet the head, ever closer to its top, where the contact
    // also presses down.
    for (const float edge : {1.45f, 1.55f, 1.65f, 1.75f})
        solids.push_back({{.t = {3, edge + 1, 0}}, PhBoxShapeDesc({1, 1, 20})});
    // The underside of a ramp.
    for (const float degrees : {20.0f, 35.0f, 50.0f})
        solids.push_back({{turn(kAxisZ, -degrees), {4, 0, 0}}, PhBoxShapeDesc({6, 0.1f, 20})});
    for (const auto& [pose, solid] : solids) {
        PhShape& low = addStaticShape(pose, solid);
        // Starts at -2.5, in front of even the flattest ramp, whose upper end is at about 4 - 6 *
        // cos 20 = -1.6.
        PhController& character = addCharacter(kCapsule, {-2.5f, 1, 0});
        walk(character, {0.05f, -0.1f, 0.05f}, 100);
        const PhVec3 start = positionOf(character);
        // The first 100 strides wedge the character under the solid, and the second 100 are
        // measured. They ask for 5 units of x and 5 of z; x must yield nothing more, and z must
        // come through in full.
        walk(character, {0.05f, -0.1f, 0.05f}, 100);
        EXPECT_THAT(positionOf(character), IsNear(start + kAxisZ * 5, 0.1f)) << pose.t;
        manager->releaseController(character);
        scene->releaseActor(low.getActor());
    }
}

TEST_F(WalkingTest, ABoxThatGlidesAlongABlockThatLeansBackStaysOutOfIt) {
    addFloor();
    for (const auto& [lean, roll] : {std::pair{1.7f, 1.7f}, {2.9f, 2.3f}, {2.3f, 0.6f}}) {
        // The front face is near z = 0 and tilts away from the character by a few degrees, so its
        // normal points slightly up. The roll also makes the top edge slope along x. The block is
        // about 0.78 high, far above the step offset of 0.28.
        PhShape& block =
            addStaticShape({turn(kAxisZ, roll) * turn(kAxisX, -lean), {0, 0.38f, -1}}, PhBoxShapeDesc({20, 0.4f, 1}));
        for (float push = 0.0003f; push < 0.03f; push *= 1.3f) {
            PhController& character = addCharacter(kBox, {0, 0.93f, 0.7f}, [](PhControllerDesc& desc) {
                desc.skinWidth = 0.03f;
                desc.stepOffset = 0.28f;
            });
            for (int i = 0; i < 400; ++i) {
                // Every 100 moves the box turns round along x. In each hundred it presses hard for
                // 80 moves and then weakly for 20, with a push that grows from 0.0003 by a factor
                // of 1.3 over the outer loop. Touching the face puts its centre near 0.4, so 0.35
                // means that it sank in.
                character.move({i / 100 % 2 == 0 ? 0.03f : -0.03f, -0.01f, i % 100 < 80 ? -0.03f : -push});
                ASSERT_GT(positionOf(character).z, 0.35f) << "lean " << lean << ", push " << push << ", move " << i;
            }
            manager->releaseController(character);
        }
        scene->releaseActor(block.getActor());
    }
}

TEST_F(WalkingTest, GoesUphillAlongAWallThatIsTooHighToClimb) {
    const PhMat33 slope = turn(kAxisX, -25);
    addStaticShape({slope}, PhBoxShapeDesc({5, 0.1f, 20}));
    for (const float height : {0.75f, 0.9f, 1.1f, 3.0f}) {
        // Wall and slope share one turn, so the wall stands square on the slope. The slope's top
        // is 0.1 above the common middle, so a height of 0.75 leaves 0.65 to climb.
        PhShape& wall = addStaticShape({slope, {2, 0, 0}}, PhBoxShapeDesc({1, height, 20}));
        PhController& character = addCharacter(kCapsule, {0, 1.2f, 0});
        walk(character, {0.05f, -0.1f, 0.05f}, 200);
        // 200 strides ask for 10 units in both directions. The wall may take all of x, but the way
        // uphill must keep most of z.
        EXPECT_GT(positionOf(character).z, 7) << height;
        EXPECT_LT(positionOf(character).x, 1) << height;
        manager->releaseController(character);
        scene->releaseActor(wall.getActor());
    }
}

TEST_F(WalkingTest, GoesUpstairsAlongARail) {
    addFloor();
    // The five stairs with negative i have their top at 0 and form a level run-up. From i = 0 on,
    // each stair is 0.2 higher than the last and 0.3 deep. All of them go down to -1, so there is
    // no gap below.
    for (int i = -5; i < 25; ++i) addBlock({{-2, -1, 0.3f * i}, {1, 0.2f * std::max(i + 1, 0), 0.3f * (i + 1)}});
    for (const float height : {0.5f, 0.6f, 0.7f, 0.9f}) {
        std::vector<PhShape*> rail;
        for (int i = -5; i < 25; ++i) {
            // The rail follows the stairs at a fixed height above each one. Seen from the next
            // stair it is 0.2 lower: a rail of 0.5 has its last post only 0.3 above the feet, just
            // as much as the step offset.
            const float top = 0.2f * std::max(i + 1, 0) + height;
            rail.push_back(&addBlock({{1, -1, 0.3f * i}, {1.2f, top, 0.3f * (i + 1)}}));
        }
        for (const float push : {0.003f, 0.01f, 0.03f, 0.05f}) {
            SCOPED_TRACE(testing::Message() << "rail " << height << ", push " << push);
            PhController& character =
                addCharacter(kCapsule, {0.4f, 1, -1}, [](PhControllerDesc& desc) { desc.stepOffset = 0.3f; });
            PhVec3 before = positionOf(character);
            for (int i = 0; i < 150; ++i) {
                character.move({push, -0.1f, 0.05f});
                const PhVec3 way = positionOf(character) - before;
                // No move may throw the character sideways or up. A stair of 0.2 is more than the
                // 0.15 allowed, so the climb has to be spread over at least two moves.
                ASSERT_LT(std::max(std::abs(way.x), std::abs(way.y)), 0.15f) << i;
                before = positionOf(character);
            }
            EXPECT_GT(before.z, 4);
            EXPECT_LT(before.x, 0.7f);
            manager->releaseController(character);
        }
        for (PhShape* post : rail) scene->releaseActor(post->getActor());
    }
}

TEST_F(WalkingTest, GoesUpstairsAlongAWallInEveryDirection) {
    constexpr float kRise = 0.14f;
    constexpr float kTread = 0.38f;
    constexpr float kPace = 3.0f / 144;
    addFloor();
    // The fixed seed is there to repeat the same flights on each run, and a failure names its
    // heading and slant.
    RandomGeometry random(1);
    for (int flight = 0; flight < 400; ++flight) {
        const float heading = random.between(0, 360);
        const float slant = random.between(0, 1);
        const PhMat33 world = turn(kAxisY, heading);
        std::vector<PhShape*> blocks;
        const auto add = [&](const PhBounds3& block) {
            // The turn applies both to the box itself and to its centre, so the blocks move as one
            // rigid flight about the origin and still fit together at any heading.
            blocks.push_back(&addStaticShape({world, world * block.center()}, PhBoxShapeDesc(block.extents())));
        };
        add({{1, -1, -3}, {2, 6, 5}});
        for (int i = 0; i < 5; ++i) add({{-1, -1, kTread * i}, {1, kRise * (i + 1), 5}});
        PhController& character = addCharacter(kCapsule, world * PhVec3(0.4f, 1, -0.5f),
                                               [](PhControllerDesc& desc) { desc.stepOffset = 0.3f; });
        // 150 strides make 3.1 units, from z = -0.5 to about 2.6, and the fifth stair starts at 4
        // * 0.38 = 1.52. A slant of 1 sends the character into the wall at 45 degrees, and that
        // may not cost it the climb.
        walk(character, world * PhVec3(slant * kPace, -0.05f, kPace), 150);
        EXPECT_GT(positionOf(character).y, 1 + 4.9f * kRise) << heading << " degrees, slant " << slant;
        manager->releaseController(character);
        for (PhShape* block : blocks) scene->releaseActor(block->getActor());
    }
}

TEST_F(WalkingTest, AGiantWhoPressesAgainstALowWallOrStairsDoesNotTremble) {
    addFloor();
    // A case that gives no stride takes the 0.066 from the struct. A single block of 0.6 or 0.8 is
    // above the step offset of 0.3 but below the radius, so the giant meets its edge with the
    // round lower end.
    struct Case {
        int stairs;
        float rise, radius, stride = 0.066f;
    };
    for (const auto& [stairs, rise, radius, stride] :
         {Case{1, 0.6f, 1}, {1, 0.6f, 1.5f}, {1, 0.8f, 1.5f}, {1, 0.8f, 1.5f, 0.04f}, {8, 0.3f, 1}}) {
        SCOPED_TRACE(testing::Message() << stairs << " of " << rise << ", radius " << radius << ", stride " << stride);
        std::vector<PhShape*> blocks;
        for (int i = 0; i < stairs; ++i) blocks.push_back(&addBlock({{0.3f * i, -1, -20}, {4, rise * (i + 1), 20}}));
        // With a height of twice the radius, half the body measures 2 * radius, so the giant
        // starts 0.1 above the floor.
        PhController& character = addCharacter(kCapsule, {-2, 2 * radius + 0.1f, -15}, [&](PhControllerDesc& desc) {
            static_cast<PhCapsuleControllerDesc&>(desc).radius = radius;
            static_cast<PhCapsuleControllerDesc&>(desc).height = 2 * radius;
            desc.stepOffset = 0.3f;
        });
        for (int i = 0; i < 300; ++i) {
            const float before = positionOf(character).x;
            character.move({stride, -0.1f, 0.014f});
            // Trembling shows as a move that goes back although the push is always forward. A
            // retreat of 0.03, less than one stride, is still accepted.
            ASSERT_GT(positionOf(character).x, before - 0.03f) << i;
        }
        // 300 strides of 0.014 make 4.2, from -15 to -10.8, so pressing against the block may cost
        // no more than 0.2 of the way along it.
        EXPECT_GT(positionOf(character).z, -11);
        manager->releaseController(character);
        for (PhShape* block : blocks) scene->releaseActor(block->getActor());
    }
}

TEST_F(WalkingTest, StandsStillWhenItPressesIntoACorner) {
    addFloor();
    for (const float opening : {60.0f, 90.0f, 120.0f}) {
        std::vector<PhShape*> walls;
        for (const float side : {-1.0f, 1.0f}) {
            const PhMat33 along = turn(kAxisY, side * opening / 2);
            // Each wall's inner face runs through the origin, so the two meet there and open
            // toward -x by the given angle. The side of 1 or -1 puts the wall's thickness of 2
            // outside the corner.
            walls.push_back(&addStaticShape({along, along * PhVec3(-8, 2, side)}, PhBoxShapeDesc({8, 2, 1})));
        }
        for (const PhControllerType kind : kKinds) {
            PhController& character = addCharacter(kind, {-6, 1, 0.2f});
            // Asks for 10 units of x with only 6 to go, so the character has settled before its
            // rest is measured. The slight z makes the push unequal on the two walls, which could
            // send it to and fro between them.
            walk(character, {0.1f, -0.1f, 0.02f}, 100);
            for (int i = 0; i < 20; ++i) {
                const PhVec3 place = positionOf(character);
                character.move({0.1f, -0.1f, 0.02f});
                ASSERT_THAT(positionOf(character), IsNear(place, 1e-4f))
                    << opening << " degrees, kind " << static_cast<int>(kind);
            }
            manager->releaseController(character);
        }
        for (PhShape* wall : walls) scene->releaseActor(wall->getActor());
    }
}

TEST_F(WalkingTest, ABoxStandsOnARidgeHoweverFlat) {
    // The ground is highest along x = 0 and falls by 0.08 over 2 units on both sides. The exact
    // comparison with 2 holds because the function is given the grid's own whole coordinates,
    // before the mesh is shifted by -2.
    addStatic({-2, 0, -2},
              PhTriangleMeshShapeDesc(makeMesh(gridMesh(2, 2, [](float x, float) { return x == 2 ? 0 : -0.08f; }))));
    PhController& character = addCharacter(kBox, {0, 2, 1}, [](PhControllerDesc& desc) { desc.skinWidth = 0.02f; });
    character.move({0, -2, 0});
    // 0.9 of body and 0.02 of skin. At the box's sides, 0.4 away, the ground is 0.016 lower, so a
    // box that rested on what lies under its corners would miss the tolerance of 0.001.
    EXPECT_NEAR(positionOf(character).y, 0.92f, 1e-3f);
}

TEST_F(WalkingTest, WalksUpThirtyDegreesButNotSixtyWhicheverAxisIsUp) {
    std::vector<PhVec3> hits;
    onShape = [&](const ControllerShapeHit& hit) { hits.push_back(hit.worldNormal); };
    // Each entry turns +y to the axis of its index: x, y, z. Ramp, start, strides and upDirection
    // all follow it, so the three rounds must give the same result.
    const PhMat33 worlds[] = {turn(kAxisZ, -90), {}, turn(kAxisX, 90)};
    for (uint32_t up = 0; up < 3; ++up) {
        const PhMat33& world = worlds[up];
        PhShape& floor = addRamp(0, world);
        // The limit is compared with the cosine of the slope: 0.707 stands for 45 degrees, so 30
        // (0.866) passes and 60 (0.5) does not, while a limit of 0 lets 60 pass too.
        for (const auto& [degrees, limit, climbs] :
             {std::tuple{30.0f, 0.707f, true}, {60.0f, 0.707f, false}, {60.0f, 0.0f, true}}) {
            PhShape& ramp = addRamp(degrees, world);
            for (const PhControllerType kind : kKinds) {
                SCOPED_TRACE(testing::Message()
                             << degrees << " degrees, up " << up << ", kind " << static_cast<int>(kind));
                for (const int strides : {70, 14}) {
                    PhController& character = addCharacter(kind, world * PhVec3(-2, 1, 0), [&](PhControllerDesc& desc) {
                        desc.upDirection = up;
                        desc.slopeLimit = limit;
                    });
                    // 7 units in 70 or in 14 strides, from -2 to about 5. There, a ramp of 30
                    // degrees is 2.9 high, which with the body's own height puts the centre above
                    // 3.5.
                    walk(character, world * kForward * (70.0f / strides), strides);
                    hits.clear();
                    character.move(world * kForward * (70.0f / strides));
                    EXPECT_LE(hits.size(), 3u) << "in one move";
                    EXPECT_TRUE(std::ranges::any_of(hits, [&](const PhVec3& normal) {
                        // With a limit of 0.707, the steep ramp's 0.5 does not count as ground, so
                        // the normal must come from the floor or the gentle ramp. With a limit of
                        // 0, the bound of 0.4 still accepts the 0.5 of the climbed ramp.
                        return normal[static_cast<int>(up)] > std::max(limit, 0.4f);
                    })) << "hears of the ground";
                    const float height = positionOf(character)[static_cast<int>(up)];
                    EXPECT_TRUE(climbs ? height > 3.5f : height < 1.05f) << height << " in " << strides;
                    manager->releaseController(character);
                }
            }
            scene->releaseActor(ramp.getActor());
        }
        scene->releaseActor(floor.getActor());
    }
}

TEST_F(WalkingTest, WalksUpASlopeOfExactlyItsLimitInEveryDirection) {
    const MeshData hillside = gridMesh(4, 5, [](float x, float) { return x * std::tan(kPi / 4); });
    const PhTriangleMeshShapeDesc mesh(makeMesh(hillside.transformed({.t = {0, 0, -10}})));
    addFloor();
    for (int heading = 0; heading < 360; heading += 15) {
        const PhMat33 world = turn(kAxisY, static_cast<float>(heading));
        for (const bool isMesh : {false, true}) {
            PhShape& slope = isMesh ? addStaticShape({world}, mesh) : addRamp(45, world);
            for (const PhControllerType kind : kKinds) {
                PhController& character = addCharacter(kind, world * PhVec3(-1, 1, 0), [](PhControllerDesc& desc) {
                    // The slope's cosine equals the limit, so at each heading rounding alone could
                    // tip the comparison either way. Mesh and box get their normals in different
                    // ways, hence both are tried.
                    desc.slopeLimit = std::cos(kPi / 4);
                });
                // From x = -1, 50 strides lead to 4, where the hillside is 4 high. A refused climb
                // leaves the centre near 1.
                walk(character, world * kForward, 50);
                EXPECT_GT(positionOf(character).y, 4)
                    << heading << " degrees, mesh " << isMesh << ", kind " << static_cast<int>(kind);
                manager->releaseController(character);
            }
            scene->releaseActor(slope.getActor());
        }
    }
}

TEST_F(WalkingTest, WalkingTouchesNoCeilingThatIsAboveTheHead) {
    addFloor();
    // A standing head with its skin reaches 2.0, so 0.2 stay free. A controller that lifts itself
    // to look for steps could touch the ceiling on the way, and that must not reach the callback.
    const PhShape& ceiling = addBlock({{-9, 2.2f, -9}, {9, 3, 9}});
    int touches = 0;
    onShape = [&](const ControllerShapeHit& hit) { touches += hit.shape == &ceiling; };
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, kAxisY);
        EXPECT_EQ(walk(character, kForward, 20), kBelow);
        // Reads and clears the counter at once, so the jump below is counted from 0 and must be
        // reported exactly once.
        EXPECT_EQ(std::exchange(touches, 0), 0);
        EXPECT_EQ(character.move({0.1f, 1, 0}), kAbove);
        EXPECT_EQ(std::exchange(touches, 0), 1);
        manager->releaseController(character);
    }
}

TEST_F(WalkingTest, StandsOnAGentleSlopeAndSlidesDownASteepOne) {
    addFloor();
    for (const float degrees : {30.0f, 60.0f}) {
        PhShape& ramp = addRamp(degrees);
        PhController& character = addCharacter(kCapsule, {2, 5, 0});
        EXPECT_EQ(walk(character, {0, -0.1f, 0}, 100), kBelow);
        // On 30 degrees the comparison is exact: 100 moves straight down may not shift x by a
        // single bit. On 60 degrees the ground at x = 2 is 3.5 high, so only a slide to the foot
        // brings the centre below 1.1.
        EXPECT_TRUE(degrees == 30 ? positionOf(character).x == 2 : positionOf(character).y < 1.1f)
            << positionOf(character);
        manager->releaseController(character);
        scene->releaseActor(ramp.getActor());
    }

    // Nor does it stop on the head of who stands at the foot.
    PhShape& cliff = addRamp(75);
    addCharacter(kCapsule, {-0.3f, 1, 0});
    PhController& above = addCharacter(kCapsule, {1, 6, 0.1f});
    walk(above, {0, -0.1f, 0}, 200);
    EXPECT_LT(positionOf(above).y, 1.1f);
    scene->releaseActor(cliff.getActor());

    // In a steep gully, only the bed leads down.
    const MeshData gully = gridMesh(9, 1, [](float x, float z) { return 4 * std::abs(z - 4) - 2 * x; });
    addStatic({10, 30, 0}, PhTriangleMeshShapeDesc(makeMesh(gully)));
    PhController& character = addCharacter(kCapsule, {11, 31, 4});
    walk(character, {0, -0.1f, 0}, 20);
    const PhVec3 start = positionOf(character);
    walk(character, {0, -0.1f, 0}, 50);
    // Each fall of 0.1 keeps only its part along the bed, 0.1 * 2 / sqrt(5) = 0.089, so 50 moves
    // make about 4.5. The 20 moves before let the character land first, so the free fall is not
    // counted.
    EXPECT_NEAR((positionOf(character) - start).length(), 4.5f, 0.5f) << start << positionOf(character);
}

TEST_F(WalkingTest, StandsOnEveryKindOfGroundEvenWhenPutDownALittleInIt) {
    // One sample for each of the 5 by 5 points; the count must match the rows and columns given
    // below.
    const std::vector<PhHeightFieldSample> samples(25);
    PhHeightFieldShapeDesc field(sdk.createHeightField({.nbRows = 5, .nbColumns = 5, .samples = samples.data()}));
    const PhTriangleMeshShapeDesc mesh(makeMesh(gridMesh(4)));
    const PhConvexShapeDesc hull(makeHull(boxMesh(PhVec3(1))));
    const PhCapsuleShapeDesc post(0.5f, 1);
    // Each offset lifts or lowers the shape so that its top is at the site's height: the post is
    // 0.5 + 0.5 from its centre to its top, hence -1.
    const std::pair<const PhShapeDesc*, PhVec3> grounds[] = {{&kUnitBox, {0, -0.5f, 0}}, {&kUnitBall, {0, -0.5f, 0}},
                                                             {&post, {0, -1, 0}},        {&hull, {0, -1, 0}},
                                                             {&mesh, {-2, 0, -2}},       {&field, {-2, 0, -2}}};
    // Far from the origin, where floats are coarser: near 1000 they are 0.00006 apart.
    const PhVec3 site(1000, 7.3f, -500);
    for (const auto& [desc, offset] : grounds) {
        PhActor& ground = addStatic(site + offset, *desc);
        for (const PhControllerType kind : kKinds) {
            // Half the body measures 0.9. So 3 falls from above, 0.9 starts with the skin already
            // in the ground, and 0.6 with 0.3 of the body in it. All must end at 1, which means
            // that the last two are lifted out.
            for (const float start : {3.0f, 0.9f, 0.6f}) {
                SCOPED_TRACE(testing::Message()
                             << static_cast<int>(desc->getType()) << ", kind " << static_cast<int>(kind));
                PhController& character = addCharacter(kind, site + kAxisY * start);
                EXPECT_EQ(walk(character, -kAxisY, 5), kBelow);
                EXPECT_THAT(positionOf(character), IsNear(site + kAxisY, 0.011f));
                manager->releaseController(character);
            }
        }
        scene->releaseActor(ground);
    }
}

TEST_F(WalkingTest, WithoutASkinACharacterIsNotPressedThroughWhatNarrows) {
    addFloor();
    const PhMat33 slope = turn(kAxisZ, 66);
    // The slab starts at the origin and leans over the character at 66 degrees, so floor and slab
    // form a wedge that narrows toward x = 0.
    addStaticShape({slope, slope * PhVec3(8, 0, 0)}, PhBoxShapeDesc({8, 0.1f, 9}));
    for (const PhControllerType kind : kKinds) {
        RandomGeometry random(1);
        PhController& character = addCharacter(kind, {3, 1, 0}, [](PhControllerDesc& desc) { desc.skinWidth = 0; });
        float rise = 0;
        for (int i = 0; i < 3000; ++i) {
            // The fall speeds up by 0.004 per move until the ground stops it; then it starts again
            // from 0, or, once in about 50 landings, with a jump of 0.08 that drives the head into
            // the slab.
            rise -= 0.004f;
            // The draws for x lean toward -0.02 on average, so the character is pushed ever deeper
            // into the wedge. The braces also fix the order of the two draws.
            const PhVec3 wish{random.between(-0.06f, 0.02f), rise, random.between(-0.03f, 0.03f)};
            if (character.move(wish).has(kBelow)) rise = random.below(50) == 0 ? 0.08f : 0;
            const PhVec3 at = positionOf(character);
            // Without a skin the centre rests at 0.9, so below 0.89 it has sunk into the floor,
            // and an x below 0.3 means that it was squeezed out at the tip.
            ASSERT_TRUE(at.x > 0.3f && at.y > 0.89f)
                << "kind " << static_cast<int>(kind) << ", move " << i << ", " << at;
        }
        manager->releaseController(character);
    }
}

TEST_F(WalkingTest, ATerrainThatIsSolidAboveIsACeiling) {
    const MeshData flat = gridMesh(4);
    TriangleMeshCookDesc desc = describeGround(flat, Ground::kHeightFieldMesh);
    desc.heightFieldVerticalExtent = 10;
    addStatic({-2, 3, -2}, PhTriangleMeshShapeDesc(makeMesh(desc)));
    EXPECT_EQ(addCharacter(kCapsule, {}).move({0, 9, 0}), kAbove);
}

TEST_F(WalkingTest, ALongRandomWalkNeverEntersTheGeometryNorGetsStuck) {
    const auto bumps = [](float x, float z) {
        return 0.6f * std::sin(1.1f * x) * std::cos(0.9f * z) + 0.1f * std::sin(5 * x * z);
    };
    addStatic({}, PhTriangleMeshShapeDesc(makeMesh(gridMesh(20, 1, bumps))));
    for (const PhBounds3& wall : {PhBounds3{{0, -2, 0}, {1, 9, 20}},
                                  {{19, -2, 0}, {20, 9, 20}},
                                  {{0, -2, 0}, {20, 9, 1}},
                                  {{0, -2, 19}, {20, 9, 20}}}) {
        addBlock(wall);
    }
    for (int i = 0; i < 5; ++i) addBlock({{3 + 0.7f * i, -1, 3}, {8, 0.5f + 0.3f * i, 6}});
    RandomGeometry random(7);
    const PhConvexShapeDesc rock(makeHull(icosahedron(1.2f)));
    const PhBoxShapeDesc slab({1.5f, 0.6f, 1});
    const PhCapsuleShapeDesc log(0.4f, 3);
    const PhShapeDesc* const clutter[] = {&rock, &slab, &log, &kUnitBall};
    for (int i = 0; i < 16; ++i)
        addStaticShape({random.rotation(), {3.0f + 4.5f * (i % 4), 0.2f, 8.0f + 3 * (i / 4)}},
                       *clutter[random.below(4)]);

    for (const PhControllerType kind : kKinds) {
        SCOPED_TRACE(static_cast<int>(kind));
        PhController& character = addCharacter(kind, {12, 4, 4});
        const auto isFree = [&](const PhVec3& at) {
            const PhQueryFilter filter{.shapesType = PhShapesType::kStatic};
            // Both bodies are a little smaller than the real ones, 0.39 for 0.4 and 0.398 for 0.4,
            // so plain contact does not count as entering.
            return kind == kBox ? !scene->checkOverlapOBB({at, {0.39f, 0.89f, 0.39f}}, filter)
                                : !scene->checkOverlapCapsule({{at - kAxisY / 2, at + kAxisY / 2}, 0.398f}, filter);
        };
        PhBounds3 range;
        for (int leg = 0; leg < 240; ++leg) {
            const float heading = random.between(0, 2 * kPi);
            const PhVec3 stride = PhVec3(std::cos(heading), 0, std::sin(heading)) * random.between(0.02f, 0.4f);
            for (int i = 0; i < 20; ++i) {
                // In every eighth leg the first four moves go up by 0.3, a jump of 1.2 in all; the
                // other moves fall by 0.2.
                character.move(stride + kAxisY * (leg % 8 == 0 && i < 4 ? 0.3f : -0.2f));
                const PhVec3 at = positionOf(character);
                ASSERT_TRUE(isFree(at) && at.y > 0) << "leg " << leg << " stride " << i << " at " << at;
                range.include(at);
            }
            // Every 30 legs, that is 600 moves, the places visited must span a box whose half
            // diagonal is over 2. Then the range starts afresh, so a long way made earlier cannot
            // hide a character that is stuck now.
            if (leg % 30 != 29) continue;
            ASSERT_GT(range.extents().length(), 2) << "stuck near " << positionOf(character);
            range = {};
        }
        manager->releaseController(character);
    }
}

TEST_F(WalkingTest, ACrowdOfManySizesThatChasesSomebodyNeverGetsIntoNorOntoEachOther) {
    addFloor();
    addBlock({{7, 0, -9}, {8, 4, 9}});
    addBlock({{-9, 0, 7}, {9, 4, 8}});
    PhActor& distantLift = addBlock({{15, 2, 15}, {18, 3, 18}}).getActor();
    constexpr float kRadii[] = {1.25f, 0.5f, 0.1f, 0.4f, 0.15f, 0.5f};
    std::vector<PhController*> crowd;
    for (size_t i = 0; i < 12; ++i) {
        const float radius = kRadii[i % 6];
        const PhVec3 place(3.0f * static_cast<float>(i % 6) - 8, 2.1f * radius, i < 6 ? -5.0f : 5.0f);
        crowd.push_back(&addCharacter(kCapsule, place, [&](PhControllerDesc& desc) {
            auto& capsule = static_cast<PhCapsuleControllerDesc&>(desc);
            capsule.radius = radius;
            // Makes half the straight part as long as the radius. The sums of heights and gaps
            // below rely on that.
            capsule.height = 2 * radius;
            desc.stepOffset = 0.3f;
            desc.skinWidth = 0.08f;
        }));
    }
    float leastGap = 1;
    float highest = 0;
    float highestGiant = 0;
    for (int stride = 0; stride < 2000; ++stride) {
        const float time = 0.03f * static_cast<float>(stride);
        const PhVec3 goal(8 * std::sin(0.5f * time), 0, 8 * std::sin(0.37f * time));
        // As something static has moved, all feel for ground that was raised.
        distantLift.setGlobalPosition({16, 3 + std::sin(time), 16});
        log.take();
        for (size_t i = 0; i < crowd.size(); ++i) {
            // The paces repeat after 7 and the sizes after 6, so two of the same size do not walk
            // in step.
            stepTowards(*crowd[i], goal, 0.08f + 0.01f * static_cast<float>(i % 7), 0.01f);
            float& top = i % 6 == 0 ? highestGiant : highest;
            // Takes off half the body's height, so all sizes compare by how far their feet are
            // above the floor, skin included.
            top = std::max(top, positionOf(*crowd[i]).y - 2 * kRadii[i % 6]);
            for (size_t j = 0; j < i; ++j) {
                const PhVec3 apart = positionOf(*crowd[i]) - positionOf(*crowd[j]);
                const float radii = kRadii[i % 6] + kRadii[j % 6];
                // The gap between two upright capsules. Heights differ by apart.y, and the
                // straight parts cover radii of that; what is left, if any, joins the horizontal
                // distance. A giant of 1.25 and a mouse of 0.1 on the same floor differ by 2.3, so
                // 0.95 is left, and the mouse may come to 0.96 from his axis, under his curve.
                leastGap =
                    std::min(leastGap, std::hypot(apart.x, std::max(std::abs(apart.y) - radii, 0.0f), apart.z) - radii);
            }
        }
    }
    EXPECT_GT(leastGap, -0.005f);
    EXPECT_LT(highest, 0.15f);
    // The largest mouse, of radius 0.15, is 0.6 tall, and two skins of 0.08 make 0.76. The next
    // size up is 1.6 tall, so a giant on top of one of those would exceed the limit.
    EXPECT_LT(highestGiant, 0.8f) << "may tread on the mice only";
}

TEST_F(WalkingTest, PeopleWhoWerePressedIntoEachOtherPartAlthoughTheyChaseTheSameHero) {
    addFloor();
    addBlock({{-2, 0, -5}, {-0.7f, 2, 5}});  // So there is hardly room behind them.
    const PhVec3 hero = positionOf(addCharacter(kCapsule, {7, 1, 0}));
    std::vector<PhController*> foes;
    // All six start in the very same place, where no direction between two of them tells which way
    // to part.
    for (int i = 0; i < 6; ++i) foes.push_back(&addCharacter(kCapsule, {0, 1, 0}));
    for (int i = 0; i < 300; ++i) {
        for (PhController* foe : foes) stepTowards(*foe, hero, 0.07f, 0.1f);
    }
    for (size_t i = 0; i < foes.size(); ++i) {
        EXPECT_NEAR(positionOf(*foes[i]).z, 0, 1e-3f) << "a flat game has only one row";
        // Two radii are 0.8, so the foes have to be fully apart but for 0.01. They have 300
        // strides of 0.07, three times the way to the hero, so they part in a crush and not in the
        // open.
        for (size_t j = 0; j < i; ++j) EXPECT_GT((positionOf(*foes[i]) - positionOf(*foes[j])).length(), 0.79f);
    }
}

TEST_F(WalkingTest, AManStepsOverMiceOnHisWayUphill) {
    addRamp(25);
    PhController& man = addCharacter(kCapsule, {1, 1.6f, 0}, [](PhControllerDesc& desc) { desc.stepOffset = 0.3f; });
    for (const float x : {3.0f, 4.5f}) {
        // The slope rises by tan 25 = 0.47 per unit, so each mouse starts with its centre 0.2
        // above the ground. It is 0.25 tall, less than the man's step offset.
        addCharacter(kCapsule, {x, 0.47f * x + 0.2f, 0}, [](PhControllerDesc& desc) {
            auto& capsule = static_cast<PhCapsuleControllerDesc&>(desc);
            capsule.radius = 0.1f;
            capsule.height = 0.05f;
        });
    }
    walk(man, {0.06f, -0.01f, 0}, 150);
    EXPECT_GT(positionOf(man).x, 6);
}

TEST_F(WalkingTest, WolvesAndMiceThatChaseSomebodyDoNotClimbOntoEachOthersBacks) {
    addFloor();
    PhController& man = addCharacter(kCapsule, {0, 1, 0});
    for (const float radius : {0.45f, 0.12f}) {
        std::vector<PhController*> pack;
        for (int i = 0; i < 8; ++i) {
            pack.push_back(&addAnimal(radius, {1.5f * static_cast<float>(i) - 5, radius + 0.1f, 5}));
        }
        float highest = 0;
        for (int stride = 0; stride < 2000; ++stride) {
            const float angle = 0.005f * static_cast<float>(stride);
            // The direction turns by 0.005 per stride of 0.05, so the man walks a circle of radius
            // 10, about one and a half times round. The pack's 0.07 is faster, so it catches up
            // and crowds around him.
            man.move({0.05f * std::sin(angle), -0.1f, 0.05f * std::cos(angle)});
            for (PhController* animal : pack) {
                stepTowards(*animal, positionOf(man), 0.07f, 0.1f);
                highest = std::max(highest, positionOf(*animal).y);
            }
        }
        // An animal on the floor has its centre at about radius + 0.085. Standing on another of
        // its pack would add at least the other's height, 0.25 even for the smaller kind.
        EXPECT_LT(highest, radius + 0.15f);
        for (PhController* animal : pack) manager->releaseController(*animal);
    }
}

TEST_F(WalkingTest, ARunnerGetsOverAMouseInHisWayButNotOverAWolf) {
    addFloor();
    // The bodies are 0.25 and 0.91 tall, on either side of the step offset of 0.3.
    for (const auto& [radius, stepsOver] : {std::pair{0.12f, true}, {0.45f, false}}) {
        PhController& man = addCharacter(kCapsule, {0, 1, 0}, [](PhControllerDesc& desc) { desc.stepOffset = 0.3f; });
        PhController& animal = addAnimal(radius, {1.5f, radius + 0.1f, 0});
        for (int stride = 0; stride < 20; ++stride) man.move({0.17f, -0.1f, 0});
        // 20 strides make 3.4 units, so 2.5 is reached only by getting past the animal at 1.5. A
        // man who is stopped stays well before it.
        EXPECT_EQ(positionOf(man).x > 2.5f, stepsOver) << radius;
        manager->releaseController(man);
        manager->releaseController(animal);
    }
}

}  // namespace
}  // namespace ph::test
