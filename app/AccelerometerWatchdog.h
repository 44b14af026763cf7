#pragma once

#include "platform/Accelerometer.h"

namespace vexil {

/// Passes an accelerometer's samples to the engine, and registers for them again now and then for as long as none has
/// arrived or the registration is lost.
class AccelerometerWatchdog {
public:
    /// Registers. The accelerometer must not be polled once the watchdog is gone.
    explicit AccelerometerWatchdog(Accelerometer& accelerometer);
    AccelerometerWatchdog(const AccelerometerWatchdog&) = delete;
    AccelerometerWatchdog& operator=(const AccelerometerWatchdog&) = delete;

    /// Once in each frame, also while the player is paused.
    void Check();

private:
    void RegisterAccelerometer();

    Accelerometer& m_Accelerometer;
    bool m_HasSample = false;
    int m_Countdown = 0;  ///< Frames until the next registration.
};

}  // namespace vexil
