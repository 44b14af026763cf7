/*
 * Stress tests of memory use and object lifetime in the physics SDK, run on the fixture's scene.
 * The first group counts allocations over repeated steps, records where blocks are requested, and
 * feeds bodies extreme numbers. The second calls back into the SDK from filter, contact-modify,
 * wake-up and query reports, and pins down which calls are refused there and which take effect.
 * The last drives a scene with seeded random changes, made between steps and from inside reports,
 * and looks up each reported pointer in the scene's own lists. Since the fixture demands an empty
 * log at the end, a test has to take the refusals it provokes.
 */
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using Memory = PhysicsTest;

// Builds twenty towers of three boxes and drives a large trigger through them until buffers have
// reached their full size. After that, the same motion must run without a single new allocation.
TEST_F(Memory, ASteadyStepAllocatesNothing) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    for (int i = 0; i < 60; ++i) {
        // Between equal faces, rounding would decide in which step a pair first has more contacts than ever.
        const PhBoxShapeDesc tapering(PhVec3(0.5f - 0.05f * (i % 3), 0.5f, 0.5f - 0.05f * (i % 3)));
        // Integer division picks the tower and the remainder the level: i = 7 gives x = 4 and
        // height 1.5, with horizontal half extents of 0.45. The huge wake-up counter keeps the
        // boxes awake, so each sweep meets the same amount of work.
        PhActor& box = addBody({i / 3 * 2.0f, 0.5f + i % 3, 0}, tapering, {.wakeUpCounter = kMaxFloat});
        box.setContactReportFlags({PhContactPairFlag::kTouch, PhContactPairFlag::kForces});
    }
    PhActor& sweeper = addKinematic({}, asTrigger(PhSphereShapeDesc(3)));
    const auto sweepBackAndForth = [&] {
        for (int step = 0; step < 80; ++step) {
            // The x coordinate runs from 40 down to 0 at step 40 and back up to 39 at step 79, so
            // trigger pairs are both found and lost along the whole row.
            sweeper.moveGlobalPosition({std::fabs(step - 40.0f), 1, 0});
            run(1);
        }
    };
    // Two sweeps go unmeasured. The first starts with a jump from x = 0 to 40, while the second
    // starts from 39, just as the measured one does.
    sweepBackAndForth();
    sweepBackAndForth();
    const int before = allocator.allocations;
    sweepBackAndForth();
    EXPECT_EQ(allocator.allocations, before);
}

TEST(Allocator, MayLearnWhereTheLowLevelBlocksComeFrom) {
    struct Tracker final : PhUserAllocatorDefault {
        // Notes the origin and then leaves the actual allocation to the default allocator, so the
        // SDK works as usual while it is watched.
        void* allocateDebug(size_t size, const char* file, int line, const char* className, PhMemoryTag tag) override {
            origins.push_back(std::string(className) + ' ' + file + ':' + std::to_string(line));
            return allocate(size, tag);
        }
        std::vector<std::string> origins;
    } tracker;
    PhPhysicsSDK& sdk = *PhysicsSDKCreate(kPhSdkVersion, &tracker);
    sdk.createScene({.flags = {}});
    sdk.release();
    // The tracker is a local of this test, so it must be replaced as the installed allocator
    // before it goes out of scope.
    installUserAllocator(nullptr);
    // Needed because the matcher below also accepts an empty list.
    EXPECT_FALSE(tracker.origins.empty());
    // The pattern must match the whole string. "LowLevel src/physics/a.cpp:12" would pass, but a
    // line number of 0 or another class name would not.
    EXPECT_THAT(tracker.origins, testing::Each(testing::MatchesRegex("LowLevel .*physics/.*:[1-9][0-9]*")));
}

