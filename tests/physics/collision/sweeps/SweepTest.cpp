/*
 * Holds sweeps of capsules and boxes to an oracle that knows only the gap between two solids at
 * rest. For random pairs, the mover is placed along the path to show that it touches at the
 * reported distance and not before. Separate tests fix what random pairs leave out: overlaps at
 * the start, back faces, inactive edges, ties and the scratch memory of long lists. The last one
 * covers the quadratic solver.
 */
#include <gtest/gtest.h>

#include "physics/collision/sweeps/BoxSweeps.h"
#include "physics/collision/sweeps/CapsuleSweeps.h"
#include "physics/collision/sweeps/CapsuleTriangleSweeps.h"
#include "physics/foundation/FoundationSDK.h"
#include "physics/geo/Overlap.h"
#include "physics/geo/Quadratic.h"
#include "physics/geo/TriangleGeometry.h"
#include "tests/physics/support/CountingAllocator.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReferenceDistance.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

// The oracle: a gap that is positive while two solids are apart, and convex along a straight motion.

float gapOf(const PhCapsule& a, const PhCapsule& b) {
    // Goes below zero once the radii overlap, but no lower than minus their sum, where the
    // segments cross.
    return std::sqrt(SegmentSegmentDistSq(a.segment, b.segment).distanceSquared) - a.radius - b.radius;
}

float gapOf(const PhCapsule& a, const PhSphere& b) {
    return gapOf(a, PhCapsule{{b.center, b.center}, b.radius});
}

float gapOf(const PhCapsule& a, const PhBox& b) {
    return std::sqrt(SegmentBoxDistSq(a.segment, b).distanceSquared) - a.radius;
}

float gapOf(const PhCapsule& a, const PhTriangle& b) {
    return std::sqrt(SegmentTriangleDistSq(a.segment, b).distanceSquared) - a.radius;
}

// The end nearer to the plane decides, as the distance to a plane changes evenly along a segment.
float gapOf(const PhCapsule& a, const PhPlane& b) {
    return std::min(b.distance(a.segment.p0), b.distance(a.segment.p1)) - a.radius;
}

float gapOf(const PhBox& a, const PhPlane& b) {
    return b.distance(a.center) - a.radiusAlong(b.normal);
}

float gapOf(const PhBox& a, const PhSphere& b) {
    return signedDistance(b.center, a) - b.radius;
}

float gapOf(const PhBox& a, const PhCapsule& b) {
    return gapOf(b, a);
}

/// The widest gap on the axes that can separate a box from the hull of some points.
float widestGap(const PhBox& box, std::span<const PhVec3> points, const std::array<PhVec3, 3>& edges) {
    float widest = -kMaxFloat;
    const auto tryAxis = [&](PhVec3 axis) {
        // Parallel edges give a cross product near zero, whose direction is mere rounding. The
        // others become unit length, so that the projections are true distances.
        if (axis.unitize() < 1e-4f) return;
        float low = kMaxFloat;
        float high = -kMaxFloat;
        for (const PhVec3& point : points) {
            low = std::min(low, dot(point - box.center, axis));
            high = std::max(high, dot(point - box.center, axis));
        }
        // `low` counts when the points lie ahead of the center and -high when they lie behind.
        // Points from 3 to 5 against a radius of 1 give max(3, -5) - 1 = 2; from -1 to 2 they give
        // -1 - 1 = -2, an overlap.
        widest = std::max(widest, std::max(low, -high) - box.radiusAlong(axis));
    };
    for (int i = 0; i < 3; ++i) {
        tryAxis(box.rot.column(i));
        // Two successive edges span a face, so this gives a box's three face normals, or a
        // triangle's one normal three times.
        tryAxis(cross(edges[i], edges[(i + 1) % 3]));
        for (const PhVec3& edge : edges) tryAxis(cross(box.rot.column(i), edge));
    }
    return widest;
}

float gapOf(const PhBox& a, const PhBox& b) {
    // Corner to corner this is less than the real distance, but it is still positive just when the
    // boxes are apart, which is all the oracle needs.
    return widestGap(a, b.corners(), {b.rot.column(0), b.rot.column(1), b.rot.column(2)});
}

