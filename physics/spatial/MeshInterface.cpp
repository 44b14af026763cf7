/*
 * Counts degenerate triangles and reorders a mesh's triangles in place.
 */
#include "physics/spatial/MeshInterface.h"

#include "physics/geo/GeoContainer.h"

namespace ph::Spatial {

size_t MeshInterface::CountDegenerates() const {
    return static_cast<size_t>(std::ranges::count_if(triangles, hasRepeatedIndex));
}

bool MeshInterface::RemapClient(std::span<const uint32_t> permutation) const {
    if (permutation.empty() || permutation.size() != triangles.size()) return false;
    // The owner has already moved the triangles here; moving them again would apply the
    // permutation twice.
    if (onRemap && !onRemap(permutation)) return true;

    // The copy is needed because writing overwrites triangles still to be read.
    const GeoScratch<TriangleIndices> former(triangles.begin(), triangles.end());
    std::ranges::transform(permutation, triangles.begin(), [&](uint32_t index) { return former[index]; });
    return true;
}

}  // namespace ph::Spatial
