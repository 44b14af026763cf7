/*
 * Every channel in the mask runs through its own state variable filter, of which the high output
 * is kept. The tuning is shared, and is recomputed by glide() for each frame in which the settings
 * still move.
 */
#include "audio/effects/HighpassDSP.h"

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

void HighpassDSP::tune() {
    // The cutoff as a fraction of the sample rate, and the damping as the inverse of the
    // resonance: 10 gives 0.1.
    m_Tuning = {m_Current.cutoff / m_Rate, 1 / m_Current.resonance};
}

void HighpassDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    forEachChannel(~mask, channels, [&](int channel) { m_Filters[channel] = {}; });
    for (uint32_t frame = 0; frame < frames; ++frame, samples += channels) {
        if (isGliding()) glide();
        const float offset = m_DenormalGuard.next();
        forEachChannel(mask, channels, [&](int channel) {
            const double signal = m_Filters[channel].process(samples[channel] + offset, m_Tuning).high;
            // At the limit the output is silence, but the filter has still run, so its state is
            // current when the cutoff falls.
            samples[channel] = m_Current.cutoff < m_MaxCutoff ? static_cast<float>(signal) : 0;
        });
    }
}

}  // namespace Chime
