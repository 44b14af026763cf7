/*
 * Drives characters through a scene and checks where they stop, what they report, how their actors
 * appear to triggers, and that both sides survive calls made from inside a step or a report. The
 * order of calls decides which position is current: move changes the raw one at once,
 * updateControllers publishes it, and a step of the scene brings the actor there. Expected
 * stopping distances add a skin of 0.1, the gap between the reach of 0.9 and the standing height
 * of 1, to the size of the character.
 */
#include <latch>
#include <thread>

#include "physics/api/compartments/PhCompartment.h"
#include "tests/physics/controller/ControllerTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr PhVec3 kStart{0, 1, 0};

TEST_F(ControllerTest, PositionsArePublishedOnRequestAndTheHeightSmoothed) {
    addFloor();
    PhController& character = addCharacter(kCapsule, {0, 2, 0});
    // The flags tell what the move would meet, yet the raw position stays at 2. Other tests use
    // such tries to ask the same question repeatedly from one place.
    EXPECT_EQ(character.move({3, -5, 0}, kAllGroups, 0.001f, -1), kBelow);
    EXPECT_THAT(positionOf(character), IsNear({0, 2, 0})) << "a negative sharpness only tries";

    // The raw height drops to 1 in the first round and stays there. Each update covers half of
    // what is left: from 2 to 1.5, then from 1.5 to 1.25. Only the height lags; x is published as
    // it is.
    for (const float height : {1.5f, 1.25f}) {
        const PhVec3d before = character.getPosition();
        character.move({1, -5, 0}, kAllGroups, 0.001f, 0.5f);
        EXPECT_EQ(character.getPosition(), before);
        manager->updateControllers();
        EXPECT_THAT(character.getPosition().toFloat(), IsNear({positionOf(character).x, height, 0}));
    }
    run(1);
    // The actor follows the raw position, not the smoothed one: its height is 1 while the
    // published height is still 1.25.
    EXPECT_THAT(character.getActor()->getGlobalPosition(), IsNear({2, 1, 0}));

    // Unlike a move, this publishes at once. At 1e9 neighbouring floats are 64 apart, so the
    // quarter added below survives only if positions are kept and summed in double precision.
    character.setPosition({1e9, 0, 0});
    EXPECT_EQ(character.getPosition().x, 1e9);
    character.move({0.25f, 0, 0}, kAllGroups, 0.001f, 0.5f);
    EXPECT_EQ(character.getRawPosition().x, 1e9 + 0.25);
    manager->updateControllers();
    // Had the smoothing gone on from the earlier 1.25, half of the way to 0 would have left it at
    // 0.625.
    EXPECT_NEAR(character.getPosition().y, 0, 1e-3) << "smoothed from where it was put";
}

TEST_F(ControllerTest, TheActorIsFourFifthsOfTheVolumeAndStandsAlongTheUpAxis) {
    for (uint32_t up = 0; up < 3; ++up) {
        auto& capsule =
            *addCharacter(kCapsule, {}, [&](auto& desc) { desc.upDirection = up; }).is<PhCapsuleController>();
        capsule.setRadius(0.5f);
        capsule.setHeight(5);
        // The radius becomes 0.5 * 0.8 = 0.4 and the height 5 * 0.8 = 4, of which half lies on
        // each side of the centre. The setters must resize the shape themselves, since no step
        // runs before the bounds are read.
        const PhShape& shape = *capsule.getActor()->getShapes()[0];
        EXPECT_THAT(shape.getWorldBounds().max, IsNear(PhVec3(0.4f) + PhVec3::unitAxis(static_cast<int>(up)) * 2));
    }
    auto& box = *addCharacter(kBox, {}).is<PhBoxController>();
    box.setExtents({1, 2, 3});
    EXPECT_THAT(box.getActor()->getShapes()[0]->getWorldBounds().max, IsNear({0.8f, 1.6f, 2.4f}));
    box.setCollision(false);
    EXPECT_TRUE(box.getActor()->readActorFlag(PhActorFlag::kDisableCollision));
}

