#include "audio/codecs/MpegFrames.h"

namespace Chime {
namespace {

constexpr int kConvincingRun = 6;
constexpr size_t kHeaderSize = 4;
/// The sync word, the version, the layer and the sample rate: what all frames of a stream share.
constexpr uint32_t kStreamBits = 0xFFFE0C00;

// In kilobits a second. 0 is not allowed.
constexpr int kLayer2Rates[16] = {0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384};
constexpr int kLayer3Rates[16] = {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};
constexpr int kLowRates[16] = {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160};
constexpr int kSampleRates[4] = {44100, 48000, 32000};
/// By the version's number in the header.
constexpr int kSampleRateDivisors[4] = {4, 0, 2, 1};

uint32_t readHeader(const uint8_t* bytes) {
    return uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}

/// In bytes; 0 unless it is the header of a frame of layer II or III.
size_t getFrameSize(uint32_t header) {
    const int divisor = kSampleRateDivisors[header >> 19 & 3];
    const int layer = 4 - (header >> 17 & 3);
    const int sampleRate = kSampleRates[header >> 10 & 3];
    if (header >> 21 != 0x7FF || divisor == 0 || sampleRate == 0 || (layer != 2 && layer != 3)) return 0;

    const auto& bitRates = divisor > 1 ? kLowRates : layer == 2 ? kLayer2Rates : kLayer3Rates;
    const int bitRate = 1000 * bitRates[header >> 12 & 15];
    const int samples = divisor > 1 && layer == 3 ? 576 : 1152;
    const int padding = header >> 9 & 1;
    return bitRate == 0 ? 0 : samples / 8 * bitRate / (sampleRate / divisor) + padding;
}

struct Run {
    int frames = 0;
    size_t end = 0;
};

Run measureRun(std::span<const uint8_t> bytes) {
    Run run;
    for (; run.frames < kConvincingRun && run.end + kHeaderSize <= bytes.size(); ++run.frames) {
        const uint32_t header = readHeader(&bytes[run.end]);
        const size_t size = getFrameSize(header);
        if (size == 0 || ((header ^ readHeader(bytes.data())) & kStreamBits) != 0) break;
        run.end += size;
    }
    return run;
}

}  // namespace

bool startsWithMpegFrames(std::span<const uint8_t> bytes) {
    constexpr size_t kTrailingTagSize = 128;
    const Run run = measureRun(bytes);
    return run.frames == kConvincingRun || (run.frames > 0 && run.end + kTrailingTagSize >= bytes.size());
}

bool holdsMpegFrames(std::span<const uint8_t> bytes) {
    for (size_t start = 0; start < bytes.size(); ++start) {
        if (measureRun(bytes.subspan(start)).frames == kConvincingRun) return true;
    }
    return false;
}

}  // namespace Chime
