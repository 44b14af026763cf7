#pragma once

#include <vector>

#include "audio/core/sounds/Codec.h"

namespace Chime {

/// In the order in which they are offered a file: those with a sure signature come first.
std::vector<CHIME_CODEC_PLUGIN_DESC> getBuiltinCodecs();

}  // namespace Chime