TEST_F(ControllerTest, TriggersMeetTheWholeCharacterFromHeadToFootAndNothingElse) {
    std::vector<PhTriggerStatus> events;
    listener.onTrigger = [&](PhShape&, PhShape&, PhTriggerStatus status) {
        // The number of stay events depends on how many steps an overlap lasts, so only the two
        // ends of it are recorded.
        if (status != PhTriggerStatus::kStay) events.push_back(status);
    };
    MemoryStream cookedHull = cookConvex(boxMesh(PhVec3(0.05f)).vertices);
    MemoryStream cookedMesh = cookTriangles(boxMesh(PhVec3(0.05f)));
    const PhSphereShapeDesc sphere(0.05f);
    const PhBoxShapeDesc box(PhVec3(0.05f));
    const PhCapsuleShapeDesc capsule(0.04f, 0.02f);
    const PhConvexShapeDesc hull(sdk.createConvexMesh(cookedHull));
    const PhTriangleMeshShapeDesc mesh(sdk.createTriangleMesh(cookedMesh));
    addFloor();

    // Twenty strides of 0.1 lead from x = -1 to 1, past the coin at 0. Each needs a step of its
    // own, or the actor would skip the places in between. The events are taken out on return, so
    // every walk starts with an empty list.
    const auto walkPast = [&](PhController& character, const PhShapeDesc& coin, const PhVec3& place) {
        PhShape& trigger = addStaticShape({.t = place}, coin);
        trigger.setFlag(PhShapeFlag::kTrigger, true);
        character.setPosition(PhVec3d::fromFloat(kStart - kAxisX));
        for (int stride = 0; stride < 20; ++stride) {
            character.move({0.1f, 0, 0});
            run(1);
        }
        scene->releaseActor(trigger.getActor());
        return std::exchange(events, {});
    };
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, kStart);
        for (const PhShapeDesc* coin :
             std::initializer_list<const PhShapeDesc*>{&sphere, &box, &capsule, &hull, &mesh}) {
            // A coin reaches 0.05 up and down. At -0.03 its top is at 0.02, below the foot at 0.1
            // but within the skin under it; at 1.9 it straddles the head. At z = 0.43 its near
            // side is at 0.38, or 0.39 for the thinner capsule, inside the radius of 0.4.
            for (const PhVec3& inside : {PhVec3(0, -0.03f, 0), PhVec3(0, 1.9f, 0), PhVec3(0, 1, 0.43f)}) {
                EXPECT_THAT(walkPast(character, *coin, inside),
                            ElementsAre(PhTriggerStatus::kEnter, PhTriggerStatus::kLeave))
                    << static_cast<int>(coin->getType()) << " at " << inside.y;
            }
            // Here the top of the coin only comes up to 0, where the skin ends. Beside the
            // character the near side is at 0.42 or more: within the skin, which therefore counts
            // below but not at the sides.
            for (const PhVec3& outside : {PhVec3(0, -0.05f, 0), PhVec3(0, 1, 0.47f)}) {
                EXPECT_THAT(walkPast(character, *coin, outside), IsEmpty()) << static_cast<int>(coin->getType());
            }
        }
        manager->releaseController(character);
    }

    PhController& character = addCharacter(kCapsule, kStart);
    // The nearest edge is at (0.45, 0.3), 0.54 from the axis of the capsule and so out of reach.
    // After the stride of 0.3 it is only 0.34 away, and the door, no longer solid, lets the
    // character in.
    PhShape& door = addBlock({{0.45f, 0, 0.3f}, {1, 2, 1}});
    run(1);
    door.setFlag(PhShapeFlag::kTrigger, true);
    run(1);
    EXPECT_THAT(events, IsEmpty());
    character.move({0.3f, 0, 0});
    run(2);
    EXPECT_EQ(events.size(), 1u) << "it became a trigger while the character stood before it";

    events.clear();
    PhController& climber = addCharacter(kBox, {0, 9, 0}, [](auto& desc) { desc.upDirection = 2; });
    // The near side of the sphere is at z = -0.45. At that distance beside an upright character it
    // would be missed, as the outside cases above show, so the event proves that the skin is added
    // along the chosen up axis.
    addStaticShape({.t = {0, 9, -0.5f}}, sphere).setFlag(PhShapeFlag::kTrigger, true);
    climber.move({0.01f, 0, 0});
    run(2);
    EXPECT_EQ(events.size(), 1u) << "it lies under one whose up is the z axis";
}

