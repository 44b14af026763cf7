/*
 * Provides the public batched query object: the query calls only record commands, and `execute`
 * runs what was recorded so far. Two batches are swapped at that point, so the one being filled is
 * separate from the one being run. In asynchronous mode a background thread works on `running`
 * until the task's `done` event is set, and `isPending` blocks recording and another `execute`
 * until `finish` is called. `runningThread` lets the object recognise calls made from within its
 * own report.
 */
#pragma once

#include <atomic>
#include <thread>

#include "physics/api/impl/queries/QueryBatch.h"
#include "physics/foundation/threads/SyncEvent.h"
#include "physics/scene/UserScheduler.h"

namespace ph {

class SceneQuery final : public PhSceneQuery, public PhAllocateable<> {
public:
    SceneQuery(ApiScene& scene, const PhSceneQueryDesc& desc) : scene(scene), desc(desc) {}
    /// Waits for a started batch.
    ~SceneQuery() { finish(true); }

    /// Whether the caller is inside this object's report.
    bool isReportingOnThisThread() const { return runningThread == std::this_thread::get_id(); }

    // The report is dereferenced unchecked, so the descriptor must hold one.
    PhQueryReport& getQueryReport() const override { return *desc.report; }
    PhSceneQueryExecuteMode getExecuteMode() const override { return desc.executeMode; }
    void execute() override;
    bool finish(bool block) override;

    void raycastAnyShape(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, PhShape* cache,
                         void* userData) override {
        record(QueryBatch::AnyRay{ray, maxDistance, cache}, filter, userData);
    }
    void raycastClosestShape(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, PhRaycastFlags hints,
                             PhShape* cache, void* userData) override {
        record(QueryBatch::ClosestRay{ray, maxDistance, hints, cache}, filter, userData);
    }
    void raycastAllShapes(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, PhRaycastFlags hints,
                          void* userData) override {
        record(QueryBatch::AllRay{ray, maxDistance, hints}, filter, userData);
    }
    // The check calls report one yes or no, whereas the overlap calls further down list the shapes
    // found.
    void checkOverlapSphere(const PhSphere& sphere, const PhQueryFilter& filter, void* userData) override {
        record(QueryBatch::Check{sphere}, filter, userData);
    }
    void checkOverlapAABB(const PhBounds3& bounds, const PhQueryFilter& filter, void* userData) override {
        record(QueryBatch::Check{bounds}, filter, userData);
    }
    void checkOverlapOBB(const PhBox& box, const PhQueryFilter& filter, void* userData) override {
        record(QueryBatch::Check{box}, filter, userData);
    }
    void checkOverlapCapsule(const PhCapsule& capsule, const PhQueryFilter& filter, void* userData) override {
        record(QueryBatch::Check{capsule}, filter, userData);
    }
    void overlapSphereShapes(const PhSphere& sphere, const PhQueryFilter& filter, void* userData) override {
        record(QueryBatch::Overlap{sphere}, filter, userData);
    }
    void overlapAABBShapes(const PhBounds3& bounds, const PhQueryFilter& filter, void* userData) override {
        record(QueryBatch::Overlap{bounds}, filter, userData);
    }
    void overlapOBBShapes(const PhBox& box, const PhQueryFilter& filter, void* userData) override {
        record(QueryBatch::Overlap{box}, filter, userData);
    }
    void overlapCapsuleShapes(const PhCapsule& capsule, const PhQueryFilter& filter, void* userData) override {
        record(QueryBatch::Overlap{capsule}, filter, userData);
    }
    // Goes past `record` because the planes have to be copied into the batch; the same pending
    // rule applies.
    void cullShapes(std::span<const PhPlane> planes, const PhQueryFilter& filter, void* userData) override {
        if (!isPending) recorded.addCull(planes, filter, userData);
    }
    void linearOBBSweep(const PhBox& box, const PhVec3& motion, PhSweepFlags flags, uint32_t groups,
                        const PhGroupsMask* groupsMask, void* userData) override {
        // The filter's `shapesType` is left at its default, and the runner passes only the groups
        // and the mask to the sweep.
        record(QueryBatch::Sweep{box, motion, flags}, {.groups = groups, .groupsMask = groupsMask}, userData);
    }
    void linearCapsuleSweep(const PhCapsule& capsule, const PhVec3& motion, PhSweepFlags flags, uint32_t groups,
                            const PhGroupsMask* groupsMask, void* userData) override {
        record(QueryBatch::Sweep{capsule, motion, flags}, {.groups = groups, .groupsMask = groupsMask}, userData);
    }

private:
    class BatchedQueryTask final : public PhTask {
    public:
        explicit BatchedQueryTask(SceneQuery& query) : query(query) {}
        void execute() override;

        // Reset before each handover and set when the batch has run; `finish` waits on it.
        PhSyncEvent done;

    private:
        SceneQuery& query;
    };

    // Queries are dropped silently while a task is pending, even if it has already run, until
    // `finish` is called. In synchronous mode the flag stays false, so a report can record the
    // next batch.
    void record(const QueryBatch::Query& query, const PhQueryFilter& filter, void* userData) {
        if (!isPending) recorded.add(query, filter, userData);
    }
    void runBatch();

    ApiScene& scene;
    const PhSceneQueryDesc desc;

    // A report may record the next batch while this one runs.
    QueryBatch recorded;
    // While a task is pending, this belongs to the background thread.
    QueryBatch running;

    // Holds a reference to this object, which therefore must stay at one address.
    BatchedQueryTask task{*this};
    bool isPending = false;  ///< From handing the task over until `finish`.
    // Atomic because the background thread writes it while other threads compare it. The default
    // id matches no running thread and stands for no batch being run.
    std::atomic<std::thread::id> runningThread;
};

}  // namespace ph
