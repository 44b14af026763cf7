/*
 * Registers the listener with the audio manager, hangs its filters in the wet parent group, and
 * passes its place, velocity and axes to the sound engine.
 */
#include "engine/audio/AudioListener.h"

#include "engine/audio/AudioManager.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {

void AudioListener::InitializeClass() {
    RegisterMessageMethod<AudioListener, &AudioListener::ApplyFilters>(messages::kOnDidAddComponent);
}

void AudioListener::AddToManager() {
    ResetVelocity();
    GetAudioManager().AddListener(m_Node);
    ApplyFilters();
}

void AudioListener::ApplyFilters() {
    // Without a started sound engine there is no group; `ReinitChime` applies the filters again
    // after a restart.
    if (Chime::ChannelGroup* group = GetAudioManager().GetWetParentGroup()) MoveFiltersTo(*group);
}

void AudioListener::UpdateInSpace() {
    GetAudioManager().SetListenerAttributes(GetWorldPosition(), GetVelocity(), GetWorldDirection(Vector3f::kYAxis),
                                            GetWorldDirection(Vector3f::kZAxis));
}

}  // namespace vexil
