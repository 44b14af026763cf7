/*
 * Checks which enter, stay and leave events trigger shapes send as things move, sleep, change or
 * are released. Each test builds a small world, steps it and compares the statuses of the latest
 * run, in order. The first test notes the position before it runs a step, because the events of a
 * step are judged by where it starts.
 */
#include "physics/scene/shapes/SphereShape.h"
#include "tests/physics/scene/CoreWorld.h"

namespace ph {
namespace {

using enum PhTriggerStatus;
using testing::ElementsAre;
using testing::IsEmpty;

const CoreShapeDesc kTriggerBall{.geometry = SphereGeometry{1}, .flags = PhShapeFlag::kTrigger};

TEST(Trigger, ReportsExactlyTheStepsOfOverlapForEveryKindOfShape) {
    // All three reach 0.5 along x, so they overlap the trigger while |x| < 1.5.
    for (const CoreShapeDesc& shape : {CoreShapeDesc{kUnitBox}, {kUnitBall}, {CapsuleGeometry{0.5f, 2}}}) {
        CoreWorld world(SceneDesc{});
        PhActor& trigger = world.addStatic(kTriggerBall);
        // At speed 5 a step of 0.02 s moves the body by 0.1. From -2.05 it comes to -1.55, then
        // -1.45, so no step falls on the limit of 1.5 itself.
        PhActor& mover = world.addBody({-2.05f, 0, 0}, shape);
        mover.body().setLinearVelocity({5, 0, 0});
        world.onTrigger = [&](PhShape& first, PhShape& second) {
            EXPECT_TRUE(&first == trigger.firstShape && &second == mover.firstShape);
        };

        bool wasInside = false;
        for (int step = 0; step < 45; ++step) {
            const bool inside = std::fabs(mover.position().x) < 1.5f;
            world.run();
            std::vector<PhTriggerStatus> expected;
            // The first step inside gives kEnter, later ones kStay, and the first step outside
            // again kLeave. Other steps expect nothing.
            if (inside || wasInside) expected.push_back(!inside ? kLeave : wasInside ? kStay : kEnter);
            EXPECT_EQ(world.triggers, expected) << step;
            wasInside = inside;
        }
    }
}

TEST(Trigger, FollowsKinematicBodiesHoweverTheyAreMovedAndWhileTheySleep) {
    const std::function<void(Body&, const PhVec3&)> ways[] = {&Body::moveGlobalPosition, &Body::setGlobalPosition};
    for (const auto& move : ways) {
        CoreWorld world;
        PhActor& trigger = world.addKinematic({}, kTriggerBall);
        PhActor& visitor = world.addKinematic({5, 0, 0}, {kUnitBall});
        const auto goTo = [&](const PhVec3& position) {
            move(visitor.body(), position);
            visitor.body().setWakeCounter(kWakeInterval);
            world.run(5);
        };
        world.run(5);

        goTo({1, 0, 0});
        EXPECT_EQ(world.triggers.front(), kEnter);
        ASSERT_TRUE(trigger.body().isSleeping() && visitor.body().isSleeping());
        // The second argument makes one run report three times: the overlap goes on being told
        // though both bodies sleep.
        world.run(1, 3);
        EXPECT_THAT(world.triggers, ElementsAre(kStay, kStay, kStay));

        goTo({5, 0, 0});
        EXPECT_EQ(world.triggers.back(), kLeave);
        EXPECT_EQ(std::ranges::count(world.triggers, kLeave), 1);
    }
}

TEST(Trigger, FindsAndLosesASleeperWhenItIsMadeOrMovedItself) {
    CoreWorld world(SceneDesc{});
    PhActor& sleeper = world.addBody({}, {kUnitBall});
    sleeper.body().setWakeCounter(-1);
    world.run(2);

    PhActor& trigger = world.addStatic(kTriggerBall);
    world.run(2);
    EXPECT_THAT(world.triggers, ElementsAre(kEnter, kStay));
    for (const float far : {1.9f, 50.0f}) {  // Out of the shape, and out of its bounds.
        // The shift is diagonal. 1.9 / sqrt(2) = 1.34 on each axis keeps the bounds overlapping,
        // as 1.34 < 1.5, while the centres are 1.9 apart, more than the two radii of 1 + 0.5.
        trigger.shape().setLocalPosition(PhVec3(far / std::sqrt(2.0f), far / std::sqrt(2.0f), 0));
        world.run(3);
        EXPECT_THAT(world.triggers, ElementsAre(kLeave)) << far;
        trigger.shape().setLocalPosition({});
        world.run(2);
        EXPECT_THAT(world.triggers, ElementsAre(kEnter, kStay)) << far;
    }
    EXPECT_TRUE(sleeper.body().isSleeping());
}

TEST(Trigger, TwoTriggersShareOneEventUnlessSwitchedOff) {
    for (const bool enabled : {true, false}) {
        CoreWorld world;
        world.sdk.setParameter(PhParameter::kTriggerTriggerReports, enabled);
        world.addKinematic({}, kTriggerBall);
        world.addKinematic({1, 0, 0}, kTriggerBall);
        world.run();
        // Each trigger lies in the other, yet only one event comes for the pair.
        EXPECT_EQ(world.triggers.size(), enabled ? 1u : 0u);
    }
}

TEST(Trigger, FollowsChangesOfFlagsSizeAndFilter) {
    CoreWorld world(SceneDesc{});
    PhActor& trigger = world.addStatic({.geometry = SphereGeometry{1}, .flags = PhShapeFlag::kTriggerOnEnter});
    PhActor& visitor = world.addBody({2, 0, 0}, {kUnitBall});
    visitor.body().setWakeCounter(100);
    world.run();

    // The centres are 2 apart: more than 1 + 0.5, but less than 2 + 0.5 with the new radius. No
    // kStay follows, because the flags ask for kEnter alone.
    static_cast<SphereShape&>(trigger.shape()).setRadius(2);
    world.run(3);
    EXPECT_THAT(world.triggers, ElementsAre(kEnter));

    // The flags must ask for more than entering before the pair is ignored, or the kLeave would
    // not be sent.
    trigger.shape().setFlags(PhShapeFlag::kTrigger);
    world.scene->getPairFilter().setPairFlags(visitor.shape(), trigger.shape(), PhContactPairFlag::kIgnorePair);
    world.run(3);
    EXPECT_THAT(world.triggers, ElementsAre(kLeave));

    world.scene->getPairFilter().setPairFlags(trigger.shape(), visitor.shape(), {});
    world.run(2);
    EXPECT_THAT(world.triggers, ElementsAre(kEnter, kStay));
}

TEST(Trigger, ReleasingAShapeInACallbackDropsItsRemainingEvents) {
    CoreWorld world;
    PhActor& trigger = world.addKinematic({}, kTriggerBall);
    for (const float x : {-1.0f, 1.0f}) world.addKinematic({x, 0, 0}, {kUnitBall});
    // Two visitors, each told of twice, would make four events. The first callback releases the
    // trigger, and the other three are dropped.
    world.onTrigger = [&](PhShape&, PhShape&) { trigger.core->release(); };
    world.run(1, 2);
    EXPECT_THAT(world.triggers, ElementsAre(kEnter));
    world.run();
    EXPECT_THAT(world.triggers, IsEmpty());
}

}  // namespace
}  // namespace ph
