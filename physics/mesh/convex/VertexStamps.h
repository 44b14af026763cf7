#pragma once

#include <algorithm>
#include <utility>

#include "physics/foundation/LowMemory.h"

namespace ph {

/// Lets a search visit each vertex of a mesh once without clearing a flag per vertex beforehand.
class VertexStamps {
public:
    /// Starts a search in which none of the first `vertexCount` vertices has been visited.
    void begin(size_t vertexCount) {
        if (vertexCount > stamps.size()) stamps.resize((vertexCount / kGranularity + 1) * kGranularity);
        if (++current == 0) {
            std::ranges::fill(stamps, 0);
            current = 1;
        }
    }

    /// Marks the vertex; true the first time in a search.
    bool visit(size_t vertex) { return std::exchange(stamps[vertex], current) != current; }

private:
    static constexpr size_t kGranularity = 256;

    LowArray<uint32_t> stamps;
    uint32_t current = 0;
};

}  // namespace ph
