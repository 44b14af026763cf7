#pragma once

#include <array>
#include <cstdint>

#include "physics/dynamics/DynBroadPhase.h"
#include "physics/dynamics/containers/LowBitMap.h"

namespace ph {

/// Index of a box: of a volume in a pair map, of its copy in a sweep and prune.
using SimBoxIndex = uint16_t;

/// Stores the overlapping pairs of boxes and tells which of them appeared and disappeared in an update.
///
/// A pair occupies one slot of a four-slot cell that is chained to one of its two boxes, preferably the one with the
/// shorter chain, so a ground plane under thousands of bodies stays cheap to search. The state of the slots is kept in
/// bitmaps, from which the reports come by whole-word operations.
class SimBroadPhasePairMap {
public:
    SimBroadPhasePairMap();

    /// Gives a new box its empty chain.
    void addBox(SimBoxIndex box);

    /// Frees the chain of a removed box. Its pairs in other boxes' chains must have been dropped.
    void releaseBox(SimBoxIndex box);

    void beginUpdate();
    void endUpdate();

    /// Does nothing for a pair that is already there.
    void addPair(SimBoxIndex a, SimBoxIndex b);

    /// Ends a pair, to be reported as deleted. Does nothing for a pair that is not there.
    void removePair(SimBoxIndex a, SimBoxIndex b);

    /// Forgets a pair without a report.
    void dropPair(SimBoxIndex a, SimBoxIndex b);

    /// Forgets, without a report, the pairs in the chain of `box` whose partner is in `marked`.
    void removePairsWithMarked(SimBoxIndex box, const LowBitMap& marked);

    uint32_t countPairs(DynOverlapList list) const { return slotsOf(list).count(); }

    /// Calls `visit(a, b)` for every pair of a list of the last update.
    template <class Visitor>
    void forEachPair(DynOverlapList list, Visitor&& visit) const {
        slotsOf(list).forEach([&](uint32_t slot) {
            const Cell& cell = cells[slot / kCellSlots];
            visit(cell.owner, cell.partners[slot % kCellSlots]);
        });
    }

private:
    using CellIndex = uint32_t;

    static constexpr uint32_t kCellSlots = 4;

    /// Cell 0 is never used, so that its index and its first slot can stand for "none".
    static constexpr CellIndex kNoCell = 0;
    static constexpr uint32_t kNoSlot = 0;

    struct Cell {
        std::array<SimBoxIndex, kCellSlots> partners{};
        CellIndex next = kNoCell;
        SimBoxIndex owner = 0;
    };

    struct ChainSearch {
        uint32_t found = kNoSlot;
        uint32_t vacant = kNoSlot;
        uint32_t length = 0;  ///< In cells; complete only when nothing was found.
    };

    const LowBitMap& slotsOf(DynOverlapList list) const { return list == DynOverlapList::kCreated ? created : deleted; }

    ChainSearch searchChain(SimBoxIndex box, SimBoxIndex partner) const;
    uint32_t findSlot(SimBoxIndex a, SimBoxIndex b) const;
    void occupy(uint32_t slot, SimBoxIndex partner);
    void drop(uint32_t slot);
    CellIndex attachCell(SimBoxIndex box);
    void recycleCell(CellIndex cell);
    void pushFreeCell(CellIndex cell);

    LowArray<Cell> cells;
    LowArray<CellIndex> chainHeads;  ///< By box.
    CellIndex firstFreeCell = kNoCell;

    LowBitMap current;   ///< Slots whose pair overlaps now.
    LowBitMap previous;  ///< `current` as the last update left it.
    LowBitMap vacant;    ///< A deleted pair keeps its slot through the next update, so that it can be reported.
    LowBitMap created;
    LowBitMap deleted;
    LowBitMap recycle;  ///< The deleted slots of the update before, whose cells may have become empty.
};

}  // namespace ph