float gapOf(const PhBox& a, const PhTriangle& b) {
    return widestGap(a, b.verts, {b.verts[1] - b.verts[0], b.verts[2] - b.verts[1], b.verts[0] - b.verts[2]});
}

/// Holds a sweep to the oracle over random pairs. A hit may stop `margin` short of the obstacle, but never late.
template <typename Mover, typename Obstacle>
void checkAgainstOracle(auto makeMover, auto makeObstacle, auto sweep, float margin = 0) {
    constexpr float kRounding = 2e-4f;
    RandomGeometry random(3);
    int hits = 0;
    for (int i = 0; i < 1000; ++i) {
        SCOPED_TRACE(i);
        const Mover mover = std::invoke(makeMover, random);
        Obstacle obstacle = std::invoke(makeObstacle, random);
        // Aims the mover's center at a random point two units from the origin, so that paths pass
        // the middle at varying offsets instead of all crossing there.
        const SweepPath path{(random.direction() * 2 - mover.bounds().center()).unit(), random.between(1, 9)};
        if constexpr (std::is_same_v<Obstacle, PhTriangle>) {
            // Triangles are hit from the front only, so one that faces along the motion is turned
            // round first.
            if (dot(obstacle.scaledNormal(), path.direction) > 0) swapWinding(obstacle);
        }
        const auto moved = [&](float distance) { return mover.transformed({.t = path.direction * distance}); };
        // The gap is convex along the path, so it has a single dip and the search cannot settle in
        // a false one.
        const auto leastGapUpTo = [&](float distance) {
            return minimize([&](float t) { return gapOf(moved(distance * t), obstacle); });
        };
        // Pairs that overlap or touch at the start follow rules of their own and are left to a
        // later test.
        if (gapOf(mover, obstacle) < margin + kRounding) continue;

        const auto hit = sweep(mover, obstacle, path);
        // Up to the hit, or along the whole path on a miss, the solids may not sink into each
        // other. This catches late hits and missed ones; the gap at the hit, checked below,
        // catches early ones.
        ASSERT_GT(leastGapUpTo(hit ? hit->distance : path.length), -kRounding);
        if (!hit) continue;
        ++hits;
        ASSERT_LE(hit->distance, path.length);
        ASSERT_LT(gapOf(moved(hit->distance), obstacle), margin + kRounding);
        // A capsule without length or radius stands for the point, so the same gaps can show that
        // it lies on both solids.
        const PhCapsule point{{hit->point, hit->point}, 0};
        ASSERT_LT(gapOf(point, obstacle), margin + 0.011f);
        ASSERT_LT(gapOf(point, moved(hit->distance)), margin + 0.011f);
        ASSERT_NEAR(hit->normal.length(), 1, kRounding);
        ASSERT_LT(dot(hit->normal, path.direction), kRounding);

        // Along its normal the mover backs away as fast as it can.
        const float opened = gapOf(moved(hit->distance).transformed({.t = hit->normal * 0.1f}), obstacle);
        if (margin == 0) {
            ASSERT_NEAR(opened, 0.1f, 0.01f);
        }
    }
    EXPECT_GT(hits, 50);
}

using R = RandomGeometry;

// A capsule of zero length, the degenerate case in which the segment has no direction.
PhCapsule ball(R& random) {
    const PhSphere sphere = random.sphere();
    return {{sphere.center, sphere.center}, sphere.radius};
}

PhCapsule upright(R& random) {
    return UprightCapsule{1, random.point(), random.between(0.2f, 1), random.between(0.1f, 3)}.toCapsule();
}

