#pragma once

#include "physics/cooking/IndexedMesh.h"

// Repairs to the triangles of a convex surface.

namespace ph {

/// Keeps one of the triangles that have the same indices in the same order. False when there were any.
bool removeDuplicateFaces(IndexedMesh& surface);

/// Turns the triangles that face the mean of the vertices. False when there were any.
bool fixWinding(IndexedMesh& surface);

/// Removes each triangle of almost no area by merging the ends of its shortest edge. False when that leaves no more
/// than a tetrahedron.
bool collapseSlivers(IndexedMesh& surface);

}  // namespace ph
