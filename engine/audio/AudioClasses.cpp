/*
 * Names the audio classes in one place, so that callers of `UseAudioClasses` need none of the
 * class headers.
 */
#include "engine/audio/AudioClasses.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/AudioSource.h"
#include "engine/object/UseClass.h"

namespace vexil {

void UseAudioClasses() {
    UseClass<AudioManager, AudioClip, AudioSource, AudioListener>();
}

}  // namespace vexil
