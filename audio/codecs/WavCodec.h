#pragma once

#include "audio/core/sounds/Codec.h"

namespace Chime {

struct WavFormat;

/// RIFF/WAVE files: integer PCM of 8 to 32 bits, floats and IMA ADPCM, with their loop and their labelled cues.
///
/// IMA ADPCM is read as 16-bit PCM, or with `kModeCompressedSample` as the blocks that the file holds.
class WavCodec final : public Codec {
public:
    static CHIME_CODEC_PLUGIN_DESC getDescription();

    using Codec::Codec;
    CHIME_RESULT open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info) override;
    CHIME_RESULT read(void* buffer, uint32_t size, uint32_t& bytesRead) override;
    CHIME_RESULT canPointToMemory() const override;

private:
    CHIME_RESULT openPcm(const WavFormat& format);
    CHIME_RESULT openImaAdpcm(const WavFormat& format, uint32_t statedFrames, bool keepCompressed);
    CHIME_RESULT setPosition(uint32_t frame) override;
    CHIME_RESULT setRawPosition(uint32_t byte) override { return m_File.seek(uint64_t{m_DataStart} + byte); }
    /// Stops at the end of the data chunk.
    CHIME_RESULT readData(void* buffer, uint32_t size, uint32_t& bytesRead);

    std::vector<uint8_t> m_CompressedBlock;  ///< Empty unless IMA ADPCM is being decoded.
};

}  // namespace Chime
