/*
 * Sets character controllers of each kind among things that move, turn, grow, shrink or vanish,
 * and checks where the characters end up. The tests place a mover, create a character through the
 * inherited fixture, then repeat one cycle: move the world, call move() on the character, compare
 * positions. That order matters, because a character answers to a changed world in its own next
 * move(). Many tests make one move() before anything changes, so that the character has met its
 * surroundings where they first stood. All loop passes of a test share one scene and one manager,
 * so a pass releases what the next must not meet. The expected numbers come from a body reaching
 * 0.4 sideways and 0.9 up and down, with a skin of 0.1 around it.
 */
#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "tests/physics/controller/ControllerTest.h"
#include "tests/physics/support/HeightSamples.h"

namespace ph::test {
namespace {

/// A world of lifts, doors and traps. A character stands with its centre 1 above the ground.
class MovingWorldTest : public ControllerTest {
protected:
    // Ways to displace a mover: by a kinematic target that the next simulation step reaches, by
    // setting the pose of a kinematic actor at once, or by setting the pose of a static actor,
    // which also draws a warning.
    enum class Drive { kKinematic, kSetPose, kStatic };
    // The failure traces print a drive as its number: 0 is the kinematic target, 1 the set pose, 2
    // the static actor.
    static constexpr Drive kDrives[] = {Drive::kKinematic, Drive::kSetPose, Drive::kStatic};

    // The actor's origin is the centre of the bounds, not their top. A lift from y -1 to 0 has its
    // position at -0.5, so a character that stands on it at y 1 is 1.5 above that position. The
    // first two drives make the same kind of actor here and differ only in drive().
    PhActor& addMover(Drive drive, const PhBounds3& bounds) {
        const PhBoxShapeDesc box(bounds.extents());
        return drive == Drive::kStatic ? addStatic(bounds.center(), box) : addKinematic(bounds.center(), box);
    }

    // Moves by a relative way and runs one simulation step, so two calls in a row cost two steps.
    // The target is taken from the current pose, and a kinematic target shows there only after the
    // step; without run() a second call would start from the old place and lose the first way.
    void drive(PhActor& mover, Drive drive, const PhVec3& way) {
        const PhVec3 target = mover.getGlobalPosition() + way;
        drive == Drive::kKinematic ? mover.moveGlobalPosition(target) : mover.setGlobalPosition(target);
        // Each move of a static actor has to be matched by one expected warning, after the call
        // that raises it.
        if (drive == Drive::kStatic) expectReport("Static actor moved", PhErrorCode::kWarning);
        run(1);
    }
};

// The distance to the lift's centre must hold within 0.002 after each step, not just at the end,
// so a character that lags behind and catches up later fails too.
TEST_F(MovingWorldTest, ALiftCarriesACharacterUpAndDownAtAnySpeedWhileItStandsOrWalks) {
    for (const PhControllerType kind : kKinds) {
        for (const Drive driven : kDrives) {
            // These are speeds per second; each step covers speed * kDt.
            for (const float speed : {0.02f, 0.5f, 8.0f}) {
                // The first wish has no downward part, so on the way down the character follows
                // the lift without being told to fall. The last one walks 100 steps of 0.01, which
                // is 1 in all and stays well within the lift's half width of 3.
                for (const PhVec3& wish : {PhVec3(), {0, -0.05f, 0}, {0.01f, -0.05f, 0}}) {
                    SCOPED_TRACE(testing::Message()
                                 << "kind " << static_cast<int>(kind) << ", drive " << static_cast<int>(driven)
                                 << ", speed " << speed << ", wish " << wish);
                    PhActor& lift = addMover(driven, {{-3, -1, -3}, {3, 0, 3}});
                    PhController& character = addCharacter(kind, kAxisY);
                    character.move({});
                    for (int i = 0; i < 50; ++i) {
                        drive(lift, driven, kAxisY * (speed * kDt));
                        character.move(wish, kAllGroups, 0.001f);  // The slow lift goes less than that at once.
                        ASSERT_NEAR(positionOf(character).y - lift.getGlobalPosition().y, 1.5f, 0.002f) << i;
                    }
                    for (int i = 0; i < 50; ++i) {
                        drive(lift, driven, kAxisY * (-speed * kDt));
                        character.move(wish, kAllGroups, 0.001f);
                        ASSERT_NEAR(positionOf(character).y - lift.getGlobalPosition().y, 1.5f, 0.002f) << i;
                    }
                    manager->releaseController(character);
                    scene->releaseActor(lift);
                }
            }
        }
    }
}

// Builds the same course at three sizes, with every length scaled, and divides the result by the
// size again. A tolerance inside the controller that is fixed in world units would show as a
// different end.
TEST_F(MovingWorldTest, ACharacterGetsThroughACourseAlikeAtEverySize) {
    for (const PhControllerType kind : kKinds) {
        // Lives outside the size loop, so the run at size 1 sets the end that the tiny and the
        // huge run are compared with. Each kind gets its own.
        std::optional<PhVec3> usualEnd;
        // Empties the scene at the start of each pass, since the course of the former size would
        // stand in the way.
        for (const float size : {1.0f, 1.0f / 128, 1024.0f}) {
            SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", size " << size);
            while (scene->getNbActors() != 0) scene->releaseActor(*scene->getActors().back());
            addBlock({PhVec3(-20, -1, -20) * size, PhVec3(20, 0, 20) * size});
            // Four stairs, each starting 0.5 farther on and 0.25 higher: the first begins at x 1
            // with its top at 0.25, the last at x 2.5 with its top at 1. That is flush with the
            // lift, which begins at x 4.
            for (int i = 1; i < 5; ++i)
                addBlock({PhVec3(0.5f + 0.5f * i, 0, -2) * size, PhVec3(4, 0.25f * i, 2) * size});
            PhActor& lift = addMover(Drive::kKinematic, {PhVec3(4, 0, -2) * size, PhVec3(6, 1, 2) * size});
            // The door stands beside the lift with its face at z -2, and slides across it while
            // the lift rises.
            PhActor& door = addMover(Drive::kKinematic, {PhVec3(4, 0, -3) * size, PhVec3(6, 9, -2) * size});
            // The lambda alters the description before the controller is made. Skin and step
            // offset are lengths as well; left as they are, they would dwarf a character of size
            // 1/128 and vanish against one of size 1024.
            PhController& character = addCharacter(kind, kAxisY * size, [&](PhControllerDesc& desc) {
                desc.skinWidth *= size;
                desc.stepOffset *= size;
                if (auto* box = dynamic_cast<PhBoxControllerDesc*>(&desc)) box->extents = box->extents * size;
                if (auto* capsule = dynamic_cast<PhCapsuleControllerDesc*>(&desc)) {
                    capsule->radius *= size;
                    capsule->height *= size;
                }
            });
            // The least distance of a move is a length too. Unscaled, 0.001 would be a large part
            // of a stride at the smallest size, where 0.05 shrinks to about 0.0004.
            const auto stroll = [&](const PhVec3& stride) { character.move(stride * size, kAllGroups, 0.001f * size); };
            // 100 strides of 0.05 lead up the stairs to x 5, the middle of the lift.
            for (int i = 0; i < 100; ++i) stroll({0.05f, -0.1f, 0});
            for (int i = 0; i < 50; ++i) {
                drive(lift, Drive::kKinematic, kAxisY * (0.03f * size));
                drive(door, Drive::kKinematic, kAxisZ * (0.05f * size));
                stroll({0, -0.02f, 0});
            }
            const PhVec3 end = positionOf(character) / size;
            if (!usualEnd) usualEnd = end;
            EXPECT_THAT(end, IsNear(*usualEnd, 1e-3f));
            // The lift rises 50 times 0.03 from 1 to 2.5, and the character stands 1 above it. The
            // door's face goes 2.5 from -2 to 0.5; 0.4 for the body and a gap of about 0.01 make
            // 0.91.
            EXPECT_THAT(end, IsNear({5, 3.5f, 0.91f}, 0.015f));
            manager->releaseController(character);
        }
    }
}

// The ceiling is at 2.5. A character rests at 1.5 below it with its skin whole, and touches it at
// 1.6. A lift that goes farther has to pass into the character, which must neither enter the
// ceiling nor drop through the lift.
TEST_F(MovingWorldTest, WhereThereIsNoRoomALiftPassesWithoutLosingItsCharacter) {
    addBlock({{-3, 2.5f, -3}, {3, 3, 3}});
    for (const PhControllerType kind : kKinds) {
        // Up to 0.2 there is room and the character rides to 1.2. At 1.2 it would have to stand at
        // 2.2, so it stops at 1.5 while the lift's top goes on to 1.2, well above the feet at 0.6.
        for (const float far : {0.2f, 1.2f}) {
            SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", to " << far);
            PhActor& lift = addMover(Drive::kKinematic, {{-3, -1, -3}, {3, 0, 3}});
            PhController& character = addCharacter(kind, kAxisY);
            character.move({});
            // Kept outside the lambda so that the flags of the last move of a ride can be checked
            // after it.
            ControllerCollisionFlags flags;
            // The sideways wish changes sign at each step, so the character keeps trying to walk
            // without getting anywhere. An ASSERT in here leaves just the lambda; the checks after
            // the ride still run.
            const auto ride = [&](float speed, int steps) {
                for (int i = 0; i < steps; ++i) {
                    drive(lift, Drive::kKinematic, kAxisY * speed);
                    flags = character.move({i % 2 ? 0.01f : -0.01f, -0.05f, 0});
                    ASSERT_LE(positionOf(character).y, 1.6f + 1e-3f) << "into the ceiling";
                    ASSERT_GE(positionOf(character).y, 0.99f) << "through the lift";
                }
            };
            // The division gives 10 steps for 0.2 and 60 for 1.2, and the way down uses the same
            // count, so the lift comes back to where it began.
            ride(0.02f, static_cast<int>(far / 0.02f));
            EXPECT_NEAR(positionOf(character).y, std::min(1 + far, 1.5f), 1e-3f);
            // Even when it is stuck between ceiling and lift, the character has to report ground
            // below.
            EXPECT_TRUE(flags.has(kBelow));
            ride(-0.02f, static_cast<int>(far / 0.02f));
            // The lift that has passed into the character must take it up again on the way down
            // and set it off at its old height.
            EXPECT_NEAR(positionOf(character).y, 1, 0.002f);
            manager->releaseController(character);
            scene->releaseActor(lift);
        }
    }
}

