/*
 * Checks the built-in effects by what they do to known signals: impulses show echoes and delays
 * frame by frame, sines show a filter's gain, and decaying tails show a reverb's timing. Mostly
 * use() puts an effect into the master group, play() starts a signal, and mix() renders an exact
 * number of frames on demand, returning the left side while heard keeps both. Changes of settings
 * may take effect only with the next block or after a fade, so many checks mix some frames first.
 * A few filter tests call the effect directly, without a system.
 */
#include <cmath>

#include "audio/Reverb.h"
#include "audio/effects/BuiltinEffects.h"
#include "audio/effects/ChorusDSP.h"
#include "audio/effects/DelayDSP.h"
#include "audio/effects/EchoDSP.h"
#include "audio/effects/HighpassDSP.h"
#include "audio/effects/ITEchoDSP.h"
#include "audio/effects/LowpassDSP.h"
#include "audio/effects/ReverbDSP.h"
#include "audio/effects/SFXReverbDSP.h"
#include "tests/audio/ChimeTest.h"

namespace Chime {
namespace {

using enum SFXReverbDSP::Parameter;
using vexil::GetRms;
using vexil::kTestSampleRate;
using vexil::MakeSine;
using vexil::ToDecibels;

class EffectTest : public ChimeTest {
protected:
    // The new effect takes the place of the one held before, so a test that calls this in a loop
    // hears one effect at a time.
    void use(CHIME_DSP_TYPE type, std::initializer_list<std::pair<int, float>> parameters = {}) {
        ASSERT_EQ(system.createDSPByType(type, effect), kOk);
        system.getMasterChannelGroup()->addDSP(*effect);
        for (const auto& [index, value] : parameters) effect->setParameter(index, value);
    }

    /// In decibels, for the left side, once the filter has settled.
    float getResponse(float frequency) {
        // Quiet, so that even a resonant filter's tenfold gain gives only 0.2 and the mix is not
        // turned down for being too loud. With a whole number of hertz, the second of tone loops
        // without a seam.
        const Signal tone = MakeSine(frequency, kTestSampleRate, 0.02f);
        play(tone, kModeLoop);
        mix(kTestSampleRate);
        return ToDecibels(GetRms(mix(kTestSampleRate)) / GetRms(tone));
    }

    using Echoes = std::vector<std::pair<size_t, float>>;

    /// The response to an impulse on the left, or on both sides, is these frames and silence.
    void expectEchoes(const Signal& response, const Echoes& echoes) {
        // Frames that the list leaves out stay zero, so a stray echo fails just as a missing one
        // does.
        Signal expected(response.size());
        for (const auto& [frame, level] : echoes) expected[frame] = level * kImpulse;
        const auto isNear = [](float a, float b) { return std::abs(a - b) < 1e-4f; };
        const auto [wrong, wanted] = std::ranges::mismatch(response, expected, isNear);
        EXPECT_TRUE(wrong == response.end())
            << "frame " << wrong - response.begin() << ": " << *wrong << ", not " << *wanted;
    }

