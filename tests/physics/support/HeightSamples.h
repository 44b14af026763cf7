#pragma once

#include <vector>

#include "physics/mesh/heightfield/HeightFieldDesc.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {

/// The samples of a height field, to be drawn on by a test. At first it is flat, and all of material `kSoil`.
struct HeightSamples {
    static constexpr uint8_t kHole = 0;
    static constexpr uint8_t kSoil = 1;

    HeightSamples(uint32_t rowCount, uint32_t columnCount, int16_t height = 0)
        : rows(rowCount), columns(columnCount), samples(rows * columns, {height, kSoil, kSoil}) {}

    /// With heights of up to `relief` either way, both diagonals, and a share of holes.
    static HeightSamples rough(uint32_t rows, uint32_t columns, RandomGeometry& random, float relief, float holes = 0) {
        HeightSamples field(rows, columns);
        const auto material = [&] { return random.between(0, 1) < holes ? kHole : kSoil; };
        for (PhHeightFieldSample& sample : field.samples) {
            sample = {static_cast<int16_t>(random.between(-relief, relief)), material(), material()};
            if (random.below(2) == 0) sample.material0 |= PhHeightFieldSample::kTessellationFlag;
        }
        return field;
    }

    PhHeightFieldSample& at(uint32_t row, uint32_t column) { return samples[row * columns + column]; }

    void setCellMaterial(uint32_t row, uint32_t column, uint8_t material) {
        at(row, column).material0 = at(row, column).material1 = material;
    }

    PhHeightFieldDesc describe(float thickness = 0) const {
        return {.nbRows = rows, .nbColumns = columns, .samples = samples.data(), .thickness = thickness};
    }

    uint32_t rows;
    uint32_t columns;
    std::vector<PhHeightFieldSample> samples;
};

}  // namespace ph::test
