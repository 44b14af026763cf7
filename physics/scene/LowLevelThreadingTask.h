#pragma once

#include <deque>

#include "physics/dynamics/DynContext.h"
#include "physics/scene/MemoryTags.h"
#include "physics/scene/UserScheduler.h"

namespace ph {

/// One batch of low-level work, dressed as a task.
class LowLevelThreadingTask final : public PhTask {
public:
    DynSubTaskFunction function = nullptr;
    void* record = nullptr;

    void execute() override { function(record); }
};

/// While it lives, the sub-tasks of a low-level context go to a scheduler.
///
/// Only the stepping thread hands out work, and every task has run once its barrier returns. So the tasks are simply
/// taken in order and all become free at the barrier, without a lock.
class LowLevelTaskPool : public PhAllocateable<memoryTag::kTaskPool> {
public:
    LowLevelTaskPool(DynHandle lowLevelContext, PhUserScheduler& taskScheduler);
    ~LowLevelTaskPool();
    LowLevelTaskPool(const LowLevelTaskPool&) = delete;
    LowLevelTaskPool& operator=(const LowLevelTaskPool&) = delete;

private:
    static void onRequest(DynSubTaskRequest request, DynSubTaskFunction function, void* record, void* self);

    DynHandle context;
    PhUserScheduler& scheduler;
    std::deque<LowLevelThreadingTask, PhStdAllocator<LowLevelThreadingTask>> tasks;  ///< Never moves a running one.
    size_t tasksInUse = 0;
};

}  // namespace ph
