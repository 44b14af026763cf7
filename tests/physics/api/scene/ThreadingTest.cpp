/*
 * Steps equal scenes with different flags, worker counts and schedulers, and compares the final
 * poses bit for bit with those of a plain single-threaded run. Further tests stop a step at a
 * known point, by a query lock or by a filter callback that waits, to see what other calls do
 * meanwhile. The last group drives ApiDefaultScheduler without a scene, using small tasks that
 * record their order, wait for each other or pretend to be held up. Where threads meet, the order
 * of calls matters: a blocked step must be let go before its results are waited for.
 */
#include <latch>
#include <thread>

#include "physics/api/impl/threads/ApiDefaultScheduler.h"
#include "physics/foundation/threads/Thread.h"
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

class Threading : public PhysicsTest {
protected:
    /// Drops a heap of bodies in a new scene and returns where they are after a while.
    std::vector<PhMat34> simulateHeap(PhSceneFlags flags, uint32_t workers, bool shutDownWorkers = false,
                                      PhUserScheduler* scheduler = nullptr) {
        SceneDescriptor desc = describeScene();
        desc.customScheduler = scheduler;
        desc.flags = flags;
        desc.internalThreadCount = workers;
        // Half of the workers, rounded down: 3 or 2 workers bring one background thread, 0 bring
        // none.
        desc.backgroundThreadCount = workers / 2;
        desc.solverBatchSize = 4;
        scene = sdk.createScene(desc);
        // The workers go before the first step, so a scene that was set up for parallel steps has
        // to do the whole simulation without them.
        if (shutDownWorkers) scene->shutdownWorkerThreads();

        // The same seed in each call makes the heaps equal at the start; without that the poses
        // could not be compared.
        RandomGeometry random(6);
        for (int i = 0; i < 150; ++i) {
            // The cast gives both branches the common base type, which two different descriptor
            // types would not find by themselves. Odd numbers become boxes, even ones balls.
            const PhShapeDesc& shape = i % 2 ? static_cast<const PhShapeDesc&>(kUnitBox) : kUnitBall;
            addBody(random.point() + kAxisY * 7, shape).setGlobalOrientation(random.rotation());
        }
        run(100);
        std::vector<PhMat34> poses;
        // The poses are copied out in the scene's own order before the scene and its actors are
        // released, so the comparison also covers the order of the actors.
        for (const PhActor* actor : scene->getActors()) poses.push_back(actor->getGlobalPose());
        sdk.releaseScene(*scene);
        return poses;
    }
};

TEST_F(Threading, NoWayOfSteppingChangesABitOfTheResult) {
    using enum PhSceneFlag;
    const std::vector<PhMat34> expected = simulateHeap({}, 0);
    // The plain run must first repeat itself, or the comparisons below would say nothing about
    // threads.
    EXPECT_EQ(simulateHeap({}, 0), expected);
    EXPECT_EQ(simulateHeap(kSimulationThread, 0), expected);
    EXPECT_EQ(simulateHeap({kSimulationThread, kParallelStep, kNoStepMutex}, 3), expected);
    EXPECT_EQ(simulateHeap(kParallelStep, 2, true), expected);
}

TEST_F(Threading, WorkersThatShareALongStepChangeNoBitEither) {
    const auto simulateCrowd = [this](uint32_t workers) {
        SceneDescriptor desc = describeScene();
        desc.flags = PhSceneFlag::kParallelStep;
        desc.internalThreadCount = workers;
        scene = sdk.createScene(desc);
        int touches = 0;
        // Counts the calls of the contact callback; the count is part of the result that is
        // compared.
        listener.onContact = [&](auto&&...) { ++touches; };
        std::vector<PhActor*> pushers;
        // Four layers of 20 by 20 boxes, 1.2 apart, so with a gap of 0.2. Box 845 stands in layer
        // 2 at (6, 2.5, 2.4).
        for (int i = 0; i < 1600; ++i) {
            const PhVec3 place(1.2f * (i % 20), 0.5f + i / 400, 1.2f * (i / 20 % 20));
            // Where most bodies concern only themselves, these few also concern the scene.
            if (i % 90 == 0) {
                // These are 18 boxes, number 0 to 1530 in steps of 90.
                pushers.push_back(&addKinematic(place, kUnitBox));
            } else {
                // Numbers divisible by 50 may not turn about y, except those that are pushers
                // already, such as 450.
                addBody(place, kUnitBox, {.flags = i % 50 ? PhBodyFlags() : PhBodyFlag::kFrozenRotationY})
                    .setContactReportFlags(PhContactPairFlag::kStartTouch);
            }
        }
        for (int step = 0; step < 60; ++step) {
            // Each pusher moves 1.2 in 60 steps, one whole place in its row, and closes the gap of
            // 0.2 to its neighbour after about ten.
            for (PhActor* pusher : pushers) pusher->moveGlobalPosition(pusher->getGlobalPosition() + kAxisX * 0.02f);
            run(1);
        }
        std::vector<PhMat34> poses;
        for (const PhActor* actor : scene->getActors()) poses.push_back(actor->getGlobalPose());
        sdk.releaseScene(*scene);
        // Guards against a crowd that hardly touches, whose results would agree too easily.
        EXPECT_GT(touches, 1000);
        return std::pair(poses, touches);
    };
    EXPECT_EQ(simulateCrowd(3), simulateCrowd(0));
}

