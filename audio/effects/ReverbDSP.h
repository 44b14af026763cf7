#pragma once

#include "audio/core/mixing/DSP.h"
#include "audio/effects/GlidingValues.h"
#include "audio/effects/ReverbModel.h"

namespace Chime {

/// A stereo room for the first two channels. In freeze mode it takes no input and holds its tail for ever.
class ReverbDSP final : public Effect {
public:
    enum Parameter { kRoomSize, kDamp, kWet, kDry, kWidth, kMode, kParameterCount };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit ReverbDSP(const MixFormat&) {}

    void setParameter(int index, float value) override;
    void settle() override { m_Values.settle(); }
    float getParameter(int index) const override { return m_Values.getTarget(index); }
    std::string getParameterText(int index) const override;
    void reset() override { m_Model.clear(true, true); }
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    ReverbModel::Settings getSettings() const;

    GlidingValues<kParameterCount> m_Values;
    ReverbModel m_Model;
    ChannelMask m_LastMask = kAllChannels;
};

}  // namespace Chime
