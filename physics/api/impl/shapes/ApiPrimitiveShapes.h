#pragma once

#include <memory>

#include "physics/api/impl/shapes/ApiShape.h"

namespace ph {

/// Makes the public shape of a kind for an actor, still to be loaded. Null for an unknown kind.
std::unique_ptr<ApiShape> makeApiShape(PhShapeType type, Actor& actor);

}  // namespace ph
