/*
 * Compares the yes-or-no overlap tests for triangles and boxes with signed reference distances on
 * random shapes. Each trial makes its shapes, asks the tested code for a verdict and hands that to
 * a `Verdicts` tally along with the distance, where negative means touching. The tallies check
 * their own balance when they go out of scope at the end of a test. A last test uses fixed shapes
 * against a box that is nearly endless, with the answers known beforehand.
 */
#include "physics/spatial/VolumeTests.h"

#include <gtest/gtest.h>

#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReferenceDistance.h"

namespace ph::test {
namespace {

using namespace Spatial;

constexpr int kTrials = 300;

/// Holds verdicts to the true distances, except where those are too close to call, and wants plenty of both kinds.
class Verdicts {
public:
    explicit Verdicts(const char* testName) : name(testName) {}
    // With 300 trials the bound is 15, so at least 16 clear hits and 16 clear misses are needed.
    // Without this, a test whose shapes never met would pass unnoticed.
    ~Verdicts() { EXPECT_GT(std::min(touching, apart), kTrials / 20) << name; }

    void expect(bool verdict, float distance) {
        // A skipped case counts for neither side, so near misses cannot help to reach the required
        // number.
        if (std::fabs(distance) < 2e-3f) return;
        EXPECT_EQ(verdict, distance < 0) << name << " at " << distance;
        ++(distance < 0 ? touching : apart);
    }

private:
    const char* name;
    int touching = 0;
    int apart = 0;
};

/// Two boxes that are apart, or whose skins cross, come closest on an edge of one of them.
float leastDistance(const PhBox& a, const PhBox& b) {
    float least = kMaxFloat;
    // Both orders are needed: when an edge of one box pierces a face of the other, the second box
    // may have no edge inside the first.
    for (const auto& [edges, solid] : {std::pair{a, b}, {b, a}}) {
        const auto corners = edges.corners();
        for (int k = 0; k < 4; ++k) {
            // Corners 0 to 3 go round one face and 4 to 7 round the opposite one, with k + 4
            // across from k. Each k gives one edge of either ring and one between them, 12 in all;
            // k = 3 gives 3-0, 7-4 and 3-7.
            for (const auto& [from, to] : {std::pair{k, (k + 1) % 4}, {k + 4, (k + 1) % 4 + 4}, {k, k + 4}}) {
                // The qualifier is needed because the function being defined here hides the
                // reference functions of the same name.
                least = std::min(least, test::leastDistance(PhSegment{corners[from], corners[to]}, solid));
            }
        }
    }
    return least;
}

TEST(VolumeTests, TouchATriangleExactlyWhenItReachesInside) {
    RandomGeometry random(1.5f);
    Verdicts ofSpheres("sphere"), ofBounds("bounds"), ofBoxes("box"), ofCapsules("capsule");
    for (int i = 0; i < kTrials; ++i) {
        const PhTriangle triangle = random.triangle();
        const PhSphere sphere = random.sphere();
        const PhBounds3 bounds = random.bounds();
        const PhBox box = random.box();
        ofSpheres.expect(touchesTriangle(sphere, triangle), test::leastDistance(triangle, sphere));
        ofBounds.expect(touchesTriangle(bounds, triangle), test::leastDistance(triangle, PhBox::fromBounds(bounds)));
        ofBoxes.expect(touchesTriangle(box, triangle), test::leastDistance(triangle, box));
        if (i % 3 != 0) continue;  // Its reference is a search within a search within a search.
        const PhCapsule capsule{random.segment(), 1};
        ofCapsules.expect(touchesTriangle(capsule, triangle), test::leastDistance(triangle, capsule));
    }
}

TEST(PreparedQueries, TouchABoxExactlyWhenItReachesInside) {
    RandomGeometry random(2);
    Verdicts ofSpheres("sphere"), ofBounds("bounds"), ofBoxes("box"), ofCapsules("capsule"), ofRays("ray");
    for (int i = 0; i < 3 * kTrials; ++i) {
        const PhBounds3 node = random.bounds();
        const PhBox solid = PhBox::fromBounds(node);
        const PhSphere sphere = random.sphere();
        const PhBounds3 bounds = random.bounds();
        const PhBox box = random.box();
        const PhCapsule capsule = random.capsule();
        ofSpheres.expect(prepare(sphere).touches(node), signedDistance(sphere.center, solid) - sphere.radius);
        ofBounds.expect(prepare(bounds).touches(node), leastDistance(PhBox::fromBounds(bounds), solid));
        ofBoxes.expect(prepare(box).touches(node), leastDistance(box, solid));
        // The reference grows the node by the radius and keeps its corners square, so the expected
        // verdict is generous there. With radius 1, a segment end 0.9 beyond a corner along two
        // axes is 1.27 away, yet counts as touching.
        ofCapsules.expect(prepare(capsule).touches(node),
                          test::leastDistance(capsule.segment, PhBox::fromBounds(node.fattened(capsule.radius))));

        // Every fourth ray runs along an axis, so two parts of its direction are zero. As i goes
        // 0, 4, 8, the axis goes 0, 1, 2.
        const PhRay ray{random.point(), i % 4 == 0 ? PhVec3::unitAxis(i % 3) : random.direction()};
        PreparedRay prepared(ray, kMaxFloat);
        // The reference needs a finite segment, so 12 has to reach past any node the generator
        // makes.
        ofRays.expect(prepared.touches(node), test::leastDistance(PhSegment{ray.orig, ray.pointAt(12)}, solid));
        // Shortens the ray after it has been used, as happens when a query finds a nearer hit.
        prepared.shorten(2);
        ofRays.expect(prepared.touches(node), test::leastDistance(PhSegment{ray.orig, ray.pointAt(2)}, solid));
    }
}

TEST(PreparedQueries, CopeWithTheEndlessBoundsOfAPlane) {
    const PhBounds3 belowFive{PhVec3(-kMaxFloat), {kMaxFloat, 5, kMaxFloat}};
    const PhMat33 rotation = RandomGeometry().rotation();
    // At height 5.5 the sphere and the capsule reach down to 4.5 and the ray to 5.5 - 0.8 = 4.7,
    // all below 5. The turned cube reaches down between 1 and 1.74, so it touches from 5.5 and
    // stays clear from 8 whatever the rotation.
    for (const auto& [height, touches] : {std::pair{5.5f, true}, {8, false}}) {
        const PhVec3 place{3, height, -4};
        EXPECT_EQ(prepare(PhSphere{place, 1}).touches(belowFive), touches);
        EXPECT_EQ(prepare(PhBox{place, PhVec3(1), rotation}).touches(belowFive), touches);
        EXPECT_EQ(prepare(PhCapsule{{place, place + PhVec3(9)}, 1}).touches(belowFive), touches);
        EXPECT_EQ(PreparedRay({place, {0.6f, -0.8f, 0}}, 1).touches(belowFive), touches);
    }
}

}  // namespace
}  // namespace ph::test
