/*
 * Checks the scene and the SDK as their callers see them: creation and limits, stepping and
 * fetching, the order of callbacks, queries, materials, debug lines and the reports for refused
 * calls. Each test starts with a scene and an SDK from the fixture, and several add scenes of
 * their own. A step is started by simulate and its results become visible through fetchResults,
 * which also delivers the callbacks; run does the stepping in most tests. Expected reports are
 * taken from the log right after the call that causes them.
 */
#include "tests/physics/api/PhysicsTest.h"

namespace ph::test {
namespace {

using testing::ElementsAre;
using Scenes = PhysicsTest;

TEST_F(Scenes, TheSdkIsSharedAndChecksWhoAsksForIt) {
    // A second creation returns the same object and raises its count to 2. The release below takes
    // back that one reference and leaves the fixture its own.
    EXPECT_EQ(PhysicsSDKCreate(kPhSdkVersion), &sdk);
    EXPECT_EQ(sdk.getReferenceCount(), 2u);
    sdk.release();
    EXPECT_EQ(sdk.getBuildInfo().version, 283u);
    EXPECT_EQ(sdk.getStatsInterface().readCounters(), sdk.readCounters());

    const struct {
        uint32_t version;
        PhysicsSDKDescriptor desc;
        PhSDKCreateError error;
    } cases[] = {
        {kPhSdkVersion + 1, {}, PhSDKCreateError::kWrongVersion},
        {kPhSdkVersion, {.fixedSize = 65535}, PhSDKCreateError::kInvalidDescriptor},
        {kPhSdkVersion, {.extendedSubCount = 128}, PhSDKCreateError::kInvalidDescriptor},
    };
    for (const auto& [version, desc, expected] : cases) {
        // The error is reset for each row, so a value left by the row before cannot pass for a new
        // one.
        PhSDKCreateError error{};
        EXPECT_EQ(PhysicsSDKCreate(version, nullptr, nullptr, desc, &error), nullptr);
        EXPECT_EQ(error, expected);
    }
}

TEST_F(Scenes, InvalidDescriptorsCreateNothing) {
    const PhBounds3 bounds{PhVec3(-1), PhVec3(1)};
    const PhBounds3 empty;
    // Each row is refused for one reason. Planes at the bounds need bounds that are present and
    // not empty, for instance, and the grid with 8 by 4 cells is refused because it has no bounds,
    // while the other two grids have bounds but a bad cell count.
    const SceneDescriptor invalid[] = {
        {.gravity = {0, NAN, 0}},
        {.maxBounds = &empty, .boundsPlanes = true},
        {.maxTimestep = 0},
        {.maxIterations = 0},
        {.timeStepMethod = PhTimeStepMethod{4}},
        {.boundsPlanes = true},
        {.staticPrunerKind = PhPruningStructure::kNone},
        {.dynamicPrunerKind = PhPruningStructure::kOctree},
        {.maxBounds = &bounds, .treeAxis = 0, .dynamicPrunerKind = PhPruningStructure::kQuadtree},
        {.dynamicTreeRebuildRateHint = 4},
        {.broadPhaseKind = PhBroadPhaseKind::kGrid, .gridCellsX = 8, .gridCellsY = 4},
        {.maxBounds = &bounds, .broadPhaseKind = PhBroadPhaseKind::kGrid, .gridCellsX = 16, .gridCellsY = 4},
        {.maxBounds = &bounds, .broadPhaseKind = PhBroadPhaseKind::kGrid, .gridCellsX = 8, .gridCellsY = 3},
    };
    for (const SceneDescriptor& desc : invalid) {
        EXPECT_EQ(sdk.createScene(desc), nullptr);
        expectFault("PhysicsSDK::createScene: desc.isValid() is false!", "SceneDescriptor::");
    }
    // Only the scene of the fixture is left, so no refused descriptor took a place.
    EXPECT_EQ(sdk.getNbScenes(), 1u);
}

// The loop ends at the first null, and the assertion in it stops a run without end if the limit
// were not kept.
TEST_F(Scenes, OneTooManyIsRefusedUntilAnotherGoes) {
    while (sdk.createScene({.flags = {}})) ASSERT_LE(sdk.getNbScenes(), 64u);
    EXPECT_THAT(log.take(), ElementsAre(Report{PhErrorCode::kInvalidParameter,
                                               "Failed to create context; context number limit exceeded?"},
                                        Report{PhErrorCode::kInternalError, "Unable to create scene."}));
    // Releasing any one scene frees a place, here one from the middle of the list.
    sdk.releaseScene(*sdk.getScene(7));
    EXPECT_NE(sdk.createScene({.flags = {}}), nullptr);
}

TEST_F(Scenes, ASavedDescriptorHoldsTheCurrentSettingsAndItsOwnCopies) {
    PhSceneLimits limits{.actors = 20};
    scene = sdk.createScene({.limits = &limits, .flags = {}, .workerThreadMask = 6});
    // The scene was given a pointer to these limits. Clearing them shows that it kept a copy,
    // because 20 actors still come back at the end.
    limits = {};
    // These changes come after creation, so the saved descriptor has to take them from the scene
    // and not from the descriptor it was made with.
    scene->setGravity(kAxisZ);
    scene->setTiming(0.5f, 3, PhTimeStepMethod::kFixed);

    SceneDescriptor saved;
    scene->saveToDesc(saved);
    const PhScene& copy = *sdk.createScene(saved);
    EXPECT_EQ(copy.getGravity(), kAxisZ);
    EXPECT_EQ(copy.getTiming().maxIterations, 3u);
    EXPECT_EQ(copy.getWorkerThreadMask(), 6u);
    EXPECT_EQ(copy.getLimits().actors, 20u);
}

TEST_F(Scenes, IslandsAndMaterialsAreHandedOutPieceByPiece) {
    std::vector<PhActor*> stack;
    // The boxes are 1 high but stand 0.95 apart, at 0.45, 1.4 and 2.35, so they overlap by 0.05
    // and touch from the first step. The fourth box shares only the ground with them, which does
    // not join islands.
    for (int level = 0; level < 3; ++level) stack.push_back(&addBody({0, 0.45f + 0.95f * level, 0}, kUnitBox));
    addBody({5, kRestHeight, 0}, kUnitBox);
    run(2);
    std::array<PhActor*, 3> island{};
    uint32_t iterator = 0;
    // The iterator carries the position from call to call: two actors fit in the first span, the
    // third goes into the last slot, and then nothing is left.
    EXPECT_EQ(scene->getIslandActors(*stack[1], std::span(island).first(2), iterator), 2u);
    EXPECT_EQ(scene->getIslandActors(*stack[1], std::span(island).last(1), iterator), 1u);
    EXPECT_EQ(scene->getIslandActors(*stack[1], island, iterator), 0u);
    EXPECT_THAT(island, testing::UnorderedElementsAreArray(stack));
    // A new listing has to start from zero.
    iterator = 0;
    EXPECT_EQ(scene->getIslandActors(*scene->getActors()[0], island, iterator), 1u) << "the ground is on its own";

    PhMaterial& gone = *scene->createMaterial({});
    PhMaterial* kept = scene->createMaterial({});
    // The release leaves a hole between the default material and the kept one, and the listing has
    // to step over it.
    scene->releaseMaterial(gone);
    std::array<PhMaterial*, 1> material{};
    iterator = 0;
    for (PhMaterial* expected : {scene->getMaterialFromIndex(0), kept}) {
        ASSERT_EQ(scene->getMaterialArray(material, iterator), 1u);
        EXPECT_EQ(material[0], expected);
    }
    EXPECT_EQ(scene->getMaterialArray(material, iterator), 0u);
}

TEST_F(Scenes, FixedSteppingCarriesTimeOverButNeverMoreThanOneSubstep) {
    scene->setTiming(1.0f / 60, 8, PhTimeStepMethod::kFixed);
    const PhActor& ball = addBody({0, 100, 0}, kUnitBall);
    // The first call is worth 2 substeps. A half is carried over and completed by the next half.
    // One second is worth 60 substeps but is cut to 8, and of the rest just one is kept, which the
    // first call with zero time uses up.
    const std::pair<float, uint32_t> calls[] = {{1.0f / 30, 2}, {1.0f / 120, 0}, {1.0f / 120, 1},
                                                {1, 8},         {0, 1},          {0, 0}};
    for (const auto& [elapsed, substeps] : calls) {
        run(1, elapsed);
        EXPECT_EQ(scene->getTiming().lastSubstepCount, substeps) << elapsed;
    }
    // The substeps add up to 2 + 0 + 1 + 8 + 1 + 0 = 12, each of 1/60 s.
    EXPECT_NEAR(ball.getLinearVelocity().y, -kGravity * 12 / 60, 1e-4f);
}

TEST_F(Scenes, AStepIsNotOverUntilAllOfItIsFetched) {
    // No step has been started, so even a blocking fetch returns false at once.
    EXPECT_FALSE(scene->fetchResults(PhSimulationStatus::kAllFinished, true));
    const PhActor& ball = addBody({0, 100, 0}, kUnitBall);
    scene->simulate(kDt);
    // Until the results are fetched, the getters show the state from before the step.
    EXPECT_EQ(ball.getGlobalPosition().y, 100);

    // Starts at a value other than zero to prove that the fetch writes it.
    uint32_t errorState = 99;
    EXPECT_TRUE(scene->fetchResults(PhSimulationStatus::kRigidBodiesFinished, true, &errorState));
    EXPECT_EQ(errorState, 0u);
    EXPECT_LT(ball.getGlobalPosition().y, 100);
    // The bodies have their new positions, but the step still counts as running, so another one is
    // refused until everything is fetched.
    scene->simulate(kDt);
    expectReport("Scene::simulate: Simulation is still processing last simulate call, you should call fetchResults()!");
    EXPECT_TRUE(scene->fetchResults(PhSimulationStatus::kAllFinished));
    run(1);
}

TEST_F(Scenes, OneFetchDeliversTriggersContactsSleepAndWakeInThatOrder) {
    addStatic({0, 0.5f, 0}, asTrigger(kUnitBall));
    addBody({0, kRestHeight, 0}, kUnitBox).setContactReportFlags(PhContactPairFlag::kTouch);
    PhActor& dozing = addBody({10, 10, 0}, kUnitBall);
    PhActor& roused = addBody({20, 10, 0}, kUnitBall, {.wakeUpCounter = 0});
    // Runs before the callbacks are set, so the events of the first contact and the first overlap
    // are not recorded.
    run(1);

    std::vector<std::string> order;
    listener.onTrigger = [&](auto&&...) {
        order.push_back("trigger");
        // A fetch from within a callback of a fetch is turned away and does not deliver the events
        // a second time.
        EXPECT_FALSE(scene->fetchResults(PhSimulationStatus::kAllFinished, true));
    };
    listener.onContact = [&](auto&&...) { order.push_back("contact"); };
    listener.onSleep = [&](Listener::Actors actors) {
        order.push_back("sleep");
        EXPECT_THAT(std::vector(actors.begin(), actors.end()), ElementsAre(&dozing));
    };
    listener.onWake = [&](Listener::Actors actors) {
        order.push_back("wake");
        EXPECT_THAT(std::vector(actors.begin(), actors.end()), ElementsAre(&roused));
    };
    // Both changes are made between steps and are reported by the next fetch. The ball that is
    // woken was created with a counter of 0 and has been asleep until now.
    dozing.putToSleep();
    roused.wakeUp();
    run(1);
    EXPECT_THAT(order, ElementsAre("trigger", "contact", "sleep", "wake"));
}

TEST_F(Scenes, KinematicTriggersMeetUnlessTheirPairIsIgnored) {
    PhActor& bullet = addKinematic({-2, 5, 0}, asTrigger(kUnitBall));
    PhShape& enemy = *addKinematic({0, 5, 0}, asTrigger(kUnitBox)).getShapes()[0];
    std::vector<PhTriggerStatus> events;
    listener.onTrigger = [&](PhShape&, PhShape&, PhTriggerStatus status) { events.push_back(status); };
    const auto flyThrough = [&] {
        // The ball and the box each reach 0.5 along x, so they overlap while x is between -1 and
        // 1. The bullet enters at -0.4, stays at 0.4 and has left at 1.2.
        for (const float x : {-2.0f, -1.2f, -0.4f, 0.4f, 1.2f, 2.0f}) {
            bullet.moveGlobalPosition({x, 5, 0});
            run(1);
        }
        run(3);
        bullet.setGlobalPosition({-2, 5, 0});
        // Hands the events over and empties the list for the next flight.
        return std::exchange(events, {});
    };
    using enum PhTriggerStatus;
    EXPECT_THAT(flyThrough(), ElementsAre(kEnter, kStay, kLeave));

    scene->setShapePairFlags(enemy, *bullet.getShapes()[0], PhContactPairFlag::kIgnorePair);
    EXPECT_THAT(flyThrough(), testing::IsEmpty());
    std::array<PhPairFlag, 2> pairs;
    // The array has room for two pairs, and the result says that one was filled in.
    ASSERT_EQ(scene->getPairFlagArray(pairs), 1u);
    EXPECT_THAT(pairs[0].shapes, testing::UnorderedElementsAre(&enemy, bullet.getShapes()[0]));
}

TEST_F(Scenes, QueriesFindPublicShapesByGroupAndFlag) {
    PhShape& near = *addStatic({3, 5, 0}, kUnitBox).getShapes()[0];
    PhShape& far = *addBody({6, 5, 0}, kUnitBall).getShapes()[0];
    far.setGroup(3);
    const PhRay ray{{0, 5, 0}, kAxisX};
    PhRaycastHit hit;
    // The far shape is passed as the last argument, yet the nearer one is still the answer.
    EXPECT_EQ(scene->raycastClosestShape(ray, hit, 10, {}, {}, &far), &near);
    EXPECT_EQ(hit.distance, 2.5f);
    // Bit 3 selects group 3, so the box in front no longer stops the ray.
    EXPECT_EQ(scene->raycastClosestShape(ray, hit, 10, {.groups = 1 << 3}), &far);
    EXPECT_THAT(hit.normal, IsNear(-kAxisX));
    near.setFlag(PhShapeFlag::kDisableRaycasting, true);
    // The near box is hidden from rays now, and a ray of length 5 ends before the ball, which
    // begins at x = 5.5.
    EXPECT_FALSE(scene->raycastAnyShape(ray, 5));

    std::array<PhShape*, 4> found{};
    // The flag that hides a shape from rays does not hide it from overlap queries.
    EXPECT_EQ(scene->overlapCapsuleShapes({{{3, 5, 0}, {6, 5, 0}}, 0.1f}, {found}), 2u);
    EXPECT_THAT(found, testing::IsSupersetOf({&near, &far}));
    // This flag takes a shape out of overlap queries too. The sphere begins at x = 5 and does not
    // reach the box, which ends at 3.5.
    far.setFlag(PhShapeFlag::kDisableSceneQueries, true);
    EXPECT_FALSE(scene->checkOverlapSphere({{6, 5, 0}, 1}));
}

TEST_F(Scenes, RaysAgainstBoundsHitWhatTheShapesLeaveEmpty) {
    PhShape* near = addBody({3, 5, 0}, kUnitBall).getShapes()[0];
    addStatic({6, 5, 0}, kUnitBall);
    // The ray passes 0.45 from the center in both y and z. That is within the bounds, which reach
    // 0.5, but 0.64 from the center and so outside the ball.
    const PhRay throughTheCorners{{0, 5.45f, 0.45f}, kAxisX};
    EXPECT_FALSE(scene->raycastAnyShape(throughTheCorners));
    EXPECT_EQ(scene->raycastAllBounds(throughTheCorners, listener), 2u);
    // The second bounds begin at x = 5.5, beyond the limit of 5.
    EXPECT_EQ(scene->raycastAllBounds(throughTheCorners, listener, 5), 1u);
    PhRaycastHit hit;
    EXPECT_EQ(scene->raycastClosestBounds(throughTheCorners, hit), near);
    EXPECT_FLOAT_EQ(hit.distance, 2.5f);
}

TEST_F(Scenes, CullingWarnsOfMoreThan32Planes) {
    EXPECT_EQ(scene->cullShapes(std::vector(33, PhPlane{kAxisY, -50}), {}), 1u);
    expectReport("PhScene::cullShapes: Results are undefined for more than 32 planes.", PhErrorCode::kWarning);
}

TEST_F(Scenes, MaterialIndicesAreReusedAndTheDefaultStays) {
    PhMaterial& ice = *scene->createMaterial({});
    PhMaterial& rubber = *scene->createMaterial({.restitution = 0.9f});
    // The three materials have the indices 0, 1 and 2. Releasing the middle one does not move the
    // last, and index 1 is given out again. The release of the default material has no effect, so
    // two are left.
    scene->releaseMaterial(ice);
    scene->releaseMaterial(*scene->getMaterialFromIndex(0));
    EXPECT_EQ(scene->getNbMaterials(), 2u);
    EXPECT_EQ(scene->getMaterialFromIndex(1), nullptr);
    EXPECT_EQ(scene->getMaterialFromIndex(2), &rubber);
    EXPECT_EQ(scene->createMaterial({})->getMaterialIndex(), 1);

    rubber.loadFromDesc({.restitution = 1.01f});
    expectFault("ApiMaterial::loadFromDesc: The material is not valid!", "restitution");
    // A refused descriptor changes nothing, and the earlier value stays.
    EXPECT_EQ(rubber.getRestitution(), 0.9f);
}

TEST_F(Scenes, ActiveTransformsAndDebugLinesDescribeTheLastStep) {
    SceneDescriptor desc = describeScene();
    desc.flags = PhSceneFlag::kActiveTransforms;
    scene = sdk.createScene(desc);
    // Starts asleep and does not move, so it must not be among the active transforms.
    addBody({5, 5, 0}, kUnitBall, {.wakeUpCounter = 0});
    PhActor& ball = addBody({0, 5, 0}, kUnitBall, {.angularVelocity = kAxisX, .flags = PhBodyFlag::kDrawDebug});
    ball.userData = this;
    sdk.setParameter(PhParameter::kVisualizeBodyAxes, 1.5f);
    run(1);
    ASSERT_EQ(scene->getActiveTransforms().size(), 1u);
    EXPECT_THAT(scene->getActiveTransforms()[0], testing::FieldsAre(&ball, this, ball.getGlobalPose()));

    // The overall scale has not been set yet, so nothing is drawn although the axes are turned on.
    EXPECT_TRUE(scene->getDebugRenderable()->lines.empty());
    sdk.setParameter(PhParameter::kVisualizationScale, 2);
    const std::span<const PhDebugLine> lines = scene->getDebugRenderable()->lines;
    ASSERT_EQ(lines.size(), 3u);
    // Lengths are multiplied by the overall scale: 1.5 * 2 = 3. The ball spins about x, so its own
    // x axis has not turned.
    EXPECT_THAT(lines[0].p1, IsNear(ball.getGlobalPosition() + kAxisX * 3));

    sdk.setParameter(PhParameter::kVisualizeBodyAxes, 0);
    sdk.setParameter(PhParameter::kVisualizeBodyLinearVelocity, 1);
    // The lines follow the new parameters without another step.
    EXPECT_THAT(scene->getDebugRenderable()->lines[0].p1,
                IsNear(ball.getGlobalPosition() + ball.getLinearVelocity() * 2));
}

TEST_F(Scenes, TheInertiaOfABoxIsDrawnAsThatBoxAndRedWhileItSleeps) {
    PhActor& box = addBody({0, 5, 0}, PhBoxShapeDesc({1, 2, 3}), {.mass = 7, .flags = PhBodyFlag::kDrawDebug});
    sdk.setParameter(PhParameter::kVisualizationScale, 1);
    sdk.setParameter(PhParameter::kVisualizeBodyInertia, 1);
    PhBounds3 drawn;
    // The start points alone are enough to span the drawn box. With half sizes of 1, 2 and 3
    // around y = 5, its upper corner is (1, 7, 3).
    for (const PhDebugLine& line : scene->getDebugRenderable()->lines) drawn.include(line.p0);
    EXPECT_THAT(drawn.max, IsNear({1, 7, 3}, 1e-3f));
    EXPECT_EQ(scene->getDebugRenderable()->lines[0].color, 0xFFFFFFFF);
    box.putToSleep();
    EXPECT_EQ(scene->getDebugRenderable()->lines[0].color, 0xFFFF0000);
}

TEST_F(Scenes, RefusalsNameTheCall) {
    PhActor& a = addBody({}, kUnitBall);
    PhShape& shape = *a.getShapes()[0];
    PhScene& other = *sdk.createScene(describeScene());
    // An actor that belongs to another scene, used below for calls that accept only their own.
    PhActor& foreign = *other.getActors()[0];
    expectRefusals({
        {[&] { scene->simulate(NAN); }, "Scene::simulate: The elapsed time must be non-negative!"},
        {[&] { scene->simulate(INFINITY); }, "Scene::simulate: The elapsed time must be finite!"},
        {[&] { sdk.createScene({})->fetchResults(PhSimulationStatus::kAllFinished, true); },
         "Scene::fetchResults: simulate() was not called or aborted"},
        {[&] { scene->setTiming(1, 1, PhTimeStepMethod::kInherit); },
         "Scene::setTiming: PH_TIMESTEP_INHERIT is only legal for compartments!"},
        {[&] { scene->pollForWork(PhThreadWait::kUntilShutdown); }, "pollForWork() called with an invalid wait type"},
        {[&] { scene->createMaterial({.staticFriction = -1}); },
         "Scene::createMaterial: The material is not valid! PhMaterialDesc::staticFriction must not be negative."},
        {[&] { scene->setGroupCollisionFlag(32, 0, false); },
         "Scene::setGroupCollisionFlag: invalid params! Groups must be <= 31!"},
        {[&] { scene->setDominanceGroupPair(1, 2, {0.5f, 1}); },
         "Scene::setDominanceGroupPair: invalid params! dominance must be one of (1,1), (1,0), or (0,1)!"},
        {[&] { scene->getShapePairFlags(shape, shape); },
         "Scene::getShapePairFlags: The two shape references must not reference the same shape."},
        {[&] { scene->setActorPairFlags(a, foreign, {}); },
         "Scene::setActorPairFlags: Actors must not be in different compartments/scenes."},
        {[&] { scene->raycastAnyShape({{}, kAxisX}, 0); },
         "Scene::raycastAnyShape: The maximum distance must be greater than zero!"},
    });

    // For this scene an actor of another one is as unknown as a released one, so the same message
    // appears.
    scene->releaseActor(foreign);
    expectReport("Scene::releaseActor: double deletion detected!", PhErrorCode::kInvalidOperation);
    sdk.releaseScene(other);
    // The first release succeeds; the second finds no such scene in the SDK and is reported.
    sdk.releaseScene(other);
    expectReport("PhysicsSDK::releaseScene: double deletion detected!", PhErrorCode::kInvalidOperation);
}

}  // namespace
}  // namespace ph::test
