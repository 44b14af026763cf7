#include "tests/transport/support/DrivenClock.h"

#include <algorithm>

namespace vexil::net {

void DrivenClock::Run(TimeMS duration) {
    for (; duration > 0; --duration) {
        m_Now += kMicrosecondsPerMS;
        // A task may start or stop a peer, or sleep and so come back here.
        std::vector tasks(m_Tasks);
        // None is always the first to fill the link's queue.
        if (!tasks.empty()) std::ranges::rotate(tasks, tasks.begin() + m_Now / kMicrosecondsPerMS % tasks.size());
        for (const std::shared_ptr<Task>& task : tasks) {
            if (task->isRunning || task->isRemoved) continue;
            task->isRunning = true;
            task->run();
            task->isRunning = false;
        }
    }
}

bool DrivenClock::RunUntil(const std::function<bool()>& isDone, TimeMS limit) {
    for (; !isDone(); --limit) {
        if (limit == 0) return false;
        Run(1);
    }
    return true;
}

void DrivenClock::AddTask(const void* owner, std::function<void()> task) {
    m_Tasks.push_back(std::make_shared<Task>(Task{owner, std::move(task)}));
}

void DrivenClock::RemoveTask(const void* owner) {
    std::erase_if(m_Tasks,
                  [owner](const std::shared_ptr<Task>& task) { return task->isRemoved = task->owner == owner; });
}

}  // namespace vexil::net
