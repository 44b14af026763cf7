#pragma once

#include "audio/core/mixing/DSP.h"
#include "audio/effects/GlidingValues.h"

namespace Chime {

/// Soft clipping: quiet samples are raised, and full scale stays where it is.
class DistortionDSP final : public Effect {
public:
    enum Parameter { kLevel };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit DistortionDSP(const MixFormat&) {}

    void setParameter(int, float value) override { m_Level.set(0, value); }
    void settle() override { m_Level.settle(); }
    float getParameter(int) const override { return m_Level.getTarget(0); }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    GlidingValues<1> m_Level;
};

}  // namespace Chime
