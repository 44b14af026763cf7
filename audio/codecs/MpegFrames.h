#pragma once

#include <cstdint>
#include <span>

// Any noise holds something like a frame header, so only a run of frames, each where the one before says, counts.

namespace Chime {

/// A shorter run will do if it reaches the end of the bytes.
bool startsWithMpegFrames(std::span<const uint8_t> bytes);
bool holdsMpegFrames(std::span<const uint8_t> bytes);

}  // namespace Chime
