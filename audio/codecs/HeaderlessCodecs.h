#pragma once

#include "audio/core/sounds/Codec.h"

namespace Chime {

/// A file of bare PCM, in the format that the creator of the sound states.
class RawCodec : public Codec {
public:
    static CHIME_CODEC_PLUGIN_DESC getDescription();

    using Codec::Codec;
    CHIME_RESULT open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info) override;
    CHIME_RESULT read(void* buffer, uint32_t size, uint32_t& bytesRead) override;
    CHIME_RESULT canPointToMemory() const override { return kOk; }

private:
    CHIME_RESULT setPosition(uint32_t frame) override;
};

/// Describes a sound whose samples come from its creator. It claims every read without touching the buffer, which
/// the sound then hands to the creator's callback.
class UserReaderCodec final : public RawCodec {
public:
    static CHIME_CODEC_PLUGIN_DESC getDescription();

    using RawCodec::RawCodec;
    CHIME_RESULT read(void* buffer, uint32_t size, uint32_t& bytesRead) override;

private:
    CHIME_RESULT setPosition(uint32_t) override { return kOk; }
};

}  // namespace Chime
