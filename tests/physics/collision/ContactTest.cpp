/*
 * Checks sphere, capsule, box and plane contacts against depths, points and normals worked out by
 * hand or by slower reference functions. The ContactMethods tests go through Pair, and so through
 * the table that picks a method and swaps the shapes; the others call a generator directly and
 * gather its output in a Recorder. A normal points from the second shape to the first, and a
 * separation is negative by the depth of the overlap. Box pairs also carry a LowPairCache, whose
 * state can decide which axis is chosen.
 */
#include "physics/collision/primitives/ContactGenerators.h"
#include "physics/geo/Overlap.h"
#include "tests/physics/collision/ContactRecorder.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReferenceDistance.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

using testing::UnorderedElementsAre;

/// A shape that reaches `reach` from its origin both up and down the y axis, or a plane facing up.
struct Sample {
    const char* name;
    LowGeometry geometry;
    PhMat33 rotation;
    float reach;
};

// Builds a new Pair for the call, so both caches start empty and no result depends on an earlier
// one.
Recorder collide(const Sample& a, const PhMat34& poseA, const Sample& b, const PhMat34& poseB) {
    return Pair{a.geometry, b.geometry}.collide(poseA, poseB);
}

TEST(ContactMethods, EveryPairReportsTheDepthItIsSunkBy) {
    // Capsules lie along x, and their second number is half the length of the axis without the
    // caps. Turned upright, radius 0.3 and half length 0.5 reach 0.3 + 0.5 = 0.8 up and down.
    const Sample solids[] = {
        {"sphere", LowGeometry::sphere(0.5f), {}, 0.5f},
        {"capsule lying", LowGeometry::capsule(0.3f, 1), {}, 0.3f},
        {"capsule across", LowGeometry::capsule(0.4f, 0.6f), turn(kAxisY, 70), 0.4f},
        {"capsule upright", LowGeometry::capsule(0.3f, 0.5f), turn(kAxisZ, 90), 0.8f},
        {"capsule of no height", LowGeometry::capsule(0.4f, 0), {}, 0.4f},
        {"box", LowGeometry::box({0.7f, 0.4f, 0.5f}), {}, 0.4f},
        {"box turned", LowGeometry::box({0.3f, 0.6f, 1.1f}), turn(kAxisY, 30), 0.6f},
    };
    std::vector<Sample> supports(std::begin(solids), std::end(solids));
    // An unturned plane faces along x, so a quarter turn about z makes it face up. Its surface
    // goes through its origin, hence the reach of 0.
    supports.push_back({"plane", LowGeometry::plane(), turn(kAxisZ, 90), 0});

    RandomGeometry random;
    for (const Sample& upper : solids) {
        for (const Sample& lower : supports) {
            SCOPED_TRACE(std::string(upper.name) + " on " + lower.name);
            for (int trial = 0; trial < 50; ++trial) {
                const PhMat34 world = random.pose();
                const float depth = random.between(0.01f, 0.1f);
                // The origins stand apart by both reaches less the depth: a sphere sunk by 0.05
                // into the upright capsule is 0.5 + 0.8 - 0.05 = 1.25 above it. A negative depth
                // leaves a gap of that size. The world pose is common to both shapes, so it must
                // not change the depth.
                const auto upperPose = [&](float sunk) {
                    return world * PhMat34{upper.rotation, {0, upper.reach + lower.reach - sunk, 0}};
                };
                const PhMat34 lowerPose = world * PhMat34{lower.rotation};
                ASSERT_TRUE(collide(upper, upperPose(-depth), lower, lowerPose).contacts.empty());

                const Recorder found = collide(upper, upperPose(depth), lower, lowerPose);
                ASSERT_FALSE(found.contacts.empty());
                ASSERT_NEAR(found.deepest(), -depth, 1e-4f);
                for (const LowContact& contact : found.contacts) {
                    ASSERT_THAT(contact.normal, IsNear(world.rotate(kAxisY), 1e-2f));
                    ASSERT_NEAR(world.inverseTransform(contact.point).y, lower.reach, 0.21f);
                }
            }
        }
    }
    // Two planes must still find a method in the table, one that reports nothing.
    EXPECT_TRUE(collide(supports.back(), {}, supports.back(), {}).contacts.empty());
}

