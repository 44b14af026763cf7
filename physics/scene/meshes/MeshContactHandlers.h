#pragma once

#include "physics/scene/pairs/CollisionMap.h"

// The core's contacts with a triangle mesh, which is the second shape of each handler.

namespace ph {

ContactHandler contactPlaneMesh;
ContactHandler contactSphereMesh;
ContactHandler contactBoxMesh;
ContactHandler contactCapsuleMesh;
ContactHandler contactConvexMesh;

/// Both meshes need a penetration map. The first pair ever to lack one is reported.
ContactHandler contactMeshMesh;

}  // namespace ph
