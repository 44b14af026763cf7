/*
 * Reads the samples of a WAVE file by way of what `readWavChunks` finds in it. `open` takes one of
 * two paths, which complete `m_WaveInfo`, and leaves the file at the first sample. From then on
 * the file's own position is the read position: `readData` measures from it what the data chunk
 * has left, and `setPosition` moves it. `read` decodes block by block if `m_CompressedBlock` has a
 * size, and otherwise takes the bytes as they come.
 */
#include "audio/codecs/WavCodec.h"

#include <algorithm>
#include <span>

#include "audio/codecs/WavChunks.h"
#include "audio/core/sounds/ImaAdpcm.h"

namespace Chime {
namespace {

/// What the GUIDs of all standard encodings have after their tag.
constexpr std::array<uint8_t, 12> kStandardSubFormat = {0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};

CHIME_SOUND_FORMAT getPcmFormat(const WavFormat& format) {
    using enum CHIME_SOUND_FORMAT;
    const bool isExtensible = format.tag == WavFormat::kExtensible;
    if (isExtensible && format.subFormatRest != kStandardSubFormat) return kNone;

    // The extensible format keeps its real tag in the sub-format: a tag of 0xFFFE with a
    // `subFormatTag` of 1 and 24 bits gives `kPcm24`.
    const uint32_t tag = isExtensible ? format.subFormatTag : format.tag;
    if (tag == WavFormat::kFloat && format.bitsPerSample == 32) return kPcmFloat;
    if (tag != WavFormat::kPcm) return kNone;
    for (const CHIME_SOUND_FORMAT integer : {kPcm8, kPcm16, kPcm24, kPcm32}) {
        if (format.bitsPerSample == 8 * getBytesPerSample(integer)) return integer;
    }
    return kNone;
}

}  // namespace

CHIME_CODEC_PLUGIN_DESC WavCodec::getDescription() {
    return {.name = "Chime Wav Codec", .type = SoundType::kWav, .create = create<WavCodec>};
}

CHIME_RESULT WavCodec::open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO&) {
    WavChunks chunks;
    CHIME_TRY(readWavChunks(m_File, chunks));
    if (!chunks.format || !chunks.dataStart) return kUnsupportedFormat;
    const WavFormat& format = *chunks.format;
    if (format.channels == 0 || format.blockAlign == 0) return kUnsupportedFormat;

    m_DataStart = *chunks.dataStart;
    m_SyncPoints = std::move(chunks.cues);
    m_WaveInfo.channels = format.channels;
    m_WaveInfo.frequency = static_cast<int>(format.frequency);
    m_WaveInfo.lengthInBytes = chunks.dataSize;
    m_WaveInfo.loopStart = chunks.loopStart;
    m_WaveInfo.loopEnd = chunks.loopEnd;
    if (chunks.loopStart < chunks.loopEnd) m_WaveInfo.mode = kModeLoop;

    const bool isImaAdpcm = format.tag == WavFormat::kImaAdpcm || format.tag == WavFormat::kImaAdpcmVariant;
    CHIME_TRY(isImaAdpcm ? openImaAdpcm(format, chunks.frames, mode & kModeCompressedSample) : openPcm(format));
    return m_File.seek(m_DataStart);
}

CHIME_RESULT WavCodec::openPcm(const WavFormat& format) {
    m_WaveInfo.format = getPcmFormat(format);
    if (m_WaveInfo.format == CHIME_SOUND_FORMAT::kNone) return kUnsupportedFormat;

    // The header's own `blockAlign` is not used for PCM. 16-bit stereo has 4 bytes a frame, so
    // 1002 bytes make 250 frames and the last 2 do not count.
    m_WaveInfo.blockAlign = m_WaveInfo.getBytesPerFrame();
    m_WaveInfo.lengthInFrames = m_WaveInfo.lengthInBytes / m_WaveInfo.blockAlign;
    if (format.tag == WavFormat::kExtensible) m_WaveInfo.channelMask = format.channelMask;
    return kOk;
}

