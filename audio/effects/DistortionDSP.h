#pragma once

#include "audio/core/mixing/DSP.h"

namespace Chime {

/// Soft clipping: quiet samples are raised, and full scale stays where it is.
class DistortionDSP final : public Effect {
public:
    enum Parameter { kLevel };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit DistortionDSP(const MixFormat&) {}

    void setParameter(int, float value) override { m_Level = value; }
    float getParameter(int) const override { return m_Level; }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    float m_Level = 0;
};

}  // namespace Chime
