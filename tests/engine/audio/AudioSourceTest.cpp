/*
 * Plays sounds through sources, listeners, filters and reverb zones and judges them by the
 * recorded output. A test typically sets up a source, calls Listen to run whole frames, and checks
 * the level, onset, end or frequency of what was heard. Where it has to see what the mixer does
 * before the next frame, it starts the recording and advances the output itself. The steady signal
 * has the value 0.25, so expected levels are that number times volume, distance gain and pan. A
 * stopped or replaced sound takes a moment to fade out, which is why many tests call Listen once
 * more before they measure again.
 */
#include <array>
#include <cmath>

#include "engine/assets/TransferUtility.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/time/TimeManager.h"
#include "tests/engine/audio/AudioTest.h"

namespace vexil {
namespace {

using testing::Each;
using AudioSourceTest = AudioTest;

// A sound that is cut is silent after this many frames, so checks either skip them or take them as
// the upper limit.
constexpr size_t kFade = Chime::kFadeFrames;

TEST_F(AudioSourceTest, PlaysItsClipSampleForSampleLoopsWithoutAGapAndRestarts) {
    const Signal ramp = MakeRamp(1000);
    AudioSource& source = AddSource(CreateClip(MakeWav(ramp)));
    source.SetLoop(true);
    for (int round = 0; round < 2; ++round) {
        source.Play();
        // Setting the clip that is already set must not interrupt the sound that has just been
        // started.
        source.SetAudioClip(source.GetAudioClip());
        Listen(3);
        ASSERT_EQ(heard.left.size(), 3 * kFrameLength);
        // The first round fades out under the start of the second.
        for (size_t i = round * kFade; i < heard.left.size(); ++i) ASSERT_EQ(heard.left[i], ramp[i % ramp.size()]) << i;
    }
    source.SetLoop(false);
    // The third pass is under way after three frames and now becomes the last, so the sound ends
    // 3000 samples after its start, less what has been heard.
    EXPECT_EQ(FindEnd(Listen(2)), 3000 - 3 * kFrameLength);
    EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioSourceTest, ASoundGoesOnAsItWasUntilTheNextOfItsSourceBegins) {
    AudioClip* const clips[] = {&CreateClip(steady, {.is3D = true}), &CreateClip(steady, {.is3D = true})};
    AudioSource& source = AddSource(*clips[0]);
    // The old sound has to outlast a plain restart, an explicit stop and a change of clip alike.
    const std::function<void()> cuts[] = {[] {}, [&] { source.Stop(); }, [&] { source.SetAudioClip(clips[1]); }};
    for (const auto& cut : cuts) {
        source.FindComponent<Transform>()->SetPosition({0, 0, 2});
        source.SetVolume(0.5f);
        source.SetPitch(1);
        source.Play();
        Listen(2);
        // Such as an explosion from a pool that is wanted elsewhere, or music that has been faded out.
        source.FindComponent<Transform>()->SetPosition({0, 0, 1});
        source.SetVolume(1);
        source.SetPitch(-1);
        cut();
        source.Play();
        heard.Start(GetAudioManager().GetSystem());
        // Only the mixer runs on here, as in a slow frame. The old sound must neither take on the
        // new position, volume and pitch nor fade out before its successor starts.
        engine.clock.Advance(0.1);
        GetAudioManager().GetSystem().update();
        EXPECT_GT(heard.left.size(), 4 * kFrameLength) << "however long the frame takes";
        // This is the old state: 0.25 at volume 0.5 and at distance 2, which halves it again. The
        // new state, at distance 1 and volume 1, gives 0.25.
        EXPECT_THAT(heard.left, Each(0.0625f));
        // The frame in which the old sound gives way to the new holds a mixture of both and is not
        // measured.
        Listen();
        EXPECT_THAT(Listen(), Each(0.25f));
    }
    source.SetLoop(true);
    source.PlayOneShot(*clips[0]);
    Listen();
    // The clip and the one-shot, 0.25 each, both go on after their source is gone, until the next
    // update of the sound system lets them fade.
    DestroyGameObjectHierarchy(*source.GetGameObject());
    heard.Start(GetAudioManager().GetSystem());
    engine.clock.Advance(0.1);
    GetAudioManager().GetSystem().update();
    EXPECT_THAT(heard.left, Each(0.5f)) << "since it may go just when its sound is over";
    // The output advances without any update of the manager, so the orphaned sounds have to end
    // and free their channels by themselves, even the looping one.
    GetAudioManager().GetSystem().getNoSoundOutput()->advance(44100);
    EXPECT_EQ(GetAudioManager().GetSystem().getChannelsPlaying(), 0) << "while a level loads";

    AudioSource& motor = AddSource(*clips[0]);
    motor.Play();
    Listen();
    motor.SetPitch(0);
    Listen();
    // A sound held at pitch 0 does not advance, so Stop must free its channel without waiting for
    // it to reach an end.
    motor.Stop();
    Listen();
    EXPECT_EQ(GetAudioManager().GetSystem().getChannelsPlaying(), 0) << "though a menu held it";
}

TEST_F(AudioSourceTest, PitchTwoDoublesTheFrequencyAndHalvesTheLength) {
    AudioSource& source = AddSource(CreateClip(MakeWav(MakeSine(440, 10000))));
    for (const bool isOneShot : {false, true}) {
        const auto play = [&] { isOneShot ? source.PlayOneShot(*source.GetAudioClip()) : source.Play(); };
        source.SetPitch(1);
        play();
        // Nothing has been mixed since the start, so the new pitch holds from the first sample:
        // 10000 samples take exactly 5000 frames.
        source.SetPitch(2);
        EXPECT_NEAR(GetFrequency(Listen(10)), 880, 1) << isOneShot;
        EXPECT_EQ(FindEnd(heard.left), 5000u) << isOneShot;
        // The pitch is not set again, so this start has to take it from the source.
        play();
        EXPECT_NEAR(GetFrequency(Listen(10)), 880, 1) << "once more: " << isOneShot;
    }
    source.Play();
    Listen();
    source.SetPitch(0.5f);
    // The sound at pitch 2 is still heard until the new one begins, and must not drop to 220 Hz in
    // the meantime.
    source.Play();
    heard.Start(GetAudioManager().GetSystem());
    engine.clock.Advance(0.05);
    GetAudioManager().GetSystem().update();
    EXPECT_NEAR(GetFrequency(heard.left), 880, 2) << "until the next begins";
}

TEST_F(AudioSourceTest, DelaysOfOneFrameCountFromTheSameClock) {
    AudioClip& click = CreateClip(MakeWav({0.5f}));
    AddSource(click).Play(100);
    // Both delays are given in one frame. The click at 44100 is one sample long, so the recording
    // ends at 44101.
    AudioSource& late = AddSource(click);
    late.Play(44100);
    EXPECT_TRUE(late.IsPlaying());
    AudioSource& stopped = AddSource(CreateClip(steady));
    stopped.Play();
    stopped.PlayOneShot(click);
    // A start and a stop in the same frame leave nothing to hear, neither of the clip nor of the
    // one-shot. A trace of either would spoil the onset below.
    stopped.Stop();
    // The mixer goes on meanwhile if a frame takes long, such as the first of a level.
    engine.clock.Advance(0.1);
    // No start may fall into this stretch, or the first click would be missing from its place at
    // 100 in the recording that follows.
    GetAudioManager().GetSystem().update();

    Listen(60);
    EXPECT_EQ(FindOnset(heard.left), 100u);
    EXPECT_EQ(FindEnd(heard.left), 44101u);
}

TEST_F(AudioSourceTest, OneShotsSoundBesideTheClipAndNeverLoop) {
    AudioClip& shot = CreateClip(MakeWav(Signal(kFrameLength, 0.5f)));
    AudioSource& source = AddSource(CreateClip(steady));
    source.SetLoop(true);
    source.Play();
    source.PlayOneShot(shot);
    source.PlayOneShot(shot, 0.4f);
    // A volume that is not a number has to count as silence, as a single such sample would spoil
    // the whole mix.
    source.PlayOneShot(shot, NAN);
    source.Play();
    source.SetVolume(0.5f);
    // The volume of 0.5 applies to sounds already started: the clip gives 0.25 * 0.5, the first
    // shot 0.5 * 0.5 and the second 0.5 * 0.4 * 0.5. The last sample is used because the clip was
    // started twice.
    EXPECT_FLOAT_EQ(Listen().back(), 0.125f + 0.25f + 0.1f);
    // The shots are one frame long and have ended, though their source loops.
    EXPECT_THAT(Listen(), Each(0.125f));

    source.PlayOneShot(shot);
    source.SetMute(true);
    EXPECT_EQ(Listen().back(), 0);
    source.SetMute(false);
    source.SetVolume(NAN);
    EXPECT_EQ(Listen().back(), 0) << "what a script divided by zero";
    source.SetVolume(0.5f);
    Listen();

    // Far more shots than channels are asked for; the number playing must stop at the limit.
    for (int i = 0; i < 3 * AudioManager::kChannelCount; ++i) source.PlayOneShot(shot);
    EXPECT_EQ(GetAudioManager().GetSystem().getChannelsPlaying(), AudioManager::kChannelCount);
    source.Stop();
    // The last step of the fade is already zero, so the last audible frame lies one before it.
    EXPECT_EQ(FindEnd(Listen()), kFade - 1);

    source.PlayOneShot(shot);
    // The shot is deleted while a sound made from it is still waiting. The source must let go of
    // that sound, or the change of pitch below would reach for something that is gone.
    Object::DeleteObject(&shot);
    source.SetPitch(2);
    EXPECT_THAT(Listen(), Each(0));
}

TEST_F(AudioSourceTest, ThePlayersPauseResumesOnlyWhatItPausedAndFromWhereItWas) {
    const Signal ramp = MakeRamp(5000);
    AudioClip& clip = CreateClip(MakeWav(ramp));
    AudioSource* last = nullptr;
    // With one source paused and one stopped by the script, three of the five are left for the
    // player's pause to hold.
    for (int i = 0; i < 4; ++i) (last = &AddSource(clip))->Play();
    AudioSource& stopped = AddSource(clip);
    stopped.Play();
    Listen();
    last->Pause();
    stopped.Stop();

    GetAudioManager().SetPause(PlayerState::kPaused);
    EXPECT_LT(FindEnd(Listen(3)), kFade);
    // Ten seconds pass during the pause and must not move the sounds forward.
    engine.clock.Advance(10);
    GetAudioManager().SetPause(PlayerState::kRunning);
    // The sounds resume at the sample where the pause caught them, not where the fade ended. The
    // first kFade samples are skipped because the sounds are faded in again.
    EXPECT_FLOAT_EQ(Listen()[kFade], 3 * ramp[kFrameLength + kFade]);
    // A small largest step shows that the resumed sounds swell from silence instead of jumping in
    // with a click.
    EXPECT_LT(GetLargestStep(heard.left), 0.001f);
    EXPECT_FALSE(last->IsPlaying());
}

TEST_F(AudioSourceTest, PlaysOnAwakeThroughALevelLoadAndStopsWhenDeactivated) {
    AudioClip& clip = CreateClip(steady);
    for (const bool isStopped : {false, true}) {
        AudioSource& made = engine.Spawn<AudioSource>();
        made.SetAudioClip(&clip);
        // The stop comes before the first frame and has to cancel the start that the new source
        // has pending.
        if (isStopped) made.Stop();
        EXPECT_THAT(Listen(2), Each(isStopped ? 0 : 0.25f)) << "one that a script makes, too, unless it stops it";
        made.Stop();
        Listen();
    }

    // As in a level: the source is there first, and a script may choose its clip as it awakens.
    GameObject& stored = engine.CreateGameObject();
    // The object is made inactive before the source is attached, so that Activate is what awakens
    // the source, as in a loaded level.
    stored.DeactivateComponents();
    AudioSource& source = CreateObject<AudioSource>();
    stored.AttachComponent(source);
    stored.Activate();
    EXPECT_FALSE(source.IsPlaying()) << "without a clip";
    // The start on awakening found no clip and is still owed, so setting one in the same frame
    // makes the source play at once.
    source.SetAudioClip(&clip);
    EXPECT_TRUE(source.IsPlaying()) << "a script may wait for the end in its first Update";
    EXPECT_THAT(Listen(), Each(0.25f));
    // This way of deactivating leaves the sound alone, whereas DeactivateComponents below makes it
    // fade out.
    source.Deactivate(DeactivateOperation::kLevelLoad);
    EXPECT_THAT(Listen(), Each(0.25f));
    stored.DeactivateComponents();
    EXPECT_LE(FindEnd(Listen()), kFade);

    stored.Activate();
    // An explicit start replaces the one on awakening, so the frame before the delay is over stays
    // silent.
    source.Play(kFrameLength);
    EXPECT_THAT(Listen(), Each(0)) << "a script has planned another start";
    stored.DeactivateComponents();

    // With the music switched off in the options.
    stored.Activate();
    source.Stop();
    EXPECT_THAT(Listen(2), Each(0));
    stored.DeactivateComponents();
    stored.Activate();
    // Switching the source off before its first frame cancels the pending start just as Stop does.
    source.SetEnabled(false);
    EXPECT_THAT(Listen(2), Each(0));
    Probe& script = engine.Spawn<Probe>();
    GameObject& pooled = *script.GetGameObject();
    // The script was added first and so is enabled before the source. Its Stop arrives before the
    // source has any start to cancel, and has to be remembered.
    AudioSource& below = *AddComponent<AudioSource>(pooled);
    below.SetAudioClip(&clip);
    below.SetPlayOnAwake(true);
    pooled.DeactivateComponents();
    script.on["Enable"] = [&] { below.Stop(); };
    pooled.Activate();
    EXPECT_THAT(Listen(2), Each(0)) << "by a script that awakens before the source";
    pooled.DeactivateComponents();
    // Here the source is disabled before its own turn comes. The start on awakening then belongs
    // to the later SetEnabled(true), which the Stop must not cancel.
    script.on["Enable"] = [&] { below.Stop(), below.SetEnabled(false); };
    pooled.Activate();
    EXPECT_THAT(Listen(), Each(0));
    below.SetEnabled(true);
    EXPECT_THAT(Listen(), Each(0.25f)) << "switched off until later";
    script.on.clear();
    pooled.DeactivateComponents();
    Listen();
    // An earlier Stop counts for its own awakening only; without the script the source plays
    // again.
    pooled.Activate();
    EXPECT_THAT(Listen(), Each(0.25f));
    below.Stop();
    Listen();

    AudioSource& scheduled = engine.Spawn<AudioSource>();
    scheduled.SetAudioClip(source.GetAudioClip());
    // The onset at 1000 shows that the delayed start replaced the one on awakening, which would be
    // heard at 0.
    scheduled.Play(1000);
    EXPECT_EQ(FindOnset(Listen(2)), 1000u);
    scheduled.Stop();
    Listen();

    AudioSource& disabled = AddSource(*source.GetAudioClip());
    disabled.Play();
    Listen();
    disabled.SetEnabled(false);
    EXPECT_LE(FindEnd(Listen()), kFade);
}

TEST_F(AudioSourceTest, EachRolloffModeGivesItsGainOnTheSourcesSide) {
    AudioClip& clip = CreateClip(steady, {.is3D = true});
    // With distances of 8 and 400 the logarithmic gain at 1000 is 8 / 1000 = 0.008, so it goes on
    // falling past the maximum. The linear gain at 204 is (400 - 204) / (400 - 8) = 0.5. The
    // custom curve is a straight line from 1 to 0 over ten units, 0.6 at 4, and stays at 0 past
    // its last key.
    const std::tuple<RolloffMode, float, float> cases[] = {
        {RolloffMode::kLogarithmic, 1000, 0.008f}, {RolloffMode::kLogarithmic, 6, 1},
        {RolloffMode::kLinear, 204, 0.5f},         {RolloffMode::kLinear, 600, 0},
        {RolloffMode::kCustom, 4, 0.6f},           {RolloffMode::kCustom, 20, 0},
    };
    for (const auto& [mode, distance, gain] : cases) {
        AudioSource& source = AddSource(clip, {distance, 0, 0});
        source.SetRolloffMode(mode);
        source.SetDistances(8, 400);
        source.GetCustomRolloffCurve().Assign({{{0, 1, -0.1f, -0.1f}, {10, 0, -0.1f, -0.1f}}});
        source.Play();
        source.PlayOneShot(clip);
        // The source lies straight to the right, so the left side is silent. The right one carries
        // the clip and the one-shot, hence twice 0.25 times the gain.
        EXPECT_THAT(Listen(), Each(0));
        EXPECT_THAT(heard.right, Each(testing::FloatEq(2 * 0.25f * gain))) << distance;
        source.Stop();
        Listen();
    }
    // The value is 1 / (1 + 2 * (4 - 1)): the second argument, 2, stretches the three units beyond
    // a distance of 1.
    EXPECT_FLOAT_EQ(AddSource(clip).GetRolloffGain(4, 2), 1.0f / 7);
    AudioSource& everywhere = AddSource(clip);
    everywhere.SetRolloffMode(RolloffMode::kLinear);
    // Equal distances leave a linear range of zero width, which must not lead to a division by
    // zero; the gain stays 1 even beyond them.
    everywhere.SetDistances(400, 400);
    EXPECT_FLOAT_EQ(everywhere.GetRolloffGain(600, 1), 1);
    EXPECT_GE(AddSource(clip).GetRolloffGain(0, 2), 1) << "full volume within the minimum distance";
}

TEST_F(AudioSourceTest, SettingsMadeBeforehandHoldForAllThatItStarts) {
    AudioClip& tone = CreateClip(MakeWav(MakeSine(441, kTestSampleRate)));
    AudioClip& tone3D = CreateClip(MakeWav(MakeSine(441, kTestSampleRate)), {.is3D = true});
    // Each setting is made before the start and checked for both ways to start a sound, since it
    // has to reach a one-shot as well as the clip.
    const std::function<void(AudioSource&)> starts[] = {
        [](AudioSource& source) { source.Play(); },
        [&](AudioSource& source) { source.PlayOneShot(*source.GetAudioClip()); }};
    for (const auto& start : starts) {
        AudioSource& panned = AddSource(tone);
        panned.SetPan(-1);
        start(panned);
        EXPECT_GT(GetRms(Listen()), 0.1f);
        EXPECT_THAT(heard.right, Each(0));
        panned.Stop();
        Listen();

        AudioSource& muted = AddSource(tone);
        muted.SetMute(true);
        start(muted);
        EXPECT_THAT(Listen(), Each(0));
        muted.Stop();

        AudioSource& moving = AddSource(tone3D, {0, 0, 500});
        moving.SetDopplerLevel(0);
        // The source comes nearer by one unit a frame, which would raise the tone; a Doppler level
        // of 0 has to keep it at 441 Hz.
        engine.steps.afterUpdate = [&] {
            Transform& transform = *moving.FindComponent<Transform>();
            transform.SetPosition(transform.GetPosition() - Vector3f{0, 0, 1});
        };
        start(moving);
        EXPECT_NEAR(GetFrequency(Listen(10)), 441, 1);
        // The hook refers to moving, which goes out of scope at the end of this pass, so it has to
        // be cleared first.
        engine.steps.afterUpdate = nullptr;
        moving.Stop();

        AudioSource& minor = AddSource(tone);
        minor.SetPriority(200);
        start(minor);
        Listen();
        const int before = GetAudioManager().GetSystem().getChannelsPlaying();
        AudioSource& crowd = AddSource(tone);
        // One shot more is started than there are channels left, so one sound has to give way. The
        // shots have a volume of 0, so whatever is still heard would be the minor source, whose
        // 200 ranks it below the crowd.
        for (int i = before; i <= AudioManager::kChannelCount; ++i) crowd.PlayOneShot(tone, 0);
        Listen();
        EXPECT_THAT(Listen(), Each(0)) << "the least important has made room";
        crowd.Stop();
        minor.Stop();
        Listen();
    }
}

TEST_F(AudioSourceTest, AConeTurnsWithItsSourceAndAnImpossibleOneIsNotTaken) {
    AudioSource& source = AddSource(CreateClip(steady, {.is3D = true}), {0, 0, 1});
    source.Play();
    source.SetCone({90, 180, 0.5f});
    // Here the inner angle exceeds the outer one, so the call is ignored and the cone before it
    // stays. Had it been taken, its outer volume of 0 would silence the source.
    source.SetCone({180, 90, 0});
    // The source faces away from the listener and is heard at the outer volume, 0.25 * 0.5.
    EXPECT_EQ(Listen().back(), 0.125f);
    source.Play();
    EXPECT_EQ(Listen().back(), 0.125f) << "played anew";
    // This is half a turn about the vertical axis, after which the source faces the listener and
    // has its full volume.
    source.FindComponent<Transform>()->SetLocalRotation({0, 1, 0, 0});
    EXPECT_EQ(Listen().back(), 0.25f);
}

TEST_F(AudioSourceTest, AnApproachingSourceIsHigherWhetherScriptsOrPhysicsMoveIt) {
    AudioClip& tone = CreateClip(MakeWav(MakeSine(441, kTestSampleRate)), {.is3D = true});
    for (const bool hasBody : {false, true}) {
        AudioSource& source = AddSource(tone, {0, 0, 500});
        Transform& transform = *source.FindComponent<Transform>();
        // Both ways of moving give 34 units a second, here as 34 * 0.02 in each frame. A body is
        // moved by its velocity alone, so the script must not add to it.
        const auto fly = [&] {
            if (!hasBody) transform.SetPosition(transform.GetPosition() - Vector3f{0, 0, 34 * 0.02f});
        };
        engine.steps.afterUpdate = fly;
        if (hasBody) AddComponent<Rigidbody>(*source.GetGameObject())->SetVelocity({0, 0, -34});
        source.Play();
        // A jump of 100 units within one frame would count as a huge speed if it were taken for
        // motion.
        transform.SetPosition({0, 0, 400});
        EXPECT_NEAR(GetFrequency(Listen()), 441, 2) << "it has not flown to where it was put";
        Listen();
        // The tone rises to 441 / 0.9 = 490 Hz, as the source flies at a tenth of the speed of
        // sound.
        EXPECT_NEAR(GetFrequency(Listen(8)), 441 / 0.9f, 1.5f) << hasBody;
        // A new sound in each frame has to know the speed from its first sample; measuring it
        // afresh would start every one of them at 441 Hz.
        engine.steps.afterUpdate = [&] {
            fly();
            source.Stop();
            source.Play();
            source.PlayOneShot(tone, 0);
        };
        EXPECT_NEAR(GetFrequency(Listen()), 441 / 0.9f, 1.5f) << "played again in flight";
        engine.steps.afterUpdate = nullptr;
        source.Stop();
        Listen();
    }
}

TEST_F(AudioSourceTest, ItsVelocityIsSteadyHoweverManyStepsAFrameHas) {
    const auto getVelocity = [] { return GetAudioManager().GetSystem().get3DListenerAttributes().velocity.x; };
    // The fixture's listener has to be off, so that the velocity read is that of the ears made
    // below.
    listener.SetEnabled(false);
    enum Body { kNone, kFree, kInterpolated, kKinematic };
    // The speeds of each case add up to 10 units a second, whether they come from Update, from the
    // fixed steps, from physics or from two of them together.
    struct {
        const char* mover;
        Body body;
        float inUpdate = 0;
        float inFixedUpdate = 0;
        float byPhysics = 0;
    } const cases[] = {
        {"a script", kNone, 10},
        {"a script that moves a body", kFree, 10},
        {"a script that lets a body go there", kKinematic, 10},
        {"a script in the steps", kNone, 0, 10},
        {"a body in the steps", kKinematic, 0, 10},
        {"who walks on what moves in the steps", kFree, 4, 6},
        {"physics", kFree, 0, 0, 10},
        {"interpolated physics", kInterpolated, 0, 0, 10},
    };
    for (const auto& [mover, kind, inUpdate, inFixedUpdate, byPhysics] : cases) {
        GameObject& player = engine.CreateGameObject();
        Transform& transform = *player.FindComponent<Transform>();
        // The ears are a child of the moving player and do not move by themselves, so their speed
        // has to come from the parent.
        AudioListener& ears = engine.Spawn<AudioListener>("ears", &transform);
        Rigidbody* body = kind == kNone ? nullptr : AddComponent<Rigidbody>(player);
        if (body) {
            body->SetUseGravity(false);
            body->SetInterpolate(kind == kInterpolated);
            body->SetKinematic(kind == kKinematic);
            body->SetVelocity({byPhysics, 0, 0});
            // As of a weapon in his hand.
            AddComponent<Rigidbody>(*ears.GetGameObject())->SetKinematic(true);
        }
        const auto moveAt = [&, kind = kind](float speed) {
            // Within a fixed step the delta time has to be that of the step, or a speed of 6 there
            // and 4 in Update would not add up to 10.
            const Vector3f goal = transform.GetPosition() + Vector3f{speed * GetTimeManager().GetDeltaTime(), 0, 0};
            kind == kKinematic ? body->MovePosition(goal) : transform.SetPosition(goal);
        };
        engine.steps.afterUpdate = [&, speed = inUpdate] {
            if (speed > 0) moveAt(speed);
        };
        engine.steps.fixedStep = [&, speed = inFixedUpdate] {
            if (speed > 0) moveAt(speed);
        };
        // A slow frame can hold several fixed steps and a fast one none. A speed taken from the
        // change within a single frame would then jump between too much and zero.
        for (const int rate : {24, 30, 60, 144}) {
            // Ten frames let the speed settle at the new rate; after that each frame of a whole
            // second is checked.
            engine.RunFrames(10, 1.0 / rate);
            for (int frame = 0; frame < rate; ++frame) {
                engine.RunFrames(1, 1.0 / rate);
                ASSERT_NEAR(getVelocity(), 10, 0.1f) << mover << " at " << rate;
            }
        }
        // No time passes, so the speed cannot be measured; the last one has to be kept instead of
        // falling to zero.
        GetTimeManager().SetTimeScale(0);
        engine.RunFrames(3);
        EXPECT_NEAR(getVelocity(), 10, 0.1f) << "in a pause those that move together stay in tune";
        GetTimeManager().SetTimeScale(1);
        engine.RunFrames(3);

        transform.SetPosition(transform.GetPosition() + Vector3f{100, 0, 0});
        engine.RunFrames();
        // Taken as motion, 100 units in one frame would be a speed of thousands.
        EXPECT_LT(getVelocity(), 10.1f) << "a cut to another place is no motion";
        // The next case brings its own ears, and these must not compete with them.
        ears.SetEnabled(false);
    }
}

TEST_F(AudioSourceTest, ASourceThatIsPutInItsPlaceAsItIsMadeOrWhileTimeStandsStillHasNotMoved) {
    Transform* ears = nullptr;
    // The change is made once, inside a frame, and the speed is read one ordinary frame later,
    // when a false motion would show.
    const auto getSpeedAfter = [&](float timeScale, const std::function<void()>& put) {
        GetTimeManager().SetTimeScale(timeScale);
        engine.steps.afterUpdate = put;
        engine.RunFrames(1);
        engine.steps.afterUpdate = nullptr;
        GetTimeManager().SetTimeScale(1);
        engine.RunFrames(1);
        return Magnitude(GetAudioManager().GetSystem().get3DListenerAttributes().velocity);
    };
    EXPECT_EQ(getSpeedAfter(1,
                            [&] {
                                // The listener is made at the origin and moved two units in the
                                // same frame. This call also sets ears, which the next one uses,
                                // so their order matters.
                                ears = engine.Spawn<AudioListener>().FindComponent<Transform>();
                                ears->SetPosition({2, 0, 0});
                            }),
              0);
    // The listener moves while the time scale is 0. The two units must not be divided by the time
    // of the frame that follows.
    EXPECT_EQ(getSpeedAfter(0, [&] { ears->SetPosition({0, 0, 0}); }), 0);
}

TEST_F(AudioSourceTest, AListenerThatMovesWithASoundHearsItInTuneAndInTheMiddle) {
    AudioSource& source = AddSource(CreateClip(MakeWav(MakeSine(441, kTestSampleRate)), {.is3D = true}));
    source.SetLoop(true);
    source.Play();
    Rigidbody& body = *AddComponent<Rigidbody>(*source.GetGameObject());
    Transform& transform = *source.FindComponent<Transform>();
    for (const bool isKinematic : {true, false}) {
        body.SetKinematic(isKinematic);
        body.SetVelocity({40, 0, 0});
        engine.steps.afterUpdate = [&] {
            // The step of 0.8 in a frame of 0.02 s is the same 40 units a second at which physics
            // moves the body in the second pass.
            if (isKinematic) transform.SetPosition(transform.GetPosition() + Vector3f{0.8f, 0, 0});
            // The listener is set to the same place after the source has moved. If the two were
            // measured at different moments, the tone would waver or lean to one side.
            listener.FindComponent<Transform>()->SetPosition(transform.GetPosition());
        };
        Listen(5);
        EXPECT_NEAR(GetFrequency(Listen(5)), 441, 1) << isKinematic;
        // At no distance there is no direction, so both sides have to be equal to the last sample.
        EXPECT_EQ(heard.left, heard.right) << isKinematic;
    }
}

TEST_F(AudioSourceTest, ThePlayersEarsTurnWhileTimeStandsStill) {
    AddComponent<Rigidbody>(*listener.GetGameObject())->SetUseGravity(false);
    AddSource(CreateClip(steady, {.is3D = true}), {1, 0, 0}).Play();
    Listen(2);
    GetTimeManager().SetTimeScale(0);
    // Half a turn moves the source from the right ear to the left, although no fixed step runs
    // that could carry the rotation through the body.
    listener.FindComponent<Transform>()->SetLocalRotation({0, 1, 0, 0});
    EXPECT_NEAR(Listen().back(), 0.25f, 1e-4f);
    EXPECT_NEAR(heard.right.back(), 0, 1e-4f);

    // A map seen from above, with the east at the top of the screen, and then with the north there.
    Transform& ears = *listener.FindComponent<Transform>();
    // The listener looks straight down and the source lies to the east. With the east at the top
    // it is in the middle, 0.25 on both sides; with the north there it is at the right.
    for (const auto& [top, left, right] : {std::tuple{Vector3f::kXAxis, 0.25f, 0.25f}, {Vector3f::kZAxis, 0, 0.25f}}) {
        Quaternionf rotation;
        LookRotation(-Vector3f::kYAxis, top, rotation);
        ears.SetRotation(rotation);
        EXPECT_NEAR(Listen().back(), left, 1e-4f);
        EXPECT_NEAR(heard.right.back(), right, 1e-4f);
    }

    AddSource(CreateClip(steady)).Play();
    // The broken position may cost the 3D sound its place, but must not spread into the mix and
    // silence the clip that has none.
    ears.SetPosition({NAN, 0, 0});
    EXPECT_NEAR(Listen(2).back(), 0.25f, 1e-4f) << "music, while a script has lost the camera";
}

TEST_F(AudioSourceTest, EveryLoopOfALargeLevelPlaysOn) {
    std::vector<AudioSource*> torches;
    // The sources lie 10 units apart, so the farthest is nearly 6000 away and hardly audible. None
    // may be dropped for that, and as all have the same priority none yields to another.
    for (int i = 0; i < 600; ++i) {
        torches.push_back(&AddSource(CreateClip(steady, {.is3D = true}), {10.0f * i, 0, 0}));
        torches.back()->SetLoop(true);
        torches.back()->SetPriority(0);
        torches.back()->Play();
    }
    Listen();
    // Restarting all of them in one frame asks for 600 new sounds while the old ones are still
    // there.
    for (AudioSource* torch : torches) torch->Play();
    Listen();
    EXPECT_THAT(torches, Each(testing::Property(&AudioSource::IsPlaying, true)));
}

TEST_F(AudioSourceTest, ALowpassOnEitherEndCutsAHighToneUnlessItIsBypassed) {
    // Three samples make one cycle at 44100 frames a second, so 300 samples hold 100 whole cycles
    // and loop without a click.
    AudioClip& tone = CreateClip(MakeWav(MakeSine(14700, 300)));
    // Only the second frame is measured, after the filter or a fade has settled.
    const auto isDull = [&] { return GetRms(std::span(Listen(2)).last(kFrameLength)) < 0.01f; };
    // The source comes first because the filter stays switched on at the end of a pass. On the
    // listener it would already dull the first check of the other pass.
    for (const bool isOnSource : {true, false}) {
        AudioSource& source = AddSource(tone);
        source.SetLoop(true);
        source.Play();
        EXPECT_FALSE(isDull());
        auto& filter =
            *AddComponent<AudioLowPassFilter>(*(isOnSource ? source.GetGameObject() : listener.GetGameObject()));
        EXPECT_TRUE(isDull());
        source.SetBypassEffects(true);
        EXPECT_FALSE(isDull());
        source.SetBypassEffects(false);
        filter.SetEnabled(false);
        EXPECT_FALSE(isDull());
        // The effect is dropped and made anew while the component is disabled; a fresh effect that
        // is active by default would then be heard.
        filter.ReleaseDSP();
        listener.ApplyFilters();
        source.Stop();
        source.Play();
        EXPECT_FALSE(isDull()) << "though its effect was made while it was disabled";
        filter.SetEnabled(true);
        EXPECT_TRUE(isDull());
        source.Stop();
        heard.Start(GetAudioManager().GetSystem());
        engine.clock.Advance(0.02);
        GetAudioManager().GetSystem().update();
        // The fade-out has to pass through the filter too, or the bare tone would flash up for a
        // moment.
        EXPECT_LT(GetRms(heard.left), 0.01f) << "also on its way out";
    }
}

TEST_F(AudioSourceTest, CurvesFollowTheDistance) {
    AudioSource& source = AddSource(CreateClip(steady, {.is3D = true}), {20, 0, 0});
    auto& filter = *AddComponent<AudioLowPassFilter>(*source.GetGameObject());
    // The distance of 20 lies past the last key, so the level stays at 0.5. The cutoff is then
    // halfway between 10 and 22000, which is 11005.
    filter.GetLowpassLevelCurve().Assign({{{0, 0, 0, 0}, {10, 0.5f, 0, 0}}});
    // At 10 units and beyond the sound is no longer placed in space, so it reaches both sides at
    // 0.25 although the source lies to the right.
    source.GetPanLevelCurve().Assign({{{0, 1, 0, 0}, {10, 0, 0, 0}}});
    source.Play();
    EXPECT_NEAR(Listen().back(), 0.25f, 1e-4f);
    EXPECT_EQ(filter.GetCutoffFrequency(), 11005);
    AudioListener& next = engine.Spawn<AudioListener>();
    // The distance is now 2. The curve has flat ends and gives 1 - (3 * 0.04 - 2 * 0.008) = 0.896
    // there, so 0.104 of the sound is unplaced. That share alone reaches the left ear.
    next.FindComponent<Transform>()->SetPosition({18, 0, 0});
    Listen(2);
    EXPECT_NEAR(heard.left.back(), 0.25f * 0.104f, 1e-3f) << "to the ears that hear";
    next.SetEnabled(false);

    // Half a turn is all around the listener.
    source.GetPanLevelCurve().Assign({{{0, 1, 0, 0}}});
    source.GetSpreadCurve().Assign({{{0, 0, 0, 0}, {10, 0.5f, 0, 0}}});
    Listen(2);
    // The source is fully placed again and lies to the right at distance 20, which leaves 1 / 20
    // of the level. The spread brings that to the left ear too.
    EXPECT_NEAR(heard.left.back(), 0.25f / 20, 1e-4f);
}

TEST_F(AudioSourceTest, AReverbZoneAddsATailThatFadesOutBetweenItsDistances) {
    AudioSource& source = AddSource(CreateClip(MakeWav({0.9f}), {.is3D = true}));
    AudioReverbZone& zone = engine.Spawn<AudioReverbZone>();
    const auto getTail = [&](float distance) {
        // The zone is off for 300 frames so that the tail of the previous measurement has died
        // away before the next click.
        zone.SetEnabled(false);
        Listen(300);
        zone.SetEnabled(true);
        zone.FindComponent<Transform>()->SetPosition({distance, 0, 0});
        source.Play();
        // The click is one sample long, so everything after the first sample is the reverb's tail.
        return GetRms(std::span(Listen(20)).subspan(1));
    };
    const float full = getTail(9);
    EXPECT_GT(full, 1e-4f);
    // The zone is full up to 10 units and gone at 15, so 12.5 lies halfway and gives half the
    // tail.
    EXPECT_NEAR(getTail(12.5f) / full, 0.5f, 0.01f);
    EXPECT_EQ(getTail(15.1f), 0);

    // Where two like rooms overlap it sounds as in either.
    AudioReverbZone& other = engine.Spawn<AudioReverbZone>();
    // The two zones have the same properties, so adding them up would make the tail too loud.
    EXPECT_NEAR(getTail(9) / full, 1, 0.01f);
    EXPECT_NEAR(getTail(100) / full, 1, 0.01f) << "a room far away changes nothing";
    other.SetEnabled(false);

    zone.SetReverbPreset(12);
    EXPECT_EQ(zone.GetReverbProperties().reverb, -1630);
    // A number outside the presets has to switch the reverb off rather than read past their table.
    zone.SetReverbPreset(-5);
    EXPECT_LT(getTail(0), full / 1000);
    zone.SetReverbPreset(1);
    zone.SetEnabled(false);
    source.Play();
    // The preset is audible again, but the zone is disabled and must add nothing.
    EXPECT_LT(GetRms(std::span(Listen(20)).subspan(1)), full / 1000);
}

TEST_F(AudioSourceTest, AZoneKeepsPropertiesOfItsOwnButOnlyWithinTheirLimits) {
    AudioReverbZone& zone = engine.Spawn<AudioReverbZone>();
    // The room level, its high-frequency part and the decay time lie outside their limits and come
    // back as 0, -10000 and 20. The other two are valid and have to come back unchanged.
    zone.SetReverbProperties({.room = 500, .roomHF = -20000, .decayTime = 99, .reverb = 1500, .diffusion = 80});
    std::vector<uint8_t> bytes;
    WriteObjectToVector(zone, bytes);

    // The preset overwrites the properties, so the values checked below can come from the stored
    // bytes alone.
    zone.SetReverbPreset(3);
    ReadObjectFromVector(zone, bytes);
    zone.CheckConsistency();
    zone.AwakeAfterLoad(AwakeMode::kLoaded);
    const CHIME_REVERB_PROPERTIES& kept = zone.GetReverbProperties();
    EXPECT_THAT(std::tuple(kept.room, kept.roomHF, kept.decayTime, kept.reverb, kept.diffusion),
                testing::FieldsAre(0, -10000, 20, 1500, 80));
}

TEST_F(AudioSourceTest, StoredSettingsComeBackRepaired) {
    AudioClip& clip = CreateClip(steady);
    AudioSource& source = AddSource(clip);
    // The pitch is out of range and the spread curve is emptied below, so both have to be
    // repaired: to -3, and to a curve that gives 1.
    source.SetPitch(-4);
    source.SetVolume(0.5f);
    source.SetDistances(3, 7);
    source.GetSpreadCurve().Assign({});
    std::vector<uint8_t> bytes;
    WriteObjectToVector(source, bytes);

    // The settings and the clip are cleared first, so whatever is right afterwards was read from
    // the bytes.
    source.Reset();
    source.SetAudioClip(nullptr);
    ReadObjectFromVector(source, bytes);
    source.CheckConsistency();
    EXPECT_EQ(source.GetAudioClip(), &clip);
    EXPECT_EQ(source.GetPitch(), -3);
    EXPECT_EQ(source.GetMaxDistance(), 7);
    EXPECT_EQ(source.GetSpreadCurve().Evaluate(0), 1);

    source.SetVolume(1);
    source.Play();
    Listen();
    ReadObjectFromVector(source, bytes);
    // The sound is already playing at volume 1 and has to take on the stored 0.5 at once, which
    // gives 0.125. The signal is steady, so the stored pitch cannot change that level.
    source.AwakeAfterLoad(AwakeMode::kDefault);
    EXPECT_EQ(Listen().back(), 0.125f) << "as when an animation moves the volume";
    for (const bool isHeld : {false, true}) {
        // The first pass stores a muted source at normal pitch, the second an unmuted one at pitch
        // 0. Each is undone before reading, so the silence has to come from the bytes.
        source.SetMute(!isHeld);
        source.SetPitch(isHeld ? 0 : 1);
        WriteObjectToVector(source, bytes);
        source.SetMute(false);
        source.SetPitch(1);
        EXPECT_EQ(Listen().back(), 0.125f);
        ReadObjectFromVector(source, bytes);
        source.AwakeAfterLoad(AwakeMode::kDefault);
        EXPECT_EQ(Listen().back(), 0) << (isHeld ? "as when one holds it" : "as when one silences it");
    }
}

TEST_F(AudioTest, TheLaterOfTwoPlaysInAFrameDecidesTheDelay) {
    AudioSource& source = AddSource(CreateClip(steady));
    // The second call decides in both directions: a delay gives way to an immediate start, and an
    // immediate start to a delay.
    for (const auto& [first, second] : {std::pair{2000u, 0u}, {0, 2000}}) {
        source.Play(first);
        source.Play(second);
        EXPECT_EQ(FindOnset(Listen(4)), second);
        source.Stop();
        Listen();
    }
}

TEST_F(AudioTest, ASourceThatMovedInSilenceStartsAtItsPitch) {
    AudioClip& tone = CreateClip(MakeWav(MakeSine(441, kTestSampleRate)), {});
    for (const bool isOneShot : {false, true}) {
        AudioSource& source = AddSource(tone);
        Listen(50);
        // The source moves after 50 silent frames and starts in the same one. That move must not
        // be heard as speed, neither in the first frame nor in the one after it.
        source.FindComponent<Transform>()->SetPosition({0, 0, 1});
        isOneShot ? source.PlayOneShot(tone) : source.Play();
        EXPECT_NEAR(GetFrequency(Listen()), 441, 2) << isOneShot;
        EXPECT_NEAR(GetFrequency(Listen()), 441, 2) << isOneShot;
        source.Stop();
        Listen();
    }
}

TEST_F(AudioTest, AOneShotIsInItsPlaceBeforeTheNextUpdateAndStaysWithItsSource) {
    AudioSource& source = AddSource(CreateClip(steady, {.is3D = true}), {100, 0, 0});
    // A pan level of 0 takes the sound out of space, so it has its full 0.25 even 100 units away.
    source.GetPanLevelCurve().Assign({{{0, 0, 0, 0}}});
    source.PlayOneShot(*source.GetAudioClip());
    heard.Start(GetAudioManager().GetSystem());
    // Ten frames are mixed before any update, so the one-shot needs its pan and level from the
    // moment it starts.
    GetAudioManager().GetSystem().getNoSoundOutput()->advance(10);
    EXPECT_THAT(heard.left, Each(0.25f));

    source.GetPanLevelCurve().Assign({{{0, 1, 0, 0}}});
    AudioListener& next = engine.Spawn<AudioListener>();
    next.FindComponent<Transform>()->SetPosition({1234.5f, 0, 0});
    next.SetEnabled(false);
    // A runner's shot sounds between his ears, though these have yet to be updated; also after a cut.
    for (AudioListener* ears : {&listener, &next}) {
        source.Stop();
        Listen();
        // Exactly one of the two listeners is on in each pass. The second pass switches to one
        // more than a thousand units away, as a cut between cameras does.
        listener.SetEnabled(ears == &listener);
        next.SetEnabled(ears == &next);
        const Vector3f position = ears->GetWorldPosition() + Vector3f(0.1f, 0, 0);
        for (const Component* part : std::initializer_list<const Component*>{&source, ears})
            part->FindComponent<Transform>()->SetPosition(position);
        // The source and the ears have both just moved. Measured against the ears' old place, the
        // shot would come from one side or be too quiet.
        source.PlayOneShot(*source.GetAudioClip());
        heard.Start(GetAudioManager().GetSystem());
        GetAudioManager().GetSystem().getNoSoundOutput()->advance(10);
        EXPECT_THAT(heard.left, Each(0.25f));
        EXPECT_EQ(heard.left, heard.right);
    }

    next.FindComponent<Transform>()->SetPosition({});
    for (const float side : {1.0f, -1.0f}) {
        source.FindComponent<Transform>()->SetPosition({side, 0, 0});
        Listen();
        // The one-shot is still playing and has to follow its source from the right ear to the
        // left, not stay where it was fired.
        EXPECT_NEAR(heard.right.back() - heard.left.back(), side * 0.25f, 1e-6f);
    }
}

TEST_F(AudioTest, ASoundThatFollowsAnotherStillDoesAfterAPause) {
    AudioClip& part = CreateClip(MakeWav(Signal(5000, 0.25f)));
    const std::array sources{&AddSource(part), &AddSource(part)};
    const auto pausePlayer = [] {
        GetAudioManager().SetPause(PlayerState::kPaused);
        // The mixer runs on for 4000 frames while the player is paused. The start of the second
        // part has to move back by as much, or it would overlap the first.
        GetAudioManager().GetSystem().getNoSoundOutput()->advance(4000);
        GetAudioManager().SetPause(PlayerState::kRunning);
    };
    // A script's own menu, in which the player turns to another window.
    const auto openMenu = [&] {
        // At pitch 0 the first part stands still, and the waiting start of the second has to stand
        // still with it.
        for (AudioSource* source : sources) source->SetPitch(0);
        Listen(10);
        pausePlayer();
        Listen(10);
        for (AudioSource* source : sources) source->SetPitch(1);
    };
    for (const std::function<void()>& pause : {std::function<void()>(pausePlayer), std::function<void()>(openMenu)}) {
        for (size_t i = 0; i < sources.size(); ++i) sources[i]->Play(i * 5000);
        Listen(2);
        // Two pauses in a row show that the delay is corrected each time and not just once.
        for (int i = 0; i < 2; ++i) pause();
        Listen(20);
        // The two parts last 10000 frames, of which two frames' worth were heard before the
        // pauses. A gap or an overlap would change the end or break the steady 0.25.
        EXPECT_EQ(FindEnd(heard.left), 10000 - 2 * kFrameLength);
        EXPECT_THAT(std::span(heard.left).subspan(kFade, 10000 - 2 * kFrameLength - kFade), Each(0.25f));
    }
}

TEST_F(AudioTest, LayersStayTogetherWhenAScriptHoldsOrBendsThem) {
    // They cancel each other out unless one is ahead.
    std::vector<AudioSource*> layers;
    for (const float amplitude : {0.5f, -0.5f})
        layers.push_back(&AddSource(CreateClip(MakeWav(MakeSine(300, kTestSampleRate, amplitude)))));
    for (AudioSource* layer : layers) layer->Play();
    EXPECT_THAT(Listen(2), Each(0));
    for (const float pitch : {0.0f, 1.0f, 0.5f, 1.0f}) {
        for (AudioSource* layer : layers) {
            // The change must wait for the next update. Were it to act at once, the first layer
            // would bend 100 frames before the second, and the two would no longer cancel.
            layer->SetPitch(pitch);
            // A device does not wait for the frame's other scripts.
            GetAudioManager().GetSystem().getNoSoundOutput()->advance(100);
        }
        EXPECT_THAT(Listen(3), Each(0)) << pitch;
    }
    const auto change = [&](void (*action)(AudioSource&)) {
        for (AudioSource* layer : layers) {
            action(*layer);
            GetAudioManager().GetSystem().getNoSoundOutput()->advance(100);
        }
        Listen();
    };
    change([](AudioSource& layer) { layer.Pause(); });
    // Silence alone also fits layers that cancel, so the last check makes sure that both are
    // playing again.
    EXPECT_THAT(Listen(), Each(0)) << "since they are held";
    change([](AudioSource& layer) { layer.Play(); });
    // The layers fade in again here; the comparison starts after that.
    Listen();
    EXPECT_THAT(Listen(3), Each(0));
    EXPECT_TRUE(layers[0]->IsPlaying() && layers[1]->IsPlaying());
}

TEST_F(AudioTest, ThePlayersPauseHoldsOneShotsAndDoesNotStartTheClip) {
    AudioSource& source = AddSource(CreateClip(steady));
    source.PlayOneShot(*source.GetAudioClip(), 1);
    Listen();
    // The second round shows that a one-shot that was resumed once can be held and resumed again.
    for (int pause = 0; pause < 2; ++pause) {
        GetAudioManager().SetPause(PlayerState::kPaused);
        EXPECT_EQ(Listen().back(), 0);
        GetAudioManager().SetPause(PlayerState::kRunning);
        EXPECT_EQ(Listen().back(), 0.25f);
    }
    // The clip itself was never started, and resuming the one-shot must not start it.
    EXPECT_FALSE(source.IsPlaying());

    // The source's own pause holds the one-shot too, though its clip is not playing. Play then
    // resumes the shot and starts the clip, 0.25 each.
    source.Pause();
    EXPECT_EQ(Listen().back(), 0);
    source.Play();
    EXPECT_EQ(Listen(2).back(), 0.5f) << "both";
}

TEST_F(AudioTest, ASoundThatAScriptPlaysAsThePlayerPausesWaitsAndStopsNothing) {
    AudioClip& clip = CreateClip(steady);
    AudioSource& music = AddSource(clip);
    AudioSource& button = AddSource(clip);
    for (int pause = 0; pause < 2; ++pause) {
        music.Play();
        Listen();
        GetAudioManager().SetPause(PlayerState::kPaused);
        // These shots are started after the pause has begun and must wait for the resume. The
        // music's new start must wait as well.
        for (AudioSource* source : {&music, &button}) source->PlayOneShot(clip, 0.5f);
        music.Play();
        GetAudioManager().Update();
        heard.Start(GetAudioManager().GetSystem());
        GetAudioManager().GetSystem().getNoSoundOutput()->advance(kFade);
        // The old sound of the music fades within these frames, and none of the new ones may have
        // begun.
        EXPECT_EQ(heard.left.back(), 0);
        GetAudioManager().SetPause(PlayerState::kRunning);
        // The music gives 0.25 and the two shots 0.125 each. A missing shot or a music that was
        // lost or doubled would change the sum.
        EXPECT_EQ(Listen(2).back(), 0.5f);
        EXPECT_FALSE(button.IsPlaying());
        music.Stop();
        // Its one-shot ends, and its clip must not start with the next resume.
        Listen(60);
    }
}

}  // namespace
}  // namespace vexil
