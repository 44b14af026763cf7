#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

/// How samples are stored. Integers are signed and little-endian; channels are interleaved.
enum class CHIME_SOUND_FORMAT : int32_t {
    kNone = 0,
    kPcm8 = 1,
    kPcm16 = 2,
    kPcm24 = 3,
    kPcm32 = 4,
    kPcmFloat = 5,
    kImaAdpcm = 7,
};

namespace Chime {

/// A voice is mono or stereo, and is panned onto speakers a pair at a time.
inline constexpr int kMixChannels = 2;
inline constexpr int kMaxInputChannels = 8;

/// 0 for anything but plain PCM.
constexpr uint32_t getBytesPerSample(CHIME_SOUND_FORMAT format) {
    switch (format) {
        case CHIME_SOUND_FORMAT::kPcm8: return 1;
        case CHIME_SOUND_FORMAT::kPcm16: return 2;
        case CHIME_SOUND_FORMAT::kPcm24: return 3;
        case CHIME_SOUND_FORMAT::kPcm32:
        case CHIME_SOUND_FORMAT::kPcmFloat: return 4;
        default: return 0;
    }
}

/// What each channel gives to the left and to the right.
using StereoFold = std::array<std::array<float, kMixChannels>, kMaxInputChannels>;

/// Bit n of `speakers` stands for speaker n of those that WAV files know; the channels have its bits in order. If it
/// does not fit, they are taken to be in the usual order. What all channels share keeps its level.
StereoFold getStereoFold(int channels, uint32_t speakers);
/// Converts PCM frames to floats from -1 to 1. More than two channels are folded to stereo.
void convertToFloat(const void* source, CHIME_SOUND_FORMAT format, int channels, size_t frames, float* output,
                    const StereoFold& fold = {});
/// Converts floats to PCM. What exceeds the range of integers is cut off.
void convertFromFloat(const float* source, size_t samples, CHIME_SOUND_FORMAT format, void* output);

}  // namespace Chime
