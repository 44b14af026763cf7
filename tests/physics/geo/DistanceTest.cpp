/*
 * Compares the closest-point queries for segments, points, boxes and triangles with slower
 * reference distances on random input. Each query returns a squared distance plus the parameters
 * of the closest points; the tests turn those parameters back into points, so a right distance
 * with wrong parameters also fails. Degenerate shapes are mixed in on a fixed rhythm of the loop
 * counter, and a few hand-made cases pin exact results.
 */
#include "physics/geo/Distance.h"

#include "physics/geo/TriangleGeometry.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReferenceDistance.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

/// The distance is the true one, and the two reported points really are that far apart.
void expectClosest(float distanceSquared, const PhVec3& a, const PhVec3& b, float expected) {
    // The reference goes negative when the shapes overlap, whereas a squared distance cannot, so
    // an expected -0.2 is compared as 0.
    EXPECT_NEAR(std::sqrt(distanceSquared), std::max(expected, 0.0f), 1e-3f);
    EXPECT_NEAR(std::sqrt(distanceSquared), distance(a, b), 1e-4f);
}

TEST(Distance, SegmentToBoxForEveryPatternOfZeroComponents) {
    RandomGeometry random;
    for (int i = 0; i < 4000; ++i) {
        PhBox box = random.box();
        PhSegment segment = random.segment();
        // With the default rotation, the components equalised below remain exactly zero in the
        // box's own frame as well.
        if (i % 2 == 0) box.rot = {};
        for (int axis = 0; axis < 3; ++axis) {
            // Each axis is flattened independently with a chance of one in four, so all eight
            // patterns turn up, including the segment that is a single point. Copying the
            // coordinate makes the difference exactly zero, not just small.
            if (random.below(4) == 0) segment.p1[axis] = segment.p0[axis];
        }
        const float expected = leastDistance(segment, box);
        const BoxDistance found = SegmentBoxDistSq(segment, box);
        expectClosest(found.distanceSquared, segment.pointAt(found.t), box.toWorld(found.boxPoint), expected);
        // Clear overlap must give exactly 0, which callers can compare against; the tolerance
        // above would let a tiny positive value pass.
        if (expected < -1e-3f) {
            EXPECT_EQ(found.distanceSquared, 0);
        }
    }
}

TEST(Distance, SegmentToSegmentAlsoWhenShortParallelOrAPoint) {
    RandomGeometry random;
    for (int i = 0; i < 1000; ++i) {
        PhSegment a = random.segment();
        PhSegment b = random.segment();
        // Makes b parallel to a, pointing the same way or the opposite way depending on the sign
        // of the factor. Remainders 0 and 4 keep two unrelated segments.
        if (i % 5 == 1) b.p1 = b.p0 + a.direction() * random.between(-1, 1);
        if (i % 5 == 2) a.p1 = a.p0;
        if (i % 5 == 3) b.p1 = b.p0;
        const SegmentDistance found = SegmentSegmentDistSq(a, b);
        // A capsule of radius 0 is just its segment, which lets the capsule reference serve here.
        expectClosest(found.distanceSquared, a.pointAt(found.s), b.pointAt(found.t), leastDistance(a, PhCapsule{b, 0}));
    }

    // Two segments only 0.3 long that cross at the origin: short lengths must not be mistaken for
    // points or for parallel lines.
    EXPECT_EQ(SegmentSegmentDistSq({{-0.15f, 0, 0}, {0.15f, 0, 0}}, {{0, -0.15f, 0}, {0, 0.15f, 0}}).distanceSquared,
              0);
    // Both lie on the x axis, one ending at 1 and the other starting at 9, so the gap is 8 and its
    // square 64.
    EXPECT_EQ(SegmentSegmentDistSq({{9, 0, 0}, {11, 0, 0}}, {-kAxisX, kAxisX}).distanceSquared, 64);
    // Parallel, opposed and fully side by side, so every s is equally close; the middle of the
    // shared stretch is the expected choice.
    EXPECT_EQ(SegmentSegmentDistSq({-kAxisX, kAxisX}, {{1, 1, 0}, {-1, 1, 0}}).s, 0.5f);
}

TEST(Distance, PointAndSegmentToTriangleAlsoWhenItHasNoArea) {
    RandomGeometry random(1);
    for (int i = 0; i < 200; ++i) {
        PhTriangle triangle = random.triangle();
        // Two equal corners leave a triangle without area, whose normal is zero; the query must
        // then treat it as a line.
        if (i % 10 == 0) triangle.verts[2] = triangle.verts[1];
        const PhSegment segment = random.segment();

        const TriangleDistance toPoint = PointTriangleDistSq(segment.p0, triangle);
        expectClosest(toPoint.distanceSquared, segment.p0, barycentricPoint(triangle, toPoint.u, toPoint.v),
                      signedDistance(segment.p0, triangle));
        const TriangleDistance found = SegmentTriangleDistSq(segment, triangle);
        expectClosest(found.distanceSquared, segment.pointAt(found.t), barycentricPoint(triangle, found.u, found.v),
                      leastDistance(segment, triangle));
    }

    // The segment pierces the triangle at (0.02, 0.02, 0), where u and v are both 0.2. The cross
    // product of the edges is only 0.01 long, which must not count as having no area.
    const PhTriangle tiny{{{0, 0, 0}, {0.1f, 0, 0}, {0, 0.1f, 0}}};
    EXPECT_EQ(SegmentTriangleDistSq({{0.02f, 0.02f, -0.05f}, {0.02f, 0.02f, 0.05f}}, tiny).distanceSquared, 0);
}

}  // namespace
}  // namespace ph::test
