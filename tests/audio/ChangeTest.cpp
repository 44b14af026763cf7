/*
 * Plays a steady tone, changes something in the middle of it and checks that the output neither
 * jumps nor gets louder than the tone explains. The fixture's start builds the channel, its group
 * and a spare group, and expectSmooth mixes before and after a change and compares the peaks and
 * the steps between samples. Changes run in sequence on the same channel, so each one starts from
 * what the earlier ones left behind. Tests raise the tolerance where several slopes or echoes may
 * add up.
 */
#include <random>

#include "audio/effects/BuiltinEffects.h"
#include "audio/effects/ChorusDSP.h"
#include "audio/effects/EchoDSP.h"
#include "audio/effects/SFXReverbDSP.h"
#include "tests/audio/ChimeTest.h"
#include "tests/support/TestModule.h"

namespace Chime {
namespace {

using vexil::GetLargestStep;
using vexil::GetPeak;

// Two rooms that differ in all values but the second, so going from one to the other moves nearly
// everything at once.
constexpr CHIME_REVERB_PROPERTIES kHall{-600, 0, 4, 0.6f, 0, 0.02f, 200, 0.03f, 100, 100};
constexpr CHIME_REVERB_PROPERTIES kPipe{0, 0, 2.8f, 0.14f, 429, 0.2f, 1023, 0.1f, 80, 0};

/// Whatever a game changes in the middle of a sound, the output must not jump by more than the sound itself does, and
/// must not be louder than before or after.
class ChangeTest : public ChimeTest {
protected:
    /// A steady tone in a group below the master's. Its period is 200 frames.
    void start(CHIME_MODE mode) {
        // Tests call this repeatedly, so the groups of the last round go before new ones are made.
        // The master group is not renewed: a test that changes its volume has to put it back. A
        // failed ASSERT leaves only this method, not the test.
        heard.Start(system);
        other.reset();
        group.reset();
        ASSERT_EQ(system.createChannelGroup("", group), kOk);
        ASSERT_EQ(system.createChannelGroup("", other), kOk);
        ASSERT_EQ(system.createDSPByType(CHIME_DSP_TYPE::kEcho, echo), kOk);
        system.getMasterChannelGroup()->addGroup(*group);
        // At 44100 frames a second, 220.5 Hz gives 200 frames for a period. The 20000 frames are
        // then 100 whole periods, and the loop closes without a jump of its own.
        channel = play(vexil::MakeSine(220.5f, 20000, 0.3f), mode | kModeLoop);
        channel.setChannelGroup(*group);
    }

    /// A change may come at any point of a wave, so this one comes at its crest.
    void expectSmooth(const std::string& name, const std::function<void()>& change) {
        // The first part lets the last change settle, the second is measured. Together they are
        // 20050 frames, 100 periods and a quarter, which is the crest for a tone that began at 0.
        // With the 59950 mixed below, a call takes 80000 frames, or 400 periods, so the next one
        // finds the same point of the wave at an unchanged speed.
        mix(10050);
        mix(10000);
        const float peakBefore = GetPeak(heard.left);
        const float stepBefore = GetLargestStep(heard.left);
        // Put in front of the new samples below, so that a jump exactly at the change is also
        // seen.
        const float last = heard.left.back();
        change();
        Signal during = mix(50000);
        during.insert(during.begin(), last);
        // The louder of before and after sets the limit. The floor of 0.02 keeps a change from
        // silence to silence from being held to a limit of 0.
        const float peak = std::max({peakBefore, GetPeak(mix(9950)), 0.02f});
        // Here heard.left already holds the 9950 frames after the change, so this line must follow
        // the one above. For a tone with a peak of 0.3 the step is about 0.0094, and 1.15 times
        // that is allowed; a cut from the crest to silence would be a step of 0.3.
        const float step = std::max({stepBefore, GetLargestStep(heard.left), kSteepness * peak});
        EXPECT_LE(GetPeak(during), tolerance * peak) << name;
        EXPECT_LE(GetLargestStep(during), tolerance * step) << name;
    }

    /// Of the tone: its largest step, as a part of its peak.
    static constexpr float kSteepness = 2 * 3.1416f / 200;
    float tolerance = 1.15f;  ///< A fade adds a slope of its own.
    std::unique_ptr<ChannelGroup> group, other;
    std::unique_ptr<DSP> echo;
    Channel channel;

