#pragma once

#include "physics/cooking/IndexedMesh.h"

namespace ph {

/// A hull of a few dozen faces around `hull` with `skinWidth` to spare: a box, cropped by those of the hull's planes
/// that cut the most off it. Sharp edges are bevelled, so that they do not grow into long spikes.
std::optional<IndexedMesh> inflateHull(const IndexedMesh& hull, float skinWidth);

}  // namespace ph
