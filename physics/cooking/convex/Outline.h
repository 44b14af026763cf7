#pragma once

#include <array>
#include <optional>
#include <span>

#include "physics/geo/GeoContainer.h"

namespace ph {

/// Two vertex indices, in either order.
using OutlineEdge = std::array<uint32_t, 2>;

/// Joins edges into one chain of vertices, which ends where it starts if the edges form a loop. An edge that is given
/// twice cancels itself. Nothing when some are left over.
std::optional<GeoScratch<uint32_t>> outlineFromEdges(std::span<const OutlineEdge> edges);

}  // namespace ph
