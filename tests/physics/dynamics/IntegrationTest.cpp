/*
 * Checks how atoms move in a step: the order of integration, damping and speed limits, the
 * exactness of rotation, the sleeping of islands, and the storing of atom properties. Each test
 * sets up a small LowWorld, steps it, and compares the result with a closed formula, in places bit
 * for bit. The step is 0.02 unless a test passes its own.
 */
#include <gmock/gmock.h>

#include "tests/physics/dynamics/LowWorld.h"

namespace ph {
namespace {

TEST(Integration, FreeFallIsSemiImplicitEuler) {
    const LowWorld world;
    const auto body = world.add(LowWorld::falling({0, 100, 0}));
    world.run(50);
    EXPECT_NEAR(body.velocity().y, -kGravity, 1e-4f);
    // The velocity is updated before the position, so step k moves the body by k * gravity * dt *
    // dt, and the sum over 50 steps has the factor 50 * 51 / 2 = 1275. Moving first would give
    // 1225.
    EXPECT_NEAR(100 - body.position().y, kGravity * kDt * kDt * 50 * 51 / 2, 1e-3f);
}

TEST(Integration, DampingAndSpeedLimitsActBeforeTheMove) {
    // Damping scales the speed by 1 - damping * dt: 10 * (1 - 0.05) = 9.5. For a damping of 20 the
    // factor would be -1, and it stops at 0 rather than reversing the motion. A step of zero
    // length changes nothing.
    const struct {
        float damping, limit, dt, speed;
    } cases[] = {{0.5f, FLT_MAX, 0.1f, 9.5f}, {20, FLT_MAX, 0.1f, 0}, {0, 4, 0.1f, 4}, {0.5f, FLT_MAX, 0, 10}};
    for (const auto& [damping, limit, dt, speed] : cases) {
        const LowWorld world;
        const auto body = world.add(
            {.velocity = {{10, 0, 0}, {0, 10, 0}}, .speedLimits = {limit, limit}, .damping = {damping, damping}});
        world.run(1, dt);
        EXPECT_FLOAT_EQ(body.velocity().x, speed);
        EXPECT_FLOAT_EQ(body.state().velocity.angular.y, speed);
        EXPECT_FLOAT_EQ(body.position().x, speed * dt);
    }
}

TEST(Integration, ASweptAtomTurnsLessThanAQuarterPerStep) {
    // At 100 per second a step turns by 2, which a swept atom must cut to just under pi / 2.
    for (const auto& [swept, angle] : {std::pair{false, 2.0f}, {true, 1.5704823f}}) {
        const LowWorld world;
        const auto body = world.add({.velocity = {.angular = {0, 0, 100}}});
        DynAtomSetInt(body.atom, DynAtomInt::kCcdActive, swept);
        world.run(1);
        EXPECT_NEAR(2 * std::asin(body.state().pose.q.z), angle, 1e-5f);
    }
}

TEST(Integration, SlowAndFastTurnsAreEquallyExact) {
    // The speeds 9.9 and 10.1 lie closely on both sides of 10, so a jump between a slow and a fast
    // formula there would show.
    for (const float speed : {1e-3f, 1.0f, 9.9f, 10.1f, 40.0f}) {
        const LowWorld world;
        const auto body = world.add({.velocity = {.angular = {0, 0, speed}}});
        world.solve();
        EXPECT_FLOAT_EQ(body.state().pose.q.z, std::sin(speed * kDt / 2)) << speed;
        EXPECT_FLOAT_EQ(body.state().pose.q.w, std::cos(speed * kDt / 2)) << speed;
    }
}

TEST(Integration, ManyTurnsInOneStepEndWhereTheyShould) {
    const LowWorld world;
    // This is a turn of 90 radians in one step, over 14 full turns. The signs of z and w are
    // checked too, not just the orientation.
    const auto body = world.add({.velocity = {.angular = {0, 0, 4500}}});
    world.solve();
    EXPECT_NEAR(body.state().pose.q.z, std::sin(4500 * kDt / 2), 1e-5f);
    EXPECT_NEAR(body.state().pose.q.w, std::cos(4500 * kDt / 2), 1e-5f);
}

TEST(Integration, ALongSpinLeavesTheOrientationARotation) {
    const LowWorld world;
    const auto body = world.add({.velocity = {.angular = PhVec3(1, 2, 3).unit() * 1.9f}});
    for (int step = 0; step < 5000; ++step) world.solve();
    // Rounding errors from 5000 small rotations would add up in the length if it were not kept at
    // 1.
    EXPECT_NEAR(body.state().pose.q.length(), 1, 1e-6f);
}

TEST(Islands, StandStillOnlyWhileEveryAtomAsksForSleep) {
    const LowWorld world;
    const auto lower = world.add(LowWorld::falling({0, 5, 0}));
    const auto upper = world.add(LowWorld::falling({0, 5.9f, 0}));
    const auto apart = world.add(LowWorld::falling({9, 5, 0}));
    // The pair joins lower and upper into one island, while apart remains alone in its own.
    world.pair(lower, upper);
    for (const auto& body : {lower, upper, apart}) DynAtomSetInt(body.atom, DynAtomInt::kSleepRequested, 1);
    world.run(1);
    EXPECT_EQ(lower.position().y, 5);

    // One atom withdrawing its request sets the whole island moving, so lower falls although it
    // still asks for sleep.
    DynAtomSetInt(upper.atom, DynAtomInt::kSleepRequested, 0);
    world.run(1);
    EXPECT_LT(lower.position().y, 5);
    EXPECT_EQ(apart.position().y, 5);
}

TEST(Islands, ASleepingAtomCarriesAnAwakeOneLikeTheGround) {
    // Both orders are tried, so the sleeper is once the first and once the second body of the
    // pair.
    for (const bool sleeperFirst : {true, false}) {
        const LowWorld world;
        const auto first = world.add(LowWorld::falling({0, sleeperFirst ? 5.0f : 6.0f, 0}), kUnitBox);
        const auto second = world.add(LowWorld::falling({0, sleeperFirst ? 6.0f : 5.0f, 0}), kUnitBox);
        const auto [sleeper, load] = sleeperFirst ? std::pair{first, second} : std::pair{second, first};
        DynAtomSetInt(sleeper.atom, DynAtomInt::kAwake, 0);
        world.pair(first, second);
        world.run(50);
        EXPECT_EQ(sleeper.position().y, 5);
        EXPECT_NEAR(load.position().y, 6 - kContactDistance, 1e-3f);
    }
}

TEST(Integration, AnAtomGivesBackWhatItWasGiven) {
    const LowWorld world;
    const DynHandle atom = world.add(LowWorld::falling({})).atom;
    // The type of the value selects the property, so one lambda serves them all.
    const auto roundTrip = [&]<class Value>(const Value& given) {
        DynAtomSetVec(atom, given);
        Value value;
        DynAtomGetVec(atom, value);
        return value;
    };
    EXPECT_THAT(roundTrip(DynInverseMass{2, PhVec3(3)}), testing::FieldsAre(2, PhVec3(3)));
    EXPECT_THAT(roundTrip(DynVelocity{kAxisX, kAxisY}), testing::FieldsAre(kAxisX, kAxisY));
    EXPECT_THAT(roundTrip(DynAcceleration{kAxisY, kAxisZ}), testing::FieldsAre(kAxisY, kAxisZ));
    EXPECT_THAT(roundTrip(DynDamping{4, 5}), testing::FieldsAre(4, 5));
    EXPECT_THAT(roundTrip(DynSpeedLimits{6, 7}), testing::FieldsAre(6, 7));
    // The default stands for no real limit, so just its huge size is checked.
    EXPECT_THAT(roundTrip(DynSpeedLimits{}), testing::FieldsAre(testing::Gt(1e18f), testing::Gt(1e18f)));

    // The trips above left damping and acceleration on the atom, which would spoil the plain move
    // of kDt along x expected at the end.
    DynAtomSetVec(atom, DynDamping{});
    DynAtomSetVec(atom, DynAcceleration{});
    DynAtomSetVec(atom, DynAtomState{.pose = {.p = {0, 9, 0}}, .velocity = {.linear = kAxisX}});
    world.run(1);
    EXPECT_EQ(LowWorld::Body{atom}.position(), PhVec3(kDt, 9, 0));
}

}  // namespace
}  // namespace ph
