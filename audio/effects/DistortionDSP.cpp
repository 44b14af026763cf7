/*
 * Each sample goes through a curve that depends only on its own size and a drive derived from the
 * level, so no history is kept between frames. The level glides by one step per frame, before the
 * drive is computed.
 */
#include "audio/effects/DistortionDSP.h"

#include <algorithm>
#include <cmath>

namespace Chime {
namespace {

constexpr ParameterDescription kDistortionParameters[] = {
    {"Level", "", 0, 1, 0.5f, "Distortion value.  0.0 to 1.0.  Default = 0.5."},
};

/// For level 1, where the formula has its pole.
constexpr float kHardestDrive = 19994.682f;

}  // namespace

CHIME_DSP_PLUGIN_DESC DistortionDSP::getDescription() {
    return {.name = "Chime Distortion",
            .type = CHIME_DSP_TYPE::kDistortion,
            .parameters = kDistortionParameters,
            .create = create<DistortionDSP>};
}

void DistortionDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    for (uint32_t frame = 0; frame < frames; ++frame, samples += channels) {
        m_Level.advance();
        const float drive = m_Level[0] < 1 ? std::min(2 * m_Level[0] / (1 - m_Level[0]), kHardestDrive) : kHardestDrive;
        forEachChannel(mask, channels, [&](int channel) {
            const float x = samples[channel];
            // At level 0.5 the drive is 2, so 0.5 becomes 0.5 * 3 / 2 = 0.75, while 1 stays 3 / 3
            // = 1. Level 0 changes nothing.
            samples[channel] = x * (drive + 1) / (1 + std::abs(x) * drive);
        });
    }
}

}  // namespace Chime
