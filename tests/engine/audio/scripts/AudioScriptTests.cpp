#include "engine/scripting/bindings/InternalCalls.h"
#include "tests/engine/audio/AudioTest.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestModule.h"

namespace vexil {
namespace {

/// The loudest sample since the last call.
float TakeLoudest() {
    static Recording heard;
    const float loudest = heard.left.empty() ? 0 : std::ranges::max(heard.left);
    heard.Start(GetAudioManager().GetSystem());
    return loudest;
}

/// Has a game object "Speaker" whose source holds a clip of a tenth of a second, one "Band" with a module, and
/// "Greeter", which plays whenever it is switched on.
struct AudioScriptEngine : ScriptTestEngine {
    AudioScriptEngine() : ScriptTestEngine(UseAudioClasses) {
        AddAudioSteps(*this);
        InternalCalls("Ears").Add<TakeLoudest>("TakeLoudest");
        AudioSource& source = Spawn<AudioSource>("Speaker");
        source.SetPlayOnAwake(false);
        source.SetAudioClip(&CreateClip(MakeWav(MakeRamp(kTestSampleRate / 10))));

        AudioSource& band = Spawn<AudioSource>("Band");
        band.SetPlayOnAwake(false);
        band.SetAudioClip(&CreateClip(TestModule{.patterns = {{"C-4 01"}}}.ToBytes(), {.type = Chime::SoundType::kXM}));

        AudioSource& greeter = Spawn<AudioSource>("Greeter");
        greeter.SetPlayOnAwake(true);
        greeter.SetAudioClip(source.GetAudioClip());
    }
};

const UseScriptTestEngine<AudioScriptEngine> kEngine;

}  // namespace
}  // namespace vexil
