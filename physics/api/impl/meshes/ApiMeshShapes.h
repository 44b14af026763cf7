#pragma once

#include <memory>

#include "physics/api/impl/shapes/ApiShape.h"

namespace ph {

// The public shapes over cooked meshes, still to be loaded.

std::unique_ptr<ApiShape> makeApiConvexShape(Actor& actor);
std::unique_ptr<ApiShape> makeApiTriangleMeshShape(Actor& actor);

}  // namespace ph
