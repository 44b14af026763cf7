/*
 * Runs small scenes to check that settings made through the API reach the simulation: changes wake
 * a sleeping crate, and shape offsets, sleep thresholds and saved descriptions are honoured.
 * rebuild() has to come before wood, ice, ground or crate are used, since they are null until then
 * and belong to the scene it makes. The first test rebuilds for each change; the others set up
 * their own bodies and read back pose, velocity, mass or sleep.
 */
#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/HeightSamples.h"

namespace ph::test {
namespace {

/// A crate sleeps on a slope of 20 degrees, held by friction.
class SettingTest : public PhysicsTest {
protected:
    void rebuild() {
        sdk.releaseScene(*scene);
        scene = sdk.createScene(describeScene());
        wood = scene->createMaterial({.dynamicFriction = 0.1f, .staticFriction = 0.6f});
        ice = scene->createMaterial({});
        PhBoxShapeDesc slab({20, 1, 20});
        PhBoxShapeDesc box(PhVec3(0.5f));
        slab.materialIndex = box.materialIndex = wood->getMaterialIndex();
        slab.groupsMask = box.groupsMask = {1};
        // With AND as every operation and all bits set in both constants, what is left is the AND
        // of the two masks. 1 & 1 lets crate and ground touch; the mask 2 set later gives 2 & 1 =
        // 0, and the crate falls through.
        scene->setFilterOps(PhFilterOp::kAnd, PhFilterOp::kAnd, PhFilterOp::kAnd);
        for (const auto set : {&PhScene::setFilterConstant0, &PhScene::setFilterConstant1})
            (scene->*set)({~0u, ~0u, ~0u, ~0u});
        scene->setFilterBool(true);

        // A quaternion takes half the angle, so pi / 18, or 10 degrees, tilts by 20. The tangent
        // of that is about 0.36: static friction 0.6 can hold the crate, dynamic friction 0.1
        // could not.
        const float half = kPi / 18;
        const PhMat33 tilt(PhQuat{kAxisZ * std::sin(half), std::cos(half)});
        const BodyDescriptor body{.mass = 1};
        ground = scene->createActor({.globalPose = {tilt, {0, 30, 0}}, .shapes = {&slab}});
        const PhVec3 place = ground->getGlobalPose().transform({0, 1.45f, 0});
        crate = scene->createActor({.globalPose = {tilt, place}, .body = &body, .shapes = {&box}});
        run(60);
        ASSERT_TRUE(crate->isSleeping());
    }

    // Moves the crate off its slope while it is held, so that clearing the flag is what has to let
    // it fall.
    void holdInTheAir(PhBodyFlag hold) {
        crate->raiseBodyFlag(hold);
        crate->setGlobalPosition({0, 50, 0});
        run(60);
        crate->clearBodyFlag(hold);
    }

    PhMaterial* wood = nullptr;
    PhMaterial* ice = nullptr;
    PhActor* ground = nullptr;
    PhActor* crate = nullptr;
};

TEST_F(SettingTest, WhateverLetsACrateGoWakesIt) {
    // The lambdas read the fixture's pointers through `this` when they are called. So the list can
    // be made while these are still null, and each change acts on the newest scene.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"friction", [&] { wood->setStaticFriction(0); }},
        {"material", [&] { crate->getShapes()[0]->setMaterial(ice->getMaterialIndex()); }},
        {"groups mask", [&] { crate->getShapes()[0]->setGroupsMask({2}); }},
        {"shape's response", [&] { crate->getShapes()[0]->setFlag(PhShapeFlag::kDisableResponse, true); }},
        {"actor's response", [&] { ground->raiseActorFlag(PhActorFlag::kDisableResponse); }},
        {"gravity", [&] { scene->setGravity({0, 2, 0}); }},
        {"kinematic", [&] { holdInTheAir(PhBodyFlag::kKinematic); }},
        {"ground turned",
         [&] {
             // 0.8 radians has a tangent of about 1.03, more than static friction 0.6 can hold.
             ground->setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisZ, 0.8f));
             log.take();
         }},
        {"own gravity", [&] { holdInTheAir(PhBodyFlag::kDisableGravity); }},
        {"frozen position", [&] { holdInTheAir(PhBodyFlag::kFrozenPosition); }},
    };
    for (const auto& [name, change] : changes) {
        rebuild();
        const PhVec3 rest = crate->getGlobalPosition();
        // Nothing may move at all before the change; a crate that still crept could pass the check
        // below without having been woken.
        run(30);
        EXPECT_EQ(crate->getGlobalPosition(), rest);
        change();
        // Read after the change, because holdInTheAir() itself lifts the crate to y = 50, which
        // must not count as motion.
        const PhVec3 start = crate->getGlobalPosition();
        run(30);
        EXPECT_GT(distance(crate->getGlobalPosition(), start), 0.2f) << name;
    }
}

