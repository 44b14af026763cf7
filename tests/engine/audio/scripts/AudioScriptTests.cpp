#include "tests/engine/audio/AudioTest.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"

namespace vexil {
namespace {

/// Has a game object "Speaker" whose source holds a clip of a tenth of a second.
struct AudioScriptEngine : ScriptTestEngine {
    AudioScriptEngine() : ScriptTestEngine(UseAudioClasses) {
        AddAudioSteps(*this);
        AudioSource& source = Spawn<AudioSource>("Speaker");
        source.SetPlayOnAwake(false);
        source.SetAudioClip(&CreateClip(MakeWav(MakeRamp(kTestSampleRate / 10))));
    }
};

const UseScriptTestEngine<AudioScriptEngine> kEngine;

}  // namespace
}  // namespace vexil
