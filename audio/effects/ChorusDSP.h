#pragma once

#include "audio/core/mixing/DSP.h"
#include "audio/effects/GlidingValues.h"

namespace Chime {

/// Three taps on a 16-bit delay line, swung about by one slow oscillator, a quarter of a turn apart.
class ChorusDSP final : public Effect {
public:
    enum Parameter { kDry, kTap1, kTap2, kTap3, kDelay, kRate, kDepth, kFeedback, kParameterCount };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit ChorusDSP(const MixFormat& format) : m_Format(format) {}

    size_t getBufferSize(int index, float value) const override;
    void setParameter(int index, float value) override;
    void settle() override;
    float getParameter(int index) const override { return m_Values.getTarget(index); }
    void reset() override;
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    MixFormat m_Format;
    GlidingValues<kParameterCount> m_Values;
    float m_Depth = 0;  ///< Follows its value more slowly, since a tap that moves changes the pitch.
    uint32_t m_Position = 0;
    double m_Phase = 0;  ///< In turns, from 0 to 1.
    ChannelMask m_LastMask = kAllChannels;
};

}  // namespace Chime
