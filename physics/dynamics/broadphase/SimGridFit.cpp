/*
 * Derives grid settings from a sample of bounds. Each world axis is first reduced to a length and
 * a typical box size. The flattest axis may then become the up axis, and the cells along the other
 * two are halved in turn while there are volumes enough and the cells stay large beside the boxes.
 * A separate test compares two grids by their cell lengths.
 */
#include "physics/dynamics/broadphase/SimGridFit.h"

#include <algorithm>

namespace ph {
namespace {

/// How the volumes lie along one axis.
struct Spread {
    float length = 0;  ///< Over which they are spread, but for a few.
    float size = 0;    ///< Of one that is larger than most.
};

// Needs a sample that is not empty, as the place is reckoned from its size less one.
Spread measureSpread(std::span<SimBounds> sample, int axis) {
    constexpr float kFew = 0.1f;
    constexpr float kLeastSize = 1e-6f;
    const auto valueAbove = [&](float share, auto valueOf) {
        const auto place = sample.begin() + static_cast<ptrdiff_t>(share * static_cast<float>(sample.size() - 1));
        std::ranges::nth_element(sample, place, {}, valueOf);
        return valueOf(*place);
    };
    const auto center = [axis](const SimBounds& bounds) { return bounds.center[axis]; };
    const auto extent = [axis](const SimBounds& bounds) { return bounds.extents[axis]; };

    const float size = std::max(2 * valueAbove(1 - kFew, extent), kLeastSize);
    // The middle 80% is scaled up to the whole: centers from 10 to 90 give 80 / 0.8 = 100. The
    // size as lower limit keeps the length above zero, which the grid and the divisions below rely
    // on.
    return {std::max((valueAbove(1 - kFew, center) - valueAbove(kFew, center)) / (1 - 2 * kFew), size), size};
}

uint32_t cellCountOf(const SimGridSettings& grid) {
    return grid.cellCounts[0] * grid.cellCounts[1];
}

}  // namespace

SimGridSettings SimFitGrid(std::span<SimBounds> sample, uint32_t volumeCount, const SimGridSettings& present) {
    constexpr uint32_t kFewVolumes = 100;
    constexpr uint32_t kLeastVolumesPerCell = 4;
    constexpr float kLeastCellInSizes = 2;
    constexpr float kClearlyFlatter = 0.5f;
    if (sample.empty()) return present;

    std::array<Spread, 3> spreads;
    for (int axis = 0; axis < 3; ++axis) spreads[axis] = measureSpread(sample, axis);
    const auto flattest = std::ranges::min_element(spreads, {}, &Spread::length);

    SimGridSettings grid{.upAxis = present.upAxis, .cellCounts = {1, 1}};
    // Beside a present up axis of length 100, one of 60 changes nothing and one of 40 takes over.
    if (flattest->length < kClearlyFlatter * spreads[grid.upAxis].length)
        grid.upAxis = static_cast<uint32_t>(flattest - spreads.begin());

    std::array<Spread, 2> divided;
    for (uint32_t i = 0; i < 2; ++i) {
        divided[i] = spreads[(grid.upAxis + 1 + i) % 3];
        grid.extents[i] = divided[i].length;
    }
    const auto cellInSizes = [&](int i) {
        return grid.extents[i] / (static_cast<float>(grid.cellCounts[i]) * divided[i].size);
    };
    // 100 volumes allow 25 cells, which doubling from 1 turns into 16.
    const uint32_t mostCells =
        volumeCount < kFewVolumes ? 1 : std::min(SimGrid::kMaxCells, volumeCount / kLeastVolumesPerCell);
    while (2 * cellCountOf(grid) <= mostCells) {
        const int longer = cellInSizes(0) < cellInSizes(1) ? 1 : 0;
        // Halving must leave a cell at least 2 sizes long. The other axis has cells no longer than
        // this one, so it could not be halved either.
        if (cellInSizes(longer) < 2 * kLeastCellInSizes) break;
        grid.cellCounts[longer] *= 2;
    }
    return grid;
}

bool SimAreGridsFarApart(const SimGridSettings& a, const SimGridSettings& b) {
    constexpr float kFar = 3;
    // With one cell each, both put everything in the same cell, whatever their axes and extents.
    if (cellCountOf(a) == 1 && cellCountOf(b) == 1) return false;
    if (a.upAxis != b.upAxis) return true;
    for (int i = 0; i < 2; ++i) {
        const float ratio =
            a.extents[i] * static_cast<float>(b.cellCounts[i]) / (b.extents[i] * static_cast<float>(a.cellCounts[i]));
        // Written so that a ratio that is not a number counts as far apart.
        if (!(ratio < kFar && ratio * kFar > 1)) return true;
    }
    return false;
}

}  // namespace ph
