/*
 * Turns stored PCM into floats for mixing, and floats back into PCM. The reader for a format is
 * picked once per call, as a template argument, so the loops over samples hold no switch. Mono and
 * stereo pass through channel by channel, while wider input is mixed down with a gain table that
 * is worked out beforehand from the speaker layout and handed to the conversion. No state is kept
 * between calls.
 */
#include "audio/core/sounds/SampleFormat.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <numbers>
#include <span>

#include "base/math/Scalar.h"

namespace Chime {
namespace {

// Divides by the magnitude of the lowest value, so an int16_t of -32768 gives exactly -1 and 32767
// gives just under 1.
template <class Integer>
struct IntegerSamples {
    static float at(const uint8_t* bytes, size_t index) {
        Integer value;
        // Copied rather than read through a cast pointer, since the bytes need not be aligned for
        // the type.
        std::memcpy(&value, bytes + index * sizeof value, sizeof value);
        return static_cast<float>(value) * (1.0f / (uint64_t{1} << (8 * sizeof value - 1)));
    }
};

struct PackedSamples {
    static float at(const uint8_t* bytes, size_t index) {
        // The three bytes become the upper ones of a 32-bit integer, which puts the sign bit in
        // place without extending it by hand. Bytes 00 00 C0 become 0xC0000000, which is -0.5.
        uint8_t widened[4] = {};
        std::memcpy(widened + 1, bytes + index * 3, 3);
        return IntegerSamples<int32_t>::at(widened, 0);
    }
};

struct FloatSamples {
    /// Far beyond full scale. One such sample, or a NaN, would stay in a filter's memory for good.
    static constexpr float kLimit = 1024;

    static float at(const uint8_t* bytes, size_t index) {
        float value;
        std::memcpy(&value, bytes + index * sizeof value, sizeof value);
        // A NaN fails the comparison as well, and so becomes 0.
        return std::abs(value) <= kLimit ? value : 0;
    }
};

template <class Samples>
void convert(const void* source, int channels, size_t frames, float* __restrict output, const StereoFold& fold) {
    const auto* bytes = static_cast<const uint8_t*>(source);
    // The fold plays no part here, and mono stays at one float per frame.
    if (channels <= kMixChannels) {
        for (size_t i = 0; i < frames * channels; ++i) output[i] = Samples::at(bytes, i);
        return;
    }

    for (size_t frame = 0; frame < frames; ++frame) {
        float left = 0, right = 0;
        for (int channel = 0; channel < channels; ++channel) {
            const float sample = Samples::at(bytes, frame * channels + channel);
            left += sample * fold[channel][0];
            right += sample * fold[channel][1];
        }
        output[frame * kMixChannels] = left;
        output[frame * kMixChannels + 1] = right;
    }
}

/// By the number of channels.
constexpr uint32_t kUsualSpeakers[kMaxInputChannels + 1] = {0, 0x4, 0x3, 0x7, 0x33, 0x37, 0x3F, 0x13F, 0x63F};

/// A side speaker in front counts in full, and one elsewhere, or in the middle, with half of its power. The bass
/// speaker repeats what the others have.
std::array<float, kMixChannels> getSpeakerFold(int speaker) {
    constexpr float kHalfPower = std::numbers::sqrt2_v<float> / 2;
    constexpr uint32_t kLeft = 0x9251, kRight = 0x244A2, kBass = 0x8;
    const uint32_t bit = 1u << speaker;
    if (bit & kBass) return {0, 0};
    const float gain = speaker < kMixChannels ? 1 : kHalfPower;
    // A speaker in neither mask, such as number 2, goes to both sides at about 0.707.
    return {bit & kRight ? 0 : gain, bit & kLeft ? 0 : gain};
}

}  // namespace

StereoFold getStereoFold(int channels, uint32_t speakers) {
    // A mask with more or fewer bits than there are channels cannot be matched to them. The clamp
    // keeps the index within the table.
    if (std::popcount(speakers) != channels) speakers = kUsualSpeakers[std::clamp(channels, 0, kMaxInputChannels)];
    StereoFold fold{};
    std::array<float, kMixChannels> sums{};
    for (int channel = 0; speakers != 0 && channel < kMaxInputChannels; ++channel, speakers &= speakers - 1) {
        fold[channel] = getSpeakerFold(std::countr_zero(speakers));
        for (int side = 0; side < kMixChannels; ++side) sums[side] += fold[channel][side];
    }
    // Both sides are divided by the larger sum, which keeps their balance. For mask 0x3F each side
    // adds up to 1 + 0.707 + 0.707 = 2.414, so the front gains become 0.414. The floor of 1 means
    // that gains are never raised.
    for (auto& sides : fold) {
        for (float& gain : sides) gain /= std::max({sums[0], sums[1], 1.0f});
    }
    return fold;
}

void convertToFloat(const void* source, CHIME_SOUND_FORMAT format, int channels, size_t frames, float* output,
                    const StereoFold& fold) {
    switch (format) {
        case CHIME_SOUND_FORMAT::kPcm8: return convert<IntegerSamples<int8_t>>(source, channels, frames, output, fold);
        case CHIME_SOUND_FORMAT::kPcm16:
            return convert<IntegerSamples<int16_t>>(source, channels, frames, output, fold);
        case CHIME_SOUND_FORMAT::kPcm24: return convert<PackedSamples>(source, channels, frames, output, fold);
        case CHIME_SOUND_FORMAT::kPcm32:
            return convert<IntegerSamples<int32_t>>(source, channels, frames, output, fold);
        case CHIME_SOUND_FORMAT::kPcmFloat: return convert<FloatSamples>(source, channels, frames, output, fold);
        // Writes silence of the same size as a conversion would have, so the output is never left
        // unset.
        default: std::fill_n(output, frames * std::min(channels, kMixChannels), 0.0f);
    }
}

void convertFromFloat(const float* source, size_t samples, CHIME_SOUND_FORMAT format, void* output) {
    if (format == CHIME_SOUND_FORMAT::kPcmFloat) {
        std::copy_n(source, samples, static_cast<float*>(output));
        return;
    }
    const uint32_t width = getBytesPerSample(format);
    auto* bytes = static_cast<uint8_t*>(output);
    for (const float sample : std::span(source, samples)) {
        // Scales to the full 32-bit range, then keeps the top bytes, lowest first. For 16 bits,
        // 0.5 becomes 0x40000000 and is stored as 00 40. A sample of 1 would be 2^31, one too
        // many, and saturates. A format with a width of 0 writes nothing.
        const auto value = vexil::SaturatingCast<int32_t>(sample * 0x1p31f);
        for (uint32_t byte = sizeof value - width; byte < sizeof value; ++byte) *bytes++ = value >> 8 * byte;
    }
}

}  // namespace Chime
