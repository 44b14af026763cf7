/*
 * Measures how fast sources and listeners move and keeps their filters' DSPs in the right group.
 * Motion is split between two clocks: `AfterFixedSteps` credits what has moved since the last
 * measurement to the fixed time, and `Update` credits the rest to the frame time. Both share
 * `m_LastPosition`, so no move counts twice and the two velocities can be added.
 */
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

/// Half the speed of sound. An object that covers more has been put elsewhere.
constexpr float kHighestSpeed = 170;

template <class Visitor>
void ForEachFilter(const GameObject* gameObject, Visitor visit) {
    for (size_t i = 0; gameObject && i < gameObject->GetComponentCount(); ++i) {
        // This check is what makes the cast below valid.
        if (!Object::IsClassDerivedFrom(gameObject->GetComponentClassIDAtIndex(i), ClassID::kAudioFilter)) continue;
        if (Component* filter = gameObject->GetComponentAtIndex(i)) visit(static_cast<AudioFilter&>(*filter));
    }
}

}  // namespace

void AudioBehaviour::AfterFixedSteps() {
    const double time = GetTimeManager().GetFixedTime();
    if (IsInterpolated()) {
        // The position is not touched, so the next `Update` counts the whole move by the frame
        // clock.
        m_StepMotion = {};
    } else if (time > m_StepMotion.time) {
        Measure(m_StepMotion, time);
    }
}

void AudioBehaviour::Update() {
    if (!GetGameObject()) return;
    Measure(m_FrameMotion, GetTimeManager().GetFrameTime());
    // The position has just been measured, so the next fixed-step measurement must start from now
    // as well.
    m_StepMotion.time = GetTimeManager().GetFixedTime();
    UpdateInSpace();
}

/// An object that moves while its time stands still was put there. Its velocity stays as it is, like that of a body.
void AudioBehaviour::Measure(Motion& motion, double time) {
    const Vector3f position = GetWorldPosition();
    // Stored even if no time has passed, so that a placement doesn't count as motion later.
    const Vector3f way = position - std::exchange(m_LastPosition, position);
    const auto seconds = static_cast<float>(time - std::exchange(motion.time, time));
    // In 0.02 s the limit is 3.4 units: a way of 2 gives 100 units per second, a way of 4 gives
    // zero.
    if (seconds > 0) motion.velocity = Magnitude(way) < kHighestSpeed * seconds ? way / seconds : Vector3f::kZero;
}

void AudioBehaviour::ResetVelocity() {
    m_LastPosition = GetWorldPosition();
    m_StepMotion = {GetTimeManager().GetFixedTime()};
    m_FrameMotion = {GetTimeManager().GetFrameTime()};
}

bool AudioBehaviour::IsInterpolated() const {
    // Starts at the object's own transform. A kinematic body without interpolation is passed over;
    // the first other body decides.
    for (const Transform* above = FindComponent<Transform>(); above; above = above->GetParent()) {
        const auto* body = above->FindComponent<Rigidbody>();
        // A kinematic body goes along with those above it.
        if (body && (body->GetInterpolate() || !body->IsKinematic())) return body->GetInterpolate();
    }
    return false;
}

void AudioBehaviour::MoveFiltersTo(Chime::ChannelGroup& group) {
    ForEachFilter(GetGameObject(), [&](AudioFilter& filter) {
        Chime::DSP* effect = filter.GetDSP();
        // A filter without a DSP is skipped, and an error doesn't keep the remaining filters from
        // moving.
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
