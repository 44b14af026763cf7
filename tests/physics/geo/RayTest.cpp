/*
 * Checks the ray queries by walking to the reported distance and measuring how far that point is
 * from the solid. The queries return different result types, so small adapters reduce each one to
 * an optional entry distance that a single check can judge. Random rays cover the general case,
 * including axis-parallel and far-away ones; fixed cases pin how the individual queries differ for
 * starts inside, targets behind and limited reach.
 */
#include "physics/geo/RayTests.h"
#include "physics/geo/TriangleGeometry.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReferenceDistance.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

/// A ray from outside hits a convex solid exactly when it reaches inside, and does so where it enters.
template <typename Solid>
void expectEntry(const PhRay& ray, const Solid& solid, std::optional<float> distance) {
    const float closest = leastDistance(PhSegment{ray.orig, ray.pointAt(12)}, solid);
    // Leaves out rays that start inside or almost on the solid, where the queries follow different
    // rules, and rays that only graze it, where rounding decides.
    if (signedDistance(ray.orig, solid) < 1e-3f || std::fabs(closest) < 1e-2f) return;
    ASSERT_EQ(distance.has_value(), closest < 0);
    if (!distance) return;
    EXPECT_NEAR(signedDistance(ray.pointAt(*distance), solid), 0, 1e-3f);
    // A step back along the ray must be outside. Without this, the exit point would pass too, as
    // it also lies on the surface.
    EXPECT_GT(signedDistance(ray.pointAt(*distance - 0.05f), solid), 0);
}

// The two crossings come in no promised order, so the smaller one is the entry. A negative entry
// means the ray started inside or beyond the capsule and counts as no hit.
std::optional<float> capsuleEntry(const PhRay& ray, const PhCapsule& capsule) {
    const auto [count, distances] = PhIntersectRayWithCapsule(ray, capsule);
    const float entry = std::min(distances[0], distances[1]);
    return count == 2 && entry >= 0 ? std::optional(entry) : std::nullopt;
}

// The pointer to member picks the distance field, whatever the result type calls it.
template <typename Hit>
std::optional<float> field(const std::optional<Hit>& hit, float Hit::* member) {
    return hit ? std::optional((*hit).*member) : std::nullopt;
}

TEST(Rays, HitEverySolidWhereTheyEnterIt) {
    RandomGeometry random(1.5f);
    for (int i = 0; i < 2000; ++i) {
        PhRay ray = random.ray();
        // Every fourth ray runs along a coordinate axis, giving directions with exact zeros; i % 3
        // takes each axis in turn.
        if (i % 4 == 0) ray.dir = PhVec3::unitAxis(i % 3);
        const PhSphere sphere = random.sphere();
        const PhBounds3 bounds = random.bounds();
        const PhBox box = PhBox::fromBounds(bounds);
        PhCapsule capsule = random.capsule();
        // Lines the capsule up with the ray. The factor is -1, 0 or 1, so the axis is opposed,
        // shrunk to a point or parallel.
        if (i % 5 == 0) capsule.segment.p1 = capsule.segment.p0 + ray.dir * static_cast<float>(i % 3 - 1);

        expectEntry(ray, sphere, field(PhIntersectRayWithSphere(ray, kMaxFloat, sphere), &RayHit::distance));
        expectEntry(ray, box, field(PhIntersectRayWithBox(ray, bounds), &BoxCrossing::entry));
        expectEntry(ray, box, field(PhRayAABBFaceHit(ray, bounds), &BoxFaceHit::distance));
        expectEntry(ray, capsule, capsuleEntry(ray, capsule));

        const auto clipped = PhSegmentAABBClipPoint({ray.orig, ray.pointAt(12)}, bounds);
        // The clip query returns a point, not a distance, so it is measured back to the ray's
        // start.
        expectEntry(ray, box, clipped ? std::optional(distance(*clipped, ray.orig)) : std::nullopt);
    }
}

TEST(Rays, TellACapsulesInsideFromItsOutsideFromFarAway) {
    RandomGeometry random(1);
    int hits = 0;
    for (int i = 0; i < 500; ++i) {
        const PhCapsule capsule{random.segment(), 0.5f};
        const PhRay near = random.ray();
        // The reference is taken near the capsule, where coordinates are small and precise; the
        // ray under test runs along the same line from 3000 units further back.
        const float closest = leastDistance(PhSegment{near.pointAt(-6), near.pointAt(6)}, capsule);
        // Around 3000 neighbouring floats are about 0.00024 apart, so closer misses and grazes
        // cannot be told apart reliably.
        if (std::fabs(closest) < 0.02f) continue;

        const PhRay far{near.pointAt(-3000), near.dir};
        const std::optional<float> entry = capsuleEntry(far, capsule);
        ASSERT_EQ(entry.has_value(), closest < 0) << i;
        if (!entry) continue;
        EXPECT_NEAR(signedDistance(far.pointAt(*entry), capsule), 0, 0.005f) << i;
        ++hits;
    }
    // Makes sure that the skipping above has not left the test with almost nothing to check.
    EXPECT_GT(hits, 50);
}