    // The first two are places; fast is only ever passed as a speed.
    const CHIME_VECTOR near{0, 0, 1}, right{2, 0, 0}, fast{0, 0, -100};
    // The order matters, as most entries undo or build on earlier ones: the volume of the other
    // group is heard only once the channel has moved there. The entry that ends this group makes a
    // new one at once, so later entries, and a list in random order, still find it. Frame 10150 is
    // 150 into a period, the trough, and frame 50 is a crest, so these seeks land on opposite
    // extremes. Loop points 0 to 199 hold exactly one period and keep the tone whole.
    const std::vector<std::pair<std::string, std::function<void()>>> changes{
        {"volume", [&] { channel.setVolume(0.1f); }},
        {"volume back", [&] { channel.setVolume(1); }},
        {"mute", [&] { channel.setMute(true); }},
        {"unmute", [&] { channel.setMute(false); }},
        {"pan", [&] { channel.setPan(1); }},
        {"pan back", [&] { channel.setPan(-1); }},
        {"pause", [&] { channel.setPaused(true); }},
        {"resume", [&] { channel.setPaused(false); }},
        {"seek", [&] { channel.setPosition(10150, kTimeFrames); }},
        {"seek while paused",
         [&] { channel.setPaused(true), channel.setPosition(50, kTimeFrames), channel.setPaused(false); }},
        {"frequency", [&] { channel.setFrequency(22050); }},
        {"standstill", [&] { channel.setFrequency(0); }},
        {"go on", [&] { channel.setFrequency(44100); }},
        {"reverse", [&] { channel.setFrequency(-44100); }},
        {"forwards", [&] { channel.setFrequency(44100); }},
        {"2D", [&] { channel.setMode(kMode2D); }},
        {"3D", [&] { channel.setMode(kMode3D); }},
        {"place", [&] { channel.set3DAttributes(right, nullptr); }},
        {"speed", [&] { channel.set3DAttributes(near, &fast); }},
        {"group volume", [&] { group->setVolume(0.125f); }},
        {"group volume back", [&] { group->setVolume(1); }},
        {"group pause", [&] { group->setPaused(true); }},
        {"group resume", [&] { group->setPaused(false); }},
        {"master volume", [&] { system.getMasterChannelGroup()->setVolume(0.5f); }},
        {"another group", [&] { channel.setChannelGroup(*other); }},
        {"another parent", [&] { group->addGroup(*other); }},
        {"its volume", [&] { other->setVolume(0.125f); }},
        {"two parents", [&] { system.getMasterChannelGroup()->addGroup(*other), group->addGroup(*other); }},
        {"the group's end and a pause",
         [&] { other.reset(), system.createChannelGroup("", other), channel.setPaused(true); }},
        {"resume after it", [&] { channel.setPaused(false); }},
        {"delay", [&] { channel.setDelay(system.getDSPClock() + 500); }},
        {"loop points", [&] { sound->setLoopPoints(0, 199); }},
        {"loop points back", [&] { sound->setLoopPoints(0, 19999); }},
    };
};

TEST_F(ChangeTest, OfAChannelOrItsGroup) {
    for (const CHIME_MODE mode : {kModeSample | kMode3D, kModeStream | kMode3D}) {
        start(mode);
        group->setVolume(0.5f);
        for (const auto& [name, change] : changes) expectSmooth(name + (mode & kModeStream ? ", stream" : ""), change);
        expectSmooth("stop", [&] { channel.stop(); });
        EXPECT_FALSE(channel.isPlaying());
        // The changes leave the master at 0.5, and start does not reset it.
        system.getMasterChannelGroup()->setVolume(1);
    }
    // The channel has been stopped, so the last check needs a new one. Its sound is destroyed
    // while it plays, and the fade must do without it.
    start(kModeSample);
    expectSmooth("the sound's end", [&] { sound.reset(); });
}

TEST_F(ChangeTest, OfSeveralThingsInOneBlock) {
    // A sound that fades out and one that comes up add their slopes.
    tolerance = 1.8f;
    // A copy, so that only this test gets the two entries for the echo. The functions still refer
    // to the fixture and stay valid. Both add the same echo, which may thus move from one group to
    // the other in a single round.
    auto changes = this->changes;
    changes.emplace_back("an effect", [&] { group->addDSP(*echo); });
    changes.emplace_back("an effect elsewhere", [&] { other->addDSP(*echo); });
    // Starts from its default seed, so each run draws the same changes and a failure can be
    // repeated.
    std::minstd_rand random;
    for (int round = 0; round < 300; ++round) {
        start((round % 2 ? kModeStream : kModeSample) | kMode3D);
        std::string names;
        // The names are still empty here. They are taken by reference and filled while the changes
        // run, before the checks print them.
        expectSmooth(names, [&] {
            // All four happen between two calls of mix, so no sound is made in between and their
            // fades start together.
            for (int i = 0; i < 4; ++i) {
                const auto& [name, change] = changes[random() % changes.size()];
                names += name + "; ";
                change();
            }
        });
        // Stops at the first bad round, as later ones would only bury its list of changes.
        ASSERT_FALSE(HasFailure()) << names;
        system.getMasterChannelGroup()->setVolume(1);
    }
}

TEST_F(ChangeTest, OfAStreamThatRunsDry) {
    // Static, so that the function below needs no captures. They outlive the test and are
    // therefore set again before use.
    static bool isDry;
    static uint32_t frame;
    isDry = false;
    frame = 50;  // The part decoded ahead then ends at a crest.
    const auto supply = [](Sound&, void* buffer, uint32_t bytes) {
        // The frame counter stands still while the stream is dry, so the tone later goes on from
        // where it broke off.
        if (isDry) return kNotReady;
        for (float& sample : std::span(static_cast<float*>(buffer), bytes / sizeof(float)))
            sample = 0.3f * std::sin(kSteepness * frame++);
        return kOk;
    };
    // With one channel of floats, every four bytes are a frame, and at this frequency the tone has
    // the period of 200 that kSteepness assumes.
    const CHIME_CREATESOUNDEXINFO info{
        .channels = 1, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcmFloat, .pcmRead = supply};
    ASSERT_EQ(system.createSound(nullptr, kModeUser | kModeStream, info, sound), kOk);
    channel = play();
    expectSmooth("dry", [] { isDry = true; });
    // Once the fade is over, a dry stream must give exact silence, not a held level.
    EXPECT_EQ(GetPeak(mix(1000)), 0);
    expectSmooth("supplied again", [] { isDry = false; });
    EXPECT_GT(GetPeak(mix(1000)), 0.29f);
}

TEST_F(ChangeTest, OfAnEffect) {
    // Echoes may meet at their crests, and a highpass holds the level at which it opened.
    tolerance = 2.4f;
    for (const CHIME_DSP_PLUGIN_DESC& description : getBuiltinEffects()) {
        // An effect is tried below the channel's own controls and below the group's, as each has
        // its own path for adding and removing it.
        for (const bool isOnChannel : {false, true}) {
            const std::string name = std::string(description.name) + (isOnChannel ? " on a channel: " : ": ");
            start(kModeSample);
            if (!isOnChannel) group->setVolume(0.125f);
            std::unique_ptr<DSP> effect;
            ASSERT_EQ(system.createDSPByType(description.type, effect), kOk);
            expectSmooth(name + "added", [&] { isOnChannel ? channel.addDSP(*effect) : group->addDSP(*effect); });
            // The index counts along with the list because setParameter goes by position. Each
            // parameter ends at its default, so the next is tested by itself.
            for (int index = 0; const ParameterDescription& parameter : description.parameters) {
                for (const float value : {parameter.maximum, parameter.minimum, parameter.defaultValue})
                    expectSmooth(name + parameter.name + " " + std::to_string(value),
                                 [&] { effect->setParameter(index, value); });
                ++index;
            }
            expectSmooth(name + "bypassed", [&] { effect->setBypass(true); });
            expectSmooth(name + "in use again", [&] { effect->setBypass(false); });
            // The left side is what is measured. The mask 0b10 takes it out of the effect, 0b01
            // brings it back, and the last step changes only the other side.
            expectSmooth(name + "masked", [&] { effect->setChannelMask(0b10); });
            expectSmooth(name + "unmasked", [&] { effect->setChannelMask(0b01); });
            expectSmooth(name + "the other side unmasked", [&] { effect->setChannelMask(kAllChannels); });
            expectSmooth(name + "reset", [&] { effect->reset(); });
            if (!isOnChannel) expectSmooth(name + "group volume", [&] { group->setVolume(0.5f); });
            // Destroys the effect while it is still attached, so removal has to be smooth without
            // a separate call to detach it.
            expectSmooth(name + "removed", [&] { effect.reset(); });
        }
    }
}

// The jump of a seek has to be smoothed before the sound enters the echo, or the echo would play
// it again later. The 50000 frames that expectSmooth checks after a change are over a second,
// which leaves time for such repeats to show.
TEST_F(ChangeTest, IsNotRepeatedByAnEcho) {
    tolerance = 2;
    start(kModeSample);
    std::unique_ptr<DSP> lowpass;
    ASSERT_EQ(system.createDSPByType(CHIME_DSP_TYPE::kLowpass, lowpass), kOk);
    channel.addDSP(*lowpass);
    const auto seek = [&] { channel.setPosition(10150, kTimeFrames); };
    expectSmooth("an echo and a seek", [&] { channel.addDSP(*echo), seek(); });
    expectSmooth("seek", seek);
    expectSmooth("pause", [&] { channel.setPaused(true); });
    expectSmooth("resume from the start", [&] { channel.setPosition(0, kTimeFrames), channel.setPaused(false); });
    // The filter feeds the echo, so its end is a change in the echo's input and must not be
    // repeated either.
    expectSmooth("the filter before it leaves", [&] { lowpass.reset(); });

    // An effect that leaves in a pause has nothing to say about what comes after.
    expectSmooth("pause again", [&] { channel.setPaused(true); });
    echo.reset();
    expectSmooth("start again without it", [&] { channel.setPosition(0, kTimeFrames), channel.setPaused(false); });
}

TEST_F(ChangeTest, OfAnEchoWhoseSoundEnds) {
    start(kModeSample);
    channel.addDSP(*echo);
    // Fills the echo and sets the end: the change comes at frame 50050, which is 10050 within the
    // loop. Without looping, 9950 frames are left, so the sound ends inside the part that is
    // checked while its echoes go on.
    mix(30000);
    expectSmooth("the end", [&] { channel.setMode(kModeLoopOff); });
    EXPECT_FALSE(channel.isPlaying());
}

TEST_F(ChangeTest, OfAnEffectThatHasYetToAnswer) {
    using enum SFXReverbDSP::Parameter;
    start(kModeSample);
    std::unique_ptr<DSP> reverb;
    ASSERT_EQ(system.createDSPByType(CHIME_DSP_TYPE::kSFXReverb, reverb), kOk);
    // The dry level leaves the tone itself out, so what is heard comes from the reverb alone.
    for (const auto& [index, value] : {std::pair{kDryLevel, -10000.0f}, {kRoom, 0}, {kReflections, 0}})
        reverb->setParameter(index, value);
    // 0.3 s are 13230 frames. Only 9000 are mixed before the delay changes, so the reflections
    // have yet to arrive and the output is silent.
    reverb->setParameter(kReflectionsDelay, 0.3f);
    group->addDSP(*reverb);
    mix(8000);
    channel.stop();
    EXPECT_LT(GetPeak(mix(1000)), 1e-4f);
    // The delay is now 4410 frames, so the next 3000 frames draw on the tone from about frame 4590
    // to 7590, before it stopped at 8000. The answer thus starts in the middle of a wave and must
    // be faded in, although the channel is gone.
    reverb->setParameter(kReflectionsDelay, 0.1f);
    const Signal& answer = mix(3000);
    EXPECT_GT(GetPeak(answer), 0.05f);
    EXPECT_LE(GetLargestStep(answer), 1.5f * kSteepness * GetPeak(answer));

    // Silence came from the effect, not from the sound, which is in mid-wave.
    tolerance = 1.7f;
    start(kModeSample);
    group->addDSP(*echo);
    mix(500);
    echo->setParameter(EchoDSP::kDry, 0);
    // After the dry part has faded, nothing may pass until the first echo. Removing the echo then
    // lets a tone in mid-wave through, which has to come up smoothly.
    mix(kFadeFrames);
    EXPECT_EQ(GetPeak(mix(500)), 0);
    expectSmooth("before the first echo", [&] { echo.reset(); });
}

// The 100000 frames are about 2.3 s, more than three swings of 0.6 s, so the taps pass through
// their whole range, including the points where they turn.
TEST_F(ChangeTest, OfAChorussTapsAtFullDepth) {
    start(kModeSample);
    std::unique_ptr<DSP> chorus;
    ASSERT_EQ(system.createDSPByType(CHIME_DSP_TYPE::kChorus, chorus), kOk);
    chorus->setParameter(ChorusDSP::kDepth, 1);
    group->addDSP(*chorus);
    mix(10000);
    // A tap that swings by 80 ms in 0.6 s also bends the pitch.
    EXPECT_LE(GetLargestStep(mix(100000)), 2 * kSteepness * GetPeak(heard.left));
}

TEST_F(ChangeTest, OfASongsVolumeAtEveryPointOfABlock) {
    // A tick lasts 2.5 / 127 s, about 868 frames, and a row has two. Such an odd length lets the
    // changes between volumes 10 and 50 fall on ever different points of a block. The sine itself
    // steps by about 0.037 of its peak, and the limit below adds 5 percent.
    const vexil::TestModule song{
        .patterns = {{"C-4 01 10", "... .. 50"}}, .speed = 2, .bpm = 127, .sample = vexil::TestModule::MakeSineCycle()};
    ASSERT_EQ(open(song.ToBytes()), kOk);
    play();
    const Signal& heard = mix(100000);
    // Of a cycle of 32 frames at 8363 a second.
    EXPECT_LE(GetLargestStep(heard), 1.05f * 2 * 3.1416f / 32 * 8363 / 44100 * GetPeak(heard));
}

TEST_F(ChangeTest, OfTheRoom) {
    std::unique_ptr<Reverb> hall, pipe;
    tolerance = 2.5f;
    start(kModeSample | kMode3D);
    // As above, the order matters. The listener goes to z = 30, beyond the room's outer distance
    // of 20, and then back to its middle. The room is made inside its change, so that its
    // beginning is measured too, and ending the parent must leave the group below it playing.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"a room", [&] { system.createReverb(hall), hall->setProperties(kHall), hall->set3DAttributes({}, 10, 20); }},
        {"switched off", [&] { hall->setActive(false); }},
        {"switched on", [&] { hall->setActive(true); }},
        {"pause in it", [&] { channel.setPaused(true); }},
        {"resume in it", [&] { channel.setPaused(false); }},
        {"2D in it", [&] { channel.setMode(kMode2D); }},
        {"3D in it", [&] { channel.setMode(kMode3D); }},
        {"another parent", [&] { other->addGroup(*group); }},
        {"the parent's end", [&] { other.reset(); }},
        {"another room", [&] { hall->setProperties(kPipe); }},
        {"out of it", [&] { system.set3DListenerAttributes({.position = {0, 0, 30}}); }},
        {"into it", [&] { system.set3DListenerAttributes({}); }},
        {"the room's end", [&] { hall.reset(); }},
    };
    for (const auto& [name, change] : changes) expectSmooth(name, change);

    // From the one into the other, past a sound that stays beside the listener.
    system.createReverb(hall);
    system.createReverb(pipe);
    hall->setProperties(kHall);
    pipe->setProperties(kPipe);
    // The rooms overlap: halfway, at z = 15, the listener is equally far from both, so one fades
    // out while the other comes up.
    hall->set3DAttributes({0, 0, 0}, 5, 30);
    pipe->set3DAttributes({0, 0, 30}, 5, 30);
    Signal walk;
    // The 735 frames are 1/60 s, so 30 units take about five seconds. Channel and listener move
    // together, which keeps the direct sound constant and leaves the rooms as the only change.
    for (float z = 0; z < 30; z += 0.1f) {
        channel.set3DAttributes({0, 0, z}, nullptr);
        system.set3DListenerAttributes({.position = {0, 0, z}});
        // Each mix is appended to one signal, so that steps between two moves count as well.
        std::ranges::copy(mix(735), back_inserter(walk));
    }
    EXPECT_LE(GetLargestStep(walk), 1.3f * kSteepness * GetPeak(walk));
}

}  // namespace
}  // namespace Chime
