#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/DenormalGuard.h"
#include "audio/effects/FilterTuning.h"

namespace Chime {

/// A resonant two-pole highpass.
class HighpassDSP final : public Effect {
public:
    enum Parameter { kCutoff, kResonance };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit HighpassDSP(const MixFormat& format);

    void setParameter(int index, float value) override;
    float getParameter(int index) const override { return index == kCutoff ? m_Target.cutoff : m_Target.resonance; }
    void start() override;
    void reset() override { m_History = {}; }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    /// The last two inputs and outputs of a channel. Floats would not hold a low cutoff's poles in place.
    struct History {
        double x1, x2, y1, y2;
    };

    void computeCoefficients();
    void filterFrame(float* frame, int channels, ChannelMask mask);

    float m_Rate;
    float m_MaxCutoff;  ///< At this cutoff nothing passes.
    FilterTuning m_Current;
    FilterTuning m_Target;
    double m_Gain = 1;
    double m_Feedback1 = 0;
    double m_Feedback2 = 0;
    std::array<History, kMaxEffectChannels> m_History{};
    DenormalGuard m_DenormalGuard;
};

}  // namespace Chime
