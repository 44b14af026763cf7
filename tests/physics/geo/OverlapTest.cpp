/*
 * Checks the yes-or-no overlap tests against a signed gap: distance between the shapes, less any
 * radius, negative when they overlap. Random solids cover the general case, with near-touching
 * pairs skipped; separate tests pin what exact touching means for individual functions, the times
 * at which moving spheres meet, and the box helpers. Those helpers are checked for consistency
 * with the box's corners and for a round trip from capsule to box and back.
 */
#include "physics/geo/Overlap.h"

#include "physics/geo/BoxGeometry.h"
#include "physics/geo/BoxPairAxes.h"
#include "physics/geo/RaySlabs.h"
#include "physics/geo/TriangleGeometry.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReferenceDistance.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

/// Away from grazing, a test must agree with the sign of the gap.
void expectVerdict(const char* test, bool overlaps, float gap) {
    // Within a thousandth of touching, rounding may tip the answer either way, so neither verdict
    // is an error there.
    if (std::fabs(gap) < 1e-3f) return;
    EXPECT_EQ(overlaps, gap < 0) << test << " at a gap of " << gap;
}

/// Negative exactly when an edge of `box` reaches into the solid.
template <typename Solid>
float edgeGap(const PhBox& box, const Solid& solid) {
    const auto corners = box.corners();
    // Starts above any real distance so that the first edge replaces it.
    float gap = kMaxFloat;
    for (const auto [from, to] : kBoxEdges) {
        gap = std::min(gap, leastDistance(PhSegment{corners[from], corners[to]}, solid));
    }
    return gap;
}

TEST(Overlap, EveryPairOfSolidsAgreesWithItsDistance) {
    RandomGeometry random(1.5f);
    for (int i = 0; i < 1000; ++i) {
        const PhPlane plane = random.plane();
        const PhSphere sphere = random.sphere();
        const PhSphere ball = random.sphere();
        const PhCapsule capsule = random.capsule();
        const PhCapsule pill = random.capsule();
        const PhBox box = random.box();
        const PhBox crate = random.box();
        // Measures from the sphere's centre and then takes off the radius: a centre 2 away from a
        // solid with a radius of 0.5 leaves a gap of 1.5.
        const auto sphereGap = [&](const auto& solid) { return signedDistance(sphere.center, solid) - sphere.radius; };
        const auto capsuleGap = [&](const auto& solid) {
            return leastDistance(capsule.segment, solid) - capsule.radius;
        };
        // Both directions are needed. A thin rod through the middle of a wide plate has edges
        // inside the plate, yet no edge of the plate touches the rod. When two boxes overlap, at
        // least one of the two gaps is negative.
        const float boxGap = std::min(edgeGap(box, crate), edgeGap(crate, box));

        expectVerdict("plane-sphere", PlaneSphereIntersect(plane, sphere), sphereGap(plane));
        expectVerdict("plane-capsule", PlaneCapsuleIntersect(plane, capsule), capsuleGap(plane));
        // Edges suffice for the plane test, because the box's deepest point below a plane is a
        // corner.
        expectVerdict("plane-box", PlaneBoxIntersect(plane, box), edgeGap(box, plane));
        expectVerdict("sphere-sphere", SphereSphereOverlapTest(sphere, ball), sphereGap(ball));
        expectVerdict("sphere-capsule", SphereCapsuleOverlapTest(sphere, capsule), sphereGap(capsule));
        expectVerdict("sphere-box", SphereBoxOverlapTest(sphere, box), sphereGap(box));
        expectVerdict("capsule-capsule", CapsuleCapsuleOverlapTest(capsule, pill), capsuleGap(pill));
        expectVerdict("box-capsule", BoxCapsuleOverlapTest(box, capsule), capsuleGap(box));
        expectVerdict("box-box", PhBoxBoxOverlapTest(box, crate), boxGap);
        // The axis search answers 0 when it finds no separating axis, which for boxes means that
        // they overlap.
        expectVerdict("separating axis", separatingAxisOfBoxes(box, crate, true) == 0, boxGap);
    }
}

