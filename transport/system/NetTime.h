#pragma once

#include <cstdint>
#include <functional>

namespace vexil::net {

using TimeUS = uint64_t;
using TimeMS = uint64_t;

constexpr TimeUS kMicrosecondsPerMS = 1000;

/// The monotonic clock, counted from its first reading in the process.
TimeUS GetTimeUS();

inline TimeMS GetTimeMS() {
    return GetTimeUS() / kMicrosecondsPerMS;
}

/// Whether more than `span` lies between `since` and `now`. Another thread may have read `since` after `now`.
constexpr bool HasElapsed(uint64_t span, uint64_t since, uint64_t now) {
    return now > since && now - since > span;
}

/// Blocks for at least that long.
void NetSleep(TimeMS duration);

/// Takes the place of the clock and of the threads. A peer started under a driver hands it the work of its update
/// thread as a task, so a whole network runs on one thread, repeatably and as fast as the driver likes.
class TimeDriver {
public:
    virtual TimeUS Now() const = 0;
    /// Lets the time pass, running the tasks.
    virtual void Sleep(TimeMS duration) = 0;
    virtual void AddTask(const void* owner, std::function<void()> task) = 0;
    virtual void RemoveTask(const void* owner) = 0;

protected:
    ~TimeDriver() = default;
};

/// Null goes back to real time. To be changed only while no peer runs.
void SetTimeDriver(TimeDriver* driver);
TimeDriver* GetTimeDriver();

}  // namespace vexil::net
