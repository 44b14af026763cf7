/*
 * Filters each channel with a history of its own, under one tuning that follows the cutoff and
 * resonance kept by the base class.
 */
#pragma once

#include <array>

#include "audio/effects/CutoffFilter.h"
#include "audio/effects/DenormalGuard.h"
#include "audio/effects/StateVariableFilter.h"

namespace Chime {

/// A resonant two-pole highpass.
class HighpassDSP final : public CutoffFilter {
public:
    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit HighpassDSP(const MixFormat& format) : CutoffFilter(format) {}

    void reset() override { m_Filters = {}; }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    void tune() override;

    // Derived from m_Current by tune(), so it must be refreshed whenever that changes.
    StateVariableFilter::Tuning m_Tuning;
    std::array<StateVariableFilter, kMaxEffectChannels> m_Filters{};
    DenormalGuard m_DenormalGuard;
};

}  // namespace Chime
