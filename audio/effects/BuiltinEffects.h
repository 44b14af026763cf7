/*
 * Declares the function that lists the built-in effects' descriptions.
 */
#pragma once

#include <vector>

#include "audio/core/mixing/DSP.h"

namespace Chime {

std::vector<CHIME_DSP_PLUGIN_DESC> getBuiltinEffects();

}  // namespace Chime