TEST_F(SettingTest, AMaterialOfOneTriangleOrOneDirectionAlsoLetsACrateGo) {
    const PhMaterialDesc rough{
        .dynamicFriction = 0.3f, .staticFriction = 0.6f, .dynamicFrictionV = 0.3f, .staticFrictionV = 0.6f};
    for (const bool ofTriangle : {true, false}) {
        sdk.releaseScene(*scene);
        scene = sdk.createScene(describeScene());
        // Gravity leans instead of the ground: 0.34 / 0.94 is about 0.36, between the dynamic
        // friction 0.3 and the static 0.6. The box holds at first, but once it slips along z,
        // friction is too weak to stop it.
        scene->setGravity(PhVec3(0, -0.94f, 0.34f) * kGravity);
        scene->getMaterialFromIndex(0)->loadFromDesc(rough);
        PhMaterial& soil = *scene->createMaterial(rough);
        PhHeightFieldShapeDesc field(sdk.createHeightField(HeightSamples(9, 9).describe()));
        PhBoxShapeDesc slab({9, 0, 9});
        if (!ofTriangle) soil.setFlags(PhMaterialFlag::kAnisotropic);
        slab.materialIndex = soil.getMaterialIndex();
        addStatic({0, 5, 0}, ofTriangle ? static_cast<const PhShapeDesc&>(field) : slab);
        const PhActor& box = addBody({4, 5 + kRestHeight, 2}, kUnitBox);
        run(60);
        ASSERT_TRUE(box.isSleeping());

        ofTriangle ? soil.setStaticFriction(0) : soil.setStaticFrictionV(0);
        run(60);
        EXPECT_GT(box.getGlobalPosition().z, 2.2f) << ofTriangle;
    }
}

TEST_F(SettingTest, AShapeBesideItsActorsOriginIsWhereItIs) {
    PhBoxShapeDesc box(PhVec3(0.5f));
    box.localPose.t = {2, 0, 0};
    // The top at 5.5, the crate's half height of 0.5 and 0.05 of sinking in give 5.95. This
    // support spans x from 1.4 to 2.6, so it catches a box that is 2 beside its actor's origin,
    // not one at the origin.
    addStatic({2, 5, 0}, PhBoxShapeDesc({0.6f, 0.5f, 0.6f}));
    const PhActor& crate = addBody({0, 6.2f, 0}, box);
    run(60);
    EXPECT_NEAR(crate.getGlobalPosition().y, 5.95f, 0.01f);

    // Its centre goes round the origin.
    PhActor& arm = addBody({0, 20, 0}, box, {.flags = PhBodyFlag::kKinematic});
    const float half = 0.01f;
    arm.moveGlobalOrientationQuat({kAxisZ * std::sin(half), std::cos(half)});
    run(1);
    // One step turns the arm by 2 * half, and its centre is 2 from the axis, so it covers 2 * 2 *
    // half within kDt.
    EXPECT_NEAR(arm.getLinearVelocity().y, 2 * 2 * half / kDt, 0.01f);

    const PhMat33 turned = PhMat33(PhQuat{kAxisY * std::sin(0.3f), std::cos(0.3f)});
    PhShape& shape = *arm.getShapes()[0];
    // The actor itself is turned by 0.02 about z by now. If this rotation were stored as the local
    // one, y of column 0 would read about 0.02 * cos(0.6) = 0.017 instead of 0.
    shape.setGlobalOrientation(turned);
    EXPECT_THAT(shape.getGlobalOrientation().column(0), IsNear(turned.column(0)));
}

TEST_F(SettingTest, ADescriptionsSleepSettingsCount) {
    scene->setGravity({});
    const PhVec3 slow(0.2f, 0, 0);
    const auto drift = [&](BodyDescriptor desc) {
        desc.linearVelocity = slow;
        PhActor& ball = addBody({0, 9, 0}, kUnitBall, desc);
        run(60);
        const std::pair result{ball.isSleeping(), ball.getGlobalPosition().x};
        // The state is read before this, as the reference ends here. The next ball then starts in
        // the same empty place.
        scene->releaseActor(ball);
        return result;
    };
    constexpr PhBodyFlags kByEnergy = PhBodyFlag::kEnergySleepTest;
    EXPECT_TRUE(drift({.flags = kByEnergy, .sleepEnergyThreshold = 1000}).first);
    EXPECT_FALSE(drift({.flags = kByEnergy, .sleepEnergyThreshold = 1e-6f}).first);
    EXPECT_EQ(drift({.sleepLinearVelocity = 0}), drift({}));
    // 0.21 is just above the ball's speed of 0.2.
    EXPECT_TRUE(drift({.sleepLinearVelocity = 0.21f}).first);
    EXPECT_LT(drift({.sleepLinearVelocity = 1, .sleepDamping = 20}).second,
              0.9f * drift({.sleepLinearVelocity = 1}).second);
}

TEST_F(SettingTest, ASavedActorCanBeMadeAgain) {
    const BodyDescriptor light;
    PhActor& first =
        *scene->createActor({.globalPose = {.t = {0, 9, 0}}, .body = &light, .density = 3, .shapes = {&kUnitBox}});
    first.setSleepLinearVelocity(0);
    first.putToSleep();
    // A tensor of zero has to come back as zero too. Setting it must leave the first actor asleep,
    // as both copies are expected to sleep.
    for (const PhVec3& inertia : {PhVec3(1, 2, 3), PhVec3()}) {
        first.setMassSpaceInertiaTensor(inertia);
        PhActorDesc saved;
        BodyDescriptor body;
        first.saveToDesc(saved);
        first.saveBodyToDesc(body);
        saved.body = &body;
        saved.shapes = {&kUnitBox};
        const PhActor* copy = scene->createActor(saved);
        ASSERT_NE(copy, nullptr);
        EXPECT_NEAR(copy->getMass(), 3, 1e-5f);
        EXPECT_EQ(copy->getMassSpaceInertiaTensorVal(), inertia);
        EXPECT_EQ(copy->getSleepLinearVelocity(), 0);
        EXPECT_TRUE(copy->isSleeping());
    }
}

}  // namespace
}  // namespace ph::test