    static constexpr float kImpulse = 0.5f;
    std::unique_ptr<DSP> effect;
};

/// In seconds: the fall of the remaining energy from -10 to -40 dB, doubled.
float measureDecayTime(const Signal& tail) {
    // remaining[i] is the energy from frame i to the end, summed backwards, with a zero behind the
    // last frame. It never rises, which the binary search below needs.
    std::vector<double> remaining(tail.size() + 1);
    for (size_t i = tail.size(); i-- > 0;) remaining[i] = remaining[i + 1] + double{tail[i]} * tail[i];
    const auto below = [&](double part) {
        return std::ranges::lower_bound(remaining, remaining[0] * part, std::greater());
    };
    // An even fall of 60 dB in 2 s passes -10 dB at 0.33 s and -40 dB at 1.33 s; the second
    // between them, doubled, gives 2 s.
    return 2 * static_cast<float>(below(1e-4) - below(1e-1)) / kTestSampleRate;
}

TEST_F(EffectTest, TheLowpassIsAFourthOrderButterworthUntilItResonates) {
    use(CHIME_DSP_TYPE::kLowpass);
    // At twice the cutoff an analogue filter of this order would fall by 10 * log10(1 + 2^8) =
    // 24.10 dB. The digital one bends the frequency axis: tan(pi * 10000 / 44100) / tan(pi * 5000
    // / 44100) = 2.321, and 10 * log10(1 + 2.321^8) gives 29.26 dB.
    for (const auto& [frequency, decibels] : {std::pair{500.0f, 0.0f}, {5000, -3.01f}, {10000, -29.26f}}) {
        EXPECT_NEAR(getResponse(frequency), decibels, 0.02f) << frequency;
    }
    // A resonance of 2 raises the gain at the cutoff by 2 squared, and 20 * log10(4) = 12.04 dB.
    effect->setParameter(LowpassDSP::kResonance, 2);
    EXPECT_NEAR(getResponse(5000), -3.01f + 12.04f, 0.02f);

    // Bit 1 is the right side. The left now passes unfiltered, at 0 dB, while the right stays
    // filtered.
    effect->setChannelMask(0b10);
    EXPECT_NEAR(getResponse(10000), 0, 0.01f);
    EXPECT_LT(GetRms(heard.right), GetRms(heard.left) / 10);
}

TEST(Lowpass, GlidesToANewCutoffWithoutDisturbingASteadySignal) {
    LowpassDSP lowpass({});
    lowpass.setParameter(LowpassDSP::kCutoff, 5000);
    // Takes the cutoff over at once, so that the glide counted below starts from exactly 5000 Hz.
    lowpass.settle();
    Signal steady(1000, 1);
    lowpass.read(steady.data(), steady.size(), 1, 1);

    lowpass.setParameter(LowpassDSP::kCutoff, 10000);
    int frames = 0;
    for (; lowpass.isGliding(); ++frames) {
        float sample = 1;
        lowpass.read(&sample, 1, 1, 1);
        EXPECT_NEAR(sample, 1, 1e-3f);
    }
    EXPECT_EQ(frames, 61);
}

TEST_F(EffectTest, TheSimpleLowpassHasTwoPolesAndIsTransparentAtItsLimit) {
    use(CHIME_DSP_TYPE::kLowpassSimple);
    play({0.5f});
    // Two equal poles scale the first sample by the same factor twice, so the square root gives
    // the factor of one.
    EXPECT_NEAR(std::sqrt(mix(1)[0] / 0.5f), 0.4160f, 1e-4f);

    effect->setParameter(0, 1e6f);
    float cutoff = 0;
    std::string text;
    effect->getParameter(0, cutoff, &text);
    EXPECT_EQ(text, "22000.00");
    play(vexil::MakeRamp(50));
    EXPECT_EQ(mix(50), vexil::MakeRamp(50));
    EXPECT_EQ(effect->setParameter(1, 0), kInvalidParameter);
}

TEST_F(EffectTest, TheReverbTailFallsSixtyDecibelsInItsDecayTimeAtTheRoomsLevel) {
    for (const auto& [decayTime, density] : {std::pair{0.5f, 40.0f}, {1.5f, 100}, {4, 100}}) {
        SCOPED_TRACE(decayTime);
        use(CHIME_DSP_TYPE::kSFXReverb,
            {{kDryLevel, -10000}, {kRoom, -600}, {kDecayTime, decayTime}, {kDecayHFRatio, 1}, {kDensity, density}});
        play({0.5f});
        const Signal& tail = mix(static_cast<uint32_t>(2 * decayTime * kTestSampleRate));
        EXPECT_NEAR(measureDecayTime(tail), decayTime, 0.07f * decayTime);
        // RMS times the root of the length is the root of the whole energy, compared here with the
        // impulse's 0.5. Levels are set in hundredths of a decibel, so a kRoom of -600 means -6
        // dB.
        EXPECT_NEAR(ToDecibels(GetRms(tail) * std::sqrt(tail.size()) / 0.5f), -6, 1.5f);
        EXPECT_NE(heard.left, heard.right);
    }
}

TEST_F(EffectTest, ARoomSoundsLikeTheReverbWithItsProperties) {
    use(CHIME_DSP_TYPE::kSFXReverb, {{kDryLevel, -10000},
                                     {kRoom, -300},
                                     {kRoomHF, -700},
                                     {kDecayTime, 2.5f},
                                     {kDecayHFRatio, 0.7f},
                                     {kReflections, -900},
                                     {kReflectionsDelay, 0.1f},
                                     {kReverb, -200},
                                     {kReverbDelay, 0.03f},
                                     {kDiffusion, 60},
                                     {kDensity, 80},
                                     {kHFReference, 3000},
                                     {kRoomLF, -400},
                                     {kLFReference, 400}});
    play({0.5f});
    const Signal expected = mix(20000);
    // The effect has to leave the master group first, or it would be heard on top of the room.
    effect.reset();

    std::unique_ptr<Reverb> room;
    system.createReverb(room);
    room->set3DAttributes({}, 10, 20);
    room->setProperties({.room = -300,
                         .roomHF = -700,
                         .decayTime = 2.5f,
                         .decayHFRatio = 0.7f,
                         .reflections = -900,
                         .reflectionsDelay = 0.1f,
                         .reverb = -200,
                         .reverbDelay = 0.03f,
                         .diffusion = 60,
                         .density = 80,
                         .roomLF = -400,
                         .hfReference = 3000,
                         .lfReference = 400});
    play({0.5f}, kMode3D);
    mix(1);  // The sound itself.
    EXPECT_TRUE(std::ranges::equal(mix(19999), std::span(expected).subspan(1)));
}

TEST_F(EffectTest, TheReverbsFirstEchoesAndItsTailComeWhenTheyShould) {
    const std::tuple<float, float, size_t, float> cases[] = {
        // Of the reflections and the reverb: their levels, when they start, and the first echo.
        {-600, -10000, 4410, -6 - 9.03f},
        {-10000, -600, 4410 + 2205, -21.8f},
    };
    // One of the two parts is turned down to -10000 each time, so the first echo belongs to the
    // other. Reflections start after 0.1 s, which is 4410 frames, and the reverb's own 0.05 s adds
    // 2205.
    for (const auto& [reflections, reverb, onset, level] : cases) {
        use(CHIME_DSP_TYPE::kSFXReverb, {{kDryLevel, -10000},
                                         {kRoom, 0},
                                         {kReflections, reflections},
                                         {kReflectionsDelay, 0.1f},
                                         {kReverb, reverb},
                                         {kReverbDelay, 0.05f}});
        play({0.5f});
        const Signal& response = mix(20000);
        const auto isHeard = [](float sample) { return std::abs(sample) > 1e-4f; };
        const auto first = std::ranges::find_if(response, isHeard);
        EXPECT_NEAR(first - response.begin(), onset, 90);
        EXPECT_NEAR(ToDecibels(std::abs(*first) / 0.5f), level, 0.5f);
    }

    // High notes die out sooner.
    use(CHIME_DSP_TYPE::kSFXReverb, {{kDryLevel, -10000}, {kRoom, 0}, {kDecayTime, 2}, {kDecayHFRatio, 0.5f}});
    // The ratio of 0.5 halves the decay time for high notes: 2 s at 200 Hz, but 1 s at 5000 Hz.
    for (const auto& [frequency, seconds] : {std::pair{200.0f, 2.0f}, {5000, 1}}) {
        play(MakeSine(frequency, 20000));
        mix(20000);
        EXPECT_NEAR(measureDecayTime(mix(4 * kTestSampleRate)), seconds, 0.2f * seconds) << frequency;
    }
}

TEST_F(EffectTest, ReverbSettingsWaitForTheNextBlockAndAnEmptyMaskDropsTheTail) {
    use(CHIME_DSP_TYPE::kSFXReverb, {{kRoom, -123.6f}});
    float room = 0;
    // Nothing has been mixed since the change, so the old value is still in force. After a block
    // the new one reads back rounded, -123.6 as -124.
    effect->getParameter(kRoom, room);
    EXPECT_EQ(room, -10000);
    play({0.5f});
    EXPECT_GT(GetRms(std::span(mix(8000)).last(1000)), 1e-4f);
    effect->getParameter(kRoom, room);
    EXPECT_EQ(room, -124);

    // With no channel left to work on, the effect fades out and has to forget its tail, which
    // would otherwise return with the mask.
    effect->setChannelMask(0);
    mix(kFadeFrames);
    effect->setChannelMask(kAllChannels);
    EXPECT_LT(GetRms(mix(8000)), 1e-12f);
}

TEST_F(EffectTest, TheReverbsRoomFiltersTakeAwayTheirOwnBand) {
    const std::tuple<SFXReverbDSP::Parameter, float, float> cases[] = {
        {kRoomHF, 5000, -10}, {kRoomHF, 100, 0}, {kRoomLF, 20, -20}, {kRoomLF, 5000, 0}};
    // Each filter is set to -2000, which is -20 dB. At 5000 Hz the high one has reached half of
    // that and at 100 Hz nothing; the low one takes all of it at 20 Hz. The reverb's own colouring
    // cancels out, since the same effect is measured before and after.
    for (const auto& [filter, frequency, decibels] : cases) {
        use(CHIME_DSP_TYPE::kSFXReverb, {{kDryLevel, -10000}, {kRoom, 0}, {kDecayTime, 0.2f}});
        const float unfiltered = getResponse(frequency);
        effect->setParameter(filter, -2000);
        EXPECT_NEAR(getResponse(frequency) - unfiltered, decibels, 0.3f) << frequency;
    }
}

TEST_F(EffectTest, EchoesAndDelaysReturnAnImpulseOnTime) {
    using enum CHIME_DSP_TYPE;
    // Each case lists the frames at which the impulse returns and its level relative to the
    // impulse itself. Delays are set in milliseconds, so 10 becomes 441 frames at 44100 Hz.
    const struct {
        CHIME_DSP_TYPE type;
        std::vector<std::pair<int, float>> parameters;
        Echoes left, right;
    } cases[] = {
        {kEcho,
         {},
         {{0, 1}, {22050, 1}, {44100, 0.5f}, {66150, 0.25f}},
         {{0, 1}, {22050, 1}, {44100, 0.5f}, {66150, 0.25f}}},
        {kEcho,
         {{EchoDSP::kDelay, 10},
          {EchoDSP::kDecay, 0},
          {EchoDSP::kDry, 0},
          {EchoDSP::kWet, 0.5f},
          {EchoDSP::kMaxChannels, 6}},
         {{441, 0.5f}},
         {{441, 0.5f}}},
        {kEcho, {{EchoDSP::kMaxChannels, 1}}, {{0, 1}}, {{0, 1}}},
        {kITEcho,
         {{ITEchoDSP::kRightDelay, 1000}},
         {{0, 0.5f}, {22050, 0.5f}, {44100, 0.25f}, {66150, 0.125f}},
         {{0, 0.5f}, {44100, 0.5f}}},
        {kDelay, {{1, 10}}, {{0, 1}}, {{441, 1}}},
        {kDelay, {{0, 500}, {1, 50}, {DelayDSP::kMaxDelay, 100}}, {{4410, 1}}, {{2205, 1}}},
        {kChorus, {{ChorusDSP::kDepth, 0}}, {{0, 0.5f}, {1764, 1.5f}}, {{0, 0.5f}, {1764, 1.5f}}},
        {kChorus,
         {{ChorusDSP::kDepth, 0}, {ChorusDSP::kFeedback, 0.5f}, {ChorusDSP::kTap3, 0}, {ChorusDSP::kDelay, 1000}},
         {{0, 0.5f}, {4410, 1.25f}, {8820, 0.625f}, {13230, 0.3125f}, {17640, 0.15625f}},
         {{0, 0.5f}, {4410, 1.25f}, {8820, 0.625f}, {13230, 0.3125f}, {17640, 0.15625f}}},
        {kDistortion, {}, {{0, 1.5f}}, {{0, 1.5f}}},
    };
    // The default echo waits 22050 frames and halves with each return: 1, 0.5, 0.25. With room for
    // one channel only, a stereo mix passes without echoes. A delay of 500 under a maximum of 100
    // is held at 100 ms, 4410 frames, even though the maximum is set later. The chorus adds three
    // taps of 0.5 at 1764 frames to a dry 0.5; with feedback of 0.5 each later return is half the
    // one before.
    for (const auto& [type, parameters, left, right] : cases) {
        use(type);
        SCOPED_TRACE(effect->getDescription().name);
        for (const auto& [index, value] : parameters) ASSERT_EQ(effect->setParameter(index, value), kOk);
        play({kImpulse});
        expectEchoes(mix(type == kChorus ? 20000 : 70000), left);
        expectEchoes(heard.right, right);
        effect.reset();
    }
}

TEST_F(EffectTest, ALineFollowsItsMaskAndSurvivesARefusedAllocation) {
    use(CHIME_DSP_TYPE::kITEcho, {{ITEchoDSP::kWetDryMix, 100}, {ITEchoDSP::kFeedback, 0}});
    play({kImpulse});
    mix(50);
    // With the limit at what is already in use, the longer line cannot be allocated. The old line
    // has to stay in use with the impulse inside it, and kLeftDelay still reads 500.
    MemoryPool::get().setLimit(MemoryPool::get().getBytesInUse());
    EXPECT_EQ(effect->setParameter(ITEchoDSP::kLeftDelay, 2000), kOutOfMemory);
    MemoryPool::get().setLimit(MemoryPool::kUnlimited);

    effect->setChannelMask(0b01);
    mix(50);
    effect->setChannelMask(0b11);
    // 50 + 50 frames have passed since the impulse, so the left echo due at 22050 comes at 21950
    // of this mix. The right line was emptied when its side left the mask.
    expectEchoes(mix(30000), {{21950, 1}});
    expectEchoes(heard.right, {});

    float value = 0;
    std::string text;
    effect->getParameter(ITEchoDSP::kLeftDelay, value, &text);
    EXPECT_EQ(text, "500.00");
}

TEST_F(EffectTest, TheChorusStillSwingsAfterManyTurns) {
    use(CHIME_DSP_TYPE::kChorus,
        {{ChorusDSP::kDry, 0}, {ChorusDSP::kTap2, 0}, {ChorusDSP::kTap3, 0}, {ChorusDSP::kRate, 20}});
    // As many turns as the default rate makes in 12 minutes.
    mix(30 * kTestSampleRate);
    effect->setParameter(ChorusDSP::kRate, 1);
    const Signal tone = MakeSine(1000, kTestSampleRate);
    play(tone, kModeLoop);
    mix(kTestSampleRate);

    // The delay swings by 0.03 * 1764 frames, once a second.
    const Signal swung = mix(kTestSampleRate);
    Signal pitches;
    for (size_t at = 0; at + 2205 <= swung.size(); at += 2205)
        pitches.push_back(vexil::GetFrequency(std::span(swung).subspan(at, 2205)));
    // A sine swing of 52.92 frames once a second changes the delay by at most 2 * pi * 52.92 =
    // 332.5 frames a second. That is 0.75 percent of 44100, or 7.5 Hz of the 1000.
    EXPECT_NEAR(std::ranges::max(pitches), 1007.5f, 1);
    EXPECT_NEAR(std::ranges::min(pitches), 992.5f, 1);
    // The tap also reads between the frames of its line: from one to the next it would crackle.
    EXPECT_NEAR(vexil::GetLargestStep(swung) / GetRms(swung), vexil::GetLargestStep(tone) / GetRms(tone), 0.005f);
}

TEST_F(EffectTest, AChorusWithFeedbackDiesAway) {
    // The default taps add up to 1.5. Were their whole sum fed back at 0.9, each pass would
    // multiply the sound by 1.35 and it would grow without end.
    use(CHIME_DSP_TYPE::kChorus, {{ChorusDSP::kFeedback, 0.9f}});
    play(MakeSine(440, 10000));
    mix(3 * kTestSampleRate);
    EXPECT_LT(GetRms(mix(kTestSampleRate)), 0.001f);
}

TEST_F(EffectTest, TheRoomAnswersAfterItsShortestLinesAndFreezes) {
    use(CHIME_DSP_TYPE::kReverb);
    play({kImpulse}).setPan(-1);
    // The last has come from the shortest allpass, without which the tail would sound like a pipe.
    expectEchoes(mix(1356), {{0, 1.32f}, {1116, 0.01485f}, {1188, 0.01485f}, {1277, 0.01485f}, {1341, -0.01485f}});
    // These come 23 frames after their partners on the left. The partner of the left's last echo
    // would come at 1341 + 23 = 1364, beyond this mix.
    expectEchoes(heard.right, {{1139, 0.01485f}, {1211, 0.01485f}, {1300, 0.01485f}});

    effect->setParameter(ReverbDSP::kWidth, 0);
    play().setPan(-1);
    mix(5000);
    // The first 1000 frames are left out because the dry impulse in them is on the left side only.
    EXPECT_EQ(Signal(heard.left.begin() + 1000, heard.left.end()),
              Signal(heard.right.begin() + 1000, heard.right.end()));
    const auto getBrightness = [&](float damping) {
        // This is the effect's own reset(), which clears the old tail, not the pointer's, which
        // would delete the effect.
        effect->reset();
        effect->setParameter(ReverbDSP::kDamp, damping);
        play(MakeSine(10000, 2000));
        mix(10000);
        return GetRms(mix(10000));
    };
    EXPECT_LT(getBrightness(1), getBrightness(0) / 10);

    // Freezing begins at 0.5: the tail then keeps its level for seconds, while at 0.49 it dies
    // away again.
    effect->setParameter(ReverbDSP::kMode, 0.5f);
    mix(kTestSampleRate);
    const float held = GetRms(mix(kTestSampleRate));
    mix(4 * kTestSampleRate);
    EXPECT_NEAR(GetRms(mix(kTestSampleRate)) / held, 1, 0.1f);
    effect->setParameter(ReverbDSP::kMode, 0.49f);
    mix(3 * kTestSampleRate);
    EXPECT_LT(GetRms(mix(kTestSampleRate)), held / 1000);
}

TEST_F(EffectTest, TheHighpassFallsByTwelveDecibelsAnOctave) {
    use(CHIME_DSP_TYPE::kHighpass, {{HighpassDSP::kCutoff, 1000}});
    // The gain at the cutoff itself is 1, hence 0 dB. Well below it, the octave from 200 to 400 Hz
    // makes a difference of 27.82 - 15.33 = 12.49 dB.
    for (const auto& [frequency, decibels] : {std::pair{200.0f, -27.82f}, {400, -15.33f}, {1000, 0}, {15000, 0}}) {
        EXPECT_NEAR(getResponse(frequency), decibels, 0.03f) << frequency;
    }
    effect->setParameter(HighpassDSP::kResonance, 10);
    EXPECT_NEAR(getResponse(1000), 20, 0.03f);

    // 22000 Hz lies above half of this rate, so nothing may pass on the left. The mask leaves the
    // right sample as it was.
    HighpassDSP shut({.rate = 32000});
    shut.setParameter(HighpassDSP::kCutoff, 22000);
    shut.settle();
    float frame[] = {1, 1};
    shut.read(frame, 1, 2, 0b01);
    EXPECT_THAT(frame, testing::ElementsAre(0, 1));
}

TEST_F(EffectTest, EveryParameterReadsBackItsDefaultAndStopsAtItsLimits) {
    ASSERT_FALSE(getBuiltinEffects().empty());
    for (const CHIME_DSP_PLUGIN_DESC& description : getBuiltinEffects()) {
        for (int index = 0; const ParameterDescription& parameter : description.parameters) {
            SCOPED_TRACE(std::string(description.name) + ": " + parameter.name);
            // Mixes a frame first, because some effects take over their settings only with the
            // next block. Starting from NAN, a call that stores nothing fails the comparison.
            const auto read = [&] {
                mix(1);
                float value = NAN;
                effect->getParameter(index, value);
                return value;
            };
            use(description.type);
            // The side delays cannot exceed kMaxDelay, so it is raised first to let them reach
            // their own maximum.
            if (description.type == CHIME_DSP_TYPE::kDelay && index != DelayDSP::kMaxDelay) {
                effect->setParameter(DelayDSP::kMaxDelay, parameter.maximum);
            }
            EXPECT_EQ(read(), parameter.defaultValue);
            effect->setParameter(index, -1e9f);
            EXPECT_EQ(read(), parameter.minimum);
            effect->setParameter(index, 1e9f);
            EXPECT_EQ(read(), parameter.maximum);
            ++index;
        }
    }
}

TEST_F(EffectTest, AParameterIsShownInItsOwnUnit) {
    using enum CHIME_DSP_TYPE;
    const std::tuple<CHIME_DSP_TYPE, int, float, const char*> cases[] = {
        {kEcho, EchoDSP::kDelay, 250, "250.00"},   {kEcho, EchoDSP::kDecay, 0.25f, "25.0"},
        {kEcho, EchoDSP::kMaxChannels, 2.5f, "2"}, {kReverb, ReverbDSP::kMode, 1, "FREEZE"},
        {kSFXReverb, kRoom, -500, "-500"},         {kSFXReverb, kDecayTime, 1.5f, "1.500000"},
    };
    // The text follows the unit, not the raw number: a decay of 0.25 is shown as 25.0 percent, and
    // 2.5 channels count as 2.
    for (auto [type, index, value, expected] : cases) {
        use(type, {{index, value}});
        mix(1);
        std::string text;
        EXPECT_EQ(effect->getParameter(index, value, &text), kOk);
        EXPECT_EQ(text, expected);
    }
}

TEST_F(EffectTest, ARegisteredEffectActsUntilItIsRemoved) {
    struct Inverter final : Effect {
        explicit Inverter(const MixFormat&) {}
        void setParameter(int, float) override {}
        float getParameter(int) const override { return 0; }
        void read(float* samples, uint32_t frames, int channels, ChannelMask) override {
            for (float& sample : std::span(samples, frames * channels)) sample = -sample;
        }
    };
    const auto type = static_cast<CHIME_DSP_TYPE>(99);
    EXPECT_EQ(system.createDSPByType(type, effect), kMissingPlugin);
    system.registerDSP({.type = type, .create = Effect::create<Inverter>});
    use(type);
    effect->setBypass(true);
    play(Signal(100, 0.25f), kModeLoop);
    EXPECT_EQ(mix(10).front(), 0.25f);
    for (const bool isBypassed : {false, true, false}) {
        // Switching is faded over kFadeFrames, so the frame after the fade is the first to show
        // the new state alone.
        effect->setBypass(isBypassed);
        EXPECT_EQ(mix(kFadeFrames + 1).back(), isBypassed ? 0.25f : -0.25f);
    }
    effect->remove();
    EXPECT_EQ(mix(kFadeFrames + 1).back(), 0.25f);
}

}  // namespace
}  // namespace Chime
