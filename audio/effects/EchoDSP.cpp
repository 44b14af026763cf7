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

int EchoDSP::countChannels(float maxChannels) const {
    return maxChannels < 1 ? m_Format.channels : static_cast<int>(maxChannels);
}

size_t EchoDSP::getBufferSize(int index, float value) const {
    std::array values = m_Values;
    values[index] = value;
    return Ring::getSize(std::max(m_Format.toFrames(values[kDelay]), 1u), countChannels(values[kMaxChannels]));
}

void EchoDSP::setParameter(int index, float value) {
    const auto getShape = [&] { return std::pair(m_Values[kDelay], countChannels(m_Values[kMaxChannels])); };
    const std::pair oldShape = getShape();
    m_Values[index] = index == kMaxChannels ? std::floor(value) : value;
    if (getShape() != oldShape) reset();
}

std::string EchoDSP::getParameterText(int index) const {
    if (index == kDelay) return Effect::getParameterText(index);
    return index == kMaxChannels ? vexil::Format("%.0f", m_Values[index])
                                 : vexil::Format("%.1f", m_Values[index] * 100);
}

void EchoDSP::reset() {
    m_Position = 0;
    clearBuffer();
}

void EchoDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    const int lineChannels = countChannels(m_Values[kMaxChannels]);
    const Ring ring(m_Buffer, lineChannels);
    ring.followMask(m_LastMask, mask);
    if (mask == 0 || channels > lineChannels) return;

    for (uint32_t frame = 0; frame < frames; ++frame, samples += channels, m_Position = ring.next(m_Position)) {
        forEachChannel(mask, channels, [&](int channel) {
            const float input = samples[channel];
            const float delayed = ring[m_Position][channel] * (1 / kPcm16Scale);
            samples[channel] = delayed * m_Values[kWet] + input * m_Values[kDry];
            ring[m_Position][channel] = clampToPcm16((input + delayed * m_Values[kDecay]) * kPcm16Scale);
        });
    }
}

}  // namespace Chime
