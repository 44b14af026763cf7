#pragma once

#include <span>

#include "audio/core/mixing/Speakers.h"

namespace Chime {

/// Leads a signal that was cut in mid-wave down to silence, where the step would click. It needs only the last frame,
/// so the sound itself may be gone.
class FadeOut {
public:
    static constexpr uint32_t kFrames = 64;

    void add(const SpeakerFrame& lastFrame) {
        if (lastFrame == SpeakerFrame{}) return;
        for (int speaker = 0; speaker < kMaxSpeakers; ++speaker) m_Level[speaker] += lastFrame[speaker];
        m_FramesLeft = kFrames;
    }

    void mixInto(float* samples, uint32_t frames, int speakers) {
        for (; frames > 0 && m_FramesLeft > 0; --frames, --m_FramesLeft) {
            for (float& level : std::span(m_Level).first(speakers)) *samples++ += level -= level / m_FramesLeft;
        }
    }

    const SpeakerFrame& getLevel() const { return m_Level; }

private:
    SpeakerFrame m_Level{};
    uint32_t m_FramesLeft = 0;
};

}  // namespace Chime
