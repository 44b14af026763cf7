#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>

#include "physics/api/PhScene.h"
#include "physics/api/impl/ApiMemoryTags.h"

namespace ph {

class ApiInternalThread;

/// The scheduler of a scene that was given none. Its tasks run, oldest first, on its own worker threads, on threads
/// that poll it, and on the thread that waits for them.
class ApiDefaultScheduler final : public PhUserScheduler {
public:
    ApiDefaultScheduler(uint32_t workerCount, uint32_t backgroundWorkerCount);
    ~ApiDefaultScheduler() override;

    void addTask(PhTask& task) override { add(stepTasks, task); }
    void addBackgroundTask(PhTask& task) override { add(backgroundTasks, task); }
    void waitTasksComplete() override { drain(stepTasks); }
    void waitBackgroundTasksComplete() { drain(backgroundTasks); }

    /// Each runs at most one task.
    PhThreadPollResult pollForWork(PhThreadWait wait);
    PhThreadPollResult pollForBackgroundWork(PhThreadWait wait);

    /// Pollers get the tasks of a step only between these two.
    void beginStep();
    void endStep();

    /// Finishes what is queued and sends all pollers home, for good.
    void shutdown();
    bool isShutDown();

private:
    using Lock = std::unique_lock<std::mutex>;

    struct Queue {
        PhArray<PhTask*, memoryTag::kTaskQueue> tasks;
        size_t next = 0;
        uint32_t running = 0;
        bool open = false;  ///< Whether pollers may take from it.
        std::condition_variable changed;
        std::condition_variable idle;

        bool empty() const { return next == tasks.size(); }
    };

    void add(Queue& queue, PhTask& task);
    void drain(Queue& queue);
    void setOpen(Queue& queue, bool open);
    PhThreadPollResult poll(Queue& queue, PhThreadWait wait);
    static void runNext(Queue& queue, Lock& lock);

    std::mutex mutex;
    Queue stepTasks;
    Queue backgroundTasks;
    bool quitting = false;
    PhArray<std::unique_ptr<ApiInternalThread>> workers;
};

}  // namespace ph