TEST_F(ControllerTest, HitsAreReportedOnceWithThePointOfContact) {
    PhShape& floor = addFloor();
    PhShape& wall = addBlock({{2, 0, -5}, {3, 1.2f, 5}});
    std::vector<ControllerShapeHit> hits;
    onShape = [&](const ControllerShapeHit& hit) { hits.push_back(hit); };
    PhController& character = addCharacter(kCapsule, kStart);
    character.move({3, -1, 0});

    // The sideways part of the move is swept before the downward part, so the wall comes first.
    // Its hit carries the direction and length of that part alone, 3 along x, not those of the
    // whole displacement.
    ASSERT_EQ(hits.size(), 2u);
    EXPECT_EQ(hits[0].controller, &character);
    EXPECT_EQ(hits[0].shape, &wall);
    EXPECT_NEAR(hits[0].worldPos.x, 2, 1e-4);
    EXPECT_THAT(hits[0].worldNormal, IsNear(-kAxisX));
    EXPECT_EQ(hits[0].dir, kAxisX);
    EXPECT_EQ(hits[0].length, 3);
    EXPECT_EQ(hits[1].shape, &floor);
    // The wall stops the centre at 2 - 0.4 - 0.1 = 1.5, and the floor is met straight below that.
    EXPECT_THAT(hits[1].worldPos.toFloat(), IsNear({1.5f, 0, 0}));
}

TEST_F(ControllerTest, TheObstaclesOfACharacterFollowTheSceneAndTheFilters) {
    PhController& character = addCharacter(kCapsule, kStart);
    // Short enough for the cache to serve every try.
    const auto isBlocked = [&](uint32_t groups = kAllGroups) {
        return character.move({0.2f, 0, 0}, groups, 0.001f, -1).any();
    };
    const auto addWall = [&]() -> PhShape& { return addBlock({{0.55f, 0, -1}, {1, 3, 1}}); };
    EXPECT_FALSE(isBlocked());
    const PhBoxShapeDesc solid({0.1f, 3, 1});
    for (PhCompartment* compartment : {static_cast<PhCompartment*>(nullptr), scene->createCompartment({})}) {
        // The near face is at 0.65 - 0.1 = 0.55, like that of the wall. Both making and releasing
        // the post must show in the very next try, with no step between.
        PhActor& post =
            *scene->createActor({.globalPose = {.t = {0.65f, 0, 0}}, .compartment = compartment, .shapes = {&solid}});
        EXPECT_TRUE(isBlocked());
        scene->releaseActor(post);
        EXPECT_FALSE(isBlocked());
    }

    PhShape* wall = &addWall();
    EXPECT_TRUE(isBlocked());
    // The mask leaves out group 0, in which the wall starts. The unfiltered try that follows must
    // find the wall again, so what one filter hides may not be lost to the next.
    EXPECT_FALSE(isBlocked(~1u));
    EXPECT_TRUE(isBlocked());
    wall->getActor().setGlobalPosition({9, 0, 0});
    expectReport("Static actor moved", PhErrorCode::kWarning);
    EXPECT_FALSE(isBlocked());
    wall = &addWall();
    EXPECT_TRUE(isBlocked());
    // Collision is switched off and on again for the shape and then for its actor, because either
    // flag alone must take the wall out of the way.
    wall->setFlag(PhShapeFlag::kDisableCollision, true);
    EXPECT_FALSE(isBlocked());
    wall->setFlag(PhShapeFlag::kDisableCollision, false);
    EXPECT_TRUE(isBlocked());
    wall->getActor().raiseActorFlag(PhActorFlag::kDisableCollision);
    EXPECT_FALSE(isBlocked());
    wall->getActor().clearActorFlag(PhActorFlag::kDisableCollision);
    // The mask 2 admits only group 1, so the wall counts once it has moved there from group 0.
    EXPECT_FALSE(isBlocked(2));
    wall->setGroup(1);
    EXPECT_TRUE(isBlocked(2));
    scene->releaseActor(wall->getActor());
    EXPECT_FALSE(isBlocked());

    // None of these three blocks may stop the character. That shows at the end of this passage:
    // once the pair with the fourth block is ignored, the way is free although the others are
    // still there.
    addWall().setFlag(PhShapeFlag::kTrigger, true);
    addWall().setFlag(PhShapeFlag::kDisableCollision, true);
    addBlock({{-1, 0, -1}, {0.6f, 3, 1}});  // The character stands inside this one.
    wall = &addWall();
    EXPECT_TRUE(isBlocked());
    scene->setShapePairFlags(*wall, *character.getActor()->getShapes()[0], PhContactPairFlag::kIgnorePair);
    // The cache is dropped by hand after the pair flags change, which the edits of flags, groups
    // and poses above do without.
    character.invalidateCache();
    EXPECT_FALSE(isBlocked());

    PhActor& door = addKinematic({1.05f, 1.5f, 0}, kUnitBox);
    EXPECT_TRUE(isBlocked());
    // A kinematic actor may be put elsewhere without the warning that a static one causes, and the
    // next try sees it without a step.
    door.setGlobalPosition({9, 0, 0});
    EXPECT_FALSE(isBlocked());
}

