/*
 * Shoots bodies so fast that they would be past a wall within one step, and checks that continuous
 * collision stops them just short of it. The fixture switches the feature on, then replaces the
 * scene with one without ground or gravity; tests that go through several cases call startAnew for
 * each, which renews the scene but not the settings of the sdk. The usual shot is a cube with a
 * skeleton that flies 10 in a step at a wall 5 from its face. Further tests cover turning,
 * resting, drawing, memory use and the life of the skeletons themselves.
 */
#include "physics/api/ccd/PhCCDSkeleton.h"
#include "tests/physics/api/meshes/MeshTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

// How far short of a surface a swept skeleton is stopped.
constexpr float kGap = 0.01f;
constexpr PhVec3 kWallExtents{0.02f, 9, 9};
// The velocity that takes a body 10 along x in one step of kDt.
constexpr PhVec3 kTenPerStep{10 / kDt, 0, 0};

/// A scene without gravity, in which continuous collision is on.
class ContinuousCollision : public MeshTest {
protected:
    ContinuousCollision() {
        sdk.setParameter(PhParameter::kContinuousCollision, 1);
        startAnew();
    }

    void startAnew() {
        sdk.releaseScene(*scene);
        scene = sdk.createScene(describeSceneWithoutGround());
        scene->setGravity({});
    }

    PhCCDSkeleton* makeSkeleton(const PhVec3& extents) {
        return sdk.createCCDSkeleton(boxMesh(extents).triangleDesc());
    }

    /// A box whose skeleton lies `inset` under its surface.
    PhBoxShapeDesc sweptBox(const PhVec3& extents, float inset = 0) {
        PhBoxShapeDesc desc(extents);
        // With an inset of 0 the skeleton is stopped before the shape touches anything. With a
        // larger one than kGap the shape gets to overlap the wall, and ordinary contacts can act
        // on it.
        desc.ccdSkeleton = makeSkeleton(extents - PhVec3(inset));
        return desc;
    }

    PhBoxShapeDesc wallForBodies(const PhVec3& extents = kWallExtents) {
        PhBoxShapeDesc desc = sweptBox(extents);
        // Without this flag on at least one of the two shapes, a pair of bodies is not swept
        // against each other, kinematic ones included.
        desc.shapeFlags |= PhShapeFlag::kDynamicDynamicCCD;
        return desc;
    }

    PhActor& addMeshWall(const PhVec3& center, const PhVec3& extents = kWallExtents) {
        return addStatic(center, PhTriangleMeshShapeDesc(makeMesh(boxMesh(extents))));
    }

    PhActor& shootCube(float inset = 0, BodyDescriptor body = {}) {
        body.linearVelocity = kTenPerStep;
        return addBody({}, sweptBox(PhVec3(0.5f), inset), body);
    }

    /// Its face is 5 from that of the cube.
    static constexpr PhVec3 kWallCenter{5.5f + kWallExtents.x, 0, 0};
};

