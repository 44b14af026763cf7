#pragma once

#include <array>
#include <optional>
#include <vector>

#include "audio/core/sounds/File.h"

namespace Chime {

/// The 'fmt ' chunk, as stored. Fields that a short chunk lacks are 0.
struct WavFormat {
    enum Tag : uint16_t { kPcm = 0x1, kFloat = 0x3, kImaAdpcm = 0x11, kImaAdpcmVariant = 0x69, kExtensible = 0xFFFE };

    uint16_t tag;
    uint16_t channels;
    uint32_t frequency;
    uint32_t bytesPerSecond;
    uint16_t blockAlign;
    uint16_t bitsPerSample;
    uint16_t extensionSize;
    uint16_t framesPerBlock;  ///< Of IMA ADPCM; the extensible format has its valid bits here.
    uint32_t channelMask;
    uint32_t subFormatTag;  ///< With the rest, the GUID of the extensible format's encoding.
    std::array<uint8_t, 12> subFormatRest;
};

/// What the chunks of a RIFF/WAVE file say.
struct WavChunks {
    std::optional<WavFormat> format;
    std::optional<uint32_t> dataStart;  ///< Of the first data chunk.
    uint32_t dataSize = 0;              ///< No more than the file holds.
    uint32_t frames = 0;                ///< 0 if the file does not tell.
    uint32_t loopStart = 0;             ///< The sampler chunk's first loop.
    uint32_t loopEnd = 0;
    std::vector<SyncPoint> cues;
};

/// Walks a file from its start, trusting no size or count in it. A file that cannot seek is left at its samples, and
/// whatever follows them is not seen.
CHIME_RESULT readWavChunks(File& file, WavChunks& chunks);

}  // namespace Chime
