#include "physics/dynamics/broadphase/SimBroadPhaseContextMulti.h"

#include <bit>

namespace ph {
namespace {

template <class Visitor>
void forEachCell(SimGrid::CellSet cells, Visitor&& visit) {
    for (; cells != 0; cells &= cells - 1) visit(std::countr_zero(cells));
}

}  // namespace

void SimBroadPhaseContextMulti::takeOutVolumes(const LowBitMap& removed) {
    CellSet touched = 0;
    removed.forEach([&](uint32_t volume) {
        if (volume < memberships.size()) touched |= queueLeaving(memberships[volume], memberships[volume].cells);
    });
    forEachCell(touched, [&](int cell) {
        cells[cell].dropQueuedPairs(removed);
        cells[cell].applyRemovals();
    });
}

void SimBroadPhaseContextMulti::placeVolumes(const LowBitMap& changed) {
    if (!grid) buildCells();
    memberships.resize(getVolumeCapacity());
    moveWithinCells(changed);
    leaveOldCells();
    enterNewCells();
}

void SimBroadPhaseContextMulti::buildCells() {
    grid.emplace(gridSettings);
    cells.reserve(grid->getCellCount());
    for (uint32_t i = 0; i < grid->getCellCount(); ++i) cells.emplace_back(pairs, dropPairsByChain);
}

/// A volume moves in the cells that it is about to leave as well: they may be the only ones to see a pair end.
void SimBroadPhaseContextMulti::moveWithinCells(const LowBitMap& changed) {
    CellSet touched = 0;
    migrations.clear();
    changed.forEach([&](uint32_t volume) {
        const SimBounds& bounds = refreshBounds(volume);
        const Membership& membership = memberships[volume];
        forEachCell(membership.cells,
                    [&](int cell) { cells[cell].queueMove(membership.boxes[cell], bounds.center, bounds.extents); });
        touched |= membership.cells;

        const CellSet covered = grid->cellsCoveredBy(bounds);
        if (covered != membership.cells) migrations.push_back({volume, covered});
    });
    forEachCell(touched, [this](int cell) { cells[cell].applyMoves(); });
}

/// The pairs that a volume still has in such a cell go on in another.
void SimBroadPhaseContextMulti::leaveOldCells() {
    CellSet touched = 0;
    for (const auto [volume, covered] : migrations) {
        touched |= queueLeaving(memberships[volume], memberships[volume].cells & ~covered);
    }
    forEachCell(touched, [this](int cell) { cells[cell].applyRemovals(); });
}

void SimBroadPhaseContextMulti::enterNewCells() {
    CellSet touched = 0;
    for (const Migration& migration : migrations) {
        Membership& membership = memberships[migration.volume];
        const CellSet entered = migration.covered & ~membership.cells;
        forEachCell(entered, [&](int cell) { membership.boxes[cell] = queueInsertion(cells[cell], migration.volume); });
        membership.cells |= entered;
        touched |= entered;
    }
    forEachCell(touched, [this](int cell) { cells[cell].applyInsertions(); });
}

SimGrid::CellSet SimBroadPhaseContextMulti::queueLeaving(Membership& membership, CellSet left) {
    forEachCell(left, [&](int cell) { cells[cell].queueRemoval(membership.boxes[cell]); });
    membership.cells &= ~left;
    return left;
}

}  // namespace ph
