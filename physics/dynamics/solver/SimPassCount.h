#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "physics/dynamics/solver/SimRowStream.h"
#include "physics/dynamics/solver/SimSolverBody.h"

namespace ph {

/// The figures that tell how far impulses have to travel through an island. Each pass hands them on by one body only.
struct SimIslandShape {
    std::span<const SimSolverBody> bodies;
    SimRowStream& runs;
    size_t firstRun;  ///< Its offset in `runs`, which end with the island.
    size_t runCount = 0;
    size_t jointCount = 0;     ///< Those that hold two points together.
    bool isStruckArm = false;  ///< Whether joints hold out an arm that touches something, but is not deep in it.
};

/// The least number of passes with which an island comes out as it should. Its bodies may ask for more.
uint32_t SimCountPasses(const SimIslandShape& island);

}  // namespace ph
