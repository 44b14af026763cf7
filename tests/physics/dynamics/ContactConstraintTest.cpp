/*
 * Tests single contact constraints between two atoms, or an atom and the world, with no shapes
 * colliding. A contact is built from properties and frames, one step is run, and the outcome is
 * compared with impulse arithmetic. The second test then changes the live contact through its
 * handle and expects the next step to use the new values.
 */
#include "tests/physics/dynamics/LowWorld.h"

namespace ph {
namespace {

TEST(ContactConstraint, PushesBothAtomsAlongItsNormalAsItsErrorTargetAndLimitsAsk) {
    // The second atom is three times as heavy as the first, so the pair resists a push with a mass of 0.75.
    const struct {
        const char* what;
        DynContactProperties contact;
        float speed;  ///< Of the first atom, before the step.
        // First atom's velocity minus the second's after the step, along the normal.
        float separationSpeed;
        // Change of the distance between the atoms. The depth case moves them by 0.08 of its 0.1
        // while their speed stays 0.
        float gapChange;
    } cases[] = {
        {"stops an approach", {}, -1, 0, 0},
        {"does not pull", {}, 1, 1, kDt},
        {"pulls with a negative minimum", {.minImpulse = -0.3f}, 1, 0.6f, 0.6f * kDt},
        {"pushes at least with its minimum", {.minImpulse = 0.75f}, 0, 1, kDt},
        {"pushes at most with its maximum", {.maxImpulse = 0.3f}, -1, -0.6f, -0.6f * kDt},
        {"reaches its target", {.targetVelocity = {2, 0, 0}}, 0, 2, 2 * kDt},
        {"corrects a depth and leaves no speed", {.positionError = {-0.1f, 0, 0}}, 0, 0, 0.08f},
        {"lets a gap close", {.positionError = {0.1f, 0, 0}}, -1, -1, -kDt},
    };
    for (const auto& [what, contact, speed, separationSpeed, gapChange] : cases) {
        const LowWorld world;
        DynAtomDesc heavy = LowWorld::weightless({-1, 0, 0});
        heavy.inverseMass.mass = 1.0f / 3;
        const auto first = world.add(LowWorld::weightless({1, 0, 0}, {speed, 0, 0}));
        const auto second = world.add(heavy);
        DynContactConstraintDesc desc{contact, first.atom, second.atom};
        // The atoms stand at x = 1 and x = -1, so these offsets put both contact points at the
        // origin and the distance starts at 2.
        desc.frame0.p = -kAxisX;
        desc.frame1.p = kAxisX;
        DynContactConstraintCreate(world.context, desc);
        world.run(1);
        EXPECT_NEAR(first.velocity().x - second.velocity().x, separationSpeed, 1e-4f) << what;
        EXPECT_NEAR(first.position().x - second.position().x - 2, gapChange, 1e-4f) << what;
        // The second atom starts at rest with mass 3, so the total momentum must remain the first
        // atom's initial speed.
        EXPECT_NEAR(first.velocity().x + 3 * second.velocity().x, speed, 1e-4f) << what;
    }
}

TEST(ContactConstraint, FollowsChangesBetweenStepsAndTellsItsImpulseOnRequest) {
    const LowWorld world;
    const auto ball = world.add(LowWorld::weightless({0, 5, 0}));
    // No second atom is given, so the contact is with the world. Nothing moves yet, and the first
    // step must leave the ball exactly at rest.
    const DynHandle contact = DynContactConstraintCreate(world.context, {{}, ball.atom});
    world.run(1);
    EXPECT_EQ(ball.velocity(), PhVec3());

    // The quarter turn about z takes the contact's normal from x to y, so the ball is now driven
    // upwards.
    DynContactConstraintSetPose(contact, DynContactPose::kFrame0, {.q = PhQuat::fromAxisAngle(kAxisZ, kPi / 2)});
    DynContactConstraintSetVec(contact, DynContactVec::kTargetVelocity, {3, 0, 0});
    // The target of 3 would take an impulse of 3 on the unit mass. The limit stops it at 2, which
    // is both the speed and the impulse read below.
    DynContactConstraintSetFloat(contact, DynContactFloat::kMaxImpulse, 2);
    // A switch, so any value other than zero is stored as on: 7 reads back as 1.
    DynContactConstraintSetInt(contact, DynContactInt::kAccumulateImpulses, 7);
    world.run(1);
    EXPECT_NEAR(ball.velocity().y, 2, 1e-4f);
    EXPECT_NEAR(DynContactConstraintGetVec(contact, DynContactVec::kImpulse).length(), 2, 1e-4f);
    EXPECT_EQ(DynContactConstraintGetFloat(contact, DynContactFloat::kMaxImpulse), 2);
    EXPECT_EQ(DynContactConstraintGetInt(contact, DynContactInt::kAccumulateImpulses), 1u);
}

}  // namespace
}  // namespace ph
