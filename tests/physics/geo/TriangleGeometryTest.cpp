/*
 * Pins how a triangle's vertex order determines its plane and front side, and how edges and
 * corners are found by vertex number.
 */
#include "physics/geo/TriangleGeometry.h"

#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

TEST(TriangleGeometry, TheWindingDecidesTheFront) {
    // Lies at height 2 with legs of 3 and 4, hence the area of 6. Swapping the winding negates
    // normal and offset together.
    PhTriangle triangle{{{0, 2, 0}, {0, 2, 3}, {4, 2, 0}}};
    for (const float up : {1.0f, -1.0f}) {
        EXPECT_EQ(surfaceArea(triangle), 6);
        EXPECT_THAT(ComputeTrianglePlane(triangle), testing::FieldsAre(IsNear(kAxisY * up), -2 * up));
        EXPECT_TRUE(facesPoint(triangle, {9, 2 + up, 9}));
        // A point in the plane counts as faced under both windings.
        EXPECT_TRUE(facesPoint(triangle, {9, 2, 9}));
        EXPECT_FALSE(facesPoint(triangle, {9, 2 - up, 9}));
        swapWinding(triangle);
    }
}

TEST(TriangleGeometry, FindsEdgesAndCornersByTheirVertices) {
    TriangleIndices indices{7, 3, 5};
    // Slot 0 joins corners 0 and 1, slot 1 corners 0 and 2, slot 2 corners 1 and 2; the order of
    // the two numbers is irrelevant.
    EXPECT_EQ(edgeSlot(indices, 3, 7), 0);
    EXPECT_EQ(edgeSlot(indices, 5, 7), 1);
    EXPECT_EQ(edgeSlot(indices, 3, 5), 2);
    EXPECT_EQ(edgeSlot(indices, 3, 4), std::nullopt);

    EXPECT_FALSE(replaceIndex(indices, 4, 7));
    EXPECT_TRUE(replaceIndex(indices, 5, 7));
    // The indices are now 7, 3, 7, and only the first match is replaced.
    EXPECT_TRUE(replaceIndex(indices, 7, 1));
    EXPECT_THAT(indices, testing::ElementsAre(1, 3, 7));
}

}  // namespace
}  // namespace ph::test
