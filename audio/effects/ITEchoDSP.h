#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/GlidingValues.h"

namespace Chime {

/// The echo of tracker modules: a feedback line for each of the first two channels, with a delay of its own. A new
/// delay loses the tail of both. The pan delay is kept, and has no effect.
class ITEchoDSP final : public Effect {
public:
    enum Parameter { kWetDryMix, kFeedback, kLeftDelay, kRightDelay, kPanDelay, kParameterCount };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit ITEchoDSP(const MixFormat& format) : m_Format(format) {}

    size_t getBufferSize(int index, float value) const override;
    void setParameter(int index, float value) override;
    void settle() override { m_Values.settle(); }
    float getParameter(int index) const override { return m_Values.getTarget(index); }
    std::string getParameterText(int index) const override;
    void reset() override;
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    uint32_t getLineLength(float delay) const { return std::max(m_Format.toFrames(delay), 1u); }

    MixFormat m_Format;
    GlidingValues<kParameterCount> m_Values;
    std::array<uint32_t, 2> m_Positions{};  ///< The buffer holds the left line, then the right.
    ChannelMask m_LastMask = kAllChannels;
};

}  // namespace Chime
