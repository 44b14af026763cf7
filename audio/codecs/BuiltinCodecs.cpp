/*
 * Lists the descriptions from which the built-in codecs are created. The last three are marked
 * `onlyWhenSuggested`, so they do not compete for unknown files.
 */
#include "audio/codecs/BuiltinCodecs.h"

#include "audio/codecs/HeaderlessCodecs.h"
#include "audio/codecs/MpegCodec.h"
#include "audio/codecs/WavCodec.h"
#include "audio/tracker/XMCodec.h"

namespace Chime {

std::vector<CHIME_CODEC_PLUGIN_DESC> getBuiltinCodecs() {
    return {
        WavCodec::getDescription(),        XMCodec::getDescription(),  MpegCodec::getDescription(),
        AudioQueueCodec::getDescription(), RawCodec::getDescription(), UserReaderCodec::getDescription(),
    };
}

}  // namespace Chime
