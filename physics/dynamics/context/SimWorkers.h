#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "physics/dynamics/context/SimThreadContext.h"
#include "physics/foundation/FunctionRef.h"
#include "physics/foundation/threads/Mutex.h"

namespace ph {

/// Runs a list of independent items in batches: on the host's threads if it has installed a sub-task callback, and
/// on the calling thread otherwise.
class SimWorkers {
public:
    using Work = FunctionRef<void(std::span<const uint32_t> batch, SimThreadContext& thread)>;

    void setSubTaskCallback(DynSubTaskCallback newCallback, void* userData);
    bool isParallel() const { return callback != nullptr; }

    /// Lists an item, named by an index. A batch closes when its items weigh `batchWeight` or more.
    void add(uint32_t item, uint32_t weight, uint32_t batchWeight);

    /// Calls `work` for every batch, waits for all of them and empties the list.
    void run(Work work);

    /// Visits every thread context, to collect its results. Not while items run.
    template <class Visitor>
    void forEachThreadContext(Visitor&& visit) {
        for (const auto& thread : idleThreadContexts) visit(*thread);
    }

private:
    struct SimSubTask {
        SimWorkers* workers;
        uint32_t first;
        uint32_t count;
    };

    static void runSubTask(void* record);

    std::unique_ptr<SimThreadContext> takeThreadContext();

    DynSubTaskCallback callback = nullptr;
    void* callbackData = nullptr;

    LowArray<uint32_t> items;
    LowArray<SimSubTask> subTasks;
    uint32_t openBatchWeight = 0;
    const Work* runningWork = nullptr;  ///< Set for the length of `run`.

    LowMutex threadContextMutex;
    LowArray<std::unique_ptr<SimThreadContext>> idleThreadContexts;
};

}  // namespace ph
