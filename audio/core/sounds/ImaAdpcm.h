#pragma once

#include <cstdint>

#include "audio/core/Result.h"

// IMA ADPCM as WAV files hold it. A block starts with a four-byte header for each channel, which holds its first
// sample. Four-bit codes follow, the channels taking turns in 32-bit words.

namespace Chime {

/// The most frames that a block of `blockSize` bytes can hold.
uint32_t getImaBlockCapacity(uint32_t blockSize, int channels);

/// Decodes `frames` interleaved frames, which must fit the block. `kCorruptFile` for a header that is out of range.
CHIME_RESULT decodeImaBlock(const uint8_t* block, int channels, uint32_t frames, int16_t* output);

}  // namespace Chime