TEST(ContactMethods, RoundShapesMeetWhereTheirRadiiDivideTheWay) {
    const auto shapesOf = [](float radius) {
        return std::array{Sample{"sphere", LowGeometry::sphere(radius), {}, radius},
                          Sample{"capsule", LowGeometry::capsule(radius, 2), {}, radius},
                          Sample{"capsule across", LowGeometry::capsule(radius, 2), turn(kAxisY, 70), radius}};
    };
    // The radii differ so much that the expected point can be told from the middle of the overlap.
    // With 0.05 above 1 the height is 1 and the point belongs at 1 / 1.05 = 0.952, while the
    // overlap from 0.95 to 1 has its middle at 0.975.
    for (const auto& [upperRadius, lowerRadius] : {std::pair{0.05f, 1.0f}, {1.0f, 0.05f}}) {
        for (const Sample& upper : shapesOf(upperRadius)) {
            for (const Sample& lower : shapesOf(lowerRadius)) {
                const float height = upperRadius + lowerRadius - 0.05f;
                const Recorder found = collide(upper, {upper.rotation, {0, height, 0}}, lower, {lower.rotation});
                ASSERT_FALSE(found.contacts.empty());
                for (const LowContact& contact : found.contacts) {
                    EXPECT_NEAR(contact.point.y, height * lowerRadius / (lowerRadius + upperRadius), 1e-4f)
                        << upper.name << " on " << lower.name;
                }
            }
        }
    }
}

TEST(ContactMethods, CoincidentShapesStillGetAUnitNormal) {
    // Each solid reaches at least 1 from its centre in any direction and just 1 along y, so the
    // shortest way out of a pair is 1 + 1 = 2. With the centres together the positions give no
    // direction, so the normal is checked for its length but not for where it points.
    const Sample solids[] = {{"sphere", LowGeometry::sphere(1)},
                             {"capsule", LowGeometry::capsule(1, 1)},
                             {"capsule of no height", LowGeometry::capsule(1, 0)},
                             {"box", LowGeometry::box(PhVec3(1))}};
    for (const Sample& a : solids) {
        for (const Sample& b : solids) {
            SCOPED_TRACE(std::string(a.name) + " in " + b.name);
            const Recorder found = collide(a, {}, b, {});
            ASSERT_FALSE(found.contacts.empty());
            EXPECT_NEAR(found.deepest(), -2, 1e-4f);
            for (const LowContact& contact : found.contacts) {
                EXPECT_NEAR(contact.normal.length(), 1, 1e-5f);
                EXPECT_TRUE(contact.point.isFinite());
            }
        }
    }
}

TEST(CapsuleBox, TouchesInAnyAttitudeExactlyWhenTheyOverlap) {
    RandomGeometry random(1.5f);
    for (int i = 0; i < 5000; ++i) {
        const PhCapsule capsule = random.capsule();
        const PhBox box = random.box();
        const float axisGap = leastDistance(capsule.segment, box);
        // This close to just touching, rounding may decide the answer either way.
        if (std::fabs(axisGap - capsule.radius) < 1e-3f) continue;

        Recorder found;
        ASSERT_EQ(LowContactCapsuleBox(capsule, box, 0, found), axisGap < capsule.radius) << i;
        // A step from the contact along its normal, as long as the contact is deep, should end on
        // the surface of the box. With a separation of -0.1 the subtraction moves the point 0.1
        // along the normal.
        for (const LowContact& contact : found.contacts) {
            // On the capsule, right under the surface of the box; or on that, where an axis goes into the box.
            const float apart = signedDistance(contact.point - contact.normal * contact.separation, box);
            ASSERT_TRUE(std::fabs(apart) < 0.011f ||
                        (axisGap < 0.01f && std::fabs(signedDistance(contact.point, box)) < 0.011f))
                << i;
        }
        // The gap gives the depth only while the axis is outside the box: a gap of 0.2 and a
        // radius of 0.5 make a separation of -0.3. Once the axis goes in, it no longer tells how
        // deep the capsule is.
        if (axisGap > 0.01f && axisGap < capsule.radius) {
            ASSERT_NEAR(found.deepest(), axisGap - capsule.radius, 0.011f) << i;
        }
    }
}

