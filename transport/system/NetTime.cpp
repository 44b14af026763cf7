#include "transport/system/NetTime.h"

#include <atomic>
#include <chrono>
#include <thread>

namespace vexil::net {
namespace {

std::atomic<TimeDriver*> gTimeDriver;

}  // namespace

TimeUS GetTimeUS() {
    if (const TimeDriver* driver = gTimeDriver) return driver->Now();

    using Clock = std::chrono::steady_clock;
    static const Clock::time_point origin = Clock::now();
    return std::chrono::duration_cast<std::chrono::microseconds>(Clock::now() - origin).count();
}

void NetSleep(TimeMS duration) {
    if (TimeDriver* driver = gTimeDriver) {
        driver->Sleep(duration);
    } else {
        std::this_thread::sleep_for(std::chrono::milliseconds(duration));
    }
}

void SetTimeDriver(TimeDriver* driver) {
    gTimeDriver = driver;
}

TimeDriver* GetTimeDriver() {
    return gTimeDriver;
}

}  // namespace vexil::net
