#pragma once

#include <algorithm>

#include "audio/core/mixing/DSP.h"

namespace Chime {

/// An effect's buffer, seen as a ring of interleaved frames.
template <class T>
class FrameRing {
public:
    FrameRing(Effect::Buffer& buffer, int channels)
        : m_Samples(reinterpret_cast<T*>(buffer.data())),
          m_Length(static_cast<uint32_t>(buffer.size() / getSize(1, channels))),
          m_Channels(channels) {}

    /// In bytes.
    static size_t getSize(size_t frames, int channels) { return frames * channels * sizeof(T); }

    uint32_t getLength() const { return m_Length; }
    T* operator[](uint32_t frame) const { return m_Samples + size_t{frame} * m_Channels; }
    uint32_t next(uint32_t frame) const { return frame + 1 < m_Length ? frame + 1 : 0; }

    /// A channel that joins or leaves the effect must not hear what it left there long ago.
    void followMask(ChannelMask& lastMask, ChannelMask mask) const {
        for (int channel = 0; channel < m_Channels; ++channel) {
            if (!hasChannel(lastMask ^ mask, channel)) continue;
            for (uint32_t frame = 0; frame < m_Length; ++frame) (*this)[frame][channel] = 0;
        }
        lastMask = mask;
    }

private:
    T* m_Samples;
    uint32_t m_Length;
    int m_Channels;
};

inline constexpr float kPcm16Scale = 32767;

/// Cuts off at the limits of 16 bits. NaN gives the lower one.
inline int16_t clampToPcm16(float value) {
    return static_cast<int16_t>(std::min(std::max(-32768.0f, value), 32767.0f));
}

}  // namespace Chime
