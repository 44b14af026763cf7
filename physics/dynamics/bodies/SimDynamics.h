#pragma once

#include <span>

#include "physics/dynamics/bodies/SimIslands.h"
#include "physics/dynamics/constraints/SimContactConstraint.h"
#include "physics/dynamics/constraints/SimCustomConstraint.h"
#include "physics/dynamics/context/SimProfiler.h"
#include "physics/dynamics/context/SimWorkers.h"
#include "physics/dynamics/joints/SimD6Joint.h"

namespace ph {

/// The atoms and constraints of a context, and the update that moves them.
///
/// Awake atoms that are tied by constraints or touching contacts form an island. Islands share nothing that changes,
/// so they are solved independently, each to the same result on any thread. When an atom sleeps is not decided here.
class SimDynamics {
public:
    SimDynamics(SimChangeLog& changes, SimWorkers& workers, SimProfiler& profiler)
        : islands(changes, atoms), changes(changes), workers(workers), profiler(profiler) {}

    void update(float dt, const SimNarrowPhase& narrowPhase);

    /// The number of atoms at which a batch of islands is closed.
    void setIslandBatchLimit(uint32_t atomCount);

    /// The pairs whose summed contact impulse passed their threshold in the last update.
    std::span<const DynAtomPair> getAtomPairs() const { return atomPairs; }

    SimAtomPool atoms;
    SimIslands islands;
    LowPool<SimCustomConstraint, 512, 2048> customConstraints;
    LowPool<SimContactConstraint, 512, 2048> contactConstraints;
    LowPool<SimD6Joint, 16, 2048> d6Joints;
    SimStepSettings settings;

private:
    void listBatches();
    void solveIslands(std::span<const uint32_t> roots, SimThreadContext& thread);
    /// Updates the velocities of an island, and hands its bodies and rows to the solver.
    void beginIsland(SimBodyAtom& root, SimSolverCore& solver) const;
    void collectResults();

    SimChangeLog& changes;
    SimWorkers& workers;
    SimProfiler& profiler;
    /// Enough to fill the solver's lanes and to be worth a thread, and few enough for the cache.
    uint32_t islandBatchLimit = 192;
    SimBatchList batches;  ///< Of the islands, by their roots.
    LowArray<DynAtomPair> atomPairs;
};

}  // namespace ph
