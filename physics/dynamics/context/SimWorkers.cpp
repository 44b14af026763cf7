#include "physics/dynamics/context/SimWorkers.h"

namespace ph {

void SimWorkers::setSubTaskCallback(DynSubTaskCallback newCallback, void* userData) {
    callback = newCallback;
    callbackData = userData;
}

void SimWorkers::add(uint32_t item, uint32_t weight, uint32_t batchWeight) {
    if (subTasks.empty() || openBatchWeight >= batchWeight) {
        subTasks.push_back({this, static_cast<uint32_t>(items.size()), 0});
        openBatchWeight = 0;
    }
    items.push_back(item);
    ++subTasks.back().count;
    openBatchWeight += weight;
}

void SimWorkers::run(Work work) {
    runningWork = &work;
    if (callback) {
        callback(DynSubTaskRequest::kBarrier, nullptr, nullptr, callbackData);
        for (SimSubTask& subTask : subTasks) callback(DynSubTaskRequest::kRun, &runSubTask, &subTask, callbackData);
        callback(DynSubTaskRequest::kBarrier, nullptr, nullptr, callbackData);
    } else {
        for (SimSubTask& subTask : subTasks) runSubTask(&subTask);
    }
    runningWork = nullptr;
    items.clear();
    subTasks.clear();
}

void SimWorkers::runSubTask(void* record) {
    const auto& subTask = *static_cast<SimSubTask*>(record);
    SimWorkers& workers = *subTask.workers;
    std::unique_ptr<SimThreadContext> thread = workers.takeThreadContext();
    (*workers.runningWork)(std::span(workers.items).subspan(subTask.first, subTask.count), *thread);

    const std::scoped_lock lock(workers.threadContextMutex);
    workers.idleThreadContexts.push_back(std::move(thread));
}

std::unique_ptr<SimThreadContext> SimWorkers::takeThreadContext() {
    const std::scoped_lock lock(threadContextMutex);
    if (idleThreadContexts.empty()) return std::make_unique<SimThreadContext>();
    std::unique_ptr<SimThreadContext> thread = std::move(idleThreadContexts.back());
    idleThreadContexts.pop_back();
    return thread;
}

}  // namespace ph
