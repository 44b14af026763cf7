#pragma once

#include <algorithm>
#include <span>

#include "audio/core/mixing/Speakers.h"

// A sound that is cut in mid-wave clicks. So one that ends is led down to silence, and one that begins in the middle
// comes up from there, both over the same time.

namespace Chime {

/// Longer than it takes a low note to move as far by itself.
inline constexpr uint32_t kFadeFrames = 256;
/// A quieter sound counts as silent.
inline constexpr float kInaudible = 1e-6f;

/// Leads a signal that was cut down to silence. It needs only the last frame, so the sound itself may be gone.
class FadeOut {
public:
    void add(const SpeakerFrame& lastFrame) {
        if (lastFrame == SpeakerFrame{}) return;
        for (int speaker = 0; speaker < kMaxSpeakers; ++speaker) m_Level[speaker] += lastFrame[speaker];
        m_FramesLeft = kFadeFrames;
    }

    void mixInto(float* samples, uint32_t frames, int speakers) {
        for (; frames > 0 && m_FramesLeft > 0; --frames, --m_FramesLeft) {
            for (float& level : std::span(m_Level).first(speakers)) *samples++ += level -= level / m_FramesLeft;
        }
    }

    bool isOver() const { return m_FramesLeft == 0; }
    const SpeakerFrame& getLevel() const { return m_Level; }

private:
    SpeakerFrame m_Level{};
    uint32_t m_FramesLeft = 0;
};

/// A gain that moves evenly to each new value, however the output is cut into blocks.
class GainRamp {
public:
    explicit GainRamp(float gain) : m_Gain(gain), m_Target(gain) {}

    void moveTo(float target) {
        if (target == m_Target) return;
        m_Target = target;
        m_FramesLeft = kFadeFrames;
    }
    /// Scales what is heard now, and moves on to the same target.
    void scale(float factor) {
        m_Gain = get() * factor;
        m_FramesLeft = m_Gain == m_Target ? 0 : kFadeFrames;
    }

    float get() const { return m_FramesLeft > 0 ? m_Gain : m_Target; }
    bool isMoving() const { return m_FramesLeft > 0; }
    /// Whether it is at this gain and stays there.
    bool restsAt(float gain) const { return !isMoving() && m_Target == gain; }

    /// The gain of the next frame.
    float next() {
        if (isMoving()) m_Gain += (m_Target - m_Gain) / m_FramesLeft--;
        return get();
    }

    /// Adds `input`, scaled, to `output`.
    void addTo(float* output, const float* input, uint32_t frames, int speakers) {
        for (; frames > 0 && isMoving(); --frames) {
            const float gain = next();
            for (int speaker = 0; speaker < speakers; ++speaker) *output++ += *input++ * gain;
        }
        for (uint32_t i = 0; i < frames * speakers; ++i) output[i] += input[i] * m_Target;
    }

private:
    float m_Gain;  ///< Only while it moves.
    float m_Target;
    uint32_t m_FramesLeft = 0;
};

/// Joins a signal that is cut and goes on elsewhere: the old place fades out while the new one comes up.
class Splice {
public:
    Splice() = default;
    explicit Splice(const SpeakerFrame& lastFrame) : m_LastFrame(lastFrame) {}

    /// Works in place on the next interleaved frames. `isCut` says that they do not follow on from the last.
    void process(float* samples, uint32_t frames, int channels, bool isCut) {
        if (isCut) {
            m_FadeOut.add(m_LastFrame);
            m_Gain = GainRamp(0);
            m_Gain.moveTo(1);
        }
        for (uint32_t frame = 0; frame < frames && m_Gain.isMoving(); ++frame) {
            const float gain = m_Gain.next();
            for (int channel = 0; channel < channels; ++channel) samples[frame * channels + channel] *= gain;
        }
        std::copy_n(samples + (frames - 1) * channels, channels, m_LastFrame.data());
        m_FadeOut.mixInto(samples, frames, channels);
    }

    bool isSilent() const { return m_LastFrame == SpeakerFrame{}; }

private:
    SpeakerFrame m_LastFrame{};  ///< Without what fades out.
    FadeOut m_FadeOut;
    GainRamp m_Gain{1};
};

}  // namespace Chime
