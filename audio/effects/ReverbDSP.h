#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/ReverbModel.h"

namespace Chime {

/// A stereo room for the first two channels. In freeze mode it takes no input and holds its tail for ever.
class ReverbDSP final : public Effect {
public:
    enum Parameter { kRoomSize, kDamp, kWet, kDry, kWidth, kMode, kParameterCount };

    static CHIME_DSP_PLUGIN_DESC getDescription();

    explicit ReverbDSP(const MixFormat&) {}

    void setParameter(int index, float value) override;
    float getParameter(int index) const override { return m_Values[index]; }
    std::string getParameterText(int index) const override;
    void read(float* samples, uint32_t frames, int channels, ChannelMask mask) override;

private:
    std::array<float, kParameterCount> m_Values{};
    ReverbModel m_Model;
};

}  // namespace Chime
