/*
 * Passes a low-level context's sub-tasks to the user's scheduler: the constructor registers
 * onRequest with the pool as its user pointer, and the destructor unregisters it.
 */
#include "physics/scene/LowLevelThreadingTask.h"

namespace ph {

LowLevelTaskPool::LowLevelTaskPool(DynHandle lowLevelContext, PhUserScheduler& taskScheduler)
    : context(lowLevelContext), scheduler(taskScheduler) {
    DynContextSetSubTaskCallback(context, onRequest, this);
}

LowLevelTaskPool::~LowLevelTaskPool() {
    DynContextSetSubTaskCallback(context, nullptr, nullptr);
}

void LowLevelTaskPool::onRequest(DynSubTaskRequest request, DynSubTaskFunction function, void* record, void* self) {
    auto& pool = *static_cast<LowLevelTaskPool*>(self);
    if (request == DynSubTaskRequest::kBarrier) {
        pool.scheduler.waitTasksComplete();
        // The wait must come before the reset, or a new request could overwrite a task that is
        // still to run.
        pool.tasksInUse = 0;
        return;
    }

    if (pool.tasksInUse == pool.tasks.size()) pool.tasks.emplace_back();
    LowLevelThreadingTask& task = pool.tasks[pool.tasksInUse++];
    task.function = function;
    task.record = record;
    pool.scheduler.addTask(task);
}

}  // namespace ph
