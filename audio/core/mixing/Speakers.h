#pragma once

#include <array>
#include <cstdint>

namespace Chime {

/// In the order of their demands. Speakers come in pairs, the left one first:
///
///     quad            front, rear
///     surround, 5.1   front, centre and bass, rear
///     7.1             front, centre and bass, rear, side
///
/// The other modes have two channels. Nothing is sent to the bass speaker; the amplifier feeds it from the others.
enum class SpeakerMode : int32_t { kRaw, kMono, kStereo, kQuad, kSurround, k5Point1, k7Point1, kMatrixSurround };

inline constexpr int kMaxSpeakers = 8;

/// A sample or a gain for each speaker; 0 for those that the mode lacks.
using SpeakerFrame = std::array<float, kMaxSpeakers>;

constexpr SpeakerFrame operator+(SpeakerFrame left, const SpeakerFrame& right) {
    for (int speaker = 0; speaker < kMaxSpeakers; ++speaker) left[speaker] += right[speaker];
    return left;
}

constexpr SpeakerFrame operator*(SpeakerFrame frame, float gain) {
    for (float& sample : frame) sample *= gain;
    return frame;
}

constexpr int getSpeakerCount(SpeakerMode mode) {
    switch (mode) {
        case SpeakerMode::kQuad: return 4;
        case SpeakerMode::kSurround:
        case SpeakerMode::k5Point1: return 6;
        case SpeakerMode::k7Point1: return 8;
        default: return 2;
    }
}

/// The channel of the rear left speaker, in a mode with more than two.
constexpr int getRearChannel(SpeakerMode mode) {
    return mode == SpeakerMode::kQuad ? 2 : 4;
}

/// A balance control: the centre leaves both sides at full volume, and moving to one side fades the other.
std::array<float, 2> getBalance(float pan);

/// How the speakers share a sound that lies `pan` to the right and `depth` ahead, each from -1 to 1. Together they
/// are as loud as two would be.
SpeakerFrame getSpeakerGains(SpeakerMode mode, float pan, float depth);

}  // namespace Chime
