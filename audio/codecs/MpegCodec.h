#pragma once

#include "audio/core/sounds/Codec.h"

struct mpg123_handle_struct;

namespace Chime {

/// MPEG audio of layers II and III, decoded to 16-bit PCM by libmpg123. The encoder's delay and padding are dropped
/// where the file tells of them, and seeks are exact to the frame.
class MpegCodec : public Codec {
public:
    static CHIME_CODEC_PLUGIN_DESC getDescription();

    explicit MpegCodec(File& file);
    CHIME_RESULT open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info) override;
    /// Delivers at most 16 KiB.
    CHIME_RESULT read(void* buffer, uint32_t size, uint32_t& bytesRead) override;

private:
    CHIME_RESULT checkSignature(bool maySearch);
    CHIME_RESULT openDecoder();
    CHIME_RESULT readWaveInfo(uint32_t knownFrames);
    CHIME_RESULT setPosition(uint32_t frame) override;

    std::unique_ptr<mpg123_handle_struct, void (*)(mpg123_handle_struct*)> m_Decoder;
};

/// Whatever the host's own decoder reads. On Linux that is MPEG, and there is no hardware for it.
class AudioQueueCodec final : public MpegCodec {
public:
    static CHIME_CODEC_PLUGIN_DESC getDescription();

    using MpegCodec::MpegCodec;
    CHIME_RESULT open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info) override;
};

}  // namespace Chime
