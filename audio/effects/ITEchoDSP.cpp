#include "audio/effects/ITEchoDSP.h"

#include <algorithm>
#include <utility>

#include "audio/effects/DenormalGuard.h"
#include "base/text/Strings.h"

namespace Chime {
namespace {

constexpr ParameterDescription kITEchoParameters[] = {
    {"WetDryMix", "", 0, 100, 50,
     "Ratio of wet (processed) signal to dry (unprocessed) signal. Must be in the range from 0.0 through 100.0 (all "
     "wet). The default value is 50."},
    {"Feedback", "%", 0, 100, 50,
     "Percentage of output fed back into input, in the range from 0.0 through 100.0. The default value is 50."},
    {"LeftDelay", "ms", 1, 2000, 500,
     "Delay for left channel, in milliseconds, in the range from 1.0 through 2000.0. The default value is 500 ms."},
    {"RightDelay", "ms", 1, 2000, 500,
     "Delay for right channel, in milliseconds, in the range from 1.0 through 2000.0. The default value is 500 ms."},
    {"PanDelay", "", 0, 1, 0,
     "Value that specifies whether to swap left and right delays with each successive echo. The default value is zero, "
     "meaning no swap. Possible values are defined as 0.0 (equivalent to FALSE) and 1.0 (equivalent to TRUE)."},
};

}  // namespace

CHIME_DSP_PLUGIN_DESC ITEchoDSP::getDescription() {
    return {.name = "Chime IT Echo",
            .type = CHIME_DSP_TYPE::kITEcho,
            .parameters = kITEchoParameters,
            .create = create<ITEchoDSP>};
}

uint32_t ITEchoDSP::getLineLength(const Values& values, int side) const {
    return std::max(m_Format.toFrames(values[kLeftDelay + side]), 1u);
}

size_t ITEchoDSP::getBufferSize(int index, float value) const {
    Values values = m_Values;
    values[index] = value;
    return (getLineLength(values, 0) + getLineLength(values, 1)) * sizeof(float);
}

void ITEchoDSP::setParameter(int index, float value) {
    if (index == kPanDelay) value = value >= 0.5f;
    if (std::exchange(m_Values[index], value) != value && (index == kLeftDelay || index == kRightDelay)) reset();
}

std::string ITEchoDSP::getParameterText(int index) const {
    if (index == kPanDelay) return m_Values[index] != 0 ? "on" : "off";
    return index <= kFeedback ? vexil::Format("%.1f", m_Values[index]) : Effect::getParameterText(index);
}

void ITEchoDSP::reset() {
    m_Positions = {};
    clearBuffer();
}

void ITEchoDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    const float mix = m_Values[kWetDryMix] / 100;
    const float feedback = m_Values[kFeedback] / 100;
    const ChannelMask changed = std::exchange(m_LastMask, mask) ^ mask;

    auto* line = reinterpret_cast<float*>(m_Buffer.data());
    for (int side = 0; side < std::min(channels, 2); line += getLineLength(m_Values, side++)) {
        const uint32_t length = getLineLength(m_Values, side);
        if (hasChannel(changed, side)) std::fill_n(line, length, 0.0f);
        if (!hasChannel(mask, side)) continue;

        uint32_t& position = m_Positions[side];
        for (uint32_t frame = 0; frame < frames; ++frame) {
            float& sample = samples[frame * channels + side];
            const float delayed = line[position];
            line[position] = flushDenormal(sample + delayed * feedback);
            sample = mix * delayed + (1 - mix) * sample;
            if (++position == length) position = 0;
        }
    }
}

}  // namespace Chime
