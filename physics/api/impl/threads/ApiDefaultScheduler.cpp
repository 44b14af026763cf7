#include "physics/api/impl/threads/ApiDefaultScheduler.h"

#include "physics/foundation/Report.h"
#include "physics/foundation/threads/Thread.h"

namespace ph {
namespace {

PhThreadPollResult refuseWaitType() {
    PhFoundationReport(PhErrorCode::kInvalidParameter, "Invalid wait type passed to pollForWork()");
    return PhThreadPollResult::kNoWork;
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
    backgroundTasks.open = true;
    for (uint32_t i = 0; i < workerCount; ++i)
        workers.push_back(std::make_unique<ApiInternalThread>(*this, &ApiDefaultScheduler::pollForWork));
    for (uint32_t i = 0; i < backgroundWorkerCount; ++i)
        workers.push_back(std::make_unique<ApiInternalThread>(*this, &ApiDefaultScheduler::pollForBackgroundWork));
}

ApiDefaultScheduler::~ApiDefaultScheduler() {
    shutdown();
}

PhThreadPollResult ApiDefaultScheduler::pollForWork(PhThreadWait wait) {
    return wait <= PhThreadWait::kUntilShutdown ? poll(stepTasks, wait) : refuseWaitType();
}

PhThreadPollResult ApiDefaultScheduler::pollForBackgroundWork(PhThreadWait wait) {
    const bool allowed = wait == PhThreadWait::kNone || wait == PhThreadWait::kUntilShutdown;
    return allowed ? poll(backgroundTasks, wait) : refuseWaitType();
}

void ApiDefaultScheduler::beginStep() {
    setOpen(stepTasks, true);
}

void ApiDefaultScheduler::endStep() {
    waitTasksComplete();
    setOpen(stepTasks, false);
}

void ApiDefaultScheduler::shutdown() {
    waitTasksComplete();
    waitBackgroundTasksComplete();
    {
        const Lock lock(mutex);
        quitting = true;
    }
    setOpen(stepTasks, false);
    setOpen(backgroundTasks, false);
}

bool ApiDefaultScheduler::isShutDown() {
    const Lock lock(mutex);
    return quitting;
}

void ApiDefaultScheduler::add(Queue& queue, PhTask& task) {
    const Lock lock(mutex);
    queue.tasks.push_back(&task);
    queue.changed.notify_one();
}

void ApiDefaultScheduler::drain(Queue& queue) {
    // Also from a closed queue: whoever waits for a task must not wait for ever.
    Lock lock(mutex);
    while (!queue.empty() || queue.running != 0) {
        if (queue.empty())
            queue.idle.wait(lock);
        else
            runNext(queue, lock);
    }
}

void ApiDefaultScheduler::setOpen(Queue& queue, bool open) {
    const Lock lock(mutex);
    queue.open = open && !quitting;
    queue.changed.notify_all();
}

PhThreadPollResult ApiDefaultScheduler::poll(Queue& queue, PhThreadWait wait) {
    Lock lock(mutex);
    while (!queue.open || queue.empty()) {
        if (wait == PhThreadWait::kNone) return PhThreadPollResult::kNoWork;
        if (quitting) return PhThreadPollResult::kShutdown;
        if (wait == PhThreadWait::kUntilStepEnds && !queue.open) return PhThreadPollResult::kStepEnded;
        queue.changed.wait(lock);
    }
    runNext(queue, lock);
    return PhThreadPollResult::kDidWork;
}

void ApiDefaultScheduler::runNext(Queue& queue, Lock& lock) {
    PhTask& task = *queue.tasks[queue.next++];
    if (2 * queue.next >= queue.tasks.size()) {
        queue.tasks.erase(queue.tasks.begin(), queue.tasks.begin() + static_cast<ptrdiff_t>(queue.next));
        queue.next = 0;
    }

    ++queue.running;
    lock.unlock();
    task.execute();
    lock.lock();
    if (--queue.running == 0) queue.idle.notify_all();
}

}  // namespace ph
