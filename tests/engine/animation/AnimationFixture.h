#pragma once

#include <gmock/gmock.h>

#include "engine/animation/Animation.h"
#include "engine/animation/AnimationClasses.h"
#include "engine/animation/AnimationClip.h"
#include "engine/animation/AnimationManager.h"
#include "tests/support/TestEngine.h"

namespace vexil {

/// From `from` at time 0 to `to` at time `length`, at a steady pace.
template <class Curve, class T>
Curve MakeLine(const T& from, const T& to, float length = 1) {
    const T slope = (to - from) / length;
    const typename Curve::Key keys[] = {{0, from, slope, slope}, {length, to, slope, slope}};
    Curve curve;
    curve.Assign(keys);
    return curve;
}

/// Moves its game object along x from `from` to `to`.
inline AnimationClip& MakeSlide(std::string_view name, float from, float to, WrapMode wrapMode = WrapMode::kLoop,
                                float length = 1) {
    AnimationClip& clip = CreateObject<AnimationClip>();
    clip.SetName(name);
    clip.m_WrapMode = wrapMode;
    clip.m_PositionCurves = {{"", MakeLine<AnimationCurveVec3>(Vector3f{from, 0, 0}, Vector3f{to, 0, 0}, length)}};
    clip.AwakeAfterLoad(AwakeMode::kCreated);
    return clip;
}

/// Gives the test engine the two animation passes of the player loop.
inline void StepAnimationsIn(TestEngine& engine) {
    engine.steps.fixedStep = engine.steps.afterUpdate = [] { GetAnimationManager().Update(); };
}

/// One `Animation` that the test steps by hand, on an engine whose clock stands at 0.
template <class Engine>
class AnimationFixture : public testing::Test {
protected:
    explicit AnimationFixture(const std::function<void()>& useClasses = UseAnimationClasses) : engine(useClasses) {}

    /// Gives the component its one clip, and plays that.
    AnimationState& PlayOnly(AnimationClip& clip) {
        animation.SetClips({&clip});
        animation.Play(clip.GetName());
        return GetState(clip.GetName());
    }

    AnimationState& GetState(std::string_view name) { return *animation.FindStateByName(name); }
    void Step(double seconds) { animation.UpdateAnimation(m_Time += seconds); }
    float GetX() const { return transform.GetLocalPosition().x; }

    Engine engine;
    Animation& animation = engine.template Spawn<Animation>("Puppet");
    Transform& transform = *animation.template FindComponent<Transform>();

private:
    double m_Time = 0;
};

}  // namespace vexil
