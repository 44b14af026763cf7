#include "audio/effects/LowpassDSP.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Chime {
namespace {

constexpr ParameterDescription kLowpassParameters[] = {
    {"Cutoff freq", "hz", 10, 22000, 5000,
     "Lowpass cutoff frequency in hz.   1.0 to output 22000.0.  Default = 5000.0."},
    {"Resonance", "", 1, 10, 1, "Lowpass resonance Q value. 1.0 to 10.0.  Default = 1.0."},
};

/// The d of each analog section 1 / (s² + d s + 1): 2 cos(3π/8) and 2 cos(π/8).
constexpr double kButterworthDamping[] = {0.765367, 1.847759};

}  // namespace

CHIME_DSP_PLUGIN_DESC LowpassDSP::getDescription() {
    return {.name = "Chime Lowpass",
            .type = CHIME_DSP_TYPE::kLowpass,
            .parameters = kLowpassParameters,
            .create = create<LowpassDSP>};
}

LowpassDSP::LowpassDSP(const MixFormat& format)
    : m_Rate(static_cast<float>(format.rate)), m_MaxCutoff(m_Rate / 2 - 10) {}

void LowpassDSP::setParameter(int index, float value) {
    if (index == kCutoff) m_Target.cutoff = std::min(value, m_MaxCutoff);
    if (index == kResonance) m_Target.resonance = value;
}

void LowpassDSP::start() {
    m_Current = m_Target;
    computeCoefficients();
}

void LowpassDSP::computeCoefficients() {
    // The bilinear transform, prewarped so that the cutoff stays in place: s = k (1 - 1/z) / (1 + 1/z).
    const double k = 1 / std::tan(std::numbers::pi * m_Current.cutoff / m_Rate);
    for (int index = 0; index < kSectionCount; ++index) {
        const double damping = kButterworthDamping[index] / m_Current.resonance;
        const double gain = 1 / (k * k + damping * k + 1);
        m_Sections[index] = {gain, (2 - 2 * k * k) * gain, (k * k - damping * k + 1) * gain};
    }
}

void LowpassDSP::glide() {
    const double oldGain = m_Sections[1].gain;
    m_Current.glideTowards(m_Target);
    computeCoefficients();

    // The first section carries the signal scaled by the second's gain, so its memory must follow that gain.
    for (auto& sections : m_History) {
        for (double& value : sections[0]) value *= m_Sections[1].gain / oldGain;
    }
}

void LowpassDSP::filterFrame(float* frame, int channels, ChannelMask mask) {
    const float offset = m_DenormalGuard.next();
    const double gain = m_Sections[0].gain * m_Sections[1].gain;
    for (int channel = 0; channel < channels; ++channel) {
        if (!hasChannel(mask, channel)) continue;
        double signal = (frame[channel] + offset) * gain;
        for (int index = 0; index < kSectionCount; ++index) {
            const Section& section = m_Sections[index];
            History& history = m_History[channel][index];
            const double inner = signal - history[0] * section.feedback1 - history[1] * section.feedback2;
            signal = inner + 2 * history[0] + history[1];
            history = {inner, history[0]};
        }
        frame[channel] = static_cast<float>(signal);
    }
}

void LowpassDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    for (uint32_t frame = 0; frame < frames; ++frame) {
        if (isGliding()) {
            glide();
        } else if (mask == 0 || m_Current.cutoff >= m_MaxCutoff) {
            return;
        }
        filterFrame(samples + frame * channels, channels, mask);
    }
}

}  // namespace Chime