TEST(Overlap, LinesAndTrianglesAgainstBoxesAgreeWithTheirDistance) {
    RandomGeometry random(1.5f);
    for (int i = 0; i < 2000; ++i) {
        const PhBox box = random.box();
        const PhBounds3 bounds = random.bounds();
        // The same bounds as a box, since the reference distance works on boxes.
        const PhBox aligned = PhBox::fromBounds(bounds);
        const PhRay ray = random.ray();
        const float length = random.between(0, 3);
        const PhSegment segment{ray.orig, ray.pointAt(length)};
        // Stands in for the endless ray in the reference; 12 units have to carry it past whatever
        // the generator places.
        const PhSegment wholeRay{ray.orig, ray.pointAt(12)};
        const PhTriangle triangle = random.triangle();

        expectVerdict("segment-box", PhSegmentOBBOverlap(segment, box), leastDistance(segment, box));
        expectVerdict("segment-bounds", PhSegmentAABBOverlap(segment, bounds), leastDistance(segment, aligned));
        // Here the reach is the random length, so a box further along the ray must be refused.
        expectVerdict("bounded ray", RaySlabs(ray).touches(bounds, length), leastDistance(segment, aligned));
        expectVerdict("ray-bounds", RaySlabs(ray).touches(bounds, kMaxFloat), leastDistance(wholeRay, aligned));
        // An enormous but finite reach must give the same answer as an unlimited one.
        expectVerdict("very long ray", RaySlabs(ray).touches(bounds, 1e30f), leastDistance(wholeRay, aligned));
        expectVerdict("ray-box", PhRayOBBOverlap(ray, box), leastDistance(wholeRay, box));
        expectVerdict("triangle", PhTriangleAABBOverlap(triangle, aligned.center, aligned.extents),
                      leastDistance(triangle, aligned));
    }
}

TEST(Overlap, ExactTouchingCountsOnlyWherePromised) {
    // Half-extents of 1 put the faces at -1 and 1, so a sphere of radius 1 centred at x = 2
    // touches in one point.
    const PhBox cube{{}, PhVec3(1)};
    EXPECT_TRUE(SphereBoxOverlapTest({{2, 0, 0}, 1}, cube));
    // The default plane acts as y = 0 here. This sphere and the capsule below both rest on it with
    // a gap of exactly 0, but only the sphere counts as intersecting.
    EXPECT_TRUE(PlaneSphereIntersect({}, {kAxisY, 1}));
    EXPECT_TRUE(PhBoxBoxOverlapTest(cube, {{2, 0, 0}, PhVec3(1)}));
    // The centres are 2 apart and the radii add up to 2; this test demands real overlap.
    EXPECT_FALSE(SphereSphereOverlapTest({{}, 1}, {{2, 0, 0}, 1}));
    EXPECT_FALSE(PlaneCapsuleIntersect({}, {{kAxisY, {0, 2, 0}}, 1}));

    // The boxes touch at y = 1. Unlike PhBoxBoxOverlapTest above, the axis search treats touching
    // as separated and names the y axis as 2, with 0 reserved for no axis.
    EXPECT_EQ(separatingAxisOfBoxes(cube, {{0, 2, 0}, PhVec3(1)}, true), 2);
    // The cross product of parallel edges is a zero vector, along which distance and extents are
    // all 0. Since touching counts as separated, such an axis would split even identical boxes if
    // it were not left out.
    EXPECT_EQ(separatingAxisOfBoxes(cube, cube, true), 0) << "parallel edges must not separate";
}