// A mover displaces a character, a dynamic body does not: the door has to push it along at either
// speed, while the ball has to bounce off or stop.
TEST_F(MovingWorldTest, ADoorPushesACharacterAsideAndABallDoesNot) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const Drive driven : kDrives) {
            for (const float speed : {0.5f, 5.0f}) {
                SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", drive "
                                                << static_cast<int>(driven) << ", speed " << speed);
                // As low as a step that it would climb.
                PhActor& door = addMover(driven, {{-1.2f, 0.01f, -2}, {-1, 0.55f, 2}});
                PhController& character = addCharacter(kind, kAxisY);
                character.move({});
                while (door.getGlobalPosition().x < 1) {
                    drive(door, driven, kAxisX * (speed * kDt));
                    character.move({0, -0.05f, 0});
                    // Half the door's thickness of 0.1 and the body's 0.4 make 0.5 between the
                    // centres at contact; a smaller distance means that the door has entered the
                    // character.
                    ASSERT_GE(positionOf(character).x - door.getGlobalPosition().x, 0.499f);
                }
                // After the push a gap of about 0.01 remains, not the full skin of 0.1, hence 0.1
                // + 0.4 + 0.01.
                EXPECT_THAT(positionOf(character), IsNear({door.getGlobalPosition().x + 0.51f, 1, 0}, 0.015f));
                manager->releaseController(character);
                scene->releaseActor(door);
            }
        }
        // The ball flies straight at the character at 4 per second. It must neither shift the
        // character by more than 0.001 nor get past it.
        PhActor& ball = addBody({-2, 0.6f, 0}, kUnitBall, {.linearVelocity = {4, 0, 0}});
        PhController& character = addCharacter(kind, kAxisY);
        for (int i = 0; i < 60; ++i) {
            run(1);
            character.move({0, -0.05f, 0});
        }
        EXPECT_THAT(positionOf(character), IsNear(kAxisY, 0.001f));
        EXPECT_LT(ball.getGlobalPosition().x, 0);
        manager->releaseController(character);
        scene->releaseActor(ball);
    }
}

// Strides here are jumps per step. With a length of 0.1 and a stride of 1.1 the hammer clears its
// own thickness and the character's width of 0.8 at once, so it may touch the character at neither
// end of the step. The sweep in between has to find it.
TEST_F(MovingWorldTest, WalkersAreSweptAlongByWhatRushesAtThemAndStopWithIt) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const Drive driven : kDrives) {
            for (const auto& [stride, length] :
                 {std::pair{0.5f, 3.0f}, {0.65f, 3.0f}, {1.7f, 3.0f}, {1.1f, 0.1f}, {1.7f, 0.1f}}) {
                SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", drive "
                                                << static_cast<int>(driven) << ", " << stride);
                // The front face starts at x -8.8 for both lengths; a longer hammer reaches
                // farther back.
                PhActor& hammer = addMover(driven, {{-8.8f - length, 0.2f, -3}, {-8.8f, 1.5f, 3}});
                PhController& character = addCharacter(kind, {0, 1, -4});
                // Stands 1 ahead in the hammer's direction, so there is a gap of 0.2 between the
                // two bodies. The first character is pushed into this one, and both have to go on.
                PhController& friendAhead = addCharacter(kind, {1, 1, -4});
                const auto walkBoth = [&](const PhVec3& step) {
                    character.move(step);
                    friendAhead.move(step);
                };
                // 30 steps of 0.1 lead from z -4 to -1, into the path of the hammer, which spans z
                // -3 to 3.
                for (int i = 0; i < 30; ++i) walkBoth({0, -0.05f, 0.1f});
                while (hammer.getGlobalPosition().x < 0) {
                    drive(hammer, driven, kAxisX * stride);
                    walkBoth({0, -0.05f, 0.05f});
                    ASSERT_GE(positionOf(character).x - hammer.getGlobalPosition().x, length / 2 + 0.399f);
                }
                for (int i = 0; i < 10; ++i) walkBoth({0, -0.05f, 0});
                // The hammer's centre ends short of 1.7 and its face at most 1.5 ahead of that, at
                // 3.2. Two bodies of 0.8 in front of it reach to 4.8, so a centre beyond 5 means
                // that somebody was flung on after the hammer had stopped.
                EXPECT_LT(std::max(positionOf(character).x, positionOf(friendAhead).x), 5);
                manager->releaseController(character);
                manager->releaseController(friendAhead);
                scene->releaseActor(hammer);
            }
        }
    }
}

// Each wall closes in 35 steps of 0.02 from a face at 1 to one at 0.3. That leaves 0.6 for a body
// 0.8 wide, so the character is inside the walls whatever it does, and its wish presses it toward
// one of them for the whole time.
TEST_F(MovingWorldTest, NobodyWalksOutThroughTheWallsOfATrapThatHasClosedOnHim) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const Drive driven : kDrives) {
            for (const float wish : {-0.04f, 0.04f}) {
                SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", drive "
                                                << static_cast<int>(driven) << ", wish " << wish);
                PhActor& left = addMover(driven, {{-1.2f, 0.1f, -5}, {-1, 2, 5}});
                PhActor& right = addMover(driven, {{1, 0.1f, -5}, {1.2f, 2, 5}});
                PhController& character = addCharacter(kind, kAxisY);
                character.move({});
                const auto walk = [&] { character.move({wish, -0.05f, 0}); };
                // The first stride closes the trap, the second opens it again. After each the
                // character walks on for 35 steps between walls that stand still, where it could
                // slip out through the one it is stuck in.
                for (const float stride : {0.02f, -0.02f}) {
                    for (int i = 0; i < 35; ++i) {
                        drive(left, driven, kAxisX * stride);
                        drive(right, driven, kAxisX * -stride);
                        walk();
                    }
                    for (int i = 0; i < 35; ++i) walk();
                }
                // With the walls back at 1, a body of 0.4 with its skin of 0.1 can get as far as
                // 0.5.
                EXPECT_LT(std::abs(positionOf(character).x), 0.51f);
                manager->releaseController(character);
                scene->releaseActor(left);
                scene->releaseActor(right);
            }
        }
    }
}

// The underside of the press comes down from 3 to 0.2 in 28 steps and meets the head at 1.9 on the
// way, while the character walks out toward x. The twelve places start it at 0 to 1.1, so the
// press catches it at different distances from its edge.
TEST_F(MovingWorldTest, ACharacterThatWalksOutFromUnderAPressIsNotThrownFartherThanIntoTheOpen) {
    addFloor();
    for (int place = 0; place < 12; ++place) {
        PhActor& press = addKinematic({0, 3.5f, 0}, PhBoxShapeDesc({1, 0.5f, 1}));
        PhController& character = addCharacter(kCapsule, {0.1f * place, 1, 0});
        character.move({});
        for (int i = 0; i < 60; ++i) {
            if (i < 28) drive(press, Drive::kKinematic, kAxisY * -0.1f);
            const float before = positionOf(character).x;
            character.move({0.03f, -0.05f, 0});
            // A press may push the character out sideways, but the way per step is bounded, so it
            // cannot cross half the press in one leap.
            ASSERT_LT(positionOf(character).x - before, 0.45f) << "place " << place << ", " << i;
        }
        // The press ends at x 1, so a body of 0.4 is clear of it from 1.4 on. Even from place 0
        // the wish alone makes 60 * 0.03 = 1.8.
        EXPECT_GT(positionOf(character).x, 1.4f) << "place " << place;
        manager->releaseController(character);
        scene->releaseActor(press);
    }
}

// A wall is released and a new one created on the other side before the next move. A controller
// that took the two for one wall that had travelled 1.4 would sweep the character along. The near
// faces are at 0.6, outside the skin at 0.5, so nothing should happen at all.
TEST_F(MovingWorldTest, AWallThatTakesThePlaceOfAnotherDoesNotSweepWhoStandsBetween) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, kAxisY);
        character.move({});
        PhActor* wall = nullptr;
        for (const float side : {-0.7f, 0.7f, -0.7f}) {
            if (wall) scene->releaseActor(*wall);
            wall = &addStatic({side, 1, 0}, PhBoxShapeDesc({0.1f, 1, 5}));
            character.move({});
            EXPECT_THAT(positionOf(character), IsNear(kAxisY, 1e-3f)) << "kind " << static_cast<int>(kind);
        }
        scene->releaseActor(*wall);
        manager->releaseController(character);
    }
}

