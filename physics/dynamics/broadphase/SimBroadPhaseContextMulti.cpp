/*
 * Spreads the volumes over the cells of a grid, each with its own sweep and prune. An update first
 * moves volumes within the cells that hold them, then may replace the grid, and at last lets
 * volumes leave and enter cells according to `migrations`. Bounds and moves are worked out in
 * parallel, while whatever the cells share, above all the pair map, is written by the calling
 * thread alone.
 */
#include "physics/dynamics/broadphase/SimBroadPhaseContextMulti.h"

#include <bit>
#include <random>

#include "physics/dynamics/broadphase/SimGridFit.h"

namespace ph {
namespace {

template <class Visitor>
void forEachCell(SimGrid::CellSet cells, Visitor&& visit) {
    // `cells & (cells - 1)` clears the lowest set bit: 0b1010 visits cell 1, becomes 0b1000,
    // visits cell 3 and ends at 0.
    for (; cells != 0; cells &= cells - 1) visit(std::countr_zero(cells));
}

bool isFinite(const SimBounds& bounds) {
    // Bounds so large that the square overflows are refused too.
    return std::isfinite((bounds.center + bounds.extents).lengthSquared());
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
    if (!grid) buildCells(gridFollowsVolumes ? fitted : gridSettings);
    memberships.resize(getVolumeCapacity());
    moveWithinCells(changed);
    movesSinceFit += changed.count();
    // The fit needs the refreshed bounds, and the old cells must have reported which pairs ended
    // before they are thrown away.
    if (gridFollowsVolumes && isFitDue()) fitGrid();
    leaveOldCells();
    enterNewCells();
}

void SimBroadPhaseContextMulti::buildCells(const SimGridSettings& settings) {
    grid.emplace(settings);
    cells.clear();
    cells.reserve(grid->getCellCount());
    for (uint32_t i = 0; i < grid->getCellCount(); ++i) cells.emplace_back(pairs, dropPairsByChain);
}

/// A volume moves in the cells that it is about to leave as well: they may be the only ones to see a pair end.
void SimBroadPhaseContextMulti::moveWithinCells(const LowBitMap& changed) {
    moved.clear();
    migrations.clear();
    changed.forEach([this](uint32_t volume) { moved.push_back({volume, 0}); });
    // Each batch writes only to its own volumes, their boxes and their entries in `moved`. The
    // queues of the cells are shared between volumes, so they are filled afterwards in a plain
    // loop.
    const auto refreshRange = [this](uint32_t first, uint32_t end, SimThreadContext&) {
        for (Coverage& coverage : std::span(moved).subspan(first, end - first)) {
            const SimBounds& bounds = refreshBounds(coverage.volume);
            const Membership& membership = memberships[coverage.volume];
            forEachCell(membership.cells, [&](int cell) {
                cells[cell].setBounds(membership.boxes[cell], bounds.center, bounds.extents);
            });
            coverage.covered = grid->cellsCoveredBy(bounds);
        }
    };
    constexpr uint32_t kVolumesPerBatch = 512;
    workers.runRanges(static_cast<uint32_t>(moved.size()), kVolumesPerBatch, refreshRange);

    CellSet touched = 0;
    for (const Coverage& coverage : moved) {
        const Membership& membership = memberships[coverage.volume];
        forEachCell(membership.cells, [&](int cell) { cells[cell].queueMove(membership.boxes[cell]); });
        touched |= membership.cells;
        // A new volume is held by no cell yet, so it comes in here with every cell it covers.
        if (coverage.covered != membership.cells) migrations.push_back(coverage);
    }
    applyMoves(touched);
}

void SimBroadPhaseContextMulti::applyMoves(CellSet touched) {
    constexpr uint32_t kMovesPerBatch = 512;
    touchedCells.clear();
    forEachCell(touched, [this](int cell) {
        touchedCells.add(static_cast<uint32_t>(cell), static_cast<uint32_t>(cells[cell].countQueued()), kMovesPerBatch);
    });
    workers.run(touchedCells.size(), [this](uint32_t batch, SimThreadContext&) {
        for (const uint32_t cell : touchedCells[batch]) cells[cell].applyMoves();
    });
    // Reporting is kept out of the workers because all cells write to the same pair map.
    forEachCell(touched, [this](int cell) { cells[cell].reportMoves(); });
}

/// A look at the grid must cost little beside the moves since the last one.
bool SimBroadPhaseContextMulti::isFitDue() const {
    constexpr uint32_t kMovesPerVolume = 32;
    // After a fit over 100 volumes the next is due at 3201 moves. At the start `volumesAtFit` is
    // 0, so the first change is enough.
    return movesSinceFit > kMovesPerVolume * volumesAtFit;
}

void SimBroadPhaseContextMulti::fitGrid() {
    std::array<SimBounds, 256> sample;
    uint32_t sampled = 0;
    // The default seed makes equal volumes in equal order give the same sample, and so the same
    // grid.
    std::minstd_rand random;
    volumesAtFit = movesSinceFit = 0;
    forEachVolume([&](uint32_t, const SimBounds& bounds) {
        ++volumesAtFit;
        if (!isFinite(bounds)) return;
        // The first 256 volumes fill the sample. From then on the nth volume draws a place below n
        // and is kept if that is below 256, so the 1024th gets in with a chance of one in four and
        // replaces an earlier one.
        const auto place = sampled < sample.size() ? sampled++ : static_cast<uint32_t>(random()) % volumesAtFit;
        if (place < sample.size()) sample[place] = bounds;
    });
    const SimGridSettings better = SimFitGrid(std::span(sample).first(sampled), volumesAtFit, fitted);
    if (!SimAreGridsFarApart(fitted, better)) return;

    // The pairs stay as they are, so all volumes may enter the new cells as if they had never been in any.
    fitted = better;
    buildCells(fitted);
    migrations.clear();
    forEachVolume([this](uint32_t volume, const SimBounds& bounds) {
        // The old box indices belong to cells that are gone; with an empty set `leaveOldCells`
        // does not touch them.
        memberships[volume].cells = 0;
        migrations.push_back({volume, grid->cellsCoveredBy(bounds)});
    });
}

/// The pairs that a volume still has in such a cell go on in another.
void SimBroadPhaseContextMulti::leaveOldCells() {
    CellSet touched = 0;
    for (const auto [volume, covered] : migrations) {
        // A volume in cells 0b011 that now covers 0b110 leaves 0b001 here and enters 0b100 in
        // `enterNewCells`.
        touched |= queueLeaving(memberships[volume], memberships[volume].cells & ~covered);
    }
    forEachCell(touched, [this](int cell) { cells[cell].applyRemovals(); });
}

void SimBroadPhaseContextMulti::enterNewCells() {
    CellSet touched = 0;
    for (const Coverage& migration : migrations) {
        Membership& membership = memberships[migration.volume];
        const CellSet entered = migration.covered & ~membership.cells;
        forEachCell(entered, [&](int cell) { membership.boxes[cell] = queueInsertion(cells[cell], migration.volume); });
        membership.cells |= entered;
        touched |= entered;
    }
    forEachCell(touched, [this](int cell) { cells[cell].applyInsertions(); });
}

// `left` must lie within the cells that hold the volume, as the other entries of `boxes` mean
// nothing. The caller still has to apply the removals.
SimGrid::CellSet SimBroadPhaseContextMulti::queueLeaving(Membership& membership, CellSet left) {
    forEachCell(left, [&](int cell) { cells[cell].queueRemoval(membership.boxes[cell]); });
    membership.cells &= ~left;
    return left;
}

}  // namespace ph
