/*
 * A thread requests a frame, waits for `FrameDone` and sleeps away what is left of the period.
 */
#include "app/FramePacer.h"

#include <algorithm>
#include <utility>

#include "base/Clock.h"
#include "base/threads/Thread.h"

namespace vexil {

/// After a real overrun the machine gets this long to do other things.
constexpr double kBreather = 0.001;

FramePacer::FramePacer(std::function<void()> requestFrame)
    : m_RequestFrame(std::move(requestFrame)), m_Thread([this](const std::stop_token& stop) { Pace(stop); }) {}

void FramePacer::FrameDone() {
    const std::lock_guard lock(m_Mutex);
    m_IsFrameDone = true;
    m_Changed.notify_one();
}

double FramePacer::GetRestAfter(double frameSeconds) {
    const double rest = kFramePeriod - frameSeconds;
    // With a period of 33.3 ms, a 20 ms frame leaves 13.3 ms, one of 34 ms nothing, and one of 40
    // ms the breather.
    return rest < -kBreather ? kBreather : std::max(rest, 0.0);
}

void FramePacer::Pace(const std::stop_token& stop) {
    while (!stop.stop_requested()) {
        const double start = TimeSinceLaunch();
        m_RequestFrame();
        {
            std::unique_lock lock(m_Mutex);
            // The flag keeps a `FrameDone` that comes before the wait; a stop request ends the
            // wait too.
            m_Changed.wait(lock, stop, [this] { return m_IsFrameDone; });
            m_IsFrameDone = false;
        }
        Thread::Sleep(GetRestAfter(TimeSinceLaunch() - start));
    }
}

}  // namespace vexil
