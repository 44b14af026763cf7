#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/DenormalGuard.h"
#include "audio/effects/FilterTuning.h"
#include "audio/effects/StateVariableFilter.h"

namespace Chime {

/// A resonant four-pole lowpass: at a resonance of 1, a Butterworth filter.
class LowpassDSP final : public Effect {
public:
    enum Parameter { kCutoff, kResonance };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit LowpassDSP(const MixFormat& format);

    void setParameter(int index, float value) override;
    float getParameter(int index) const override { return index == kCutoff ? m_Target.cutoff : m_Target.resonance; }
    void settle() override;
    void reset() override { m_Filters = {}; }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

    bool isGliding() const { return m_Current != m_Target; }

private:
    static constexpr int kSectionCount = 2;

    void tune();

    float m_Rate;
    float m_MaxCutoff;  ///< At this cutoff the signal passes untouched.
    FilterTuning m_Current;
    FilterTuning m_Target;
    std::array<StateVariableFilter::Tuning, kSectionCount> m_Tunings{};
    std::array<std::array<StateVariableFilter, kSectionCount>, kMaxEffectChannels> m_Filters{};
    DenormalGuard m_DenormalGuard;
};

}  // namespace Chime
