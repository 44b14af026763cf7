#include "audio/System.h"
#include "base/math/Scalar.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/AudioSource.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

/// Scripts count delays at this rate, whatever the mixer's is.
constexpr double kScriptSampleRate = 44100;

void Play(AudioSource& self, uint64_t delay) {
    const double scale = GetAudioManager().GetSystem().getSoftwareFormat().rate / kScriptSampleRate;
    // A script casts the time left until a beat, and if the beat is past, the negative number wraps round.
    self.Play(SaturatingCast<uint64_t>(static_cast<double>(static_cast<int64_t>(delay)) * scale));
}

/// Without a clip, even a destroyed source raises nothing.
void PlayOneShot(MonoObject* self, AudioClip* clip, float volumeScale) {
    if (clip) ManagedToNative<AudioSource>(self).PlayOneShot(*clip, volumeScale);
}

}  // namespace

void RegisterAudioSourceBindings() {
    InternalCalls calls("AudioSource");
    calls.AddProperty<&AudioSource::GetAudioClip, &AudioSource::SetAudioClip>("clip");
    calls.AddProperty<&AudioSource::GetVolume, &AudioSource::SetVolume>("volume");
    calls.AddProperty<&AudioSource::GetPitch, &AudioSource::SetPitch>("pitch");
    calls.AddProperty<&AudioSource::GetLoop, &AudioSource::SetLoop>("loop");
    calls.AddGetter<&AudioSource::IsPlaying>("isPlaying");
    calls.Add<Play>("Play");
    calls.Add<PlayOneShot>("PlayOneShot");
    calls.Add<&AudioSource::Stop>("INTERNAL_CALL_Stop");
}

}  // namespace vexil