// The wall's front goes from -0.6 to 0.2, over the place of the character, and then the character
// is put aside by 0.1 in z. Such a small shift must not make it forget on which side the wall
// stood: it has to end in front, at 0.2 + 0.4 = 0.6.
TEST_F(MovingWorldTest, AWallDoesNotPassACharacterThatIsPutALittleAside) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        PhActor& wall = addKinematic({-0.7f, 1, 0}, PhBoxShapeDesc({0.1f, 1, 5}));
        PhController& character = addCharacter(kind, kAxisY);
        character.move({});
        drive(wall, Drive::kKinematic, kAxisX * 0.8f);
        character.setPosition({0, 1, 0.1f});
        character.move({});
        EXPECT_GE(positionOf(character).x, 0.599f) << "kind " << static_cast<int>(kind);
        manager->releaseController(character);
        scene->releaseActor(wall);
    }
}

// The hammer stands still while the character walks 90 steps of 0.1 from z -4 to 5, in front of
// it. So the character first comes near it long after both were created, and must have noted its
// place before the blow.
TEST_F(MovingWorldTest, IsStruckByWhatStoodStillUntilItCameBy) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const Drive driven : kDrives) {
            PhActor& hammer = addMover(driven, {{-5, 0.2f, 4}, {-2, 1.5f, 6}});
            PhController& character = addCharacter(kind, {0, 1, -4});
            walk(character, {0, -0.05f, 0.1f}, 90);
            // One jump of 2.5 brings the front from -2 to 0.5 and the centre to -1. The character
            // belongs at 0.9, which is 1.9 from that centre.
            drive(hammer, driven, kAxisX * 2.5f);
            // The trial must not count the blow as dealt with; the real move after it still has to
            // push the character.
            character.move({}, kAllGroups, 0.001f, -1);  // Only tried.
            character.move({0, -0.05f, 0.05f});
            EXPECT_GE(positionOf(character).x - hammer.getGlobalPosition().x, 1.899f)
                << "kind " << static_cast<int>(kind) << ", drive " << static_cast<int>(driven);
            manager->releaseController(character);
            scene->releaseActor(hammer);
        }
    }
}

// The boulder of radius 1.5 leaves 0.1 on each side of the corridor, so the character cannot let
// it by. It is pushed aside against the wall first and then has to slide along it, though the push
// points partly into the wall.
TEST_F(MovingWorldTest, ABoulderDrivesACharacterAlongTheWallOfItsCorridor) {
    addFloor();
    addBlock({{-3, 0, -20}, {-1.6f, 3, 20}});
    addBlock({{1.6f, 0, -20}, {3, 3, 20}});
    for (const PhControllerType kind : kKinds) {
        for (const float stride : {0.1f, 0.2f, 0.3f}) {
            PhActor& boulder = addKinematic({0, 1.5f, -3}, PhSphereShapeDesc(1.5f));
            PhController& character = addCharacter(kind, {0.5f, 1, 0});
            character.move({});
            while (boulder.getGlobalPosition().z < 10) {
                drive(boulder, Drive::kKinematic, kAxisZ * stride);
                character.move({0, -0.05f, 0});
            }
            // At the wall a capsule's centre can be at x 1.2. To touch a boulder of radius 1.5
            // with its own 0.4 it is then sqrt(1.9 * 1.9 - 1.2 * 1.2), about 1.47, ahead, so a
            // boulder at 10 means more than 11.
            EXPECT_GT(positionOf(character).z, 11) << "kind " << static_cast<int>(kind) << ", " << stride;
            manager->releaseController(character);
            scene->releaseActor(boulder);
        }
    }
}

// A body that already reaches a little into the character must not hold it back, whether it walks
// along it, away from it or at a slant. A box and a convex hull are both tried.
TEST_F(MovingWorldTest, WalksAlongAndAwayFromWhatLeansOnIt) {
    addFloor();
    PhConvexShapeDesc hull;
    hull.meshData = makeHull(boxMesh(PhVec3(0.5f)));
    for (const PhControllerType kind : kKinds) {
        for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&kUnitBox, &hull}) {
            PhActor& crate = addBody({}, *shape);
            for (const PhVec3& heading : {-kAxisZ, kAxisX - kAxisZ, kAxisX, kAxisX + kAxisZ, kAxisZ}) {
                SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", shape "
                                                << static_cast<int>(shape->getType()) << ", to " << heading);
                // Moves the crate out of the way, so that the new character starts with free space
                // around it.
                crate.setGlobalPosition({-5, 0.5f, 0});
                PhController& character = addCharacter(kind, kAxisY);
                character.move({});
                // The hull's face comes to about x -0.35, while the character's side is at -0.4,
                // so they overlap by some 0.05. The slight turn keeps the face from lying square
                // to the headings.
                crate.setGlobalPose({PhMat33(PhQuat::fromAxisAngle(kAxisY, 0.05f)), {-0.85f, 0.5f, 0}});
                walk(character, heading.unit() * 0.05f - kAxisY * 0.01f, 40);
                // 40 steps of 0.05 are 2 in the direction of the heading, with nothing lost to the
                // crate and no height gained.
                EXPECT_THAT(positionOf(character), IsNear(heading.unit() * 2 + kAxisY, 0.01f));
                manager->releaseController(character);
            }
            scene->releaseActor(crate);
        }
    }
}

// A capsule of height 0.1 stands at 0.05 + 0.4 + 0.1 = 0.55, one of height 1 at 1. Growth about
// the centre would put the feet 0.45 lower, into the floor, so the centre has to rise by that
// much.
TEST_F(MovingWorldTest, StandsUpFromACrouchWithItsFeetOnTheGroundAndOnlyWhereThereIsRoom) {
    addFloor();
    addBlock({{3, 1.3f, -9}, {6, 2, 9}});
    auto& character = *addCharacter(kCapsule, kAxisY).is<PhCapsuleController>();
    character.setHeight(0.1f);
    walk(character, {0, -0.1f, 0}, 20);
    EXPECT_NEAR(positionOf(character).y, 0.55f, 1e-3f);
    character.setHeight(1);
    walk(character, {0, -0.1f, 0}, 3);
    EXPECT_THAT(positionOf(character), IsNear(kAxisY, 1e-3f));

    character.setHeight(0.1f);
    // 45 steps of 0.1 lead to x 4.5, the middle of the roof, whose underside at 1.3 is too low for
    // a body 1.8 tall.
    walk(character, {0.1f, -0.1f, 0}, 45);
    character.setHeight(1);
    walk(character, {0, -0.1f, 0}, 10);
    EXPECT_THAT(positionOf(character), IsNear({4.5f, 0.55f, 0}, 1e-3f)) << "it stays low under the ceiling";
    // The new height is reported at once although the body cannot take it up yet. It stays wanted,
    // and the character rises by itself once it has walked out to x 7.5.
    EXPECT_EQ(character.getHeight(), 1);
    walk(character, {0.1f, -0.1f, 0}, 30);
    EXPECT_THAT(positionOf(character), IsNear({7.5f, 1, 0}, 1e-3f));
}

// Standing takes 1.9 from the floor to the head, so 1.85 is still too low and 2.0 is enough. In a
// lower room the body has to keep its small size, neither pushed into the slab nor put on top of
// it.
TEST_F(MovingWorldTest, ACharacterThatStandsUpUnderALowCeilingDoesNotJumpThroughIt) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const float ceiling : {1.3f, 1.6f, 1.75f, 1.85f, 2.0f}) {
            // 0.55 is the resting height of the small body; from 0.8 it grows in the air, closer
            // to the ceiling.
            for (const float height : {0.55f, 0.8f}) {
                SCOPED_TRACE(testing::Message()
                             << "kind " << static_cast<int>(kind) << ", ceiling " << ceiling << ", from " << height);
                PhShape& slab = addBlock({{-5, ceiling, -5}, {5, ceiling + 0.3f, 5}});
                PhController& character = addCharacter(kind, kAxisY * height, [](PhControllerDesc& desc) {
                    // Gives the box the half height of the small capsule, 0.05 + 0.4, so both
                    // kinds share the expected heights.
                    if (auto* box = dynamic_cast<PhBoxControllerDesc*>(&desc)) box->extents.y = 0.45f;
                    if (auto* capsule = dynamic_cast<PhCapsuleControllerDesc*>(&desc)) capsule->height = 0.1f;
                });
                character.move({});
                if (auto* box = character.is<PhBoxController>()) box->setExtents({0.4f, 0.9f, 0.4f});
                if (auto* capsule = character.is<PhCapsuleController>()) capsule->setHeight(1);
                walk(character, {0, -0.1f, 0}, 20);
                EXPECT_NEAR(positionOf(character).y, ceiling < 1.9f ? 0.55f : 1, 1e-3f);
                // Tries to rise by 5 in all. A body that had come into the slab, or had grown too
                // far, could get out at the top here.
                walk(character, {0, 0.1f, 0}, 50);
                EXPECT_LT(positionOf(character).y, ceiling - 0.4f);
                manager->releaseController(character);
                scene->releaseActor(slab.getActor());
            }
        }
    }
}

