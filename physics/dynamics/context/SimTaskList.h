#pragma once

#include <cstdint>

#include "physics/dynamics/DynContext.h"
#include "physics/foundation/threads/Mutex.h"

namespace ph {

/// The tasks of a context: one record per update that its caller has not yet released. Safe on any thread.
class SimTaskList {
public:
    SimTaskList();

    /// Returns the index of a task that is now running.
    uint32_t takeTask();
    void finish(uint32_t task, bool succeeded);

    /// `kFailed` for a task that is not taken.
    DynTaskState getState(uint32_t task);

    /// False for a task that is not taken.
    bool release(uint32_t task);

private:
    struct SimTask {
        DynTaskState state = DynTaskState::kFailed;
        bool taken = false;
    };

    LowMutex mutex;
    LowArray<SimTask> tasks;
    LowArray<uint32_t> freeTasks;
};

}  // namespace ph
