/*
 * Tests the SDK and whole scenes from the outside: parameter limits, the context limit, task
 * scheduling, random changes and two sums of the core scene. Most tests build a CoreWorld, add
 * actors, advance it with run(calls, substeps) and compare what can then be read back. The random
 * test works through Churn, which changes the scene both between steps and inside report
 * callbacks. It sets the public core pointers to null before it releases the core objects, so a
 * null core is the record of what is gone, and the callbacks check reports against it.
 */
#include <random>
#include <set>

#include "tests/physics/scene/CoreWorld.h"
#include "tests/physics/support/CountingAllocator.h"
#include "tests/physics/support/ReportLog.h"

namespace ph {
namespace {

// The rows share one SDK and run in order. A row whose value equals its result must be accepted
// without a report. In the others the set must fail, leave one report and read back as the result:
// parameter 4 refuses 1 and still reads -2, then takes -0.5. NAN equals nothing, so its row counts
// as a refusal by the same comparison.
TEST(Parameters, RefuseValuesOutsideTheirRange) {
    test::LoggingFoundation log;
    PhysicsSDK sdk;
    struct Case {
        uint32_t id;
        float value;
        float result;
    };
    for (const auto [id, value, result] : {Case{69, 2, 1},
                                           {69, 0, 0},
                                           {4, 1, -2},
                                           {4, -0.5f, -0.5f},
                                           {78, 926, 925},
                                           {97, 0, 0.001f},
                                           {15, -7, -7},
                                           {1, NAN, 0.025f},
                                           {103, 1, 0}}) {
        const auto parameter = static_cast<PhParameter>(id);
        EXPECT_EQ(sdk.setParameter(parameter, value), value == result) << id;
        EXPECT_EQ(log.take().size(), value == result ? 0u : 1u) << id;
        EXPECT_EQ(sdk.getParameter(parameter), result) << id;
    }
}

TEST(Parameters, ReachALiveScene) {
    // The ball meets the ground at speed 1 with restitution 1. A threshold of -2 makes that too
    // slow to bounce, so it stops; with -0.5 it is fast enough and leaves at speed 1. The
    // threshold is set after the first run, so the scene has to notice a change made during its
    // life.
    for (const auto& [threshold, speedAfter] : {std::pair{-2.0f, 0.0f}, {-0.5f, 1.0f}}) {
        CoreWorld world({.defaultMaterial = {.restitution = 1}});
        world.addGround();
        world.run();
        world.sdk.setParameter(PhParameter::kBounceThreshold, threshold);
        Body& ball = world.addBody({0, 0.6f, 0}, {kUnitBall}).body();
        ball.setLinearVelocity({0, -1, 0});
        world.run(15);
        EXPECT_NEAR(ball.getLinearVelocity().y, speedAfter, 0.01f);
    }
}

TEST(Scene, CreationFailsOnceAllContextsAreTaken) {
    test::LoggingFoundation log;
    PhysicsSDK sdk;
    std::vector<std::unique_ptr<Scene>> scenes(kDynMaxContexts);
    for (auto& scene : scenes) scene = sdk.createScene({});
    EXPECT_EQ(sdk.createScene({}), nullptr);
    EXPECT_THAT(log.take(),
                testing::ElementsAre(test::Report{PhErrorCode::kInvalidParameter,
                                                  "Failed to create context; context number limit exceeded?"}));
    // Destroying one scene must give its context back, so that the next creation succeeds again.
    scenes.pop_back();
    EXPECT_NE(sdk.createScene({}), nullptr);
}

// Collects the tasks and runs them from the back, the reverse of the order in which they came. The
// set holds task addresses, so it grows only when a task object appears that was not seen before.
TEST(Scene, ASchedulerChangesNoResultWhateverOrderItRunsTasksIn) {
    struct ReverseScheduler : PhUserScheduler {
        std::vector<PhTask*> tasks;
        std::set<const PhTask*> known;
        size_t tasksRun = 0;
        void addTask(PhTask& task) override {
            tasks.push_back(&task);
            known.insert(&task);
        }
        void addBackgroundTask(PhTask&) override { ADD_FAILURE(); }
        void waitTasksComplete() override {
            for (; !tasks.empty(); tasks.pop_back(), ++tasksRun) tasks.back()->execute();
        }
    } scheduler;

    const auto simulate = [](PhUserScheduler* taskScheduler) {
        CoreWorld world({.gravity = {0, -kGravity, 0}, .scheduler = taskScheduler, .solverBatchSize = 4});
        world.addGround();
        // Builds four layers of 25 boxes. Box 30 lies in column 5 of layer 1, at x = 5 * 2 + 30 *
        // 0.004 = 10.12 and y = 1 + 1.2 = 2.2. The small shift puts each layer 0.1 beside the one
        // below, so the boxes do not land squarely.
        for (int i = 0; i < 100; ++i) world.addBody({i % 25 * 2 + i * 0.004f, 1 + i / 25 * 1.2f, 0}, {kUnitBox});
        world.run(60);
        std::vector<PhPose> poses;
        // Starts at 1 because the ground was added first and has no body to ask.
        for (size_t i = 1; i < world.actors.size(); ++i) poses.push_back(world.actors[i].body().getGlobalPose());
        return poses;
    };
    // Compares the poses exactly, so even a rounding difference caused by the task order fails the
    // test. The count of tasks below shows that the scheduler really was used.
    EXPECT_TRUE(simulate(nullptr) == simulate(&scheduler));
    EXPECT_GT(scheduler.tasksRun, 100u);
    EXPECT_LT(scheduler.known.size(), scheduler.tasksRun / 10) << "Each step takes new ones.";
}

/// Changes a scene at random, also from inside its reports, and checks that no report names something that is gone.
class Churn {
public:
    explicit Churn(uint32_t seed) : random(seed) {
        world.addGround();
        world.scene->getPairFilter().setActorGroupPairFlags(0, 0, PhContactPairFlag::kAnyReport);
        // Both shapes must still be alive here, even if an earlier callback of the same step
        // released something.
        world.onTrigger = [this](PhShape& trigger, PhShape& other) {
            EXPECT_TRUE(trigger.core != nullptr && other.core != nullptr);
            if (roll(100) == 0) change();
        };
        world.onContact = [this](const PhContactPair& pair) {
            for (const int side : {0, 1}) {
                // Unlike a trigger report, a contact report may name a deleted actor or shape, but
                // its deletion mark has to agree with the core pointer.
                EXPECT_EQ(pair.actorDeleted[side], pair.actors[side]->core == nullptr);
                for (ContactStreamIterator it(pair.stream); it.nextPair();) {
                    EXPECT_EQ(it.isDeletedShape(side), it.getShape(side)->core == nullptr);
                }
            }
            if (roll(100) == 0) change();
        };
    }

