#pragma once

#include "physics/spatial/PreparedQueries.h"
#include "physics/spatial/pruning/Pruner.h"

namespace ph::Spatial {

/// Calls `search(touches)` with the test of boxes against a volume. The kind of volume is looked at once, and the
/// search is compiled for each. The test of a capsule passes some near misses.
template <typename Search>
bool searchWithBoundsTest(const Pruner::Volume& volume, const Search& search) {
    const auto searchFor = [&](const auto& solid) {
        const auto query = prepare(solid);
        return search([&](const PhBounds3& box) { return query.touches(box); });
    };
    return std::visit(searchFor, volume);
}

}  // namespace ph::Spatial
