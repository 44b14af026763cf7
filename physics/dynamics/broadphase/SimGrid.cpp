/*
 * Turns a box into a 64-bit set of the grid cells it covers. The constructor fixes the two divided
 * world axes and their scale. For each box, both axes then give a run of unwrapped cells, and
 * wrapping these to the cell counts makes the grid repeat.
 */
#include "physics/dynamics/broadphase/SimGrid.h"

#include <algorithm>
#include <bit>

#include "physics/dynamics/context/SimReports.h"

namespace ph {
namespace {

bool isValid(const SimGridSettings& settings) {
    const auto [count0, count1] = settings.cellCounts;
    // The product is taken in 64 bits, as 65536 × 65536 would wrap to 0 in 32.
    return std::has_single_bit(count0) && std::has_single_bit(count1) &&
           uint64_t{count0} * count1 <= SimGrid::kMaxCells && settings.extents[0] > 0 && settings.extents[1] > 0;
}

uint32_t axisAfter(uint32_t axis) {
    return axis < 2 ? axis + 1 : 0;
}

/// A negative whole number falls into the cell below it, which costs less than a true floor and does as well.
int64_t cellAt(float coordinate) {
    return int64_t{PhFloatTruncate(coordinate)} - (std::signbit(coordinate) ? 1 : 0);
}

}  // namespace

SimGrid::SimGrid(const SimGridSettings& settings) {
    if (!isValid(settings)) {
        SimReportInternalError("The broad phase grid needs positive extents and at most 64 cells, in powers of two.");
        return;
    }
    uint32_t worldAxis = settings.upAxis;
    for (size_t i = 0; i < axes.size(); ++i) {
        worldAxis = axisAfter(worldAxis);
        axes[i] = {.worldAxis = static_cast<int>(worldAxis),
                   .cellCount = settings.cellCounts[i],
                   .cellsPerUnit = static_cast<float>(settings.cellCounts[i]) / settings.extents[i]};
    }
}

SimGrid::Run SimGrid::Axis::runCoveredBy(const SimBounds& bounds) const {
    const float low = (bounds.center[worldAxis] - bounds.extents[worldAxis]) * cellsPerUnit;
    const float high = (bounds.center[worldAxis] + bounds.extents[worldAxis]) * cellsPerUnit;
    // Bounds that are not numbers may be found to overlap anything, so they must be in every cell.
    if (!(low <= high)) return {0, cellCount};

    // A low end of 0.0 and a high end of -0.0 pass the test above but give cells 0 and -1, so the
    // two are put in order.
    const auto [first, last] = std::minmax({cellAt(low), cellAt(high)});
    // A negative cell survives the cast, as the counts are powers of two: with 8 cells, -1 wraps
    // to 7.
    return {static_cast<uint32_t>(first), static_cast<uint32_t>(std::min<int64_t>(last - first + 1, cellCount))};
}

SimGrid::CellSet SimGrid::cellsCoveredBy(const SimBounds& bounds) const {
    const Run columns = axes[0].runCoveredBy(bounds);
    const Run rows = axes[1].runCoveredBy(bounds);

    CellSet row = 0;
    for (uint32_t i = 0; i < columns.length; ++i) row |= CellSet{1} << axes[0].wrap(columns.first + i);
    CellSet cells = 0;
    // With 4 columns, a run of 2 from column 3 gives row bits 1001, and row 1 shifts them by 4.
    for (uint32_t i = 0; i < rows.length; ++i) cells |= row << axes[1].wrap(rows.first + i) * axes[0].cellCount;
    return cells;
}

}  // namespace ph
