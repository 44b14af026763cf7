#pragma once

#include <cstdint>
#include <vector>

namespace vexil {

class SourceNode;

inline constexpr int kSoundSampleRate = 44100;

struct SynthesizedSound {
    int channels = 1;
    std::vector<float> samples;  ///< From -1 to 1; in stereo, left and right in turn.
};

/// Plays a recipe, of one effect or a whole piece of music. The same recipe always gives the same samples. docs/art.md
/// describes recipes. Throws a SourceError.
SynthesizedSound SynthesizeSound(const SourceNode& recipe);

/// The bytes of a 16-bit WAV file.
std::vector<uint8_t> EncodeWav(const SynthesizedSound& sound);

}  // namespace vexil
