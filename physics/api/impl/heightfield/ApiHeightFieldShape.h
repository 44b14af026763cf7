#pragma once

#include <memory>

#include "physics/api/impl/shapes/ApiShape.h"

namespace ph {

/// Still to be loaded.
std::unique_ptr<ApiShape> makeApiHeightFieldShape(Actor& actor);

}  // namespace ph
