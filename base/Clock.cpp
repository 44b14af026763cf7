#include "base/Clock.h"

#include <chrono>

namespace vexil {
namespace {

std::atomic<const ManualClock*> g_ManualClock;

}  // namespace

double TimeSinceLaunch() {
    if (const ManualClock* manual = g_ManualClock) return manual->Now();

    const auto now = std::chrono::steady_clock::now();
    static const auto launch = now;
    return std::chrono::duration<double>(now - launch).count();
}

bool IsClockDriven() {
    return g_ManualClock != nullptr;
}

ManualClock::ManualClock(double seconds) : m_Seconds(seconds) {
    g_ManualClock = this;
}

ManualClock::~ManualClock() {
    g_ManualClock = nullptr;
}

}  // namespace vexil
