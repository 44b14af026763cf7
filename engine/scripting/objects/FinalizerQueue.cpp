#include "engine/scripting/objects/FinalizerQueue.h"

#include <mutex>
#include <utility>
#include <vector>

namespace vexil {
namespace {

struct Queue {
    std::mutex mutex;
    std::vector<std::pair<void*, void (*)(void*)>> records;
};

Queue& GetQueue() {
    // Never destroyed: the finalizer thread may still be running while the process exits.
    static Queue& queue = *new Queue;
    return queue;
}

}  // namespace

void QueueFinalizedRecord(void* record, void (*release)(void* record)) {
    Queue& queue = GetQueue();
    const std::lock_guard lock(queue.mutex);
    queue.records.emplace_back(record, release);
}

void ReleaseFinalizedRecords() {
    Queue& queue = GetQueue();
    std::unique_lock lock(queue.mutex);
    const auto records = std::exchange(queue.records, {});
    lock.unlock();
    for (const auto& [record, release] : records) release(record);
}

}  // namespace vexil
