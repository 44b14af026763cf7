#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>

#include "physics/api/PhScene.h"
#include "physics/api/impl/ApiMemoryTags.h"

namespace ph {

class ApiInternalThread;

/// The scheduler of a scene that was given none. Its tasks run, oldest first, on its own worker threads, on threads
/// that poll it, and on the thread that waits for them.
///
/// To wake a thread takes as long as to solve a stack of boxes. So the workers sleep through steps with little work,
/// and within the others a worker that runs out of tasks looks out for the next ones for a moment before it sleeps.
///
/// Where other programs keep the processors busy, a worker may lose its own in the middle of a task, and all wait for
/// it. So now and then a step is a trial: if it takes longer than its tasks, the workers sleep through the next ones.
class ApiDefaultScheduler final : public PhUserScheduler {
public:
    ApiDefaultScheduler(uint32_t workerCount, uint32_t backgroundWorkerCount);
    ~ApiDefaultScheduler() override;

    /// Wakes no thread. A thread that takes a task, as the one that waits for it does, may wake the next to take one.
    void addTask(PhTask& task) override { add(stepTasks, task); }
    void addBackgroundTask(PhTask& task) override;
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
    using Clock = std::chrono::steady_clock;

    struct Queue {
        PhArray<PhTask*, memoryTag::kTaskQueue> tasks;
        size_t next = 0;
        Clock::duration work{};    ///< What the tasks of this step have taken.
        Clock::duration waited{};  ///< For how long somebody has waited for them.
        Clock::time_point waitStart;
        uint32_t waiters = 0;
        bool wasHelped = false;     ///< Whether another thread has run one of them.
        bool isOnTrial = false;     ///< Their work is measured by the processors' time, which takes a while itself.
        bool wakesSleepers = true;  ///< When there are more tasks than watchers.
        uint32_t watchers = 0;      ///< Threads that look out for a task.
        uint32_t stepSleepers = 0;  ///< Threads that sleep until there is a task or the step ends.
        std::condition_variable changed;
        std::condition_variable idle;

        // Changed under the lock, and read without it by threads that look out.
        std::atomic<size_t> waiting = 0;
        std::atomic<uint32_t> running = 0;
        std::atomic<bool> open = false;  ///< Whether pollers may take from it.
    };

    /// Waits awake, as the lock is held only for moments.
    Lock acquire();

    /// Waits for a condition without the lock, but only as long as that is better than to sleep. Returns whether it is
    /// met.
    template <class Condition>
    bool lookOut(Lock& lock, Condition isMet);

    void add(Queue& queue, PhTask& task);
    void drain(Queue& queue);
    void setOpen(Queue& queue, bool open);
    /// Whether the workers are to help with the next step, if that is much like the last one.
    bool isHelpWanted();
    PhThreadPollResult poll(Queue& queue, PhThreadWait wait);
    void runNext(Queue& queue, Lock& lock);

    std::mutex mutex;
    Queue stepTasks;
    Queue backgroundTasks;
    bool quitting = false;
    uint32_t helpedSteps = 0;   ///< Since the workers last slept through one.
    uint32_t stepsAlone = 0;    ///< How many are left until the workers may help again,
    uint32_t stepsOfDoubt = 1;  ///< and how many it will be if that fails.
    PhArray<std::unique_ptr<ApiInternalThread>> workers;
};

}  // namespace ph
