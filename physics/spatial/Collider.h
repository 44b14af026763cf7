#pragma once

#include <cstdint>

// What the ray collider and the volume colliders share.

namespace ph::Spatial {

/// The work that one query took: the figures to watch when choosing a tree's rules and layout.
struct ColliderCounters {
    uint32_t nodeTests = 0;
    uint32_t triangleTests = 0;
};

inline constexpr char kCoherenceNeedsFirstContact[] = "Temporal coherence only works with First contact mode!";

}  // namespace ph::Spatial
