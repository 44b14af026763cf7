/*
 * Checks how single bodies answer to forces, flags, kinematic moves and the rules of sleep. The
 * tests set up a CoreWorld, run it for a fixed number of steps and compare the result with a value
 * worked out by hand. A step lasts kDt = 0.02, so 50 steps make one second. A default CoreWorld
 * has gravity, while one built from an empty SceneDesc has none. Unit boxes at rest sink 0.05 into
 * what carries them, which is why heights such as 0.45 and 1.95 recur.
 */
#include "tests/physics/scene/CoreWorld.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph {
namespace {

using testing::ElementsAre;

/// Unit boxes as they come to rest, sunk into each other by their skins.
std::vector<PhActor*> addStack(CoreWorld& world, float x, int height) {
    std::vector<PhActor*> boxes;
    // The third box, for example, starts at 0.45 + 2 * 0.95 = 2.35. Starting at the resting height
    // lets a stack fall asleep without settling first.
    for (int i = 0; i < height; ++i) boxes.push_back(&world.addBody({x, 0.45f + 0.95f * i, 0}, {kUnitBox}));
    return boxes;
}

bool allSleep(const std::vector<PhActor*>& actors) {
    return std::ranges::all_of(actors, [](const PhActor* actor) { return actor->body().isSleeping(); });
}

TEST(Body, ForcesActForOneCallWhateverItsSubsteps) {
    constexpr float kCallTime = 4 * kDt;
    using enum PhForceMode;
    // With an inverse mass of 0.5, a force of 6 gives a speed of 3 per second, or 0.24 over a call
    // of 0.08. An impulse gives 3 at once, and the velocity modes skip the mass.
    for (const auto& [mode, speed] : {std::pair{kForce, 3 * kCallTime},
                                      {kImpulse, 3},
                                      {kVelocityChange, 6},
                                      {kSmoothImpulse, 3},
                                      {kSmoothVelocityChange, 6},
                                      {kAcceleration, 6 * kCallTime}}) {
        CoreWorld world(SceneDesc{});
        Body& body = world.addBody({}, {kUnitBall}).body();
        body.setInverseMass(0.5f);
        body.setInverseInertia(PhVec3(0.25f));
        // The lever of 1 turns the push into a torque about z. The inverse inertia of 0.25 is half
        // the inverse mass, so the spin is half the speed in every mode. For a velocity change of
        // 6 that is an impulse of 12, times 0.25, which makes 3.
        body.addForceAtPos({6, 0, 0}, {0, -1, 0}, mode);
        Body& spinner = world.addBody({9, 0, 0}, {kUnitBall}).body();
        spinner.setInverseInertia(PhVec3(0.5f));
        spinner.addForceAndTorque({}, {0, 0, 6}, mode);
        // Runs two more calls after the first. A force that outlived its call would go on adding
        // speed and break the sums.
        world.run(3, 4);
        EXPECT_THAT(body.getLinearVelocity(), test::IsNear(PhVec3(speed, 0, 0), 1e-4f));
        EXPECT_THAT(body.getAngularVelocity(), test::IsNear(PhVec3(0, 0, speed / 2), 1e-4f));
        EXPECT_THAT(spinner.getAngularVelocity(), test::IsNear(PhVec3(0, 0, speed), 1e-4f));
    }
}

TEST(Body, LosesAndRegainsItsWeightInMidFall) {
    CoreWorld world;
    Body& ball = world.addBody({0, 50, 0}, {kUnitBall}).body();
    for (const float gravity : {kGravity, 0.0f, kGravity}) {
        ball.setBodyFlags(gravity == 0 ? PhBodyFlag::kDisableGravity : PhBodyFlags());
        const float speed = ball.getLinearVelocity().y;
        world.run(5);
        EXPECT_NEAR(ball.getLinearVelocity().y, speed - 5 * kDt * gravity, 1e-4f);
    }
}

// One second at pi is half a turn about the mass centre at x = 1, which carries the body's origin
// from x = 0 to x = 2.
TEST(Body, TurnsAboutItsCentreOfMass) {
    CoreWorld world(SceneDesc{});
    Body& body = world.addBody({}, {kUnitBall}).body();
    body.setMassLocalPosition({1, 0, 0});
    body.setAngularVelocity({0, 0, kPi});
    world.run(50);
    EXPECT_THAT(body.getGlobalPosition(), test::IsNear(PhVec3(2, 0, 0), 0.01f));
}

TEST(Body, KeepsItsFrozenAxes) {
    CoreWorld world;
    Body& body = world.addBody({}, {kUnitBox}).body();
    // Freezing y must cancel both the upward speed and gravity, and drop the spin about y. What
    // remains is 1 unit along x and 1 radian about z.
    body.setBodyFlags({PhBodyFlag::kFrozenPositionY, PhBodyFlag::kFrozenRotationY});
    body.setLinearVelocity({1, 1, 0});
    body.setAngularVelocity({0, 2, 1});
    world.run(50);
    EXPECT_THAT(body.getGlobalPosition(), test::IsNear(PhVec3(1, 0, 0), 1e-4f));
    EXPECT_THAT(body.getGlobalOrientation().rotate(kAxisX),
                test::IsNear(PhVec3(std::cos(1.0f), std::sin(1.0f), 0), 1e-3f));
}

TEST(Kinematic, ArrivesExactlyAndTakesTheShortWayRound) {
    CoreWorld world;
    Body& body = world.addKinematic({}, {kUnitBox}).body();
    // A negated quaternion stands for the same rotation. Taken at face value, its difference from
    // the start would lead the long way round, so the expected spin of 0.3 / 0.06 = 5 shows that
    // the sign was handled. The final pose must still equal the target exactly, sign included.
    const PhPose target{-PhQuat::fromAxisAngle(kAxisY, 0.3f), {0.3f, 0, 0}};
    body.moveGlobalPose(target);
    world.run(1, 3);
    EXPECT_EQ(body.getGlobalPose(), target);
    EXPECT_THAT(body.getAngularVelocity(), test::IsNear(PhVec3(0, 0.3f / (3 * kDt), 0), 1e-3f));

    // Without a new target the body must stay where it arrived, not drift on with its last
    // velocity.
    world.run(3);
    EXPECT_EQ(body.getGlobalPose(), target);
    EXPECT_TRUE(body.isSleeping());
}

TEST(Kinematic, HoldsASleepingLoadAndWakesItByMoving) {
    CoreWorld world;
    PhActor& lift = world.addKinematic({}, {kUnitBox});
    PhActor& load = world.addBody({0, 1, 0}, {kUnitBox});
    world.run(60);
    ASSERT_TRUE(allSleep({&lift, &load}));

    for (int step = 1; step <= 50; ++step) {
        // A target is given before each step, 0.02 higher than the last, so the lift rises by 1 in
        // all. The load has to wake and follow, and ends 0.95 above it.
        lift.body().moveGlobalPosition({0, step * kDt, 0});
        world.run();
    }
    EXPECT_NEAR(load.position().y, 1.95f, 0.02f);
}

// The crates are created before and after the block, so the pair is tried with either body as the
// older one.
TEST(Kinematic, PushesOutTheSleepersIntoWhichItJumps) {
    CoreWorld world;
    world.addGround();
    PhActor& older = world.addBody({0, 0.45f, 0}, {kUnitBox});
    PhActor& block = world.addKinematic({0, 0.5f, -5}, {kUnitBox});
    PhActor& younger = world.addBody({5, 0.45f, 0}, {kUnitBox});
    for (const PhActor* crate : {&older, &younger}) {
        const float x = crate->position().x;
        // This places the block beside the next crate's lane at once. The later moveGlobalPosition
        // is the real jump: its front face lands at z = -0.1, 0.4 deep in the crate, which must
        // end at -0.1 + 0.5 - 0.05 = 0.35.
        block.body().setGlobalPosition({x, 0.5f, -5});
        world.run(60);
        ASSERT_TRUE(allSleep({&older, &block, &younger}));
        block.body().moveGlobalPosition({x, 0.5f, -0.6f});
        world.run(60);
        EXPECT_NEAR(crate->position().z, 0.35f, 0.02f);
    }
}

TEST(Kinematic, StaysOnTheGroundWhenItTurnsDynamic) {
    CoreWorld world;
    world.addGround();
    PhActor& box = world.addKinematic({0, 0.49f, 0}, {kUnitBox});
    world.run(5);
    // The box already overlaps the ground while it is kinematic. That pair has to start carrying
    // it now, or it would fall through during the next second.
    box.body().setKinematic(false);
    box.body().setWakeCounter(kWakeInterval);
    world.run(50);
    EXPECT_NEAR(box.position().y, 0.45f, 0.01f);
}

TEST(Sleep, ARestingBodyIsListedOnceAfterTheWakeInterval) {
    for (const PhBodyFlags test : {PhBodyFlags{}, {PhBodyFlag::kSmoothSleepVelocity}, {PhBodyFlag::kEnergySleepTest}}) {
        CoreWorld world;
        world.addGround();
        PhActor& box = world.addBody({0, 0.45f, 0}, {kUnitBox});
        // The glider never slows down, so it must stay off the slept list under all three sleep
        // tests. Without inertia to turn it and without gravity, its speed remains 1.
        PhActor& glider = world.addBody({0, 5, 0}, {kUnitBox});
        box.body().setBodyFlags(test);
        glider.body().setBodyFlags(test | PhBodyFlag::kDisableGravity);
        glider.body().setInverseInertia({});
        glider.body().setLinearVelocity({1, 0, 0});

        world.run(19);
        EXPECT_FALSE(box.body().isSleeping());
        world.run(30);
        PhArray<PhActor*> slept;
        world.scene->getSleptActors(slept);
        EXPECT_THAT(slept, ElementsAre(&box));
        EXPECT_TRUE(box.body().getLinearVelocity().isZero());
    }
}

// After 9 steps the speed must still be exactly 0.1, so damping cannot have touched it. After 18
// steps the body is awake but has lost more than half its speed.
TEST(Sleep, DampingSlowsABodyOnlyWhileItDozesOff) {
    CoreWorld world(SceneDesc{});
    Body& drifter = world.addBody({}, {kUnitBall}).body();
    drifter.setSleepSettings({.damping = 10});
    drifter.setLinearVelocity({0.1f, 0, 0});
    world.run(9);
    EXPECT_EQ(drifter.getLinearVelocity().x, 0.1f);
    world.run(9);
    EXPECT_FALSE(drifter.isSleeping());
    EXPECT_LT(drifter.getLinearVelocity().x, 0.05f);
}

TEST(Sleep, AStackSleepsAndWakesAsOneIsland) {
    CoreWorld world;
    world.addGround();
    const std::vector<PhActor*> pushed = addStack(world, 0, 4);
    const std::vector<PhActor*> bystanders = addStack(world, 5, 3);
    world.run(100);
    ASSERT_TRUE(allSleep(pushed) && allSleep(bystanders));
    EXPECT_EQ(world.scene->getNbIslandActors(pushed[2]->body()), 4u);

    // Forgets the earlier events, so that the woken list below tells only of this waking. The
    // ground must not join the two stacks into one island, or the bystanders would wake as well.
    world.scene->clearActivityLists();
    pushed.front()->body().setWakeCounter(kWakeInterval);
    world.run();
    PhArray<PhActor*> woken;
    world.scene->getWokenActors(woken);
    EXPECT_THAT(woken, testing::UnorderedElementsAreArray(pushed));
    EXPECT_TRUE(allSleep(bystanders));
}

TEST(Sleep, ABodyFallsWhenItsSupportIsReleased) {
    CoreWorld world;
    world.addGround();
    const std::vector<PhActor*> stack = addStack(world, 0, 2);
    world.run(100);
    ASSERT_TRUE(allSleep(stack));
    stack[0]->core->release();
    // Completes the release before the next step. The sleeping upper box must notice that its
    // support is gone and drop from 1.4 to 0.45.
    world.scene->releaseDeferred();
    world.run(60);
    EXPECT_NEAR(stack[1]->position().y, 0.45f, 0.02f);
}

TEST(Sleep, ARequestOutweighsALostContactInTheSameStep) {
    CoreWorld world;
    PhActor& ground = world.addGround();
    PhActor& box = world.addBody({0, 0.45f, 0}, {kUnitBox});
    world.run(3);
    // The box is told to sleep and loses its ground before the same step. Losing the contact would
    // normally wake it, but the request has to win, so it sleeps in mid-air.
    box.body().setWakeCounter(-1);
    ground.core->release();
    world.run(3);
    EXPECT_TRUE(box.body().isSleeping());
}

}  // namespace
}  // namespace ph
