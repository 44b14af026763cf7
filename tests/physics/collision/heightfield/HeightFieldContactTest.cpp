/*
 * Checks the contacts of spheres, capsules, boxes and hulls with a height field that has a
 * thickness and may have holes. Each test describes its solid in the field's frame; collide moves
 * both into a turned world, runs the function for that solid and brings the contacts back.
 * expectAll then compares them with one normal and one separation. Several tests also run upside
 * down, with `up` as the sign, and others compare random terrain with brute-force distances or
 * surface heights.
 */
#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/heightfield/HeightFieldContacts.h"
#include "physics/geo/Distance.h"
#include "tests/physics/collision/ContactRecorder.h"
#include "tests/physics/collision/heightfield/TestTerrain.h"

namespace ph::test {
namespace {

using Contacts = std::vector<LowContact>;

/// A box that is handed over as a hull.
struct Hull : PhBox {};

/// The solid and the contacts are in the field's frame, but they meet in a world in which the field is turned.
template <typename Solid>
Contacts collide(const Solid& local, const TestTerrain& terrain, float restDepth = 0.05f) {
    // A turn by 120 degrees about a diagonal, which takes each axis onto another one. Code that
    // assumes the field's up to be the world's y would fail here.
    const PhMat34 pose{PhMat33(PhQuat(0.5f, 0.5f, -0.5f, 0.5f)), {1, -2, 4}};
    const auto solid = local.transformed(pose);
    static LowContactCache threadCache;
    // New for each call, so no result can depend on what an earlier pair left behind.
    LowPairCache pairCache;
    const LowContactMethodContext context{threadCache, pairCache, restDepth};
    Recorder found;
    bool touching;
    // The choice goes by the exact template argument, so a Hull does not count as the PhBox it
    // derives from and reaches the last branch.
    if constexpr (std::is_same_v<Solid, PhSphere>) {
        touching = LowContactSphereHeightField(solid, terrain.surface, pose, found, context);
    } else if constexpr (std::is_same_v<Solid, PhCapsule>) {
        touching = LowContactCapsuleHeightField(solid, terrain.surface, pose, found, context);
    } else if constexpr (std::is_same_v<Solid, PhBox>) {
        touching = LowContactBoxHeightField(solid, terrain.surface, pose, found, context);
    } else {
        touching = LowContactConvexHeightField(LowConvexBox(solid.extents), solid.pose(), terrain.surface, pose, found,
                                               context);
    }
    // The return value has to agree with the contacts recorded, also when there are none.
    EXPECT_EQ(touching, !found.contacts.empty());
    for (LowContact& contact : found.contacts) {
        EXPECT_TRUE(terrain.surface.isValidTriangle(contact.feature1) && terrain.surface.isSolid(contact.feature1));
        contact.point = pose.inverseTransform(contact.point);
        contact.normal = pose.inverseRotate(contact.normal);
    }
    return found.contacts;
}

// `count` is a plain number or a matcher such as Ge(2). It must exclude zero where contacts are
// expected, since the loop accepts an empty list.
void expectAll(const Contacts& contacts, const testing::Matcher<size_t>& count, const PhVec3& normal,
               float separation) {
    EXPECT_THAT(contacts.size(), count);
    for (const LowContact& contact : contacts) {
        EXPECT_THAT(contact.normal, IsNear(normal));
        EXPECT_NEAR(contact.separation, separation, 1e-4f);
    }
}

TEST(HeightFieldContacts, FlatGroundPushesStraightOutWhereverItLies) {
    // Ground far below its own thickness, and the same upside down.
    for (const float up : {1.0f, -1.0f}) {
        HeightSamples samples(9, 9, static_cast<int16_t>(-10 * up));
        samples.setCellMaterial(6, 6, HeightSamples::kHole);
        const TestTerrain terrain(samples, {}, -up);
        const PhVec3 normal = kAxisY * up;
        // Takes a height over the ground, whichever way is up: 0.99 becomes y = -9.01, or 9.01
        // upside down.
        const auto above = [&](float x, float height, float z) { return PhVec3(x, (height - 10) * up, z); };

        expectAll(collide(PhSphere{above(3.3f, 0.99f, 3.3f), 1}, terrain), 1, normal, -0.01f);
        expectAll(collide(PhSphere{above(3.3f, 0.05f, 3.3f), 1}, terrain), 1, normal, -0.95f);
        // On the diagonal of a cell, and then on a sample where several triangles meet, there must
        // still be a single contact.
        expectAll(collide(PhSphere{above(3.1f, 0.8f, 3.1f), 1}, terrain), 1, normal, -0.2f);
        expectAll(collide(PhSphere{above(3, 0.8f, 3), 1}, terrain), 1, normal, -0.2f);
        expectAll(collide(PhCapsule{{above(2.1f, 0.4f, 3.2f), above(4.1f, 0.4f, 3.2f)}, 0.5f}, terrain), testing::Ge(2),
                  normal, -0.1f);
        expectAll(collide(PhBox{above(3, 0.9f, 3), {1.2f, 1, 1.4f}}, terrain), 4, normal, -0.1f);
        expectAll(collide(Hull{{above(3, 0.9f, 3), {1.2f, 1, 1.4f}}}, terrain), 4, normal, -0.1f);

        // In turn: inside the hole without reaching its rim, 0.01 above the ground, 0.1 below the
        // underside at -1, and beside the field, whose border is at x = 0.
        for (const PhVec3& missing :
             {above(6.5f, 0.01f, 6.4f), above(3, 0.31f, 3), above(3, -1.4f, 3), above(-1, 0, 3)}) {
            EXPECT_EQ(collide(PhSphere{missing, 0.3f}, terrain).size(), 0u) << missing;
            EXPECT_EQ(collide(PhCapsule{{missing, missing + kAxisZ * 0.1f}, 0.3f}, terrain).size(), 0u) << missing;
            EXPECT_EQ(collide(PhBox{missing, PhVec3(0.3f)}, terrain).size(), 0u) << missing;
        }
    }
}

TEST(HeightFieldContacts, RidgesAndPeaksCarryWhatLiesAcrossThem) {
    for (const float up : {1.0f, -1.0f}) {
        HeightSamples ridge(5, 5);
        HeightSamples peak(5, 5);
        for (uint32_t column = 0; column < 5; ++column) ridge.at(2, column).height = static_cast<int16_t>(up);
        peak.at(2, 2).height = static_cast<int16_t>(up);
        const TestTerrain onRidge(ridge, {}, -5 * up);
        const TestTerrain onPeak(peak, {}, -5 * up);
        const PhVec3 normal = kAxisY * up;

        // The underside is at 1.4 - 0.5 = 0.9 and the ridge at 1, hence -0.1. The ridge line
        // enters the plank at z = 2.3 and leaves it at 2.7, which makes two contacts.
        const PhBox plank{{2, 1.4f * up, 2.5f}, {1.5f, 0.5f, 0.2f}};
        expectAll(collide(plank, onRidge), 2, normal, -0.1f);
        expectAll(collide(Hull{plank}, onRidge), 2, normal, -0.1f);
        expectAll(collide(PhCapsule{{{0.5f, 1.1f * up, 2.5f}, {3.5f, 1.1f * up, 2.5f}}, 0.2f}, onRidge), 1, normal,
                  -0.1f);
        // The axis itself runs 0.1 below the ridge, so the direction from the ridge to the axis
        // points into the ground. The normal must be up all the same, and the separation is -(0.1
        // + 0.05).
        expectAll(collide(PhCapsule{{{0.5f, 0.9f * up, 2.5f}, {3.5f, 0.9f * up, 2.5f}}, 0.05f}, onRidge), 1, normal,
                  -0.15f);
        expectAll(collide(PhBox{{2.1f, 1.4f * up, 2}, {1.5f, 0.5f, 1.5f}}, onPeak), 1, normal, -0.1f);
        expectAll(collide(PhSphere{{2, 1.4f * up, 2}, 0.5f}, onPeak), 1, normal, -0.1f);
    }
}

TEST(HeightFieldContacts, NoContactOnTheSurfacePushesIntoTheGround) {
    RandomGeometry random(1);
    const TestTerrain terrain(HeightSamples::rough(9, 9, random, 100), {.heightScale = 0.01f});
    const auto heightOver = [&](const PhVec3& point) { return point.y - terrain.surface.getSurfaceHeight(point); };
    int checked = 0;
    int pushedDown = 0;
    for (int i = 0; i < 3000; ++i) {
        PhVec3 center(random.between(1, 7), 0, random.between(1, 7));
        // With y still 0, heightOver gives the negative surface height, so subtracting it puts the
        // center 0.1 to 0.6 above the ground.
        center.y = random.between(0.1f, 0.6f) - heightOver(center);
        for (const LowContact& contact :
             collide(PhBox{center, random.vector(0.1f, 0.8f), random.rotation()}, terrain)) {
            // Contacts that lie off the surface, such as those at a sunken corner of the box, say
            // nothing about the ground beneath them.
            if (std::fabs(heightOver(contact.point)) > 1e-5f) continue;
            ++checked;
            pushedDown += heightOver(contact.point + contact.normal * 0.01f) < -1e-4f;
        }
    }
    EXPECT_GT(checked, 5000);
    EXPECT_LT(pushedDown, checked / 1000);
}

TEST(HeightFieldContacts, ABallLeavesTheGroundUpwardUnlessAWallIsClearlyNearer) {
    const TestTerrain terrain(HeightSamples(9, 9), {}, -5);
    // The ways out are 0.3 to the top and 0.5 to the wall at x = 0, so the ball goes up by 0.3 +
    // 0.5. In the next case the wall is only 0.1 away, a third of the way up, and wins. In the
    // third it is at 0.5 against 1, which is not enough, and the ball still goes up.
    expectAll(collide(PhSphere{{0.5f, -0.3f, 3.2f}, 0.5f}, terrain), 1, kAxisY, -0.8f);
    expectAll(collide(PhSphere{{0.1f, -0.3f, 3.2f}, 0.5f}, terrain), 1, -kAxisX, -0.6f);
    expectAll(collide(PhSphere{{0.5f, -1, 3.2f}, 0.1f}, terrain), 1, kAxisY, -1.1f);
    // Beside a wall, and near the joint with the next one.
    expectAll(collide(PhSphere{{-0.3f, -0.5f, 3.1f}, 0.5f}, terrain), 1, -kAxisX, -0.2f);
}

TEST(HeightFieldContacts, ARodMeetsTheUprightCornerThatItsEndsMiss) {
    const TestTerrain terrain(HeightSamples(9, 9), {}, -5);
    // Seen from above, the rod follows x + z = -0.2 and passes the corner at the origin at 0.2 /
    // sqrt(2), about 0.141. Both ends are 1 away from the nearest wall, far more than the radius.
    const Contacts contacts = collide(PhCapsule{{{-1, -0.5f, 0.8f}, {0.8f, -0.5f, -1}}, 0.3f}, terrain);
    expectAll(contacts, 1, PhVec3(-1, 0, -1).unit(), 0.1f * std::sqrt(2.0f) - 0.3f);
}

TEST(HeightFieldContacts, SmoothNormalsAreBlendedAcrossACrease) {
    for (const float up : {1.0f, -1.0f}) {
        HeightSamples samples(5, 5);
        for (uint32_t column = 0; column < 5; ++column) samples.at(2, column).height = static_cast<int16_t>(up);
        TestTerrain terrain(samples, {}, -up);
        const PhSphere ball{{2.2f, 1.4f * up, 2.5f}, 0.5f};
        // The nearest point is on the ridge at (2, 1), and the ball's center is (0.2, 0.4) from
        // it, a distance of sqrt(0.2). Smoothing replaces this direction with the blend of both
        // slopes, straight up, and leaves the separation alone.
        expectAll(collide(ball, terrain), 1, PhVec3(0.2f, 0.4f * up, 0).unit(), std::sqrt(0.2f) - 0.5f);
        terrain.surface.setFlags(LowHeightFieldFlag::kSmoothSphereCollisions);
        expectAll(collide(ball, terrain), 1, kAxisY * up, std::sqrt(0.2f) - 0.5f);
    }
}

TEST(HeightFieldContacts, TheDeepestContactOfARoundSolidIsItsTrueDepth) {
    RandomGeometry random;
    int touching = 0;
    for (const LowHeightFieldDesc& scales : kTestScales) {
        const TestTerrain terrain(HeightSamples::rough(7, 7, random, 40), scales);
        const auto overGround = [&](PhVec3 point) {
            point.y = terrain.surface.getSurfaceHeight(point) + random.between(0.2f, 0.8f);
            return point;
        };
        for (int i = 0; i < 200; ++i) {
            const PhVec3 start = overGround(terrain.surface.getBounds().center() + random.vector(-1, 1));
            // Even rounds test a sphere, as a segment of no length, and odd ones a capsule.
            const PhSegment axis{start, i % 2 == 0 ? start : overGround(start + random.vector(-0.5f, 0.5f))};
            float gap = kMaxFloat;
            for (const auto& face : terrain.faces) {
                gap = std::min(gap, std::sqrt(SegmentTriangleDistSq(axis, face.triangle).distanceSquared));
            }
            // An axis that touches or pierces the ground has a gap near 0, which no longer tells
            // how deep the solid is.
            if (gap < 0.05f) continue;

            float deepest = 0;
            const Contacts contacts =
                i % 2 == 0 ? collide(PhSphere{start, 0.5f}, terrain, 0) : collide(PhCapsule{axis, 0.5f}, terrain, 0);
            for (const LowContact& contact : contacts) deepest = std::min(deepest, contact.separation);
            // A gap of 0.3 means a depth of 0.2. Beyond the radius both sides are 0, so a solid
            // that misses is checked too.
            EXPECT_NEAR(deepest, std::min(gap - 0.5f, 0.0f), 1e-4f) << i;
            touching += deepest < 0;
        }
    }
    EXPECT_GT(touching, 300);
}

}  // namespace
}  // namespace ph::test
