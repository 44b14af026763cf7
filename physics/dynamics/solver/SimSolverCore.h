#pragma once

#include <cstdint>
#include <span>

#include "physics/dynamics/solver/SimHangingLoads.h"
#include "physics/dynamics/solver/SimLoadBearing.h"
#include "physics/dynamics/solver/SimPairAccumulator.h"
#include "physics/dynamics/solver/SimPivots.h"
#include "physics/dynamics/solver/SimPushers.h"
#include "physics/dynamics/solver/SimSchedule.h"

namespace ph {

/// Solves a batch of islands by projected Gauss-Seidel iteration: each row in turn applies the impulse that brings its
/// relative velocity to the target, as far as its limits allow.
class SimSolverCore {
public:
    /// Forgets the last batch. Rows point at their bodies, so their number must be known first.
    void beginBatch(size_t bodyCount, const SimStepSettings& step);

    SimSolverBody& addBody(const SimBodyAtom& atom);

    /// For the constraints of an island, once it has all its bodies.
    SimRowContext getRowContext() { return {runs, world, step, loadBearing, hangingLoads, island}; }

    /// Makes an island of the rows that were added since the last one.
    void endIsland(uint32_t iterationCount);

    /// Runs each island's velocity passes, and keeps the bodies' velocities as their integration velocities. One more
    /// pass then runs without the position corrections, so that pushing bodies apart adds no energy. Islands of
    /// contacts take several. Before all that, joints have some to themselves. The impulses go to the constraints, and
    /// the pairs that passed their report threshold are appended to `reportedPairs`.
    void solve(LowArray<DynAtomPair>& reportedPairs);

private:
    template <class Block>
    void buildBlock(std::span<const SimSchedule::Entry> entries);
    void buildBlocks();

    template <class Visitor>
    void forEachBlock(Visitor visit);

    SimStepSettings step;
    LowArray<SimSolverBody> bodies;
    SimSolverBody world;
    SimSolverBody discarded;
    SimRowStream runs;
    SimLoadBearing loadBearing;
    SimHangingLoads hangingLoads;
    size_t islandStart = 0;  ///< In `runs`.
    SimSchedule schedule;
    uint32_t mostIterations = 0;
    uint32_t bearingPasses = 0;  ///< The least number for the joints of any island.
    // These are of the island that is being added.
    size_t firstBody = 0;
    SimIslandNotes island;
    bool hasUnmovable = false;  ///< Whether it has a body that no impulse moves.
    SimPushers pushers;
    SimPivots pivots;
    // And these of the whole batch again.
    uint32_t mostSettlingPasses = 0;
    bool hasSqueezed = false;  ///< Whether any block is squeezed.
    SimRowStream blocks;
    SimPairAccumulator accumulator;
};

}  // namespace ph
