/*
 * Checks what gain each output speaker receives for 2D, 3D, two-channel, limited and reverberated
 * sound in several speaker modes. A test calls restart to reopen the system in one mode, plays
 * something, then listens through hear, which splits the interleaved output by speaker. hearGains
 * reduces that to the last sample of each speaker over the level of steady, so start-up fades must
 * have ended by then. Expected lists follow the speaker order of the output.
 */
#include "tests/audio/ChimeTest.h"

namespace Chime {
namespace {

using enum SpeakerMode;
using testing::FloatNear;
using testing::Pointwise;

class SpeakerTest : public ChimeTest {
protected:
    void restart(SpeakerMode mode) {
        // The mode is set between close and init. A failed assertion returns from this helper
        // alone, and the calling test runs on.
        system.close();
        sound.reset();
        ASSERT_EQ(system.setSpeakerMode(mode), kOk);
        system.init(kChannelCount);
    }

    /// A signal for each speaker.
    std::vector<Signal> hear(uint32_t frames) {
        std::vector<Signal> speakers(system.getSoftwareFormat().channels);
        system.getNoSoundOutput()->setTap([&](std::span<const float> samples) {
            // The index starts again at 0 for each block, so a block has to begin on a whole
            // frame.
            for (size_t i = 0; i < samples.size(); ++i) speakers[i % speakers.size()].push_back(samples[i]);
        });
        system.update();
        system.getNoSoundOutput()->advance(frames);
        // The tap refers to the local speakers, so it has to go before they do.
        system.getNoSoundOutput()->setTap({});
        return speakers;
    }

    /// What each speaker gives of `steady` after that many frames.
    Signal hearGains(uint32_t frames = 1500) {
        Signal gains;
        for (const Signal& speaker : hear(frames)) gains.push_back(speaker.back() / steady[0]);
        return gains;
    }

    const Signal steady = Signal(100, 0.5f);
};

TEST_F(SpeakerTest, ASoundComesFromTheSpeakersOnItsSideAtTheSameLoudness) {
    const CHIME_VECTOR ahead{0, 0, 1}, behind{0, 0, -1}, right{1, 0, 0};
    const float half = std::sqrt(0.5f);
    // Ahead or behind, the power is 2: two speakers at 1, or one at 2 * sqrt(0.5). Fully to a side
    // it is 1: one speaker at 1, or two at sqrt(0.5). Matrix surround marks the rear by opposite
    // signs in its two channels.
    const std::tuple<SpeakerMode, CHIME_VECTOR, Signal> cases[] = {
        {kStereo, behind, {1, 1}},
        {kMono, ahead, {1, 1}},
        {kMono, right, {1, 1}},
        {kQuad, ahead, {1, 1, 0, 0}},
        {kQuad, behind, {0, 0, 1, 1}},
        {kQuad, right, {0, half, 0, half}},
        {kSurround, ahead, {0, 0, 2 * half, 0, 0, 0}},
        {k5Point1, -right, {half, 0, 0, 0, half, 0}},
        {k7Point1, right, {0, 0, 0, 0, 0, 0, 0, 1}},
        {k7Point1, behind, {0, 0, 0, 0, 1, 1, 0, 0}},
        {kMatrixSurround, ahead, {1, 1}},
        {kMatrixSurround, behind, {1, -1}},
    };
    for (const auto& [mode, position, gains] : cases) {
        restart(mode);
        play(steady, kModeLoop | kMode3D).set3DAttributes(position, nullptr);
        EXPECT_THAT(hearGains(), Pointwise(FloatNear(1e-4f), gains)) << static_cast<int>(mode);
    }

    restart(k5Point1);
    play(steady, kModeLoop).setPan(0.5f);
    EXPECT_EQ(hearGains(), (Signal{0.5f, 1, 0, 0, 0, 0})) << "a 2D sound stays in front";
    restart(kMono);
    // Mono gives the mean of both channels, (0.5 + 0.25) / 2 = 0.375, which is 0.75 of steady.
    open(vexil::BytesOf(std::array{0.5f, 0.25f}), kModeRaw | kModeLoop,
         {.channels = 2, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcmFloat});
    play();
    EXPECT_EQ(hearGains(), (Signal{0.75f, 0.75f})) << "both sides of a recording";
    system.close();
    EXPECT_EQ(system.setSpeakerMode(SpeakerMode{8}), kInvalidSpeaker);
}

TEST_F(SpeakerTest, EffectsTheLimiterAndFadesReachTheRear) {
    restart(kQuad);
    std::unique_ptr<DSP> distortion;
    system.createDSPByType(CHIME_DSP_TYPE::kDistortion, distortion);
    system.getMasterChannelGroup()->addDSP(*distortion);
    std::vector channels{play(steady, kModeLoop | kMode3D)};
    channels[0].set3DAttributes({0, 0, -1}, nullptr);
    EXPECT_EQ(hearGains(), (Signal{0, 0, 1.5f, 1.5f}));

    distortion.reset();
    // Four sounds of 0.5 add up to 2.0. The limiter holds them at 1.0, twice the level of steady.
    for (int i = 0; i < 3; ++i) channels.emplace_back(play()).set3DAttributes({0, 0, -1}, nullptr);
    EXPECT_EQ(hearGains(), (Signal{0, 0, 2, 2})) << "full scale";
    for (const Channel& channel : channels) channel.stop();
    // Halfway through the fade the four still add up to 1.0, but 0.5 is expected: the limiter must
    // keep its reduction while they fade.
    EXPECT_THAT(hearGains(kFadeFrames / 2), Pointwise(FloatNear(0.03f), Signal{0, 0, 1, 1}));
}

TEST_F(SpeakerTest, ARoomIsHeardInFrontAndBehindAtOneLoudness) {
    float power[2];
    for (const SpeakerMode mode : {kStereo, k5Point1}) {
        restart(mode);
        std::unique_ptr<Reverb> room;
        system.createReverb(room);
        room->setProperties({.room = 0, .roomHF = 0});
        play({0.9f}, kMode3D).set3DAttributes({0, 0, -1}, nullptr);
        // The single frame of direct sound passes here, so that only the room is measured below.
        hear(1);

        const std::vector speakers = hear(10000);
        const float front = vexil::GetRms(speakers[0]);
        EXPECT_GT(front, 1e-4f);
        // In 5.1 the rear left repeats the front left, so the left side has twice the power of its
        // front speaker.
        power[mode == k5Point1] = front * front * (mode == k5Point1 ? 2 : 1);
        // Stereo has no speakers 3 and 4 to look at.
        if (mode == kStereo) continue;
        EXPECT_EQ(speakers[4], speakers[0]);
        EXPECT_EQ(vexil::FindEnd(speakers[3]), 0u);
    }
    EXPECT_NEAR(power[1] / power[0], 1, 0.01f);
}

}  // namespace
}  // namespace Chime
