/*
 * Runs a scene's tasks from two queues, one for steps and one for the background. Threads take
 * tasks through poll(), which can sleep until there are more, or through drain(), which returns
 * once none is waiting or running; both end in runNext(). endStep() drains the step queue and
 * decides from the measured times whether the workers help with the next step. One mutex guards
 * both queues and the shutdown flag, and is let go while a task runs.
 */
#include "physics/api/impl/threads/ApiDefaultScheduler.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "physics/foundation/Report.h"
#include "physics/foundation/threads/Thread.h"

namespace ph {
namespace {

PhThreadPollResult refuseWaitType() {
    PhFoundationReport(PhErrorCode::kInvalidParameter, "Invalid wait type passed to pollForWork()");
    return PhThreadPollResult::kNoWork;
}

/// Tells the processor that the thread waits, without giving it away as `yield` would.
void relax() {
#ifdef __x86_64__
    __builtin_ia32_pause();
#endif
}

}  // namespace

/// Serves one queue of a scheduler until that shuts down.
class ApiInternalThread final : public PhThread, public PhAllocateable<memoryTag::kThread> {
public:
    using Poll = PhThreadPollResult (ApiDefaultScheduler::*)(PhThreadWait);

    ApiInternalThread(ApiDefaultScheduler& scheduler, Poll poll) : scheduler(scheduler), poll(poll) { launch(); }
    ~ApiInternalThread() override { join(); }

private:
    void execute() override {
        while ((scheduler.*poll)(PhThreadWait::kUntilShutdown) != PhThreadPollResult::kShutdown) {
        }
    }