TEST_F(ContinuousCollision, ACubeStopsShortOfEveryKindOfWallInBothOrdersOfThePhases) {
    const auto hull = [this] { return PhConvexShapeDesc(makeHull(boxMesh({0.25f, 9, 9}))); };
    const PhVec3 hullCenter{5.75f, 0, 0};
    const std::pair<const char*, std::function<void()>> walls[] = {
        {"mesh", [&] { addMeshWall(kWallCenter); }},
        {"turned mesh",
         [&] {
             // Stands the flat grid upright in the plane x = 5.5, with y and z from -4 to 4, so
             // that the cube hits it in the middle.
             addStaticShape({PhMat33(PhQuat::fromAxisAngle(kAxisZ, kPi / 2)), {5.5f, -4, -4}},
                            PhTriangleMeshShapeDesc(makeMesh(gridMesh(8))));
         }},
        {"static hull", [&] { addStatic(hullCenter, hull()); }},
        {"kinematic hull", [&] { addKinematic(hullCenter, hull()); }},
        {"hull made kinematic", [&] { addBody(hullCenter, hull()).raiseBodyFlag(PhBodyFlag::kKinematic); }},
        {"kinematic skeleton", [&] { addKinematic(kWallCenter, wallForBodies()); }},
        {"sleeping skeleton", [&] { addBody(kWallCenter, wallForBodies(), {.wakeUpCounter = 0}); }},
        {"the nearest of three",
         [&] {
             // The nearest wall is added second, so neither the first nor the last one found gives
             // the right answer by chance.
             for (const float x : {2.0f, 0.0f, 3.0f}) addMeshWall(kWallCenter + kAxisX * x);
         }},
    };
    for (const auto& [name, addWall] : walls) {
        // One even and one odd number of steps before the shot, as the outcome must not depend on
        // which of the two it is.
        for (const int stepsBefore : {2, 3}) {
            startAnew();
            addWall();
            run(stepsBefore);
            const PhActor& cube = shootCube();
            run(1);
            // The wall's face is at 5.5 and the cube's half width is 0.5, so its centre stops at
            // 5, less the gap: 4.99.
            EXPECT_THAT(cube.getGlobalPosition(), IsNear({5 - kGap, 0, 0})) << name << ' ' << stepsBefore;
            // Only the path of the step is cut short; the velocity stays whole, for contacts to
            // deal with later.
            EXPECT_THAT(cube.getLinearVelocity(), IsNear(kTenPerStep)) << name;
        }
    }
}

TEST_F(ContinuousCollision, LetsPassWhatDidNotAskForIt) {
    const std::pair<const char*, std::function<void(PhActor & cube, PhActor & wall)>> cases[] = {
        {"below the threshold", [](PhActor& cube, PhActor&) { cube.setCCDMotionThreshold(kTenPerStep.x * 1.01f); }},
        {"skeleton taken away", [](PhActor& cube, PhActor&) { cube.getShapes()[0]->setCCDSkeleton(nullptr); }},
        {"trigger", [](PhActor&, PhActor& wall) { wall.getShapes()[0]->setFlag(PhShapeFlag::kTrigger, true); }},
        {"filtered", [](PhActor&, PhActor& wall) { wall.raiseActorFlag(PhActorFlag::kDisableCollision); }},
        {"two bodies without the flag",
         [](PhActor&, PhActor& wall) { wall.getShapes()[0]->setFlag(PhShapeFlag::kDynamicDynamicCCD, false); }},
        {"switched off", [this](PhActor&, PhActor&) { sdk.setParameter(PhParameter::kContinuousCollision, 0); }},
    };
    // The case that switches the parameter off has to stay last. startAnew does not switch it on
    // again, so a case after it would pass whatever it changed.
    for (const auto& [name, change] : cases) {
        startAnew();
        PhActor& cube = shootCube();
        change(cube, addKinematic(kWallCenter, wallForBodies()));
        run(1);
        // Nothing stopped the cube, so it went its full 10, through the wall at 5.5.
        EXPECT_NEAR(cube.getGlobalPosition().x, 10, 1e-4f) << name;
    }
}

TEST_F(ContinuousCollision, TwoBulletsMeetInBetween) {
    const PhActor& left = shootCube();
    // The flag on this one is enough for the pair, as the other cube comes without it.
    const PhActor& right = addBody({9, 0.2f, 0.1f}, wallForBodies(PhVec3(0.5f)), {.linearVelocity = kTenPerStep * -3});
    run(1);
    // The faces are 8 apart and close at 10 + 30 per step. Of the 7.99 up to the gap, the left
    // cube covers a quarter, 1.9975, and the right one the rest.
    EXPECT_NEAR(left.getGlobalPosition().x, (8 - kGap) / 4, 1e-4f);
    EXPECT_NEAR(right.getGlobalPosition().x, 9 - (8 - kGap) * 3 / 4, 1e-4f);
}