TEST(Sweeps, CapsulesStopWhereTheyFirstTouch) {
    const auto vsTriangle = [](const PhCapsule& capsule, const PhTriangle& triangle, const SweepPath& path) {
        return SweepCapsuleVsTriangles(capsule, {&triangle, 1}, path);
    };
    // The unary plus turns the lambda into a function pointer. Without it the three entries would
    // differ in type and the list would not compile.
    for (const auto mover : {+[](R& random) { return random.capsule(); }, ball, upright}) {
        checkAgainstOracle<PhCapsule, PhPlane>(mover, &R::plane, SweepCapsuleVsPlane);
        checkAgainstOracle<PhCapsule, PhSphere>(mover, &R::sphere, SweepCapsuleVsSphere);
        checkAgainstOracle<PhCapsule, PhCapsule>(mover, &R::capsule, SweepCapsuleVsCapsule);
        checkAgainstOracle<PhCapsule, PhBox>(mover, &R::box, SweepCapsuleVsBox);
        checkAgainstOracle<PhCapsule, PhTriangle>(mover, &R::triangle, vsTriangle);
    }
    // Two uprights have parallel segments, which random capsules practically never do.
    checkAgainstOracle<PhCapsule, PhCapsule>(upright, upright, SweepCapsuleVsCapsule);
}

TEST(Sweeps, BoxesStopWhereTheyFirstTouch) {
    const auto aligned = [](R& random) { return PhBox::fromBounds(random.bounds()); };
    // Two of the three extents are zero, which leaves a bare segment: its faces have no area.
    const auto blade = [](R& random) {
        PhBox box = random.box();
        box.extents = {0, box.extents.y, 0};
        return box;
    };
    const auto vsTriangle = [](const PhBox& box, const PhTriangle& triangle, const SweepPath& path) {
        // The sweep takes bounds, so it fits boxes aligned with the axes only. That is why it is
        // paired with `aligned` movers.
        return SweepBoxVsTriangles(box.bounds(), {&triangle, 1}, {}, {}, path);
    };
    checkAgainstOracle<PhBox, PhPlane>(&R::box, &R::plane, SweepBoxVsPlane);
    checkAgainstOracle<PhBox, PhSphere>(&R::box, &R::sphere, SweepBoxVsSphere);
    checkAgainstOracle<PhBox, PhCapsule>(&R::box, &R::capsule, SweepBoxVsCapsule);
    checkAgainstOracle<PhBox, PhCapsule>(blade, &R::capsule, SweepBoxVsCapsule);
    checkAgainstOracle<PhBox, PhBox>(&R::box, &R::box, SweepBoxVsBox);
    // With both boxes aligned, the cross products of their edges are zero or repeat the face
    // normals.
    checkAgainstOracle<PhBox, PhBox>(aligned, aligned, SweepBoxVsBox);
    checkAgainstOracle<PhBox, PhTriangle>(aligned, &R::triangle, vsTriangle);
}

constexpr SweepPath kDown{{0, -1, 0}, 10};
// Faces up: the edges from its first corner are (5, 0, 10) and (10, 0, 0), whose cross product is
// (0, 100, 0).
constexpr PhTriangle kFloor{{{-5, 0, -5}, {0, 0, 5}, {5, 0, -5}}};

TEST(Sweeps, AnOverlapAtTheStartIsNoHitExceptBetweenSpheresAndAtAVertex) {
    const PhBox cube{{}, PhVec3(1), {}};
    const PhCapsule post{{{0, 0.2f, 0}, {0, 3, 0}}, 0.5f};
    EXPECT_FALSE(SweepBoxVsBox({{0, 1.5f, 0}, PhVec3(1), {}}, cube, kDown));
    EXPECT_FALSE(SweepSphereVsBox({{0, 2, 0}, 1}, cube, kDown));
    EXPECT_FALSE(SweepCapsuleVsBox(post, cube, {PhVec3(1, -0.1f, 0).unit(), 10}));
    EXPECT_FALSE(SweepCapsuleVsCapsule(post, {{{-3, 0, 0}, {3, 0, 0}}, 1}, kDown));
    EXPECT_FALSE(SweepCapsuleVsTriangles(post, {&kFloor, 1}, {PhVec3(1, -0.01f, 0).unit(), 10}));
    EXPECT_FALSE(SweepCapsuleVsPlane(post, {}, kDown));
    EXPECT_FALSE(SweepCapsuleVsPlane(post, {}, kDown.reversed()));

    EXPECT_EQ(SweepSphereVsCapsule({{0, 1, 0}, 1}, {{}, 1}, kDown).value().distance, 0);
    // The center is 0.5 above and 0.2 beyond the corner at (0, 0, 5), about 0.54 away, so a sphere
    // of radius 1 already overlaps the vertex.
    EXPECT_EQ(SweepSphereVsTriangles({{0, 0.5f, 5.2f}, 1}, {&kFloor, 1}, kDown).value().distance, 0);
    EXPECT_EQ(SphereBoxOverlapNormal({{0.9f, 0, -0.1f}, 1}, cube), -kAxisZ);
    // The nearest point of the cube is (1, 1, 0). The offset (0.3, 0.4, 0) has length 0.5, which
    // gives (0.6, 0.8, 0).
    EXPECT_THAT(SphereBoxOverlapNormal({{1.3f, 1.4f, 0}, 1}, cube).value(), IsNear(PhVec3(0.6f, 0.8f, 0)));
}