TEST(BoxBox, TouchesInAnyAttitudeExactlyWhenTheyOverlap) {
    RandomGeometry random(1.5f);
    for (int i = 0; i < 5000; ++i) {
        const PhBox a = random.box();
        const PhBox b = random.box();
        Recorder found;
        LowPairCache cache;
        ASSERT_EQ(LowContactBoxBox(a.extents, a.pose(), b.extents, b.pose(), 0, found, cache),
                  PhBoxBoxOverlapTest(a, b))
            << i;
        if (found.contacts.empty()) continue;

        ASSERT_LE(found.contacts.size(), 16u);
        for (const LowContact& contact : found.contacts) {
            ASSERT_GE(dot(contact.normal, a.center - b.center), 0);
            ASSERT_LE(contact.separation, 0);
        }

        // The normal is a way out that is hardly longer than the shortest.
        const auto overlapAlong = [&](const PhVec3& axis) {
            // How far the shadows of both boxes on a unit axis overlap. Cubes of half size 1 with
            // their centres 1.5 apart along it give 1 + 1 - 1.5 = 0.5.
            return a.radiusAlong(axis) + b.radiusAlong(axis) - std::fabs(dot(axis, a.center - b.center));
        };
        const float wayOut = overlapAlong(found.contacts[0].normal);
        ASSERT_LE(-found.deepest(), wayOut + 1e-4f) << i;
        // Crosses each axis of one box with each of the other: k = 5 takes column 1 of a and
        // column 2 of b. The factor lets the chosen way be about 12% longer than the one along
        // crossed edges, as 1 / 0.89 is 1.12.
        for (int k = 0; k < 9; ++k) {
            ASSERT_LE(0.89f * wayOut, overlapAlong(cross(a.rot.column(k / 3), b.rot.column(k % 3)).unit())) << i;
        }
    }
}

TEST(BoxBox, AFaceOnAFaceGivesTheCornersOfTheirCommonArea) {
    const auto pointsOf = [](const PhBox& a, const PhBox& b) {
        Recorder found;
        LowPairCache cache{.state = 2};  // Prefer the y face of the first box.
        LowContactBoxBox(a.extents, a.pose(), b.extents, b.pose(), 0, found, cache);
        return found.points();
    };
    const auto rectangle = [](float left, float right, float y, float half) {
        return UnorderedElementsAre(IsNear({left, y, -half}), IsNear({left, y, half}), IsNear({right, y, -half}),
                                    IsNear({right, y, half}));
    };
    const PhBox ground{{0, -1, 0}, {2, 1, 2}};
    const PhBox resting{{0, 0.4f, 0}, PhVec3(0.5f)};
    // The top of the ground is at 0 and the underside of the resting box at 0.4 - 0.5 = -0.1. The
    // points lie on the second box given, so swapping the boxes moves them from -0.1 to 0.
    EXPECT_THAT(pointsOf(ground, resting), rectangle(-0.5f, 0.5f, -0.1f, 0.5f));
    EXPECT_THAT(pointsOf(resting, ground), rectangle(-0.5f, 0.5f, 0, 0.5f));
    // The resting box spans 1.5 to 2.5 but the ground ends at 2, so the area is cut off there.
    EXPECT_THAT(pointsOf(ground, {{2, 0.4f, 0}, PhVec3(0.5f)}), rectangle(1.5f, 2, -0.1f, 0.5f));
    EXPECT_THAT(pointsOf({{2, 0.4f, 0}, PhVec3(0.5f)}, ground), rectangle(1.5f, 2, 0, 0.5f));
    // Two equal squares, one turned by 45 degrees, have an octagon in common.
    EXPECT_EQ(pointsOf(ground, {{0, 0.9f, 0}, ground.extents, turn(kAxisY, 45)}).size(), 8u);
}

