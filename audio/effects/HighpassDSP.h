#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/DenormalGuard.h"
#include "audio/effects/FilterTuning.h"
#include "audio/effects/StateVariableFilter.h"

namespace Chime {

/// A resonant two-pole highpass.
class HighpassDSP final : public Effect {
public:
    enum Parameter { kCutoff, kResonance };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit HighpassDSP(const MixFormat& format);

    void setParameter(int index, float value) override;
    float getParameter(int index) const override { return index == kCutoff ? m_Target.cutoff : m_Target.resonance; }
    void settle() override;
    void reset() override { m_Filters = {}; }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    void tune();

    float m_Rate;
    float m_MaxCutoff;  ///< At this cutoff nothing passes.
    FilterTuning m_Current;
    FilterTuning m_Target;
    StateVariableFilter::Tuning m_Tuning;
    std::array<StateVariableFilter, kMaxEffectChannels> m_Filters{};
    DenormalGuard m_DenormalGuard;
};

}  // namespace Chime
