/*
 * Sets up a height field for tests together with an independent list of its solid triangles. The
 * constructor loads the field, builds the surface on it and then derives the triangles from the
 * samples, never asking the surface for more than its scale, so the two can be compared.
 */
#pragma once

#include <gtest/gtest.h>

#include "physics/collision/heightfield/LowHeightField.h"
#include "physics/mesh/heightfield/HeightField.h"
#include "tests/physics/support/HeightSamples.h"

namespace ph::test {

/// A loaded field, its surface, and the surface's solid triangles as worked out from the samples alone.
struct TestTerrain {
    // `index` follows the surface's own numbering, so a hit can be matched by number.
    struct Face {
        uint32_t index;
        PhTriangle triangle;
    };

    explicit TestTerrain(HeightSamples samples, const LowHeightFieldDesc& desc = {}, float thickness = 0)
        : surface(load(samples.describe(thickness)), desc) {
        // Rows run along x and columns along z.
        const auto corner = [&](uint32_t row, uint32_t column) {
            return multiply(PhVec3(float(row), samples.at(row, column).height, float(column)), surface.getScale());
        };
        for (uint32_t row = 0; row + 1 < samples.rows; ++row) {
            for (uint32_t column = 0; column + 1 < samples.columns; ++column) {
                const PhVec3 a = corner(row, column), b = corner(row, column + 1);
                const PhVec3 c = corner(row + 1, column), d = corner(row + 1, column + 1);
                const PhHeightFieldSample sample = samples.at(row, column);
                // The top bit of material0 picks the diagonal: a to d when set, otherwise b to c.
                // The lower seven bits are the material, hence the mask below.
                const bool tessellated = sample.material0 & 0x80;
                // With 5 columns, the cell at row 1, column 2 owns triangles 14 and 15. The last
                // column uses up numbers without having a cell.
                const uint32_t first = 2 * (row * samples.columns + column);
                if ((sample.material0 & 0x7f) != desc.holeMaterial)
                    faces.push_back({first, {{a, c, tessellated ? d : b}}});
                if (sample.material1 != desc.holeMaterial) faces.push_back({first + 1, {{b, d, tessellated ? a : c}}});
            }
        }
    }

    const HeightField& load(const PhHeightFieldDesc& desc) {
        EXPECT_TRUE(field.load(desc));
        return field;
    }

    /// A point within `margin` of the bounds.
    PhVec3 randomPoint(RandomGeometry& random, float margin) const {
        const PhBounds3 bounds = surface.getBounds().fattened(margin);
        return bounds.center() + multiply(bounds.extents(), random.vector(-1, 1));
    }

    // Has to stay ahead of `surface`: members are built in this order, and the surface's
    // initializer already loads the field.
    HeightField field;
    LowHeightField surface;
    std::vector<Face> faces;
};

/// Scales that mirror a field in every way.
inline constexpr LowHeightFieldDesc kTestScales[] = {
    {.heightScale = 0.01f, .rowScale = 1, .columnScale = 1},
    {.heightScale = 0.005f, .rowScale = -0.7f, .columnScale = 1.3f},
    {.heightScale = 0.01f, .rowScale = 1.5f, .columnScale = -0.5f},
    {.heightScale = 0.002f, .rowScale = -2, .columnScale = -1},
};

}  // namespace ph::test