    void step() {
        for (int i = 0; i < 3; ++i) change();
        // Zero substeps is a possible roll, so changes also pile up over calls that simulate
        // nothing.
        world.run(1, roll(3));
    }

private:
    uint32_t roll(size_t count) { return static_cast<uint32_t>(random() % count); }
    // Keeps positions within 0 to 3.9 by 0 to 2.9 by 0 to 3.9, a space so small that 25 actors
    // keep touching.
    PhVec3 somewhere() { return PhVec3(roll(40), roll(30), roll(40)) * 0.1f; }

    CoreShapeDesc someShape() {
        const CoreShapeDesc kinds[] = {{kUnitBall}, {kUnitBox}, {CapsuleGeometry{0.3f, 1}}};
        CoreShapeDesc shape = kinds[roll(3)];
        shape.flags.set(PhShapeFlag::kTrigger, roll(4) == 0);
        return shape;
    }

    // Only adds actors until 25 are alive, one in eight of them static. After that it picks one of
    // nine changes, and a release brings the count to 24, so the next call fills the gap.
    void change() {
        constexpr size_t kPopulation = 25;
        if (alive.size() < kPopulation) {
            alive.push_back(roll(8) == 0 ? &world.addStatic(someShape()) : &world.addBody(somewhere(), someShape()));
            return;
        }
        PhActor& actor = *alive[roll(alive.size())];
        Body* body = actor.core->getBody();
        PhShape* shape = actor.core->getNbShapes() != 0 ? actor.core->getPublicShapes().front() : nullptr;
        switch (roll(9)) {
            case 0: return release(actor);
            case 1: return void(world.addShape(actor, someShape()));
            // The pointer is cleared before the release begins, so a report raised during the
            // release already finds it null.
            case 2: return shape != nullptr ? std::exchange(shape->core, nullptr)->release() : void();
            case 3: return shape != nullptr ? shape->core->setFlags(someShape().flags) : void();
            case 4: return body != nullptr ? body->setKinematic(roll(3) == 0) : void();
            case 5: return body != nullptr ? body->setGlobalPosition(somewhere()) : void();
            case 6: return body != nullptr ? body->setWakeCounter(roll(2) == 0 ? -1 : 1) : void();
            case 7: return world.scene->flushBroadPhase();
            default: return world.scene->releaseDeferred();
        }
    }

    void release(PhActor& actor) {
        // The shapes are reached through the actor's core, so they must be cleared before that
        // pointer is given up.
        for (PhShape* shape : actor.core->getPublicShapes()) shape->core = nullptr;
        std::exchange(actor.core, nullptr)->release();
        std::erase(alive, &actor);
    }

    std::mt19937 random;
    CoreWorld world;
    std::vector<PhActor*> alive;
};

TEST(Scene, SurvivesRandomChangesAndGivesAllMemoryBack) {
    for (uint32_t seed = 0; seed < 4; ++seed) {
        test::CountingAllocator allocator;
        test::LoggingFoundation log(&allocator);
        const int blocksBefore = allocator.liveBlocks;
        DynInit({});
        {
            // The inner scope destroys the world before DynShutdown, so a block still counted
            // afterwards is a leak. The seeds are fixed, which makes a failing run repeatable.
            Churn churn(seed);
            for (int step = 0; step < 1000; ++step) churn.step();
        }
        DynShutdown();
        EXPECT_THAT(log.take(), testing::IsEmpty());
        EXPECT_EQ(allocator.liveBlocks, blocksBefore);
    }
}

TEST(CoreScene, CountsItsSubstepsAndTheirTime) {
    CoreWorld world;
    world.run(3, 2);
    EXPECT_EQ(world.scene->getTotalSubsteps(), 6u);
    EXPECT_NEAR(world.scene->getSimulatedTime(), 6 * kDt, 1e-6);
}

// The sphere covers y from -1 to 1. The capsule, centred at 5, reaches 1 + 1 either way and covers
// 3 to 7. Together they span -1 to 7, which gives centre 3 and radius 4.
TEST(CoreScene, AnActorsSphereIsJustLargeEnoughForAllItsShapes) {
    CoreWorld world;
    PhActor& actor = world.addBody({10, 0, 0}, {.geometry = SphereGeometry{1}});
    world.addShape(actor, {.geometry = CapsuleGeometry{1, 2}, .localPose = {.p = {0, 5, 0}}});
    const PhSphere sphere = actor.core->getWorldSphere();
    EXPECT_NEAR(distance(sphere.center, PhVec3(10, 3, 0)), 0, 1e-4f);
    EXPECT_NEAR(sphere.radius, 4, 1e-3f);
}

}  // namespace
}  // namespace ph
