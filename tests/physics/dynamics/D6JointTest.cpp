/*
 * Checks the six-axis joint by what it does to bodies: its locks, limits, drives, gear, breaking
 * and solver factor. Each test builds a description, mostly from toWorld, creates the joint in a
 * fresh LowWorld, steps it, and compares the motion with a value worked out by hand. Some settings
 * go in through the description and others through setters on the handle, before the first step.
 * Motions are listed as three linear axes, then twist, swing1 and swing2.
 */
#include "physics/dynamics/DynD6Joint.h"
#include "tests/physics/dynamics/LowWorld.h"
#include "tests/physics/support/Oscillation.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph {
namespace {

using enum DynD6Motion;
using enum DynD6DriveBit;
using test::IsNear;
using D6 = DynD6JointDesc;
using Motions = std::array<DynD6Motion, 6>;

constexpr Motions kBallJoint{kLocked, kLocked, kLocked, kFree, kFree, kFree};

/// Between the world and an atom, both frames at their origins.
D6 toWorld(const LowWorld::Body& body, const Motions& motions) {
    // With no atom0 the joint hangs on the world, and the FLT_MAX bounds keep it from breaking
    // unless a test lowers them.
    return {.atom1 = body.atom, .motions = motions, .maxForce = FLT_MAX, .maxTorque = FLT_MAX};
}

// Gives the axis times the angle, which is twice the half angle that atan2 finds from the vector
// part and w. A turn of 0.5 about x has a vector length of sin 0.25 and w = cos 0.25, and yields
// (0.5, 0, 0).
PhVec3 rotationVector(const PhQuat& q) {
    return q.vector().unit() * (2 * std::atan2(q.vector().length(), q.w));
}

TEST(D6Joint, ABobSwingsWithThePeriodOfItsLength) {
    const LowWorld world;
    DynAtomDesc bob = LowWorld::falling(PhQuat::fromAxisAngle(kAxisZ, 0.05f).rotate(-kAxisY));
    // So large an inverse inertia makes the bob nearly a point mass, as the formula 2 * pi *
    // sqrt(length / gravity) assumes. With length 1 and a small swing of 0.05 it gives 2.006.
    bob.inverseMass.inertia = PhVec3(1000);
    bob.solverIterationCount = 255;
    const auto body = world.add(bob);
    D6 desc = toWorld(body, kBallJoint);
    // The bob starts unrotated, so the negated position is the world origin seen from the body,
    // and the joint starts without error.
    desc.frame1.p = -body.position();
    DynD6JointCreate(world.context, desc);
    EXPECT_NEAR(measurePeriod(kDt, [&] { return world.run(1), body.position().x; }), 2.006f, 0.01f);
}

TEST(D6Joint, AngularLimitsAndLocksHoldUnderTorque) {
    // The torque often pushes on more axes than may move, and the rotation is what should remain.
    // In the first row, only the twist gives way and stops at 0.5. In the last two rows, a locked
    // swing is pushed and must return to zero from its starting tilt.
    const struct {
        DynD6Motion twist, swing1, swing2;
        PhVec3 torque;
        PhVec3 rotation;
    } cases[] = {
        {kLimited, kLocked, kLocked, {3, 3, 3}, {0.5f, 0, 0}},
        {kLimited, kLocked, kLocked, {-3, 0, 0}, {-0.2f, 0, 0}},
        {kLocked, kLimited, kLocked, {3, -3, 3}, {0, -0.3f, 0}},
        {kLocked, kLocked, kLimited, {3, 3, 3}, {0, 0, 0.7f}},
        {kLocked, kLimited, kFree, {0, 3, 0}, {0, 0.3f, 0}},
        {kLocked, kFree, kLimited, {0, 0, -3}, {0, 0, -0.7f}},
        {kLocked, kLimited, kLimited, {0, 3, 0}, {0, 0.3f, 0}},
        {kFree, kLimited, kLimited, {0, 0, 3}, {0, 0, 0.7f}},
        {kFree, kLocked, kFree, {0, 3, 0}, {}},
        {kFree, kFree, kLocked, {0, 0, 3}, {}},
    };
    for (const auto& [twist, swing1, swing2, torque, rotation] : cases) {
        const LowWorld world;
        DynAtomDesc atom = LowWorld::weightless({});
        atom.pose.q = PhQuat::fromAxisAngle(torque.unit(), 0.05f);
        atom.acceleration.angular = torque;
        const auto body = world.add(atom);
        D6 desc = toWorld(body, {kLocked, kLocked, kLocked, twist, swing1, swing2});
        // In order: linear, swing1, swing2, twist upper, twist lower. A swing limit holds in both
        // directions, as the rows with 0.3 and -0.3 show, while the twist has two separate bounds.
        desc.limits = {{{}, {0.3f}, {0.7f}, {0.5f}, {-0.2f}}};
        DynD6JointCreate(world.context, desc);
        world.run(150);
        EXPECT_THAT(rotationVector(body.state().pose.q), IsNear(rotation, 0.01f)) << torque;
    }
}

TEST(D6Joint, ALimitActsOnlyWithinItsMargin) {
    // The gaps to the upper limit are 0.11 and 0.09, so the margin must end between them. At 1.5 a
    // step turns the body by just 0.03, so neither case would reach the limit in this step.
    for (const auto& [twist, isBraked] : {std::pair{0.39f, false}, {0.41f, true}}) {
        const LowWorld world;
        DynAtomDesc atom = LowWorld::weightless({});
        atom.pose.q = PhQuat::fromAxisAngle(kAxisX, twist);
        atom.velocity.angular = {1.5f, 0, 0};
        const auto body = world.add(atom);
        D6 desc = toWorld(body, {kFree, kFree, kFree, kLimited, kFree, kFree});
        desc.limits[D6::kTwistUpperLimit].value = 0.5f;
        desc.limits[D6::kTwistLowerLimit].value = -0.5f;
        DynD6JointCreate(world.context, desc);
        world.run(1);
        // Within the margin the body is slowed, not stopped: there is room left.
        EXPECT_NEAR(body.state().velocity.angular.x, isBraked ? 0.8f : 1.5f, 0.01f);
    }
}

TEST(D6Joint, TheLinearLimitIsARadiusThatCanBounceOrGive) {
    // Only x and y are limited, so the limit is a cylinder around the free z axis. The body starts
    // on its wall, at y = -1.
    const auto drop = [](const DynD6Limit& limit, const PhVec3& velocity, int steps) {
        const LowWorld world({.compliantSprings = true});
        const auto body = world.add(LowWorld::falling({0, -1, 0}, velocity));
        D6 desc = toWorld(body, {kLimited, kLimited, kFree, kLocked, kLocked, kLocked});
        desc.limits[D6::kLinearLimit] = limit;
        DynD6JointCreate(world.context, desc);
        world.run(steps);
        return body.state();
    };
    // At rest against the wall the body still slides along z: 100 steps of 0.02 at speed 1 make 2.
    EXPECT_THAT(drop({1}, {0, 0, 1}, 100).pose.p, IsNear({0, -1, 2}, 1e-3f));
    // The bounce is half of the incoming 6. The gravity of the step does not enter it.
    EXPECT_NEAR(drop({1, 0.5f}, {0, -6, 0}, 1).velocity.linear.y, 6 / 2, 1e-3f);
    // Under its weight the body settles gravity / 70 beyond the radius, about 0.14, although the
    // stiffness given is 100.
    EXPECT_NEAR(drop({1, 0, 100, 10}, {}, 300).pose.p.y, -1 - kGravity / 70, 2e-3f);
}

TEST(D6Joint, PositionDrivesReachTheirTarget) {
    const PhPose target{PhQuat::fromAxisAngle(PhVec3(1, 2, -1).unit(), 0.9f), {1, -2, 0.5f}};
    for (const bool slerp : {false, true}) {
        const LowWorld world({.drivesAtOwnAnchors = slerp});
        const auto body = world.add(LowWorld::weightless({}));
        D6 desc = toWorld(body, {});
        desc.drives.fill({kPosition, 50, 10});
        // The fill gave each drive the position bit, so this either keeps it on the slerp drive or
        // clears it there, leaving the turn to the separate angular drives.
        desc.drives[D6::kSlerpDrive].type.set(kPosition, slerp);
        DynD6JointSetVec(DynD6JointCreate(world.context, desc), DynD6Vec::kDrivePose, target);
        world.run(600);
        EXPECT_THAT(body.position(), IsNear(target.p, 0.01f)) << slerp;
        // Compared as matrices, since q and -q are the same rotation.
        EXPECT_THAT(PhMat33(body.state().pose.q), IsNear(PhMat33(target.q), 0.02f)) << slerp;
    }
}

TEST(D6Joint, VelocityDrivesReachTheirTargetAndBreakNothing) {
    for (const bool slerp : {false, true}) {
        for (int axis = 0; axis < 3; ++axis) {
            const LowWorld world;
            const auto body = world.add(LowWorld::weightless({}));
            D6 desc = toWorld(body, {});
            // Ten times below what a drive may apply, so the joint would break if drive forces
            // counted towards its load.
            desc.maxForce = desc.maxTorque = 0.01f;
            desc.drives.fill({kVelocity, 0, 0, 0.1f});
            desc.drives[D6::kSlerpDrive].type.set(kVelocity, slerp);
            const DynHandle joint = DynD6JointCreate(world.context, desc);
            const PhVec3 spin = PhVec3::unitAxis(axis) * (axis == 1 ? -1 : 1);
            DynD6JointSetVecPair(joint, DynD6VecPair::kDriveVelocity, {{1, -1, 0}, spin});

            world.run(1);
            // The drive limit of 0.1 caps the change of speed in one step. From 0 to 1 takes ten
            // steps, and the 16 run in all are enough.
            EXPECT_THAT(body.velocity(), IsNear({0.1f, -0.1f, 0}));
            EXPECT_EQ(DynD6JointGetInt(joint, DynD6Int::kBroken), 0u);
            world.run(15);
            EXPECT_THAT(body.velocity(), IsNear({1, -1, 0}));
            // The angular drive velocity has the opposite sign to the spin that the body gets.
            EXPECT_THAT(body.state().velocity.angular, IsNear(-spin));
        }
    }
}

TEST(D6Joint, AnAccelerationSpringIgnoresTheMass) {
    for (const float mass : {1.0f, 50.0f}) {
        const LowWorld world({.compliantSprings = true});
        DynAtomDesc atom = LowWorld::falling({});
        atom.inverseMass.mass = 1 / mass;
        const auto body = world.add(atom);
        D6 desc = toWorld(body, {});
        desc.drives[1] = {kPosition, 100, 10};
        DynD6JointSetInt(DynD6JointCreate(world.context, desc), DynD6Int::kUseAccelerationSpring, 1);
        world.run(300);
        // A spring that acts as a force would sag 50 times further under the heavy body; here both
        // masses come to rest at the same depth.
        EXPECT_NEAR(body.position().y, -kGravity / 70, 2e-3f) << mass;
    }
}

TEST(D6Joint, AGearCouplesTheTwists) {
    const LowWorld world;
    DynAtomDesc spinning = LowWorld::weightless({});
    spinning.velocity.angular = {5, 0, 0};
    const auto driver = world.add(spinning);
    const auto driven = world.add(LowWorld::weightless({0, 2, 0}));
    D6 desc = toWorld(driven, {});
    desc.atom0 = driver.atom;
    DynD6JointSetFloat(DynD6JointCreate(world.context, desc), DynD6Float::kGearRatio, 2);
    world.run(1);
    // Both bodies have the same inertia, so an impulse of size s takes 2s from the driver and
    // gives s to the driven body. The ratio asks for 2 * (5 - 2s) = s, so s = 2, which leaves
    // speeds of 1 and 2.
    EXPECT_NEAR(driver.state().velocity.angular.x, 1, 1e-4f);
    EXPECT_NEAR(driven.state().velocity.angular.x, 2, 1e-4f);
}

TEST(D6Joint, ReportsItsLoadAndBreaksAtItsBound) {
    // The load is measured as an impulse per step, so the bounds are compared with gravity * dt,
    // about 0.196, and not with a force.
    constexpr float kWeight = kGravity * kDt;
    const LowWorld world;
    const auto body = world.add(LowWorld::falling({}));
    const DynHandle joint = DynD6JointCreate(world.context, toWorld(body, {}));
    DynD6JointSetInt(joint, DynD6Int::kMotions, 0xA2A);
    EXPECT_EQ(DynD6JointGetInt(joint, DynD6Int::kMotions), 0xA2Au);

    // The strong bound must come first: it holds the body at rest, which the second pass starts
    // from. With 0.1 the joint takes 0.1 of the 0.196, breaks, and leaves a speed of about -0.096.
    for (const float bound : {1.0f, 0.1f}) {
        DynD6JointSetFloat(joint, DynD6Float::kMaxForce, bound);
        world.run(1);
        const float held = std::min(bound, kWeight);
        EXPECT_THAT(DynD6JointGetVecPair(joint, DynD6VecPair::kForceAndTorque).linear, IsNear({0, -held, 0}));
        EXPECT_NEAR(body.velocity().y, held - kWeight, 1e-5f);
        EXPECT_EQ(DynD6JointGetInt(joint, DynD6Int::kBroken), bound < kWeight);
    }
}

TEST(D6Joint, TheExtrapolationFactorScalesCorrectionsButLeavesNoVelocity) {
    for (const DynD6Motion motion : {kLocked, kLimited}) {
        const LowWorld world;
        DynAtomDesc atom = LowWorld::weightless({1, 0, 0});
        // A single iteration, so that the factor is applied just once.
        atom.solverIterationCount = 1;
        const auto body = world.add(atom);
        D6 desc = toWorld(body, {motion, kFree, kFree, kFree, kFree, kFree});
        desc.solverExtrapolationFactor = 0.5f;
        DynD6JointCreate(world.context, desc);
        world.run(1);
        // One step removes 0.7 of the error of 1, halved by the factor: 1 - 0.35 = 0.65. The shift
        // must not remain as velocity, or the body would drift on.
        EXPECT_NEAR(body.position().x, 1 - 0.7f * 0.5f, 1e-5f);
        EXPECT_NEAR(body.velocity().x, 0, 1e-4f);
    }
}

}  // namespace
}  // namespace ph
