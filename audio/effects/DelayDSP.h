#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"

namespace Chime {

/// Delays each channel by a time of its own, up to a common maximum, and does nothing else.
class DelayDSP final : public Effect {
public:
    enum Parameter { kFirstChannelDelay = 0, kMaxDelay = kMaxEffectChannels };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit DelayDSP(const MixFormat& format) : m_Format(format) {}

    size_t getBufferSize(int index, float value) const override;
    void setParameter(int index, float value) override;
    float getParameter(int index) const override { return m_Delays[index]; }
    void settle() override { m_MayJump = true; }
    /// Lowers the delays that are above the maximum. Until then, the two may be set in either order.
    void update() override;
    void reset() override;
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    using Taps = std::array<uint32_t, kMaxEffectChannels>;

    uint32_t toNearestFrames(float milliseconds) const;
    void followDelays(uint32_t longest);

    MixFormat m_Format;
    std::array<float, kMaxDelay + 1> m_Delays{};  ///< In milliseconds.
    // New delays fade in over the old ones. In frames.
    Taps m_OldTaps{};
    Taps m_Taps{};
    GainRamp m_Fade{1};
    bool m_MayJump = true;
    uint32_t m_Position = 0;
    ChannelMask m_LastMask = kAllChannels;
};

}  // namespace Chime
