// What the callbacks of a step see, and what becomes of the changes that they make.

#include "tests/physics/api/PhysicsTest.h"

namespace ph::test {
namespace {

// Both callbacks go to the listener of the base class. A test gets calls in the middle of a step
// from a modified box that rests on the ground, or from a trigger that a ball stays inside.
class InACallback : public PhysicsTest {
protected:
    InACallback() {
        scene->setUserContactModify(&listener);
        scene->setUserActorPairFiltering(&listener);
    }

    PhActor& addModifiedBox(const PhVec3& position) {
        PhActor& box = addBody(position, kUnitBox);
        // Without this flag on the actor, registering the listener with the scene is not enough to
        // have its contacts passed to onModify.
        box.raiseActorFlag(PhActorFlag::kContactModification);
        return box;
    }

    // With a radius of 50 around y = 100, a ball that starts at that height is inside from the
    // first step and brings one call per substep.
    void addTriggerAroundTheSky() { addStatic({0, 100, 0}, asTrigger(PhSphereShapeDesc(50))); }
};

TEST_F(InACallback, QueriesFindABodyWhereItsGettersSayItIs) {
    scene->setTiming(kDt, 2, PhTimeStepMethod::kFixed);
    addTriggerAroundTheSky();
    addModifiedBox({0, kRestHeight, 0});
    const PhActor& ball = addBody({0, 100, 0}, kUnitBall, {.linearVelocity = {60, 0, 0}});
    int checks = 0;
    const auto check = [&] {
        const PhVec3 position = ball.getGlobalPosition();
        // The ray starts 1 above the center and points down, so it meets the top of the ball after
        // 0.5. A query that still used the position of an earlier substep would miss the fast
        // ball.
        EXPECT_TRUE(scene->raycastAnyShape({position + kAxisY, -kAxisY}, 1));
        EXPECT_THAT(ball.getShapes()[0]->getWorldBounds().center(), IsNear(position));
        ++checks;
    };
    listener.onModify = check;
    listener.onTrigger = [&](auto&&...) { check(); };
    run(3, 2 * kDt);
    check();
    // Three runs of two substeps make 6. Each has 4 contacts of the box and 1 trigger call, and
    // the check after the runs is the last: 31 in all.
    EXPECT_EQ(checks, 6 * (4 + 1) + 1);
}

TEST_F(InACallback, SettingOnePartOfThePoseLeavesTheRestToTheStep) {
    scene->setGravity({});
    addTriggerAroundTheSky();
    // Ten steps last 0.2 s, so the ball left alone ends at x = 10 * 0.2 = 2 and at an angle of 5 *
    // 0.2 = 1. A changed part holds the value of the tenth call instead, -10 for the position or
    // -0.1 for the angle.
    const struct {
        std::function<void(PhActor&, float)> change;
        float x, angle;
    } cases[] = {
        {[](PhActor& a, float n) { a.setGlobalPosition({-n, 100, 0}); }, -10, 1},
        {[](PhActor& a, float n) { a.setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisY, -n / 100)); }, 2, -0.1f},
        {[](PhActor& a, float) { a.setCMassOffsetLocalPosition({}); }, 2, 1},
    };
    for (const auto& row : cases) {
        PhActor& ball = addBody({0, 100, 0}, kUnitBall, {.linearVelocity = {10, 0, 0}, .angularVelocity = {0, 5, 0}});
        float calls = 0;
        listener.onTrigger = [&](auto&&...) { row.change(ball, ++calls); };
        run(10);
        EXPECT_NEAR(ball.getGlobalPosition().x, row.x, 1e-4f);
        // For a turn about the y axis, the y of the quaternion is the sine of half the angle.
        EXPECT_NEAR(2 * std::asin(ball.getGlobalOrientationQuat().y), row.angle, 1e-4f);
        scene->releaseActor(ball);
    }
}

TEST_F(InACallback, ATeleportInTheMiddleOfTheStepHolds) {
    // This box is never moved by the test; its contacts are what brings the calls of onModify.
    addModifiedBox({0, kRestHeight, 0});
    const PhMat33 turned(PhQuat::fromAxisAngle(kAxisY, 1));
    PhActor& moving = addKinematic({10, 5, 0}, kUnitBox);
    PhActor& resting = addKinematic({20, 5, 0}, kUnitBox);
    PhActor& falling = addBody({30, 5, 0}, kUnitBox);
    for (PhActor* actor : {&moving, &resting, &falling}) {
        actor->setGlobalOrientation(turned);
        // The callback of the previous round refers to a target that no longer exists, so it is
        // replaced before the next step runs.
        listener.onModify = [] {};
        run(1);
        // The kinematic actor now has a move pending for the same step, and the teleport has to
        // win over it.
        if (actor == &moving) moving.moveGlobalPosition({11, 5, 0});
        if (actor == &resting) resting.wakeUp();
        const PhVec3 target = actor->getGlobalPosition() + PhVec3(7);
        listener.onModify = [&] { actor->setGlobalPosition(target); };
        run(1);
        EXPECT_THAT(actor->getGlobalPosition(), IsNear(target));
        EXPECT_THAT(actor->getGlobalOrientation(), IsNear(turned));
    }
}

TEST_F(InACallback, PuttingABodyToSleepEndsItsContactsAndNoOthers) {
    PhActor* boxes[] = {&addModifiedBox({0, kRestHeight, 0}), &addModifiedBox({5, kRestHeight, 0}),
                        &addModifiedBox({10, kRestHeight, 0})};
    for (PhActor* sleeper : boxes) {
        for (const bool wakesAgain : {false, true}) {
            // The sleeper of the round before may still be asleep, and its contacts would then be
            // missing from the count.
            for (PhActor* box : boxes) box->wakeUp();
            int calls = 0;
            listener.onModify = [&] {
                if (calls++ != 0) return;
                sleeper->putToSleep();
                if (wakesAgain) sleeper->wakeUp();
            };
            run(1);
            // The first call may have been for one of its own four contacts.
            EXPECT_THAT(calls, testing::AnyOf(8, 9));
            EXPECT_EQ(sleeper->isSleeping(), !wakesAgain);
        }
    }
}

TEST_F(InACallback, TheFilterIsAskedAnewAboutAnActorThatGainsAShape) {
    PhActor& box = addBody({0, kRestHeight, 0}, kUnitBox);
    box.raiseActorFlag(PhActorFlag::kFilterActorPairs);
    int calls = 0;
    listener.onFilter = [&] { ++calls; };
    run(3);
    EXPECT_EQ(calls, 1);

    PhSphereShapeDesc balloon(0.1f);
    // The new shape hangs 3 above the box and touches nothing, so the second call comes from the
    // change of the actor and not from a new contact.
    balloon.localPose.t = {0, 3, 0};
    box.createShape(balloon);
    run(3);
    EXPECT_EQ(calls, 2);
}

}  // namespace
}  // namespace ph::test
