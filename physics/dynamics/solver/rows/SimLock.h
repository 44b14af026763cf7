#pragma once

#include <array>

#include "physics/dynamics/solver/rows/SimJointLoad.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"

namespace ph {

/// Up to three rigid rows that lock linear or angular freedoms of a joint. They do what as many `SimSoftRow`s would,
/// at a fraction of the cost.
struct SimLock : SimRun {
    static constexpr SimRowKind kKind = SimRowKind::kLock;
    static constexpr int kMaxAxes = 3;

    struct Axis {
        PhVec3 direction;  ///< Zero for an axis that is not used.
        float error = 0;   ///< How far side 0 has strayed from side 1 along or about it.
    };

    std::array<Axis, kMaxAxes> axes;
    int count = 0;
    bool isAngular = false;
    PhVec3 arm0;  ///< From each side's centre of mass to its anchor, unless the lock is angular.
    PhVec3 arm1;
    float relaxation;    ///< Scales every correction but the last.
    SimJointLoad* load;  ///< Receives the impulses in the end. Its breaking impulse is their bound.
    PhVec3* impulse;     ///< Their sum in the last step, to start from, and in the end that of this one.

    void add(const PhVec3& direction, float error) { axes[count++] = {direction, error}; }
};

}  // namespace ph
