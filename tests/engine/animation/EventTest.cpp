/*
 * Checks when the events of a clip fire, in which order, and what their handlers may do to the
 * playback that calls them. The fixture puts itself in place of the script runtime, so that events
 * land in CallEventHandler, which writes down the name and then runs the handler a test has stored
 * for it. A test starts a clip with Play, moves it with Run and compares the letters returned. The
 * slide goes from x = 0 to 1 in one second, so x equals the sample time.
 */
#include "engine/animation/binding/AnimatedScripts.h"
#include "engine/scene/lifetime/Destruction.h"
#include "tests/engine/animation/AnimationFixture.h"
#include "tests/support/ScriptTestEngine.h"

namespace vexil {
namespace {

/// Takes the place of the script runtime, and writes down the events of a clip of one second.
class Events : public AnimationFixture<ScriptTestEngine>, AnimatedScripts {
protected:
    Events() {
        engine.AddScript("Puppet", animation.GetGameObject());
        SetAnimatedScripts(this);
    }
    ~Events() override { SetAnimatedScripts(m_Runtime); }

    /// The events are named "a", "b" and so on.
    AnimationState& Play(WrapMode mode, const std::vector<float>& times) {
        AnimationClip& clip = MakeSlide("Slide", 0, 1, mode);
        // The name is built before the event is appended, so the first gets 'a' + 0: {0, 0.2, 0.9,
        // 1} become a, b, c and d.
        for (const float time : times) clip.m_Events.push_back({time, {char('a' + clip.m_Events.size())}});
        return PlayOnly(clip);
    }

    std::string Run(int steps, double seconds) {
        for (int i = 0; i < steps; ++i) Step(seconds);
        return std::exchange(fired, "");
    }

    std::string fired;
    std::map<std::string, std::function<void()>> on;

private:
    void CallEventHandler(Component&, AnimationEvent& event) override {
        fired += event.functionName;
        // The lookup comes first because operator[] would insert an empty function, and calling
        // that throws. Nothing reads the event after the call, since a handler may have deleted
        // its clip.
        if (on.contains(event.functionName)) on[event.functionName]();
    }
    const void* GetClass(Component&) override { return nullptr; }
    std::span<std::byte> GetInstanceMemory(Component&) override { return {}; }