TEST_F(ControllerTest, CharactersStopEachOtherAsTheirInteractionSays) {
    using enum PhControllerInteraction;
    PhController* met = nullptr;
    onController = [&](const ControllersHit& hit) { met = hit.other; };
    for (const PhControllerType moverKind : kKinds) {
        for (const PhControllerType otherKind : kKinds) {
            PhController& mover = addCharacter(moverKind, kStart);
            PhController& other = addCharacter(otherKind, {2, 1, 0});
            other.getActor()->getShapes()[0]->setGroup(4);
            // The other character's shape is in group 4. Including ignores even an empty mask and
            // excluding ignores a full one; only the filter looks at the groups, so bit 4 stops
            // the mover and bit 0 does not.
            for (const auto& [interaction, groups, stops] : {std::tuple{kInclude, 0u, true},
                                                             {kExclude, kAllGroups, false},
                                                             {kUseFilter, 1u << 4, true},
                                                             {kUseFilter, 1u, false}}) {
                met = nullptr;
                other.setInteraction(interaction);
                mover.setPosition(PhVec3d::fromFloat(kStart));
                mover.move({4, 0, 0}, groups);
                // Stopped, the centres keep two radii and one skin apart: 2 - 0.4 - 0.4 - 0.1 =
                // 1.1.
                EXPECT_NEAR(positionOf(mover).x, stops ? 1.1f : 4, 0.011f);
                EXPECT_EQ(met, stops ? &other : nullptr);
            }
            manager->releaseAllControllers();
        }
    }

    // addCharacter uses the scene member, so it is exchanged for a moment to place one character
    // elsewhere under the same manager. After the swap, home holds the second scene, which is
    // released only when no character is left in it.
    PhScene* home = std::exchange(scene, sdk.createScene(describeSceneWithoutGround()));
    addCharacter(kCapsule, {2, 1, 0});
    std::swap(scene, home);
    PhController& loner = addCharacter(kCapsule, kStart);
    loner.move({4, 0, 0});
    EXPECT_EQ(positionOf(loner).x, 4) << "the other one is in another scene";
    manager->releaseAllControllers();
    sdk.releaseScene(*home);

    addCharacter(kCapsule, kStart);
    // Being 0.3 off centre, it lands on the round part of the head, having started with its foot
    // at 2.1 above a top of 1.9. Further strides must slide it off, and as there is no floor it
    // then falls below 0.
    PhController& jumper = addCharacter(kCapsule, {0.3f, 3, 0});
    EXPECT_EQ(jumper.move(-kAxisY), kBelow);
    walk(jumper, -kAxisY, 6);
    EXPECT_LT(positionOf(jumper).y, 0) << "nobody comes to rest on another's head";
}

TEST_F(ControllerTest, ABodyInACompartmentIsAnObstacleAndNoCauseForAReport) {
    const BodyDescriptor body{.mass = 1};
    scene->createActor({.body = &body, .compartment = scene->createCompartment({}), .shapes = {&kUnitBall}});
    // There is no ground in this scene, so only the body can end a fall that would lead from 3 to
    // -2.
    EXPECT_EQ(addCharacter(kCapsule, {0, 3, 0}).move({0, -5, 0}), kBelow);
}