TEST_F(ContinuousCollision, FollowsOffsetsOfShapeAndMassFarFromTheOriginAndNotATeleport) {
    const PhVec3 far{3000, -2000, 1000};
    addMeshWall(far + kWallCenter);
    PhBoxShapeDesc shape = sweptBox(PhVec3(0.5f));
    shape.localPose.t = {2, 0, 0};
    PhActor& cube = addBody(far + kAxisX * 20, shape,
                            {.massLocalPose = {PhMat33(PhQuat::fromAxisAngle(kAxisY, 1)), {-1, 3, 0}},
                             .massSpaceInertia = PhVec3(1),
                             .linearVelocity = -kAxisX});
    run(1);
    // This jump leads from 20 to -2, past the wall. The sweep must begin at the new place and not
    // at the one before it.
    cube.setGlobalPosition(far - kAxisX * 2);
    cube.setLinearVelocity(kTenPerStep);
    run(1);
    // The shape sits 2 ahead of its actor, so the actor stops at 5 - 2 less the gap. The margin is
    // wider here because floats near 3000 are about 0.00024 apart.
    EXPECT_THAT(cube.getGlobalPosition() - far, IsNear({3 - kGap, 0, 0}, 1e-3f));
}

TEST_F(ContinuousCollision, ATurningBarStopsAtTheAngleAtWhichItsCornerComesNear) {
    const PhVec3 bar{2, 0.1f, 0.1f};
    // The corner is 2.0025 from the centre and about 0.05 radians ahead of the bar's axis. It
    // comes to the height 1.89, just under the ceiling at 1.9, when the bar has turned by about
    // 1.184, shortly before the 1.22 of the whole step.
    const float expected = std::asin((1.9f - kGap) / std::hypot(bar.x, bar.y)) - std::atan2(bar.y, bar.x);
    for (const int variant : {0, 1, 2, 3}) {
        startAnew();
        const PhVec3 center{0, 1.92f, 0};
        const PhVec3 ceiling{9, 0.02f, 9};
        variant < 2 ? addMeshWall(center, ceiling) : addKinematic(center, wallForBodies(ceiling));
        // Gives both the mesh and the kinematic ceiling an even and an odd number of steps: 0 and
        // 1, then 2 and 3.
        run(variant);
        const PhActor& actor =
            addBody({}, sweptBox(bar), {.angularVelocity = kAxisZ * (1.22f / kDt), .maxAngularVelocity = 100});
        run(1);
        const PhVec3 along = actor.getGlobalPose().M.column(0);
        EXPECT_NEAR(std::atan2(along.y, along.x), expected, 1e-4f) << variant;
    }
}

TEST_F(ContinuousCollision, ABodyTurnsNoFurtherThanCanBeTested) {
    const PhActor& top =
        addBody({}, sweptBox(PhVec3(0.5f)), {.angularVelocity = kAxisZ * 120, .maxAngularVelocity = 200});
    run(2);
    const PhVec3 along = top.getGlobalPose().M.column(0);
    // Each step is held to 0.49 of a half turn. Two of them come to 0.98 of one, just short of
    // where atan2 would jump to negative angles.
    EXPECT_NEAR(std::atan2(along.y, along.x), 2 * 0.49f * kPi, 1e-4f);
}

TEST_F(ContinuousCollision, ASmallSkeletonLetsItsShapeBounceAndALargeOneIsPushedOut) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.restitution = 0.5f});
    addMeshWall(kWallCenter, {kWallExtents.x, 20, 20});
    // The skeleton's face is 0.2 inside the shape's, so the shape is 0.19 deep in the wall when it
    // is stopped, and the contact can send it back.
    PhActor& bouncing = shootCube(0.2f, {.flags = PhBodyFlag::kFrozenRotation});
    // Moves it out of the way of the next cube, which starts at the origin.
    bouncing.setGlobalPosition({0, 5, -5});
    const PhActor& stuck = shootCube(0, {.angularVelocity = kAxisX, .flags = PhBodyFlag::kFrozenPositionY});
    run(6);
    EXPECT_NEAR(bouncing.getLinearVelocity().x, -0.5f * kTenPerStep.x, 5);
    // This cube stops 0.01 short without bouncing. It ends up backing away at a speed of 1, its
    // spin gone as well.
    EXPECT_THAT(stuck.getLinearVelocity(), IsNear(-kAxisX));
    EXPECT_THAT(stuck.getAngularVelocity(), IsNear(PhVec3()));
    EXPECT_LT(stuck.getGlobalPosition().x, 5 - 2 * kGap);
}

