#pragma once

#include <functional>
#include <optional>

#include "base/math/Vector3.h"

struct _SDL_Sensor;

namespace vexil {

/// The host's accelerometer or, where there is none, that of a device lying at rest on its back.
class Accelerometer {
public:
    /// A sample is in g and points where gravity pulls; its time is in seconds since launch.
    using Delegate = std::function<void(const Vector3f& acceleration, double timestamp)>;

    Accelerometer();
    ~Accelerometer();
    Accelerometer(const Accelerometer&) = delete;
    Accelerometer& operator=(const Accelerometer&) = delete;

    /// The first sample comes with the next `Poll`, the others every `interval` seconds.
    void SetDelegate(Delegate delegate, double interval);
    bool HasDelegate() const { return m_Delegate != nullptr; }

    /// Delivers a sample if one is due and can be had.
    void Poll();

private:
    /// Nothing if the sensor fails.
    std::optional<Vector3f> Read() const;

    _SDL_Sensor* m_Sensor = nullptr;
    Delegate m_Delegate;
    double m_Interval = 0;
    double m_NextSampleTime = 0;
};

}  // namespace vexil