TEST_F(ControllerTest, APlaneCarriesAndStopsACharacterAsItDoesACrate) {
    SceneDescriptor desc = describeSceneWithoutGround();
    desc.groundPlane = true;
    scene = sdk.createScene(desc);
    // The normal leans back towards the start, so the slope crosses the ground at x = 5 / 0.894 =
    // 5.6 and rises at about 63 degrees. That is steep enough to count as a side instead of
    // something to stand on.
    addStatic({}, PhPlaneShapeDesc(PhVec3(-1, 0.5f, 0).unit(), -5));
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, {0, 3, 0});
        EXPECT_EQ(walk(character, {0, -0.1f, 0}, 30), kBelow);
        EXPECT_THAT(positionOf(character), IsNear(kAxisY, 1e-3f));
        // Ninety strides would lead to 9 on both axes. The slope takes away only the part along x,
        // so z gets all the way while x ends near 5.
        EXPECT_TRUE(walk(character, {0.1f, -0.1f, 0.1f}, 90).has(kSides));
        EXPECT_NEAR(positionOf(character).x, 5, 1);
        EXPECT_NEAR(positionOf(character).z, 9, 1e-3f);
        character.setPosition({0, -500, 0});  // Below the ground nothing holds it.
        EXPECT_FALSE(character.move({3, 9, 0}).any());
        manager->releaseController(character);
    }
}

TEST_F(ControllerTest, ACharacterWithoutAnActorStillMovesAndStopsOthers) {
    addFloor();
    // The ball is placed to meet the floor in the first step, and its flag makes the scene call
    // the filter for that pair. This is how the test gets to run code in the middle of a step.
    addBody({0, 0.4f, 9}, kUnitBall).raiseActorFlag(PhActorFlag::kFilterActorPairs);
    scene->setUserActorPairFiltering(&listener);
    PhController* orphan = nullptr;
    listener.onFilter = [&] { orphan = &addCharacter(kCapsule, {2, 3, 0}); };
    run(1);
    EXPECT_EQ(log.take().size(), 1u) << "the scene makes no actor inside its step";
    ASSERT_EQ(orphan->getActor(), nullptr);

    // The setters must work without an actor to pass the change on to.
    orphan->is<PhCapsuleController>()->setRadius(0.5f);
    orphan->setCollision(false);
    EXPECT_EQ(orphan->move({0, -9, 0}), kBelow);
    PhController& other = addCharacter(kBox, kStart);
    // The new radius of 0.5 counts although no shape carries it: the box would get to x = 1.5 and
    // reach 1.9, while the orphan begins at 1.5.
    EXPECT_TRUE(other.move({1.5f, 0, 0}).has(kSides));
    // The group to filter by belongs to the shape of the actor. Without one there is nothing to
    // match, so even a full mask lets the other character through.
    orphan->setInteraction(PhControllerInteraction::kUseFilter);
    EXPECT_FALSE(other.move({1.5f, 0, 0}).has(kSides));
}

TEST_F(ControllerTest, ActorsCatchUpWithWhatTheirCharactersDidDuringAStep) {
    addFloor();
    addBody({0, 0.4f, 9}, kUnitBall).raiseActorFlag(PhActorFlag::kFilterActorPairs);
    PhController& leaver = addCharacter(kCapsule, kAxisY);
    PhController& walker = addCharacter(kCapsule, {5, 1, 0});
    std::thread user;
    std::latch released(1);
    listener.onFilter = [&] {
        // The calls come from a second thread while the step waits at the latch for them to
        // finish. They must give up on the locked scene instead of waiting for it, or neither
        // thread would ever go on.
        user = std::thread([&] {
            manager->releaseController(leaver);
            walker.setPosition({6, 1, 0});
            manager->updateControllers();
            released.count_down();
        });
        released.wait();
    };
    scene->setUserActorPairFiltering(&listener);
    run(1);
    user.join();
    expectReport(
        "PhysicsSDK: moveGlobalPosition: WriteLock is still acquired. Procedure call skipped to avoid a deadlock!",
        PhErrorCode::kInvalidOperation);
    EXPECT_EQ(manager->getControllerCount(), 1u);
    // With the step over, this removes the actor the leaver had to leave behind. The floor, the
    // ball and the walker remain, and the next step takes the walker's actor to where its
    // character has been since.
    manager->updateControllers();
    EXPECT_EQ(scene->getNbActors(), 3u);
    run(1);
    EXPECT_THAT(walker.getActor()->getGlobalPosition(), IsNear({6, 1, 0}));
}