TEST_F(MovingWorldTest, KeepsItsFootingWhereItCannotGrowAndAfterALongWay) {
    addFloor();
    // Puts the character in the open above the floor and lets it fall, to show that what it went
    // through before has left no trace. The height tells which size it has.
    const auto expectToStandOnTheFloor = [](PhController& character, float height) {
        character.setPosition({7.3, 1.7, 0});
        walk(character, {0.01f, -0.1f, 0.01f}, 50);
        EXPECT_NEAR(positionOf(character).y, height, 1e-3f);
    };
    // On a slope, under a roof that comes down to it.
    for (const auto& [degrees, height] : {std::pair{30.0f, 5.0f}, {15.0f, 6.45f}}) {
        const PhMat33 tilt(PhQuat::fromAxisAngle(kAxisZ, degrees * kPi / 180));
        addStaticShape({tilt, {0, height, 0}}, PhBoxShapeDesc({4, 0.1f, 4}));
    }
    PhController& lodger = addCharacter(kCapsule, {0, 5.77f, 0}, [](PhControllerDesc& desc) {
        dynamic_cast<PhCapsuleControllerDesc&>(desc).height = 0.1f;
    });
    walk(lodger, {0, -0.1f, 0}, 5);
    const PhVec3 place = positionOf(lodger);
    // The wanted body is 0.4 + 2 * 0.5 = 1.4 tall and cannot fit where the small one of 0.9
    // stands. The character has to keep its old size and place instead of being squeezed out.
    lodger.is<PhCapsuleController>()->setRadius(0.5f);
    lodger.is<PhCapsuleController>()->setHeight(0.4f);
    manager->getDebugData();
    walk(lodger, {0, -0.1f, 0}, 20);
    // The search for obstacles must stay near the character; a growth that fails again and again
    // must not send it far off.
    for (const PhDebugLine& line : manager->getDebugData().lines)
        ASSERT_LT(line.p0.length(), 20) << "seeks obstacles there";
    EXPECT_THAT(positionOf(lodger), IsNear(place, 0.01f));
    // In the open the refused size is taken up at last: 0.2 + 0.5 + 0.1 = 0.8.
    expectToStandOnTheFloor(lodger, 0.8f);

    PhController& traveller = addCharacter(kCapsule, {7, 1, 0});
    // Goes a million units out and back along all three axes. Floats out there are 0.0625 apart,
    // so anything kept from that place is far too coarse for the check that follows.
    for (const float way : {1e6f, -1e6f}) traveller.move(PhVec3(way));
    expectToStandOnTheFloor(traveller, 1);
}

// At 0.8 the feet are 0.1 under the floor. Three moves have to bring the character up to 1
// although each of them presses it down.
TEST_F(MovingWorldTest, ACharacterThatIsPutALittleIntoTheGroundStepsOut) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, kAxisY);
        character.move({0, -0.1f, 0});
        character.setPosition({3, 0.8f, 0});
        walk(character, {0, -0.1f, 0}, 3);
        EXPECT_THAT(positionOf(character), IsNear({3, 1, 0}, 1e-3f));

        // From floor to ceiling there is 1.85 for a body of 1.8, too little for its skin on both
        // sides. The body fits with its centre between 0.9 and 0.95; looking for more room must
        // not drive it down through the floor.
        PhShape& ceiling = addBlock({{5, 1.85f, -5}, {15, 3, 5}});
        character.setPosition({10, 0.88f, 0});
        walk(character, {0, -0.1f, 0}, 30);
        EXPECT_GT(positionOf(character).y, 0.85f) << "through the floor, as there is little room above";
        scene->releaseActor(ceiling.getActor());
        manager->releaseController(character);
    }
}

// Two walls meet in an edge at the origin and open toward negative x. The character starts a
// little too far in and has to back out along x, and then to grow if that asks for a short way
// only.
TEST_F(MovingWorldTest, StepsOutOfAnAcuteCornerAndGrowsThereUnlessThatTakesALeap) {
    addFloor();
    for (const auto& [degrees, grown] : {std::pair{25.0f, 0.5f}, {10.0f, 0.4f}}) {
        const float angle = degrees * kPi / 180;
        std::vector<PhActor*> walls;
        for (const float side : {-1.0f, 1.0f}) {
            const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, side * angle));
            walls.push_back(
                &addStaticShape({turn, turn * PhVec3(-8, 0, side * 2)}, PhBoxShapeDesc({10, 4, 2})).getActor());
        }
        // At 0.4 / sin(angle) from the edge a body of radius 0.4 just touches both walls; 0.2 less
        // puts it slightly into them. At 25 degrees the centre is then about 0.32 from either
        // wall.
        PhController& character = addCharacter(kCapsule, {0.2f - 0.4f / std::sin(angle), 1, 0});
        // The distance from the centre to the nearer of the two inner faces. Taking the absolute z
        // lets one formula serve both walls.
        const auto getRoom = [&] {
            const PhVec3 p = positionOf(character);
            return -p.x * std::sin(angle) - std::abs(p.z) * std::cos(angle);
        };
        character.move({0, -0.1f, 0});
        EXPECT_GT(getRoom(), 0.39f) << degrees;
        character.is<PhCapsuleController>()->setRadius(0.5f);
        character.move({0, -0.1f, 0});
        // A radius of 0.5 needs a further 0.1 / sin(angle) along x. At 25 degrees that is 0.24,
        // and the body grows; at 10 degrees it is 0.58, too much of a leap, and the radius stays
        // at 0.4.
        EXPECT_NEAR(getRoom(), grown, 0.02f) << degrees;
        manager->releaseController(character);
        for (PhActor* wall : walls) scene->releaseActor(*wall);
    }
}

// A trial looks at the changed world first and must leave the position exactly as it was. The real
// move after it still has to see the change, once for a lift that has moved and once for ground
// that is new.
TEST_F(MovingWorldTest, AMoveThatIsOnlyTriedMissesNeitherALiftNorNewGround) {
    PhActor& lift = addMover(Drive::kKinematic, {{-3, -1, -3}, {3, 0, 3}});
    PhController& character = addCharacter(kCapsule, kAxisY);
    character.move({});
    drive(lift, Drive::kKinematic, kAxisY * 0.3f);
    character.move({}, kAllGroups, 0.001f, -1);
    EXPECT_EQ(positionOf(character).y, 1);
    character.move({});
    EXPECT_NEAR(positionOf(character).y, 1.3f, 0.002f);
    // The block's top is at 0.5 while the feet are at 0.4, so the ground has appeared around them
    // and the character has to step up to 1.5.
    addBlock({{-3, 0, -3}, {3, 0.5f, 3}});
    character.move({}, kAllGroups, 0.001f, -1);
    character.move({});
    EXPECT_NEAR(positionOf(character).y, 1.5f, 0.002f);
}

// The wish goes up by as much as the lift does. The two must not add to 1.4: a lift carries a
// character just as far as it has not gone itself.
TEST_F(MovingWorldTest, IsNotCarriedTwiceNorThrownByWhatJumpsPastIt) {
    PhActor& lift = addMover(Drive::kKinematic, {{-3, -1, -3}, {3, 0, 3}});
    PhController& character = addCharacter(kCapsule, kAxisY);
    character.move({});
    drive(lift, Drive::kKinematic, kAxisY * 0.2f);
    character.move({0, 0.2f, 0});
    EXPECT_NEAR(positionOf(character).y, 1.2f, 0.002f);
    // The slab is 1 thick and the body 1.8 tall, so a jump of 3.5 takes it from below the feet to
    // above the head. That counts as being put elsewhere, and the character stays.
    drive(lift, Drive::kSetPose, kAxisY * 3.5f);
    character.move({});
    EXPECT_NEAR(positionOf(character).y, 1.2f, 0.002f);
}

// The hinge along y turns the door like a real one, the one along -x tips its upper part over. In
// both cases the side where the character stands comes toward it, faster the farther from the
// hinge.
TEST_F(MovingWorldTest, ATurningDoorAndATopplingWallSweepACharacterAside) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const PhVec3& hinge : {kAxisY, -kAxisX}) {
            SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", about " << hinge);
            PhActor& door = addKinematic({}, PhBoxShapeDesc({3, 2.5f, 0.1f}));
            PhController& character = addCharacter(kind, {2, 1, -0.7f});
            character.move({});
            for (int i = 1; i <= 25; ++i) {
                // The angle is absolute and reaches 0.5 after 25 steps. This sets a target that
                // the following run() reaches, so the pose read below is the one the character has
                // met.
                door.moveGlobalOrientationQuat(PhQuat::fromAxisAngle(hinge, 0.02f * i));
                run(1);
                character.move({0, -0.05f, 0});
                // Seen from the door, contact is at z -0.5, its half thickness of 0.1 and the
                // body's 0.4. Above -0.49 the character has got into the door or through it; below
                // -0.92 it has been thrown off.
                const PhVec3 inDoor = door.getGlobalPose().inverseTransform(positionOf(character));
                ASSERT_THAT(inDoor.z, testing::AllOf(testing::Gt(-0.92f), testing::Lt(-0.49f))) << i;
            }
            manager->releaseController(character);
            scene->releaseActor(door);
        }
    }
}

