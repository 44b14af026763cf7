#include "physics/geo/Solids.h"

#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

TEST(Solids, ConeSphereAndCylinderOfOneSizeWeighOneToTwoToThree) {
    constexpr float kRadius = 1.5f;
    const float cone = coneMass(kRadius, -2 * kRadius, 7);
    EXPECT_FLOAT_EQ(coneDensity(kRadius, 2 * kRadius, cone), 7);
    EXPECT_FLOAT_EQ(sphereDensity(kRadius, 2 * cone), 7);
    EXPECT_FLOAT_EQ(cylinderDensity(kRadius, kRadius, 3 * cone), 7);
    EXPECT_FLOAT_EQ(ellipsoidMass({kRadius * 2, kRadius, kRadius / 2}, 7), sphereMass(kRadius, 7));
}

TEST(Solids, AFlatBoxKeepsItsMassAndItsMomentsAddUp) {
    const PhVec3 sheet{2, 0, 3};
    EXPECT_EQ(boxMass(sheet, 2), 12);
    EXPECT_THAT(boxInertiaDiagonal(12, sheet), IsNear(PhVec3(9, 13, 4)));
    EXPECT_THAT(sphereInertiaDiagonal(3, 2, true), IsNear(PhVec3(8)));
}

}  // namespace
}  // namespace ph::test
