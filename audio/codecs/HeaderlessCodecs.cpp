/*
 * Serves sounds that have no header to parse. The format is copied from what the creator states,
 * and the length follows from the file's size. The user reader shares that `open`, but replaces
 * reading and seeking.
 */
#include "audio/codecs/HeaderlessCodecs.h"

namespace Chime {

CHIME_CODEC_PLUGIN_DESC RawCodec::getDescription() {
    return {.name = "Chime Raw Codec", .type = SoundType::kRaw, .onlyWhenSuggested = true, .create = create<RawCodec>};
}

CHIME_RESULT RawCodec::open(CHIME_MODE, const CHIME_CREATESOUNDEXINFO& info) {
    CHIME_TRY(m_File.seek(0));
    if (getBytesPerSample(info.format) == 0) return kUnsupportedFormat;

    m_WaveInfo.format = info.format;
    m_WaveInfo.channels = info.channels;
    m_WaveInfo.frequency = info.defaultFrequency;
    m_WaveInfo.lengthInBytes = m_File.getSize();
    m_WaveInfo.blockAlign = m_WaveInfo.getBytesPerFrame();
    // 16-bit stereo has 4 bytes a frame, so 1002 bytes count as 250 frames. A frame of 0 bytes
    // must not become a divisor.
    if (m_WaveInfo.blockAlign != 0) m_WaveInfo.lengthInFrames = m_WaveInfo.lengthInBytes / m_WaveInfo.blockAlign;
    return kOk;
}

CHIME_RESULT RawCodec::read(void* buffer, uint32_t size, uint32_t& bytesRead) {
    return m_File.read(buffer, size, bytesRead);
}

CHIME_RESULT RawCodec::setPosition(uint32_t frame) {
    // Widened before the multiplication, as the product may need more than 32 bits.
    return m_File.seek(uint64_t{frame} * m_WaveInfo.blockAlign);
}

CHIME_CODEC_PLUGIN_DESC UserReaderCodec::getDescription() {
    return {.name = "Chime User Reader Codec",
            .type = SoundType::kUser,
            .onlyWhenSuggested = true,
            .create = create<UserReaderCodec>};
}

CHIME_RESULT UserReaderCodec::read(void*, uint32_t size, uint32_t& bytesRead) {
    bytesRead = size;
    return kOk;
}

}  // namespace Chime