/// Runs each batch of tasks when it is waited for, last one first.
struct BackwardsScheduler final : PhUserScheduler {
    // Only the pointer is kept, so a task must live until the batch has been waited for.
    void addTask(PhTask& task) override { tasks.push_back(&task); }
    // Background work is done at once by the thread that adds it, and so takes no part in the
    // reversed order.
    void addBackgroundTask(PhTask& task) override { task.execute(); }

    void waitTasksComplete() override {
        largestBatch = std::max(largestBatch, tasks.size());
        // Taking tasks from the back reverses the order in which they were added. The list is
        // empty afterwards and ready for the next batch.
        for (; !tasks.empty(); tasks.pop_back()) tasks.back()->execute();
    }

    std::vector<PhTask*> tasks;
    size_t largestBatch = 0;
};

TEST_F(Threading, ACustomSchedulerGetsTheWorkAndItsOrderChangesNothing) {
    BackwardsScheduler scheduler;
    EXPECT_EQ(simulateHeap(PhSceneFlag::kParallelStep, 0, false, &scheduler), simulateHeap({}, 0));
    // A batch of one has no order to reverse, so at least one must have been larger.
    EXPECT_GT(scheduler.largestBatch, 1u);
}

TEST_F(Threading, AUserThreadMayServeAStepUntilItEnds) {
    SceneDescriptor desc = describeScene();
    desc.flags = {PhSceneFlag::kSimulationThread, PhSceneFlag::kParallelStep};
    desc.solverBatchSize = 1;
    scene = sdk.createScene(desc);
    for (int i = 0; i < 50; ++i) addBody({2.0f * i, 9, 0}, kUnitBox);

    for (int step = 0; step < 10; ++step) {
        // The helper may reach its first poll before simulate() has begun the step, so the reset
        // comes ahead of both.
        scene->resetPollForWork();
        // Declared inside the loop, the thread is joined at the end of each round, before the next
        // reset, and also when the assertion below leaves the test early.
        const std::jthread helper([this] {
            PhThreadPollResult result = PhThreadPollResult::kDidWork;
            while (result == PhThreadPollResult::kDidWork) result = scene->pollForWork(PhThreadWait::kUntilStepEnds);
            EXPECT_EQ(result, PhThreadPollResult::kStepEnded);
        });
        scene->simulate(kDt);
        // So may the one that waits for the results.
        while (scene->pollForWork(PhThreadWait::kUntilStepEnds) == PhThreadPollResult::kDidWork) {
        }
        ASSERT_TRUE(scene->fetchResults(PhSimulationStatus::kAllFinished, true));
    }
    // The first actor came with the scene and is no box. The boxes are 2 apart and 9 up, so in ten
    // steps they touch nothing, and each step adds gravity times kDt to their speed.
    for (const PhActor* box : scene->getActors().subspan(1))
        EXPECT_NEAR(box->getLinearVelocity().y, -kGravity * 10 * kDt, 1e-4f);
}

TEST_F(Threading, NoSubstepStartsWhileQueriesAreLocked) {
    SceneDescriptor desc = describeScene();
    desc.flags = PhSceneFlag::kSimulationThread;
    desc.userActorPairFiltering = &listener;
    scene = sdk.createScene(desc);
    // The box rests on the ground, so a step that runs has a pair to filter and thereby sets the
    // flag.
    addBody({0, kRestHeight, 0}, kUnitBox).raiseActorFlag(PhActorFlag::kFilterActorPairs);
    // Atomic, because the filter may be called on the simulation thread while the test reads the
    // flag.
    std::atomic<bool> stepped = false;
    listener.onFilter = [&] { stepped = true; };

    scene->lockQueries();
    // The step is requested but held back by the lock. The loop below waits until the scene counts
    // as being stepped, so that the raycast really falls into that time.
    scene->simulate(kDt);
    while (scene->isWritable()) std::this_thread::yield();
    EXPECT_TRUE(scene->raycastAnyShape({{0, 5, 0}, -kAxisY}));
    EXPECT_FALSE(stepped);
    // Must come before the blocking fetchResults(), which would otherwise wait for a step that
    // cannot start.
    scene->unlockQueries();
    EXPECT_TRUE(scene->fetchResults(PhSimulationStatus::kAllFinished, true));
    EXPECT_TRUE(stepped);
}

