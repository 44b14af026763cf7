#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "physics/dynamics/solver/SimSolverBody.h"

namespace ph {

/// What tells how far impulses have to travel through an island. Each pass hands them on by one body only.
struct SimIslandShape {
    std::span<const SimSolverBody> bodies;
    size_t runCount = 0;
    size_t jointCount = 0;     ///< Those that hold two points together.
    bool isLoosePile = false;  ///< Whether its bodies touch, and no joint holds any of them.
    bool isStruckArm = false;  ///< Whether joints hold out an arm that touches something, but is not deep in it.

    size_t countMovable() const;
    /// Whether its bodies have so many neighbours that these hold them up.
    bool isHeap() const { return isLoosePile && runCount >= 2 * countMovable(); }
};

/// The least number of passes with which an island comes out as it should. Its bodies may ask for more.
uint32_t SimCountPasses(const SimIslandShape& island);

}  // namespace ph
