#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/DenormalGuard.h"
#include "audio/effects/GlidingValues.h"

namespace Chime {

/// Two one-pole lowpasses in a row: gentler and cheaper than `LowpassDSP`.
class LowpassSimpleDSP final : public Effect {
public:
    enum Parameter { kCutoff };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit LowpassSimpleDSP(const MixFormat& format) : m_Rate(static_cast<float>(format.rate)) {}

    void setParameter(int index, float value) override;
    void settle() override { m_Coefficient.settle(); }
    float getParameter(int) const override { return m_Cutoff; }
    void reset() override { m_History = {}; }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    float m_Rate;
    float m_Cutoff = 0;              ///< In hertz.
    GlidingValues<1> m_Coefficient;  ///< How far each stage moves towards its input in one frame.
    std::array<std::array<float, 2>, kMaxEffectChannels> m_History{};
    DenormalGuard m_DenormalGuard;
};

}  // namespace Chime
