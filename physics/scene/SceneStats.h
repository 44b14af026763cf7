#pragma once

#include <algorithm>
#include <cstdint>

namespace ph {

/// A number and the largest it has been.
struct PeakCounter {
    int32_t current = 0;
    int32_t peak = 0;

    void set(int32_t value) {
        current = value;
        peak = std::max(peak, value);
    }

    void add(int32_t change) { set(current + change); }
};

struct SceneStats {
    PeakCounter pairs;         ///< Of shapes that are close and not filtered out.
    PeakCounter activeActors;  ///< In the last substep.
    PeakCounter staticShapes;
    PeakCounter dynamicShapes;
};

}  // namespace ph
