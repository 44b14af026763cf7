#pragma once

#include <memory>

#include "physics/scene/shapes/Shape.h"

namespace ph {

/// Makes the class of shape that the description's geometry calls for. Use `Scene::createShape`.
std::unique_ptr<Shape> makeShape(RbActor& actor, const CoreShapeDesc& desc);

}  // namespace ph
