#include "audio/effects/HighpassDSP.h"

#include <cmath>
#include <numbers>

namespace Chime {
namespace {

constexpr ParameterDescription kHighpassParameters[] = {
    {"Cutoff freq", "hz", 10, 22000, 5000, "Highpass cutoff frequency in hz.   10.0 to 22000.0.  Default = 5000.0."},
    {"Resonance", "", 1, 10, 1, "Highpass resonance Q value. 1.0 to 10.0.  Default = 1.0."},
};

}  // namespace

CHIME_DSP_PLUGIN_DESC HighpassDSP::getDescription() {
    return {.name = "Chime Highpass",
            .type = CHIME_DSP_TYPE::kHighpass,
            .parameters = kHighpassParameters,
            .create = create<HighpassDSP>};
}

HighpassDSP::HighpassDSP(const MixFormat& format)
    : m_Rate(static_cast<float>(format.rate)), m_MaxCutoff(m_Rate / 2 - 10) {}

void HighpassDSP::setParameter(int index, float value) {
    if (index == kCutoff) m_Target.cutoff = std::min(value, m_MaxCutoff);
    if (index == kResonance) m_Target.resonance = value;
}

void HighpassDSP::start() {
    m_Current = m_Target;
    computeCoefficients();
}

void HighpassDSP::computeCoefficients() {
    const double angle = 2 * std::numbers::pi * m_Current.cutoff / m_Rate;
    const double alpha = std::sin(angle) / (2 * m_Current.resonance);
    m_Gain = (1 + std::cos(angle)) / 2 / (1 + alpha);
    m_Feedback1 = -2 * std::cos(angle) / (1 + alpha);
    m_Feedback2 = (1 - alpha) / (1 + alpha);
}

void HighpassDSP::filterFrame(float* frame, int channels, ChannelMask mask) {
    const float offset = m_DenormalGuard.next();
    forEachChannel(mask, channels, [&](int channel) {
        const auto [x1, x2, y1, y2] = m_History[channel];
        const double x = frame[channel] + offset;
        const double y = m_Gain * (x - 2 * x1 + x2) - m_Feedback1 * y1 - m_Feedback2 * y2;
        m_History[channel] = {x, x1, y, y1};
        frame[channel] = static_cast<float>(y);
    });
}

void HighpassDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    for (uint32_t frame = 0; frame < frames; ++frame, samples += channels) {
        if (m_Current != m_Target) {
            m_Current.glideTowards(m_Target);
            computeCoefficients();
        }
        if (m_Current.cutoff < m_MaxCutoff) {
            filterFrame(samples, channels, mask);
        } else {
            forEachChannel(mask, channels, [&](int channel) { samples[channel] = 0, m_History[channel] = {}; });
        }
    }
}

}  // namespace Chime
