#pragma once

#include <cstdint>
#include <span>

#include "physics/dynamics/solver/SimPairAccumulator.h"
#include "physics/dynamics/solver/SimRowStream.h"

namespace ph {

/// Solves the rows of one island, of which there must be some, by projected Gauss-Seidel iteration: each row in turn
/// applies the impulse that brings its relative velocity to the target, as far as its limits allow.
///
/// After `iterationCount` passes (at least one) the bodies' velocities are kept as their integration velocities. One
/// more pass then runs without the position corrections, so that pushing bodies apart adds no energy.
void SimSolveRows(SimRowStream& rows, std::span<SimSolverBody> bodies, uint32_t iterationCount,
                  SimPairAccumulator& accumulator);

}  // namespace ph
