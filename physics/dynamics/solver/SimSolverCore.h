#pragma once

#include <cstdint>
#include <span>

#include "physics/dynamics/solver/SimPairAccumulator.h"
#include "physics/dynamics/solver/SimRowStream.h"

// Projected Gauss-Seidel iteration: each row in turn applies the impulse that brings its relative velocity to the
// target, as far as its limits allow. `rows` are whole blocks of a `SimRowStream`.

namespace ph {

/// Runs all but the last of the `iterationCount` velocity passes over the rows of one island.
void SimRunEarlyPasses(std::span<std::byte> rows, uint32_t iterationCount);

/// Runs the last velocity pass over the rows of any number of islands, and keeps the bodies' velocities as their
/// integration velocities. One more pass then runs without the position corrections, so that pushing bodies apart
/// adds no energy; it also hands out the impulses.
void SimRunLastPasses(std::span<std::byte> rows, std::span<SimSolverBody> bodies, SimPairAccumulator& accumulator);

}  // namespace ph
