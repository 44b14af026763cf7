#pragma once

#include <array>

#include "physics/collision/LowGeometry.h"

namespace ph {

/// How two solids have moved in the last step.
struct LowMotion {
    struct Turn {
        PhVec3 center{};    ///< About which it turned, where that is now.
        PhVec3 rotation{};  ///< The axis times the angle.
        PhVec3 spin{};      ///< The same by its velocity, if it has no mass; else zero.
    };

    PhVec3 way{};  ///< Of the first one's centre, as seen from the second's.
    std::array<Turn, 2> turns{};

    /// A smaller turn matters only to a solid that is a thousand times as long as it lies deep in others.
    bool isTurning() const {
        constexpr float kLeastTurn = 1e-3f;
        return (turns[0].rotation - turns[1].rotation).lengthSquared() > square(kLeastTurn);
    }

    /// How the two were turned before the last `share` of the step.
    std::array<LowCachedTransform, 2> turnBack(const std::array<LowCachedTransform, 2>& poses, float share) const;
};

}  // namespace ph
