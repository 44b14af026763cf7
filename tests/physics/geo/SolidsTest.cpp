/*
 * Checks mass, density and inertia formulas through known ratios and small hand-worked numbers,
 * then the cube around a box and the culling of bounds by a moved set of planes.
 */
#include "physics/geo/Solids.h"

#include "physics/geo/BoxGeometry.h"
#include "physics/geo/PlaneSet.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

TEST(Solids, ConeSphereAndCylinderOfOneSizeWeighOneToTwoToThree) {
    constexpr float kRadius = 1.5f;
    // The negative height must still give a positive mass, as the density computed back from the
    // positive height shows.
    const float cone = coneMass(kRadius, -2 * kRadius, 7);
    EXPECT_FLOAT_EQ(coneDensity(kRadius, 2 * kRadius, cone), 7);
    EXPECT_FLOAT_EQ(sphereDensity(kRadius, 2 * cone), 7);
    EXPECT_FLOAT_EQ(cylinderDensity(kRadius, kRadius, 3 * cone), 7);
    // The radii multiply to the sphere's cube, 2 * 1 * 1/2 = 1, so the masses agree.
    EXPECT_FLOAT_EQ(ellipsoidMass({kRadius * 2, kRadius, kRadius / 2}, 7), sphereMass(kRadius, 7));
}

TEST(Solids, AFlatBoxKeepsItsMassAndItsMomentsAddUp) {
    const PhVec3 sheet{2, 0, 3};
    // A side of 0 counts as 1 in the volume: 2 * 1 * 3 at density 2 gives 12. The moments below do
    // use the 0, as in 12 / 12 * (0 + 9) = 9.
    EXPECT_EQ(boxMass(sheet, 2), 12);
    EXPECT_THAT(boxInertiaDiagonal(12, sheet), IsNear(PhVec3(9, 13, 4)));
    EXPECT_THAT(sphereInertiaDiagonal(3, 2, true), IsNear(PhVec3(8)));
}

TEST(Solids, TheCubeAroundABoxSharesItsCentreAndLongestSide) {
    // The centre is (1, 3, 2) and the longest side 6, so each face lies 3 from the centre.
    const PhBounds3 cube = enclosingCube({{0, 0, 0}, {2, 6, 4}});
    EXPECT_EQ(std::pair(cube.min, cube.max), std::pair(PhVec3(-2, 0, -1), PhVec3(4, 6, 5)));
}

TEST(Solids, ARegionOfPlanesMovesWithItsPose) {
    const PhPlane below{kAxisY, 0};
    // The pose turns +y into +x and shifts by 5, so y <= 0 becomes x <= 5.
    const PlaneSet region =
        PlaneSet({&below, 1}).transformed({PhMat33::fromColumns(-kAxisY, kAxisX, kAxisZ), {5, 0, 0}});
    // Entirely inside leaves no plane to test further, hence 0; entirely outside gives nullopt.
    // The heights of 9 and -9 would swap the two answers if the plane had not moved.
    EXPECT_EQ(region.cull(PhBounds3::fromCenterExtents({3, 9, 0}, PhVec3(1)), region.allPlanes()), 0u);
    EXPECT_EQ(region.cull(PhBounds3::fromCenterExtents({7, -9, 0}, PhVec3(1)), region.allPlanes()), std::nullopt);
}

}  // namespace
}  // namespace ph::test
