/*
 * Tests solver rows and contacts that are created by hand, without collision detection, against
 * results worked out on paper. A test adds atoms to a small world, attaches constraints through
 * descriptors and handles, runs steps, and compares velocities, positions and impulses. Position
 * errors are not measured by a custom row: the test has to feed them in before each step, and for
 * the pendulum the lever axes too. One step adds 9.81 * 0.02 = 0.1962 to a falling body's speed, a
 * number many expectations build on.
 */
#include "physics/dynamics/DynCustomConstraint.h"
#include "tests/physics/dynamics/LowWorld.h"
#include "tests/physics/support/Oscillation.h"

namespace ph {
namespace {

/// A rigid row between an atom and the world, along or about y.
DynCustomConstraintDesc rowAlongY(DynCustomKind kind, DynHandle atom) {
    // Leaving the second atom out ties the row to the world. Limits of both signs let it push and
    // pull, and reading the impulse gives the applied one instead of the default sum.
    return {.kind = kind,
            .atom0 = atom,
            .axis0 = kAxisY,
            .axis1 = kAxisY,
            .minImpulse = -FLT_MAX,
            .maxImpulse = FLT_MAX,
            .accumulateImpulse = true,
            .impulseSelect = DynImpulseSelect::kApplied};
}

TEST(CustomConstraint, HoldsAWeightAsFarAsItsLimitAllows) {
    // A limit of 1 exceeds the 0.1962 needed to stop a step's fall, so the body hangs still. With
    // 0.1 the row gives all it may and the body leaves the step at 0.1 - 0.1962 = -0.0962.
    for (const auto& [limit, impulse] : {std::pair{1.0f, 0.1962f}, {0.1f, 0.1f}}) {
        const LowWorld world;
        const auto body = world.add(LowWorld::falling({}));
        const DynHandle row = DynCustomConstraintCreate(world.context, rowAlongY(DynCustomKind::kLinear, body.atom));
        DynCustomConstraintSetFloat(row, DynCustomFloat::kMaxImpulse, limit);
        world.run(1);
        EXPECT_NEAR(DynCustomConstraintGetFloat(row, DynCustomFloat::kImpulse), impulse, 1e-5f);
        EXPECT_NEAR(body.velocity().y, impulse - 0.1962f, 1e-5f);
    }
}

// Each step removes 0.7 of the remaining error, so y goes to -0.7, then -0.91, then -0.973. The
// final speed near zero shows that the correction moves the body without being kept as velocity.
TEST(CustomConstraint, CorrectsItsErrorWithoutLeavingVelocityBehind) {
    const LowWorld world;
    const auto body = world.add(LowWorld::weightless({}));
    DynCustomConstraintDesc desc = rowAlongY(DynCustomKind::kLinear, body.atom);
    desc.positionError = 1;
    desc.spring = FLT_MAX;
    DynAtomSetInt(body.atom, DynAtomInt::kSolverIterationCount, 1);
    const DynHandle row = DynCustomConstraintCreate(world.context, desc);
    for (int step = 0; step < 12; ++step) {
        world.run(1);
        EXPECT_NEAR(body.position().y, -1 + std::pow(0.3f, step + 1.0f), 1e-4f);
        // The target is y = -1, so the error left is 1 + y: after the first step 1 - 0.7 = 0.3.
        // Without this feedback the row would go on correcting the original error.
        DynCustomConstraintSetFloat(row, DynCustomFloat::kPositionError, 1 + body.position().y);
    }
    EXPECT_NEAR(body.position().y, -1, 1e-4f);
    EXPECT_NEAR(body.velocity().y, 0, 1e-3f);
}

TEST(CustomConstraint, AnAngularMotorSpinsTwoBodiesApart) {
    const LowWorld world;
    const auto rotor = world.add(LowWorld::weightless({}));
    const auto stator = world.add(LowWorld::weightless({0, 2, 0}));
    DynCustomConstraintDesc desc = rowAlongY(DynCustomKind::kAngular, rotor.atom);
    desc.atom1 = stator.atom;
    // This is the speed of one body relative to the other. Both have the same inertia, so it
    // splits into 2 and -2.
    desc.targetVelocity = 4;
    const DynHandle motor = DynCustomConstraintCreate(world.context, desc);
    world.run(3);
    EXPECT_NEAR(rotor.state().velocity.angular.y, 2, 1e-4f);
    EXPECT_NEAR(stator.state().velocity.angular.y, -2, 1e-4f);

    DynCustomConstraintDestroy(motor);
    // Clearing the rotor's velocity and stepping once more shows that the destroyed motor no
    // longer drives it; hence the exact comparison with 0.
    DynAtomSetVec(rotor.atom, DynVelocity{});
    world.run(1);
    EXPECT_EQ(rotor.state().velocity.angular.y, 0);
}

TEST(CustomConstraint, ACompliantDamperMeetsGravityAtTheTerminalSpeed) {
    const LowWorld world({.compliantSprings = true});
    const auto body = world.add(LowWorld::falling({}));
    DynCustomConstraintDesc desc = rowAlongY(DynCustomKind::kLinear, body.atom);
    desc.spring = 0;
    desc.damping = 5;
    DynCustomConstraintCreate(world.context, desc);
    // Damping balances gravity at 9.81 / 5 = 1.962. The speed approaches this with a time constant
    // of a fifth of a second, so 200 steps, or 4 seconds, are ample.
    world.run(200);
    EXPECT_NEAR(body.velocity().y, -kGravity / 5, 1e-3f);
}

TEST(CustomConstraint, ACompliantSpringSagsByTheWeightOverItsCorrectedStiffness) {
    constexpr float kStiffness = 100;
    const LowWorld world({.compliantSprings = true});
    const auto body = world.add(LowWorld::falling({}));
    DynCustomConstraintDesc desc = rowAlongY(DynCustomKind::kLinear, body.atom);
    desc.spring = kStiffness;
    desc.damping = 10;
    const DynHandle spring = DynCustomConstraintCreate(world.context, desc);
    for (int step = 0; step < 300; ++step) {
        // The row sees the sag only through this value, so it is refreshed before every step. At
        // rest the spring bears the weight with 0.7 of its stiffness, giving a sag of 9.81 / 70 =
        // 0.14.
        DynCustomConstraintSetFloat(spring, DynCustomFloat::kPositionError, body.position().y);
        world.run(1);
    }
    EXPECT_NEAR(body.position().y, -kGravity / (0.7f * kStiffness), 2e-3f);
}

TEST(CustomConstraint, RowsOnALeverArmMakeAPendulum) {
    const LowWorld world;
    const PhQuat tilt = PhQuat::fromAxisAngle(kAxisZ, 0.1f);
    // The bob starts 1 away from the origin and is turned by the same tilt, so its anchor, 1 along
    // its own y, lies exactly on the pivot and the rows begin without error.
    DynAtomDesc bob = LowWorld::falling(tilt.rotate(-kAxisY));
    bob.pose.q = tilt;
    const auto body = world.add(bob);
    std::array<DynHandle, 2> rows;
    // Two rows hold the anchor along the world's x and y. Nothing pushes along z, so that
    // direction needs no row.
    for (const int axis : {0, 1}) {
        rows[axis] = DynCustomConstraintCreate(world.context, {.kind = DynCustomKind::kLinear,
                                                               .atom0 = body.atom,
                                                               .minImpulse = -FLT_MAX,
                                                               .maxImpulse = FLT_MAX,
                                                               .accumulateImpulse = true});
        DynCustomConstraintSetVec(rows[axis], DynCustomVec::kAnchor0, kAxisY);
        DynCustomConstraintSetVec(rows[axis], DynCustomVec::kAxis1, PhVec3::unitAxis(axis));
    }

    const float period = measurePeriod(kDt, [&] {
        const PhPose pose = body.state().pose;
        for (const int axis : {0, 1}) {
            // This axis is stored in the bob's frame, so it must be turned back again after each
            // step as the bob swings. The error is the anchor's world coordinate, as the pivot is
            // the origin.
            DynCustomConstraintSetVec(rows[axis], DynCustomVec::kAxis0, pose.inverseRotate(PhVec3::unitAxis(axis)));
            DynCustomConstraintSetFloat(rows[axis], DynCustomFloat::kPositionError, pose.transform(kAxisY)[axis]);
        }
        world.run(1);
        return body.position().x;
    });
    // The period of a rigid pendulum with mass 1, arm 1 and inertia 1/6 is about 2.17 seconds. The
    // swing of 0.1 radians lengthens it by about a thousandth of a second, well within the
    // tolerance.
    EXPECT_NEAR(period, 2 * kPi * std::sqrt((1 + 1.0f / 6) / kGravity), 0.01f);
    // With next to no error, the sum that is read by default is the weight.
    EXPECT_NEAR(DynCustomConstraintGetFloat(rows[1], DynCustomFloat::kImpulse), kGravity * kDt, 0.02f);
}

TEST(ContactConstraint, AnisotropicFrictionBrakesOnlyAlongItsRoughTangent) {
    const LowWorld world;
    DynAtomDesc sledge = LowWorld::weightless({}, {0, 5, 5});
    // The contact's normal is x, so this acceleration presses the sledge on with its weight while
    // it slides along y and z.
    sledge.acceleration.linear = {-kGravity, 0, 0};
    const auto body = world.add(sledge);
    DynContactConstraintDesc desc;
    desc.atom0 = body.atom;
    desc.anisotropic = desc.accumulateImpulses = true;
    // The second tangent is z. In 50 steps, or one second, its speed falls by 0.25 * 9.81 = 2.45,
    // while the speed along y stays at 5.
    desc.staticFrictionV = desc.dynamicFrictionV = 0.25f;
    const DynHandle contact = DynContactConstraintCreate(world.context, desc);
    world.run(50);
    EXPECT_NEAR(distance(body.velocity(), {0, 5, 5 - 0.25f * kGravity}), 0, 1e-3f);
    const PhVec3 impulse = DynContactConstraintGetVec(contact, DynContactVec::kImpulse);
    EXPECT_NEAR(distance(impulse, PhVec3(1, 0, -0.25f) * kGravity * kDt), 0, 1e-5f);
}

TEST(ContactConstraint, ReadsTheBounceThresholdAtEveryStep) {
    const LowWorld world;
    const auto body = world.add(LowWorld::weightless({}));
    DynContactConstraintDesc desc;
    desc.atom0 = body.atom;
    desc.restitution = 0.5f;
    DynContactConstraintCreate(world.context, desc);
    // Both rounds use the same contact and approach at 4. A threshold of -2 is passed and half the
    // speed returns; one of -5 is not, and the body just stops. Only the world's setting changes
    // between them.
    for (const auto& [threshold, departure] : {std::pair{-2.0f, 2.0f}, {-5.0f, 0.0f}}) {
        DynDynamicsSetFloat(world.context, DynDynamicsProperty::kBounceThreshold, threshold);
        DynAtomSetVec(body.atom, DynVelocity{.linear = {-4, 0, 0}});
        world.run(1);
        EXPECT_NEAR(body.velocity().x, departure, 1e-5f);
    }
}

}  // namespace
}  // namespace ph
