#pragma once

namespace ph {

/// A piece of work that may run on any thread.
class PhTask {
public:
    virtual ~PhTask() = default;

    /// Called once. The task may be reused or gone as soon as this returns.
    virtual void execute() = 0;
};

/// Spreads the work of a scene over threads. It never owns a task. A scene with compartments steps on several threads,
/// and each may call it at any time, `waitTasksComplete` included.
class PhUserScheduler {
public:
    virtual ~PhUserScheduler() = default;

    /// Work of the running step.
    virtual void addTask(PhTask& task) = 0;
    /// Work that may outlast the step.
    virtual void addBackgroundTask(PhTask& task) = 0;
    /// Returns once every task given to `addTask` has run.
    virtual void waitTasksComplete() = 0;
};

}  // namespace ph
