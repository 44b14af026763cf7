#pragma once

#include "base/math/XorshiftRandom.h"

namespace vexil {

/// The generator behind the scripts' `Random`. It starts from the time of day.
XorshiftRandom& GetScriptRandom();

}  // namespace vexil