CHIME_RESULT WavCodec::openImaAdpcm(const WavFormat& format, uint32_t statedFrames, bool keepCompressed) {
    const uint32_t framesPerBlock = format.framesPerBlock;
    if (framesPerBlock == 0 || framesPerBlock > getImaBlockCapacity(format.blockAlign, format.channels)) {
        return kUnsupportedFormat;
    }
    // Only whole blocks count. The product is taken in 64 bits, so that it cannot wrap before it
    // is held against `kEndless`.
    const uint64_t frames = uint64_t{m_WaveInfo.lengthInBytes / format.blockAlign} * framesPerBlock;
    if (frames >= CHIME_CODEC_WAVE_INFO::kEndless) return kUnsupportedFormat;

    m_WaveInfo.blockAlign = format.blockAlign;
    m_WaveInfo.framesPerBlock = framesPerBlock;
    // The sound ends within the last block. What fills that up would be heard as a gap in a loop.
    const bool endsInLastBlock = statedFrames < frames && statedFrames + uint64_t{framesPerBlock} > frames;
    // With 10 blocks of 505 frames, 5050 in all, a stated 4900 is taken. A stated 4545 would leave
    // the whole last block unused and 0 means untold, so both give 5050.
    m_WaveInfo.lengthInFrames = endsInLastBlock ? statedFrames : static_cast<uint32_t>(frames);
    if (keepCompressed) {
        m_WaveInfo.format = CHIME_SOUND_FORMAT::kImaAdpcm;
        return format.channels > kMixChannels ? kTooManyChannels : kOk;
    }
    m_WaveInfo.format = CHIME_SOUND_FORMAT::kPcm16;
    m_CompressedBlock.resize(format.blockAlign);
    // The frame size depends on the format, which must be set first.
    setDecodedBlockSize(framesPerBlock * m_WaveInfo.getBytesPerFrame());
    return kOk;
}

CHIME_RESULT WavCodec::canPointToMemory() const {
    // `framesPerBlock` is also set for blocks that stay compressed, so these are refused too.
    const bool isConverted = m_WaveInfo.framesPerBlock != 0 || m_WaveInfo.format == CHIME_SOUND_FORMAT::kPcm8;
    return isConverted ? kCannotPointToMemory : kOk;
}

CHIME_RESULT WavCodec::readData(void* buffer, uint32_t size, uint32_t& bytesRead) {
    const uint32_t dataEnd = m_DataStart + m_WaveInfo.lengthInBytes;
    // Past the end this gives 0 instead of wrapping. With 100 bytes left, a request for 400 reads
    // 100 and answers `kEndOfFile`.
    const uint32_t available = dataEnd - std::min(m_File.tell(), dataEnd);
    CHIME_TRY(m_File.read(buffer, std::min(size, available), bytesRead));
    return size > available ? kEndOfFile : kOk;
}

CHIME_RESULT WavCodec::read(void* buffer, uint32_t size, uint32_t& bytesRead) {
    bytesRead = 0;
    if (m_CompressedBlock.empty()) {
        const CHIME_RESULT result = readData(buffer, size, bytesRead);
        // Of all widths, only 8-bit samples are stored unsigned.
        if (m_WaveInfo.format == CHIME_SOUND_FORMAT::kPcm8) {
            // Flipping the top bit turns 0 to 255 into -128 to 127: silence, 0x80, becomes 0.
            for (uint8_t& sample : std::span(static_cast<uint8_t*>(buffer), bytesRead)) sample ^= 0x80;
        }
        return result;
    }

    const uint32_t decodedSize = m_WaveInfo.framesPerBlock * m_WaveInfo.getBytesPerFrame();
    if (size < decodedSize) return kInvalidParameter;
    uint32_t compressedSize = 0;
    // A block that is cut short fails here with `kEndOfFile`, and `bytesRead` stays 0.
    CHIME_TRY(readData(m_CompressedBlock.data(), m_WaveInfo.blockAlign, compressedSize));
    CHIME_TRY(decodeImaBlock(m_CompressedBlock.data(), m_WaveInfo.channels, m_WaveInfo.framesPerBlock,
                             static_cast<int16_t*>(buffer)));
    bytesRead = decodedSize;
    return kOk;
}

CHIME_RESULT WavCodec::setPosition(uint32_t frame) {
    const uint32_t framesPerBlock = std::max(m_WaveInfo.framesPerBlock, 1u);
    frame = std::min(frame, m_WaveInfo.lengthInFrames);
    // Decoding can only begin at the start of a block. At 505 frames per block, frame 1200 seeks
    // to block 2, which starts at frame 1010, and discards the other 190. PCM counts as blocks of
    // one frame.
    CHIME_TRY(m_File.seek(m_DataStart + frame / framesPerBlock * m_WaveInfo.blockAlign));
    return discard(frame % framesPerBlock * m_WaveInfo.getBytesPerFrame());
}

}  // namespace Chime
