/*
 * Two smoothing stages per channel each move a fraction of the way towards their input in every
 * frame. That fraction is computed from the cutoff once, in setParameter(), and it is the fraction
 * that glides, not the cutoff, which spares read() the formula.
 */
#include "audio/effects/LowpassSimpleDSP.h"

#include "base/math/Scalar.h"

namespace Chime {
namespace {

constexpr float kMaxCutoff = 22000;

constexpr ParameterDescription kLowpassSimpleParameters[] = {
    {"Cutoff freq", "hz", 10, kMaxCutoff, 5000, "Lowpass cutoff frequency in hz.  1.0 to 22000.0.  Default = 5000.0"},
};

float getCoefficient(float cutoff, float rate) {
    if (cutoff >= kMaxCutoff) return 1;
    // The formula of an RC circuit never reaches 1, so from where it gives 2/3 a straight line takes over.
    const float knee = rate / vexil::kPi;
    // At 48000 Hz the knee lies near 15279 Hz, and a cutoff halfway from there to 22000 gives
    // about 0.833. At 96000 Hz the knee is beyond 22000, so this line is not reached.
    if (cutoff > knee) return vexil::Lerp(2.0f / 3, 1, (cutoff - knee) / (kMaxCutoff - knee));
    const float angularCutoff = 2 * vexil::kPi * cutoff;
    return angularCutoff / (rate + angularCutoff);
}

}  // namespace

CHIME_DSP_PLUGIN_DESC LowpassSimpleDSP::getDescription() {
    return {.name = "Chime Lowpass Simple",
            .type = CHIME_DSP_TYPE::kLowpassSimple,
            .parameters = kLowpassSimpleParameters,
            .create = create<LowpassSimpleDSP>};
}

void LowpassSimpleDSP::setParameter(int, float value) {
    m_Cutoff = value;
    m_Coefficient.set(0, getCoefficient(value, m_Rate));
}

void LowpassSimpleDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    forEachChannel(~mask, channels, [&](int channel) { m_History[channel] = {}; });
    // Both must be 1: a present value of 1 with a lower target still has a glide ahead.
    if ((m_Coefficient[0] == 1 && m_Coefficient.getTarget(0) == 1) || mask == 0) return;
    for (float* frame = samples; frame != samples + frames * channels; frame += channels) {
        m_Coefficient.advance();
        const float coefficient = m_Coefficient[0];
        const float offset = m_DenormalGuard.next();
        for (int channel = 0; channel < channels; ++channel) {
            if (!(mask >> channel & 1)) continue;
            auto& [first, second] = m_History[channel];
            first = vexil::Lerp(first, frame[channel] + offset, coefficient);
            // With a coefficient of 0.4, a step from 0 to 1 gives 0.4 in the first stage and 0.16
            // at the output.
            frame[channel] = second = vexil::Lerp(second, first, coefficient);
        }
    }
}

}  // namespace Chime
