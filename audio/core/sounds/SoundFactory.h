#pragma once

#include <memory>
#include <vector>

#include "audio/core/sounds/Codec.h"
#include "audio/core/sounds/Sound.h"

namespace Chime {

class StreamFeeder;

/// Opens a file, finds the codec that accepts it, and makes the kind of sound that the mode asks for. It shares
/// nothing that changes, so any thread may use a copy.
struct SoundFactory {
    CHIME_RESULT create(const void* nameOrData, CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info,
                        std::unique_ptr<Sound>& sound) const;

    std::shared_ptr<Mixer> mixer;
    std::shared_ptr<StreamFeeder> streams;
    std::vector<CHIME_CODEC_PLUGIN_DESC> codecs;  ///< In the order that they are asked.
    uint32_t fileBlockSize = 16384;               ///< In bytes.
};

}  // namespace Chime
