#include "audio/codecs/BuiltinCodecs.h"

#include "audio/codecs/HeaderlessCodecs.h"
#include "audio/codecs/MpegCodec.h"
#include "audio/codecs/WavCodec.h"

namespace Chime {

std::vector<CHIME_CODEC_PLUGIN_DESC> getBuiltinCodecs() {
    return {
        WavCodec::getDescription(), MpegCodec::getDescription(),       AudioQueueCodec::getDescription(),
        RawCodec::getDescription(), UserReaderCodec::getDescription(),
    };
}

}  // namespace Chime