TEST(Overlap, SweptSpheresMeetOnlyDuringTheirMotion) {
    const PhSphere still{{}, 1};
    const PhSphere mover{{10, 0, 0}, 1};
    // Times are fractions of the motion. Contact starts when the centres are 2 apart, after 8 of
    // the 16 units, and ends 2 beyond the other centre, after 12.
    const auto [first, last] = sweptSpheresTimes(still, {}, mover, {-16, 0, 0}).value();
    EXPECT_FLOAT_EQ(first, 0.5f);
    EXPECT_FLOAT_EQ(last, 0.75f);
    // Spheres that overlap at the start report 0 as their last time, although moving by 1 would
    // not yet part them.
    EXPECT_EQ(sweptSpheresTimes(still, {}, still, kAxisX).value().last, 0);
    // The mover stops at x = 3, still 1 short of contact.
    EXPECT_FALSE(sweptSpheresTouch(still, {}, mover, {-7, 0, 0}));
    EXPECT_FALSE(sweptSpheresTouch(still, {}, mover, kAxisX));
    // Equal motions leave no relative movement, so the gap of 8 never closes and there is no speed
    // to divide by.
    EXPECT_FALSE(sweptSpheresTouch(still, kAxisY, mover, kAxisY));
}

TEST(BoxGeometry, PlanesNormalsAndEnclosureFitTheCorners) {
    RandomGeometry random;
    const PhBox box = random.box();
    const auto planes = boxFacePlanes(box);
    // Face normals point outwards, so the centre lies behind the face by that face's half-extent.
    EXPECT_NEAR(planes[3].distance(box.center), -box.extents.y, 1e-5f);
    // Corner numbers and their winding must match the face numbering: a plane fitted through
    // corners 4 to 7 has to equal face plane 4, normal direction included.
    const uint32_t frontFace[] = {4, 5, 6, 7};
    const PhPlane fitted = ComputePolygonPlane(frontFace, box.corners()).value();
    EXPECT_THAT(fitted.normal, IsNear(planes[4].normal));
    EXPECT_NEAR(fitted.d, planes[4].d, 1e-5f);
    // An edge's normal is the unit-length mean of its two faces' normals, here +x and +z.
    EXPECT_THAT(boxEdgeNormal(5), IsNear(PhVec3(1, 0, 1).unit()));

    for (int i = 0; i < 500; ++i) {
        const PhBox inner = random.box();
        const PhBox outer{{}, PhVec3(3), random.rotation()};
        // The outer box is convex, so holding every corner is the same as holding the whole inner
        // box.
        const bool allInside = std::ranges::all_of(inner.corners(), [&](const PhVec3& p) { return outer.contains(p); });
        EXPECT_EQ(isEnclosedBy(inner, outer), allInside);

        const PhCapsule capsule = random.capsule();
        const PhBox around = CapsuleBoundingOBB(capsule);
        // A determinant of 1 rules out a mirrored frame, which would also have perpendicular unit
        // axes.
        EXPECT_NEAR(around.rot.determinant(), 1, 1e-5f);
        // The segment's end sits one radius below the nearest faces, at the cap as well as at the
        // sides.
        EXPECT_NEAR(signedDistance(capsule.segment.p1, around), -capsule.radius, 1e-5f);
    }
}

TEST(BoxGeometry, ACapsuleComesBackFromItsBoxWhicheverWayItPoints) {
    // Opposite signs and a slanted unit vector are included because the box's long axis has to
    // follow the capsule's direction, not merely its line.
    for (const PhVec3& along : {kAxisX, kAxisY, -kAxisY, -kAxisZ, PhVec3(0.6f, -0.8f, 0)}) {
        const PhCapsule capsule{{PhVec3(1), PhVec3(1) + along * 4}, 0.5f};
        const PhBox box = CapsuleBoundingOBB(capsule);
        EXPECT_NEAR(box.rot.determinant(), 1, 1e-5f);
        const PhCapsule back = OBBToCapsule(box);
        // End is compared with end in order, so a capsule that comes back reversed fails by about
        // 8.
        EXPECT_LT(distance(back.segment.p0, capsule.segment.p0) + distance(back.segment.p1, capsule.segment.p1), 1e-5f);
        EXPECT_EQ(back.radius, capsule.radius);
    }
}

}  // namespace
}  // namespace ph::test