TEST_F(ContinuousCollision, TumblingBulletsStayInAThinRoomAndThenStepsAllocateNothing) {
    constexpr float kRadius = 5;
    MeshData room = sphereMesh(kRadius, 8, 12);
    // Swapping two corners turns each triangle round, so that the sphere faces inwards, where the
    // bullets are.
    for (TriangleIndices& triangle : room.triangles) std::swap(triangle[1], triangle[2]);
    addStatic({}, PhTriangleMeshShapeDesc(makeMesh(room)));
    scene->getMaterialFromIndex(0)->loadFromDesc({.restitution = 0.9f});
    // Bullets pass through one another, which leaves the room as the one thing they can hit.
    scene->setGroupCollisionFlag(1, 1, false);

    RandomGeometry random;
    PhBoxShapeDesc shape = sweptBox({0.4f, 0.2f, 0.25f}, 0.1f);
    shape.group = 1;
    std::vector<PhActor*> bullets(8);
    for (PhActor*& bullet : bullets) bullet = &addBody(random.point(), shape, {.maxAngularVelocity = 100});
    const auto shootAround = [&] {
        // Starting the random numbers over makes each call the same run, so the third needs no
        // more memory than the first two did.
        random = RandomGeometry();
        for (PhActor* bullet : bullets) bullet->setGlobalPose(random.pose());
        for (int round = 0; round < 15; ++round) {
            for (PhActor* bullet : bullets) {
                bullet->setLinearVelocity(random.direction() * random.between(20, 800));
                bullet->setAngularVelocity(random.vector(-50, 50));
            }
            run(10);
            // A failure here leaves the lambda and not the test.
            for (const PhActor* bullet : bullets) ASSERT_LT(bullet->getGlobalPosition().length(), kRadius) << round;
        }
    };
    shootAround();
    shootAround();
    // The two runs before this let the buffers grow to the size they need.
    const int before = allocator.allocations;
    shootAround();
    EXPECT_EQ(allocator.allocations, before);
}

TEST_F(ContinuousCollision, ASweptBodyRestsSleepsAndReportsOneTouch) {
    scene->setGravity({0, -kGravity, 0});
    addStatic({-4, 0, -4}, PhTriangleMeshShapeDesc(makeMesh(gridMesh(8))));
    PhActor& crate = addBody({0.2f, 0.6f, 0.1f}, sweptBox(PhVec3(0.5f), 0.1f));
    crate.setContactReportFlags({PhContactPairFlag::kStartTouch, PhContactPairFlag::kEndTouch});
    int reports = 0;
    listener.onContact = [&](auto&&...) { ++reports; };
    run(100);
    EXPECT_NEAR(crate.getGlobalPosition().y, kRestHeight, 0.01f);
    EXPECT_TRUE(crate.isSleeping());
    // The one report is the start of the touch; a crate that jittered on the grid would add ends
    // and further starts.
    EXPECT_EQ(reports, 1);

    // Awake again, its bounds go with it.
    addMeshWall({0, 5.52f, 0}, {9, 0.02f, 9});
    crate.setLinearVelocity({0, 1000, 0});
    run(1);
    // The skeleton's half height is 0.4, not 0.5, so under a ceiling at 5.5 the centre gets to 5.1
    // less the gap.
    EXPECT_NEAR(crate.getGlobalPosition().y, 5.1f - kGap, 0.01f);
}

TEST_F(ContinuousCollision, DrawsSkeletonsAndTheTrianglesThatItTests) {
    addMeshWall(kWallCenter);
    shootCube();
    sdk.setParameter(PhParameter::kVisualizationScale, 1);
    sdk.setParameter(PhParameter::kVisualizeCCDTests, 1);
    run(1);
    // Of the wall's 12 triangles, the two of the face that the cube flies at are drawn.
    ASSERT_EQ(scene->getDebugRenderable()->triangles.size(), 2u);
    EXPECT_NEAR(scene->getDebugRenderable()->triangles[0].triangle.centroid().x, 5.5f, 1e-4f);

    sdk.setParameter(PhParameter::kVisualizeCCDTests, 0);
    sdk.setParameter(PhParameter::kVisualizeCCDSkeletons, 1);
    run(1);
    // These are the 12 triangles of the cube's skeleton. The wall is a plain mesh and has none to
    // draw.
    EXPECT_EQ(scene->getDebugRenderable()->triangles.size(), 12u);
    EXPECT_EQ(scene->getDebugRenderable()->lines.size(), 8u * 5 + 18 + 12);
}

