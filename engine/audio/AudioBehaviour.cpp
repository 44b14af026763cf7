#include "engine/audio/AudioBehaviour.h"

#include "audio/core/mixing/ChannelGroup.h"
#include "base/Log.h"
#include "engine/audio/AudioFilter.h"
#include "engine/audio/AudioResultText.h"
#include "engine/scene/Transform.h"

namespace vexil {
namespace {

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
    m_Motion.Update(GetWorldPosition());
    UpdateInSpace();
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
