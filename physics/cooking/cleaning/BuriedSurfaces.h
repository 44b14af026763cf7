#pragma once

#include "physics/cooking/cleaning/MeshCleaning.h"

namespace ph {

/// Drops the surfaces by which the blocks of a model stand against each other, face to face. Nothing can touch them,
/// but a body that slides over the seam between two blocks would catch on them. Returns the edges that are left.
EdgeList dropBuriedSurfaces(CleanMesh& clean);

}  // namespace ph
