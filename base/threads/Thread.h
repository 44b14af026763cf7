#pragma once

#include <pthread.h>

#include <atomic>
#include <cstddef>
#include <functional>
#include <optional>

namespace vexil {

/// Any other value counts as kLowPriority.
enum ThreadPriority : int { kLowPriority = 0, kBelowNormalPriority = 1, kNormalPriority = 2, kHighPriority = 4 };

/// Runs one function on a thread of its own. The owner must call WaitForExit before it destroys or reuses the object.
class Thread {
public:
    Thread() = default;
    ~Thread();
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;

    /// Starts `entry`. A `stackSize` of 0 bytes takes the system's. On failure, logs and stays not running.
    bool Run(std::function<void()> entry, size_t stackSize = 0);

    /// Joins the thread, after asking it to stop if `signalQuit`.
    void WaitForExit(bool signalQuit = true);

    /// May be called before Run.
    void SetPriority(ThreadPriority priority);
    ThreadPriority GetPriority() const { return m_Priority; }

    /// True from Run until the function has returned.
    bool IsRunning() const { return m_Running; }
    /// For the thread's function to poll.
    bool IsQuitSignaled() const { return m_QuitRequested; }

    /// Sleeps the calling thread, to the whole microsecond.
    static void Sleep(double seconds);

private:
    static void* Start(void* self);
    void ApplyPriority();

    std::optional<pthread_t> m_Handle;  ///< Absent before Run and after the join.
    std::function<void()> m_Entry;
    std::atomic<bool> m_Running = false;
    std::atomic<bool> m_QuitRequested = false;
    ThreadPriority m_Priority = kNormalPriority;
    int m_DefaultPriority = 0;  ///< The scheduler's priority for the thread when it was made.
};

}  // namespace vexil