    ApiDefaultScheduler& scheduler;
    Poll poll;
};

ApiDefaultScheduler::ApiDefaultScheduler(uint32_t workerCount, uint32_t backgroundWorkerCount) {
    // Background tasks belong to no step, so their queue is open from the start; the step queue
    // waits for beginStep().
    backgroundTasks.open = true;
    stepTasks.isOnTrial = true;
    // One processor is for the stepping thread, and a worker that has to take turns with it only holds it up.
    workerCount = std::min(workerCount, std::max(PhCountProcessors(), 1u) - 1);
    // With 8 processors and 16 workers asked for, 7 start; with one processor none does, and the
    // tasks are left to threads that wait or poll.
    for (uint32_t i = 0; i < workerCount; ++i)
        workers.push_back(std::make_unique<ApiInternalThread>(*this, &ApiDefaultScheduler::pollForWork));
    for (uint32_t i = 0; i < backgroundWorkerCount; ++i)
        workers.push_back(std::make_unique<ApiInternalThread>(*this, &ApiDefaultScheduler::pollForBackgroundWork));
}

ApiDefaultScheduler::~ApiDefaultScheduler() {
    // The workers leave their loops after this. `workers` is declared last and so destroyed first,
    // which joins them while the mutex and the queues still exist.
    shutdown();
}

void ApiDefaultScheduler::addBackgroundTask(PhTask& task) {
    add(backgroundTasks, task);
    backgroundTasks.changed.notify_one();
}

PhThreadPollResult ApiDefaultScheduler::pollForWork(PhThreadWait wait) {
    return wait <= PhThreadWait::kUntilShutdown ? poll(stepTasks, wait) : refuseWaitType();
}

PhThreadPollResult ApiDefaultScheduler::pollForBackgroundWork(PhThreadWait wait) {
    // kUntilStepEnds is refused, as this queue has no step that could end.
    const bool allowed = wait == PhThreadWait::kNone || wait == PhThreadWait::kUntilShutdown;
    return allowed ? poll(backgroundTasks, wait) : refuseWaitType();
}

void ApiDefaultScheduler::beginStep() {
    setOpen(stepTasks, true);
}

void ApiDefaultScheduler::endStep() {
    constexpr uint32_t kStepsPerTrial = 16;
    waitTasksComplete();
    {
        // The next step will be much like this one.
        const Lock lock = acquire();
        // Reads the old trial flag and sums, so it must come before they are overwritten below.
        stepTasks.wakesSleepers = isHelpWanted();
        // A trial in which no worker came in time tells nothing, and goes on.
        helpedSteps = stepTasks.wakesSleepers ? helpedSteps + stepTasks.wasHelped : 0;
        // A trial comes at a count of 0 and again after 16 helped steps; those counted 1 to 15 are
        // none.
        stepTasks.isOnTrial = stepTasks.wakesSleepers && helpedSteps % kStepsPerTrial == 0;
        stepTasks.work = stepTasks.waited = {};
        stepTasks.wasHelped = false;
    }
    setOpen(stepTasks, false);
}

bool ApiDefaultScheduler::isHelpWanted() {
    constexpr std::chrono::microseconds kWorthWaking(500);
    constexpr uint32_t kMostStepsAlone = 256;
    if (stepTasks.work < kWorthWaking) return false;
    if (stepsAlone > 0) return --stepsAlone == 0;
    if (!stepTasks.isOnTrial || !stepTasks.wasHelped) return true;
    // In a trial, work is processor time and waiting is by the clock: 2 ms of work waited for in
    // 1.2 ms was worth the help.
    if (stepTasks.waited < stepTasks.work) {
        stepsOfDoubt = 1;
        return true;
    }
    // Each failed trial in a row doubles the pause: 1 step, then 2, 4 and so on up to 256. Steps
    // with too little work do not count towards it.
    stepsAlone = stepsOfDoubt;
    stepsOfDoubt = std::min(2 * stepsOfDoubt, kMostStepsAlone);
    return false;
}

void ApiDefaultScheduler::shutdown() {
    waitTasksComplete();
    waitBackgroundTasksComplete();
    {
        const Lock lock(mutex);
        // Set before the queues close, so that the sleepers setOpen() wakes find it and leave.
        quitting = true;
    }
    setOpen(stepTasks, false);
    setOpen(backgroundTasks, false);
}

bool ApiDefaultScheduler::isShutDown() {
    const Lock lock(mutex);
    return quitting;
}

ApiDefaultScheduler::Lock ApiDefaultScheduler::acquire() {
    constexpr int kTries = 1000;
    Lock lock(mutex, std::defer_lock);
    for (int tries = 1; !lock.try_lock(); ++tries) {
        relax();
        // Its holder may have been interrupted.
        if (tries % kTries == 0) std::this_thread::yield();
    }
    return lock;
}

template <class Condition>
bool ApiDefaultScheduler::lookOut(Lock& lock, Condition isMet) {
    constexpr std::chrono::microseconds kPatience(200);
    lock.unlock();
    const Clock::time_point end = Clock::now() + kPatience;
    while (!isMet() && Clock::now() < end) relax();
    lock = acquire();
    // Asked again under the lock, as the answer may have changed since. On false the caller can go
    // to sleep without missing a notification.
    return isMet();
}

void ApiDefaultScheduler::add(Queue& queue, PhTask& task) {
    const Lock lock = acquire();
    queue.tasks.push_back(&task);
    ++queue.waiting;
}

void ApiDefaultScheduler::drain(Queue& queue) {
    // Also from a closed queue: a thread that waits for a task must not wait for ever.
    Lock lock = acquire();
    if (queue.waiters++ == 0) queue.waitStart = Clock::now();
    while (queue.waiting != 0 || queue.running != 0) {
        if (queue.waiting != 0) {
            runNext(queue, lock);
        } else if (!lookOut(lock, [&queue] { return queue.running == 0; })) {
            // A finished task may have queued others, so the loop looks again after waking.
            queue.idle.wait(lock);
        }
    }
    if (--queue.waiters == 0) queue.waited += Clock::now() - queue.waitStart;
}

void ApiDefaultScheduler::setOpen(Queue& queue, bool open) {
    Lock lock = acquire();
    queue.open = open && !quitting;
    // The workers sleep on from step to step, until there is work that is worth waking them for.
    const bool concernsSleepers = quitting || (open ? queue.waiting != 0 : queue.stepSleepers != 0);
    lock.unlock();
    if (concernsSleepers) queue.changed.notify_all();
}

PhThreadPollResult ApiDefaultScheduler::poll(Queue& queue, PhThreadWait wait) {
    Lock lock = acquire();
    // A worker that is still awake from the last step must sleep through this one like the others.
    const auto isToSleep = [&] { return wait == PhThreadWait::kUntilShutdown && !queue.wakesSleepers; };
    while (!queue.open || queue.waiting == 0 || isToSleep()) {
        if (wait == PhThreadWait::kNone) return PhThreadPollResult::kNoWork;
        if (quitting) return PhThreadPollResult::kShutdown;
        if (wait == PhThreadWait::kUntilStepEnds && !queue.open) return PhThreadPollResult::kStepEnded;
        // Others see this only while lookOut() lets go of the lock; runNext() then leaves a task
        // to this thread instead of waking a sleeper.
        ++queue.watchers;
        const bool isNews =
            queue.open && !isToSleep() && lookOut(lock, [&queue] { return queue.waiting != 0 || !queue.open; });
        --queue.watchers;
        if (isNews) continue;
        queue.stepSleepers += wait == PhThreadWait::kUntilStepEnds;
        queue.changed.wait(lock);
        queue.stepSleepers -= wait == PhThreadWait::kUntilStepEnds;
    }
    queue.wasHelped = true;
    runNext(queue, lock);
    return PhThreadPollResult::kDidWork;
}

void ApiDefaultScheduler::runNext(Queue& queue, Lock& lock) {
    PhTask& task = *queue.tasks[queue.next++];
    // Drops the taken front once it is half of the array: of 8 tasks, taking the fourth removes 4.
    // So the rest is not moved for each task.
    if (2 * queue.next >= queue.tasks.size()) {
        queue.tasks.erase(queue.tasks.begin(), queue.tasks.begin() + static_cast<ptrdiff_t>(queue.next));
        queue.next = 0;
    }
    // With 3 left and 1 watcher a sleeper is woken. It does the same when it takes a task, so the
    // wake-ups spread as a chain.
    const bool needsMoreHands = --queue.waiting > queue.watchers && queue.wakesSleepers;
    // Counted before the lock goes, so that drain() never finds both counts at 0 while a task is
    // in hand.
    ++queue.running;
    // One choice for both readings, as times from two different clocks cannot be subtracted.
    const bool isOnTrial = queue.isOnTrial;
    lock.unlock();
    if (needsMoreHands) queue.changed.notify_one();
    const auto now = [isOnTrial] { return isOnTrial ? PhThreadTime() : Clock::now().time_since_epoch(); };
    const Clock::duration start = now();
    task.execute();
    const Clock::duration taken = now() - start;
    lock = acquire();
    queue.work += taken;
    if (--queue.running == 0) queue.idle.notify_all();
}

}  // namespace ph