TEST(Sweeps, TrianglesAreHitFromTheFrontAndFromAnyDistance) {
    const PhBounds3 below{{-1, -3, -1}, {1, -2, 1}};
    const uint32_t doubleSided[] = {TriangleRim::kDoubleSided};
    // From below, the floor shows its back. It stops the box only once flagged as double-sided,
    // and then after 2, from the box's top at -2 to the floor at 0.
    EXPECT_FALSE(SweepSphereVsTriangles({{0, -3, 0}, 1}, {&kFloor, 1}, kDown.reversed()));
    EXPECT_FALSE(SweepBoxVsTriangles(below, {&kFloor, 1}, {}, {}, kDown.reversed()));
    EXPECT_EQ(SweepBoxVsTriangles(below, {&kFloor, 1}, {}, doubleSided, kDown.reversed()).value().distance, 2);

    // The center passes 0.6 beside the corner at z = 5, so contact comes sqrt(1 - 0.36) = 0.8
    // above it: 1000 - 0.8 = 999.2. The long way tests that the small offsets survive.
    const auto far = SweepSphereVsTriangles({{0, 1000, 5.6f}, 1}, {&kFloor, 1}, {kDown.direction, 2000});
    EXPECT_NEAR(far.value().distance, 999.2f, 1e-3f);
    EXPECT_EQ(far->point, kFloor.verts[1]);
}

TEST(Sweeps, ABoxMeetsAnEdgeOnlyIfItIsActiveAndFromItsOuterSide) {
    // A long sliver lies across the box's way; its ends pass far to either side.
    const PhTriangle sliver{{{-5, 0, 0}, {5, 0, 0.1f}, {5, 0, 0}}};
    // Gives all three edges the same normal and starts the box three units back along its path.
    const auto sweep = [&](uint32_t flags, const PhVec3& edgeNormal, const PhVec3& direction) {
        const PhTriangle normals{{edgeNormal, edgeNormal, edgeNormal}};
        const PhBounds3 box = PhBounds3::fromCenterExtents(direction * -3, PhVec3(1));
        return SweepBoxVsTriangles(box, {&sliver, 1}, {&normals, 1}, {&flags, 1}, {direction, 10}).has_value();
    };
    const PhVec3 slanting(0, -0.8f, 0.6f);
    EXPECT_TRUE(sweep(0x7, {}, slanting));
    EXPECT_FALSE(sweep(0, {}, slanting));
    // This normal points down, away from the box above, so the edge is ignored although its bit is
    // set.
    EXPECT_FALSE(sweep(0x7, -kAxisY, slanting));
    // Along the motion this normal gives -0.4 + 0.48 = 0.08, so it points slightly with it. Its
    // upward part still faces the side the box touches from, and that is enough for a hit.
    EXPECT_TRUE(sweep(0x7, PhVec3(0, 0.5f, 0.8f), slanting)) << "turned away from the motion, yet touched from above";
}

