#pragma once

#include <memory>

#include "physics/api/impl/shapes/ApiShape.h"

namespace ph {

/// Still to be loaded, like all that `makeApiShape` makes.
std::unique_ptr<ApiShape> makeApiWheelShape(Actor& actor);

}  // namespace ph
