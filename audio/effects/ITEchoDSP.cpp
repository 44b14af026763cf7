/*
 * Two independent feedback lines share one buffer, the left line first and the right one behind
 * it, and serve the first two channels; further channels pass untouched. A line's length is its
 * delay: read() takes out the old sample, then stores the input plus the feedback in its place.
 * Both lengths are worked out from m_Values each time, so a delay must be settled, not gliding,
 * for the split to match the buffer.
 */
#include "audio/effects/ITEchoDSP.h"

#include <algorithm>
#include <span>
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

size_t ITEchoDSP::getBufferSize(int index, float value) const {
    const auto getLength = [&](int delay) { return getLineLength(index == delay ? value : m_Values[delay]); };
    // Lines of 24000 and 12000 samples take 36000 * 4 = 144000 bytes.
    return (getLength(kLeftDelay) + getLength(kRightDelay)) * sizeof(float);
}

void ITEchoDSP::setParameter(int index, float value) {
    if (index == kPanDelay) value = value >= 0.5f;
    // Compared before set(), which overwrites the target.
    const bool isChanged = m_Values.getTarget(index) != value;
    m_Values.set(index, value);
    if (!isChanged || (index != kLeftDelay && index != kRightDelay)) return;
    // Puts the new delay in force at once. If it glided, read() would place the start of the right
    // line differently from frame to frame of the glide.
    m_Values.settle(index);
    forget();
}

std::string ITEchoDSP::getParameterText(int index) const {
    if (index == kPanDelay) return m_Values.getTarget(index) != 0 ? "on" : "off";
    // Relies on the order of the enum: the mix and the feedback come before the delays.
    return index <= kFeedback ? vexil::Format("%.1f", m_Values.getTarget(index)) : Effect::getParameterText(index);
}

void ITEchoDSP::reset() {
    m_Positions = {};
    clearBuffer();
}

void ITEchoDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    auto* left = reinterpret_cast<float*>(m_Buffer.data());
    const std::array lines = {
        std::span(left, getLineLength(m_Values[kLeftDelay])),
        std::span(left + getLineLength(m_Values[kLeftDelay]), getLineLength(m_Values[kRightDelay]))};
    const ChannelMask changed = std::exchange(m_LastMask, mask) ^ mask;
    const int sides = std::min(channels, 2);
    // Clears a side that joins as well as one that leaves. Its position may stay where it is,
    // since the whole line is now zero.
    forEachChannel(changed, sides, [&](int side) { std::ranges::fill(lines[side], 0.0f); });

    for (uint32_t frame = 0; frame < frames; ++frame, samples += channels) {
        m_Values.advance();
        const float mix = m_Values[kWetDryMix] / 100;
        const float feedback = m_Values[kFeedback] / 100;
        forEachChannel(mask, sides, [&](int side) {
            float& stored = lines[side][m_Positions[side]];
            const float delayed = stored;
            // Stored before the output overwrites the input. At 50 percent feedback a sample of 1
            // halves on each round, and after 127 rounds it is below the smallest normal number
            // and becomes 0.
            stored = flushDenormal(samples[side] + delayed * feedback);
            samples[side] = mix * delayed + (1 - mix) * samples[side];
            if (++m_Positions[side] == lines[side].size()) m_Positions[side] = 0;
        });
    }
}

}  // namespace Chime
