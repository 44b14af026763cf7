/*
 * Sets a delegate that passes samples to the engine and notes their arrival; `Check` sets it again
 * at intervals while it is missing or no sample has come.
 */
#include "app/AccelerometerWatchdog.h"

#include "base/Log.h"
#include "engine/input/Touches.h"

namespace vexil {

constexpr double kSecondsBetweenSamples = 1;
constexpr int kFramesBetweenRegistrations = 90;

AccelerometerWatchdog::AccelerometerWatchdog(Accelerometer& accelerometer) : m_Accelerometer(accelerometer) {
    RegisterAccelerometer();
}

void AccelerometerWatchdog::Check() {
    if (m_HasSample && m_Accelerometer.HasDelegate()) return;
    // The countdown starts at 0, so the first call to get here registers at once; the next
    // registration follows 90 such calls later.
    if (m_Countdown < 1) {
        PrintConsole("-> force accelerometer registration\n");
        RegisterAccelerometer();
        m_Countdown = kFramesBetweenRegistrations;
    }
    --m_Countdown;
}

void AccelerometerWatchdog::RegisterAccelerometer() {
    const auto deliver = [this](const Vector3f& acceleration, double timestamp) {
        OnAccelerometerSample(acceleration, timestamp);
        m_HasSample = true;
    };
    m_Accelerometer.SetDelegate(deliver, kSecondsBetweenSamples);
}

}  // namespace vexil
