#pragma once

#include <condition_variable>
#include <mutex>
#include <vector>

#include "base/threads/Semaphore.h"
#include "base/threads/Thread.h"
#include "engine/assets/loading/PreloadManagerOperation.h"

namespace vexil {

/// Runs load operations one at a time on the loading thread, and lets the main thread finish each. The thread
/// starts with the first operation. All public functions are for the main thread.
class PreloadManager {
public:
    ~PreloadManager() { Stop(); }

    /// Takes a reference of its own.
    void AddToQueue(PreloadManagerOperation& operation);

    /// The step of each frame: one update or, if an operation must complete by now, all that is queued.
    void UpdatePreloadingFromPlayerLoop();

    /// Activates loaded objects within the time budget, runs a main-thread step that is due, and resumes the
    /// coroutines of finished operations.
    void UpdatePreloading();

    void WaitForAllAsyncOperationsToComplete();

    /// Whether an operation is queued or running.
    bool IsLoading() const;
    /// Whether one of these will replace the scene.
    bool WillReplaceScene() const { return HasOperationThat(&PreloadManagerOperation::WillReplaceScene); }
    /// Whether the next frame begins with what one of these loads.
    bool MustCompleteNextFrame() const { return HasOperationThat(&PreloadManagerOperation::MustCompleteNextFrame); }

    /// Also decides the main thread's budget per frame: 2, 4, 10 or 50 ms. Each start of the thread resets it.
    void SetThreadPriority(ThreadPriority priority) { m_Thread.SetPriority(priority); }
    ThreadPriority GetThreadPriority() const { return m_Thread.GetPriority(); }

    /// Finishes the running operation, drops the queued ones and ends the thread. A later operation starts a new one.
    void Stop();

private:
    using Operation = AsyncOperationRef<PreloadManagerOperation>;

    void StartThreadIfNeeded();
    /// Answers whether there is more for the main thread to do at once.
    bool RunMainThreadWork();
    /// Does the main thread's share until the loading thread is idle.
    void RunUntilIdle();
    void ProcessFinishedOperations();
    /// Among those that are queued or running.
    bool HasOperationThat(bool (PreloadManagerOperation::*answersTrue)() const) const;

    void LoadingThreadMain();
    /// Waits for an operation and makes it the current one. Null when the thread is to quit.
    PreloadManagerOperation* TakeNextOperation();
    void WaitForMainThreadStep(PreloadManagerOperation& operation);

    Thread m_Thread;
    Semaphore m_MainThreadStepDone;

    mutable std::mutex m_Mutex;  ///< Guards all below.
    std::condition_variable m_Changed;
    std::vector<Operation> m_Queue;
    Operation m_Current;
    PreloadManagerOperation* m_DueForIntegration = nullptr;
    std::vector<Operation> m_Finished;
    bool m_IsStopping = false;
};

/// Creates the manager on first use.
PreloadManager& GetPreloadManager();
/// Does nothing if there is no manager.
void StopPreloadManager();
void DeletePreloadManager();

}  // namespace vexil
