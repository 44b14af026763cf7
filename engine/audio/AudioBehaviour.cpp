#include "engine/audio/AudioBehaviour.h"

#include <utility>

#include "audio/core/mixing/ChannelGroup.h"
#include "base/Log.h"
#include "engine/audio/AudioFilter.h"
#include "engine/audio/AudioResultText.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Transform.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// Half the speed of sound. What covers more has been put elsewhere.
constexpr float kHighestSpeed = 170;

template <class Visitor>
void ForEachFilter(const GameObject* gameObject, Visitor visit) {
    for (size_t i = 0; gameObject && i < gameObject->GetComponentCount(); ++i) {
        if (!Object::IsClassDerivedFrom(gameObject->GetComponentClassIDAtIndex(i), ClassID::kAudioFilter)) continue;
        if (Component* filter = gameObject->GetComponentAtIndex(i)) visit(static_cast<AudioFilter&>(*filter));
    }
}

}  // namespace

void AudioBehaviour::Update() {
    if (!GetGameObject()) return;
    const double time = GetMotionTime();
    // While its time stands still, a velocity stays as it is, like that of a body.
    if (time > m_LastTime) {
        const Vector3f position = GetWorldPosition();
        const Vector3f way = position - std::exchange(m_LastPosition, position);
        const auto seconds = static_cast<float>(time - std::exchange(m_LastTime, time));
        m_Velocity = Magnitude(way) < kHighestSpeed * seconds ? way / seconds : Vector3f::kZero;
    }
    UpdateInSpace();
}

void AudioBehaviour::ResetVelocity() {
    m_Velocity = {};
    m_LastPosition = GetWorldPosition();
    m_LastTime = GetMotionTime();
}

/// Of the clock by which it moves: physics moves what is on a body in its steps, and all else moves in each frame.
double AudioBehaviour::GetMotionTime() const {
    const TimeManager& time = GetTimeManager();
    for (const Transform* above = FindComponent<Transform>(); above; above = above->GetParent()) {
        const auto* body = above->FindComponent<Rigidbody>();
        if (body) return body->GetInterpolate() ? time.GetFrameTime() : time.GetFixedTime();
    }
    return time.GetFrameTime();
}

void AudioBehaviour::MoveFiltersTo(Chime::ChannelGroup& group) {
    ForEachFilter(GetGameObject(), [&](AudioFilter& filter) {
        Chime::DSP* effect = filter.GetDSP();
        const CHIME_RESULT result = effect ? group.addDSP(*effect) : Chime::kOk;
        if (result != Chime::kOk) LogError(AudioResultText(result), GetInstanceID());
    });
}

void AudioBehaviour::ReleaseFilterDSPs() {
    ForEachFilter(GetGameObject(), [](AudioFilter& filter) { filter.ReleaseDSP(); });
}

Vector3f AudioBehaviour::GetWorldPosition() const {
    const Transform* transform = FindComponent<Transform>();
    return transform ? transform->GetPosition() : Vector3f::kZero;
}

Vector3f AudioBehaviour::GetWorldDirection(const Vector3f& localDirection) const {
    const Transform* transform = FindComponent<Transform>();
    return transform ? NormalizeSafe(transform->TransformDirection(localDirection)) : localDirection;
}

}  // namespace vexil