// Walls both travel and turn while the character walks into them, for a cabin of four boxes and
// for the same cabin as one mesh. In the mesh all four walls belong to one shape, so the character
// is always inside the bounds of what moves.
TEST_F(MovingWorldTest, StaysInACabinThatDrivesAndTurnsWhileItWalksAgainstTheWalls) {
    addFloor();
    MeshData room;
    for (int side = 0; side < 4; ++side) {
        const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, side * kPi / 2));
        room.append(boxMesh({0.1f, 1.4f, 3}).transformed({turn, turn * PhVec3(3, 1.5f, 0)}));
    }
    const PhTriangleMeshShapeDesc mesh(makeMesh(room));
    for (const PhControllerType kind : kKinds) {
        for (const bool isOneMesh : {false, true}) {
            // The first pair mostly turns, the second mostly drives. A turn of 0.02 moves a wall 3
            // away from the centre by 0.06 per step.
            for (const auto& [speed, turning] : {std::pair{0.01f, 0.02f}, {0.02f, 0.005f}}) {
                SCOPED_TRACE(testing::Message()
                             << "kind " << static_cast<int>(kind) << ", one mesh " << isOneMesh << ", speed " << speed);
                std::vector<PhActor*> walls;
                if (isOneMesh) {
                    walls.push_back(&addKinematic({}, mesh));
                    expectReport("createActor: Dynamic triangle mesh instantiated!", PhErrorCode::kWarning);
                }
                while (!isOneMesh && walls.size() < 4)
                    walls.push_back(&addKinematic({}, PhBoxShapeDesc({0.1f, 1.4f, 3})));
                PhController& character = addCharacter(kind, kAxisY);
                for (int i = 0; i < 500; ++i) {
                    // The pose is worked out from the step number, not added up, so rounding does
                    // not gather over 500 steps. It is set without a simulation step, and move()
                    // has to find the walls in their new place by itself.
                    const PhMat34 cabin{PhMat33(PhQuat::fromAxisAngle(kAxisY, turning * i)), {-speed * i, 0, 0}};
                    for (size_t side = 0; side < walls.size(); ++side) {
                        const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, side * kPi / 2));
                        walls[side]->setGlobalPose(isOneMesh ? cabin
                                                             : cabin * PhMat34{turn, turn * PhVec3(3, 1.5f, 0)});
                    }
                    // The whole-number division keeps a heading for 50 steps, and then it turns by
                    // 2.4, about 137 degrees. 50 steps of 0.15 are 7.5, more than the cabin is
                    // wide, so each heading ends against a wall.
                    const float heading = 2.4f * static_cast<float>(i / 50);
                    character.move({0.15f * std::cos(heading), -0.05f, 0.15f * std::sin(heading)});
                    const PhVec3 place = cabin.inverseTransform(positionOf(character));
                    // The inner faces are at 2.9, so a body of 0.4 fits up to 2.5. The rest is
                    // slack for the moving walls.
                    ASSERT_LT(std::max(std::abs(place.x), std::abs(place.z)), 2.6f) << i;
                }
                manager->releaseController(character);
                for (PhActor* wall : walls) scene->releaseActor(*wall);
            }
        }
    }
}

// The walls are 0.9 apart and the body is 0.8 wide, which leaves 0.05 on each side where the skin
// wants 0.1. The character has to travel along anyway, 5 in 100 steps, without being squeezed out.
TEST_F(MovingWorldTest, GoesAlongBetweenWallsThatLeaveLessThanItsSkin) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        PhActor& behind = addMover(Drive::kKinematic, {{-1, 0.01f, -2}, {-0.45f, 3, 2}});
        PhActor& ahead = addMover(Drive::kKinematic, {{0.45f, 0.01f, -2}, {1, 3, 2}});
        PhController& character = addCharacter(kind, kAxisY);
        for (int i = 0; i < 100; ++i) {
            // The wall ahead goes first, so the gap opens to 0.95 for a moment. In the other order
            // it would shrink to 0.85.
            drive(ahead, Drive::kKinematic, kAxisX * 0.05f);
            drive(behind, Drive::kKinematic, kAxisX * 0.05f);
            character.move({0, -0.05f, 0});
        }
        EXPECT_THAT(positionOf(character), IsNear({5, 1, 0}, 0.051f));
        manager->releaseController(character);
        scene->releaseActor(behind);
        scene->releaseActor(ahead);
    }
}

// Floor and walls are one mesh, so a single shape carries the character from below and pushes it
// from the side in the same step. There is no other ground: a character that loses the car falls.
TEST_F(MovingWorldTest, ACableCarOfOneMeshTakesItAlongInEveryDirection) {
    // The inner faces of the walls are at 0.4 + room, so the body has 0.03 on each side, less than
    // its skin, or 0.2, more than that.
    for (const float room : {0.03f, 0.2f}) {
        MeshData car = boxMesh({2, 0.2f, 2}).transformed({.t = {0, -0.2f, 0}});
        for (int side = 0; side < 4; ++side) {
            const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, side * kPi / 2));
            car.append(boxMesh({0.2f, 1.5f, 2}).transformed({turn, turn * PhVec3(0.6f + room, 1.5f, 0)}));
        }
        const PhTriangleMeshShapeDesc mesh(makeMesh(car));
        for (const PhControllerType kind : kKinds) {
            // Each way is covered in steps of 0.03 of its length. The second climbs 0.15 per step,
            // and the third goes down by 0.018, less than the character's own wish to fall.
            for (const PhVec3& way : {PhVec3(-2, 1, -2), {1, 5, 0.5f}, {2, -0.6f, 1}, {3, 0, 3}}) {
                SCOPED_TRACE(testing::Message()
                             << "room " << room << ", kind " << static_cast<int>(kind) << ", " << way);
                PhActor& mover = addKinematic({}, mesh);
                expectReport("createActor: Dynamic triangle mesh instantiated!", PhErrorCode::kWarning);
                PhController& character = addCharacter(kind, kAxisY);
                for (int i = 1; i <= 100; ++i) {
                    mover.setGlobalPosition(way * (0.03f * i));
                    character.move({0, -0.05f, 0});
                    const PhVec3 place = positionOf(character) - mover.getGlobalPosition();
                    ASSERT_THAT(place, IsNear(kAxisY, 0.31f)) << i;
                }
                manager->releaseController(character);
                scene->releaseActor(mover);
            }
        }
    }
}

// Two blades form a wedge that opens toward positive x and runs at the character from behind its
// edge. Each push from one blade leads toward the other, so the character has to be moved on along
// x and not across.
TEST_F(MovingWorldTest, APloughPushesItAlongInItsAcuteCorner) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const float halfAngle : {kPi / 6, kPi / 18}) {
            PhActor* const blades[] = {&addKinematic({}, PhBoxShapeDesc({3, 1.4f, 0.2f})),
                                       &addKinematic({}, PhBoxShapeDesc({3, 1.4f, 0.2f}))};
            // Slightly off the middle, and it drifts toward one blade, so that the two do not
            // press on it evenly.
            PhController& character = addCharacter(kind, {-11, 1, 0.1f});
            for (int i = 0; i < 150; ++i) {
                const PhVec3 corner{-15 + 0.15f * i, 1.5f, 0};
                for (const int side : {0, 1}) {
                    const float outward = side ? 1.0f : -1.0f;
                    const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, -outward * halfAngle));
                    // The offset puts the end of each blade at the corner with its inner face
                    // running through it, so the angle between the inner faces is exactly twice
                    // halfAngle.
                    blades[side]->setGlobalPose({turn, corner + turn * PhVec3(3, 0, 0.2f * outward)});
                }
                character.move({0, -0.05f, 0.03f});
                const PhVec3 place = positionOf(character) - corner;
                // At distance x from the corner the inner face is tan(halfAngle) * x to the side.
                // The centre has to keep the body's 0.4 from it; at pi / 6 that means at least
                // about 0.8 ahead of the corner, at pi / 18 about 2.3.
                ASSERT_LT(std::abs(place.z), std::tan(halfAngle) * place.x - 0.4f)
                    << "kind " << static_cast<int>(kind) << ", " << halfAngle << ", " << i;
            }
            manager->releaseController(character);
            for (PhActor* blade : blades) scene->releaseActor(*blade);
        }
    }
}

// A leaning blade is a slope that moves, and a character could be taken for standing on it and be
// lifted. The floor has to win: the character is pushed along the ground. Between the two sides of
// a trough there is no ground, and there the same kind of slope has to lift it.
TEST_F(MovingWorldTest, ABladeThatLeansBackPushesItAlongTheGroundAndATroughLiftsIt) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const Drive driven : kDrives) {
            // It stands, or walks away from the blade, or to one end of it.
            for (const auto& [lean, walk] : std::initializer_list<std::pair<float, PhVec3>>{
                     {0.2f, {}}, {0.7f, {}}, {0.7f, {0.015f, 0, 0}}, {0.3f, {-0.01f, 0, 0.017f}}}) {
                SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", drive "
                                                << static_cast<int>(driven) << ", lean " << lean << ", " << walk);
                // The box is made upright around the origin and leaned afterwards, which for a
                // static actor costs a warning of its own, apart from those in drive().
                PhActor& blade = addMover(driven, {{-0.1f, -0.8f, -2}, {0.1f, 0.8f, 2}});
                blade.setGlobalPose({PhMat33(PhQuat::fromAxisAngle(kAxisZ, lean)), {-2, 0.9f, 0}});
                if (driven == Drive::kStatic) expectReport("Static actor moved", PhErrorCode::kWarning);
                PhController& character = addCharacter(kind, kAxisY);
                for (int i = 0; i < 120; ++i) {
                    drive(blade, driven, kAxisX * 0.03f);
                    // As somebody falls who has just been stopped by the ground.
                    character.move(walk + PhVec3(0, -0.003f, 0));
                    ASSERT_NEAR(positionOf(character).y, 1, 0.03f) << i;
                }
                // 120 steps of 0.03 bring the blade's centre from -2 to 1.6, and the character has
                // to be in front of it.
                EXPECT_GT(positionOf(character).x, 1.6f);

                manager->releaseController(character);
                scene->releaseActor(blade);
            }
        }

        PhActor* const sides[] = {&addKinematic({}, PhBoxShapeDesc({0.1f, 3, 2})),
                                  &addKinematic({}, PhBoxShapeDesc({0.1f, 3, 2}))};
        PhController& character = addCharacter(kind, {0, 7, 0});
        for (int i = 0; i < 200; ++i) {
            // The keel rests at 5 for the first 100 steps, while the character sinks into the
            // trough, and then rises by 0.1 per step.
            const PhVec3 keel{0, 5 + 0.1f * static_cast<float>(std::max(i - 100, 0)), 0};
            for (const int side : {0, 1}) {
                const PhMat33 turn(PhQuat::fromAxisAngle(kAxisZ, side ? -0.6f : 0.6f));
                // Each side stands on the keel with its lower end and leans outward by 0.6, which
                // makes a V.
                sides[side]->setGlobalPose({turn, keel + turn * PhVec3(0, 3, 0)});
            }
            character.move({0, -0.05f, 0});
            // A capsule wedged in the V has the centre of its lower end 0.5 / sin(0.6), about
            // 0.89, above the keel, and its own centre 0.5 above that. Less than 1 means that it
            // is slipping through.
            ASSERT_GT(positionOf(character).y, keel.y + 1) << "kind " << static_cast<int>(kind) << ", " << i;
        }
        manager->releaseController(character);
        for (PhActor* side : sides) scene->releaseActor(*side);
    }
}

