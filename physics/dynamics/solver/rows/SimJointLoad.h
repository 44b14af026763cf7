#pragma once

#include <cmath>

#include "physics/foundation/math/Float4.h"

namespace ph {

/// What the rows of a joint applied along, or about, their directions in one step, in N·s or N·m·s.
struct SimJointLoad {
    Float4 sum{};
    float breakingImpulse = 0;
    bool broken = false;

    /// Takes the impulse of a row that has been concluded.
    void add(Float4 direction, float impulse, bool canBreak) {
        sum += direction * impulse;
        // A row stops exactly at the threshold, and its direction has length 1 only up to rounding.
        broken |= canBreak && std::fabs(impulse) >= breakingImpulse * 0.9999f;
    }
};

}  // namespace ph
