#include "engine/audio/VelocityMeter.h"

#include <utility>

#include "engine/scene/time/TimeManager.h"

namespace vexil {

void VelocityMeter::Start(const Vector3f& position) {
    m_Position = position;
    m_FixedTime = GetTimeManager().GetFixedTime();
    m_ByFrames = m_BySteps = {};
}

void VelocityMeter::Update(const Vector3f& position) {
    const TimeManager& time = GetTimeManager();
    const Vector3f way = position - std::exchange(m_Position, position);
    const auto stepSeconds = static_cast<float>(time.GetFixedTime() - std::exchange(m_FixedTime, time.GetFixedTime()));
    const Vector3f byFrames = way * time.GetInverseDeltaTime();
    Vector3f bySteps = m_BySteps;
    if (stepSeconds > 0) {
        bySteps = way / stepSeconds;
    } else if (way != Vector3f::kZero) {
        bySteps = byFrames;  // What moves between steps moves by frames.
    }

    m_Unevenness *= 0.9f;
    if (m_BySteps != Vector3f::kZero) {
        const float speeds = Magnitude(byFrames) + Magnitude(m_ByFrames) + Magnitude(bySteps) + Magnitude(m_BySteps);
        m_Unevenness += (Magnitude(byFrames - m_ByFrames) - Magnitude(bySteps - m_BySteps)) / speeds;
    }
    m_ByFrames = byFrames;
    m_BySteps = bySteps;
}

Vector3f VelocityMeter::GetVelocity() const {
    return m_Unevenness > 0 ? m_BySteps : m_ByFrames;
}

}  // namespace vexil
