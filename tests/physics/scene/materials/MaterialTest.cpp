/*
 * Checks how materials are stored, how two of them are combined, and what the result does to a
 * body that slides. The first tests call the table and the combining functions directly and
 * compare numbers. The later ones put a ball on a ground, launch it and read friction from the
 * speed or the distance it has left.
 */
#include "physics/scene/materials/MaterialCombination.h"
#include "tests/physics/scene/CoreWorld.h"

namespace ph {
namespace {

TEST(MaterialTable, ReusesTheLastReleasedIndexAndNeverLosesTheDefault) {
    MaterialTable table({.restitution = 0.25f});
    for (int i = 0; i < 8; ++i) table.createMaterial({});
    // Index 0 is the default and must survive its release. Index 3 then reads as null but resolves
    // to the default, while index 100, beyond the table, returns the default directly.
    for (const uint16_t index : {0, 3, 7}) table.releaseMaterial(*table.getMaterialFromIndex(index));

    EXPECT_EQ(table.getMaterialFromIndex(3), nullptr);
    EXPECT_EQ(table.resolve(3).restitution, 0.25f);
    EXPECT_EQ(table.getMaterialFromIndex(100)->getMaterialIndex(), 0);
    // Free indices are reused from the last released to the first, so 7 comes before 3. Then the
    // table grows to 9, since the default and eight materials took 0 to 8.
    for (const uint16_t index : {7, 3, 9}) EXPECT_EQ(table.createMaterial({})->getMaterialIndex(), index);
}

TEST(MaterialCombination, UsesTheLaterModeAndKeepsStaticFrictionAboveDynamic) {
    using enum PhCombineMode;
    // The combining functions take no SDK argument, although their result depends on its
    // parameters, so one has to exist.
    const PhysicsSDK sdk;
    struct Case {
        PhCombineMode mode0;
        PhCombineMode mode1;
        float friction;
    };
    // For 0.2 and 0.8 the modes give average 0.5, minimum 0.2, product 0.16 and maximum 0.8, so
    // the result shows which mode won. Static friction is not set here and must still come out
    // equal to the dynamic value.
    for (const auto [mode0, mode1, friction] :
         {Case{kAverage, kAverage, 0.5f}, {kMin, kAverage, 0.2f}, {kAverage, kMultiply, 0.16f}, {kMax, kMin, 0.8f}}) {
        const CombinedFriction result = combineFriction({.dynamicFriction = 0.2f, .frictionCombineMode = mode0},
                                                        {.dynamicFriction = 0.8f, .frictionCombineMode = mode1});
        EXPECT_FLOAT_EQ(result.dynamicFriction, friction);
        EXPECT_FLOAT_EQ(result.staticFriction, friction);
        EXPECT_FLOAT_EQ(combineRestitution({.restitution = 0.2f, .restitutionCombineMode = mode0},
                                           {.restitution = 0.8f, .restitutionCombineMode = mode1}),
                        friction);
    }
}

TEST(MaterialCombination, ScalesEachFrictionByItsParameter) {
    PhysicsSDK sdk;
    sdk.setParameter(PhParameter::kDynamicFrictionScale, 0.5f);
    sdk.setParameter(PhParameter::kStaticFrictionScale, 2);
    const PhMaterialDesc wood{.dynamicFriction = 0.4f, .staticFriction = 0.3f};
    EXPECT_FLOAT_EQ(combineFriction(wood, wood).dynamicFriction, 0.2f);
    // Static friction is scaled before it is compared with the dynamic one: 0.3 * 2 = 0.6. Raising
    // it to 0.4 first would give 0.8.
    EXPECT_FLOAT_EQ(combineFriction(wood, wood).staticFriction, 0.6f);
}

TEST(Material, ASlidingBodyFeelsTheFrictionOfItsDirection) {
    const PhMaterialDesc rails{.dynamicFriction = 0.5f,
                               .dynamicFrictionV = 0.1f,
                               .flags = PhMaterialFlag::kAnisotropic,
                               .frictionCombineMode = PhCombineMode::kMax};
    PhMaterialDesc endGrain = rails;
    // The special direction now points out of the ground and has no meaning along it. Both
    // directions then get the mean of the two values, (0.5 + 0.1) / 2 = 0.3.
    endGrain.dirOfAnisotropy = kAxisY;
    const PhMaterialDesc ice{.dynamicFriction = 1, .flags = PhMaterialFlag::kDisableFriction};
    struct Case {
        const PhMaterialDesc& material;
        PhVec3 direction;
        float friction;
    };

    for (const Case& row : {Case{rails, kAxisX, 0.5f},
                            {rails, kAxisZ, 0.1f},
                            {endGrain, kAxisX, 0.3f},
                            {endGrain, kAxisZ, 0.3f},
                            {ice, kAxisX, 0}}) {
        CoreWorld world;
        world.addGround(world.scene->getMaterials().createMaterial(row.material)->getMaterialIndex());
        Body& puck = world.addBody({0, 0.45f, 0}, {kUnitBall}).body();
        // Keeps the ball from rolling, so that it slides and loses friction * kGravity of speed in
        // the one second that follows.
        puck.setInverseInertia({});
        puck.setLinearVelocity(row.direction * 10);
        world.run(50);
        EXPECT_NEAR(dot(puck.getLinearVelocity(), row.direction), 10 - row.friction * kGravity, 0.15f);
    }
}

TEST(Material, OnlyFrictionAnchorsPullAContactBackToWhereItStuck) {
    for (const bool anchored : {true, false}) {
        PhMaterialDesc rubber{.dynamicFriction = 1, .staticFriction = 1};
        rubber.flags.set(PhMaterialFlag::kNoFrictionAnchors, !anchored);
        CoreWorld world({.gravity = {0, -kGravity, 0}, .defaultMaterial = rubber, .perPointFriction = true});
        world.addGround();
        Body& puck = world.addBody({0, 0.45f, 0}, {kUnitBall}).body();
        puck.setInverseInertia({});
        world.run(3);
        // One step of friction takes away kGravity * kDt and leaves a speed of 0.1, which carries
        // the ball 0.1 * 0.02 = 0.002. Anchors pull it back to 0, and without them it stays there.
        puck.setLinearVelocity(kAxisX * (0.1f + kGravity * kDt));  // Friction stops it after one step.
        world.run(5);
        EXPECT_NEAR(puck.getGlobalPosition().x, anchored ? 0 : 0.002f, 1e-4f);
    }
}

}  // namespace
}  // namespace ph
