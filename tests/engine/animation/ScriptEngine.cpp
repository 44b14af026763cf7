#include "tests/engine/animation/AnimationFixture.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"

namespace vexil {
namespace {

/// Scripts cannot make clips, so a game object "Puppet" waits for them with two. "Talk" sends a row of events.
struct AnimationScriptEngine : ScriptTestEngine {
    AnimationScriptEngine() : ScriptTestEngine(UseAnimationClasses) {
        StepAnimationsIn(*this);
        Animation& puppet = Spawn<Animation>("Puppet");
        AnimationClip& walk = MakeSlide("Walk", 0, 1);
        AnimationClip& talk = MakeSlide("Talk", 0, 0, WrapMode::kOnce, 0.1f);
        for (const char* name : {"Nothing", "Unheard", "Int", "Float", "Text", "Mode", "Clip", "WrongClass", "Event",
                                 "Double", "Throw", "Wait"}) {
            talk.m_Events.push_back({0.05f, std::string("On") + name, "hello", &walk, 1.5f, 4});
        }
        puppet.SetClips({&walk, &talk});
    }
};

const UseScriptTestEngine<AnimationScriptEngine> kEngine;

}  // namespace
}  // namespace vexil