TEST(BoxBox, CrossedEdgesTouchWhereTheyAreClosest) {
    // Turned by 45 degrees, each bar has edges 0.1 * sqrt(2) = 0.1414 above and below its axis.
    // The rail's top is at 0.1414 and the beam's bottom at 0.2628 - 0.1414 = 0.1214, so they
    // overlap by 0.02 and the point belongs halfway, at 0.1314.
    const PhBox rail{{}, {6, 0.1f, 0.1f}, turn(kAxisX, 45)};
    const PhBox beam{{2, 0.2f * std::sqrt(2.0f) - 0.02f, 1}, {0.1f, 0.1f, 3}, turn(kAxisZ, 45)};
    Recorder found;
    // Starts with a face preferred, which the far shorter way out along the crossed edges must
    // override.
    LowPairCache cache{.state = 2};
    ASSERT_TRUE(LowContactBoxBox(beam.extents, beam.pose(), rail.extents, rail.pose(), 0, found, cache));
    EXPECT_THAT(found.points(), testing::ElementsAre(IsNear({2, beam.center.y / 2, 0}, 1e-4f)));
    EXPECT_THAT(found.contacts[0].normal, IsNear(kAxisY));
    EXPECT_NEAR(found.deepest(), -0.02f, 1e-4f);
}

TEST(BoxBox, KeepsItsAxisAgainstANearlyEqualOneAndForgetsItWhenApart) {
    LowPairCache cache;
    const auto normalAt = [&](float x, float y) {
        Recorder found;
        LowContactBoxBox(PhVec3(1), {.t = {x, y, 0}}, PhVec3(1), {}, 0, found, cache);
        return found.contacts.empty() ? PhVec3() : found.contacts[0].normal;
    };
    // The calls share the cache, so their order matters. At first the overlaps are 0.6 along x and
    // 0.5 along y, and y is taken. Then x has 0.4998, shorter by a hair, yet the remembered y
    // stays. Once the cubes have been apart, the same pose gives x.
    EXPECT_EQ(normalAt(1.4f, 1.5f), kAxisY);
    EXPECT_EQ(normalAt(1.5002f, 1.5f), kAxisY);
    EXPECT_EQ(normalAt(3, 3), PhVec3());
    EXPECT_EQ(normalAt(1.5002f, 1.5f), kAxisX);
}

TEST(RestingShapes, GetEnoughContactsNotToRock) {
    const auto countOf = [](auto generator, const auto& a, const auto& b) {
        Recorder found;
        generator(a, b, found);
        return found.contacts.size();
    };
    const PhCapsule log{{{-2, 0.4f, 0}, {2, 0.4f, 0}}, 0.5f};
    EXPECT_EQ(countOf(LowContactPlaneCapsule, PhPlane(), log), 2u);
    const auto capsuleBox = [](const PhCapsule& capsule, const PhBox& box, Recorder& found) {
        return LowContactCapsuleBox(capsule, box, 0.1f, found);
    };
    // The log sticks out beyond the box by 1 on both sides and still rests on two points.
    EXPECT_EQ(countOf(capsuleBox, log, PhBox{{0, -1, 0}, PhVec3(1)}), 2u);
    EXPECT_EQ(countOf(LowContactCapsuleCapsule, log, log.transformed({{}, {1, 0.9f, 0}})), 2u);
    // This box just touches the plane: corners at a separation of 0 count.
    EXPECT_EQ(countOf(LowContactPlaneBox, PhPlane(), PhBox{kAxisY, PhVec3(1)}), 4u);
    // All eight corners are behind the plane here, but six contacts come out.
    EXPECT_EQ(countOf(LowContactPlaneBox, PhPlane(), PhBox{{0, -5, 0}, PhVec3(1)}), 6u);
}

}  // namespace
}  // namespace ph::test
