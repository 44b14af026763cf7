/*
 * Checks the box that encloses another box along a straight sweep, the pair of axes perpendicular
 * to a direction, and the transforms between two poses. Each is tested by the property that
 * defines it, so the implementation may choose freely among equally valid axes.
 */
#include "physics/geo/SweptBox.h"

#include <gtest/gtest.h>

#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

TEST(SweptBox, HoldsTheBoxAtBothEndsAndTouchesItOnEverySide) {
    RandomGeometry random;
    for (int round = 0; round < 50; ++round) {
        const PhBox box = random.box();
        // The first round sweeps along one of the box's own axes, where an axis built from the
        // direction and that one would vanish.
        const PhVec3 direction = round == 0 ? box.rot.column(1) : random.direction();
        const PhBox swept = ComputeSweepOBB(box, direction, 4);

        // Gathers the corners of both end positions in the swept box's own frame.
        PhBounds3 covered;
        for (const PhVec3& corner : box.corners()) {
            covered.include(swept.toLocal(corner));
            covered.include(swept.toLocal(corner + direction * 4));
        }
        // Equality on all sides means that nothing sticks out and that no space is wasted.
        EXPECT_LT(distance(covered.max, swept.extents) + distance(covered.min, -swept.extents), 1e-4f);
        EXPECT_NEAR(swept.rot.determinant(), 1, 1e-5f);
    }
}

TEST(PerpendicularBasis, IsRightHandedEvenStraightUpOrDown) {
    for (const PhVec3& direction : {kAxisY, -kAxisY, kAxisX, PhVec3(1, -2, 3).unit()}) {
        const auto [first, second] = ComputePerpendicularBasis(direction);
        // The order matters: swapping the two axes would give the opposite direction.
        EXPECT_LT(distance(cross(first, second), direction), 1e-6f);
    }
}

TEST(RelativePoses, CarryAPointFromOneFrameIntoTheOther) {
    RandomGeometry random;
    const PhMat34 a = random.pose();
    const PhMat34 b = random.pose();
    const PhVec3 point = random.point();
    const auto [aToB, bToA] = ComputeRelativePoses(a, b);
    // Going from a to b and then to the world must equal going straight from a to the world.
    EXPECT_LT(distance(b.transform(aToB.transform(point)), a.transform(point)), 1e-5f);
    EXPECT_LT(distance(a.transform(bToA.transform(point)), b.transform(point)), 1e-5f);
}

}  // namespace
}  // namespace ph::test
