#pragma once

#include <algorithm>
#include <array>

#include "audio/core/sounds/SampleFormat.h"

namespace Chime {

using StereoFrame = std::array<float, kMixChannels>;

/// Leads a signal that was cut in mid-wave down to silence, where the step would click. It needs only the last frame,
/// so the sound itself may be gone.
class FadeOut {
public:
    static constexpr uint32_t kFrames = 64;

    void add(const StereoFrame& lastFrame) {
        if (lastFrame == StereoFrame{}) return;
        for (int side = 0; side < kMixChannels; ++side) m_Level[side] += lastFrame[side];
        m_FramesLeft = kFrames;
    }

    void mixInto(float* samples, uint32_t frames) {
        for (; frames > 0 && m_FramesLeft > 0; --frames, --m_FramesLeft) {
            for (float& level : m_Level) *samples++ += level -= level / m_FramesLeft;
        }
    }

    const StereoFrame& getLevel() const { return m_Level; }

private:
    StereoFrame m_Level{};
    uint32_t m_FramesLeft = 0;
};

}  // namespace Chime
