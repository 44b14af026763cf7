/*
 * Checks spheres, boxes, capsules and planes one shape at a time, with sizes chosen so that the
 * expected result can be worked out by hand. The tests cover resizing a shape under a resting
 * body, single-shape raycasts and overlaps just short of and just past contact, a box of zero
 * height, and the debug lines. Tables of descriptors let the same checks run for different kinds
 * of shape, and actors are released between cases where they would get in each other's way.
 */
#include "tests/physics/api/PhysicsTest.h"

namespace ph::test {
namespace {

using PrimitiveShapes = PhysicsTest;

TEST_F(PrimitiveShapes, ANewSizeReachesTheStepAndTheQueries) {
    const PhCapsuleShapeDesc capsule(0.25f, 0.5f);
    const struct {
        const PhShapeDesc* desc;
        // The capsule is 0.5 + 2 * 0.25 = 1 high. A radius of 0.75 makes it 0.5 + 1.5 = 2, a
        // height of 1.5 makes it 1.5 + 0.5 = 2.
        std::function<void(PhShape&)> resize;  ///< To twice the height.
    } cases[] = {
        {&kUnitBall, [](PhShape& s) { s.is<PhSphereShape>()->setRadius(1); }},
        {&kUnitBox, [](PhShape& s) { s.is<PhBoxShape>()->setDimensions({0.5f, 1, 0.5f}); }},
        {&capsule, [](PhShape& s) { s.is<PhCapsuleShape>()->setRadius(0.75f); }},
        {&capsule, [](PhShape& s) { s.is<PhCapsuleShape>()->setHeight(1.5f); }},
    };
    for (const auto& [desc, resize] : cases) {
        PhActor& actor = addBody({0, kRestHeight, 0}, *desc, {.flags = PhBodyFlag::kFrozenRotation});
        run(5);
        // Passes over the old top at about 1 but below the new one at about 1.5, as the centre is
        // still at rest height right after the change.
        const PhRay graze{{-5, 1.3f, 0}, kAxisX};
        EXPECT_FALSE(scene->raycastAnyShape(graze));
        resize(*actor.getShapes()[0]);
        // No step lies between the resize and this ray, so queries must see the new size at once.
        EXPECT_TRUE(scene->raycastAnyShape(graze));
        // The larger shape now reaches 0.5 into the ground; these steps push the body up by that
        // much.
        run(50);
        EXPECT_NEAR(actor.getGlobalPosition().y, 0.5f + kRestHeight, 0.01f);
        scene->releaseActor(actor);
    }
}

TEST_F(PrimitiveShapes, EachAnswersQueriesAboutItself) {
    // All four have their top at (0, 5, 0).
    const PhCapsuleShapeDesc capsule(0.25f, 0.5f);
    // The plane lies at y = 5 although its actor is placed at 4.5.
    const PhPlaneShapeDesc plane(kAxisY, 5);
    for (const PhShapeDesc* desc : std::initializer_list<const PhShapeDesc*>{&kUnitBox, &kUnitBall, &capsule, &plane}) {
        const PhShape& shape = *addStatic({0, 4.5f, 0}, *desc).getShapes()[0];
        SCOPED_TRACE(static_cast<int>(shape.getType()));
        PhRaycastHit hit;
        // The way from 8 down to 5 is 3 long, so 2.9 falls short and 3.1 arrives.
        EXPECT_FALSE(shape.raycast({{0, 8, 0}, -kAxisY}, 2.9f, {}, hit));
        ASSERT_TRUE(shape.raycast({{0, 8, 0}, -kAxisY}, 3.1f, PhRaycastBit::kNormal, hit));
        EXPECT_THAT(hit.point, IsNear({0, 5, 0}));
        EXPECT_THAT(hit.normal, IsNear(kAxisY));

        // Each volume reaches 1 below its centre, to 4.99 or 5.01, and so just overlaps the top or
        // just misses it.
        for (const float gap : {-0.01f, 0.01f}) {
            const PhVec3 center(0, 6 + gap, 0);
            const PhMat33 onEdge(PhQuat::fromAxisAngle(kAxisZ, kPi / 4));
            EXPECT_EQ(shape.checkOverlapSphere({center, 1}), gap < 0);
            EXPECT_EQ(shape.checkOverlapAABB(PhBounds3::fromCenterExtents(center, PhVec3(1))), gap < 0);
            // Turned by 45 degrees, the box stands on an edge, sqrt(0.5) * sqrt(2) = 1 below its
            // centre.
            EXPECT_EQ(shape.checkOverlapOBB({center, PhVec3(std::sqrt(0.5f)), onEdge}), gap < 0);
            EXPECT_EQ(shape.checkOverlapCapsule({{center - kAxisX, center + kAxisX}, 1}), gap < 0);
        }
    }
}

TEST_F(PrimitiveShapes, ABoxWithoutThicknessHasTwoSides) {
    addStatic({0, 5, 0}, PhBoxShapeDesc({2, 0, 2}));
    for (const float side : {1.0f, -1.0f}) {
        // Starts 2 above the flat box, then 2 below it; the normal must point back to the side the
        // query came from.
        const PhVec3 start(0.3f, 5 + 2 * side, 0.2f);
        PhRaycastHit ray;
        ASSERT_TRUE(scene->raycastClosestShape({start, kAxisY * -side}, ray));
        EXPECT_EQ(ray.normal, kAxisY * side);
        PhSweepQueryHit sweep;
        ASSERT_TRUE(
            scene->linearOBBSweep({start, PhVec3(0.5f)}, kAxisY * (-2 * side), PhSweepFlag::kAllShapes, {{&sweep, 1}}));
        EXPECT_EQ(sweep.normal, kAxisY * side);
    }
}

TEST_F(PrimitiveShapes, AreDrawnOnTheirSurface) {
    sdk.setParameter(PhParameter::kVisualizationScale, 1);
    sdk.setParameter(PhParameter::kVisualizeShapes, 1);
    // The scene's first actor would add its own lines to the counts.
    scene->releaseActor(*scene->getActors()[0]);
    const PhCapsuleShapeDesc capsule(0.5f, 2);
    const PhPlaneShapeDesc plane(kAxisY, 2);
    const struct {
        const PhShapeDesc* desc;
        size_t lines;
        std::function<float(const PhVec3&)> distanceToSurface;
    } cases[] = {
        {&kUnitBall, 60, [](const PhVec3& p) { return distance(p, {3, 0, 0}) - 0.5f; }},
        {&capsule, 84, [](const PhVec3& p) { return distance(p, {3, std::clamp(p.y, -1.0f, 1.0f), 0}) - 0.5f; }},
        {&plane, 80, [](const PhVec3& p) { return p.y - 2; }},
    };
    for (const auto& [desc, count, distanceToSurface] : cases) {
        PhActor& actor = addStatic({3, 0, 0}, *desc);
        // The lines are read after a step with the new actor in the scene.
        run(1);
        const std::span<const PhDebugLine> lines = scene->getDebugRenderable()->lines;
        EXPECT_EQ(lines.size(), count);
        EXPECT_EQ(lines[0].color, 0xFFFFFFFF);  // A trigger's are purple.
        for (const PhDebugLine& line : lines) {
            for (const PhVec3& end : {line.p0, line.p1}) ASSERT_NEAR(distanceToSurface(end), 0, 1e-4f);
        }
        scene->releaseActor(actor);
    }
}

}  // namespace
}  // namespace ph::test