TEST_F(Memory, BodiesWithSenselessNumbersDoNotDisturbTheRest) {
    // Stands 50 units away from the bodies broken below, so whatever moves it off its resting
    // place must have spread through the scene's shared state.
    const PhActor& bystander = addBody({50, 2, 0}, kUnitBox);
    std::vector<PhActor*> broken;
    for (const float value : {NAN, INFINITY, -kMaxFloat, 0.0f, -1.0f}) {
        PhActor& lost = *broken.emplace_back(&addBody({0, 1, 0}, kUnitBox));
        lost.setGlobalPosition(PhVec3(value));
        broken.emplace_back(&addBody({0, 1, 0}, PhCapsuleShapeDesc()))->setAngularVelocity(PhVec3(value));
        PhActor& crushed = *broken.emplace_back(&addKinematic({-50, -50, 0}, asTrigger(kUnitBox)));
        crushed.getShapes()[0]->is<PhBoxShape>()->setDimensions(PhVec3(value));
        crushed.moveGlobalPosition(PhVec3(value));
    }
    // Four calls for each of five values make twenty, of which six may report. Taking the log here
    // also means that a report from the later steps, the ray or the releases would fail the test
    // at its end.
    EXPECT_EQ(log.take().size(), 6u) << "what is not finite is refused";
    run(30);
    // The ray passes through the spot where the broken bodies were created. Its result does not
    // matter, only that the query copes with them.
    scene->raycastAnyShape({{0, 9, 0}, -kAxisY});
    // Releasing midway tests that nothing of the broken bodies lingers in the remaining 70 steps.
    // The 100 steps cover 2 seconds, ample for the bystander's fall of 1.55 units, which takes
    // about 0.56.
    for (PhActor* actor : broken) scene->releaseActor(*actor);
    run(70);
    EXPECT_THAT(bystander.getGlobalPosition(), IsNear({50, kRestHeight, 0}, 0.01f));
}

using Callbacks = PhysicsTest;

TEST_F(Callbacks, OfTheStepMayChangeSettingsButNotWhatTheSceneHolds) {
    scene->setUserActorPairFiltering(&listener);
    scene->setUserContactModify(&listener);
    PhActor& ball = addBody({0, kRestHeight, 0}, kUnitBall);
    ball.raiseActorFlag({PhActorFlag::kFilterActorPairs, PhActorFlag::kContactModification});

    int calls = 0;
    // Makes one permitted call, the damping, and eight forbidden ones. The damping must add no
    // report, or the list of exactly eight would not match.
    const auto meddle = [&] {
        ball.setLinearDamping(++calls);
        scene->createActor({.shapes = {&kUnitBox}});
        scene->releaseActor(ball);
        ball.createShape(kUnitBox);
        ball.releaseShape(*ball.getShapes()[0]);
        scene->forceBroadPhaseUpdate();
        scene->flushPending();
        sdk.releaseScene(*scene);
        sdk.release();
        EXPECT_EQ(log.take(), std::vector(8, Report{PhErrorCode::kInvalidOperation, kReentry}));
    };
    listener.onFilter = listener.onModify = meddle;
    scene->forceBroadPhaseUpdate();
    run(1);
    // Proves two things at once: that the callback ran exactly twice, and that the setting made in
    // the second run was kept.
    EXPECT_EQ(ball.getLinearDamping(), 2);
    // The ground and the ball. A third shape would mean that a refused creation had gone through,
    // and fewer that a refused release had.
    EXPECT_EQ(scene->getTotalNbShapes(), 2u);
}

TEST_F(Callbacks, CannotReleaseTheSceneOrTheSdkWhoseResultsTheyAreGiven) {
    int refusals = 0;
    const auto releaseAll = [&] {
        sdk.releaseScene(*scene);
        sdk.release();
        EXPECT_EQ(log.take(), std::vector(2, Report{PhErrorCode::kInvalidOperation, kReentry}));
        ++refusals;
    };
    addBody({0, 5, 0}, kUnitBall);
    listener.onWake = [&](Listener::Actors) { releaseAll(); };
    run(1);
    EXPECT_EQ(refusals, 1);

    // The listener sends ray hits and batches of shapes to this same function, so one assignment
    // serves all three queries.
    listener.onShapesFound = releaseAll;
    const PhPlane ceiling{kAxisY, -50};
    scene->raycastAllShapes({{0, 9, 0}, -kAxisY}, listener, 5);
    scene->overlapSphereShapes({{}, 1}, {.report = &listener});
    scene->cullShapes({&ceiling, 1}, {.report = &listener});
    // One refusal came from the wake-up, and the three queries must add one each.
    EXPECT_EQ(refusals, 4);
    EXPECT_EQ(sdk.getNbScenes(), 1u);
}

