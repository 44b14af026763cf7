// What a field answers at a point: its law, its coordinates and its extent.

#include <map>
#include <thread>

#include "physics/api/meshes/PhMesh.h"
#include "tests/physics/api/fields/FieldTest.h"
#include "tests/physics/support/CookedMeshes.h"

namespace ph::test {
namespace {

using FieldSamples = FieldTest;
using enum PhForceFieldCoordinates;

const PhMat34 kAskew{PhMat33(PhQuat::fromAxisAngle(PhVec3(1, 2, 3).unit(), 1)), {7, -3, 2}};

TEST_F(FieldSamples, FollowTheLinearLawInEveryKindOfCoordinates) {
    const PhMat33 one;
    // The law is constant + positionMultiplier * (target - position) + velocityMultiplier *
    // (target - velocity), then divided by the falloff. In the falloff row the distance 2 counts
    // for all three components: 1 + (1 + 2) * 2 + 3 * 4 = 19, which turns 19 into 1. In the spring
    // toward a shell, (0, 3, 4) is 5 from the centre and the shell at 2, so the pull is 3 inward
    // along (0, 0.6, 0.8), or (0, -1.8, -2.4).
    const struct {
        PhForceFieldCoordinates coordinates;
        PhForceFieldLinearKernelDesc law;
        PhVec3 position;
        PhVec3 velocity;
        PhVec3 force;
    } cases[] = {
        {kCartesian, {.constant = {0, -9.8f, 0}}, {1, 2, 3}, {4, 5, 6}, {0, -9.8f, 0}},
        {kCartesian, {.positionMultiplier = one * 2, .positionTarget = kAxisX}, {}, {}, {2, 0, 0}},
        {kCartesian, {.velocityMultiplier = one, .velocityTarget = kAxisY}, {}, {3, 0, 0}, {-3, 1, 0}},
        {kCartesian,
         {.constant = {19, 0, 0}, .falloffLinear = {1, 2, 0}, .falloffQuadratic = {0, 0, 3}},
         {0, 2, 0},
         {},
         kAxisX},
        // A spring toward a shell, a damper on the radial motion, and nothing at the centre.
        {kSpherical, {.positionMultiplier = one, .positionTarget = {2, 9, 9}}, {0, 3, 4}, {}, {0, -1.8f, -2.4f}},
        {kSpherical, {.constant = {0, 1, 1}, .velocityMultiplier = one}, {0, 0, 2}, {5, 6, 7}, {0, 0, -7}},
        {kSpherical, {.constant = PhVec3(1)}, {}, {}, {}},
        // A whirlwind; on its axis only the lift is left.
        {kCylindrical, {.constant = {1, 2, 3}}, {0, 5, 2}, {}, {-3, 2, 1}},
        {kCylindrical, {.constant = {1, 2, 3}}, {0, 5, 0}, {}, {0, 2, 0}},
        {kCylindrical,
         {.positionMultiplier = one, .positionTarget = {1, 1, 9}, .velocityMultiplier = one},
         {0, 5, 3},
         {2, 0, 0},
         {-2, -4, -2}},
        // A smoke ring, seen from above the ring, from its axis and from the ring itself.
        {kToroidal, {.constant = {1, 2, 3}, .torusRadius = 2}, {2, 1, 0}, {}, {3, 1, 2}},
        {kToroidal,
         {.positionMultiplier = one, .velocityMultiplier = one, .torusRadius = 2},
         {0, 4, 5},
         {1, 0, 0},
         {-1, -4, -3}},
        {kToroidal, {.constant = PhVec3(1), .torusRadius = 2}, {0, 1, 0}, {}, {}},
        {kToroidal, {.constant = PhVec3(1), .torusRadius = 2}, {2, 0, 0}, {}, {}},
    };
    for (const auto& [coordinates, law, position, velocity, force] : cases) {
        PhForceField& field =
            addField(law, PhSphereForceFieldShapeDesc(9), {.pose = kAskew, .coordinates = coordinates});
        // The cases are written in the field's own frame. Position and velocity are carried into
        // the world by the field's pose, and the answer must come back as the force turned the
        // same way, without the shift.
        EXPECT_THAT(sample(field, kAskew.transform(position), kAskew.rotate(velocity)), IsNear(kAskew.rotate(force)))
            << position << force;
    }
}

TEST_F(FieldSamples, NoiseIsTheSameSequenceOnEveryThread) {
    PhForceField& field = addField({.constant = PhVec3(1), .noise = {1, 0, 0.5f}});
    // The first draw is 694878739, or 0x296B0213.
    const PhVec3 first{0x0213 * 2 / 65535.0f, 1, 0.5f + 0x6B02 / 65535.0f};
    // Noise spreads evenly to both sides of the constant. For x the low 16 bits, 0x0213 = 531,
    // give 1 + (2 * 531 / 65535 - 1), about 0.016. For z bits 8 to 23, 0x6B02 = 27394, give 0.5 +
    // 0.418 = 0.918. With no noise on y it stays 1.
    EXPECT_THAT(sample(field, {}), IsNear(first));
    EXPECT_THAT(sample(field, {}), testing::Not(IsNear(first)));
    // The same field starts over on a new thread, so the place in the sequence belongs to the
    // thread. The temporary joins at the end of this statement, before the field can go.
    std::jthread([&] { EXPECT_THAT(sample(field, {}), IsNear(first)); });
}

TEST_F(FieldSamples, ReachAsFarAsEachKindOfShapeOnItsMovingCarrier) {
    MemoryStream cooked = cookConvex(boxMesh({1, 2, 3}).vertices);
    PhConvexMesh& mesh = *sdk.createConvexMesh(cooked);
    const PhSphereForceFieldShapeDesc sphere(1);
    const PhBoxForceFieldShapeDesc box({1, 2, 3});
    const PhCapsuleForceFieldShapeDesc capsule(0.5f, 2);
    const PhConvexForceFieldShapeDesc hull(&mesh);
    // The pairs hold references, which keeps each description's real type and needs the objects
    // above to stay alive. Each point lies on a surface, so scaling it by 0.99 and 1.01 steps
    // inside and outside; the capsule, for one, ends at 2 / 2 + 0.5 = 1.5.
    const std::pair<const PhForceFieldShapeDesc&, PhVec3> surfacePoints[] = {
        {sphere, {0.6f, 0, 0.8f}}, {box, {0.9f, 1.9f, 3}},   {box, {-1, 0, 0}},
        {capsule, {0, 1.5f, 0}},   {capsule, {0.5f, -1, 0}}, {hull, {0.9f, -2, 2.9f}},
    };
    PhActor& carrier = addKinematic({}, kUnitBall);
    const PhMat34 offset{.t = {0, 10, 0}};
    for (const auto& [shape, point] : surfacePoints) {
        PhForceField& field = addField({.constant = kAxisX}, shape, {.pose = offset, .actor = &carrier});
        field.getIncludeShapeGroup().getShapeByIndex(0)->setPose(kAskew);
        for (const PhMat34& pose : {kAskew, PhMat34{}}) {
            carrier.setGlobalPose(pose);
            // From right to left: shape in field, field in carrier, carrier in world. The expected
            // force is turned by the carrier alone, since the offset has no rotation and a shape's
            // pose moves only the extent, not the field's axes.
            const PhMat34 world = pose * offset * kAskew;
            EXPECT_THAT(sample(field, world.transform(point * 0.99f)), IsNear(pose.rotate(kAxisX))) << point;
            EXPECT_EQ(sample(field, world.transform(point * 1.01f)), PhVec3()) << point;
        }
    }

    EXPECT_EQ(mesh.getReferenceCount(), 1u);
    // The hull comes last in the list, so the last field is the one that holds the mesh.
    scene->releaseForceField(*scene->getForceFields().back());
    EXPECT_EQ(mesh.getReferenceCount(), 0u);
}

TEST_F(FieldSamples, AreDrawnOnRequest) {
    PhForceField& field = addField({}, PhCapsuleForceFieldShapeDesc());
    addGroup(field, placedAt({9, 0, 0}, PhBoxForceFieldShapeDesc()), PhForceFieldShapeGroupFlag::kExcludeGroup);
    sdk.setParameter(PhParameter::kVisualizationScale, 1);
    EXPECT_THAT(scene->getDebugRenderable()->lines, testing::IsEmpty());

    sdk.setParameter(PhParameter::kVisualizeForceFields, 1);
    std::map<uint32_t, PhBounds3> drawn;
    for (const PhDebugLine& line : scene->getDebugRenderable()->lines) drawn[line.color].include(line.p0);
    EXPECT_EQ(drawn[0xFFFFFFFF].max, PhVec3(1, 1.5f, 1));
    EXPECT_EQ(drawn[0xFFFFCC].max, PhVec3(1, 1.5f, 1));
    // The excluding box is drawn too, around x = 9 with a half extent of 1, which makes 10.
    EXPECT_EQ(drawn[0x990000].max, PhVec3(10, 1, 1));
    EXPECT_THAT(drawn[0xFF8000FF].min, IsNear({-1, -1.5f, -1}));
}

TEST_F(FieldSamples, FollowAResizedShapeAndItsSavedCopy) {
    // Shape cannot be deduced from the arguments, hence the explicit operator() calls below. desc
    // is taken by value because saveToDesc overwrites it, pose included, so the field made from
    // the copy must reach just as far around z = 20.
    const auto check = [&]<class Shape, class Desc>(Desc desc, const auto& resize, const PhVec3& surfacePoint) {
        PhForceField& field = addField({.constant = kAxisX}, placedAt({0, 0, 20}, desc));
        Shape& shape = *field.getIncludeShapeGroup().getShapeByIndex(0)->template is<Shape>();
        resize(shape);
        shape.saveToDesc(desc);
        for (PhForceField* reaching : {&field, &addField({.constant = kAxisX}, desc)}) {
            EXPECT_EQ(sample(*reaching, PhVec3(0, 0, 20) + surfacePoint * 0.99f), kAxisX) << surfacePoint;
            EXPECT_EQ(sample(*reaching, PhVec3(0, 0, 20) + surfacePoint * 1.01f), PhVec3()) << surfacePoint;
        }
    };
    check.operator()<PhSphereForceFieldShape>(PhSphereForceFieldShapeDesc(1), [](auto& ball) { ball.setRadius(4); },
                                              {4, 0, 0});
    check.operator()<PhBoxForceFieldShape>(PhBoxForceFieldShapeDesc(), [](auto& box) { box.setDimensions({2, 3, 4}); },
                                           {2, 3, 4});
    check.operator()<PhCapsuleForceFieldShape>(PhCapsuleForceFieldShapeDesc(),
                                               [](auto& capsule) { capsule.setDimensions(2, 6); }, {0, 5, 0});
}

TEST_F(FieldSamples, ABallAndAHullAreDrawnWhereTheyReach) {
    MemoryStream cooked = cookConvex(boxMesh({1, 2, 3}).vertices);
    PhForceField& field = addField({}, placedAt({0, 9, 0}, PhSphereForceFieldShapeDesc(2)));
    addGroup(field, placedAt({9, 0, 0}, PhConvexForceFieldShapeDesc(sdk.createConvexMesh(cooked))));
    sdk.setParameter(PhParameter::kVisualizationScale, 1);
    sdk.setParameter(PhParameter::kVisualizeForceFields, 1);
    std::map<uint32_t, PhBounds3> drawn;
    for (const PhDebugLine& line : scene->getDebugRenderable()->lines) {
        for (const PhVec3& end : {line.p0, line.p1}) drawn[line.color].include(end);
    }
    // The ball of radius 2 around y = 9 tops out at 11, and the hull's half extents 1, 2, 3 around
    // x = 9 end at (10, 2, 3).
    EXPECT_THAT(drawn[0xFF8000FF].max, IsNear({2, 11, 2}));
    EXPECT_THAT(drawn[0xFF8040].max, IsNear({10, 2, 3}));
}

}  // namespace
}  // namespace ph::test
