#pragma once

#include <cstdint>
#include <span>

#include "physics/dynamics/DynAtom.h"
#include "physics/dynamics/solver/SimPairAccumulator.h"
#include "physics/dynamics/solver/SimSchedule.h"
#include "physics/dynamics/solver/blocks/SimBlock.h"

namespace ph {

/// Solves a batch of islands by projected Gauss-Seidel iteration: each row in turn applies the impulse that brings its
/// relative velocity to the target, as far as its limits allow.
class SimSolverCore {
public:
    /// Forgets the last batch. Rows point at their bodies, so their number must be known first.
    void beginBatch(size_t bodyCount, const SimStepSettings& step);

    /// `formerVelocity` is what the atom had before the forces of the step.
    SimSolverBody& addBody(const SimBodyAtom& atom, const DynVelocity& formerVelocity);

    /// For the constraints of an island, once it has all its bodies.
    SimRowContext beginRows(uint32_t iterationCount);

    /// Makes an island of the rows that were added since the last one.
    void endIsland();

    /// Runs each island's velocity passes, and keeps the bodies' velocities as their integration velocities. One more
    /// pass then runs without the position corrections, so that pushing bodies apart adds no energy. The impulses go
    /// to the constraints, and the pairs that passed their report threshold are appended to `reportedPairs`.
    void solve(LowArray<DynAtomPair>& reportedPairs);

private:
    template <class Block>
    void buildBlock(std::span<const SimSchedule::Entry> entries);
    void buildBlocks();

    template <class Visitor>
    void forEachBlock(Visitor visit);

    template <class Visitor>
    void forEachBody(uint32_t substep, Visitor visit);

    template <SimSolverPass pass>
    void runPass(uint32_t substep);
    void runSubstep(uint32_t substep);
    void partDeepBodies();

    SimStepSettings step;
    SimStepSettings islandStep;  ///< Of the island that is being added.
    uint32_t islandSubsteps = 1;
    LowArray<SimSolverBody> bodies;
    size_t islandBodies = 0;  ///< Where those of the island start.
    SimSolverBody world;
    SimSolverVelocity discarded{};
    SimRowStream runs;
    size_t islandStart = 0;  ///< In `runs`.
    SimSchedule schedule;
    uint32_t mostSubsteps = 0;  ///< Of all islands.
    SimRowStream blocks;
    SimPairAccumulator accumulator;
};

}  // namespace ph