/// Holds a step in the middle until it is let go.
struct StepBlocker final : PhUserActorPairFiltering {
    void filterActorPairs(std::span<PhActorPairFilter>) override {
        // Each latch counts down from 1 and cannot be reset, so one blocker serves a single call
        // of the filter and a single step.
        entered.count_down();
        released.wait();
    }

    std::latch entered{1};
    std::latch released{1};
};

TEST_F(Threading, ChangesDuringAStepOnAnotherThreadAreSkippedAndReportsStayOnTheCaller) {
    // Keeps hold of the fixture's first scene, since the member is about to point to the new one.
    PhScene& idleScene = *scene;
    StepBlocker blocker;
    SceneDescriptor desc = describeScene();
    desc.flags = PhSceneFlag::kSimulationThread;
    desc.userActorPairFiltering = &blocker;
    scene = sdk.createScene(desc);
    PhActor& box = addBody({0, kRestHeight, 0}, kUnitBox);
    box.raiseActorFlag(PhActorFlag::kFilterActorPairs);
    box.setContactReportFlags(PhContactPairFlag::kStartTouch);
    std::thread::id reportingThread;
    listener.onContact = [&](auto&&...) { reportingThread = std::this_thread::get_id(); };

    scene->simulate(kDt);
    // From here until the release below, the step stands still inside the filter, so each refusal
    // is certain and not a matter of timing.
    blocker.entered.wait();
    const auto expectSkipped = [this](const std::string& operation) {
        expectReport(
            "PhysicsSDK: " + operation + ": WriteLock is still acquired. Procedure call skipped to avoid a deadlock!",
            PhErrorCode::kInvalidOperation);
    };
    EXPECT_FALSE(scene->isWritable());
    // Without the blocking argument this returns at once, and false, as the step is not done.
    EXPECT_FALSE(scene->fetchResults(PhSimulationStatus::kAllFinished));
    scene->setGravity({});
    expectSkipped("setGravity");
    EXPECT_EQ(scene->readProfileData(true), nullptr);
    expectSkipped("readProfileData");
    box.setMass(5);
    expectSkipped("setMass");
    box.getShapes()[0]->is<PhBoxShape>()->setDimensions({});
    expectSkipped("setDimensions");
    scene->getMaterialFromIndex(0)->setRestitution(1);
    expectSkipped("setRestitution");
    // The parameter belongs to the SDK and not to a scene, yet one scene in a step is enough to
    // have it refused.
    EXPECT_FALSE(sdk.setParameter(PhParameter::kSkinWidth, 1));
    expectSkipped("setParameter");
    // The idle scene stays writable, even when asked from a third thread: the lock is that of one
    // scene.
    std::jthread([&idleScene] { EXPECT_TRUE(idleScene.isWritable()); }).join();

    // A blocking fetch before this line would never return.
    blocker.released.count_down();
    EXPECT_TRUE(scene->fetchResults(PhSimulationStatus::kAllFinished, true));
    // The step ran on another thread, but its contacts are reported inside fetchResults(), by the
    // thread that called it.
    EXPECT_EQ(reportingThread, std::this_thread::get_id());
    // The skipped calls left no trace: gravity and mass are as they were.
    EXPECT_EQ(scene->getGravity().y, -kGravity);
    EXPECT_EQ(box.getMass(), 1);
}

TEST_F(Threading, TheSdkCanGoWhileAStepIsPending) {
    SceneDescriptor desc = describeScene();
    desc.flags = {PhSceneFlag::kSimulationThread, PhSceneFlag::kParallelStep};
    desc.internalThreadCount = 2;
    scene = sdk.createScene(desc);
    scene->createMaterial({});
    addStatic({}, asTrigger(PhSphereShapeDesc(20)));
    // Boxes of width 1 placed 0.3 apart overlap their neighbours, so the pending step has many
    // contacts and trigger pairs to deal with.
    for (int i = 0; i < 100; ++i)
        addBody({0.3f * i, 0.5f, 0}, kUnitBox).setContactReportFlags(PhContactPairFlag::kTouch);
    run(1);
    // No fetchResults() follows on purpose: what tears the fixture down meets a step that may
    // still be running.
    scene->simulate(kDt);
}

struct NumberedTask final : PhTask {
    NumberedTask(int number, std::vector<int>& log) : number(number), log(log) {}
    void execute() override { log.push_back(number); }

    int number;
    // Shared by the tasks and not locked, so they must run one after another.
    std::vector<int>& log;
};

// Spins instead of sleeping, so that the thread keeps its processor busy as real work would.
void workFor(std::chrono::microseconds time) {
    const auto end = PhThreadTime() + time;
    while (PhThreadTime() < end) {
    }
}

