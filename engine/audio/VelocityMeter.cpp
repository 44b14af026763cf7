#include "engine/audio/VelocityMeter.h"

#include <algorithm>
#include <bit>

#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// Between squared speeds that count as the same. The latest of these knows best where a curve leads.
constexpr float kSteadiness = 0.95f;
/// The square of the part by which speeds may differ that still agree.
constexpr float kAgreement = 0.0025f;
/// Less is but rounding.
constexpr float kLeastUnevenness = 0.01f;
/// Half the speed of sound. What seems to be faster at first has more likely been put elsewhere.
constexpr float kFastestLaunch = 170;

}  // namespace

void VelocityMeter::Start(const Vector3f& position, const Vector3f& velocity) {
    m_Position = position;
    m_FixedTime = GetTimeManager().GetFixedTime();
    m_ByFrames = m_BySteps = Readings(velocity);
    m_IsInPlace = false;
}

void VelocityMeter::Update(const Vector3f& position) {
    if (!m_IsInPlace) {
        Start(position, m_ByFrames.latest);
        m_IsInPlace = true;
        return;
    }
    const TimeManager& time = GetTimeManager();
    const Vector3f way = position - std::exchange(m_Position, position);
    const auto stepSeconds = static_cast<float>(time.GetFixedTime() - std::exchange(m_FixedTime, time.GetFixedTime()));
    if (time.GetDeltaTime() == 0) return;  // While time stands still, a velocity stays as it is, like that of a body.
    const Vector3f byFrames = way * time.GetInverseDeltaTime();
    // What moves between steps moves by frames.
    const Vector3f bySteps = stepSeconds > 0 ? way / stepSeconds : byFrames;
    const bool isStepReading = stepSeconds > 0 || way != Vector3f::kZero;

    m_Unevenness *= 0.9f;
    if (m_BySteps.latest != Vector3f::kZero) {
        const float frameChange = Magnitude(byFrames - m_ByFrames.latest);
        const float stepChange = isStepReading ? Magnitude(bySteps - m_BySteps.latest) : 0;
        m_Unevenness += (frameChange - stepChange) / (Magnitude(byFrames) + Magnitude(m_ByFrames.latest) +
                                                      Magnitude(bySteps) + Magnitude(m_BySteps.latest));
    }
    m_ByFrames.Add(byFrames);
    if (isStepReading) m_BySteps.Add(bySteps);
}

void VelocityMeter::Readings::Add(const Vector3f& velocity) {
    const bool isLaunch = std::exchange(isEmpty, false) && Magnitude(velocity) < kFastestLaunch;
    if (isLaunch) latest = earlier[0] = earlier[1] = velocity;
    earlier = {std::exchange(latest, velocity), earlier[0], earlier[1]};
    // What another player's computer moves comes in steps, with rests between them: it sets off time and again.
    departures = departures << 1 | (earlier[0] == Vector3f::kZero && latest != Vector3f::kZero);
    goesInSteps = std::popcount(departures) > (goesInSteps ? 0 : 1);
}

Vector3f VelocityMeter::Readings::GetConfirmed() const {
    if (goesInSteps) return Vector3f::kZero;
    // A jump is outvoted by the readings around it.
    for (const Vector3f& velocity : {latest, earlier[0]}) {
        const auto agrees = [&](const Vector3f& other) {
            return SqrMagnitude(other - velocity) <= kAgreement * SqrMagnitude(velocity);
        };
        if (agrees(latest) + std::ranges::count_if(earlier, agrees) >= 3) return velocity;
    }
    const std::array readings{latest, earlier[0], earlier[1], earlier[2]};
    const auto isSecondSlowest = [&](const Vector3f& velocity) {
        const float speed = SqrMagnitude(velocity);
        const auto isSlower = [&](const Vector3f& other) { return SqrMagnitude(other) < kSteadiness * speed; };
        const auto isFaster = [&](const Vector3f& other) { return kSteadiness * SqrMagnitude(other) > speed; };
        return std::ranges::count_if(readings, isSlower) <= 1 && std::ranges::count_if(readings, isFaster) <= 2;
    };
    const Vector3f& believed = *std::ranges::find_if(readings, isSecondSlowest);
    const auto isOpposite = [&](const Vector3f& other) { return Dot(other, believed) < 0; };
    return std::ranges::any_of(readings, isOpposite) ? Vector3f::kZero : believed;
}

Vector3f VelocityMeter::GetVelocity() const {
    return (m_Unevenness > kLeastUnevenness ? m_BySteps : m_ByFrames).GetConfirmed();
}

}  // namespace vexil
