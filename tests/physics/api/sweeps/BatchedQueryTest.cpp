/*
 * Records queries into batches and checks what reaches the report, in what order and on which
 * thread. A Transcript turns each result into a line of text under its query's number, and its
 * onReport callback decides whether the batch goes on, or calls back into the query. Queries are
 * first recorded, then started by execute(); an asynchronous batch has to be finished before its
 * transcript is read, as the transcript has no lock. The fixture's scene holds two named boxes and
 * no ground, so each expected line can be checked by hand.
 */
#include <future>
#include <thread>

#include "physics/api/compartments/PhCompartment.h"
#include "physics/api/queries/PhSceneQuery.h"
#include "tests/physics/api/PhysicsTest.h"

namespace ph::test {
namespace {

using enum PhQueryReportResult;
using enum PhSceneQueryExecuteMode;
using testing::ElementsAre;

/// Writes each result down as text, under the number that is its query's user data.
struct Transcript final : PhQueryReport {
    PhQueryReportResult reportBoolean(void* query, bool result) override { return note(query, result ? "yes" : "no"); }
    PhQueryReportResult reportRaycastHits(void* query, std::span<const PhRaycastHit> hits) override {
        // Only the first hit is named, which is enough for queries that report one hit at a time.
        return note(query, hits.empty() ? "none" : hits[0].shape->getName());
    }
    PhQueryReportResult reportShapes(void* query, std::span<PhShape* const> shapes) override {
        std::string names;
        for (const PhShape* shape : shapes) names += shape->getName();
        // Shapes may come in any order, so their names are sorted to give one text.
        std::ranges::sort(names);
        return note(query, names);
    }
    PhQueryReportResult reportSweepHits(void* query, std::span<const PhSweepQueryHit> hits) override {
        // Reads the first hit unasked, so it relies on sweeps being reported only with hits.
        EXPECT_EQ(hits[0].userData, query);
        return note(query, hits.size() == 1 ? hits[0].hitShape->getName() : std::to_string(hits.size()) + " hits");
    }

    PhQueryReportResult note(void* query, const std::string& text) {
        lines.push_back(std::to_string(reinterpret_cast<uintptr_t>(query)) + " " + text);
        // Remembers the thread of the latest report, which tells the two modes apart.
        thread = std::this_thread::get_id();
        // The answer is passed on to the query, so a test can steer the batch or act from within a
        // report.
        return onReport();
    }

    std::vector<std::string> take() { return std::exchange(lines, {}); }

    std::vector<std::string> lines;
    std::thread::id thread;
    std::function<PhQueryReportResult()> onReport = [] { return kContinue; };
};

// The number travels inside the pointer itself, which nothing here dereferences.
void* number(uintptr_t value) {
    return reinterpret_cast<void*>(value);
}

// Along this ray "a" spans 2.5 to 3.5 and "b" 5.5 to 6.5.
constexpr PhRay kAlongX{{0, 5, 0}, kAxisX};

/// Two boxes in a row, "a" static and "b" a body, in a scene with one background thread.
class BatchedQueryTest : public PhysicsTest {
protected:
    BatchedQueryTest() {
        // The fixture's own scene is replaced, so that neither its ground nor its thread settings
        // matter here.
        sdk.releaseScene(*scene);
        SceneDescriptor desc = describeScene();
        desc.groundPlane = false;
        desc.backgroundThreadCount = 1;
        scene = sdk.createScene(desc);
        addStatic({3, 5, 0}, kUnitBox).getShapes()[0]->setName("a");
        // Kinematic, so it stays in the air while steps run, yet passes the filter for dynamic
        // shapes.
        addKinematic({6, 5, 0}, kUnitBox).getShapes()[0]->setName("b");
    }

