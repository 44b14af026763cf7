#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "transport/system/NetTime.h"

namespace vexil::net {

/// The transport's time, for as long as this lives. It passes only in Run and in the library's own sleeps, a
/// millisecond at a time, and every peer makes one pass in each. No thread is involved. The engine's ManualClock is a
/// separate matter: a test may have either or both.
class DrivenClock final : public TimeDriver {
public:
    explicit DrivenClock(TimeMS start = 1000) : m_Now(start * kMicrosecondsPerMS) { SetTimeDriver(this); }
    ~DrivenClock() { SetTimeDriver(nullptr); }
    DrivenClock(const DrivenClock&) = delete;
    DrivenClock& operator=(const DrivenClock&) = delete;

    void Run(TimeMS duration);
    /// False if `limit` passes first.
    bool RunUntil(const std::function<bool()>& isDone, TimeMS limit = 30'000);

    TimeUS Now() const override { return m_Now; }
    void Sleep(TimeMS duration) override { Run(duration); }
    /// Runs `task` every millisecond, also while some peer blocks. That is how a server double gets its turns.
    void AddTask(const void* owner, std::function<void()> task) override;
    void RemoveTask(const void* owner) override;

private:
    struct Task {
        const void* owner;
        std::function<void()> run;
        bool isRunning = false;
        bool isRemoved = false;
    };

    TimeUS m_Now;
    std::vector<std::shared_ptr<Task>> m_Tasks;
};

}  // namespace vexil::net
