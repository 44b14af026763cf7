/*
 * Tests height field shapes in the dynamics layer: one loaded field serves a series of grounds,
 * and changing a property of a ground must update its contacts with a resting ball.
 */
#include "physics/mesh/heightfield/HeightField.h"

#include "physics/collision/heightfield/LowHeightField.h"
#include "tests/physics/dynamics/LowWorld.h"
#include "tests/physics/support/HeightSamples.h"

namespace ph {
namespace {

TEST(DynHeightField, KeepsItsOwnCopyAndEveryPropertyRenewsTheContacts) {
    HeightField field;
    ASSERT_TRUE(field.load(test::HeightSamples(4, 4, 10).describe()));
    const LowWorld world;
    // The general call for creating shapes refuses this type; the grounds below are made through
    // LowGeometry::heights.
    EXPECT_EQ(DynShapeCreate(world.context, DynShapeDesc{{.type = LowGeometryType::kHeightField}}), kDynNoHandle);

    using Float = DynShapeFloat;
    using Int = DynShapeInt;
    // Each of these takes the ground away from the ball, whose centre is 0.2 below the surface.
    for (const auto change : std::initializer_list<void (*)(DynHandle)>{
             [](DynHandle shape) { DynShapeSetFloat(shape, Float::kRowScale, -1); },
             [](DynHandle shape) { DynShapeSetFloat(shape, Float::kColumnScale, 0.5f); },
             [](DynHandle shape) { DynShapeSetFloat(shape, Float::kHeightScale, 0.5f); },
             [](DynHandle shape) { DynShapeSetFloat(shape, Float::kVerticalExtent, 20); },
             [](DynHandle shape) { DynShapeSetFloat(shape, Float::kThickness, -0.01f); },
             [](DynHandle shape) { DynShapeSetInt(shape, Int::kRows, 2); },
             [](DynHandle shape) { DynShapeSetInt(shape, Int::kColumns, 2); },
             [](DynHandle shape) { DynShapeSetInt(shape, Int::kHoleMaterial, test::HeightSamples::kSoil); }}) {
        // Each pass adds a new ground from the same field, and its first contact shows that the
        // change made to the previous shape did not reach the field. Earlier bodies stay in the
        // world but have no pair with the new ones.
        const auto ground = world.add(LowWorld::weightless({}), LowGeometry::heights(LowHeightField(field, {})));
        const auto ball = world.add(LowWorld::weightless({2.5f, 9.8f, 2.4f}), LowGeometry::sphere(0.1f));
        const DynHandle manager = world.pair(ground, ball);
        world.generateContacts();
        EXPECT_EQ(DynManagerGetConstraintCount(manager), 1u);
        // Nothing moves between the two generations, so the change itself must make the pair be
        // computed anew. A column scale of 0.5, for instance, shrinks the three cells to 1.5,
        // short of the ball at z = 2.4.
        change(ground.shape);
        world.generateContacts();
        EXPECT_EQ(DynManagerGetConstraintCount(manager), 0u);
    }
}

}  // namespace
}  // namespace ph
