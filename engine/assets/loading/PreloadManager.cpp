/*
 * Passes each operation from the queue through the loading thread and back to the main thread.
 * `TakeNextOperation` makes it current, `Perform` runs, a main-thread step is announced in
 * `m_DueForIntegration` if there is one, and the operation ends in `m_Finished`, from where the
 * main thread calls its coroutine back. The loading thread can block until the main thread has
 * done its share, so whoever waits for it must keep calling `RunMainThreadWork`. Operations and
 * callbacks run with `m_Mutex` released, since they may call the manager again.
 */
#include "engine/assets/loading/PreloadManager.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "engine/assets/PersistentManager.h"
#include "engine/assets/loading/PreloadHooks.h"

namespace vexil {
namespace {

/// Reading a script field loads the object it names at once, so a chain of scripts nests as deep as it is long. A map
/// whose tiles know their neighbours is one chain. This lasts for 40,000 tiles, and takes memory only as it is used.
constexpr size_t kLoadingThreadStackSize = 64 * 1024 * 1024;

/// How often a waiting main thread looks for loaded objects to activate.
constexpr std::chrono::milliseconds kIntegrationPollInterval{1};

// Never deleted by the process's exit: stopping needs the rest of the engine.
PreloadManager* gPreloadManager = nullptr;

/// Seconds per frame that the main thread spends on activating loaded objects.
double GetIntegrationBudget(ThreadPriority priority) {
    switch (priority) {
        case kLowPriority: return 0.002;
        case kNormalPriority: return 0.010;
        case kHighPriority: return 0.050;
        // This is the usual case, as the thread starts with `kBelowNormalPriority`.
        default: return 0.004;
    }
}

}  // namespace

PreloadManager& GetPreloadManager() {
    if (!gPreloadManager) gPreloadManager = new PreloadManager;
    return *gPreloadManager;
}

void StopPreloadManager() {
    if (gPreloadManager) gPreloadManager->Stop();
}

void DeletePreloadManager() {
    // The pointer is cleared only after the destructor has run `Stop`, so a main-thread step that
    // runs meanwhile still gets this manager and doesn't create another.
    delete gPreloadManager;
    gPreloadManager = nullptr;
}

void PreloadManager::AddToQueue(PreloadManagerOperation& operation) {
    operation.Retain();
    const std::lock_guard lock(m_Mutex);
    m_Queue.emplace_back(&operation);
    m_Changed.notify_all();
}

void PreloadManager::UpdatePreloadingFromPlayerLoop() {
    if (MustCompleteNextFrame()) {
        WaitForAllAsyncOperationsToComplete();
    } else {
        UpdatePreloading();
    }
}

void PreloadManager::UpdatePreloading() {
    StartThreadIfNeeded();
    RunMainThreadWork();
}

void PreloadManager::WaitForAllAsyncOperationsToComplete() {
    // Needed first, because `RunUntilIdle` takes a thread that isn't running for an idle one and
    // would leave the queue as it is.
    StartThreadIfNeeded();
    RunUntilIdle();
}

bool PreloadManager::IsLoading() const {
    const std::lock_guard lock(m_Mutex);
    return m_Current || !m_Queue.empty();
}

void PreloadManager::Stop() {
    {
        const std::lock_guard lock(m_Mutex);
        m_IsStopping = true;
        m_Changed.notify_all();
    }
    // The running operation may need the main thread to integrate objects or to run its step, so
    // waiting for the exit at once could block both threads for good.
    RunUntilIdle();
    m_Thread.WaitForExit();

    // Reset only when the thread has ended; earlier, the thread could miss the flag and take
    // another operation. From here on the queue needs no lock either.
    m_IsStopping = false;
    for (const Operation& operation : std::exchange(m_Queue, {})) operation->DropCoroutineCallback();
}

void PreloadManager::StartThreadIfNeeded() {
    if (m_Thread.IsRunning() || !IsLoading()) return;
    m_Thread.SetPriority(kBelowNormalPriority);
    m_Thread.Run([this] { LoadingThreadMain(); }, kLoadingThreadStackSize);
}

bool PreloadManager::RunMainThreadWork() {
    GetPreloadHooks().uploadQueuedTextures();
    const bool isOutOfTime =
        AccessPersistentManager().IntegrateThreadedObjects(GetIntegrationBudget(GetThreadPriority()));

    std::unique_lock lock(m_Mutex);
    // Taken and cleared under the lock, so that the step runs once.
    PreloadManagerOperation* due = std::exchange(m_DueForIntegration, nullptr);
    lock.unlock();
    if (due) {
        due->IntegrateMainThread();
        m_MainThreadStepDone.Post();
    }

    ProcessFinishedOperations();
    return isOutOfTime;
}

void PreloadManager::RunUntilIdle() {
    // To be called with the mutex held. While stopping, queued operations don't count: with one
    // running and three queued, the loop ends after the one, and `Stop` drops the three.
    const auto isIdle = [this] { return !m_Current && (m_Queue.empty() || m_IsStopping || !m_Thread.IsRunning()); };
    std::unique_lock lock(m_Mutex);
    while (!isIdle()) {
        lock.unlock();
        const bool hasMoreWork = RunMainThreadWork();
        lock.lock();
        if (!hasMoreWork) {
            // Objects that have been read don't signal `m_Changed`, hence the short limit. A step
            // that falls due or the end of the work cuts the wait short.
            m_Changed.wait_for(lock, kIntegrationPollInterval, [&] { return m_DueForIntegration || isIdle(); });
        }
    }
    lock.unlock();
    // The last operation may have finished after the last pass of the loop, and its callback would
    // otherwise wait for another update.
    ProcessFinishedOperations();
}

void PreloadManager::ProcessFinishedOperations() {
    std::unique_lock lock(m_Mutex);
    // A callback may queue operations or finish others, so the list is emptied first. The
    // references held here keep the operations alive meanwhile.
    const std::vector<Operation> finished = std::exchange(m_Finished, {});
    lock.unlock();
    for (const Operation& operation : finished) operation->InvokeCoroutineCallback();
}

bool PreloadManager::HasOperationThat(bool (PreloadManagerOperation::*answersTrue)() const) const {
    // `m_Current` is null between operations. The question is asked with the mutex held, so an
    // answer must not call the manager.
    const auto isMeant = [=](const Operation& operation) { return operation && ((*operation).*answersTrue)(); };
    const std::lock_guard lock(m_Mutex);
    return isMeant(m_Current) || std::ranges::any_of(m_Queue, isMeant);
}

void PreloadManager::LoadingThreadMain() {
    GetPreloadHooks().attachLoadingThread();
    while (PreloadManagerOperation* operation = TakeNextOperation()) {
        operation->Perform();
        if (operation->HasIntegrateMainThread()) WaitForMainThreadStep(*operation);

        const std::lock_guard lock(m_Mutex);
        m_Finished.push_back(std::move(m_Current));
        m_Changed.notify_all();
    }
    GetPreloadHooks().detachLoadingThread();
}

PreloadManagerOperation* PreloadManager::TakeNextOperation() {
    std::unique_lock lock(m_Mutex);
    m_Changed.wait(lock, [this] { return m_IsStopping || !m_Queue.empty(); });
    if (m_IsStopping) return nullptr;

    // Of equal priorities, max_element finds the one queued first.
    const auto next = std::ranges::max_element(m_Queue, {}, &PreloadManagerOperation::GetPriority);
    // Leaves the queue and becomes current under one lock, so `IsLoading` never sees a moment in
    // which it is neither.
    m_Current = std::move(*next);
    m_Queue.erase(next);
    return m_Current.get();
}

void PreloadManager::WaitForMainThreadStep(PreloadManagerOperation& operation) {
    {
        const std::lock_guard lock(m_Mutex);
        m_DueForIntegration = &operation;
        m_Changed.notify_all();
    }
    // Waits without the mutex, which the main thread needs to fetch the step. The semaphore
    // counts, so a post that comes before the wait isn't lost.
    m_MainThreadStepDone.Wait();
}

}  // namespace vexil