TEST(Sweeps, TiesGoToTheSquarerTriangleAndThenToTheOneTriedFirst) {
    // The tip stands 0.001 above the floor. The capsule's bottom is at 3 - 0.5 - 0.5 = 2, so it
    // meets the slope at 1.999 and the floor at 2, close enough for a tie.
    const PhTriangle slope{{{-5, -4, 5}, {5, -4, 5}, {0, 0.001f, 0}}};
    const PhTriangle triangles[] = {slope, kFloor, kFloor};
    const UprightCapsule capsule{1, {0, 3, 0}, 0.5f, 1};
    const auto hit = SweepUpAxisCapsuleVsTriangles(capsule, triangles, kDown).value();
    EXPECT_EQ(hit.triangle, 1u);
    EXPECT_NEAR(hit.distance, 1.999f, 1e-5f) << "the distance is still that of the first contact";
    // The last argument names the triangle to try first, so the second of the two equal floors
    // wins.
    EXPECT_EQ(SweepUpAxisCapsuleVsTriangles(capsule, triangles, kDown, 2).value().triangle, 2u);

    // Lies wholly at negative z, clear of the slope, so just the two identical floors compete.
    const PhBounds3 box{{-1, 1, -3}, {1, 2, -2}};
    EXPECT_EQ(SweepBoxVsTriangles(box, triangles, {}, {}, kDown).value().triangle, 1u);
    EXPECT_EQ(SweepBoxVsTriangles(box, triangles, {}, {}, kDown, 2).value().triangle, 2u);
}

TEST(Sweeps, AListGivesItsNearestHitWhetherTheScratchIsOnTheStackOrNot) {
    CountingAllocator allocator;
    PhFoundationSDK* foundation = FoundationSDKCreate(kPhSdkVersion, nullptr, &allocator);
    const uint32_t usualBudget = sweepStackBudget();
    RandomGeometry random(5);
    std::vector<PhTriangle> triangles(118);
    std::ranges::generate(triangles, [&] { return random.triangle(); });

    for (const uint32_t budget : {usualBudget, 0u}) {
        // A budget of zero forces the scratch memory out of the stack and into the allocator.
        foundation->setSweepStackBudget(budget);
        for (int i = 0; i < 50; ++i) {
            const SweepPath path{random.direction(), 30};
            // Starts 15 back on a path of 30, so the capsule's original place is at the middle of
            // the path.
            const PhCapsule capsule = random.capsule().transformed({.t = path.direction * -15});
            float nearest = kMaxFloat;
            for (const PhTriangle& triangle : triangles) {
                if (const auto hit = SweepCapsuleVsTriangles(capsule, {&triangle, 1}, path))
                    nearest = std::min(nearest, hit->distance);
            }
            // Read after the single sweeps, so that only the sweep over the whole list is counted.
            const int before = allocator.allocations;
            const auto hit = SweepCapsuleVsTriangles(capsule, triangles, path);
            EXPECT_EQ(hit ? hit->distance : kMaxFloat, nearest);
            EXPECT_EQ(allocator.allocations - before, budget == 0 ? 1 : 0);
        }
    }
    // The budget goes back while the SDK still exists. The allocator, declared first, outlives it
    // and can confirm that every block was returned.
    foundation->setSweepStackBudget(usualBudget);
    foundation->release();
    EXPECT_EQ(allocator.liveBlocks, 0);
}

TEST(Quadratic, KeepsTheDigitsOfASmallRootAndFindsTheFirstInRange) {
    // The roots are close to 1e5 and 1e-5. In float, 1e10 - 4 rounds back to 1e10, so subtracting
    // the root from 1e5 would give 0 for the small one.
    EXPECT_FLOAT_EQ(solveQuadratic(1, -1e5f, 1).value().low, 1e-5f);
    EXPECT_EQ(solveQuadratic(1, 0, 0).value().high, 0);
    // The roots are -1 and 0.5, and the negative one is out of range. The last argument is the
    // upper limit: lowered to 0.4 further down, it excludes 0.5 too.
    EXPECT_EQ(solveQuadraticInRange(2, 1, -1, 1), 0.5f);
    EXPECT_EQ(solveQuadraticInRange(1, -1, 0, 1), 0.0f);
    EXPECT_EQ(solveQuadraticInRange(0, 4, -1, 1), 0.25f);
    EXPECT_FALSE(solveQuadraticInRange(1, 3, 2, 1));
    EXPECT_FALSE(solveQuadraticInRange(2, 1, -1, 0.4f));
    EXPECT_FALSE(solveQuadraticInRange(0, 0, 0, 1));
}

}  // namespace
}  // namespace ph::test
