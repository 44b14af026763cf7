/*
 * Answers the time from the steady clock, unless a ManualClock has registered itself in the global
 * pointer.
 */
#include "base/Clock.h"

#include <chrono>

namespace vexil {
namespace {

std::atomic<const ManualClock*> gManualClock;

}  // namespace

double TimeSinceLaunch() {
    if (const ManualClock* manual = gManualClock) return manual->Now();

    const auto now = std::chrono::steady_clock::now();
    // Fixed by the first call that gets here, after `now` was taken, so that call answers exactly
    // 0.
    static const auto launch = now;
    return std::chrono::duration<double>(now - launch).count();
}

bool IsClockDriven() {
    return gManualClock != nullptr;
}

ManualClock::ManualClock(double seconds) : m_Seconds(seconds) {
    gManualClock = this;
}

ManualClock::~ManualClock() {
    gManualClock = nullptr;
}

}  // namespace vexil
