#include <cmath>

#include "audio/effects/LowpassDSP.h"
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
    void use(CHIME_DSP_TYPE type, std::initializer_list<std::pair<int, float>> parameters = {}) {
        ASSERT_EQ(system.createDSPByType(type, effect), kOk);
        system.getMasterChannelGroup()->addDSP(*effect);
        for (const auto& [index, value] : parameters) effect->setParameter(index, value);
    }

    /// In decibels, for the left side, once the filter has settled.
    float getResponse(float frequency) {
        const Signal tone = MakeSine(frequency, kTestSampleRate, 0.02f);
        play(tone, kModeLoop);
        mix(kTestSampleRate);
        return ToDecibels(GetRms(mix(kTestSampleRate)) / GetRms(tone));
    }

    std::unique_ptr<DSP> effect;
};

/// In seconds: the fall of the remaining energy from -10 to -40 dB, doubled.
float measureDecayTime(const Signal& tail) {
    std::vector<double> remaining(tail.size() + 1);
    for (size_t i = tail.size(); i-- > 0;) remaining[i] = remaining[i + 1] + double{tail[i]} * tail[i];
    const auto below = [&](double part) {
        return std::ranges::lower_bound(remaining, remaining[0] * part, std::greater());
    };
    return 2 * static_cast<float>(below(1e-4) - below(1e-1)) / kTestSampleRate;
}

TEST_F(EffectTest, TheLowpassIsAFourthOrderButterworthUntilItResonates) {
    use(CHIME_DSP_TYPE::kLowpass);
    for (const auto& [frequency, decibels] : {std::pair{500.0f, 0.0f}, {5000, -3.01f}, {10000, -29.26f}}) {
        EXPECT_NEAR(getResponse(frequency), decibels, 0.02f) << frequency;
    }
    effect->setParameter(LowpassDSP::kResonance, 2);
    EXPECT_NEAR(getResponse(5000), -3.01f + 12.04f, 0.02f);

    effect->setChannelMask(0b10);
    EXPECT_NEAR(getResponse(10000), 0, 0.01f);
    EXPECT_LT(GetRms(heard.right), GetRms(heard.left) / 10);
}

TEST(Lowpass, GlidesToANewCutoffWithoutDisturbingASteadySignal) {
    LowpassDSP lowpass({});
    lowpass.setParameter(LowpassDSP::kCutoff, 5000);
    lowpass.start();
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
        EXPECT_NEAR(measureDecayTime(tail), decayTime, 0.1f * decayTime);
        EXPECT_NEAR(ToDecibels(GetRms(tail) * std::sqrt(tail.size()) / 0.5f), -6, 1.5f);
        EXPECT_NE(heard.left, heard.right);
    }
}

TEST_F(EffectTest, ReverbSettingsWaitForTheNextBlockAndAnEmptyMaskDropsTheTail) {
    use(CHIME_DSP_TYPE::kSFXReverb, {{kRoom, -123.6f}});
    float room = 0;
    effect->getParameter(kRoom, room);
    EXPECT_EQ(room, -10000);
    play({0.5f});
    EXPECT_GT(GetRms(std::span(mix(8000)).last(1000)), 1e-4f);
    effect->getParameter(kRoom, room);
    EXPECT_EQ(room, -124);

    effect->setChannelMask(0);
    mix(1);
    effect->setChannelMask(kAllChannels);
    EXPECT_LT(GetRms(mix(8000)), 1e-12f);
}

TEST_F(EffectTest, TheReverbsRoomFiltersTakeAwayTheirOwnBand) {
    const std::tuple<SFXReverbDSP::Parameter, float, float> cases[] = {
        {kRoomHF, 5000, -10}, {kRoomHF, 100, 0}, {kRoomLF, 20, -20}, {kRoomLF, 5000, 0}};
    for (const auto& [filter, frequency, decibels] : cases) {
        use(CHIME_DSP_TYPE::kSFXReverb, {{kDryLevel, -10000}, {kRoom, 0}, {kDecayTime, 0.2f}});
        const float unfiltered = getResponse(frequency);
        effect->setParameter(filter, -2000);
        EXPECT_NEAR(getResponse(frequency) - unfiltered, decibels, 0.3f) << frequency;
    }
}

}  // namespace
}  // namespace Chime
