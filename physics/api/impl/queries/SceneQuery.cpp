/*
 * Runs a recorded batch of queries, either at once on the calling thread or as a background task
 * that `finish` waits for. `execute` falls back to the calling thread when there is no background
 * scheduler.
 */
#include "physics/api/impl/queries/SceneQuery.h"

#include "physics/api/impl/compartments/CompartmentThread.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {

void SceneQuery::execute() {
    if (CompartmentThread::refuses(scene.getCoreScene(), "execute")) return;
    if (isPending || isReportingOnThisThread()) return;
    std::swap(recorded, running);
    if (desc.executeMode == PhSceneQueryExecuteMode::kSynchronous) return runBatch();

    PhUserScheduler* scheduler = scene.getBackgroundScheduler();
    if (scheduler == nullptr) {
        PhFoundationReport(
            PhErrorCode::kWarning,
            "No background thread available. PH_SQE_ASYNCHRONOUS mode is only possible when at least one "
            "background thread has been created. The queries will be processed in PH_SQE_SYNCHRONOUS "
            "mode instead.");
        return runBatch();
    }
    // The event and the flag must be set before the task is handed over, as it may run to its end
    // at once.
    task.done.reset();
    isPending = true;
    scheduler->addBackgroundTask(task);
}

bool SceneQuery::finish(bool) {
    if (!isPending) return true;
    if (isReportingOnThisThread()) return false;
    task.done.wait();
    isPending = false;
    return true;
}

void SceneQuery::runBatch() {
    runningThread = std::this_thread::get_id();
    running.run(scene, *desc.report);
    runningThread = std::thread::id();
}

void SceneQuery::BatchedQueryTask::execute() {
    query.runBatch();
    // Comes last: once it is set, `finish` may return and the owner may destroy the query.
    done.set();
}

}  // namespace ph
