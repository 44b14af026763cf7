#include "physics/scene/materials/MaterialCombination.h"
#include "tests/physics/scene/CoreWorld.h"

namespace ph {
namespace {

TEST(MaterialTable, ReusesTheLastReleasedIndexAndNeverLosesTheDefault) {
    MaterialTable table({.restitution = 0.25f});
    for (int i = 0; i < 8; ++i) table.createMaterial({});
    for (const uint16_t index : {0, 3, 7}) table.releaseMaterial(*table.getMaterialFromIndex(index));

    EXPECT_EQ(table.getMaterialFromIndex(3), nullptr);
    EXPECT_EQ(table.resolve(3).restitution, 0.25f);
    EXPECT_EQ(table.getMaterialFromIndex(100)->getMaterialIndex(), 0);
    for (const uint16_t index : {7, 3, 9}) EXPECT_EQ(table.createMaterial({})->getMaterialIndex(), index);
}

TEST(MaterialCombination, UsesTheLaterModeAndKeepsStaticFrictionAboveDynamic) {
    using enum PhCombineMode;
    const PhysicsSDK sdk;
    struct Case {
        PhCombineMode mode0;
        PhCombineMode mode1;
        float friction;
    };
    for (const auto [mode0, mode1, friction] :
         {Case{kAverage, kAverage, 0.5f}, {kMin, kAverage, 0.2f}, {kAverage, kMultiply, 0.16f}, {kMax, kMin, 0.8f}}) {
        const CombinedFriction result = combineFriction({.dynamicFriction = 0.2f, .frictionCombineMode = mode0},
                                                        {.dynamicFriction = 0.8f, .frictionCombineMode = mode1});
        EXPECT_FLOAT_EQ(result.dynamicFriction, friction);
        EXPECT_FLOAT_EQ(result.staticFriction, friction);
    }
}

TEST(Material, ASlidingBodyFeelsTheFrictionOfItsDirection) {
    const PhMaterialDesc rails{.dynamicFriction = 0.5f,
                               .dynamicFrictionV = 0.1f,
                               .flags = PhMaterialFlag::kAnisotropic,
                               .frictionCombineMode = PhCombineMode::kMax};
    const PhMaterialDesc ice{.dynamicFriction = 1, .flags = PhMaterialFlag::kDisableFriction};
    struct Case {
        const PhMaterialDesc& material;
        PhVec3 direction;
        float friction;
    };

    for (const Case& row : {Case{rails, kAxisZ, 0.5f}, {rails, kAxisX, 0.1f}, {ice, kAxisX, 0}}) {
        CoreWorld world;
        world.addGround(world.scene->getMaterials().createMaterial(row.material)->getMaterialIndex());
        Body& puck = world.addBody({0, 0.45f, 0}, {kUnitBall}).body();
        puck.setInverseInertia({});
        puck.setLinearVelocity(row.direction * 10);
        world.run(50);
        EXPECT_NEAR(dot(puck.getLinearVelocity(), row.direction), 10 - row.friction * kGravity, 0.15f);
    }
}

}  // namespace
}  // namespace ph
