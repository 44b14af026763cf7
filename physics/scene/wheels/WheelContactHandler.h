#pragma once

#include "physics/scene/pairs/CollisionMap.h"

namespace ph {

/// For a wheel, on either side, and a shape of any other kind.
ContactHandler contactWheel;

}  // namespace ph
