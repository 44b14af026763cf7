#pragma once

#include <optional>
#include <span>

#include "physics/foundation/math/Primitives.h"
#include "physics/geo/GeoContainer.h"

namespace ph {

/// The triangles of the hull of distinct points, in either winding.
///
/// The points go one by one into a Delaunay tetrahedralisation inside a far larger tetrahedron. Only the tetrahedra
/// that touch that one are kept, and those with just one of its corners stand on the hull. Nothing when a point opens
/// too large a cavity.
std::optional<GeoScratch<TriangleIndices>> computeDelaunayHull(std::span<const PhVec3> points);

}  // namespace ph
