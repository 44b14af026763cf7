#pragma once

#include <atomic>

namespace vexil {

/// Seconds since the first call, on the monotonic clock or, while one exists, on the ManualClock.
double TimeSinceLaunch();

/// True while a ManualClock exists.
bool IsClockDriven();

/// Takes over TimeSinceLaunch while it lives, so that its owner decides how time passes. At most one may exist.
class ManualClock {
public:
    explicit ManualClock(double seconds = 0);
    ~ManualClock();
    ManualClock(const ManualClock&) = delete;
    ManualClock& operator=(const ManualClock&) = delete;

    double Now() const { return m_Seconds; }
    void Set(double seconds) { m_Seconds = seconds; }
    void Advance(double seconds) { m_Seconds += seconds; }

private:
    std::atomic<double> m_Seconds;
};

}  // namespace vexil
