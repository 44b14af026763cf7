/*
 * Drives the mixer without a device, so that each call of mix() renders an exact number of frames
 * on this thread and the results can be compared sample by sample. The signals are chosen to be
 * readable: a ramp's samples tell which frame was read, and a constant 0.5 shows the gain on each
 * side once settle() has let the ramps run out. Most tests change a channel, group, sound or
 * listener between two mixes and check the sound, the handles and the positions that follow. Some
 * of them let callbacks call back into the system or hold it up, to show that neither side waits
 * for the other forever.
 */
#include <future>

#include "audio/core/MemoryPool.h"
#include "audio/core/MemoryTracker.h"
#include "tests/audio/ChimeTest.h"
#include "tests/support/HeapCounter.h"

namespace Chime {
namespace {

using testing::Each;
using vexil::GetFrequency;
using vexil::MakeRamp;
using vexil::MakeSine;

class MixerTest : public ChimeTest {
protected:
    /// The two speakers' levels, once any ramp is over.
    std::pair<float, float> settle() {
        // Long enough for a gain change to finish, so the last frame shows the final level.
        mix(300);
        return {heard.left.back(), heard.right.back()};
    }

    const Signal steady = Signal(100, 0.5f);
};

auto IsAt(float left, float right) {
    return testing::Pair(testing::FloatNear(left, 1e-4f), testing::FloatNear(right, 1e-4f));
}

TEST_F(MixerTest, ReadsASoundInTheOrderThatModeAndFrequencyAsk) {
    const std::tuple<CHIME_MODE, float, Signal> cases[] = {
        {kModeLoopOff, 1, {1, 2, 3, 4, 0, 0, 0, 0, 0, 0}},
        {kModeLoopOff, 2, {1, 3, 0, 0, 0, 0, 0, 0, 0, 0}},
        {kModeLoopOff, 0.5f, {1, 1.5f, 2, 2.5f, 3, 3.5f, 4, 4, 0, 0}},
        {kModeLoop, 1, {1, 2, 3, 4, 1, 2, 3, 4, 1, 2}},
        {kModeLoop, 15, {1, 4, 3, 2, 1, 4, 3, 2, 1, 4}},
        {kModeLoopOff, -1, {4, 3, 2, 1, 0, 0, 0, 0, 0, 0}},
        {kModeLoop, -1, {4, 3, 2, 1, 4, 3, 2, 1, 4, 3}},
        {kModeLoop, 0, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
        {kModeLoopBidirectional, 1, {1, 2, 3, 4, 4, 3, 2, 1, 1, 2}},
        {kModeStream | kModeLoopOff, 1, {1, 2, 3, 4, 0, 0, 0, 0, 0, 0}},
        {kModeStream | kModeLoop, 1, {1, 2, 3, 4, 1, 2, 3, 4, 1, 2}},
        {kModeStream | kModeLoop, -1, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
    };
    // At 15 times the speed the place moves by 15 mod 4 = 3 frames a step, hence 1, 4, 3, 2. At
    // half speed the values in between are means of two frames, and after the last frame there is
    // nothing to blend with, so 4 comes twice. Backwards a sample starts at its end, while a
    // stream gives silence but goes on playing.
    for (const auto& [mode, pitch, expected] : cases) {
        const Channel channel = play(MakeRamp(4), mode);
        channel.setFrequency(pitch * vexil::kTestSampleRate);
        Signal read;
        while (read.size() < expected.size()) read.push_back(mix(1)[0]);
        EXPECT_EQ(toFrameNumbers(read), expected) << mode << " at " << pitch;
        EXPECT_EQ(channel.isPlaying(), !(mode & kModeLoopOff));
    }
    const Channel channel = play(MakeRamp(4));
    mix(4);
    EXPECT_FALSE(channel.isPlaying()) << "it ends with its last frame";

    const Channel bent = play(MakeRamp(4));
    bent.setFrequency(0.5f * vexil::kTestSampleRate);
    mix(1);
    bent.setFrequency(vexil::kTestSampleRate);
    // One frame at half speed leaves the place at 0.5, between frames 1 and 2. From there full
    // speed reads 1.5 and 2.5, without rounding to a whole frame first.
    EXPECT_EQ(toFrameNumbers(mix(2)), (Signal{1.5f, 2.5f})) << "it goes on from between two frames";

    open(vexil::BytesOf(std::array{0.5f, 0.25f}), kModeRaw,
         {.channels = 2, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcmFloat});
    play().setFrequency(-44100);
    mix(1);
    EXPECT_EQ(std::pair(heard.left[0], heard.right[0]), std::pair(0.5f, 0.25f)) << "backwards it keeps its sides";
}

TEST_F(MixerTest, HowTheOutputIsCutIntoBlocksMakesNoDifference) {
    const Signal tone = MakeSine(440, 5000);
    for (const CHIME_MODE mode : {kModeSample, kModeStream}) {
        const auto start = [&] {
            const Channel channel = play(tone, mode | kModeLoop);
            // The odd frequency makes the place fall between frames nearly all the time, so an
            // error that builds up at block borders would show.
            channel.setFrequency(61234);
            mix(20);
            channel.setPosition(100, kTimeFrames);
            // The end falls inside the 50000 frames, so the seek, the cut and the silence
            // afterwards are all compared.
            channel.setEnd(system.getDSPClock() + 30000);
        };
        start();
        const Signal whole = mix(50000);
        EXPECT_NEAR(GetFrequency(std::span(whole).subspan(kFadeFrames, 3000)), 440 * 61234.0f / 44100, 1);

        start();
        Signal pieces;
        for (uint32_t size = 1; pieces.size() < whole.size(); ++size)
            std::ranges::copy(mix(size), back_inserter(pieces));
        // Blocks of 1, 2, 3 and so on up to 316 frames add up to 50086, so the last 86 are cut
        // off.
        pieces.resize(whole.size());
        EXPECT_EQ(pieces, whole);
    }
}

TEST_F(MixerTest, AChannelStartsOnItsClockAndKeepsItsPlaceWhilePaused) {
    mix(500);
    // A start that never comes must neither be heard nor overflow when the mixer compares it with
    // the clock.
    play(MakeRamp(5000)).setDelay(UINT64_MAX);
    const Channel channel = play();
    channel.setDelay(system.getDSPClock() + 1500);
    mix(1000);
    // A voice that is held with its group does not begin over the end of another.
    system.getMasterChannelGroup()->setPaused(true);
    EXPECT_THAT(mix(5000), Each(0));
    system.getMasterChannelGroup()->setPaused(false);
    // The channel was due after 1500 frames. 1000 of them passed before the group was paused, and
    // the pause held back the other 500.
    EXPECT_EQ(vexil::FindOnset(mix(1000)), 500u);

    channel.setPaused(true);
    mix(kFadeFrames);
    EXPECT_THAT(mix(100), Each(0));
    uint32_t position = 0;
    channel.getPosition(position);
    EXPECT_EQ(position, 500u);
    channel.setPaused(false);
    // Position 500 is the ramp's frame number 501, as numbers start at 1. The frames faded out by
    // the pause did not count towards the position, so the sound resumes exactly there.
    EXPECT_EQ(toFrameNumbers(mix(kFadeFrames + 1)).back(), 501 + kFadeFrames);
    EXPECT_EQ(channel.setPosition(5000, kTimeFrames), kInvalidPosition);

    // Mono 16-bit samples take two bytes, so 8820 bytes are 4410 frames, the same as 100 ms.
    for (const auto& [time, unit] :
         {std::pair{100u, kTimeMilliseconds}, {8820, kTimePcmBytes}, {8820, kTimeRawBytes}}) {
        channel.setPosition(time, unit);
        channel.getPosition(position);
        EXPECT_EQ(position, 4410u) << unit;
        channel.getPosition(position, unit);
        EXPECT_EQ(position, time) << unit;
    }
}

TEST_F(MixerTest, AChannelEndsOnItsClockWhereAnotherTakesOver) {
    open(vexil::MakeWav(Signal(100, 0.25f)), kModeLoop);
    // The handover at 700 falls inside a block of 1000 or 750, and on a block's edge with 700 or
    // 100.
    for (const uint32_t blockFrames : {1000, 750, 700, 100}) {
        const uint64_t handover = system.getDSPClock() + 700;
        const std::array channels{play(), play(), play()};
        const auto& [former, unheard, next] = channels;
        former.setEnd(handover);
        // It starts and ends on the same frame, so not a single frame of it may be heard.
        unheard.setDelay(handover);
        unheard.setEnd(handover);
        next.setDelay(handover);
        Signal joined;
        while (joined.size() < 2000) std::ranges::copy(mix(blockFrames), back_inserter(joined));
        EXPECT_THAT(std::span(joined).first(700), Each(0.25f)) << blockFrames;
        // The former channel only begins to fade at its end, while the next one starts at full
        // level: 0.25 + 0.25 makes 0.5, which then sinks back to 0.25.
        EXPECT_NEAR(joined[700], 0.5f, 0.01f) << blockFrames;
        EXPECT_LT(vexil::GetLargestStep(std::span(joined).subspan(700)), 0.002f) << blockFrames;
        EXPECT_THAT(std::span(joined).subspan(700 + 2 * kFadeFrames), Each(0.25f)) << blockFrames;
        EXPECT_FALSE(former.isPlaying() || unheard.isPlaying());
        // The fade of this channel has to be over before the next round, or it would add to the
        // sound there.
        next.stop();
        mix(1000);
    }
}

TEST_F(MixerTest, GainsMultiplyDownTheTree) {
    std::unique_ptr<ChannelGroup> outer, inner;
    system.createChannelGroup("outer", outer);
    system.createChannelGroup("inner", inner);
    outer->addGroup(*inner);
    // Adding the outer group to its own child would close a circle, so it is refused.
    EXPECT_EQ(inner->addGroup(*outer), kBadConnection);
    outer->setVolume(0.5f);
    inner->setVolume(0.5f);

    const Channel channel = play(steady, kModeLoop);
    channel.setChannelGroup(*inner);
    channel.setVolume(7);
    channel.setPan(0.5f);
    // The volume of 7 is held at 1. That leaves 0.5 * 0.5 * 0.5 = 0.125 on the right, and a pan of
    // 0.5 halves the left.
    EXPECT_THAT(settle(), IsAt(0.0625f, 0.125f));
    channel.setChannelGroup(*inner);
    EXPECT_FLOAT_EQ(mix(1)[0], 0.0625f) << "it was there already";
    outer->setPaused(true);
    EXPECT_THAT(settle(), IsAt(0, 0));
    outer->setPaused(false);
    inner.reset();
    // The channel outlives its group and moves up to the outer one, so a single factor of 0.5
    // remains.
    EXPECT_THAT(settle(), IsAt(0.125f, 0.25f));

    channel.setMute(true);
    EXPECT_THAT(settle(), IsAt(0, 0));
    EXPECT_EQ(channel.setVolume(std::nanf("")), kInvalidFloat);
}

TEST_F(MixerTest, TheLeastImportantVoiceIsTakenAndItsHandleGoesStale) {
    std::vector channels{play(steady, kModeLoop)};
    while (channels.size() < kChannelCount) channels.push_back(play());
    channels[2].setMode(kMode3D);
    channels[2].set3DAttributes({0, 0, 10}, nullptr);
    channels[3].setMute(true);
    channels[5].setPriority(200);

    // The first to go is the voice with the highest priority number, which is the least important,
    // then the muted one, then the one made faint by its distance. Among equals the oldest goes.
    for (const int victim : {5, 3, 2, 0}) {
        channels.push_back(play());
        EXPECT_EQ(channels[victim].stop(), kInvalidHandle) << victim;
        EXPECT_EQ(system.getChannelsPlaying(), kChannelCount);
    }
    // The voices add up to more than full scale, and the output is held at 1.
    EXPECT_THAT(settle(), IsAt(1, 1));

    for (const Channel& channel : channels) channel.setPriority(0);
    // The new voice would be less important than those at priority 0, so it must not displace any
    // of them.
    EXPECT_EQ(system.playSound(*sound, false, channels[5]), kNoFreeChannel);
    sound.reset();
    EXPECT_EQ(system.getChannelsPlaying(), 0);
}

TEST_F(MixerTest, AMixBeyondFullScaleIsTurnedDownNotBentAndComesBackUp) {
    const Signal tone = MakeSine(441, 10000, 0.8f);
    play(tone);
    for (int i = 0; i < 4; ++i) play();
    // Five tones of 0.8 would peak at 4. After 100 frames the gain has adapted, and a sine at full
    // scale has an RMS of sqrt(0.5); clipped peaks would raise it.
    const std::span settled = std::span(mix(tone.size())).subspan(100);
    EXPECT_THAT(heard.left, Each(testing::AllOf(testing::Ge(-1), testing::Le(1))));
    EXPECT_NEAR(vexil::GetRms(settled), std::sqrt(0.5f), 0.01f) << "still a sine";

    mix(vexil::kTestSampleRate / 4);
    play(MakeRamp(50));
    EXPECT_EQ(mix(50), MakeRamp(50));
}

TEST_F(MixerTest, ARoomThatIsEnteredLaterDoesNotRepeatWhatAMuteOneHeard) {
    std::unique_ptr<Reverb> room;
    system.createReverb(room);
    room->setProperties({.decayTime = 20});
    room->set3DAttributes({}, 10, 20);
    play(MakeSine(440, 20000), kMode3D);
    mix(20000);
    room->setActive(false);
    // At a decay time of 20 s the tail loses only 6 dB in these two seconds, so an old tail would
    // still be clearly heard below.
    mix(2 * vexil::kTestSampleRate);

    room->setProperties({.room = 0, .decayTime = 20, .reflections = 0});
    room->setActive(true);
    EXPECT_LT(vexil::GetPeak(mix(20000)), 1e-6f);
}

TEST_F(MixerTest, MixingAllocatesNothing) {
    std::unique_ptr<DSP> lowpass;
    std::unique_ptr<Reverb> reverb;
    system.createDSPByType(CHIME_DSP_TYPE::kLowpass, lowpass);
    system.getMasterChannelGroup()->addDSP(*lowpass);
    system.createReverb(reverb);
    for (const CHIME_MODE mode : {kModeSample, kModeStream}) {
        const Channel channel = play(MakeSine(440, 5000), mode | kMode3D);
        lowpass->setParameter(0, static_cast<float>(mode));
        system.update();
        // 8000 frames go beyond the sound's 5000, so that the end of a channel is counted as well
        // as its playing.
        EXPECT_EQ(vexil::CountHeapAllocations([&] { system.getNoSoundOutput()->advance(8000); }), 0u);
        EXPECT_FALSE(channel.isPlaying());
    }
}

TEST_F(MixerTest, MemoryIsAccountedForAndWhatExceedsThePoolIsRefused) {
    MemoryPool& pool = MemoryPool::get();
    const std::string file = vexil::MakeWav(MakeRamp(1000));
    std::unique_ptr<DSP> reverb;
    ASSERT_EQ(open(file), kOk);
    ASSERT_EQ(system.createDSPByType(CHIME_DSP_TYPE::kSFXReverb, reverb), kOk);
    MemoryTracker tracker;
    // Both objects are reported twice but may be counted only once. 1000 frames of two bytes then
    // make 2000, not 4000.
    for (int visit = 0; visit < 2; ++visit) {
        sound->getMemoryUsed(tracker);
        reverb->getMemoryUsed(tracker);
    }
    EXPECT_EQ(tracker.getTotal(MemoryTracker::kSamples), 2000u);
    EXPECT_EQ(tracker.getTotal(), pool.getBytesInUse());

    reverb.reset();
    // One byte less than the samples need.
    pool.setLimit(1999);
    EXPECT_EQ(open(file), kOutOfMemory);
    pool.setLimit(50000);
    EXPECT_EQ(open(file, kModeStream), kOutOfMemory);
    EXPECT_EQ(system.createDSPByType(CHIME_DSP_TYPE::kSFXReverb, reverb), kOutOfMemory);
    // What failed halfway has to give back all that it had already taken.
    EXPECT_EQ(pool.getBytesInUse(), 0u);
    EXPECT_EQ(pool.allocateCleared(50001), nullptr);
    // The pool is shared by the whole process, so the limit must not outlive this test.
    pool.setLimit(MemoryPool::kUnlimited);

    const std::span cleared(static_cast<char*>(pool.allocateCleared(2000)), 2000);
    EXPECT_THAT(cleared, Each(0));
    pool.free(cleared.data(), cleared.size());
}

TEST_F(MixerTest, PlaceDecidesGainAndSide) {
    EXPECT_EQ(play(steady, kMode2D).set3DSpread(0), kNeeds3D);

    const Channel channel = play(steady, kModeLoop | kMode3D);
    channel.set3DAttributes({4, 0, 0}, nullptr);
    // Beyond the least distance of 1 the gain is 1 / distance: 0.5 / 4 = 0.125, all of it on the
    // right.
    EXPECT_THAT(settle(), IsAt(0, 0.125f));
    channel.set3DMinMaxDistance(1, 2);
    EXPECT_THAT(settle(), IsAt(0, 0.25f)) << "beyond its greatest distance it fades no more";
    channel.set3DMinMaxDistance(1, 4);
    // The listener now faces the other way, which puts the same source on the left.
    system.set3DListenerAttributes({.forward = {0, 0, -1}});
    EXPECT_THAT(settle(), IsAt(0.125f, 0));
    channel.set3DSpread(180);
    EXPECT_THAT(settle(), IsAt(0.125f, 0.125f));

    // The listener is 90 degrees off the axis: halfway between the two cones.
    channel.set3DConeSettings({90, 270, 0});
    // The cones' angles are full widths, so they end at 45 and 135 degrees from the axis. At 90
    // degrees the gain is halfway from 1 to 0, and 0.125 becomes 0.0625.
    EXPECT_THAT(settle(), IsAt(0.0625f, 0.0625f));
    channel.set3DPanLevel(0);
    EXPECT_THAT(settle(), IsAt(0.5f, 0.5f));
    EXPECT_EQ(channel.set3DConeSettings({90, 80, 0}), kInvalidParameter);

    // A point in space has one signal, the mean of both sides.
    open(vexil::BytesOf(std::array{0.5f, 0.25f}), kModeRaw | kModeLoop | kMode3D,
         {.channels = 2, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcmFloat});
    play();
    EXPECT_THAT(settle(), IsAt(0.375f, 0.375f));
}

TEST_F(MixerTest, TheMixerRunsOnWhileTheRolloffCallbackDoes) {
    static NoSoundOutput* output;
    output = system.getNoSoundOutput();
    std::vector<std::future<void>> mixes;
    static decltype(mixes)* started;
    started = &mixes;
    // Each call has another thread mix and waits for it. If the system held the mixer's lock
    // during the callback, that mix could not finish and the wait would run out.
    system.set3DRolloffCallback([](const Channel&, float distance) {
        // The future is kept outside, because one from std::async waits for its task when it is
        // destroyed.
        const std::future<void>& mix =
            started->emplace_back(std::async(std::launch::async, [] { output->advance(10); }));
        EXPECT_EQ(mix.wait_for(std::chrono::seconds(60)), std::future_status::ready);
        return distance / 10;
    });
    const Channel channel = play(steady, kModeLoop | kMode3D | kModeRolloffCallback);
    channel.set3DAttributes({0, 0, 5}, nullptr);
    EXPECT_THAT(settle(), IsAt(0.25f, 0.25f));

    {
        const std::unique_lock still = system.lockDSP();
        // This thread holds the mixer's lock, so the callback must not be asked until the lock is
        // released. Its answer of 20 / 10 = 2 is then held at 1, which leaves 0.5.
        channel.set3DAttributes({0, 0, 20}, nullptr);
    }
    EXPECT_THAT(settle(), IsAt(0.5f, 0.5f));

    // It ends while it is being asked about.
    channel.setMode(kModeLoopOff);
    // Only five of the 100 frames are left, and the callback mixes ten, so the channel ends before
    // setPaused() is done with it.
    channel.setPosition(95, kTimeFrames);
    EXPECT_EQ(channel.setPaused(true), kInvalidHandle);

    // The owner of a sound may be gone before it ends.
    play(steady, kModeLoop | kMode3D | kModeRolloffCallback).setEnd(system.getDSPClock() + 1000);
    mixes.clear();
    system.update();
    EXPECT_TRUE(mixes.empty());
}

TEST_F(MixerTest, AChannelsEffectsHearItAloneAndLeaveWithIt) {
    std::unique_ptr<DSP> distortion;
    system.createDSPByType(CHIME_DSP_TYPE::kDistortion, distortion);
    const Channel distorted = play(steady, kModeLoop);
    distorted.setPan(-1);
    distorted.setVolume(0.5f);
    distorted.addDSP(*distortion);
    play().setPan(1);
    // The distortion gets the full 0.5 and turns it into 0.75; the channel's volume then makes
    // 0.375. The other channel keeps its 0.5.
    EXPECT_THAT(settle(), IsAt(0.375f, 0.5f));

    distorted.stop();
    // A later voice must not inherit the effect of the one that was stopped.
    play().setPan(-1);
    EXPECT_THAT(settle(), IsAt(0.5f, 0.5f));
}

TEST_F(MixerTest, AnInitFlagGivesEachChannelALowpassThatStartsOpen) {
    const Signal tone = MakeSine(11025, 1000);
    EXPECT_EQ(play(tone).setLowpassCutoff(500), kNeedsInitFlag);
    for (const uint32_t flag : {0x8, 0x10}) {
        system.close();
        // With a single channel the second sound has to reuse the first one's voice, which shows
        // that the cutoff is opened again.
        ASSERT_EQ(system.init(1, flag), kOk);
        EXPECT_EQ(play(tone).setLowpassCutoff(500), kOk);
        EXPECT_LT(vexil::GetRms(mix(1300)), 0.005f);
        play();
        EXPECT_THAT(mix(1000), testing::Pointwise(testing::FloatNear(1e-4f), tone));
    }
}

TEST_F(MixerTest, MotionShiftsPitchAsDopplerPredicts) {
    const Channel channel = play(MakeSine(441, 44100), kModeLoop | kMode3D);
    const std::tuple<float, float, float> cases[] = {{34, 0, 1}, {-34, 0, 1}, {0, 34, 1}, {0, 34, 3}, {900, 0, 1}};
    constexpr float kFastest = 170;  // However fast a rocket is.
    // The source stands ahead of the listener, so a positive speed on either part brings them
    // closer. At 34 m/s the source gives 441 * 340 / 306 = 490 Hz; at 900 it counts as 170, which
    // gives 882 Hz. Speeds in other units change nothing if distanceFactor matches.
    for (const auto& [sourceSpeed, listenerSpeed, unitsPerMetre] : cases) {
        const CHIME_VECTOR velocity = CHIME_VECTOR{0, 0, -sourceSpeed} * unitsPerMetre;
        system.set3DSettings({.distanceFactor = unitsPerMetre});
        channel.set3DAttributes({0, 0, 2}, &velocity);
        system.set3DListenerAttributes({.velocity = {0, 0, listenerSpeed * unitsPerMetre}});
        EXPECT_NEAR(GetFrequency(mix(20000)), 441 * (340 + listenerSpeed) / (340 - std::min(sourceSpeed, kFastest)),
                    0.2f);
    }
    channel.set3DPanLevel(0);
    EXPECT_NEAR(GetFrequency(mix(20000)), 441, 0.2f);
}

TEST_F(MixerTest, AUserStreamIsSilentWhileItsCreatorHasNothing) {
    bool isReady = false;
    CHIME_CREATESOUNDEXINFO info{.channels = 1, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcmFloat};
    info.userData = &isReady;
    // The buffer is filled in either case, so the result alone decides whether it is heard.
    info.pcmRead = [](Sound& stream, void* buffer, uint32_t bytes) {
        std::fill_n(static_cast<float*>(buffer), bytes / sizeof(float), 0.25f);
        return *static_cast<bool*>(stream.getUserData()) ? kOk : kNotReady;
    };
    ASSERT_EQ(system.createSound(nullptr, kModeUser | kModeStream, info, sound), kOk);
    const Channel channel = play();
    EXPECT_THAT(mix(5000), Each(0));
    isReady = true;
    mix(2);
    EXPECT_THAT(mix(100000), Each(0.25f));

    // Playing 100000 frames from here takes the position past the range of 32 bits, which at 44100
    // Hz a stream reaches after about 27 hours.
    channel.setPosition(UINT32_MAX - 20000, kTimeFrames);
    EXPECT_THAT(withoutFade(mix(100000)), Each(0.25f)) << "after a day";
}

TEST_F(MixerTest, AReadCallbackMayDoAnythingAndNeverHangs) {
    static std::function<void()> action;
    CHIME_CREATESOUNDEXINFO info{.channels = 1, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcmFloat};
    info.pcmRead = [](Sound&, void* buffer, uint32_t bytes) {
        std::fill_n(static_cast<float*>(buffer), bytes / sizeof(float), 0.25f);
        // The action is emptied before it runs, so it happens once, even if it causes another
        // read.
        if (action) std::exchange(action, nullptr)();
        return kOk;
    };
    Channel channel;
    const std::pair<std::function<void()>, bool> cases[] = {
        {[&] { EXPECT_EQ(channel.setPosition(0, kTimeFrames), kNotReady); }, true},
        {[&] { EXPECT_EQ(system.playSound(*sound, false, channel), kNotReady); }, true},
        {[&] { EXPECT_EQ(sound->setLoopPoints(0, 9), kNotReady); }, true},
        {[&] { EXPECT_EQ(sound->getLength(kTimeRow), 0u); }, true},
        {[&] { system.close(); }, true},
        {[&] { sound.reset(); }, false},
    };
    for (const auto& [act, goesOn] : cases) {
        ASSERT_EQ(system.createSound(nullptr, kModeUser | kModeStream, info, sound), kOk);
        channel = play();
        // Set only after play() has returned, so that the action runs during a later read and not
        // while the channel is being started.
        action = act;
        mix(5000);
        EXPECT_EQ(channel.isPlaying(), goesOn) << &act - &cases[0].first;
        EXPECT_EQ(heard.left.back(), goesOn ? 0.25f : 0);
        system.update();
        // A close() from inside the callback is put off, as the channel is still playing above.
        // After update() has carried it out, the system is started again for the next case.
        if (system.update() == kNotInitialized) system.init(kChannelCount);
    }
    EXPECT_EQ(system.getDSPClock(), 5000u) << "it has been closed and started again";

    // While the sound is being started.
    ASSERT_EQ(system.createSound(nullptr, kModeUser | kModeStream, info, sound), kOk);
    // This time the action is set before the start, so the sound disappears while playSound() is
    // reading from it.
    action = [&] { sound.reset(); };
    EXPECT_EQ(system.playSound(*sound, false, channel), kInvalidHandle);
}

TEST_F(MixerTest, ObjectsOfASystemAreHarmlessAfterItsRestart) {
    const Channel channel = play(steady, kModeLoop | kModeStream);
    EXPECT_EQ(system.setSpeakerMode(SpeakerMode::kMono), kAlreadyInitialized);
    system.close();
    EXPECT_EQ(channel.setPaused(false), kInvalidHandle);
    EXPECT_EQ(system.update(), kNotInitialized);

    system.setSpeakerMode(SpeakerMode::kMono);
    system.set3DSettings({.rolloffScale = 3});
    ASSERT_EQ(system.init(kChannelCount), kOk);
    Channel next;
    // The sound was created before the restart, so the new run of the system does not accept it.
    EXPECT_EQ(system.playSound(*sound, false, next), kInvalidHandle);
    play(steady, kModeLoop).setPan(1);
    EXPECT_THAT(settle(), IsAt(0.5f, 0.5f));
    play(steady, kModeLoop | kMode3D).set3DAttributes({2, 0, 0}, nullptr);
    // With a rolloff scale of 3 the gain at distance 2 is 1 / (1 + 3 * (2 - 1)) = 0.25. In mono
    // both sides get the resulting 0.125.
    EXPECT_THAT(settle(), IsAt(0.125f, 0.125f));
}

TEST_F(MixerTest, WithoutADeviceTheClockFollowsTheTime) {
    // Each step is worth 629.937 frames. Rounding each one down would lose about 656 frames in 700
    // steps, so the fraction has to be carried over.
    for (int frame = 0; frame < 700; ++frame) {
        clock.Advance(1.0 / 70.007);
        system.update();
    }
    EXPECT_NEAR(system.getDSPClock(), 700 / 70.007 * 44100, 1);
}

TEST_F(MixerTest, ASoundThatIsCutFadesOut) {
    std::unique_ptr<ChannelGroup> group;
    Channel channel;
    const std::function<void()> cuts[] = {
        [&] { channel.stop(); },
        [&] { channel.setPaused(true); },
        [&] { group->setPaused(true); },
        [&] { sound.reset(), group.reset(); },
    };
    for (const auto& cut : cuts) {
        system.createChannelGroup("", group);
        system.getMasterChannelGroup()->addGroup(*group);
        channel = play(Signal(1000, 0.5f));
        channel.setChannelGroup(*group);
        mix(100);
        cut();
        mix(kFadeFrames);
        for (uint32_t i = 0; i < kFadeFrames; ++i) {
            // The fade is a straight line that starts with the first frame after the cut and
            // reaches zero at its last one.
            ASSERT_NEAR(heard.right[i], 0.5f * (kFadeFrames - 1 - i) / kFadeFrames, 1e-5f) << &cut - cuts;
        }
    }
}

TEST_F(MixerTest, AStreamKeepsToAnInnerLoopFromTheMomentItIsSwitched) {
    ASSERT_EQ(open(vexil::MakeWav(vexil::MakeRamp(20000)), kModeStream | kModeLoopOff), kOk);
    sound->setLoopPoints(1000, 2999);
    const Channel channel = play();
    channel.setMode(kModeLoop);
    // Loop points count from 0 and include the end, so 2999 is the frame numbered 3000. What was
    // decoded beyond it before the switch must not be heard.
    EXPECT_EQ(std::ranges::max(toFrameNumbers(mix(10000))), 3000);
    channel.setMode(kModeLoopOff);
    EXPECT_EQ(std::ranges::max(toFrameNumbers(mix(20000))), 20000);
}

TEST_F(MixerTest, AStreamWithAShortLoopNeverRunsDry) {
    ASSERT_EQ(open(vexil::MakeWav(MakeRamp(100)), kModeStream | kModeLoop), kOk);
    sound->setLoopPoints(40, 49);
    const Channel channel = play();
    mix(50);
    // The loop holds ten frames, numbered 41 to 50, and is passed about 2000 times here.
    for (const float frame : toFrameNumbers(mix(20000)))
        ASSERT_THAT(frame, testing::AllOf(testing::Ge(41), testing::Le(50)));
    uint32_t position = 0;
    channel.getPosition(position);
    EXPECT_THAT(position, testing::AllOf(testing::Ge(40u), testing::Le(50u)));
}

TEST_F(MixerTest, ASoundThatIsPastItsLoopGoesBackToItWhenLoopingIsSwitchedOn) {
    for (const CHIME_MODE mode : {kModeSample, kModeStream}) {
        ASSERT_EQ(open(vexil::MakeWav(vexil::MakeRamp(20000)), mode | kModeLoopOff), kOk);
        sound->setLoopPoints(1000, 2999);
        const Channel channel = play();
        mix(5000);
        channel.setMode(kModeLoop);
        // The place at about 5000 lies behind the loop's end. The jump back is blended, so no
        // large step may appear between neighbouring samples.
        EXPECT_LT(vexil::GetLargestStep(mix(kFadeFrames)), 0.002f);
        EXPECT_EQ(std::ranges::max(toFrameNumbers(mix(20000))), 3000) << mode;
    }
}

TEST_F(MixerTest, AChannelsSettingsReadBackWithinTheirLimits) {
    const Channel channel = play(Signal(100), kMode3D);
    channel.setMute(true);
    channel.setPan(-3);
    channel.setPriority(-1);
    channel.set3DMinMaxDistance(2, 9);
    // A greatest distance below the least one is refused as a whole, so 2 and 9 stay.
    channel.set3DMinMaxDistance(5, 4);
    channel.set3DDopplerLevel(0.5f);

    // The starting values of the mute flag and the priority differ from the expected ones, so a
    // getter that stores nothing is noticed.
    bool isMuted = false;
    int priority = 1;
    float pan = 0, nearest = 0, farthest = 0, doppler = 0;
    channel.getMute(isMuted);
    channel.getPan(pan);
    channel.getPriority(priority);
    channel.get3DMinMaxDistance(nearest, farthest);
    channel.get3DDopplerLevel(doppler);
    EXPECT_THAT(std::tuple(isMuted, pan, priority, nearest, farthest, doppler),
                testing::FieldsAre(true, -1, 0, 2, 9, 0.5f));
}

}  // namespace
}  // namespace Chime
