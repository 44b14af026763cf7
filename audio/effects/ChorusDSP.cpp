/*
 * Thickens a sound with three moving taps on a ring of its recent 16-bit input. For each frame,
 * read places the taps, mixes them with the dry signal, and writes the input and the feedback over
 * the ring's oldest frame. The delay sets the ring's length, so changing it starts the effect
 * afresh, while the other parameters glide.
 */
#include "audio/effects/ChorusDSP.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "audio/effects/FrameRing.h"

namespace Chime {
namespace {

constexpr ParameterDescription kChorusParameters[] = {
    {"Dry mix", "", 0, 1, 0.5f, "Volume of original signal to pass to output.  0.0 to 1.0. Default = 0.5."},
    {"Wet mix tap 1", "", 0, 1, 0.5f, "Volume of 1st chorus tap.  0.0 to 1.0.  Default = 0.5."},
    {"Wet mix tap 2", "", 0, 1, 0.5f,
     "Volume of 2nd chorus tap. This tap is 90 degrees out of phase of the first tap.  0.0 to 1.0.  Default = 0.5."},
    {"Wet mix tap 3", "", 0, 1, 0.5f,
     "Volume of 3rd chorus tap. This tap is 90 degrees out of phase of the second tap.  0.0 to 1.0.  Default = 0.5."},
    {"Delay", "ms", 0, 100, 40, "Chorus delay in ms.  0.1 to 100.0.  Default = 40.0 ms."},
    {"Rate", "hz", 0, 20, 0.8f, "Chorus modulation rate in hz.  0.0 to 20.0.  Default = 0.8 hz."},
    {"Depth", "", 0, 1, 0.03f, "Chorus modulation depth.  0.0 to 1.0.  Default = 0.03."},
    {"Feedback", "", 0, 1, 0,
     "Chorus feedback.  Controls how much of the wet signal gets fed back into the chorus buffer.  0.0 to 1.0.  "
     "Default = 0.0."},
};

using Ring = FrameRing<int16_t>;

// Keeps a delay of 0 from giving an empty ring, whose length is a divisor below.
constexpr uint32_t kShortestRing = 4;
constexpr int kTapCount = 3;
/// In frames for each frame, when the depth is changed.
constexpr float kTapSpeed = 0.03f;

/// A place between two frames of the ring.
struct Tap {
    // Counts forwards from the oldest frame, so a greater offset is a shorter delay. In a ring of
    // 8 at position 6, an offset of 4.25 reads three quarters of frame 2 and one quarter of frame
    // 3.
    Tap(const Ring& ring, uint32_t position, float offset)
        : fraction(offset - std::floor(offset)), frame((position + static_cast<uint32_t>(offset)) % ring.getLength()) {}

    float read(const Ring& ring, int channel) const {
        return ring[frame][channel] * (1 - fraction) + ring[ring.next(frame)][channel] * fraction;
    }

    float fraction;
    uint32_t frame;
};

}  // namespace

CHIME_DSP_PLUGIN_DESC ChorusDSP::getDescription() {
    return {.name = "Chime Chorus",
            .type = CHIME_DSP_TYPE::kChorus,
            .parameters = kChorusParameters,
            .create = create<ChorusDSP>};
}

// Answers for `value` if `index` is the delay, otherwise for the present delay. A delay of 1920
// frames takes a ring of 3840.
size_t ChorusDSP::getBufferSize(int index, float value) const {
    // At rest the taps lie half the ring behind.
    const uint32_t delay = m_Format.toFrames(index == kDelay ? value : m_Values[kDelay]);
    return Ring::getSize(std::max(2 * delay, kShortestRing), m_Format.channels);
}

void ChorusDSP::setParameter(int index, float value) {
    // Compared before the new target replaces the old. Setting the same delay again keeps what is
    // in the ring.
    const bool isChanged = m_Values.getTarget(index) != value;
    m_Values.set(index, value);
    if (index != kDelay || !isChanged) return;
    m_Values.settle(kDelay);
    forget();
}

void ChorusDSP::settle() {
    m_Values.settle();
    // Otherwise the depth would still creep to its target at kTapSpeed.
    m_Depth = m_Values[kDepth];
}

void ChorusDSP::reset() {
    m_Position = 0;
    clearBuffer();
}

void ChorusDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    const Ring ring(m_Buffer, m_Format.channels);
    ring.followMask(m_LastMask, mask);
    if (mask == 0) return;

    const auto length = static_cast<float>(ring.getLength());
    // `swing` runs from -1 to 1. With a ring of 3840 and a depth of 0.03 the offset runs from 1920
    // to 2035.2. The limit leaves the next frame, which the tap also reads, on the newest one
    // written.
    const auto place = [&](float swing) {
        // A tap that overtook the input would jump back by the whole ring.
        return Tap(ring, m_Position, std::min(length / 2 + m_Depth / 2 * (1 + swing) * length, length - 2));
    };
    for (uint32_t frame = 0; frame < frames; ++frame, samples += channels) {
        m_Values.advance();
        // At full swing a tap moves by the depth times the length, so this holds the added
        // movement to kTapSpeed. From 0.03 to 0.13 on a ring of 3840 takes 12800 frames.
        m_Depth = std::clamp(m_Values[kDepth], m_Depth - kTapSpeed / length, m_Depth + kTapSpeed / length);
        const auto angle = static_cast<float>(2 * std::numbers::pi * m_Phase);
        // Together the taps may be louder than what they repeat, which would then grow into a howl.
        const float tapGain = m_Values[kTap1] + m_Values[kTap2] + m_Values[kTap3];
        // With three taps at 0.5 the sum is 1.5, so a feedback of 0.6 becomes 0.4.
        const float feedback = m_Values[kFeedback] / std::max(tapGain, 1.0f);
        const Tap taps[kTapCount] = {place(std::sin(angle)), place(std::cos(angle)), place(-std::sin(angle))};
        forEachChannel(mask, std::min(channels, m_Format.channels), [&](int channel) {
            const float input = samples[channel];
            float wet = input * m_Values[kDry] * (kPcm16Scale + 1);
            for (int tap = 0; tap < kTapCount; ++tap) wet += taps[tap].read(ring, channel) * m_Values[kTap1 + tap];
            // Written only after the taps were read. The clamp is for the 16-bit ring; the output
            // below goes without it.
            ring[m_Position][channel] = clampToPcm16(wet * feedback + input * kPcm16Scale);
            samples[channel] = wet / kPcm16Scale;
        });
        m_Position = ring.next(m_Position);
        m_Phase += m_Values[kRate] / m_Format.rate;
        // The phase counts turns and stays below 1, so it loses no precision however long the
        // effect runs.
        m_Phase -= std::floor(m_Phase);
    }
}

}  // namespace Chime
