/*
 * Translates room properties into the coefficients and delays of an `ASfxDsp`, which then does the
 * work on the samples. New values wait in `m_Staged` until `update` moves them to `m_Current` and
 * derives everything again. The order there matters: the decay depends on the line lengths that
 * the shape sets, and the levels depend on the pass gains that the decay sets.
 */
#include "audio/effects/SFXReverbDSP.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "base/math/Scalar.h"
#include "base/text/Strings.h"

namespace Chime {
namespace {

using vexil::kPi;
using vexil::Sqr;

// The rows must stand in the order of `Parameter`. The assertion below compares only the counts,
// so it would not notice two rows swapped.
constexpr ParameterDescription kSFXReverbParameters[] = {
    {"Dry Level", "mB", -10000, 0, 0, "Dry Level"},
    {"Room", "mB", -10000, 0, -10000, "Room"},
    {"Room HF", "mB", -10000, 0, 0, "Room HF"},
    {"Room Rolloff", "", 0, 10, 0, "Room Rolloff Factor"},
    {"Decay Time", "s", 0.1f, 20, 1, "Decay Time"},
    {"Decay HF Ratio", "", 0.1f, 2, 0.5f, "Decay HF Ratio"},
    {"Reflections", "mB", -10000, 1000, -10000, "Reflections"},
    {"Reflect Delay", "", 0, 0.3f, 0.02f, "Reflections Delay"},
    {"Reverb", "mB", -10000, 2000, 0, "Reverb"},
    {"Reverb Delay", "s", 0, 0.1f, 0.04f, "Reverb Delay"},
    {"Diffusion", "%", 0, 100, 100, "Diffusion"},
    {"Density", "%", 0, 100, 100, "Density"},
    {"HF Reference", "Hz", 20, 20000, 5000, "HF Reference"},
    {"Room LF", "mB", -10000, 0, 0, "Room LF"},
    {"LF Reference", "Hz", 20, 1000, 250, "LF Reference"},
};
static_assert(std::size(kSFXReverbParameters) == SFXReverbDSP::kParameterCount);

constexpr float kDecayMillibels = -6000;
constexpr float kLongestLineBase = 0.061f;  // In seconds.
/// 1 / √8: keeps the energy of a sum over the eight lines.
constexpr float kLineWeight = 0.35355338f;

bool isWholeNumber(int index) {
    using enum SFXReverbDSP::Parameter;
    return index == kRoom || index == kRoomHF || index == kReflections || index == kReverb || index == kRoomLF;
}

// A millibel is a hundredth of a decibel, so -2000 gives 0.1 and -6000 gives 0.001.
float toGain(float millibels) {
    return std::pow(10.0f, millibels / 2000);
}

/// The pole of the one-pole lowpass that has `gain` at `frequency`.
float Calculate1stOrderLowpassCoeff(float gain, float frequency, float rate) {
    // A gain of 1 needs no filter, and would make `d` below 0, by which the last step divides.
    if (gain >= 1) return 0;
    const double power = double{gain} * gain;
    const double d = power - 1;
    // The pole p solves d·p² + c·p + d = 0. The roots are each other's inverses, and the one taken
    // lies below 1, as a stable filter needs. A gain of 0.5 at a quarter of the rate gives d =
    // -0.75, c = 2 and a pole of about 0.45.
    const double c = 2 * (1 - std::cos(2 * std::numbers::pi * frequency / rate) * power);
    return static_cast<float>(std::clamp((std::sqrt(std::max(c * c - 4 * d * d, 0.0)) - c) / (2 * d), 0.0, 0.99));
}

/// A second-order Butterworth shelf that lowers what lies below `frequency`.
std::array<float, 5> getLowShelf(float millibels, float frequency, float rate) {
    constexpr float kRoot2 = std::numbers::sqrt2_v<float>;
    const float e = std::tan(kPi * frequency / rate);
    // Dividing by the root of the gain makes the response at 0 Hz (e / a)², which is the full
    // gain, while the top stays at 1. At 0 mB `a` equals `e` and the filter changes nothing.
    const float a = e / toGain(millibels / 2);
    const float n = 1 / (1 + (a + kRoot2) * a);
    // Three feedforward terms, then the two feedback terms with their signs already turned.
    return {(1 + e * (e + kRoot2)) * n, 2 * (e * e - 1) * n, (1 + e * (e - kRoot2)) * n, -2 * (a * a - 1) * n,
            -(1 + (a - kRoot2) * a) * n};
}

}  // namespace

CHIME_DSP_PLUGIN_DESC SFXReverbDSP::getDescription() {
    return {.name = "SFX Reverb",
            .type = CHIME_DSP_TYPE::kSFXReverb,
            .parameters = kSFXReverbParameters,
            .create = create<SFXReverbDSP>};
}

void SFXReverbDSP::setParameter(int index, float value) {
    m_Staged[index] = isWholeNumber(index) ? std::round(value) : value;
    // The dry level is written to both arrays, so it applies at once, and a change to it alone
    // does not make `update` derive the rest again.
    if (index == kDryLevel) m_Current[index] = value;
}

std::string SFXReverbDSP::getParameterText(int index) const {
    const float value = m_Current[index];
    return isWholeNumber(index) ? vexil::Format("%d", static_cast<int>(value)) : vexil::Format("%f", value);
}

void SFXReverbDSP::update() {
    // `exchange` answers the old values, so this takes over the staged ones and stops if nothing
    // differs.
    if (std::exchange(m_Current, m_Staged) == m_Staged) return;
    applyRoomFilters();
    applyShape();
    applyDecay();
    applyLevels();
}

void SFXReverbDSP::applyRoomFilters() {
    const float gainHF = toGain(m_Current[kRoomHF] / 2);
    m_Core.coefficients.roomHF = 1 - Calculate1stOrderLowpassCoeff(gainHF, m_Current[kHFReference], m_Rate);
    m_Core.coefficients.lowShelf = getLowShelf(m_Current[kRoomLF], m_Current[kLFReference], m_Rate);
}

void SFXReverbDSP::applyShape() {
    m_Core.SetReflectionsDelay(m_Current[kReflectionsDelay]);
    // The late part is timed from the direct sound: with the default delays it starts after 0.02 +
    // 0.04 = 0.06 s.
    m_Core.SetLateDelays(m_Current[kReflectionsDelay] + m_Current[kReverbDelay]);
    // The cube keeps the lines short over most of the range: a density of 0 gives 6.1 ms, 50 about
    // 13 ms and 100 the full 61 ms.
    m_Core.SetLineLengths(kLongestLineBase * vexil::Lerp(0.1f, 1, std::pow(m_Current[kDensity] / 100, 3.0f)));

    // Full diffusion is an angle of 45 degrees, which gives a `diffusion` of 1 and an
    // `allPassGain` of about 0.35. None gives 0 and 1.
    const float angle = m_Current[kDiffusion] / 100 * kPi / 4;
    m_Core.coefficients.diffusion = std::tan(angle);
    m_Core.coefficients.allPassGain = std::pow(std::cos(angle), 3.0f);
}

void SFXReverbDSP::applyDecay() {
    for (int line = 0; line < ASfxDsp::kLineCount; ++line) {
        // What one pass through this line must lose, in millibels. A line of 0.05 s with a decay
        // time of 1 s loses 300, a gain of about 0.71, so lines of different lengths fade at the
        // same pace.
        const float loss = kDecayMillibels * m_Core.GetLineLength(line) / m_Current[kDecayTime];
        // Only the loss beyond that of the whole band: a ratio of 0.5 doubles 300 to 600 and
        // leaves 300 to the lowpass. A ratio above 1 gives a gain above 1, for which the lowpass
        // does nothing.
        const float extraGainHF = toGain(loss / m_Current[kDecayHFRatio] - loss);
        m_Core.coefficients.passGains[line] = toGain(loss);
        m_Core.coefficients.damping[line] =
            1 - Calculate1stOrderLowpassCoeff(extraGainHF, m_Current[kHFReference], m_Rate);
    }
}

void SFXReverbDSP::applyLevels() {
    // All passes through the network add up to 1 / (1 - m) times the energy of the first, where m is what one keeps.
    float kept = 0;
    for (const float gain : m_Core.coefficients.passGains) kept += Sqr(gain) / ASfxDsp::kLineCount;

    const float room = m_Current[kRoom];
    m_Core.coefficients.reflectionsGain = toGain(room + m_Current[kReflections]) * kLineWeight;
    // Undoes that sum, so that a longer decay does not make the tail louder. If 0.75 is kept, the
    // energy grows fourfold and the root of 0.25 halves the amplitude.
    m_Core.coefficients.reverbGain = toGain(room + m_Current[kReverb]) * std::sqrt(1 - kept) * kLineWeight;
}

void SFXReverbDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    // The first block with an empty mask clears the core, so that an old tail does not sound when
    // the mask comes back. Later ones do nothing, and the samples stay untouched.
    const bool hadTail = std::exchange(m_HasTail, mask != 0);
    if (mask != 0) {
        m_Core.coefficients.dryGain = toGain(m_Current[kDryLevel]);
        m_Core.Process(samples, frames, channels, mask);
    } else if (hadTail) {
        reset();
    }
}

}  // namespace Chime
