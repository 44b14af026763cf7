#pragma once

#include "audio/effects/ASfxDsp.h"

namespace Chime {

/// A room, described by the properties of the I3DL2 standard. All but the dry level take effect between blocks, and
/// read back as their old values until then.
class SFXReverbDSP final : public Effect {
public:
    /// Levels are in millibels, times in seconds and references in hertz.
    enum Parameter {
        kDryLevel,
        kRoom,    ///< The level of all that is reflected.
        kRoomHF,  ///< At the HF reference, relative to `kRoom`.
        kRoomRolloff,
        kDecayTime,  ///< For the tail to fall by 60 dB.
        kDecayHFRatio,
        kReflections,
        kReflectionsDelay,
        kReverb,
        kReverbDelay,  ///< After the first reflection.
        kDiffusion,    ///< In percent: how fast the echoes multiply.
        kDensity,      ///< In percent: how close the room's resonances lie.
        kHFReference,
        kRoomLF,
        kLFReference,
        kParameterCount,
    };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit SFXReverbDSP(const MixFormat& format) : m_Rate(static_cast<float>(format.rate)), m_Core(m_Rate) {}

    void setParameter(int index, float value) override;
    float getParameter(int index) const override { return m_Current[index]; }
    std::string getParameterText(int index) const override;
    void settle() override { m_Core.Settle(); }
    void start() override { update(); }
    void update() override;
    void reset() override { m_Core.Clear(); }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;
    size_t getMemoryUsed() const override { return m_Core.GetMemoryUsed(); }

private:
    void applyRoomFilters();
    void applyShape();
    void applyDecay();
    void applyLevels();

    float m_Rate;
    ASfxDsp m_Core;
    std::array<float, kParameterCount> m_Current{};
    std::array<float, kParameterCount> m_Staged{};
    bool m_HasTail = false;
};

}  // namespace Chime
