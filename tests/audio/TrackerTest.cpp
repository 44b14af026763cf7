/*
 * Checks how tracker modules sound, from single commands to whole-song length, seeking and damaged
 * files. The fixture turns a TestModule into the bytes of a module file, opens and plays them, and
 * mixes a whole number of ticks. It then reads volume, pitch or pan back from the last frames of
 * each tick, so expected lists hold one number per tick. Volumes come from a steady sample;
 * pitches and positions come from a ramp whose value is its own frame number. One test drives
 * XMCodec directly, without a system, and another plugs in a format of its own.
 */
#include <cmath>
#include <numeric>
#include <random>

#include "audio/effects/DistortionDSP.h"
#include "audio/tracker/XMCodec.h"
#include "audio/tracker/XMReader.h"
#include "tests/audio/ChimeTest.h"
#include "tests/support/TestModule.h"

namespace Chime {
namespace {

using testing::Each;
using testing::FloatNear;
using testing::Pointwise;
using vexil::TestModule;
using Rows = TestModule::Pattern;

using Signal16 = std::vector<int16_t>;

// At the default tempo of 125 a second has 50 ticks, and 44100 / 50 = 882 frames. A row has 6
// ticks unless a module or a command changes the speed.
constexpr int kTick = 882;
constexpr int kRow = 6 * kTick;

/// Everything is measured on the sound that comes out, a tick at a time, once that tick's ramp is over.
class TrackerTest : public ChimeTest {
protected:
    Channel start(const TestModule& module, CHIME_MODE mode = 0) {
        // A failed open is reported here, but the test goes on to play.
        EXPECT_EQ(open(module.ToBytes(), mode), kOk);
        return play();
    }

    /// Of a steady sample, from 0 to 64.
    static Signal getVolumes(const Signal& side) {
        Signal volumes;
        // A full-scale volume of 64 comes out as 0.25, since the song plays a sample of 16384
        // (0.5) at half level; 0.25 * 256 = 64. Only whole ticks are counted.
        for (size_t end = kTick; end <= side.size(); end += kTick) volumes.push_back(side[end - 1] * 256);
        return volumes;
    }

    // Returns the left side; the right one of the same mix stays in heard, where the pan test
    // picks it up.
    Signal hearVolumes(const TestModule& module, size_t ticks) {
        start(module);
        return getVolumes(mix(ticks * kTick));
    }

    /// A sample that tells the frame by its value.
    static TestModule withRamp(TestModule module) {
        // The ramp is long enough for the tests: at 8363 frames a second, 16384 frames last almost
        // 98 ticks. Its values also stay within 16 bits.
        module.sample.resize(16384);
        std::iota(module.sample.begin(), module.sample.end(), 0);
        return module;
    }

    // Frame n has the value n / 32768 and is heard at half level, hence 65536. It holds only at
    // full volume on an unpanned channel.
    static float toFrame(float sample) { return sample * 65536; }

    /// In sample frames a second.
    Signal hearRates(const TestModule& module, size_t ticks) {
        start(withRamp(module));
        mix(ticks * kTick);
        Signal rates;
        for (size_t end = kTick; end <= heard.left.size(); end += kTick) {
            // The slope over the last 600 frames of a tick leaves out its first 281, where a
            // volume ramp would bend it. At middle C the sample moves on by about 114 frames in
            // that time.
            rates.push_back(toFrame(heard.left[end - 1] - heard.left[end - 601]) / 600 * vexil::kTestSampleRate);
        }
        return rates;
    }

