#include "audio/core/sounds/SampleFormat.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

#include "base/math/Scalar.h"

namespace Chime {
namespace {

template <class Integer>
struct IntegerSamples {
    static float at(const uint8_t* bytes, size_t index) {
        Integer value;
        std::memcpy(&value, bytes + index * sizeof value, sizeof value);
        return static_cast<float>(value) * (1.0f / (uint64_t{1} << (8 * sizeof value - 1)));
    }
};

struct PackedSamples {
    static float at(const uint8_t* bytes, size_t index) {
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
        return std::abs(value) <= kLimit ? value : 0;
    }
};

template <class Samples>
void convert(const void* source, int channels, size_t frames, float* __restrict output) {
    const auto* bytes = static_cast<const uint8_t*>(source);
    if (channels <= kMixChannels) {
        for (size_t i = 0; i < frames * channels; ++i) output[i] = Samples::at(bytes, i);
        return;
    }

    const float gain = static_cast<float>(kMixChannels) / channels;
    std::fill_n(output, frames * kMixChannels, 0.0f);
    for (size_t frame = 0; frame < frames; ++frame) {
        for (int channel = 0; channel < channels; ++channel) {
            output[frame * kMixChannels + channel % kMixChannels] +=
                gain * Samples::at(bytes, frame * channels + channel);
        }
    }
}

}  // namespace

void convertToFloat(const void* source, CHIME_SOUND_FORMAT format, int channels, size_t frames, float* output) {
    switch (format) {
        case CHIME_SOUND_FORMAT::kPcm8: return convert<IntegerSamples<int8_t>>(source, channels, frames, output);
        case CHIME_SOUND_FORMAT::kPcm16: return convert<IntegerSamples<int16_t>>(source, channels, frames, output);
        case CHIME_SOUND_FORMAT::kPcm24: return convert<PackedSamples>(source, channels, frames, output);
        case CHIME_SOUND_FORMAT::kPcm32: return convert<IntegerSamples<int32_t>>(source, channels, frames, output);
        case CHIME_SOUND_FORMAT::kPcmFloat: return convert<FloatSamples>(source, channels, frames, output);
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
        const auto value = vexil::SaturatingCast<int32_t>(sample * 0x1p31f);
        for (uint32_t byte = sizeof value - width; byte < sizeof value; ++byte) *bytes++ = value >> 8 * byte;
    }
}

}  // namespace Chime
