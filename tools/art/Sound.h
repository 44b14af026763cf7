#pragma once

#include <cstdint>
#include <vector>

namespace vexil {

class SourceNode;

inline constexpr int kSoundSampleRate = 44100;

/// Plays a recipe, of one effect or a whole piece of music, into mono samples from -1 to 1. The same recipe always
/// gives the same samples. docs/art.md describes recipes. Throws a SourceError.
std::vector<float> SynthesizeSound(const SourceNode& recipe);

/// The bytes of a 16-bit mono WAV file.
std::vector<uint8_t> EncodeWav(const std::vector<float>& samples);

}  // namespace vexil