TEST_F(ContinuousCollision, ASkeletonCountsItsShapesAndComesBackFromItsSavedData) {
    PhBoxShapeDesc desc = sweptBox(PhVec3(0.5f));
    PhCCDSkeleton& original = *desc.ccdSkeleton;
    std::vector<std::byte> data(original.getDataSize());
    ASSERT_EQ(original.save(data.data(), original.getDataSize()), data.size());
    PhCCDSkeleton& copy = *sdk.createCCDSkeleton(data.data(), original.getDataSize());
    TriangleMeshCookDesc mesh;
    ASSERT_EQ(copy.saveToDesc(mesh), 12u);
    // The order of the indices does not depend on the size of the box, so one without extents will
    // do to compare with.
    EXPECT_EQ(mesh.getIndices(7), boxMesh({}).triangles[7]);

    PhActor& cube = addBody({}, desc, {.linearVelocity = kTenPerStep});
    PhShape& shape = *cube.getShapes()[0];
    // The cube's shape still uses the original, so the release is refused with an error and the
    // skeleton stays valid.
    sdk.releaseCCDSkeleton(original);
    expectReport("PhysicsSDK::releaseCCDSkeleton: instances of this mesh still exist!", PhErrorCode::kInvalidOperation);
    shape.setCCDSkeleton(&copy);
    // Setting the same skeleton again must not count the shape twice.
    shape.setCCDSkeleton(&copy);
    EXPECT_EQ(copy.getReferenceCount(), 1u);
    shape.is<PhBoxShape>()->saveToDesc(desc);
    EXPECT_EQ(desc.ccdSkeleton, &copy);
    // Now that the shape has gone over to the copy, the release succeeds and the copy alone is
    // left.
    sdk.releaseCCDSkeleton(original);
    EXPECT_EQ(sdk.getNbCCDSkeletons(), 1u);

    addMeshWall(kWallCenter);
    run(1);
    // The copy also works in a sweep, and not merely when it is read back.
    EXPECT_NEAR(cube.getGlobalPosition().x, 5 - kGap, 1e-4f);
    scene->releaseActor(cube);
    EXPECT_EQ(copy.getReferenceCount(), 0u);
    // One more step, to show that the scene no longer reaches for the cube or its skeleton.
    run(1);
}

TEST_F(ContinuousCollision, RefusesWhatMakesNoSkeletonAndWarnsOfOneOnATrigger) {
    const auto create = [this](const auto&... from) {
        // The arguments are captured by copy, because the call is made later, when the temporaries
        // given to create are gone.
        return [=, this] { EXPECT_EQ(sdk.createCCDSkeleton(from...), nullptr); };
    };
    // One vertex more than the 64 allowed, with a single triangle so that the description is
    // otherwise complete.
    const MeshData cloud{std::vector<PhVec3>(65), {{0, 1, 2}}};
    const std::string prefix = "PhysicsSDK::createCCDSkeleton: ";
    expectRefusals({
        {create(TriangleMeshCookDesc()), prefix + "desc.isValid() is false! numVertices must be at least 3."},
        {create(cloud.triangleDesc()),
         prefix + "at the moment CCDSkeletons of more than 64 vertices are not supported!"},
        {create(nullptr, 8u), prefix + "both parameters must be nonzero!"},
        {create(cloud.vertices.data(), 9u), prefix + "the data is not a saved skeleton!"},
    });
    // A refused call must leave nothing behind in the sdk.
    EXPECT_EQ(sdk.getNbCCDSkeletons(), 0u);

    // A trigger with a skeleton is still created, but draws a warning.
    addKinematic({}, asTrigger(sweptBox(PhVec3(1))));
    expectReport("CCD trigger shape created!", PhErrorCode::kWarning);
}

}  // namespace
}  // namespace ph::test
