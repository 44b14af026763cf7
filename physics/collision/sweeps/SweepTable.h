#pragma once

#include <tuple>

#include "physics/collision/sweeps/BoxSweeps.h"
#include "physics/collision/sweeps/CapsuleSweeps.h"

namespace ph {

/// Picks the sweep of a box or a capsule against a plane, a sphere, a box or a capsule by the two types.
template <class Mover, class Obstacle>
std::optional<SweepHit> SweepAgainst(const Mover& mover, const Obstacle& obstacle, const SweepPath& path) {
    static constexpr std::tuple kSweeps{&SweepBoxVsPlane,   &SweepBoxVsSphere,     &SweepBoxVsBox,
                                        &SweepBoxVsCapsule, &SweepCapsuleVsPlane,  &SweepCapsuleVsSphere,
                                        &SweepCapsuleVsBox, &SweepCapsuleVsCapsule};
    using Sweep = std::optional<SweepHit> (*)(const Mover&, const Obstacle&, const SweepPath&);
    return std::get<Sweep>(kSweeps)(mover, obstacle, path);
}

}  // namespace ph
