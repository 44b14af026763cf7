#pragma once

#include "audio/core/Result.h"

namespace vexil {

/// A sentence for the log. Most end in a blank.
const char* AudioResultText(CHIME_RESULT result);

}  // namespace vexil
