#pragma once

#include <array>

#include "physics/collision/LowGeometry.h"

namespace ph {

/// How two solids have moved in the last step.
struct LowMotion {
    struct Turn {
        PhVec3 center{};    ///< Where that is now.
        PhVec3 rotation{};  ///< The axis times the angle.
        PhVec3 spin{};      ///< The same of what a script turns by a velocity.
    };

    PhVec3 way{};  ///< Of the first one's centre, as seen from the second's.
    std::array<Turn, 2> turns{};
    /// Where the first one may leave to although it has not come from there: up, for what a script moves over a kerb.
    PhVec3 kerbExit{};

    /// Less takes only the ends of what is a thousand times as long as it lies in others anywhere.
    bool isTurning() const {
        constexpr float kLeastTurn = 1e-3f;
        return (turns[0].rotation - turns[1].rotation).lengthSquared() > square(kLeastTurn);
    }

    /// How the two were turned before the last `share` of the step.
    std::array<LowCachedTransform, 2> turnBack(const std::array<LowCachedTransform, 2>& poses, float share) const;
};

}  // namespace ph
