#pragma once

#include <vector>

#include "physics/foundation/math/Primitives.h"

namespace ph {

class Scene;

/// Appends, in world space, the triangles of the scene's static meshes that touch the bounds. Takes the scene's lock.
void appendStaticTriangles(Scene& scene, const PhBounds3& bounds, std::vector<PhTriangle>& triangles);

}  // namespace ph
