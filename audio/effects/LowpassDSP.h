/*
 * Declares a filter whose channels share the tunings but not the histories, with cutoff and
 * resonance handled by the base class.
 */
#pragma once

#include <array>

#include "audio/effects/CutoffFilter.h"
#include "audio/effects/DenormalGuard.h"
#include "audio/effects/StateVariableFilter.h"

namespace Chime {

/// A resonant four-pole lowpass: at a resonance of 1, a Butterworth filter.
class LowpassDSP final : public CutoffFilter {
public:
    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit LowpassDSP(const MixFormat& format) : CutoffFilter(format) {}

    void reset() override { m_Filters = {}; }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    static constexpr int kSectionCount = 2;

    void tune() override;

    // One for each section, as they differ in damping. tune() derives them from m_Current.
    std::array<StateVariableFilter::Tuning, kSectionCount> m_Tunings{};
    // By channel, then by section. A channel outside the mask has its states zeroed by read().
    std::array<std::array<StateVariableFilter, kSectionCount>, kMaxEffectChannels> m_Filters{};
    DenormalGuard m_DenormalGuard;
};

}  // namespace Chime