    Transcript transcript;
};

TEST_F(BatchedQueryTest, RunsEveryKindOfQueryInBothModes) {
    const PhQueryFilter bodies{.shapesType = PhShapesType::kDynamic};
    const PhBounds3 both{{2, 4, -1}, {7, 6, 1}};
    const PhCapsule overA{{{3, 4, 0}, {3, 6, 0}}, 0.1f};
    for (const PhSceneQueryExecuteMode mode : {kSynchronous, kAsynchronous}) {
        PhSceneQuery& query = *scene->createSceneQuery({&transcript, mode});
        // The ray ends at 2, before "a" begins at 2.5. Query 3 likewise ends at 4, short of the
        // only body.
        query.raycastAnyShape(kAlongX, 2, {}, nullptr, number(1));
        query.raycastClosestShape(kAlongX, 10, {}, PhRaycastBit::kAll, nullptr, number(2));
        query.raycastClosestShape(kAlongX, 4, bodies, PhRaycastBit::kAll, nullptr, number(3));
        query.raycastAllShapes(kAlongX, 10, bodies, PhRaycastBit::kAll, number(4));
        query.checkOverlapSphere({{3, 5, 0}, 1}, {}, number(5));
        // A mask of 2 admits group 1 alone, and neither box was put into it.
        query.checkOverlapAABB(both, {.groups = 2}, number(6));
        query.checkOverlapOBB(PhBox::fromBounds(both), {}, number(7));
        query.checkOverlapCapsule(overA, bodies, number(8));
        query.overlapSphereShapes({{4, 6, 1}, 0.8f}, {}, number(9));
        query.overlapAABBShapes(both, {}, number(10));
        query.overlapOBBShapes(PhBox::fromBounds(both), bodies, number(11));
        query.overlapCapsuleShapes(overA, {}, number(12));
        // Keeps what lies on the inner side of x = 4, which is "a"; the opposite plane of the next
        // query keeps "b".
        query.cullShapes(std::vector<PhPlane>{{kAxisX, -4}}, {}, number(13));
        query.cullShapes(std::vector<PhPlane>{{-kAxisX, 4}}, {}, number(14));
        query.linearOBBSweep({kAlongX.orig, PhVec3(1)}, {9, 0, 0}, {PhSweepFlag::kAllShapes, PhSweepFlag::kEveryHit},
                             kAllGroups, nullptr, number(15));
        query.linearCapsuleSweep(overA, {9, 0, 0}, PhSweepFlag::kDynamic, kAllGroups, nullptr, number(16));
        query.execute();
        // The asynchronous batch may still be running here, so steps and queries must get along.
        run(3);
        EXPECT_TRUE(query.finish(false));

        // The lines come in the order of recording.
        EXPECT_THAT(transcript.take(), ElementsAre("1 no", "2 a", "3 none", "4 b", "5 yes", "6 no", "7 yes", "8 no",
                                                   "10 ab", "11 b", "12 a", "13 a", "14 b", "15 2 hits", "16 b"));
        EXPECT_EQ(transcript.thread == std::this_thread::get_id(), mode == kSynchronous);
    }
}

TEST_F(BatchedQueryTest, OverlapsReachIntoCompartments) {
    const BodyDescriptor body{.mass = 1};
    // The ball lives in a compartment, while the queries are asked of the scene that contains it.
    scene->createActor({.body = &body, .compartment = scene->createCompartment({}), .shapes = {&kUnitBall}})
        ->getShapes()[0]
        ->setName("c");
    PhSceneQuery& query = *scene->createSceneQuery({&transcript});
    query.checkOverlapSphere({{}, 1}, {}, number(1));
    query.overlapSphereShapes({{}, 1}, {}, number(2));
    query.execute();
    EXPECT_THAT(transcript.take(), ElementsAre("1 yes", "2 c"));
}

TEST_F(BatchedQueryTest, AReportStopsOneQueryOrTheBatch) {
    PhSceneQuery& query = *scene->createSceneQuery({&transcript});
    // Each ray meets both boxes and reports them one by one, so two rays make 4 reports. Stopping
    // each query after its first leaves 2, stopping the batch leaves 1.
    for (const auto& [answer, reports] : {std::pair{kContinue, 4u}, {kAbortQuery, 2u}, {kAbortAllQueries, 1u}}) {
        transcript.onReport = [answer] { return answer; };
        query.raycastAllShapes(kAlongX);
        query.raycastAllShapes(kAlongX);
        query.execute();
        // The first execution emptied the batch, so this one adds no reports.
        query.execute();
        EXPECT_EQ(transcript.take().size(), reports);
    }
}

TEST_F(BatchedQueryTest, APendingBatchTakesNothingAndIsWaitedForWhenReleased) {
    PhSceneQuery& query = *scene->createSceneQuery({&transcript, kAsynchronous});
    std::promise<void> go;
    transcript.onReport = [&] {
        // Holds the batch open on the background thread. A future can be taken from the promise
        // only once, so this callback also relies on being called once.
        go.get_future().wait();
        // A report cannot wait for the batch that it is part of; finish() returns false instead.
        EXPECT_FALSE(query.finish());
        return kContinue;
    };
    query.raycastAnyShape(kAlongX);
    query.execute();
    // The batch is still pending, so this query and the next execute() are dropped; in the end
    // there is one report and not two.
    query.raycastAnyShape(kAlongX);
    query.execute();
    go.set_value();
    query.finish();
    query.execute();
    query.finish();
    EXPECT_EQ(transcript.take().size(), 1u);

    // The promise is used up, so the callback has to be replaced before further reports.
    transcript.onReport = [] { return kContinue; };
    for (int i = 0; i < 100; ++i) query.raycastAnyShape(kAlongX);
    query.execute();
    // The release has to wait for the 100 queries, since nothing else does before they are
    // counted.
    scene->releaseSceneQuery(query);
    EXPECT_EQ(transcript.take().size(), 100u);
}

TEST_F(BatchedQueryTest, WithoutABackgroundThreadABatchRunsAtOnce) {
    scene->shutdownWorkerThreads();
    // One scene has lost its background thread, the other is made from the plain descriptor; both
    // must fall back.
    for (PhScene* threadless : {scene, sdk.createScene(describeScene())}) {
        PhSceneQuery& query = *threadless->createSceneQuery({&transcript, kAsynchronous});
        query.raycastAnyShape(kAlongX);
        query.execute();
        // There is no finish() before this, so the report must have come within execute().
        EXPECT_EQ(transcript.take().size(), 1u);
        expectReport(
            "No background thread available. PH_SQE_ASYNCHRONOUS mode is only possible when at least one background "
            "thread has been created. The queries will be processed in PH_SQE_SYNCHRONOUS mode instead.",
            PhErrorCode::kWarning);
    }
}

TEST_F(BatchedQueryTest, AReportMayRecordTheNextBatchButNotReleaseItsQuery) {
    PhSceneQuery& query = *scene->createSceneQuery({&transcript});
    transcript.onReport = [&] {
        query.raycastAnyShape(kAlongX);
        // Does not run the new query inside the report, which would go on without end; it stays
        // recorded for the next execute() from outside.
        query.execute();
        scene->releaseSceneQuery(query);
        return kContinue;
    };
    query.raycastAnyShape(kAlongX);
    const std::string refusal = "Scene::releaseSceneQuery: A query cannot be released by its own report!";
    expectRefusals({{[&] { query.execute(); }, refusal},
                    {[&] { query.execute(); }, refusal},
                    {[&] { EXPECT_FALSE(scene->createSceneQuery({})); },
                     "Scene::createSceneQuery: desc.isValid() fails! PhSceneQueryDesc::report must not be null."}});
}

}  // namespace
}  // namespace ph::test