TEST_F(ControllerTest, TheActorMayCarryFurtherShapesAndLoseItsFirst) {
    addFloor();
    for (const PhControllerType kind : kKinds) {
        PhController& character = addCharacter(kind, kAxisY);
        PhActor& actor = *character.getActor();
        // This shape sticks out to 1 on either side, far beyond the character, and would block
        // each stride if a character took the shapes of its own actor for obstacles.
        actor.createShape(PhBoxShapeDesc({1, 0.2f, 0.1f}));
        EXPECT_FALSE(walk(character, {0.1f, -0.1f, 0}, 10).has(kSides));
        EXPECT_THAT(positionOf(character), IsNear({1, 1, 0}, 1e-3f));
        // Now only the added shape is left. The setters below must still change the character
        // itself, although the shape they would resize with it is gone.
        actor.releaseShape(*actor.getShapes().front());
        if (auto* box = character.is<PhBoxController>()) box->setExtents(PhVec3(0.5f));
        if (auto* capsule = character.is<PhCapsuleController>()) capsule->setHeight(0.5f);
        EXPECT_FALSE(walk(character, {0.1f, -0.1f, 0}, 10).has(kSides));
        manager->releaseController(character);
    }
}

TEST_F(ControllerTest, ReportsMayCreateMoveAndReleaseAnything) {
    RandomGeometry random(2);
    addFloor();
    std::vector<PhActor*> clutter;
    // The range goes one past the last index, for which getController returns null, so now and
    // then no character is picked.
    const auto anyCharacter = [&] { return manager->getController(random.below(manager->getControllerCount() + 1)); };
    const auto refill = [&] {
        while (manager->getControllerCount() < 5) addCharacter(kKinds[random.below(2)], random.point() + kAxisY * 3);
        while (clutter.size() < 5)
            clutter.push_back(random.below(2) ? &addStatic(random.point(), kUnitBox)
                                              : &addKinematic(random.point(), kUnitBall));
    };
    int reports = 0;
    // Runs in the middle of a move and may release the moving character, the one it met, or the
    // shape it hit. A nested move can lead to further reports and so back here. Refilling after
    // each release keeps the clutter from running empty, which the random index needs.
    const auto meddle = [&] {
        ++reports;
        PhController* character = anyCharacter();
        if (character && random.below(3) == 0) manager->releaseController(*std::exchange(character, nullptr));
        if (character && random.below(3) == 0) character->move(random.direction());
        std::swap(clutter[random.below(clutter.size())], clutter.back());
        scene->releaseActor(*clutter.back());
        clutter.pop_back();
        refill();
        scene->flushPending();
    };
    onShape = [&](const ControllerShapeHit& hit) {
        // The shape must still exist when it is reported, even if an earlier report of the same
        // move has released other things.
        EXPECT_FALSE(hit.shape->getWorldBounds().isEmpty());
        meddle();
    };
    onController = [&](const ControllersHit& hit) {
        EXPECT_NE(hit.other->getActor(), nullptr);
        meddle();
    };
    refill();
    for (int i = 0; i < 500; ++i) {
        // Aiming at a random point, not in a random direction, keeps the characters among the
        // clutter, where they go on meeting things.
        if (PhController* character = anyCharacter()) character->move(random.point() - positionOf(*character));
    }
    EXPECT_GT(reports, 200);
    // A nested move may pick a character that is already moving. That refusal is the only report
    // allowed.
    EXPECT_THAT(log.take(), testing::Each(Report{PhErrorCode::kInvalidParameter,
                                                 "Controller::move: The controller is moving already!"}));

    // The manager goes away during one of its own moves, which must still return its flags.
    // Exchanging the pointer for null keeps the destructor of the fixture from releasing it again.
    onShape = [&](auto&) { releaseControllerManager(*std::exchange(manager, nullptr)); };
    EXPECT_EQ(addCharacter(kCapsule, {15, 2, 0}).move({0, -9, 0}), kBelow);
    // The floor and the clutter are left, so the actors of all characters went with the manager.
    EXPECT_EQ(scene->getNbActors(), 1 + clutter.size());
}