// One board swings about a diagonal axis in three ways: about its own top, from a pivot 4 above
// it, and over one 4 below it. The last runs twenty times as fast.
TEST_F(MovingWorldTest, KeepsItsFootingOnASeesawASwingAndARollingDeck) {
    const PhVec3 axis = (kAxisX + kAxisZ).unit();
    for (const PhControllerType kind : kKinds) {
        for (const auto& [pivot, pace] : {std::pair{0.0f, 0.01f}, {4.0f, 0.01f}, {-4.0f, 0.2f}}) {
            for (const float seat : {-1.0f, 0.0f, 1.0f}) {
                SCOPED_TRACE(testing::Message()
                             << "kind " << static_cast<int>(kind) << ", at " << seat << ", pivot at " << pivot);
                PhActor& board = addKinematic({0, -0.25f, 0}, PhBoxShapeDesc({5, 0.25f, 5}));
                PhController& character =
                    addCharacter(kind, {seat, 0.91f, 0}, [](PhControllerDesc& desc) { desc.skinWidth = 0.01f; });
                for (int i = 0; i < 1000; ++i) {
                    const PhMat33 turn(PhQuat::fromAxisAngle(axis, 0.5f * std::sin(pace * i)));
                    // The board's top keeps its distance from the pivot and passes through the
                    // origin when level. With the pivot at 0 it tilts on the spot; with 4 or -4 it
                    // also travels sideways, by up to 4 * 0.5 * 0.2 = 0.4 per step at the fast
                    // pace.
                    board.moveGlobalPose({turn, kAxisY * pivot - turn * kAxisY * (pivot + 0.25f)});
                    run(1);
                    // The wish to fall grows with the pace, so that the character can follow a
                    // board that drops away quickly.
                    character.move({0, -2 * pace, 0});
                    const float height = board.getGlobalPose().inverseTransform(positionOf(character)).y;
                    // Heights are seen from the board's centre, 0.25 under its top. A tilt of 0.5
                    // brings a capsule's centre down to 0.25 + 0.4 + 0.5 * cos(0.5), about 1.09,
                    // while a box stands on its corner at about 1.31. Outside the range the
                    // character has sunk in or lost the board.
                    ASSERT_THAT(height, testing::AllOf(testing::Gt(1.08f), testing::Lt(1.42f))) << i;
                }
                manager->releaseController(character);
                scene->releaseActor(board);
            }
        }
    }
}

// Where a wall that leans back meets a deck that falls, only the crease leads down. So it is between that and a step.
TEST_F(MovingWorldTest, DoesNotSlideAlongTheBulwarkOfAShipThatRolls) {
    // The far edge of the step is at 0.5 + stepWidth, so the wide one ends at z 1 and leaves 0.9
    // before the bulwark at 1.9 for a body 0.8 wide. The narrow one leaves much more.
    for (const float stepWidth : {0.01f, 0.5f}) {
        PhBoxShapeDesc deck({9, 0.25f, 3});
        deck.localPose.t = kAxisY * -0.25f;
        PhBoxShapeDesc bulwark({9, 0.5f, 0.1f});
        bulwark.localPose.t = {0, 0.5f, 2};
        PhBoxShapeDesc step({9, 0.25f, stepWidth});
        step.localPose.t = kAxisZ * 0.5f;
        const BodyDescriptor body{.flags = PhBodyFlag::kKinematic};
        // Deck, bulwark and step are shapes of one actor, set apart by their local poses, so they
        // roll together.
        PhActor& ship = *scene->createActor({.body = &body, .density = 1, .shapes = {&deck, &bulwark, &step}});
        PhController& character = addCharacter(kCapsule, {0, 1.3f, 1.4f});
        for (int i = 0; i < 500; ++i) {
            const PhQuat roll = PhQuat::fromAxisAngle(kAxisX, 0.2f * std::sin(0.02f * i));
            // A constant pitch of 0.05 about z makes the deck fall along x, while the roll about x
            // goes to and fro. The pitch is what could let the character creep down the crease;
            // its x must stay within 0.3 over all 500 steps.
            ship.moveGlobalPose({PhMat33(PhQuat::fromAxisAngle(kAxisZ, 0.05f) * roll), {}});
            run(1);
            character.move({0, -0.05f, i < 50 ? 0.03f : 0});  // He has gone up to it.
        }
        EXPECT_NEAR(positionOf(character).x, 0, 0.3f) << stepWidth;
        manager->releaseController(character);
        scene->releaseActor(ship);
    }
}

// Here the actors keep their poses and their shapes change instead. A controller that compared
// nothing but poses would take the ground for unmoved and leave the characters stuck in it.
TEST_F(MovingWorldTest, StaysOnGroundThatRisesWhereItIsAndLeavesRoomForAGrowingWall) {
    PhHeightField& terrain = *sdk.createHeightField(HeightSamples(9, 9).describe());
    PhHeightFieldShapeDesc field(&terrain);
    field.heightScale = 0.3f;
    // Lets three characters settle, raises the ground by 0.3 through the given call and expects
    // all of them to be 0.3 higher. The third stands on the first one's head, at 1.9 + 0.9 + 0.1 =
    // 2.9, so it has to be moved after the one that bears it.
    const auto expectLift = [&](PhActor& ground, const std::function<void()>& raise) {
        // The last one stands on another's head.
        PhController* characters[] = {&addCharacter(kBox, {0, 1, -2}), &addCharacter(kCapsule, {0, 1, 2}),
                                      &addCharacter(kBox, {0, 2.9f, -2})};
        for (PhController* character : characters) walk(*character, {0, -0.05f, 0}, 2);
        raise();
        for (PhController* character : characters) {
            walk(*character, {0, -0.05f, 0}, 2);
            const float height = character == characters[2] ? 3.2f : 1.3f;
            EXPECT_NEAR(positionOf(*character).y, height, 1e-3f) << "type " << static_cast<int>(character->getType());
        }
        manager->releaseAllControllers();
        scene->releaseActor(ground);
    };
    for (const Drive drive : {Drive::kStatic, Drive::kKinematic}) {
        PhActor& block = addMover(drive, {{-4, -1, -4}, {4, 0, 4}});
        // The half height grows from 0.5 to 0.8 about a centre that stays at -0.5, so the top goes
        // from 0 to 0.3.
        expectLift(block, [&] { block.getShapes()[0]->is<PhBoxShape>()->setDimensions({4, 0.8f, 4}); });
    }
    // The samples of the height field itself are replaced, with the shape and its actor untouched.
    // A sample of 1 times the scale of 0.3 gives the same lift as the block.
    expectLift(addStatic({-4, 0, -4}, field), [&] { terrain.loadFromDesc(HeightSamples(9, 9, 1).describe()); });

    // A capsule with its top at -3.5 + 0.5 + 3 = 0. A height of 1.6 in place of 1 lifts that top
    // by 0.3, under a character that stands on a curve.
    PhActor& dome = addKinematic({0, -3.5f, 0}, PhCapsuleShapeDesc(3, 1));
    PhController& climber = addCharacter(kCapsule, kAxisY);
    climber.move({});
    dome.getShapes()[0]->is<PhCapsuleShape>()->setHeight(1.6f);
    climber.move({});
    EXPECT_NEAR(positionOf(climber).y, 1.3f, 1e-3f);
    manager->releaseController(climber);
    scene->releaseActor(dome);

    addFloor();
    PhActor& wall = addMover(Drive::kKinematic, {{-2, 0.01f, -9}, {-0.45f, 3, 9}});
    PhController& character = addCharacter(kCapsule, kAxisY);
    character.move({});
    // The wall's centre is at x -1.225, so a half width of 1.275 moves its face from -0.45 to
    // 0.05. The body's 0.4 and a gap of 0.01 give 0.46.
    wall.getShapes()[0]->is<PhBoxShape>()->setDimensions({1.275f, 1.495f, 9});
    character.move({});
    EXPECT_THAT(positionOf(character), IsNear({0.46f, 1, 0}, 1e-3f));
}

