#include "platform/Accelerometer.h"

#include <SDL.h>

#include "base/Clock.h"

namespace vexil {

constexpr Vector3f kAtRest{0, 0, -1};

Accelerometer::Accelerometer() {
    SDL_InitSubSystem(SDL_INIT_SENSOR);
    for (int i = 0; i < SDL_NumSensors() && !m_Sensor; ++i) {
        if (SDL_SensorGetDeviceType(i) == SDL_SENSOR_ACCEL) m_Sensor = SDL_SensorOpen(i);
    }
    // SDL polls for events, in place of sleeping, for as long as its sensors are on.
    if (!m_Sensor) SDL_QuitSubSystem(SDL_INIT_SENSOR);
}

Accelerometer::~Accelerometer() {
    if (!m_Sensor) return;
    SDL_SensorClose(m_Sensor);
    SDL_QuitSubSystem(SDL_INIT_SENSOR);
}

void Accelerometer::SetDelegate(Delegate delegate, double interval) {
    m_Delegate = std::move(delegate);
    m_Interval = interval;
    m_NextSampleTime = 0;
}

void Accelerometer::Poll() {
    const double now = TimeSinceLaunch();
    if (!m_Delegate || now < m_NextSampleTime) return;
    m_NextSampleTime = now + m_Interval;
    if (const std::optional<Vector3f> sample = Read()) m_Delegate(*sample, now);
}

std::optional<Vector3f> Accelerometer::Read() const {
    if (!m_Sensor) return kAtRest;
    float push[3];
    if (SDL_SensorGetData(m_Sensor, push, 3) != 0) return std::nullopt;
    // SDL gives, in m/s^2, the push that holds the device up against gravity.
    return Vector3f{push[0], push[1], push[2]} / -SDL_STANDARD_GRAVITY;
}

}  // namespace vexil
