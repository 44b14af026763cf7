/*
 * Decodes blocks of four-bit codes to 16-bit samples and works out how many frames a block holds.
 * Each channel starts from the sample and step index in its header, and each code then changes
 * both, so a block decodes from its start without any other block, but not from its middle.
 */
#include "audio/core/sounds/ImaAdpcm.h"

#include <algorithm>
#include <iterator>

namespace Chime {
namespace {

constexpr uint32_t kWordSize = 4;
constexpr uint32_t kCodesPerWord = 8;

constexpr int16_t kSteps[] = {7,     8,     9,     10,    11,    12,    13,    14,    16,    17,    19,   21,    23,
                              25,    28,    31,    34,    37,    41,    45,    50,    55,    60,    66,   73,    80,
                              88,    97,    107,   118,   130,   143,   157,   173,   190,   209,   230,  253,   279,
                              307,   337,   371,   408,   449,   494,   544,   598,   658,   724,   796,  876,   963,
                              1060,  1166,  1282,  1411,  1552,  1707,  1878,  2066,  2272,  2499,  2749, 3024,  3327,
                              3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845,  8630,  9493, 10442, 11487,
                              12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};
constexpr int kLastStep = std::size(kSteps) - 1;
constexpr int kStepChanges[] = {-1, -1, -1, -1, 2, 4, 6, 8};

struct Predictor {
    int16_t decode(int code) {
        const int step = kSteps[stepIndex];
        // At index 8 the step is 16: code 5 gives 2 + 4 + 16 = 22 and raises the index to 12, and
        // code 13 gives -22. Each part is rounded down by itself, so a single multiplication would
        // give other samples.
        int difference = step >> 3;
        if (code & 1) difference += step >> 2;
        if (code & 2) difference += step >> 1;
        if (code & 4) difference += step;
        if (code & 8) difference = -difference;

        sample = static_cast<int16_t>(std::clamp<int>(sample + difference, INT16_MIN, INT16_MAX));
        stepIndex = std::clamp(stepIndex + kStepChanges[code & 7], 0, kLastStep);
        return sample;
    }

    int16_t sample;
    int stepIndex;
};

}  // namespace

uint32_t getImaBlockCapacity(uint32_t blockSize, int channels) {
    const uint32_t rowSize = kWordSize * channels;
    if (rowSize == 0 || blockSize < rowSize) return 0;
    // A single channel has nobody to take turns with, and so needs no whole words.
    if (channels == 1) return 1 + (blockSize - rowSize) * 2;
    // For two channels a row is 8 bytes. A block of 72 has a row of headers and 8 rows of codes,
    // so 1 + 8 * 8 = 65 frames; an incomplete row adds none.
    return 1 + (blockSize / rowSize - 1) * kCodesPerWord;
}

CHIME_RESULT decodeImaBlock(const uint8_t* block, int channels, uint32_t frames, int16_t* output) {
    const uint32_t rowSize = kWordSize * channels;
    for (int channel = 0; channel < channels; ++channel) {
        const uint8_t* header = block + kWordSize * channel;
        Predictor predictor{static_cast<int16_t>(header[0] | header[1] << 8), header[2]};
        // The header byte can reach 255, but the last index is 88. Later indexes need no check, as
        // `decode` clamps them.
        if (predictor.stepIndex > kLastStep) return kCorruptFile;

        output[channel] = predictor.sample;
        for (uint32_t code = 0; code + 1 < frames; ++code) {
            // For channel 1 of 2, code 10 is in the second row of codes, at byte 21 of the block.
            // Being even, it is the low half, and it becomes frame 11, at output[23].
            const uint8_t* word = header + rowSize * (1 + code / kCodesPerWord);
            const uint8_t byte = word[code % kCodesPerWord / 2];
            output[(code + 1) * channels + channel] = predictor.decode(code % 2 ? byte >> 4 : byte & 0xF);
        }
    }
    return kOk;
}

}  // namespace Chime