// Characters push one another on: the mover reaches the first of the three, and the rest have to
// be displaced by their neighbours.
TEST_F(MovingWorldTest, ALiftRaisesAPileOfCharactersAndAWallPushesARow) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const PhVec3& onward : {kAxisX, kAxisY}) {
            SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", toward " << onward);
            // What one character takes up in the direction of the push: its width in a row, its
            // height in a pile.
            const float size = onward == kAxisX ? 0.8f : 1.8f;
            PhActor& pusher = addMover(Drive::kKinematic, onward == kAxisX ? PhBounds3{{-2, 0.01f, -3}, {-0.5f, 3, 3}}
                                                                           : PhBounds3{{-3, -2, -3}, {3, 0, 3}});
            std::vector<PhController*> row;
            // The first stands at the usual place and the others follow with a gap of 0.1 between
            // bodies. move() is later called in the same order, so that each finds the one before
            // it in its new place.
            for (int i = 0; i < 3; ++i) row.push_back(&addCharacter(kind, kAxisY + onward * ((size + 0.1f) * i)));
            for (int i = 0; i < 100; ++i) {
                drive(pusher, Drive::kKinematic, onward * 0.04f);
                for (PhController* character : row) character->move({0, -0.05f, 0});
            }
            // The coordinate of the pusher's front along the push, its centre plus the half size
            // of its bounds. The other axes drop out in the product.
            const float face =
                dot(pusher.getGlobalPose().t + pusher.getShapes()[0]->getWorldBounds().extents(), onward);
            for (int i = 0; i < 3; ++i)
                EXPECT_NEAR(dot(positionOf(*row[i]), onward) - face, size * (i + 0.5f), 0.1f * (i + 1.01f)) << i;
            manager->releaseAllControllers();
            scene->releaseActor(pusher);
        }
    }
}

// A small error in each ride, in one direction, would add up over 100,000 of them until the two
// drift apart or into each other.
TEST_F(MovingWorldTest, APileOfCharactersHoldsOnALiftThatHasGoneUpAndDownForDays) {
    PhActor& lift = addMover(Drive::kKinematic, {{-3, -1, -3}, {3, 0, 3}});
    PhController& lower = addCharacter(kCapsule, kAxisY);
    PhController& upper = addCharacter(kCapsule, kAxisY * 2.9f);
    // On the way down the characters ask to fall as far as the lift does and 0.05 more; on the way
    // up they ask for just the 0.05, and the lift has to raise them. The lower one moves first, as
    // it bears the other.
    const auto ride = [&](float way) {
        lift.setGlobalPosition(lift.getGlobalPosition() + kAxisY * way);
        lower.move({0, std::min(way, 0.0f) - 0.05f, 0});
        upper.move({0, std::min(way, 0.0f) - 0.05f, 0});
    };
    // The count is even, so the lift ends where it began. The slow rise after it shows that the
    // pile is still carried.
    for (int i = 0; i < 100'000; ++i) ride(i % 2 == 0 ? 1.5f : -1.5f);
    for (int i = 0; i < 100; ++i) ride(0.05f);
    // Two bodies in touch are 1.8 apart, with a skin between them 1.9, so anything from about 1.8
    // to 2 will do.
    EXPECT_NEAR(positionOf(upper).y - positionOf(lower).y, 1.9f, 0.11f);
}

// Things near a character may turn fast or change place without having swept through the space
// between. Neither may shift it by more than 0.001.
TEST_F(MovingWorldTest, IsNotThrownByWhatTumblesOrIsPutElsewhereAroundIt) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, kAxisY);
        character.move({});
        PhActor& stone = addKinematic({}, PhBoxShapeDesc(PhVec3(0.1f)));
        for (int i = 0; i < 2000; ++i) {
            // The stone stays at one place for ten steps, tumbling by 0.3 each time, and then
            // appears elsewhere around the character, at one of eight heights from 0.18 to 2.28.
            const int place = i / 10;
            const float heading = 2.4f * place;
            const PhVec3 outward{std::cos(heading), 0, std::sin(heading)};
            const PhVec3 axis = (outward + kAxisX * (place % 3) + kAxisY * (place % 2)).unit();
            stone.setGlobalPose({PhMat33(PhQuat::fromAxisAngle(axis, 0.3f * i)),
                                 outward * 0.75f + kAxisY * (0.18f + 0.3f * (place % 8))});
            character.move({0, -0.05f, 0});
            ASSERT_THAT(positionOf(character), IsNear(kAxisY, 1e-3f)) << "type " << static_cast<int>(kind) << ", " << i;
        }
        scene->releaseActor(stone);
        PhActor& crate = addKinematic({0.65f, 0.5f, 0}, PhBoxShapeDesc(PhVec3(0.2f)));
        character.move({0, -0.05f, 0});
        // From beside the character, where its face was at x 0.45 and within the skin, the crate
        // is put right into the middle of the body. There is no sensible way out, so the character
        // has to stay.
        crate.setGlobalPosition({0.05f, 0.5f, 0});
        character.move({0, -0.05f, 0});
        EXPECT_THAT(positionOf(character), IsNear(kAxisY, 1e-3f));
        scene->releaseActor(crate);
        manager->releaseController(character);
    }
}

// The crate starts as a speck, so it has hardly any surface to stand on before it grows. To the
// side of 0.3 it is also away from the character's middle, and must lift it just the same.
TEST_F(MovingWorldTest, IsLiftedByWhatGrowsFromNothingAndByASmallLiftAtALowFrameRate) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        for (const float side : {0.0f, 0.3f}) {
            SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", to the side " << side);
            PhController& character = addCharacter(kind, kAxisY);
            PhActor& crate = addKinematic({side, 0.01f, 0}, PhBoxShapeDesc(PhVec3(0.01f)));
            character.move({});
            for (int i = 1; i <= 5; ++i) {
                // Half size and centre height both become 0.1 * i, so the bottom stays on the
                // floor and the top rises by 0.2 per step, to 1. The character then stands at 2.
                crate.getShapes()[0]->is<PhBoxShape>()->setDimensions(PhVec3(0.1f * i));
                crate.setGlobalPosition({side, 0.1f * i, 0});
                character.move({0, -0.05f, 0});
            }
            EXPECT_THAT(positionOf(character), IsNear({0, 2, 0}, 0.03f));
            for (int i = 0; i < 3; ++i) {
                // The crate is 1 tall and jumps 1.75, so its new place does not overlap its old
                // one. It still has to take the character along each time: 2 + 3 * 1.75 = 7.25.
                crate.setGlobalPosition(crate.getGlobalPosition() + kAxisY * 1.75f);
                character.move({0, -0.05f, 0});
            }
            EXPECT_THAT(positionOf(character), IsNear({0, 7.25f, 0}, 0.03f));
            manager->releaseController(character);
            scene->releaseActor(crate);
        }
    }
}

// The platform's actor stays and its top stays at 2; what goes is its width. A character that
// trusted the ground it had found earlier would be left standing in the air.
TEST_F(MovingWorldTest, FallsFromAPlatformThatShrinksToNothing) {
    addFloor();
    for (const Drive drive : kDrives) {
        PhActor& platform = addMover(drive, {{-2, 1, -2}, {2, 2, 2}});
        const auto setWidth = [&](float width) {
            platform.getShapes()[0]->is<PhBoxShape>()->setDimensions({width, 0.5f, width});
        };
        PhController& character = addCharacter(kCapsule, {0.2f, 3, 0});
        walk(character, {0, -0.1f, 0}, 5);
        // The values are half widths. At x 0.2 the character still has the platform under it with
        // 0.5, but hardly anything with 0.00001. The check comes before each change, so the last
        // one covers the width of 0.5.
        for (const float width : {1.0f, 0.5f, 1e-5f}) {
            EXPECT_NEAR(positionOf(character).y, 3, 1e-3f);
            setWidth(width);
            walk(character, {0, -0.1f, 0}, 5);
        }
        // With the five moves after the last change this asks for 3.5 downward, enough for the
        // fall of 2 from the platform to the floor.
        walk(character, {0, -0.1f, 0}, 30);
        EXPECT_NEAR(positionOf(character).y, 1, 1e-3f);
        manager->releaseController(character);
        scene->releaseActor(platform);
    }
}

// A body that grows near two walls has to give way to both at once. The faces are at x and z 0.5,
// so a half width of 1 puts the centre at -0.5 on either axis.
TEST_F(MovingWorldTest, GrowsAwayFromTheWallsOfACorner) {
    addFloor();
    addBlock({{0.5f, 0, -9}, {1, 9, 9}});
    addBlock({{-9, 0, 0.5f}, {9, 9, 1}});
    PhController& box = addCharacter(kBox, kAxisY);
    box.is<PhBoxController>()->setExtents({1, 2, 1});
    box.move({0, -0.1f, 0});
    // The height follows the new size as well: half the box's height of 2 and the skin of 0.1. For
    // the capsule below it is 0.5 + 1 + 0.1 = 1.6.
    EXPECT_THAT(positionOf(box), IsNear({-0.5f, 2.1f, -0.5f}, 0.01f));
    manager->releaseController(box);

    PhController& capsule = addCharacter(kCapsule, kAxisY);
    capsule.is<PhCapsuleController>()->setRadius(1);
    capsule.move({0, -0.1f, 0});
    EXPECT_THAT(positionOf(capsule), IsNear({-0.5f, 1.6f, -0.5f}, 0.01f));
}

// Four small characters stand close around this one, at 0.78 where two radii make 0.8. When it
// grows there is no room on any side, and the short way out seems to be upward, onto their heads.
TEST_F(MovingWorldTest, DoesNotLeapOntoTheHeadsOfThoseAmongWhomItGrows) {
    addFloor();
    PhController& character = addCharacter(kCapsule, kAxisY);
    for (const PhVec3& side : {kAxisX, -kAxisX, kAxisZ, -kAxisZ}) {
        const auto makeSmall = [](PhControllerDesc& desc) {
            dynamic_cast<PhCapsuleControllerDesc&>(desc).height = 0.2f;
        };
        addCharacter(kCapsule, side * 0.78f + kAxisY * 0.6f, makeSmall).move({0, -0.1f, 0});
    }
    character.move({0, -0.1f, 0});
    character.is<PhCapsuleController>()->setRadius(0.5f);
    character.is<PhCapsuleController>()->setHeight(1.1f);
    character.move({0, -0.1f, 0});
    // On the floor the grown body stands at 0.55 + 0.5 + 0.1 = 1.15. The heads are at 1.1, so a
    // centre above them would be far higher than 1.2.
    EXPECT_LT(positionOf(character).y, 1.2f);
}