TEST(Rays, FromInsideOrBeyondReachFollowEachTestsRule) {
    const PhBounds3 cube{PhVec3(-1), PhVec3(1)};
    const PhRay fromInside{{0.5f, 0, 0}, -kAxisX};
    // From the same inside start, the sphere and face queries report no hit, the point query
    // returns the start itself, and the box crossing gives a negative entry.
    EXPECT_FALSE(PhIntersectRayWithSphere(fromInside, kMaxFloat, {{}, 1}));
    EXPECT_FALSE(PhRayAABBFaceHit(fromInside, cube));
    EXPECT_EQ(PhRayAABBHitPoint(fromInside, cube), fromInside.orig);
    // The ray passes at y = 0.00051 over a box that ends at 0.0005. A tolerance sized for ordinary
    // boxes would turn this miss into a hit.
    EXPECT_FALSE(PhRayAABBFaceHit({{-0.01f, 0.00051f, 0}, kAxisX}, {PhVec3(-0.0005f), PhVec3(0.0005f)}));
    // The face at x = 1 lies 0.5 behind the start and the one at x = -1 lies 1.5 ahead.
    EXPECT_THAT(PhIntersectRayWithBox(fromInside, cube).value(), testing::FieldsAre(3, -0.5f, 1.5f));

    // The sphere's surface is 4 away, just past the reach of 3.9.
    EXPECT_FALSE(PhIntersectRayWithSphere({{5, 0, 0}, -kAxisX}, 3.9f, {{}, 1}));
    EXPECT_FALSE(PhIntersectRayWithPlane({kAxisY, kAxisX}, {}));
    // A plane behind the ray is still reported, with a negative distance; callers who want only
    // hits ahead must check the sign.
    EXPECT_EQ(PhIntersectRayWithPlane({kAxisY, kAxisY}, {}).value().distance, -1);
    // The surface is 4 away and the direction has length 2, so the result is 4 / 2 = 2.
    EXPECT_EQ(capsuleEntry({{5, 0, 0}, {-2, 0, 0}}, {{-kAxisY, kAxisY}, 1}), 2.0f) << "in units of the direction";
}

TEST(Rays, HitTrianglesFromTheSidesAskedFor) {
    using enum TriangleSides;
    RandomGeometry random;
    for (int i = 0; i < 500; ++i) {
        const PhTriangle triangle = random.triangle();
        // The range runs past the triangle on every side, which yields misses as well as hits.
        const float u = random.between(-0.3f, 1);
        const float v = random.between(-0.3f, 1);
        const PhVec3 direction = random.direction();
        // Negative when the ray runs against the normal, that is, when it arrives from the front.
        // Values near 0 are nearly edge-on and skipped.
        const float approach = dot(direction, triangle.scaledNormal());
        if (std::fabs(approach) < 0.1f) continue;

        // Starting two directions before the chosen point makes the right answer known in advance:
        // distance 2 at exactly this u and v.
        const PhRay ray{barycentricPoint(triangle, u, v) - direction * 2, direction};
        const bool inside = u >= 0 && v >= 0 && u + v <= 1;
        const auto hit = PhIntersectRayWithTriangle(ray, triangle, kBoth);
        ASSERT_EQ(hit.has_value(), inside);
        EXPECT_EQ(PhIntersectRayWithTriangle(ray, triangle, kFrontOnly).has_value(), inside && approach < 0);
        if (!hit) continue;
        EXPECT_THAT(PhVec3(hit->distance, hit->u, hit->v), IsNear({2, u, v}, 1e-3f));
    }

    const PhVec3 quad[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    const uint8_t polygon[] = {0, 1, 2, 3};
    const PhRay justOutside{{0.5f, -0.005f, 1}, -kAxisZ};
    // The ray passes 0.005 below the edge at y = 0: a miss by default, a hit once a margin of 0.01
    // is allowed.
    EXPECT_FALSE(PhIntersectRayWithTriangle(justOutside, {{quad[0], quad[1], quad[2]}}, kFrontOnly));
    EXPECT_TRUE(PhIntersectRayWithTriangle(justOutside, {{quad[0], quad[1], quad[2]}}, kFrontOnly, 0.01f));
    // The fan accepts the same ray without being given a margin, but not the one below, which is
    // 0.1 outside.
    EXPECT_TRUE(PhIntersectRayWithPolygonFan(justOutside, quad, polygon));
    EXPECT_FALSE(PhIntersectRayWithPolygonFan({{-0.1f, 0.5f, 1}, -kAxisZ}, quad, polygon));
}

}  // namespace
}  // namespace ph::test
