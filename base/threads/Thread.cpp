/*
 * Runs a stored function on a POSIX thread and tracks it with an atomic running flag and an
 * optional handle. Run fills the state and creates the thread, Start calls the function and clears
 * the flag, and WaitForExit raises the quit flag and joins. The new thread works on the Thread
 * object itself, so the object must stay in place until the join. Priorities are kept as an
 * abstract level and translated for the scheduler's current policy when applied.
 */
#include "base/threads/Thread.h"

#include <cerrno>
#include <ctime>

#include "base/Log.h"
#include "base/math/Scalar.h"
#include "base/text/Strings.h"

namespace vexil {
namespace {

struct Scheduling {
    int policy = SCHED_OTHER;
    sched_param param{};
};

/// A short-lived thread may be gone before its scheduling is read or set; that is no failure.
bool IsFailure(int error) {
    return error != 0 && error != ESRCH;
}

Scheduling ReadScheduling(pthread_t thread) {
    Scheduling scheduling;
    if (IsFailure(pthread_getschedparam(thread, &scheduling.policy, &scheduling.param))) {
        LogError("pthread_getschedparam(thread, &policy, &param)");
    }
    return scheduling;
}

int SchedulerPriority(ThreadPriority priority, int policy, int defaultPriority) {
    const int lowest = sched_get_priority_min(policy);
    switch (priority) {
        // Halfway between the lowest and the default: with 1 and 31 this gives 1 + 30 / 2 = 16.
        case kBelowNormalPriority: return lowest + (defaultPriority - lowest) / 2;
        case kNormalPriority: return defaultPriority;
        case kHighPriority: return sched_get_priority_max(policy);
        default: return lowest;
    }
}

}  // namespace

Thread::~Thread() {
    if (m_Running || m_Handle) LogError("***Thread was not cleaned up!***");
}

bool Thread::Run(std::function<void()> entry, size_t stackSize) {
    m_Entry = std::move(entry);
    m_QuitRequested = false;
    // Set before pthread_create, because a short function may finish and clear the flag before
    // that call returns. Setting it afterwards could leave it true for good.
    m_Running = true;

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    if (stackSize != 0) pthread_attr_setstacksize(&attributes, stackSize);
    pthread_t handle;
    const int error = pthread_create(&handle, &attributes, &Start, this);
    pthread_attr_destroy(&attributes);
    if (error != 0) {
        m_Running = false;
        LogError(Format("Error creating thread: %d", error));
        return false;
    }

    m_Handle = handle;
    // Read before any priority is applied, so that kNormalPriority can later return to this value.
    m_DefaultPriority = ReadScheduling(handle).param.sched_priority;
    if (m_Priority != kNormalPriority) ApplyPriority();
    return true;
}

void* Thread::Start(void* self) {
    Thread& thread = *static_cast<Thread*>(self);
    thread.m_Entry();
    thread.m_Running = false;
    return nullptr;
}

void Thread::WaitForExit(bool signalQuit) {
    // This is only a request: the join below blocks until the function returns, so a long-running
    // function has to poll the flag.
    if (m_Running && signalQuit) m_QuitRequested = true;
    if (m_Handle) {
        if (const int error = pthread_join(*m_Handle, nullptr)) LogError(Format("Error joining threads: %d", error));
        m_Handle.reset();
    }
    // After a successful join Start has already cleared the flag, so finding it still set is
    // reported.
    if (m_Running.exchange(false)) LogError("Thread shouldn't be running anymore");
}

void Thread::SetPriority(ThreadPriority priority) {
    const bool changed = priority != m_Priority;
    m_Priority = priority;
    // Before Run there is no thread to change; the level is just stored, and Run applies it.
    if (changed && m_Running) ApplyPriority();
}

void Thread::ApplyPriority() {
    // The policy is read back and kept; only the priority within it changes.
    auto [policy, param] = ReadScheduling(*m_Handle);
    param.sched_priority = SchedulerPriority(m_Priority, policy, m_DefaultPriority);
    if (IsFailure(pthread_setschedparam(*m_Handle, policy, &param))) {
        LogError("pthread_setschedparam(thread, policy, &param)");
    }
}

void Thread::Sleep(double seconds) {
    constexpr int64_t kMicrosecondsPerSecond = 1'000'000;
    const int64_t microseconds = SaturatingCast<int64_t>(seconds * kMicrosecondsPerSecond);
    if (microseconds <= 0) return;

    // For 1.5 seconds this holds 1 second and 500,000,000 nanoseconds. nanosleep writes the
    // unslept rest back into it, so a retry does not start the full time again.
    timespec left{microseconds / kMicrosecondsPerSecond, microseconds % kMicrosecondsPerSecond * 1000};
    // The managed collector stops threads with signals, which cut a sleep short.
    while (nanosleep(&left, &left) != 0 && errno == EINTR) continue;
}

}  // namespace vexil
