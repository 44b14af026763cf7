/*
 * Keeps a record per task and a stack of the free ones, under one mutex. A task goes from taken
 * and running to finished, and its index can be handed out again only after `release`.
 */
#include "physics/dynamics/context/SimTaskList.h"

namespace ph {

// One idle task for each of the three updates of a step.
SimTaskList::SimTaskList() : tasks(3), freeTasks{0, 1, 2} {}

uint32_t SimTaskList::takeTask() {
    const std::scoped_lock lock(mutex);
    if (freeTasks.empty()) {
        // The new index is the size before the record is added: with three records, 3.
        freeTasks.push_back(static_cast<uint32_t>(tasks.size()));
        tasks.emplace_back();
    }
    const uint32_t task = freeTasks.back();
    freeTasks.pop_back();
    tasks[task] = {DynTaskState::kRunning, true};
    return task;
}

void SimTaskList::finish(uint32_t task, bool succeeded) {
    const std::scoped_lock lock(mutex);
    tasks[task].state = succeeded ? DynTaskState::kSucceeded : DynTaskState::kFailed;
}

DynTaskState SimTaskList::getState(uint32_t task) {
    const std::scoped_lock lock(mutex);
    return task < tasks.size() ? tasks[task].state : DynTaskState::kFailed;
}

bool SimTaskList::release(uint32_t task) {
    const std::scoped_lock lock(mutex);
    if (task >= tasks.size() || !tasks[task].taken) return false;
    // Back to not taken, so a second release fails and the index cannot be stacked twice.
    tasks[task] = {};
    freeTasks.push_back(task);
    return true;
}

}  // namespace ph