    // Read before the constructor's body installs this object, so it holds the runtime that the
    // destructor puts back.
    AnimatedScripts* m_Runtime = GetAnimatedScripts();
};

TEST_F(Events, FireOncePerCycleAtAnyFrameRateAndInBothDirections) {
    struct Case {
        WrapMode mode;
        float speed;
        std::string cycle;
    };
    AnimationState& state = Play(WrapMode::kLoop, {0, 0.2f, 0.9f, 1});
    // A cycle lasts one second and begins at 0.5. Looping forwards passes 0.9, 1, 0 and 0.2, hence
    // "cdab". To and fro is two seconds long, so it runs at speed 2, and the events at its turning
    // points fire once: "cdcbab".
    for (const auto& [mode, speed, cycle] :
         {Case{WrapMode::kLoop, 1, "cdab"}, Case{WrapMode::kLoop, -1, "badc"}, Case{WrapMode::kPingPong, 2, "cdcbab"},
          Case{WrapMode::kPingPong, -2, "babcdc"}}) {
        // Most of these rates land on the seam itself, give or take a rounding error.
        for (const int stepsPerCycle : {4, 7, 10, 30, 50, 60}) {
            state.SetWrapMode(mode);
            state.SetSpeed(speed);
            state.SetTime(0.5f);
            for (int round = 0; round < 20; ++round) {
                ASSERT_EQ(Run(stepsPerCycle, 1.0 / stepsPerCycle), cycle) << speed << " " << stepsPerCycle;
            }
        }
    }
}

// From 0.8 the steps reach 1.1, 1.3 and 6.3. The last one passes five seams, yet fires b and a
// only once.
TEST_F(Events, AJumpSkipsThemAndALongStepPlaysOneWrap) {
    Play(WrapMode::kLoop, {0.2f, 0.9f}).SetTime(0.8f);
    EXPECT_EQ(Run(1, 0.3), "b");
    EXPECT_EQ(Run(1, 0.2), "a");
    EXPECT_EQ(Run(1, 5), "ba");
}

TEST_F(Events, AHandlerThatSetsTheTimeEndsTheStepThere) {
    AnimationState& state = Play(WrapMode::kLoop, {0.2f, 0.3f});
    on["a"] = [&] { state.SetTime(0); };
    EXPECT_EQ(Run(1, 0.5), "a");
    EXPECT_EQ(state.GetSampleTime(), 0);
}

TEST_F(Events, AHandlerThatTurnsPlaybackRoundLeavesItAtTheEvent) {
    AnimationState& state = Play(WrapMode::kLoop, {0.2f, 0.4f, 0.6f});
    on["b"] = [&] { state.SetSpeed(-1); };
    // In the first row the step from 0.75 meets a at 1.2 and b at 1.4, where it stops short of c
    // at 1.6. The way back to 1.1 meets a alone, not b again. In the last row, 1.6 is 0.4 on the
    // way down.
    for (const auto& [mode, start, firstStep, turnTime, secondStep] :
         {std::tuple{WrapMode::kLoop, 0.75f, "ab", 1.4, "a"},
          {WrapMode::kOnce, 0.0f, "ab", 0.4, "a"},
          {WrapMode::kClampForever, 0.3f, "b", 0.4, "a"},  // The step would have passed the end.
          {WrapMode::kPingPong, 0.9f, "cb", 1.6, "c"}}) {
        state.SetWrapMode(mode);
        state.SetSpeed(1);
        state.SetTime(start);
        EXPECT_EQ(Run(1, 0.9), firstStep);
        EXPECT_NEAR(state.GetTime(), turnTime, 1e-6);
        EXPECT_FLOAT_EQ(GetX(), 0.4f);
        EXPECT_EQ(Run(1, 0.3), secondStep);
    }
}

// A guard walks to and fro.
TEST_F(Events, AHandlerThatTurnsPlaybackRoundIsCalledOnceEachTime) {
    AnimationState& state = Play(WrapMode::kLoop, {0, 0.5f, 1});
    on["a"] = on["c"] = [&] { state.SetSpeed(-state.GetSpeed()); };
    for (const WrapMode mode : {WrapMode::kLoop, WrapMode::kOnce, WrapMode::kClampForever, WrapMode::kPingPong}) {
        state.SetWrapMode(mode);
        state.SetSpeed(1);
        state.SetTime(0.1f);
        // A turn drops the rest of its step. At 0.07 a step, the 0.9 to the first c take 13 steps
        // and each full way 15, so 13 + 15 + 15 + 15 = 58 ends just at the second a.
        EXPECT_EQ(Run(58, 0.07), "bcbabcba") << static_cast<int>(mode);
    }
}

TEST_F(Events, TheLastOneIsOverForAClipThatHoldsItsEnd) {
    AnimationState& state = Play(WrapMode::kClampForever, {1});
    EXPECT_EQ(Run(3, 0.7), "a");
    for (const float speed : {0, 1}) {
        state.SetSpeed(speed);
        EXPECT_EQ(Run(3, 0.7), "");
    }
}

// A tram waits at its stops, and a lift at both ends of its way.
TEST_F(Events, AHandlerThatHaltsPlaybackIsNotCalledAgainWhenItGoesOn) {
    AnimationState& state = Play(WrapMode::kLoop, {0, 0.5f, 1});
    for (const char* name : {"a", "b", "c"}) on[name] = [&] { state.SetSpeed(0); };
    const auto ride = [&](float speed) {
        state.SetSpeed(speed);
        const std::string stops = Run(7, 0.1);
        EXPECT_EQ(Run(2, 0.1), "") << "halted";
        return stops + " " + std::to_string(state.GetSampleTime()).substr(0, 3);
    };
    for (const WrapMode mode : {WrapMode::kLoop, WrapMode::kOnce, WrapMode::kClampForever, WrapMode::kPingPong}) {
        state.SetWrapMode(mode);
        state.SetTime(0.1f);
        for (const auto& [speed, stop] :
             {std::pair{1.0f, "b 0.5"}, {1, "c 1.0"}, {-1, "b 0.5"}, {-1, "a 0.0"}, {1, "b 0.5"}, {1, "c 1.0"}}) {
            EXPECT_EQ(ride(speed), stop) << static_cast<int>(mode);
        }
    }
}

// Such as a foe who has shrunk away and is to come back, and a vault whose wheel turns before its door opens.
TEST_F(Events, AsAClipEndsAnotherMayBreakItOffOrWaitForItsLastPose) {
    AnimationClip& first = MakeSlide("First", 0, 1, WrapMode::kOnce);
    first.m_Events = {{1, "over"}};
    AnimationClip& next = MakeSlide("Next", 0, 1);
    // Next moves another object, so x shows only what First leaves behind: 0 if the handler's Play
    // broke it off before its last pose, 1 if Next waited for it.
    next.m_PositionCurves[0].path = "Door";
    animation.SetClips({&first, &next});
    StepAnimationsIn(engine);
    for (const auto& [mode, x] : {std::pair{PlayMode::kStopSameLayer, 0}, {PlayMode::kQueue, 1}}) {
        on["over"] = [&, mode = mode] {
            transform.SetLocalPosition({});
            animation.Play("Next", mode);
        };
        animation.Stop();
        animation.Play("First");
        engine.RunFrames(36, 0.03);
        EXPECT_EQ(GetX(), x);
        EXPECT_TRUE(animation.IsPlaying());
    }
}

TEST_F(Events, AHandlerMayDestroyTheGameObjectAndTheClip) {
    AnimationClip* clip = Play(WrapMode::kPingPong, {0.2f, 0.3f}).GetClip();
    on["a"] = [&] {
        DestroyObjectWithChecks(animation.GetGameObject());
        Object::DeleteObject(clip);
    };
    // Left alone, the step would go on to b twice and to a once more, but it ends when its object
    // is gone.
    EXPECT_EQ(Run(1, 1.9), "a");
}

}  // namespace
}  // namespace vexil