    /// In 64ths of a semitone above middle C.
    Signal hearPitches(const TestModule& module, size_t ticks) {
        Signal pitches = hearRates(module, ticks);
        // An octave is 12 * 64 = 768 steps, and middle C plays 8363 frames a second. Twice that
        // rate gives 768.
        for (float& pitch : pitches) pitch = 768 * std::log2(pitch / 8363);
        return pitches;
    }
};

TEST_F(TrackerTest, AFormatMayPassANoteThroughItsChannelsEffectOrAGroupOfItsOwn) {
    /// Each row plays the one sample, the second through the effect and the third in the group.
    struct Format final : TrackerSong {
        using TrackerSong::TrackerSong;
        // The group and the effect need the mixer, so they are made here, before readXM fills the
        // module from the file.
        CHIME_RESULT load(const std::shared_ptr<Mixer>& mixer) override {
            channelEffects.push_back(std::make_unique<DSP>(mixer, DistortionDSP::getDescription()));
            quiet = std::make_unique<ChannelGroup>(mixer, "");
            quiet->setVolume(0.5f);
            std::vector<Tag> tags;
            return readXM(m_File, mixer, module, tags);
        }
        // Runs at the start of each row. The voice is allocated before it is played; row 1 asks
        // for the channel's effect and row 2 names the quiet group.
        void processRow(bool) override {
            allocateVoice(0);
            playVoice(0, module.instruments[0].samples[0].sound.get(), state.row == 1,
                      state.row == 2 ? quiet.get() : nullptr);
        }
        void processTick() override { releaseVoice(0); }

        std::unique_ptr<ChannelGroup> quiet;
    };
    system.registerCodec({.defaultAsStream = true, .create = Codec::create<Format>});
    start({.patterns = {{"", "", ""}}});
    // The sample of 0.5 is heard as it is, then raised by half in the distortion, then halved by
    // the group. An ordinary module would give 0.25 on the first row, so this also shows that the
    // registered format was chosen.
    for (const float level : {0.5f, 0.75f, 0.25f}) EXPECT_EQ(mix(kRow).back(), level);
}

TEST_F(TrackerTest, VolumeCommandsTickByTick) {
    // Numbers in rows are hexadecimal, and the volume column counts from 10: 20 means 16 and 50
    // means 64. Slides in the effect column skip the first tick of a row, as A21 shows with 16,
    // 18, 20, where the upward digit wins. Slides in the volume column act on the first tick too:
    // 63 goes 61, 58, 55. A parameter of 00 repeats the last slide. EE1 plays its row twice, so at
    // speed 2 it lasts four ticks.
    const std::pair<Rows, Signal> cases[] = {
        {{"C-4 01", "... .. .. C10"}, {64, 64, 64, 64, 64, 64, 16}},
        {{"C-4 01 20 A21", "... .. .. A00"}, {16, 18, 20, 22, 24, 26, 26, 28}},
        {{"C-4 01 15 A02"}, {5, 3, 1, 0, 0}},
        {{"C-4 01 63", "... .. 71"}, {61, 58, 55, 52, 49, 46, 47, 48}},
        {{"C-4 01 84", "... .. 9F"}, {60, 60, 60, 60, 60, 60, 64}},
        {{"C-4 01 20 EA4", "... .. .. EB0"}, {20, 20, 20, 20, 20, 20, 16}},
        {{"C-4 01 .. 502", "... .. .. 600"}, {64, 62, 60, 58, 56, 54, 54, 52}},
        {{"C-4 01 30 784", ""}, {32, 32, 43, 47, 43, 32, 32}},
        {{"C-4 01 30 E72", "... .. .. 7F2"}, {32, 32, 32, 32, 32, 32, 32, 39, 39, 39, 25, 25}},
        {{"C-4 01 .. T10"}, {64, 64, 0, 64, 64, 0}},
        {{"C-4 01 .. EC2", "... .. 50 EC0"}, {64, 64, 0, 0, 0, 0, 64, 0}},
        {{"C-4 01 20", "C-4 01 30 ED2"}, {16, 16, 16, 16, 16, 16, 16, 16, 32, 32}},
        {{"C-4 01 .. ED0"}, {64, 64}},
        {{"C-4 01 .. R72"}, {64, 64, 32, 32, 16, 16}},
        {{"C-4 01 .. G20", "... .. .. H04"}, {32, 32, 32, 32, 32, 32, 32, 28, 24}},
        {{"C-4 01", "==="}, {64, 64, 64, 64, 64, 64, 0}},
        {{"C-4 01 .. K00"}, {0, 0}},
        {{"C-4 01 .. K03"}, {64, 64, 64, 0}},
        {{"C-4 01 .. CFF"}, {64}},
        {{"C-4 02"}, {0}},
        {{"C-4 01 .. 901"}, {0}},
        {{"C-4 01 30 744", "... .. .. 700"}, {32, 32, 38, 43, 46, 47, 47, 46}},
        {{"C-4 01", "=== .. .. ED2", "... .. 50"}, {64, 64, 64, 64, 64, 64, 64, 64, 0, 0, 0, 0, 64}},
        {{"C-4 01", "... .. .. 901"}, {64, 64, 64, 64, 64, 64, 64, 64}},
        {{"C-4 01 .. F02", "... .. 20 EE1", "... .. 30"}, {64, 64, 16, 16, 16, 16, 32}},
    };
    for (const auto& [rows, volumes] : cases) {
        EXPECT_THAT(hearVolumes({.patterns = {rows}}, volumes.size()), Pointwise(FloatNear(0.01f), volumes))
            << rows.back();
    }
}

TEST_F(TrackerTest, PitchCommandsTickByTick) {
    // A slide of 1 is 4 steps a tick, so 102 climbs by 8 from the second tick on. The fine E12
    // adds its 8 at once, while X13 adds only 3. A glide stops at its target: 306 goes 24, 48,
    // then 64 instead of 72. With no note sounding before it, 301 simply plays its note.
    const std::pair<Rows, Signal> cases[] = {
        {{"C-4 01", "C-5"}, {0, 0, 0, 0, 0, 0, 768}},
        {{"C-4 01 .. 037"}, {0, 192, 448, 0, 192}},
        {{"C-4 01 .. 102", "... .. .. 204"}, {0, 8, 16, 24, 32, 40, 40, 24}},
        {{"C-4 01 .. E12", "... .. .. E10", "... .. .. E23"}, {8, 8, 8, 8, 8, 8, 16, 16, 16, 16, 16, 16, 4}},
        {{"C-4 01 .. X13", "... .. .. X25"}, {3, 3, 3, 3, 3, 3, -2}},
        {{"C-4 01", "C#4 .. .. 306"}, {0, 0, 0, 0, 0, 0, 0, 24, 48, 64, 64}},
        {{"C-4 01", "D-4 .. .. 302", "... .. .. 500"}, {0, 0, 0, 0, 0, 0, 0, 8, 16, 24, 32, 40, 40, 48, 56}},
        {{"C-4 01", "D-4 .. F1"}, {0, 0, 0, 0, 0, 0, 0, 64, 128, 128}},
        {{"D-4 01 .. 301"}, {128, 128}},
        {{"C-4 01 .. 488", "... .. .. 600"}, {0, 0, 44, 60, 44, 0, -44, -44, -60}},
        {{"C-4 01 A8 E42", "... .. B4"}, {0, 0, 0, 0, 0, 0, 0, 28, 28, 28, 28, -28}},
        {{"C-4 01 A8 E41", "... .. B4"}, {0, 0, 0, 0, 0, 0, 0, 0, 8, 16, 24, -28}},
        {{"C-4 01 .. E50", "C-4"}, {-64, -64, -64, -64, -64, -64, 0}},
    };
    for (const auto& [rows, pitches] : cases) {
        TestModule module{.patterns = {rows}};
        module.patterns[0].push_back("... .. .. 400");
        EXPECT_THAT(hearPitches(module, pitches.size()), Pointwise(FloatNear(0.5f), pitches)) << rows.back();
    }

    EXPECT_NEAR(hearRates({.patterns = {{"C-4 01"}}}, 1)[0], 8363, 0.3f);
    EXPECT_NEAR(hearRates({.patterns = {{"C-4 01"}}, .relativeNote = -12}, 1)[0], 8363 / 2, 0.6f);
    // Without linear periods the rate is 14317056 / period: 1712 for middle C gives 8362, and 856
    // an octave up gives 16725.
    EXPECT_THAT(hearRates({.patterns = {{"C-4 01 .. 0C0"}}, .hasLinearPeriods = false}, 2),
                Pointwise(FloatNear(0.3f), Signal{8362, 16725}));
    EXPECT_NEAR(hearRates({.patterns = {{"C-4 01"}}, .hasLinearPeriods = false, .finetune = -64}, 1)[0],
                14317056 / 1762, 0.3f);
    // An instrument's own vibrato begins anew with each note.
    EXPECT_THAT(hearPitches({.patterns = {{"C-4 01"}}, .vibrato = {1, 2, 8, 64}}, 8),
                Pointwise(FloatNear(0.5f), Signal{0, -4, 8, 8, -8, -8, 0, -4}));
}

TEST_F(TrackerTest, PanCommandsFadeTheFarSide) {
    const auto hearPans = [&](const TestModule& module, size_t ticks) {
        Signal pans = hearVolumes(module, ticks);
        const Signal right = getVolumes(heard.right);
        // The near side keeps the full volume and the far one loses pan / 127 of it. At a pan of
        // 64 the left side is down to 63 / 127, so the difference gives 64 back.
        for (size_t i = 0; i < ticks; ++i) pans[i] = (right[i] - pans[i]) / 64 * 127;
        return pans;
    };
    // Pans are offsets from the centre, 128: C0 is 192, thus 64. An envelope starts from its own
    // centre, 32, and can use only the room left beside the note's pan. In the last case that is
    // 64 + (48 - 32) * (128 - 64) / 32 = 96.
    const std::pair<TestModule, Signal> cases[] = {
        {{.patterns = {{"C-4 01 .. 8C0", "C-4"}}}, {64, 64, 64, 64, 64, 64, 64}},
        {{.patterns = {{"C-4 01 .. E84"}}}, {-64}},
        {{.patterns = {{"C-4 01 C4 P30", "... .. .. P00"}}}, {-64, -61, -58, -55, -52, -49, -49, -46}},
        {{.patterns = {{"C-4 01 D2", "... .. E5"}}}, {-2, -4, -6, -8, -10, -12, -7, -2}},
        {{.patterns = {{"C-4 01"}}, .panEnvelope = {1, {0, 32, 2, 48}}}, {0, 32, 64, 64, 64, 64, 0, 32}},
        {{.patterns = {{"C-4 01"}}, .pan = 32}, {-96}},
        {{.patterns = {{"C-4 01 .. 8C0"}}, .panEnvelope = {1, {0, 48, 9, 48}}}, {96}},
    };
    for (const auto& [module, pans] : cases) {
        EXPECT_THAT(hearPans(module, pans.size()), Pointwise(FloatNear(0.1f), pans)) << module.patterns[0][0];
    }
}

TEST_F(TrackerTest, EnvelopesSustainLoopAndFade) {
    // Pairs of tick and value, with straight lines between them: 0, 32, 64, 48, 32, 16, 0.
    const std::vector<uint16_t> points = {0, 0, 2, 64, 4, 32, 6, 0};
    // The first number of an envelope is a set of flags: 1 turns it on, 2 adds the sustain point
    // and 4 the loop. The later numbers are indexes of points, not ticks. A loop from point 1 to
    // point 2 runs over ticks 2 to 4 and goes back on reaching the end, so 32 is not heard: 64,
    // 48, 64, 48. A fadeout of 8192 takes a quarter of the full volume each tick after the
    // key-off: 48, 32, 16, 0.
    const std::pair<TestModule, Signal> cases[] = {
        {{.patterns = {{"C-4 01 .. F04", "", "C-4 01"}}, .volumeEnvelope = {1, points}},
         {0, 32, 64, 48, 32, 16, 0, 0, 0, 32, 64}},
        {{.patterns = {{"C-4 01", "===", "C-4 01"}}, .volumeEnvelope = {3, points, 1}},
         {0, 32, 64, 64, 64, 64, 64, 48, 32, 16, 0, 0, 0, 32, 64, 64}},
        {{.patterns = {{"C-4 01", ""}}, .volumeEnvelope = {5, points, 0, 1, 2}}, {0, 32, 64, 48, 64, 48, 64}},
        // A loop up to the sustain point lasts until the key is released.
        {{.patterns = {{"C-4 01", "==="}}, .volumeEnvelope = {7, points, 2, 1, 2}}, {0, 32, 64, 48, 64, 48, 32, 16, 0}},
        // With an instrument number, a key-off resets the volume, but strikes no note again.
        {{.patterns = {{"C-4 01", "=== 01"}}, .volumeEnvelope = {1, points}}, {0, 32, 64, 48, 32, 16, 0, 0, 0}},
        {{.patterns = {{"C-4 01 20", "=== 01"}}, .volumeEnvelope = {1, {0, 64, 9, 64}}}, {16, 16, 16, 16, 16, 16, 64}},
        {{.patterns = {{"C-4 01 .. L03"}}, .volumeEnvelope = {1, points}}, {48, 32}},
        {{.patterns = {{"C-4 01 .. L00"}}, .volumeEnvelope = {1, points}}, {0, 32, 64}},
        {{.patterns = {{"C-4 01 .. K00"}}, .volumeEnvelope = {1, {0, 64, 9, 64}}, .fadeout = 8192}, {48, 32, 16, 0, 0}},
    };
    for (const auto& [module, volumes] : cases) {
        EXPECT_THAT(hearVolumes(module, volumes.size()), Pointwise(FloatNear(0.01f), volumes));
    }
}

TEST_F(TrackerTest, SamplesStartWhereAndAsTheyShould) {
    constexpr float kFramesPerTick = 8363.0f / 50;
    // The rows start at frame 512, strike again every three ticks, glide, and repeat the offset.
    // The last strike of the second row comes on its tick 3, so one tick into the third row 4
    // ticks have passed.
    start(withRamp({.patterns = {{"C-4 01 .. 902", "... .. .. E93", "D-4 .. .. 300", "C-4 01 .. 900"}}}));
    mix(4 * kRow);
    EXPECT_NEAR(toFrame(heard.left[kFadeFrames]), 512 + kFadeFrames * 8363.0f / 44100, 0.1f);
    EXPECT_NEAR(toFrame(heard.left[kRow + 4 * kTick]), kFramesPerTick, 0.1f) << "retriggered on the fourth tick";
    EXPECT_NEAR(toFrame(heard.left[2 * kRow + kTick]), 4 * kFramesPerTick, 0.1f) << "a glide does not restart";
    EXPECT_NEAR(toFrame(heard.left[3 * kRow + kTick]), 512 + kFramesPerTick, 0.1f) << "0 repeats the last offset";

    // The envelope stays at 64 even after the key is released, so that the position can still be
    // read from the sound.
    start(withRamp({.patterns = {{"C-4 01", "=== .. .. ED2", "... .. .. 920", "C-4 01"}},
                    .volumeEnvelope = {3, {0, 64, 9, 64}, 0}}));
    mix(4 * kRow);
    EXPECT_NEAR(toFrame(heard.left[2 * kRow]), 12 * kFramesPerTick, 1) << "a delayed key-off does not restart";
    EXPECT_NEAR(toFrame(heard.left[3 * kRow + kTick]), kFramesPerTick, 0.1f) << "an offset is for its own row's note";

    // The lowest C plays 522 frames a second.
    const std::pair<uint8_t, Signal> loops[] = {
        {0, {1, 2, 3, 4, 0, 0}}, {1, {1, 2, 3, 4, 1, 2}}, {2, {1, 2, 3, 4, 4, 3}}};
    for (const auto& [type, values] : loops) {
        start({.patterns = {{"C-0 01"}}, .sample = {256, 512, 768, 1024}, .sampleType = type});
        mix(kTick);
        for (size_t i = 0; i < values.size(); ++i) {
            // Dividing by 522, a little less than the true rate of 8363 / 16, puts each reading
            // just after its frame begins.
            EXPECT_NEAR(heard.left[std::lround(i * 44100.0 / 522)] * 256, values[i], 0.03f) << int{type} << " at " << i;
        }
    }
}

TEST_F(TrackerTest, EachNoteHasItsSampleAndAStereoOneItsSides) {
    // An instrument of many samples, with another one behind it.
    TestModule module{.patterns = {{"C-4 01", "D-4 02"}},
                      .instrumentCount = 2,
                      .sample = Signal16(32, 16384),
                      .moreSamples = {23, Signal16(32, 8192)}};
    // Notes count from C-0 as 0, so D-4 is 4 * 12 + 2 = 50. Its sample has half the value of the
    // first note's, hence 32.
    module.sampleOfNote[50] = 20;
    EXPECT_THAT(hearVolumes(module, 7), Pointwise(FloatNear(0.01f), Signal{64, 64, 64, 64, 64, 64, 32}));

    // The 0x30 stands for 16 bits and two sides. The sides are stored one after the other: 1000
    // frames for the left, then 1000 for the right.
    TestModule stereo{.patterns = {{"C-4 01"}}, .sample = Signal16(2000, 16384), .sampleType = 0x30};
    std::fill_n(stereo.sample.begin() + 1000, 1000, 8192);
    start(stereo);
    mix(kRow);
    EXPECT_EQ(std::pair(heard.left[kTick], heard.right[kTick]), std::pair(0.25f, 0.125f));
    // The 1000 frames last about 5273 output frames, just short of the row's 5292, so the end
    // comes before the song starts over.
    EXPECT_NEAR(vexil::FindEnd(heard.left), 1000 * 44100 / 8363, 6);
}

TEST_F(TrackerTest, AFullChordKeepsItsPeaks) {
    // Six notes of 0.25 make 1.5, beyond full scale. Lowering the channel must give 0.375; a song
    // that cut its own mix at 1 would give 0.25.
    const TestModule module{.patterns = {{"C-4 01|C-4 01|C-4 01|C-4 01|C-4 01|C-4 01"}}, .channelCount = 6};
    start(module).setVolume(0.25f);
    EXPECT_FLOAT_EQ(mix(kTick).back(), 6 * 0.25f * 0.25f);
}

TEST_F(TrackerTest, TheLengthFollowsJumpsBreaksLoopsAndTempo) {
    // Tempo 141 has ticks of 781.9 frames, and the fractions must add up over 384 ticks. An order
    // that names no pattern counts as 64 empty rows. E62 plays its section three times: 1 + 3 * 2
    // + 1 = 8 rows. A loop start does not carry over to the next pattern, which loops from its
    // top: 5 + 6 = 11. The row of a break is decimal, so D12 leaves two of 14 rows, and a row past
    // the end means row 0. Loops that set each other off again never end and give UINT32_MAX.
    const std::pair<TestModule, uint32_t> cases[] = {
        {{.patterns = {Rows(64)}}, 338688},
        {{.patterns = {Rows(64)}, .bpm = 141}, 300255},
        {{.patterns = {Rows(2)}, .orders = {0, 3}}, 66 * kRow},
        {{.patterns = {{"", "... .. .. E60", "... .. .. E62", ""}}}, 8 * kRow},
        {{.patterns = {{"", "... .. .. E60", "... .. .. E61"}, {"", "", "... .. .. E61"}}, .orders = {0, 1}},
         11 * kRow},
        {{.patterns = {{"... .. .. D12", ""}, Rows(14)}, .orders = {0, 1}}, 3 * kRow},
        {{.patterns = {{"... .. .. D09", ""}, Rows(4)}, .orders = {0, 1}}, 5 * kRow},
        {{.patterns = {{"... .. .. B02|... .. .. D01", ""}, {"", "", "", "... .. .. D00"}},
          .orders = {0, 0, 1, 1},
          .channelCount = 2},
         8 * kRow},
        {{.patterns = {{"", "... .. .. B09", ""}}}, 2 * kRow},
        {{.patterns = {{"... .. .. FFA", "... .. .. F03"}}}, 9 * 441},
        {{.patterns = {{"... .. .. E61", "... .. .. E61"}}, .bpm = 65535}, UINT32_MAX},
    };
    for (const auto& [module, frames] : cases) {
        ASSERT_EQ(open(module.ToBytes(), kModeAccurateLength), kOk);
        EXPECT_EQ(sound->getLength(kTimeFrames), frames) << module.patterns[0][0];
    }

    // A song that breaks off its last pattern does not go back to its introduction either.
    EXPECT_EQ(
        hearVolumes(
            {.patterns = {{"C-4 01 20"}, {"C-4 01 30 D00", ""}}, .orders = {0, 1}, .restartOrder = 1, .speed = 1}, 4),
        (Signal{16, 32, 32, 32}));

    const TestModule tone{.patterns = {{"C-4 01", ""}}};
    // Both modes give the song an end after its two rows, and the channel stops there. With
    // neither, as below, it repeats without end and has no length.
    for (const CHIME_MODE mode : {kModeAccurateLength, kModeSample}) {
        const Channel channel = start(tone, mode);
        EXPECT_EQ(vexil::FindEnd(mix(3 * kRow)), 2u * kRow);
        EXPECT_FALSE(channel.isPlaying());
    }
    start(tone);
    EXPECT_EQ(sound->getLength(kTimeMilliseconds), UINT32_MAX);
    EXPECT_NEAR(mix(10 * kRow).back(), 0.25f, 1e-6f);
    // 65536 rows of 5292 frames are almost 347 million frames, too many to decode into memory.
    EXPECT_EQ(open(TestModule{.patterns = {Rows(256)}, .orders = std::vector<uint8_t>(256)}.ToBytes(), kModeSample),
              kOutOfMemory);
}

TEST_F(TrackerTest, AListenerCanSeekMixAndChangeThePace) {
    const TestModule module{.patterns = {{"C-4 01 20|C-4 01 20", "... .. 28"}, {"C-4 01 30", "", ""}},
                            .orders = {0, 0, 1},
                            .restartOrder = 2,
                            .channelCount = 2};
    const Channel channel = start(module);
    const auto hear = [&](uint32_t frames) { return mix(frames).back() * 256; };
    EXPECT_EQ(sound->getTags().size(), 2u);
    EXPECT_EQ(sound->getLength(kTimeOrder), 3u);
    EXPECT_EQ(sound->getLength(kTimePattern), 2u);

    // A seek into the middle of a row does not bring back the notes struck before it. Sound
    // returns with the next row that has a note, here 100 frames on. The mix while paused lets the
    // old sound fade out first.
    const auto expectSilenceUntilTheNextRow = [&] {
        channel.setPaused(true);
        mix(kFadeFrames);
        EXPECT_EQ(channel.setPosition(2 * kRow - 100, kTimeFrames), kOk);
        channel.setPaused(false);
        EXPECT_EQ(vexil::FindOnset(mix(kTick)), 100u);
    };
    expectSilenceUntilTheNextRow();
    EXPECT_EQ(channel.setPosition(3, kTimeOrder), kInvalidParameter);
    EXPECT_EQ(channel.setPosition(1, kTimeRow), kUnsupportedFormat);
    mix(kRow);  // It is decoded ahead, now into the middle of a pattern.
    ASSERT_EQ(channel.setPosition(2, kTimeOrder), kOk);
    // The last order has three rows and is also where the song restarts. Four and a half rows lead
    // once through it and into its second row, which is row 1 of order 2.
    EXPECT_EQ(hear(4 * kRow + kRow / 2), 32);
    for (const auto& [unit, expected] : {std::pair{kTimeOrder, 2u}, {kTimeRow, 1u}, {kTimePattern, 1u}}) {
        uint32_t position = 0;
        channel.getPosition(position, unit);
        EXPECT_EQ(position, expected);
    }

    expectSilenceUntilTheNextRow();

    int count = 0;
    sound->getMusicChannelCount(count);
    // The count is one past the last channel, so as an index it must be refused.
    EXPECT_EQ(sound->setMusicChannelVolume(count, 1), kInvalidParameter);
    EXPECT_EQ(sound->setMusicChannelVolume(0, 1.5f), kInvalidParameter);
    sound->setMusicChannelVolume(1, 0.25f);
    sound->setMusicSpeed(2);
    float volume = 0, speed = 0;
    EXPECT_EQ(sound->getMusicChannelVolume(count, volume), kInvalidParameter);
    sound->getMusicChannelVolume(1, volume);
    sound->getMusicSpeed(speed);
    EXPECT_EQ(std::pair(volume, speed), std::pair(0.25f, 2.0f));
    play();
    mix(kFadeFrames);
    // The second channel is at a quarter, 16 / 4 = 4. At double speed a row lasts kRow / 2, so
    // this still falls in the first row and the next reading in the second, where only the first
    // channel changes, to 24.
    EXPECT_EQ(hear(kRow / 4), 16 + 4);
    EXPECT_EQ(hear(kRow / 2), 24 + 4);
    sound->setMusicSpeed(0);
    EXPECT_EQ(hear(10000), 0);

    // This replaces the module in sound by a plain sample, which has no music speed.
    play(Signal(10));
    EXPECT_EQ(sound->setMusicSpeed(1), kUnsupportedFormat);
}

TEST(TrackerSongChannel, PausesQuietensAndStopsTheWholeSong) {
    const std::string bytes = TestModule{.patterns = {{"C-4 01"}}}.ToBytes();
    const std::unique_ptr file = File::openMemory(bytes.data(), bytes.size(), false);
    XMCodec song(*file);
    ASSERT_EQ(song.open(kModeStream, {.format = CHIME_SOUND_FORMAT::kPcm16}), kOk);
    // Reads exactly one tick and returns its last sample, on the right side. The buffer starts out
    // unset, so the zeros expected below also require read to write silence.
    const auto hear = [&] {
        int16_t samples[2 * kTick];
        uint32_t size = 0;
        song.read(samples, sizeof samples, size);
        return samples[2 * kTick - 1];
    };

    const TrackerSongChannel channel = song.getSongChannel();
    channel.setVolume(0.5f);
    channel.update();
    EXPECT_EQ(hear(), 4096);
    channel.setPaused(true);
    channel.update();
    // A paused song stays at its tick; only the first hear has moved it on.
    EXPECT_EQ(song.state.tick, 1);
    EXPECT_EQ(hear(), 0);
    channel.start();
    // From 4096 back to 8192, which is 0.25 of 32768: start ends the pause and restores the full
    // volume, with no update needed.
    EXPECT_EQ(hear(), 8192);
    channel.stop();
    EXPECT_EQ(hear(), 0);
    // Finetune 8 lies a semitone below 8363, not above it: the upper half of the 16 values is
    // negative.
    EXPECT_EQ(TrackerSong::finetuneToRate(8), 7895);
}

TEST_F(TrackerTest, SloppyModulesPlayAndImpossibleOnesAreRefused) {
    // The restart order, the sustain point and the loop points lie beyond what the module has, and
    // both envelope points share tick 0, leaving no distance to interpolate over. The song must
    // still hold its full volume of 64.
    const TestModule module{
        .patterns = {{"C-4 01", ""}}, .restartOrder = 9, .volumeEnvelope = {7, {0, 64, 0, 64}, 50, 60, 70}};
    const std::string bytes = module.ToBytes();
    ASSERT_EQ(open(bytes.substr(0, bytes.size() - 21)), kOk) << "a short last sample";
    play();
    EXPECT_THAT(getVolumes(mix(4 * kRow)), Each(64));

    ASSERT_EQ(open(std::string(bytes).replace(72, 2, vexil::BytesOf(int16_t{5}))), kOk) << "missing instruments";
    play();
    EXPECT_THAT(getVolumes(mix(4 * kRow)), Each(64));
    // The pattern header claims 11 bytes instead of 9, and two filler bytes make that true. The
    // reader has to go by the stated length to find the notes.
    ASSERT_EQ(open(std::string(bytes).replace(336, 4, vexil::BytesOf(11)).insert(345, "??")), kOk) << "a long header";
    play();
    EXPECT_THAT(getVolumes(mix(4 * kRow)), Each(64));
    EXPECT_EQ(open(std::string(bytes).replace(58, 1, "\x02")), kUnsupportedVersion);
    // The byte before the sample's name tells how it is packed; the volume lies five bytes before
    // that.
    const size_t packing = bytes.rfind("Sample") - 1;
    ASSERT_EQ(open(std::string(bytes).replace(packing - 5, 1, "\xFF")), kOk) << "a volume beyond the most";
    play();
    EXPECT_THAT(getVolumes(mix(4 * kRow)), Each(64));
    EXPECT_EQ(open(std::string(bytes).replace(packing, 1, "\xAD")), kMissingPlugin) << "packed samples";

    // The byte after the name, the counts of orders, channels and instruments, and a pattern's rows.
    const std::pair<size_t, int16_t> damages[] = {{37, 0},  {64, 0},  {64, 257}, {68, 65},
                                                  {68, -1}, {72, -1}, {341, 0},  {341, 257}};
    for (const auto& [offset, value] : damages) {
        EXPECT_EQ(open(std::string(bytes).replace(offset, 2, vexil::BytesOf(value)), kModeMpegSearch),
                  kUnsupportedFormat)
            << offset;
    }
}

TEST_F(TrackerTest, RandomCommandsAndDamageGiveFiniteSound) {
    // The fixed seed gives the same modules on every run, so the round printed with a failure is
    // enough to repeat it.
    std::mt19937 random(4);
    int played = 0;
    for (int round = 0; round < 150; ++round) {
        TestModule module{.orders = {0, 1, 0},
                          .channelCount = 4,
                          .hasLinearPeriods = round % 2 == 0,
                          .speed = 3,
                          .bpm = 255,
                          .sample = TestModule::MakeSineCycle(),
                          .volumeEnvelope = {7, {0, 0, 2, 64, 4, 32, 6, 0}, 1, 1, 3}};
        // Every cell is filled in, so each takes five bytes and can be overwritten in place. The
        // loop below covers 8 rows of 4 channels, 160 bytes, which is the first pattern.
        module.patterns.assign(2, Rows(8, "C-4 01 40 101|C-4 01 40 101|C-4 01 40 101|C-4 01 40 101"));
        std::string bytes = module.ToBytes();
        for (size_t note = 345; note < 345 + 160; note += 5) {
            // The fields are note, instrument, volume, effect and parameter. A note below 128
            // keeps the top bit clear; set, it would mark a packed cell and shift all that
            // follows.
            for (const auto& [field, range] : {std::pair{0, 128}, {1, 3}, {2, 256}, {3, 36}, {4, 256}})
                bytes[note + field] = random() % range;
        }
        // Up to 11 bytes are damaged, none in the first 60, so the signature and version stay
        // intact. Every twelfth round has none.
        for (int i = 0; i < round % 12; ++i) bytes[60 + random() % (bytes.size() - 60)] = random();

        if (open(bytes, round % 10 == 0 ? kModeAccurateLength : CHIME_MODE{}) != kOk) continue;
        ++played;
        const Channel channel = play();
        // A NaN fails this comparison as well, so it checks for finite sound and not just for
        // loudness.
        EXPECT_LE(vexil::GetRms(mix(12000)), 1) << round;
        channel.setPosition(random() % 100000, kTimeFrames);
        EXPECT_LE(vexil::GetRms(mix(2000)), 1) << round;
    }
    // Modules that are refused are skipped above; without this count the test would pass even if
    // none had played.
    EXPECT_GT(played, 100);
}

}  // namespace
}  // namespace Chime