TEST_F(ControllerTest, InvalidDescriptionsAndCallsChangeNothing) {
    EXPECT_EQ(createControllerManager(nullptr), nullptr);
    const std::pair<std::function<void(PhCapsuleControllerDesc&)>, const char*> faults[] = {
        {[](auto& desc) { desc.radius = 0; }, "radius"},
        {[](auto& desc) { desc.height = 0; }, "height"},
        {[](auto& desc) { desc.skinWidth = -1; }, "skinWidth"},
        {[](auto& desc) { desc.upDirection = 3; }, "upDirection"},
        {[](auto& desc) { desc.position.y = NAN; }, "position"}};
    // Each description is valid but for one field, so the fault can be pinned to that field by
    // name.
    for (const auto& [spoil, field] : faults) {
        PhCapsuleControllerDesc desc(1, 1);
        spoil(desc);
        EXPECT_EQ(manager->createController(*scene, desc), nullptr);
        expectFault("ControllerManager::createController:", field);
    }

    PhController& first = addCharacter(kBox, {});
    PhController& second = addCharacter(kBox, {});
    auto& third = *addCharacter(kCapsule, kStart).is<PhCapsuleController>();
    manager->releaseController(first);
    expectRefusals({
        {[&] { manager->releaseController(first); },
         "ControllerManager::releaseController: The controller is not one of this manager!"},
        {[&] { third.move(PhVec3(NAN)); }, "Controller::move: The displacement must be finite!"},
        {[&] { third.setPosition({NAN, 0, 0}); }, "Controller::setPosition: The position must be finite!"},
        {[&] { third.setRadius(-1); }, "Controller::setRadius: The size must be positive!"},
        {[&] { third.setClimbingMode(PhClimbingMode{2}); }, "Controller::setClimbingMode: Unknown mode!"},
    });
    EXPECT_EQ(positionOf(third), kStart);
    // The last character has taken the place of the released one: first, second, third became
    // third, second. An index is therefore good only until the next release.
    EXPECT_THAT((std::array{manager->getController(0), manager->getController(1), manager->getController(2)}),
                ElementsAre(&third, &second, nullptr));
}

TEST_F(ControllerTest, WithoutMemoryNoControllerAndNoActorIsMade) {
    PhController* made = nullptr;
    const PhCapsuleControllerDesc desc(1, 1);
    int blocks = 0;
    // Each round allows one more allocation than the last. The check at the top of the next round
    // finds out whether a failed attempt left an actor behind.
    for (; !made; ++blocks) {
        EXPECT_EQ(scene->getNbActors(), 0u);
        controllerMemory.left = blocks;
        made = manager->createController(*scene, desc);
    }
    // The counter is raised once more after the success, so more than 2 means that creation failed
    // with 0 and with 1 allocation allowed.
    EXPECT_GT(blocks, 2);
    EXPECT_EQ(manager->getControllerCount(), scene->getNbActors());
    manager->releaseController(*made);
}

TEST_F(ControllerTest, ShortMovesReuseTheCacheAndASteadyWalkAllocatesNothing) {
    addStatic({-10, 0, -10}, PhTriangleMeshShapeDesc(makeMesh(gridMesh(20))));
    PhController& character = addCharacter(kCapsule, kStart);
    const auto roundTrip = [&] {
        for (const float x : {0.1f, -0.1f}) walk(character, {x, -0.1f, 0}, 40);
    };
    // Each trip goes 4 units out and back, pressed down a little to stay on the mesh. Repeating it
    // lets buffers grow to the size they need, so that the trip measured next finds all of them
    // ready.
    for (int i = 0; i < 8; ++i) roundTrip();  // By then the scene has built its tree for queries, too.
    const int before = allocator.allocations + controllerMemory.allocations;
    roundTrip();
    EXPECT_EQ(allocator.allocations + controllerMemory.allocations, before);

    // The many moves so far have left no lines, while the moves after this call do, so lines are
    // collected only once somebody has asked for them.
    EXPECT_TRUE(manager->getDebugData().lines.empty());
    character.invalidateCache();
    // The first move has to fill the cache just dropped, and the second, being short, is served
    // from it; the colour tells them apart. Clearing in between makes the front line belong to the
    // latest move.
    for (const uint32_t color : {0xFFFF0000, 0xFF00FF00}) {
        character.move({0.01f, -0.01f, 0});
        EXPECT_EQ(manager->getDebugData().lines.front().color, color);
        manager->clearDebugData();
    }
}

}  // namespace
}  // namespace ph::test
