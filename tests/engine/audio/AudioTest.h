#pragma once

#include <gmock/gmock.h>

#include "audio/System.h"
#include "engine/audio/AudioClasses.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioLowPassFilter.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/AudioReverbZone.h"
#include "engine/audio/AudioSource.h"
#include "engine/physics/PhysicsClasses.h"
#include "tests/support/Probe.h"
#include "tests/support/TestEngine.h"
#include "tests/support/TestSounds.h"

namespace vexil {

inline AudioClip& CreateClip(const std::string& file, const AudioClip::Settings& settings = {.is3D = false}) {
    AudioClip& clip = CreateObject<AudioClip>();
    clip.SetAudioData(settings, {file.begin(), file.end()});
    clip.AwakeAfterLoad(AwakeMode::kCreated);
    return clip;
}

/// Runs the audio manager at its place in an engine's frames.
inline void AddAudioSteps(TestEngine& engine) {
    engine.steps.afterLateUpdate = [] { GetAudioManager().Update(); };
}

/// An engine with every audio class, and a listener at the origin.
class AudioTest : public testing::Test {
protected:
    /// Of output, in one frame of the engine.
    static constexpr size_t kFrameLength = 882;

    AudioTest() {
        AddAudioSteps(engine);
        engine.RunFrames(2);
    }

    AudioSource& AddSource(AudioClip& clip, const Vector3f& position = {}) {
        AudioSource& source = engine.Spawn<AudioSource>();
        source.SetPlayOnAwake(false);
        source.SetAudioClip(&clip);
        source.FindComponent<Transform>()->SetPosition(position);
        source.AwakeAfterLoad(AwakeMode::kCreated);
        return source;
    }

    /// Runs frames and answers their left side; `heard` has both.
    const Signal& Listen(int frames = 1) {
        heard.Start(GetAudioManager().GetSystem());
        engine.RunFrames(frames);
        return heard.left;
    }

    Recording heard;
    TestEngine engine{[] {
        UseAudioClasses();
        UsePhysicsClasses();
        UseClass<AudioLowPassFilter, AudioReverbZone, Probe>();
    }};
    AudioListener& listener = engine.Spawn<AudioListener>();
    const std::string steady = MakeWav(Signal(kTestSampleRate, 0.25f));
};

}  // namespace vexil
