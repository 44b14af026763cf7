/*
 * Each channel's input is written into a ring of frames and read back some frames later, by a
 * delay of its own. Setters only note milliseconds in m_Delays; followDelays() turns them into
 * frame counts at the start of each read(), which then crosses over from the old taps to the new.
 * The ring's length follows from the maximum delay, so a change of that calls forget().
 */
#include "audio/effects/DelayDSP.h"

#include <utility>

#include "audio/effects/FrameRing.h"
#include "base/math/Scalar.h"

namespace Chime {
namespace {

#define CHANNEL_DELAY(n) {"Delay ch" #n, "ms", 0, 10000, 0, "Channel #" #n " delay in ms.  0  to 10000.  Default = 0."}
constexpr ParameterDescription kDelayParameters[] = {
    CHANNEL_DELAY(0),
    CHANNEL_DELAY(1),
    CHANNEL_DELAY(2),
    CHANNEL_DELAY(3),
    CHANNEL_DELAY(4),
    CHANNEL_DELAY(5),
    CHANNEL_DELAY(6),
    CHANNEL_DELAY(7),
    CHANNEL_DELAY(8),
    CHANNEL_DELAY(9),
    CHANNEL_DELAY(10),
    CHANNEL_DELAY(11),
    CHANNEL_DELAY(12),
    CHANNEL_DELAY(13),
    CHANNEL_DELAY(14),
    CHANNEL_DELAY(15),
    {"Max delay", "ms", 1, 10000, 10, "Maximum delay in ms.  1  to 10000.  Default = 10."},
};
#undef CHANNEL_DELAY

using FloatRing = FrameRing<float>;

}  // namespace

CHIME_DSP_PLUGIN_DESC DelayDSP::getDescription() {
    return {.name = "Chime Delay",
            .type = CHIME_DSP_TYPE::kDelay,
            .parameters = kDelayParameters,
            .create = create<DelayDSP>};
}

uint32_t DelayDSP::toNearestFrames(float milliseconds) const {
    return static_cast<uint32_t>(double{milliseconds} * m_Format.rate / 1000 + 0.5);
}

size_t DelayDSP::getBufferSize(int index, float value) const {
    // One slot more than the longest delay, as read() stores the present frame before it taps: a
    // delay of 480 frames needs 481 slots.
    return FloatRing::getSize(toNearestFrames(index == kMaxDelay ? value : m_Delays[kMaxDelay]) + 1, m_Format.channels);
}

void DelayDSP::setParameter(int index, float value) {
    if (std::exchange(m_Delays[index], value) != value && index == kMaxDelay) forget();
}

void DelayDSP::update() {
    for (float& delay : m_Delays) delay = std::min(delay, m_Delays[kMaxDelay]);
}

void DelayDSP::reset() {
    m_Position = 0;
    clearBuffer();
}

void DelayDSP::followDelays(uint32_t longest) {
    // A fade under way is not cut short. Newer delays wait in m_Delays until a read() finds it
    // finished.
    if (m_Fade.isMoving()) return;
    m_OldTaps = m_Taps;
    for (int channel = 0; channel < kMaxEffectChannels; ++channel)
        m_Taps[channel] = std::min(toNearestFrames(m_Delays[channel]), longest);
    // After settle() both sets of taps are made equal, so the test below returns without a fade.
    if (std::exchange(m_MayJump, false)) m_OldTaps = m_Taps;
    if (m_OldTaps == m_Taps) return;
    m_Fade = GainRamp(0);
    m_Fade.moveTo(1);
}

void DelayDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    const FloatRing ring(m_Buffer, m_Format.channels);
    ring.followMask(m_LastMask, mask);
    followDelays(ring.getLength() - 1);
    const auto tap = [&](int channel, uint32_t delay) {
        // Adding the length first keeps the unsigned difference from wrapping: with length 481,
        // position 5 and delay 480 this reads slot 6, the oldest.
        return ring[(m_Position + ring.getLength() - delay) % ring.getLength()][channel];
    };
    for (uint32_t frame = 0; frame < frames; ++frame, samples += channels, m_Position = ring.next(m_Position)) {
        const float fade = m_Fade.next();
        forEachChannel(mask, std::min(channels, m_Format.channels), [&](int channel) {
            ring[m_Position][channel] = samples[channel];
            samples[channel] = tap(channel, m_Taps[channel]);
            if (fade < 1) samples[channel] = vexil::Lerp(tap(channel, m_OldTaps[channel]), samples[channel], fade);
        });
    }
}

}  // namespace Chime
