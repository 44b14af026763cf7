#pragma once

#include <optional>

#include "physics/dynamics/broadphase/SimBroadPhase.h"

namespace ph {

/// A sweep and prune for each cell of a grid, over the volumes that reach into it. In a wide world this keeps apart
/// the many volumes that are far from each other and yet pass each other on one axis. A cell in which nothing changed
/// costs nothing.
///
/// Every cell knows the whole bounds of its volumes, so cells that see the same pair agree on it, and all of them
/// write to the one pair map.
class SimBroadPhaseContextMulti final : public SimBroadPhase {
public:
    SimBroadPhaseContextMulti(SimChangeLog& changes, bool dropPairsByChain)
        : SimBroadPhase(changes), dropPairsByChain(dropPairsByChain) {}

private:
    using CellSet = SimGrid::CellSet;

    /// The cells that hold a volume, and its box in each.
    struct Membership {
        CellSet cells = 0;
        std::array<SimBoxIndex, SimGrid::kMaxCells> boxes{};
    };

    /// A volume that now covers other cells than those that hold it.
    struct Migration {
        uint32_t volume;
        CellSet covered;
    };

    void takeOutVolumes(const LowBitMap& removed) override;
    void placeVolumes(const LowBitMap& changed) override;

    void buildCells();
    void moveWithinCells(const LowBitMap& changed);
    void leaveOldCells();
    void enterNewCells();

    /// Queues the removal of a volume from some of its cells, and returns these.
    CellSet queueLeaving(Membership& membership, CellSet left);

    bool dropPairsByChain;
    std::optional<SimGrid> grid;  ///< Fixed by the first update.
    LowArray<SimSweepAndPrune> cells;
    LowArray<Membership> memberships;  ///< By volume.
    LowArray<Migration> migrations;    ///< Of the update under way.
};

}  // namespace ph
