/*
 * Plays clips on an Animation component frame by frame and reads x from its transform to learn
 * which clip is shown and how far along it is. The ranges of the three clips do not overlap, and
 * both Walk and Jump move one unit a second, so x gives the time: Jump after 1.5 s is at 11.5.
 * When clips blend, x is the mean by weight. Tolerances of 0.02 or 0.03 in x allow for one frame
 * of 0.02 s and some rounding.
 */
#include "engine/scene/time/TimeManager.h"
#include "tests/engine/animation/AnimationFixture.h"

namespace vexil {
namespace {

/// "Walk" loops from x = 0 to 1, "Jump" goes once from 10 to 12 in two seconds, and "Stand" stays at 100.
struct Playback : AnimationFixture<TestEngine> {
    // The empty entry gets no state: later tests count three.
    Playback() {
        animation.SetClips({&MakeSlide("Walk", 0, 1), nullptr, &MakeSlide("Jump", 10, 12, WrapMode::kDefault, 2),
                            &MakeSlide("Stand", 100, 100)});
        StepAnimationsIn(engine);
    }

    /// Each frame takes 0.02 s.
    void Run(double seconds) { engine.RunFrames(static_cast<int>(std::lround(seconds / TestEngine::kFrameSeconds))); }
    void SetUp() override { engine.RunFrames(2); }
};

TEST_F(Playback, AClipThatPlaysOnceLeavesItsLastPoseBehind) {
    animation.SetWrapMode(WrapMode::kOnce);
    for (const PlayMode mode : {PlayMode::kStopSameLayer, PlayMode::kQueue}) {
        animation.Play("Jump", mode);
        Run(1.5);
        EXPECT_NEAR(GetX(), 11.5f, 0.021f);

        // These frames overshoot the end, 1.5 + 0.9 = 2.4 s, yet x must be exactly 12 and the time
        // rewound.
        engine.RunFrames(3, 0.3);
        EXPECT_FALSE(animation.IsPlaying());
        EXPECT_EQ(GetX(), 12) << static_cast<int>(mode);
        EXPECT_EQ(GetState("Jump").GetTime(), 0);

        transform.SetLocalPosition({});
        Run(0.1);
        EXPECT_EQ(GetX(), 0) << "a stopped clip lets go";
    }
}

TEST_F(Playback, AWrapModeCountsFromTheFirstPlayOn) {
    animation.SetWrapMode(WrapMode::kOnce);
    animation.Play("Walk");
    Run(1.5);
    EXPECT_FALSE(animation.IsPlaying());

    auto& lift = engine.Spawn<Animation>("Lift");
    // Set before the clips here, not after them as above, the mode counts only for Up, whose clip
    // has kDefault; Stuck keeps its own kOnce.
    lift.SetWrapMode(WrapMode::kLoop);
    lift.SetClips({&MakeSlide("Up", 0, 1, WrapMode::kDefault), &MakeSlide("Stuck", 0, 1, WrapMode::kOnce)});
    for (const auto& [name, loops] : {std::pair{"Up", true}, {"Stuck", false}}) {
        lift.Play(name);
        Run(1.5);
        EXPECT_EQ(lift.IsPlaying(), loops) << "only a clip without a mode takes that of its object";
    }
}

TEST_F(Playback, AClipThatIsOffAndRunsBackwardsBeginsAtItsEnd) {
    AnimationState& door = GetState("Jump");
    for (const WrapMode mode : {WrapMode::kDefault, WrapMode::kOnce, WrapMode::kClampForever}) {
        door.SetWrapMode(mode);
        for (const float speed : {1.0f, -1.0f, -1.0f, 1.0f}) {
            door.SetSpeed(speed);
            animation.Play("Jump");
            Run(0.5);
            EXPECT_NEAR(GetX(), speed > 0 ? 10.5f : 11.5f, 0.03f) << static_cast<int>(mode) << " at " << speed;
            Run(3);
            EXPECT_EQ(GetX(), speed > 0 ? 12 : 10) << static_cast<int>(mode) << " at " << speed;
            // A clip that holds its end is still playing, and without this the next Play would go
            // on from there instead of starting anew.
            animation.Stop();
        }
    }

    animation.Play("Jump");
    Run(1.2);
    door.SetSpeed(-1);
    animation.Play("Jump");
    Run(0.2);
    EXPECT_NEAR(GetX(), 11, 0.03f) << "what is playing turns round where it is";
    door.SetEnabled(false);
    animation.Play("Jump");
    Run(0.5);
    EXPECT_NEAR(GetX(), 10.5f, 0.03f) << "and goes on from where it was halted";
}

// No frame may move x by more than its own way, about 0.02, and 120 frames are 2.4 s, enough for
// the whole clip of two. The time must stop at the ends: had it run on to -2.4 s under the first
// -1, the next 2.4 s at 1 would only bring it back to 0, and x would stay at 10.
TEST_F(Playback, ABridgeThatHoldsItsEndsFollowsALever) {
    AnimationState& bridge = GetState("Jump");
    bridge.SetWrapMode(WrapMode::kClampForever);
    animation.Play("Jump");
    float x = 10;
    for (const auto& [lever, end] :
         {std::pair{0, 10}, {-1, 10}, {1, 12}, {0, 12}, {1, 12}, {0, 12}, {-1, 10}, {0, 10}, {-1, 10}, {1, 12}}) {
        for (int frame = 0; frame < 120; ++frame) {
            bridge.SetSpeed(static_cast<float>(lever));
            engine.RunFrames();
            ASSERT_NEAR(GetX(), x, 0.021f) << "lever at " << lever << " in frame " << frame;
            x = GetX();
        }
        EXPECT_EQ(x, end);
    }
}

TEST_F(Playback, AClipWhoseFirstKeyIsLateStartsLateWhateverIsSetMeanwhile) {
    AnimationClip& clip = MakeSlide("Late", 0, 0, WrapMode::kDefault);
    const AnimationCurveVec3::Key keys[] = {{0.5f, {10, 0, 0}, Vector3f::kXAxis, Vector3f::kXAxis},
                                            {2.5f, {12, 0, 0}, Vector3f::kXAxis, Vector3f::kXAxis}};
    clip.m_PositionCurves[0].curve.Assign(keys);
    clip.AwakeAfterLoad(AwakeMode::kDefault);
    animation.SetClips({&clip});
    for (const WrapMode mode : {WrapMode::kDefault, WrapMode::kOnce, WrapMode::kClampForever}) {
        // The clip starts under one mode and gets another before its first frame; neither this nor
        // setting the speed in each frame may shift its start. After 1 s, half of it spent waiting
        // for the key at 0.5, x is 10.5; a start at the first key would give 11.
        animation.SetWrapMode(WrapMode::kLoop);
        animation.Play("Late");
        animation.SetWrapMode(mode);
        for (int frame = 0; frame < 50; ++frame) {
            GetState("Late").SetSpeed(1);
            engine.RunFrames();
        }
        EXPECT_NEAR(GetX(), 10.5f, 0.03f) << static_cast<int>(mode);
        animation.Stop();
    }
}

TEST_F(Playback, AClipThatLoopsForHoursKeepsTime) {
    animation.Play("Walk");
    const double start = GetTimeManager().GetTime();
    // The time passed in is absolute, and 300,000 / 29.7 is 10101.01 s, so x should be near
    // 0.0101. Floats near 10,000 lie about 0.001 apart, so a float to which each frame was added
    // would drift.
    for (int frame = 1; frame <= 300'000; ++frame) animation.UpdateAnimation(start + frame / 29.7);
    EXPECT_NEAR(GetX(), std::fmod(300'000 / 29.7, 1), 1e-3);
}

TEST_F(Playback, AClipThatRunsToAndFroForDaysMovesEvenly) {
    PlayOnly(MakeSlide("Swing", 0, 1, WrapMode::kPingPong));
    // 1e6 s are a whole number of swings of 2 s, so x is at 0 and about to rise. Floats of that
    // size lie 0.0625 apart, too coarse for the step of 0.03 that follows.
    Step(1e6);
    const float before = GetX();
    Step(0.03);
    EXPECT_NEAR(GetX() - before, 0.03f, 1e-4f);
}

TEST_F(Playback, AClipThatIsChangedWhileItPlaysShowsItsNewCurves) {
    animation.Play("Stand");
    Run(0.1);
    AnimationClip& clip = *GetState("Stand").GetClip();
    const auto stay = [](float x) { return MakeLine<AnimationCurveVec3>(Vector3f{x, 0, 0}, Vector3f{x, 0, 0}); };
    // The curve for this object moves from first to second place, so a binding that was kept by
    // index would write 0.
    clip.m_PositionCurves = {{"Nobody", stay(0)}, {"", stay(50)}};
    clip.AwakeAfterLoad(AwakeMode::kDefault);
    Run(0.1);
    EXPECT_EQ(GetX(), 50);
}

// Walk and Jump share a layer, so Jump ends Walk but leaves Stand in layer 1 playing until a call
// with kStopAll.
TEST_F(Playback, PlayingStopsItsOwnLayerOrAll) {
    GetState("Stand").SetLayer(1);
    animation.Play("Stand");
    animation.Play("Walk");
    animation.Play("Jump");
    EXPECT_FALSE(GetState("Walk").GetEnabled());
    EXPECT_TRUE(animation.IsPlaying(1));

    EXPECT_FALSE(animation.Play("Fly", PlayMode::kStopAll));
    EXPECT_EQ(engine.log.Count("The animation state Fly could not be played because it couldn't be found!"), 1);
    EXPECT_TRUE(animation.Play("Jump", PlayMode::kStopAll));
    EXPECT_FALSE(animation.IsPlaying(1));
}

TEST_F(Playback, ACrossFadeTradesWeightAndIsNeverSlowedDown) {
    AnimationState& jump = GetState("Jump");
    animation.Play("Stand");
    jump.SetTime(1);
    animation.CrossFadeState(GetState("Walk"), 0.4f);
    Run(0.1);
    EXPECT_NEAR(GetX(), 0.75f * 100 + 0.25f * 0.1f, 1e-3);

    // The first fade has 0.3 s left. The longer one may not stretch it, so 0.32 s see it through;
    // a fade of five seconds would have left Walk far below 1.
    animation.CrossFadeState(GetState("Walk"), 5);
    Run(0.32);
    EXPECT_FALSE(GetState("Stand").GetEnabled());
    EXPECT_EQ(GetState("Walk").GetWeight(), 1);

    jump.SetEnabled(true);
    jump.SetWeight(1);
    Run(0.1);
    EXPECT_EQ(jump.GetWeight(), 1) << "a clip that was off has no fade to end";
    EXPECT_NEAR(jump.GetTime(), 1.1, 1e-4) << "and is not rewound";

    animation.Stop();
    animation.CrossFadeState(GetState("Walk"), 0.4f);
    animation.CrossFadeState(jump, 0.4f);
    Run(0.1);
    EXPECT_NEAR(jump.GetWeight(), 0.25f, 1e-3) << "and fades in from nothing when it is back";
}

TEST_F(Playback, AClipThatFadedInFadesOutBeforeEitherEnd) {
    AnimationState& jump = GetState("Jump");
    for (const float speed : {1.0f, -1.0f}) {
        jump.SetWeightNow(0);
        jump.SetSpeed(speed);
        jump.SetTime(speed > 0 ? 0 : 2);
        animation.CrossFadeState(jump, 0.5f);
        // 0.3 s remain of the two, and the fade out takes as long as the fade in: 0.3 / 0.5 = 0.6.
        Run(1.7);
        EXPECT_NEAR(jump.GetWeight(), 0.6f, 0.05f) << speed;
        animation.Stop();
    }
}

TEST_F(Playback, QueuedClipsTakeTurnsAndTheirClonesGo) {
    animation.Play("Jump");
    animation.Play("Jump", PlayMode::kQueue);
    animation.Play("Stand", PlayMode::kQueue);
    animation.Play("Walk", PlayMode::kQueue);
    // Jump ends at 2 s, so at 2.5 its queued clone is 0.5 s in. The clone ends at 4, and at 4.5 it
    // is Stand's turn.
    Run(2.5);
    EXPECT_TRUE(GetState("Jump - Queued Clone").GetEnabled());
    EXPECT_NEAR(GetX(), 10.5f, 0.03);

    Run(2);
    EXPECT_EQ(animation.FindStateByName("Jump - Queued Clone"), nullptr);
    EXPECT_EQ(GetX(), 100);

    animation.Stop();
    Run(0.02);
    EXPECT_EQ(animation.GetStates().size(), 3u);
    EXPECT_FALSE(animation.IsPlaying());
}

TEST_F(Playback, AQueuedClipWaitsForItsOwnLayerOrForAll) {
    GetState("Walk").SetLayer(1);
    GetState("Walk").SetSpeed(3);
    GetState("Walk").SetBlendMode(AnimationBlendMode::kAdditive);
    animation.Play("Jump");
    // With kStopAll it waits for Jump in the other layer as well. The next one waits only for its
    // own layer, where nothing plays, and starts; at speed 3 it gets to 0.3 in 0.1 s.
    const AnimationState* last = animation.QueueByName("Walk", 0, QueueStart::kAfterOthers, PlayMode::kStopAll);
    Run(0.1);
    EXPECT_FALSE(last->GetEnabled());
    const AnimationState* next = animation.QueueByName("Walk", 0);
    Run(0.1);
    EXPECT_TRUE(next->GetEnabled());
    EXPECT_NEAR(next->GetTime(), 0.3, 0.07) << "at the pace of its original";
    EXPECT_EQ(next->GetBlendMode(), AnimationBlendMode::kAdditive);
}

TEST_F(Playback, FadesAndQueuesGoByNameAndACloneMayStartAtOnce) {
    animation.Play("Stand");
    animation.QueueByName("Walk", 0);
    const AnimationState* clone = animation.QueueByName("Jump", 1, QueueStart::kAtOnce);
    Run(0.5);
    EXPECT_NEAR(clone->GetWeight(), 0.5f, 0.03);
    EXPECT_NEAR(GetState("Stand").GetWeight(), 0.5f, 0.03);
    EXPECT_FALSE(GetState("Jump").GetEnabled());
    EXPECT_EQ(animation.FindStateByName("Walk - Queued Clone"), nullptr) << "starting empties the layer's queue";

    EXPECT_TRUE(animation.CrossFadeByName("Walk", 0.2f));
    Run(0.1);
    // One frame shifts a fade of 0.2 s by 0.1, hence the wide tolerance.
    EXPECT_NEAR(GetState("Walk").GetWeight(), 0.5f, 0.11);
    Run(0.2);
    EXPECT_EQ(animation.GetStates().size(), 3u);

    EXPECT_FALSE(animation.CrossFadeByName("Fly", 1));
    EXPECT_EQ(animation.QueueByName("Fly", 1), nullptr);
    EXPECT_EQ(engine.log.Count("The animation state Fly could not be played because it couldn't be found!"), 2);
}

TEST_F(Playback, ActivationRestartsTheDefaultClipAndDisablingOnlyDelaysIt) {
    GameObject& gameObject = *animation.GetGameObject();
    gameObject.DeactivateComponents();
    animation.SetDefaultClip(GetState("Walk").GetClip());
    for (int round = 0; round < 2; ++round) {
        gameObject.Activate();
        Run(0.3);
        EXPECT_NEAR(GetX(), 0.3f, 1e-4);
        animation.SetEnabled(false);
        Run(0.2);
        EXPECT_NEAR(GetX(), 0.3f, 1e-4);
        animation.SetEnabled(true);
        Run(0.1);
        // The 0.2 s spent disabled are caught up: 0.3 + 0.2 + 0.1 = 0.6.
        EXPECT_NEAR(GetX(), 0.6f, 1e-4);
        gameObject.DeactivateComponents();
        EXPECT_FALSE(animation.IsPlaying());
    }

    // Such as a hero who waits for his next blow, and is put back to the start.
    gameObject.Activate();
    animation.Stop();
    animation.Play("Walk", PlayMode::kQueue);
    Run(0.3);
    gameObject.DeactivateComponents();
    gameObject.Activate();
    Run(0.2);
    EXPECT_NEAR(GetX(), 0.2f, 1e-4) << "the clip itself, for its queued copy is gone";
}

TEST_F(Playback, AFigureThatIsKeptThroughALevelChangeGoesOnWithWhatItPlayed) {
    animation.SetDefaultClip(GetState("Walk").GetClip());
    animation.Play("Jump");
    Run(0.5);
    // Unlike a plain deactivation, one for a level load keeps the state of play: Jump goes on from
    // 0.5 s to 1.0, and after Stop the default clip stays off.
    const auto changeLevel = [&] {
        animation.GetGameObject()->DeactivateComponents(DeactivateOperation::kLevelLoad);
        animation.GetGameObject()->Activate();
        Run(0.5);
    };
    changeLevel();
    EXPECT_NEAR(GetX(), 11, 1e-3f);

    animation.Stop();
    changeLevel();
    EXPECT_FALSE(animation.IsPlaying());
    animation.GetGameObject()->DeactivateComponents();
    animation.GetGameObject()->Activate();
    EXPECT_TRUE(animation.IsPlaying());
}

TEST_F(Playback, APhysicsAnimationMovesInEachFixedStepAndOnlyThere) {
    animation.SetAnimatePhysics(true);
    animation.Play("Walk");
    std::vector<float> positions;
    engine.steps.fixedStep = [&] {
        GetAnimationManager().Update();
        positions.push_back(GetX());
    };
    // 0.05 s hold two fixed steps of 0.02 s. The rest of the frame moves nothing, so x stays at
    // 0.04.
    engine.RunFrames(1, 0.05);
    EXPECT_THAT(positions, testing::Pointwise(testing::FloatNear(1e-4f), {0.02f, 0.04f}));
    EXPECT_EQ(GetX(), positions.back());
}

}  // namespace
}  // namespace vexil