/// Takes a while, and waits until all of its kind are running, but not for ever.
struct MeetingTask final : PhTask {
    explicit MeetingTask(std::atomic<int>& missing) : missing(missing) {}
    void execute() override {
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(30);
        // Makes the step a long one before the meeting begins, even for a single task, which has
        // nobody to wait for.
        workFor(std::chrono::milliseconds(1));
        // Each task takes itself off the count, then yields until the count is 0 or 30 seconds
        // have passed. If a worker never comes, the test fails instead of hanging.
        for (--missing; missing != 0 && std::chrono::steady_clock::now() < deadline;) std::this_thread::yield();
        hasMetAll = missing == 0;
    }

    std::atomic<int>& missing;
    bool hasMetAll = false;
};

TEST(DefaultScheduler, WakesItsWorkersForStepsThatAreLong) {
    if (PhCountProcessors() < 3) GTEST_SKIP() << "needs a processor for each worker";
    // Two workers and the waiting thread make three, so the round with three tasks succeeds only
    // if both workers wake up.
    ApiDefaultScheduler scheduler(2, 0);
    for (const int taskCount : {1, 3}) {
        // By now nobody looks out for tasks any more.
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        std::atomic<int> missing = taskCount;
        // The tasks are copies, but their references all lead to the one counter.
        std::vector<MeetingTask> tasks(taskCount, MeetingTask(missing));
        scheduler.beginStep();
        for (MeetingTask& task : tasks) scheduler.addTask(task);
        scheduler.waitTasksComplete();
        EXPECT_TRUE(std::ranges::all_of(tasks, &MeetingTask::hasMetAll));
        scheduler.endStep();
    }
}

/// Is soon done by the thread that waits for it, while the workers lose their processors to others.
struct HeldUpTask final : PhTask {
    void execute() override {
        // The tasks are built by the stepping thread, whose id the member below stores; on any
        // other thread the task plays a worker that lost its processor.
        wasHeldUp = std::this_thread::get_id() != steppingThread;
        if (wasHeldUp) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        // Alone, the stepping thread does four tasks in about 1.2 ms, while one task on a worker
        // takes more than 5 ms.
        workFor(std::chrono::microseconds(300));
    }

    std::thread::id steppingThread = std::this_thread::get_id();
    bool wasHeldUp = false;
};

TEST(DefaultScheduler, LetsWorkersSleepThatHoldStepsUp) {
    ApiDefaultScheduler scheduler(2, 0);
    int heldUpSteps = 0;
    for (int step = 0; step < 100; ++step) {
        std::array<HeldUpTask, 4> tasks;
        scheduler.beginStep();
        for (HeldUpTask& task : tasks) scheduler.addTask(task);
        scheduler.waitTasksComplete();
        scheduler.endStep();
        heldUpSteps += std::ranges::any_of(tasks, &HeldUpTask::wasHeldUp);
    }
    // A few held-up steps are allowed, as the scheduler has to meet some before it can react.
    EXPECT_LT(heldUpSteps, 20);
}

TEST(DefaultScheduler, HandsOutTasksInOrderAndOnlyDuringAStep) {
    using enum PhThreadPollResult;
    // Without workers a task runs only when the test's own calls let it, which makes the order
    // certain.
    ApiDefaultScheduler scheduler(0, 0);
    std::vector<int> order;
    std::vector<NumberedTask> tasks{{0, order}, {1, order}, {2, order}, {3, order}};
    for (NumberedTask& task : std::span(tasks).first(3)) scheduler.addTask(task);
    EXPECT_EQ(scheduler.pollForWork(PhThreadWait::kNone), kNoWork);
    // No step is running, so a wait for its end returns at once, and the three tasks stay where
    // they are.
    EXPECT_EQ(scheduler.pollForWork(PhThreadWait::kUntilStepEnds), kStepEnded);

    scheduler.beginStep();
    EXPECT_EQ(scheduler.pollForWork(PhThreadWait::kNone), kDidWork);
    scheduler.endStep();
    scheduler.addBackgroundTask(tasks[3]);
    EXPECT_EQ(scheduler.pollForBackgroundWork(PhThreadWait::kNone), kDidWork);
    // The poll and endStep() between them have run the first three tasks in order; the background
    // task came last.
    EXPECT_THAT(order, testing::ElementsAre(0, 1, 2, 3));

    // It makes no difference whether the poll or the shutdown comes first: the result is the same.
    // The thread is declared after the scheduler and so is joined before that is destroyed.
    std::jthread poller([&] { EXPECT_EQ(scheduler.pollForWork(PhThreadWait::kUntilShutdown), kShutdown); });
    scheduler.shutdown();
}

}  // namespace
}  // namespace ph::test