TEST_F(Callbacks, OfAQueryMayReleaseShapesThatWereStillToBeReported) {
    /// Leaves nothing but the first shape it is told of.
    struct Demolisher : PhUserRaycastReport, PhUserEntityReport<PhShape*> {
        bool reportHit(const PhRaycastHit& hit) override { return reportBatch({&hit.shape, 1}); }
        bool reportBatch(std::span<PhShape* const> shapes) override {
            PhScene& scene = shapes[0]->getActor().getScene();
            // Iterates over a copy, because releasing an actor changes the list that the scene
            // hands out.
            for (PhActor* actor : std::vector(scene.getActors().begin(), scene.getActors().end())) {
                if (actor != &shapes[0]->getActor()) scene.releaseActor(*actor);
            }
            // Carries out the releases at once, while the outer query is still under way. The
            // nested query has neither buffer nor report, so it only counts and cannot call this
            // object again.
            scene.flushPending();
            EXPECT_EQ(scene.overlapSphereShapes({{}, 100}, {}), 1u);
            return true;
        }
    } demolisher;

    // Room for a single shape makes the queries report after the first find, with the other shapes
    // still outstanding.
    PhShape* buffer[1];
    const PhShapeResults results{buffer, &demolisher};
    const PhPlane ceiling{kAxisY, -50};
    const std::function<uint32_t()> queries[] = {
        [&] { return scene->raycastAllShapes({{-5, 2, 0}, kAxisX}, demolisher); },
        [&] { return scene->overlapSphereShapes({{}, 100}, results); },
        [&] { return scene->cullShapes({&ceiling, 1}, results); }};
    // The survivor of one round stays for the next, which therefore starts with 21 boxes. Each
    // query must still count just the one shape that it reported before the rest were released.
    for (const auto& query : queries) {
        for (int i = 0; i < 20; ++i) addStatic({i * 2.0f, 2, 0}, kUnitBox);
        EXPECT_EQ(query(), 1u);
    }
}

/// Creates, changes and releases things at random, between steps and inside every kind of report, and checks that no
/// report ever hands out something that is gone.
class Churn : public PhysicsTest, public testing::WithParamInterface<uint32_t> {
protected:
    // Creates an actor while there are fewer than 30, and otherwise alters or releases one, so the
    // number hovers around 30. Index 0 is skipped to keep the ground: with 30 actors the choice
    // falls on 1 to 29. Four of the eight draws change a shape.
    void changeSomething() {
        const std::span<PhActor* const> actors = scene->getActors();
        if (actors.size() < 30) return createActor();
        PhActor& actor = *actors[1 + random.below(actors.size() - 1)];
        switch (random.below(8)) {
            case 0: return scene->releaseActor(actor);
            case 1: return scene->flushPending();
            case 2:
                if (actor.getNbShapes() < 4) actor.createShape(*randomShape());
                return;
            case 3: return actor.isDynamic() ? changeBody(actor) : scene->forceBroadPhaseUpdate();
            default:
                if (actor.getNbShapes() != 0) changeShape(actor, *actor.getShapes()[random.below(actor.getNbShapes())]);
        }
    }

    // Only compares addresses and never follows the pointer, so it can be asked about an actor
    // that is already gone. Demanding exactly one match also catches duplicates in the list.
    bool isAlive(const PhActor* actor) const { return std::ranges::count(scene->getActors(), actor) == 1; }

    // Searches from the living actors down to their shapes, since asking a released shape for its
    // actor would read freed memory.
    bool isAlive(const PhShape* shape) const {
        const auto owns = [shape](const PhActor* actor) { return std::ranges::count(actor->getShapes(), shape) == 1; };
        return std::ranges::any_of(scene->getActors(), owns);
    }

    // The test parameter is the seed, so a failing sequence can be repeated by running that one
    // instance.
    RandomGeometry random{2.5f, GetParam()};

private:
    std::unique_ptr<PhShapeDesc> randomShape() {
        std::unique_ptr<PhShapeDesc> desc;
        switch (random.below(3)) {
            case 0: desc = std::make_unique<PhBoxShapeDesc>(random.vector(0.2f, 0.8f)); break;
            case 1: desc = std::make_unique<PhSphereShapeDesc>(random.between(0.2f, 0.8f)); break;
            default: desc = std::make_unique<PhCapsuleShapeDesc>(0.3f, random.between(0.1f, 1.5f));
        }
        desc->localPose = {random.rotation(), random.vector(-0.3f, 0.3f)};
        desc->shapeFlags.set(PhShapeFlag::kTrigger, random.below(4) == 0);
        return desc;
    }

    void createActor() {
        const std::unique_ptr<PhShapeDesc> shape = randomShape();
        // About one actor in five is created without this body and is therefore static.
        const BodyDescriptor body{.massSpaceInertia = PhVec3(0.3f), .mass = 1, .contactReportThreshold = 0.3f};
        scene->createActor({.globalPose = {random.rotation(), random.point() + kAxisY * 2},
                            .body = random.below(5) == 0 ? nullptr : &body,
                            .flags = random.below(4) == 0 ? PhActorFlag::kPerPointFriction : PhActorFlags(),
                            .contactReportFlags = PhContactPairFlag::kAnyReport,
                            .shapes = {shape.get()}});
    }

