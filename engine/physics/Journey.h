#pragma once

#include <algorithm>
#include <limits>

#include "base/math/Quaternion.h"
#include "base/math/Vector3.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {

/// The way of a kinematic body to where it is to be: in the next fixed step or, as frames seldom fit the steps, evenly
/// over those until the next frame's scripts. T is a position or a rotation.
template <class T>
class Journey {
public:
    bool IsUnderWay() const { return m_IsUnderWay; }
    const T& GetGoal() const { return m_Goal; }
    void Stop() { m_IsUnderWay = false; }

    void Start(const T& goal, bool isForNextStep) {
        m_Goal = goal;
        m_Arrival = isForNextStep ? 0 : std::numeric_limits<double>::infinity();
        m_IsUnderWay = true;
    }

    /// Where it gets from `place` in the present step.
    T Advance(const T& place, float stepSeconds) {
        constexpr float kWhole = 0.999f;
        const TimeManager& time = GetTimeManager();
        m_Arrival = std::min(m_Arrival, time.GetFrameTime());
        const auto secondsLeft = static_cast<float>(m_Arrival - time.GetFixedTime()) + stepSeconds;
        m_IsUnderWay = secondsLeft * kWhole > stepSeconds;
        return m_IsUnderWay ? Between(place, m_Goal, stepSeconds / secondsLeft) : m_Goal;
    }

private:
    // Rounding must not make a resting body seem to move.
    static Vector3f Between(const Vector3f& a, const Vector3f& b, float share) { return a + (b - a) * share; }
    static Quaternionf Between(const Quaternionf& a, const Quaternionf& b, float share) {
        return a == b ? a : Slerp(a, b, share);
    }

    T m_Goal;
    double m_Arrival = 0;  ///< By the frame clock.
    bool m_IsUnderWay = false;
};

}  // namespace vexil
