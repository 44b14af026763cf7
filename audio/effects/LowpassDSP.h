#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/DenormalGuard.h"
#include "audio/effects/FilterTuning.h"

namespace Chime {

/// A resonant four-pole lowpass: at a resonance of 1, a Butterworth filter.
class LowpassDSP final : public Effect {
public:
    enum Parameter { kCutoff, kResonance };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit LowpassDSP(const MixFormat& format);

    void setParameter(int index, float value) override;
    float getParameter(int index) const override { return index == kCutoff ? m_Target.cutoff : m_Target.resonance; }
    void start() override;
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

    bool isGliding() const { return m_Current != m_Target; }

private:
    static constexpr int kSectionCount = 2;

    /// Two poles, and two zeros at half the sample rate.
    struct Section {
        double gain = 1;
        double feedback1 = 0;
        double feedback2 = 0;
    };

    /// The last two inner values of a section.
    using History = std::array<double, 2>;

    void glide();
    void computeCoefficients();
    void filterFrame(float* frame, int channels, ChannelMask mask);

    float m_Rate;
    float m_MaxCutoff;  ///< At this cutoff the signal passes untouched.
    FilterTuning m_Current;
    FilterTuning m_Target;
    std::array<Section, kSectionCount> m_Sections;
    std::array<std::array<History, kSectionCount>, kMaxEffectChannels> m_History{};
    DenormalGuard m_DenormalGuard;
};

}  // namespace Chime
