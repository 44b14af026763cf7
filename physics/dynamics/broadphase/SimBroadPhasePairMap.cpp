/*
 * Keeps each pair in one slot and derives the reports from bitmaps over the slots. Between
 * `beginUpdate` and `endUpdate` pairs are added and removed by changing `current`; `endUpdate`
 * compares it with `previous` to find what was created and deleted. Cells are chained to a box
 * while in use and to the free list otherwise, through the same `next`.
 */
#include "physics/dynamics/broadphase/SimBroadPhasePairMap.h"

#include <utility>

namespace ph {

SimBroadPhasePairMap::SimBroadPhasePairMap() {
    constexpr size_t kInitialCells = 64;
    cells.reserve(kInitialCells);
    cells.emplace_back();
}

void SimBroadPhasePairMap::addBox(SimBoxIndex box) {
    if (box >= chainHeads.size()) chainHeads.resize(box + 1u, kNoCell);
}

void SimBroadPhasePairMap::releaseBox(SimBoxIndex box) {
    CellIndex cell = std::exchange(chainHeads[box], kNoCell);
    while (cell != kNoCell) {
        for (uint32_t slot = cell * kCellSlots; slot < (cell + 1) * kCellSlots; ++slot) {
            drop(slot);
            // Otherwise a later `beginUpdate` would look at a cell that is already free.
            recycle.clear(slot);
        }
        pushFreeCell(std::exchange(cell, cells[cell].next));
    }
}

void SimBroadPhasePairMap::beginUpdate() {
    constexpr uint32_t kAllSlots = (1u << kCellSlots) - 1;
    recycle.forEach([this](uint32_t slot) {
        const CellIndex cell = slot / kCellSlots;
        // A pair deleted in update 1 is put in `recycle` by the start of update 2, its slot
        // becomes vacant at the end of that, and its cell may go at the start of update 3 if the
        // other slots are vacant too.
        if (vacant.nibble(cell * kCellSlots) == kAllSlots) recycleCell(cell);
    });
    recycle = deleted;
}

void SimBroadPhasePairMap::endUpdate() {
    created.assignAndNot(current, previous);
    deleted.assignAndNot(previous, current);
    vacant.assignNor(previous, current);
    // This must come last, since the three lines above need the state before this update.
    previous = current;
}

void SimBroadPhasePairMap::addPair(SimBoxIndex a, SimBoxIndex b) {
    const ChainSearch inA = searchChain(a, b);
    // A pair that ended earlier in this update still has its slot; setting the bit again revives
    // it, and nothing is reported.
    if (inA.found != kNoSlot) return current.set(inA.found);
    const ChainSearch inB = searchChain(b, a);
    if (inB.found != kNoSlot) return current.set(inB.found);

    if (inA.vacant != kNoSlot) return occupy(inA.vacant, b);
    if (inB.vacant != kNoSlot) return occupy(inB.vacant, a);

    // If `a` is a ground with 500 cells and `b` a body with none, the new cell goes to the body
    // and names the ground as partner.
    if (inB.length < inA.length) std::swap(a, b);
    occupy(attachCell(a) * kCellSlots, b);
}

void SimBroadPhasePairMap::removePair(SimBoxIndex a, SimBoxIndex b) {
    // For an absent pair this clears slot 0, which belongs to the unused cell 0.
    current.clear(findSlot(a, b));
}

void SimBroadPhasePairMap::dropPair(SimBoxIndex a, SimBoxIndex b) {
    drop(findSlot(a, b));
}

void SimBroadPhasePairMap::removePairsWithMarked(SimBoxIndex box, const LowBitMap& marked) {
    for (CellIndex cell = chainHeads[box]; cell != kNoCell; cell = cells[cell].next) {
        for (uint32_t place = 0; place < kCellSlots; ++place) {
            // A vacant slot may still name an old partner, but its bits are clear already, so
            // dropping it changes nothing.
            if (marked.test(cells[cell].partners[place])) drop(cell * kCellSlots + place);
        }
    }
}

SimBroadPhasePairMap::ChainSearch SimBroadPhasePairMap::searchChain(SimBoxIndex box, SimBoxIndex partner) const {
    ChainSearch search;
    for (CellIndex cell = chainHeads[box]; cell != kNoCell; cell = cells[cell].next) {
        const uint32_t firstSlot = cell * kCellSlots;
        const uint32_t vacantPlaces = vacant.nibble(firstSlot);
        for (uint32_t place = 0; place < kCellSlots; ++place) {
            // The vacancy test keeps a leftover partner from passing for a pair.
            if (cells[cell].partners[place] == partner && (vacantPlaces >> place & 1) == 0) {
                search.found = firstSlot + place;
                return search;
            }
        }
        if (vacantPlaces != 0) search.vacant = firstSlot + static_cast<uint32_t>(std::countr_zero(vacantPlaces));
        ++search.length;
    }
    return search;
}

uint32_t SimBroadPhasePairMap::findSlot(SimBoxIndex a, SimBoxIndex b) const {
    const uint32_t slot = searchChain(a, b).found;
    return slot != kNoSlot ? slot : searchChain(b, a).found;
}

void SimBroadPhasePairMap::occupy(uint32_t slot, SimBoxIndex partner) {
    cells[slot / kCellSlots].partners[slot % kCellSlots] = partner;
    current.set(slot);
    vacant.clear(slot);
}

void SimBroadPhasePairMap::drop(uint32_t slot) {
    current.clear(slot);
    // With `previous` cleared as well, `endUpdate` does not see the pair as deleted.
    previous.clear(slot);
}

SimBroadPhasePairMap::CellIndex SimBroadPhasePairMap::attachCell(SimBoxIndex box) {
    CellIndex cell = firstFreeCell;
    if (cell != kNoCell) {
        firstFreeCell = cells[cell].next;
    } else {
        cell = static_cast<CellIndex>(cells.size());
        cells.emplace_back();
    }

    cells[cell] = {.next = std::exchange(chainHeads[box], cell), .owner = box};
    // A reused cell may carry old bits and a new one has none set, so all four are set before
    // `occupy` takes one.
    for (uint32_t place = 0; place < kCellSlots; ++place) vacant.set(cell * kCellSlots + place);
    return cell;
}

void SimBroadPhasePairMap::recycleCell(CellIndex cell) {
    // A cell comes up once for each of its deleted slots; after the first time it is no longer in the chain.
    for (CellIndex* link = &chainHeads[cells[cell].owner]; *link != kNoCell; link = &cells[*link].next) {
        if (*link == cell) {
            *link = cells[cell].next;
            // The chain is closed before this call, which overwrites the cell's `next`.
            return pushFreeCell(cell);
        }
    }
}

void SimBroadPhasePairMap::pushFreeCell(CellIndex cell) {
    cells[cell].next = std::exchange(firstFreeCell, cell);
}

}  // namespace ph
