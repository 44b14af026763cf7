#pragma once

#include "physics/cooking/cleaning/MeshCleaning.h"

namespace ph {

/// Drops the surfaces by which the blocks of a model stand against each other, face to face. Nothing can touch them,
/// but what slides over the seam between two blocks would catch on them. Returns the edges of what is left.
EdgeList dropBuriedSurfaces(CleanMesh& clean);

}  // namespace ph
