#pragma once

#include "audio/core/mixing/DSP.h"
#include "audio/effects/GlidingValues.h"

namespace Chime {

/// A feedback echo on a 16-bit delay line. A new delay or number of channels loses the tail.
class EchoDSP final : public Effect {
public:
    enum Parameter { kDelay, kDecay, kMaxChannels, kDry, kWet, kParameterCount };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit EchoDSP(const MixFormat& format) : m_Format(format) {}

    size_t getBufferSize(int index, float value) const override;
    void setParameter(int index, float value) override;
    void settle() override { m_Values.settle(); }
    float getParameter(int index) const override { return m_Values.getTarget(index); }
    std::string getParameterText(int index) const override;
    void reset() override;
    /// A signal with more channels than the line has passes untouched.
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    /// The length of the line, and its channels.
    std::pair<uint32_t, int> getShape(float delay, float maxChannels) const;

    MixFormat m_Format;
    GlidingValues<kParameterCount> m_Values;
    uint32_t m_Position = 0;
    ChannelMask m_LastMask = kAllChannels;
};

}  // namespace Chime
