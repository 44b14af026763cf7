/*
 * Two second-order sections in a row give the four poles, each channel having its own pair of
 * states. tune() fits both sections to the gliding cutoff and resonance, and read() feeds the low
 * output of the first into the second.
 */
#include "audio/effects/LowpassDSP.h"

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

void LowpassDSP::tune() {
    // A higher resonance lowers the damping of both sections alike: at 2 they get about 0.383 and
    // 0.924.
    for (int section = 0; section < kSectionCount; ++section)
        m_Tunings[section] = {m_Current.cutoff / m_Rate, kButterworthDamping[section] / m_Current.resonance};
}

void LowpassDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    forEachChannel(~mask, channels, [&](int channel) { m_Filters[channel] = {}; });
    for (uint32_t frame = 0; frame < frames; ++frame, samples += channels) {
        if (isGliding()) {
            glide();
        } else if (mask == 0 || m_Current.cutoff >= m_MaxCutoff) {
            // With nothing left to glide, an empty mask or a fully open filter leaves the
            // remaining samples as they are. While the settings move the loop goes on, so that
            // they arrive even with an empty mask.
            return;
        }
        const float offset = m_DenormalGuard.next();
        forEachChannel(mask, channels, [&](int channel) {
            double signal = samples[channel] + offset;
            for (int section = 0; section < kSectionCount; ++section)
                signal = m_Filters[channel][section].process(signal, m_Tunings[section]).low;
            samples[channel] = static_cast<float>(signal);
        });
    }
}

}  // namespace Chime
