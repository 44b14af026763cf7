/*
 * A ring of 16-bit frames serves as the echo line, and its whole length is the delay. read() takes
 * the oldest frame out of a slot, mixes it into the output, and stores the input plus the decayed
 * echo in the same slot. Decay and the two mix levels glide, whereas delay and channel count take
 * effect at once, because they shape the buffer.
 */
#include "audio/effects/EchoDSP.h"

#include <cmath>
#include <utility>

#include "audio/effects/FrameRing.h"
#include "base/text/Strings.h"

namespace Chime {
namespace {

constexpr ParameterDescription kEchoParameters[] = {
    {"Delay", "ms", 1, 5000, 500, "Echo delay in ms.  10  to 5000.  Default = 500."},
    {"Decay", "%", 0, 1, 0.5f, "Echo decay per delay.  0 to 1.  1.0 = No decay, 0.0 = total decay.  Default = 0.5."},
    {"Max channels", "channels", 0, 16, 0,
     "Maximum channels supported.  0 to 16.  0 = same as Chime's default output polyphony, 1 = mono, 2 = stereo etc.  "
     "Default = 0.  It is suggested to leave at 0!"},
    {"Drymix", "%", 0, 1, 1, "Volume of original signal to pass to output.  0.0 to 1.0. Default = 1.0."},
    {"Wetmix", "%", 0, 1, 1, "Volume of echo delay signal to pass to output.  0.0 to 1.0. Default = 1.0."},
};

using Ring = FrameRing<int16_t>;

}  // namespace

CHIME_DSP_PLUGIN_DESC EchoDSP::getDescription() {
    return {
        .name = "Chime Echo", .type = CHIME_DSP_TYPE::kEcho, .parameters = kEchoParameters, .create = create<EchoDSP>};
}

std::pair<uint32_t, int> EchoDSP::getShape(float delay, float maxChannels) const {
    // At least one frame, so that the ring has a slot even for the shortest delay. A channel count
    // below 1 stands for that of the mix format.
    return {std::max(m_Format.toFrames(delay), 1u),
            maxChannels < 1 ? m_Format.channels : static_cast<int>(maxChannels)};
}

size_t EchoDSP::getBufferSize(int index, float value) const {
    const auto [frames, channels] =
        getShape(index == kDelay ? value : m_Values[kDelay], index == kMaxChannels ? value : m_Values[kMaxChannels]);
    return Ring::getSize(frames, channels);
}

void EchoDSP::setParameter(int index, float value) {
    m_Values.set(index, index == kMaxChannels ? std::floor(value) : value);
    if (index != kDelay && index != kMaxChannels) return;
    // Taken before settle(index), while m_Values still holds the old setting. A new delay that
    // comes to the same number of frames therefore keeps the tail.
    const std::pair oldShape = getShape(m_Values[kDelay], m_Values[kMaxChannels]);
    m_Values.settle(index);
    if (getShape(m_Values[kDelay], m_Values[kMaxChannels]) != oldShape) forget();
}

std::string EchoDSP::getParameterText(int index) const {
    if (index == kDelay) return Effect::getParameterText(index);
    // The mix levels and the decay are shown in percent: 0.5 gives "50.0".
    return index == kMaxChannels ? vexil::Format("%.0f", m_Values.getTarget(index))
                                 : vexil::Format("%.1f", m_Values.getTarget(index) * 100);
}

void EchoDSP::reset() {
    m_Position = 0;
    clearBuffer();
}

void EchoDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    const int lineChannels = getShape(m_Values[kDelay], m_Values[kMaxChannels]).second;
    const Ring ring(m_Buffer, lineChannels);
    ring.followMask(m_LastMask, mask);
    // Comes after followMask(), so that a change of mask clears its channels even when nothing is
    // processed.
    if (mask == 0 || channels > lineChannels) return;

    for (uint32_t frame = 0; frame < frames; ++frame, samples += channels, m_Position = ring.next(m_Position)) {
        m_Values.advance();
        forEachChannel(mask, channels, [&](int channel) {
            const float input = samples[channel];
            const float delayed = ring[m_Position][channel] * (1 / kPcm16Scale);
            samples[channel] = delayed * m_Values[kWet] + input * m_Values[kDry];
            // Clamping makes a loud feedback sum saturate instead of wrapping round. The cast
            // drops the fraction, so at a decay of 0.5 a stored 1 becomes 0 on the next round.
            ring[m_Position][channel] = clampToPcm16((input + delayed * m_Values[kDecay]) * kPcm16Scale);
        });
    }
}

}  // namespace Chime