// The ledge's edge is at x 0.5 and y -1.2, past the side of the small body and under its feet. A
// search straight sideways or straight down would miss it, yet the grown body reaches it at a
// slant.
TEST_F(MovingWorldTest, GrowsAwayFromALedgeThatIsNeitherBesideNorBelowIt) {
    addBlock({{0.5f, -4, -5}, {5, -1.2f, 5}});
    auto& character = *addCharacter(kCapsule, {}).is<PhCapsuleController>();
    character.move({});
    character.setRadius(0.8f);
    character.setHeight(2);
    character.move({});
    // The centre of the capsule's lower end, half of the new height of 2 below the middle.
    const PhVec3 foot = positionOf(character) - kAxisY;
    // The distance from that centre to the ledge, with each part cut off at 0 where the centre is
    // already past that face. Had the character stayed at the origin, it would be sqrt(0.5 * 0.5 +
    // 0.2 * 0.2), about 0.54, far less than the radius of 0.8.
    EXPECT_GT(PhVec3(std::max(0.5f - foot.x, 0.0f), std::max(foot.y + 1.2f, 0.0f), 0).length(), 0.79f) << foot;
}

// The hit callback moves the character while its own move() is still running. What is left of that
// move must not be applied on top, so the place has to be exactly the one that was set.
TEST_F(MovingWorldTest, ATrapPutsACharacterBackWhereItStarted) {
    addFloor();
    PhShape& trap = addBlock({{1, 0, -2}, {2, 3, 2}});
    for (const PhControllerType kind : kKinds) {
        int hits = 0;
        onShape = [&](const ControllerShapeHit& hit) {
            if (hit.shape != &trap) return;
            ++hits;
            EXPECT_TRUE(hit.controller->setPosition({-5, 1, 0}));
        };
        PhController& character = addCharacter(kind, kAxisY);
        // The skin meets the trap at x 0.5, after about five strides; nine are a limit in case no
        // hit is reported.
        for (int stride = 0; stride < 9 && hits == 0; ++stride) character.move({0.1f, -0.1f, 0});
        EXPECT_EQ(positionOf(character), PhVec3(-5, 1, 0));
        // The next move has to start from the new place, without a remainder of the old one.
        character.move({0.1f, -0.1f, 0});
        EXPECT_THAT(positionOf(character), IsNear({-4.9f, 1, 0}, 1e-3f));
        // The character's actor follows in the simulation, so it is compared after a step.
        run(1);
        EXPECT_THAT(character.getActor()->getGlobalPosition(), IsNear(positionOf(character)));
        manager->releaseController(character);
    }
}

// The hat can fall asleep only if the character beneath it keeps still, even though the scene's
// actors change at each step. The crate leans 0.02 into the character's side and is low enough to
// be climbed like a step, which must not happen.
TEST_F(MovingWorldTest, ABodyOnAStandingCharacterFallsAsleepAndOneThatLeansOnItStaysBesideIt) {
    addBlock({{-20, -1, -20}, {20, 0.137f, 20}});
    PhController& character = addCharacter(kBox, {0, 1.2f, 0});
    const PhActor& hat = addBody({0, 2.3f, 0}, PhBoxShapeDesc({0.3f, 0.3f, 0.3f}));
    addBody({0.68f, 0.337f, 0}, PhBoxShapeDesc({0.3f, 0.2f, 0.3f}));
    for (int i = 0; i < 200; ++i) {
        scene->releaseActor(addStatic({99, 0, 0}, kUnitBox));  // It looks whether the ground has risen.
        character.move({0, -0.01f, 0});
        run(1);
    }
    EXPECT_TRUE(hat.isSleeping());
    EXPECT_GT(hat.getGlobalPosition().y, 1.9f);
    EXPECT_NEAR(positionOf(character).y, 1.137f, 1e-3f) << "it has climbed on the crate beside it";
}

// The hat is a dynamic body that rests on the character and is carried by friction. If the
// character rose onto the step of 0.4 in a jerk, the hat would be thrown up or left behind.
TEST_F(MovingWorldTest, ABodyOnItsHeadStaysThereWhenItClimbsAStep) {
    addFloor();
    addBlock({{1, 0, -2}, {9, 0.4f, 2}});
    PhController& character = addCharacter(kBox, kAxisY);
    // Alters a material of the scene, not a shape, so it also affects bodies that are added later.
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    const PhActor& hat = addBody({0, 2, 0}, PhBoxShapeDesc({0.3f, 0.1f, 0.3f}));
    float highest = 0;
    for (int i = 0; i < 200; ++i) {
        character.move({0.02f, -0.05f, 0});
        run(1);
        highest = std::max(highest, hat.getGlobalPosition().y);
    }
    EXPECT_NEAR(positionOf(character).y, 1.4f, 1e-3f);
    // The hat comes to rest at about 2.17, so on its way it may rise 0.13 above that at most.
    EXPECT_LT(highest, 2.3f);
    EXPECT_NEAR(hat.getGlobalPosition().y, 2.17f, 0.01f);
}

// Small boxes rain down close to the character, one every 12 steps, and come to lie against it.
// None of them may be taken for a step or for rising ground.
TEST_F(MovingWorldTest, DebrisThatFallsAtItsFeetDoesNotMakeItHop) {
    addFloor();
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, kAxisY);
        float highestHop = 0;
        for (int i = 0; i < 600; ++i) {
            if (i % 12 == 0) {
                // The angle jumps with i and so spreads the boxes around. At a radius of 0.8 they
                // come down beside the character, from a height of 2.4.
                const PhVec3 place{std::cos(2.4f * i), 3, std::sin(2.4f * i)};
                addBody(place * 0.8f, PhBoxShapeDesc({0.1f + 0.005f * (i % 50), 0.2f, 0.1f}));
            }
            run(1);
            // Read after the simulation step and before the move, so the hop holds just what
            // move() itself has added.
            const float height = positionOf(character).y;
            character.move({0, -0.05f, 0});
            highestHop = std::max(highestHop, positionOf(character).y - height);
        }
        EXPECT_LT(highestHop, 0.05f) << "kind " << static_cast<int>(kind);
        manager->releaseController(character);
        while (scene->getNbActors() > 1) scene->releaseActor(*scene->getActors().back());
    }
}

// The crate's near face is at x 0.2, inside the character's side at 0.4, so the two press against
// each other. If the character's actor were driven over the 15 units as a kinematic target, it
// would cross them in one step and strike the crate at great speed.
TEST_F(MovingWorldTest, ABodyThatLeansOnACharacterIsNotStruckWhenThatIsPutElsewhere) {
    addFloor();
    PhController& character = addCharacter(kCapsule, kAxisY);
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    const PhActor& crate = addBody({0.5f, 0.3f, 0}, PhBoxShapeDesc(PhVec3(0.3f)));
    run(50);
    character.setPosition({15, 1, 0});
    run(5);
    EXPECT_LT(crate.getLinearVelocity().length(), 1);
    EXPECT_THAT(character.getActor()->getGlobalPosition(), IsNear({15, 1, 0}));
}

// All actors are released, the character's own among them, and the controller stays. It must still
// move and take calls, report no actor, and leave alone whatever has come into the scene since.
TEST_F(MovingWorldTest, ACharacterOutlivesTheActorsOfItsLevel) {
    PhController& character = addCharacter(kCapsule, kAxisY);
    while (scene->getNbActors() != 0) scene->releaseActor(*scene->getActors().front());
    PhActor& crate = addBody({9, 9, 9}, kUnitBox);  // Where the character's actor was in memory, perhaps.
    character.move({1, 0, 0});
    character.setCollision(false);
    EXPECT_EQ(character.getActor(), nullptr);
    // Switching off the character's collision must not set the flag on another actor.
    EXPECT_FALSE(crate.readActorFlag(PhActorFlag::kDisableCollision));
    manager->releaseController(character);
    // Releasing the controller must not take the crate with it.
    EXPECT_EQ(scene->getNbActors(), 1u);
}

// The lintel is at 2.05 and the head at 1.9, so there are 0.15 to spare, just more than the skin.
// A character that rises a little to try for a step would bump into it, and that attempt must
// neither stop it nor show as a hit at its sides.
TEST_F(MovingWorldTest, WalksThroughADoorThatIsOnlyJustHighEnough) {
    addFloor();
    const PhShape& lintel = addBlock({{1, 2.05f, -9}, {1.5f, 4, 9}});
    // The comparison with the lintel counts as 0 or 1, so for other shapes the product is 0 and
    // passes. For the lintel it fails when the hit points straight along the way of the walk.
    onShape = [&](const ControllerShapeHit& hit) { EXPECT_NE(hit.dir.x * (hit.shape == &lintel), 1); };
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, kAxisY);
        EXPECT_FALSE(walk(character, {0.1f, -0.1f, 0}, 30).has(kSides));
        EXPECT_THAT(positionOf(character), IsNear({3, 1, 0}, 1e-3f));
        manager->releaseController(character);
    }
}

}  // namespace
}  // namespace ph::test
