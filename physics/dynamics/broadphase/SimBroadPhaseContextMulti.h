#pragma once

#include <optional>

#include "physics/dynamics/broadphase/SimBroadPhase.h"
#include "physics/dynamics/context/SimWorkers.h"

namespace ph {

/// A sweep and prune for each cell of a grid, over the volumes that reach into it. In a wide world this keeps apart
/// the many volumes that are far from each other and yet pass each other on one axis. A cell in which nothing changed
/// costs nothing.
///
/// Every cell knows the whole bounds of its volumes, so cells that see the same pair agree on it, and all of them
/// write to the one pair map.
///
/// The grid is the one that was set, or else it follows the volumes: as their number and their spread change, they are
/// now and then all moved to a grid that suits them better. A few volumes share a single cell.
class SimBroadPhaseContextMulti final : public SimBroadPhase {
public:
    SimBroadPhaseContextMulti(SimChangeLog& changes, SimWorkers& workers, bool dropPairsByChain,
                              bool gridFollowsVolumes)
        : SimBroadPhase(changes),
          workers(workers),
          dropPairsByChain(dropPairsByChain),
          gridFollowsVolumes(gridFollowsVolumes) {}

private:
    using CellSet = SimGrid::CellSet;

    /// The cells that hold a volume, and its box in each.
    struct Membership {
        CellSet cells = 0;
        std::array<SimBoxIndex, SimGrid::kMaxCells> boxes{};
    };

    /// A volume and the cells that it covers now.
    struct Coverage {
        uint32_t volume;
        CellSet covered;
    };

    void takeOutVolumes(const LowBitMap& removed) override;
    void placeVolumes(const LowBitMap& changed) override;

    void buildCells(const SimGridSettings& settings);
    void moveWithinCells(const LowBitMap& changed);
    void applyMoves(CellSet touched);
    bool isFitDue() const;
    void fitGrid();
    void leaveOldCells();
    void enterNewCells();

    /// Queues the removal of a volume from some of its cells, and returns these.
    CellSet queueLeaving(Membership& membership, CellSet left);

    SimWorkers& workers;
    bool dropPairsByChain;
    bool gridFollowsVolumes;
    SimGridSettings fitted{.cellCounts = {1, 1}, .extents = {1, 1}};
    uint32_t movesSinceFit = 0;  ///< Of single volumes.
    uint32_t volumesAtFit = 0;
    std::optional<SimGrid> grid;  ///< None before the first update.
    LowArray<SimSweepAndPrune> cells;
    LowArray<Membership> memberships;  ///< By volume.

    // Of the update under way.
    LowArray<Coverage> moved;
    LowArray<Coverage> migrations;  ///< Those that cover other cells than the ones that hold them.
    SimBatchList touchedCells;
};

}  // namespace ph
