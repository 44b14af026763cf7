#pragma once

#include "base/math/XorshiftRandom.h"

namespace vexil {

/// The generator behind the scripts' `Random`. It starts at a random place.
XorshiftRandom& GetScriptRandom();

}  // namespace vexil
