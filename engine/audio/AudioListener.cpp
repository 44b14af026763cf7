#include "engine/audio/AudioListener.h"

#include "engine/audio/AudioManager.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {

void AudioListener::InitializeClass() {
    RegisterMessageMethod<AudioListener, &AudioListener::ApplyFilters>(messages::kOnDidAddComponent);
}

void AudioListener::AddToManager() {
    TrackPosition();
    GetAudioManager().AddListener(m_Node);
    ApplyFilters();
}

void AudioListener::ApplyFilters() {
    if (Chime::ChannelGroup* group = GetAudioManager().GetWetParentGroup()) MoveFiltersTo(*group);
}

void AudioListener::Update3DAttributes() {
    const Vector3f velocity = TrackPosition();
    GetAudioManager().SetListenerAttributes(GetLastPosition(), velocity, GetWorldDirection(Vector3f::kYAxis),
                                            GetWorldDirection(Vector3f::kZAxis));
}

}  // namespace vexil