    void changeBody(PhActor& actor) {
        // Decides between the calls that suit each kind of body: kinematic ones are moved to a
        // target, the others get an impulse, and the last case switches from one kind to the
        // other.
        const bool kinematic = actor.readBodyFlag(PhBodyFlag::kKinematic);
        switch (random.below(4)) {
            case 0: return actor.putToSleep();
            case 1: return actor.setGlobalPosition(random.point() + kAxisY * 2);
            case 2:
                return kinematic ? actor.moveGlobalPosition(actor.getGlobalPosition() + random.vector(-0.1f, 0.1f))
                                 : actor.addForce(random.vector(-2, 2), PhForceMode::kImpulse);
            default:
                return kinematic ? actor.clearBodyFlag(PhBodyFlag::kKinematic)
                                 : actor.raiseBodyFlag(PhBodyFlag::kKinematic);
        }
    }

    void changeShape(PhActor& actor, PhShape& shape) {
        switch (random.below(5)) {
            case 0: return shape.setFlag(PhShapeFlag::kTrigger, random.below(3) == 0);
            case 1: return shape.setLocalPosition(random.vector(-0.3f, 0.3f));
            case 2: return shape.setFlag(PhShapeFlag::kDisableCollision, random.below(4) == 0);
            case 3: {
                // May pick the ground as well, as index 0 is not skipped here.
                const PhActor& other = *scene->getActors()[random.below(scene->getNbActors())];
                if (&other != &actor && other.getNbShapes() != 0)
                    scene->setShapePairFlags(shape, *other.getShapes()[0], PhContactPairFlag::kIgnorePair);
                return;
            }
            default:
                // A static actor keeps its last shape, whereas a dynamic one may lose them all.
                // That is why shapes are counted before one is picked elsewhere.
                if (actor.isDynamic() || actor.getNbShapes() > 1) actor.releaseShape(shape);
        }
    }
};

TEST_P(Churn, NeverReportsWhatIsGone) {
    int reports = 0;
    const auto meddle = [&] {
        ++reports;
        // About one report in twelve makes a change, so that most reports of a step still get
        // through.
        if (random.below(12) == 0) changeSomething();
    };
    listener.onTrigger = [&](PhShape& trigger, PhShape& other, PhTriggerStatus) {
        ASSERT_TRUE(isAlive(&trigger) && isAlive(&other));
        meddle();
    };
    listener.onContact = [&](const PhContactPair& pair, PhContactPairFlags) {
        for (const int side : {0, 1}) {
            // A pair may name an actor that has been released, provided that it is marked as
            // deleted. The same goes for the shapes in the stream.
            ASSERT_TRUE(pair.actorDeleted[side] || isAlive(pair.actors[side]));
            for (ContactStreamIterator stream(pair.stream); stream.nextPair();)
                ASSERT_TRUE(stream.isDeletedShape(side) || isAlive(stream.getShape(side)));
        }
        // Comes after all checks, because the change may release the very actors and shapes of
        // this pair.
        meddle();
    };
    listener.onSleep = listener.onWake = [&](Listener::Actors actors) {
        for (const PhActor* actor : actors) ASSERT_TRUE(isAlive(actor));
        changeSomething();
    };

    scene->setTiming(kDt, 3, PhTimeStepMethod::kFixed);
    // A failed assertion in a callback only leaves that callback, so the loop has to look for
    // failures itself.
    for (int step = 0; step < 600 && !HasFailure(); ++step) {
        for (uint32_t i = random.below(4); i > 0; --i) changeSomething();
        // Up to three fixed substeps fit in one call: 0.05 holds two of 0.02 and a remainder, and
        // a value near 0 may hold none.
        run(1, random.between(0, 3 * kDt));
        PhRaycastHit hit;
        if (const PhShape* shape = scene->raycastClosestShape(random.ray(), hit)) {
            ASSERT_TRUE(isAlive(shape));
        }
    }
    // Guards against a run that passes because hardly anything was reported. Only trigger and
    // contact reports are counted.
    EXPECT_GT(reports, 1000);
    for (const PhActor* actor : scene->getActors()) EXPECT_TRUE(actor->getGlobalPose().isFinite());
}

// The end of the range is excluded, so the seeds are 1 to 6.
INSTANTIATE_TEST_SUITE_P(Seeds, Churn, testing::Range(1u, 7u));

}  // namespace
}  // namespace ph::test
