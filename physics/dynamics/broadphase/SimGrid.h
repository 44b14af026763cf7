#pragma once

#include <array>
#include <cstdint>

#include "physics/dynamics/bodies/SimShape.h"

namespace ph {

/// How a grid divides the world. Its first axis follows the up axis in the cycle x, y, z, and its second the first.
struct SimGridSettings {
    uint32_t upAxis = 0;
    std::array<uint32_t, 2> cellCounts{};  ///< Powers of two.
    std::array<float, 2> extents{};        ///< The lengths after which the grid repeats.
};

/// Columns along the up axis, in a pattern that repeats without end: distant places share a cell, and nothing is ever
/// outside. Boxes that overlap always have a cell in common.
class SimGrid {
public:
    static constexpr uint32_t kMaxCells = 64;

    /// Bit a + b × the first count stands for cell (a, b).
    using CellSet = uint64_t;

    /// Settings that make no grid are reported and give a single cell.
    explicit SimGrid(const SimGridSettings& settings);

    uint32_t getCellCount() const { return axes[0].cellCount * axes[1].cellCount; }
    CellSet cellsCoveredBy(const SimBounds& bounds) const;

private:
    /// Cells along one axis, to be taken modulo their number.
    struct Run {
        uint32_t first;
        uint32_t length;
    };

    struct Axis {
        int worldAxis = 0;
        uint32_t cellCount = 1;
        float cellsPerUnit = 0;

        Run runCoveredBy(const SimBounds& bounds) const;
        uint32_t wrap(uint32_t cell) const { return cell & (cellCount - 1); }
    };

    std::array<Axis, 2> axes;
};

}  // namespace ph
