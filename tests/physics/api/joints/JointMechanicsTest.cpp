/*
 * Measures how jointed bodies move and compares it with what mechanics predicts. A test builds a
 * machine round kPivot from descriptors, drives it with weight, forces, motors or springs, steps
 * the scene with run() and checks angles, places, speeds or energy against a formula worked out by
 * hand. Many use a hinge with both limits at zero as a weld, and many join light bodies to heavy
 * ones, which is hard for a solver that works step by step. Several cases often share one scene,
 * so a case clears its bodies away or stands apart from the others.
 */
#include "tests/physics/api/joints/JointFixture.h"
#include "tests/physics/support/Oscillation.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

// A door of 1 kg whose middle is 1 m from a hinge about z. It is side 0 and the world is side 1,
// so getAngle() grows as the door turns forwards about z. The hinge itself is left to the tests,
// which can change desc first.
class HingeTest : public JointTest {
protected:
    // Must be declared before desc, whose initialiser takes the door's address and works out the
    // anchor from its pose.
    PhActor& door = addBox({1, 0, 0});
    PhRevoluteJointDesc desc = describe<PhRevoluteJointDesc>(&door, nullptr);
};

// A pendulum's period is 2 pi sqrt(I / (m g L)). A box of 1 kg and 1 m that hangs 2 m below the
// pivot has I = 1/6 + 4 = 4.17. If the solver neglected the box's own 1/6, the period would be 2 %
// shorter, which is more than the tolerance admits.
TEST_F(JointTest, AHingePendulumSwingsWithItsPeriodAndGainsNoEnergy) {
    constexpr float kArm = 2;
    constexpr float kInertiaAboutPivot = 1.0f / 6 + kArm * kArm;
    const PhVec3 start = PhQuat::fromAxisAngle(kAxisZ, 0.1f).rotate({0, -kArm, 0});
    PhActor& bob = addBox(start);
    scene->createJoint(describe<PhRevoluteJointDesc>(&bob, nullptr));

    // Starts at the lowest possible value and follows the top of the swing. If it ever rose above
    // the starting height, the joint would have added energy.
    float highest = -kArm;
    const float period = measurePeriod(kDt, [&] {
        run(1);
        highest = std::max(highest, offsetOf(bob).y);
        return offsetOf(bob).x;
    });
    EXPECT_NEAR(period, 2 * kPi * std::sqrt(kInertiaAboutPivot / (kGravity * kArm)), 0.02f);
    EXPECT_LE(highest, start.y + 1e-3f);
}

// At the turning point a pendulum stands still for a moment, and a rule that looks at speed alone
// would put it to sleep there. It may fall asleep only if it hangs nearly straight, within about
// 0.011 rad, although it is let go at 0.02 rad or more. The default body is used, as a restless
// one never sleeps.
TEST_F(JointTest, ASwingIsNeverPutToSleepOutOfPlumb) {
    for (const float length : {0.5f, 1.0f, 2.0f, 4.0f}) {
        for (const float angle : {0.02f, 0.04f, 0.06f}) {
            PhActor& bob = addBody(kPivot + PhVec3(std::sin(angle), -std::cos(angle), 0) * length, kUnitBall);
            scene->createJoint(describe<PhSphericalJointDesc>(&bob, nullptr));
            // Ends as soon as the bob sleeps. If it is still awake after 500 steps, that is right
            // as well.
            for (int step = 0; step < 500 && !bob.isSleeping(); ++step) run(1);
            EXPECT_TRUE(!bob.isSleeping() || std::fabs(offsetOf(bob).x) < 0.011f * length) << length << ' ' << angle;
            scene->releaseActor(bob);
        }
    }
}

// A body that spins about its own middle does not travel, and at 0.02 rad/s it hardly seems to
// move at all. It must still be kept awake until the motor or the spring has finished its work.
TEST_F(JointTest, ABodyThatTurnsAboutItsMiddleIsNotPutToSleepOnItsWay) {
    constexpr float kSeconds = 10;
    // Returns the angle that the hinge has reached after 10 s. The anchor is given in world
    // coordinates and not as an offset from kPivot, so that the same test can be run on the
    // ground. With aside = 0 the ball's middle lies on the axis and only its spin shows that it
    // moves.
    const auto turnFor10s = [&](PhRevoluteJointDesc desc, const PhVec3& middle = kPivot, float aside = 0) {
        desc.actor[0] = &addBody(middle + kAxisX * aside, kUnitBall);
        DynJointDescAnchorFromWorld(desc, middle);
        DynJointDescAxisFromWorld(desc, kAxisY);
        auto& hinge = *scene->createJoint(desc)->as<PhRevoluteJoint>();
        run(static_cast<int>(kSeconds / kDt));
        const float angle = hinge.getAngle();
        scene->releaseActor(*desc.actor[0]);
        return angle;
    };
    for (const float speed : {0.02f, 0.1f}) {  // Such as a stage, or the second hand of a clock.
        PhRevoluteJointDesc desc;
        desc.motor = {.velTarget = speed, .maxForce = 10};
        desc.flags = PhRevoluteFlag::kMotor;
        // In 10 s the slower motor gets no farther than 0.2 rad. Falling asleep on the way would
        // leave the hinge clearly short of it, as the tolerance is 0.01.
        EXPECT_NEAR(turnFor10s(desc), speed * kSeconds, 0.01f);
        EXPECT_NEAR(turnFor10s(desc, kPivot, 0.3f), speed * kSeconds, 0.01f);
        // Here the ball also rolls or rubs on the ground, whose contact must not send it to sleep
        // either.
        EXPECT_NEAR(turnFor10s(desc, kAxisY * kRestHeight, 0.05f), speed * kSeconds, 0.01f) << "on the ground";
    }
    PhRevoluteJointDesc needle;
    // Damper over spring gives a time constant of about 1 s, so the needle creeps ever more slowly
    // towards its target of 1 rad. The slow last stretch is where it could be put to sleep too
    // soon.
    needle.spring = {.spring = 10, .damper = 10, .targetValue = 1};
    needle.flags = PhRevoluteFlag::kSpring;
    EXPECT_NEAR(turnFor10s(needle), 1, 0.03f);
}

// Ten cars from 200 to 2000 kg stand on a slope that is made by tilting gravity by 1 in 100. Four
// wheels with motors that aim at speed 0 act as brakes. The many joints and contacts must become
// quiet enough for all ten hulls to fall asleep within 250 steps.
TEST_F(JointTest, BrakedCarsOnAGentleSlopeFallAsleep) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    scene->setGravity({0, -kGravity, 0.01f * kGravity});
    int asleep = 0;
    for (float mass = 200; mass <= 2000; mass += 200) {
        // The car's size goes with its mass, from 0.1 to 1, while the wheels keep their 20 kg. In
        // the smallest car they weigh 80 kg together against a hull of 200.
        const float size = mass / 2000;  // Down to toys.
        // The hull's middle is at 0.9 and the axles 0.5 below it, which leaves 0.4, the radius of
        // a wheel, all times size: the cars start with their wheels on the ground. In x they stand
        // 10 m apart.
        const PhVec3 middle(mass / 20, 0.9f * size, 0);
        PhActor& hull = addBody(middle, PhBoxShapeDesc(PhVec3(1, 0.25f, 2) * size), {.mass = mass});
        for (PhVec3 corner :
             {PhVec3(1.3f, -0.5f, 1.3f), {-1.3f, -0.5f, 1.3f}, {1.3f, -0.5f, -1.3f}, {-1.3f, -0.5f, -1.3f}}) {
            corner *= size;
            PhRevoluteJointDesc axle;
            axle.actor = {&addBody(middle + corner, PhSphereShapeDesc(0.4f * size), {.mass = 20}), &hull};
            DynJointDescAnchorFromWorld(axle, middle + corner);
            DynJointDescAxisFromWorld(axle, kAxisX);
            // A motor with the target 0 is a brake. It may use an angular impulse of up to 60 per
            // step against the wheel's turning.
            axle.motor = {.velTarget = 0, .maxForce = 60};
            axle.flags = PhRevoluteFlag::kMotor;
            scene->createJoint(axle);
        }
        run(250);
        asleep += hull.isSleeping();
    }
    EXPECT_EQ(asleep, 10);
}

// Changes the limits of a running hinge and waits until the door rests at the lower one. The
// second pair has an upper limit of 3.5, beyond half a turn, which must not upset the lower one.
// The third has both ends at 0.3, so the door has to be lifted there from -1.
TEST_F(HingeTest, StopsAtLimitsThatMayChangeWhileItRuns) {
    auto& hinge = create<PhRevoluteJoint>(desc);
    // The door's weight turns it backwards about z.
    for (const auto& [low, high] : {std::pair{-0.4f, 1.0f}, {-1.0f, 3.5f}, {0.3f, 0.3f}}) {
        hinge.setLimits({{low}, {high}});
        run(100);
        EXPECT_NEAR(hinge.getAngle(), low, 0.01f);
        // Also compares the place of the door, which is 1 m from the axis, so that a wrong angle
        // cannot hide behind a wrong anchor.
        EXPECT_THAT(offsetOf(door), IsNear({std::cos(low), std::sin(low), 0}, 0.02f));
    }
    // Without flags the limits no longer hold, and the door falls from 0.3 past -0.5.
    hinge.setFlags({});
    run(30);
    EXPECT_LT(hinge.getAngle(), -0.5f);
}

// The door swings between a soft stop at -1 and a hard one at 1. It starts with 6 rad/s, comes
// back from the upper stop with -6, from the lower one with 3, and from the upper one again with
// -3.
TEST_F(HingeTest, BouncesOffItsLimitsByTheirRestitution) {
    scene->setGravity({});
    desc.limit = {{-1, 0.5f}, {1, 1}};
    desc.flags = PhRevoluteFlag::kLimit;
    scene->createJoint(desc);
    door.setAngularDamping(0);
    // The speed of 6 m/s at 1 m from the axis fits the spin of 6 rad/s. Were the two at odds, the
    // hinge would use up a part of the movement in the first step.
    door.setLinearVelocity(kAxisY * 6);
    door.setAngularVelocity(kAxisZ * 6);
    float former = 6;
    for (const float restitution : {1.0f, 0.5f, 1.0f}) {
        const float expected = -former * restitution;
        // The product stays negative as long as the door still turns the old way, so the loop ends
        // with the step of the bounce.
        for (int step = 0; step < 100 && door.getAngularVelocity().z * expected < 0; ++step) run(1);
        // The next bounce is judged by the speed that was really reached, so that small losses do
        // not add up over three bounces.
        former = door.getAngularVelocity().z;
        EXPECT_NEAR(former, expected, 0.3f);
        EXPECT_NEAR(door.getLinearVelocity().length(), std::fabs(former), 0.1f);
    }
}

// The hinge's angle is read within half a turn either way, so limits of 4 and more can never be
// reached. They must not be folded back into that range: -4 would become 2.28, and the door would
// be blocked. In one second at 1 rad/s it has to reach an angle of 1.
TEST_F(HingeTest, LimitsThatCanNeverBeReachedLeaveItFree) {
    scene->setGravity({});
    auto& hinge = create<PhRevoluteJoint>(desc);
    for (const float limit : {4.0f, 10.0f, kMaxFloat}) {
        hinge.setLimits({{-limit}, {limit}});
        putAtRest(door, kAxisX);
        door.setLinearVelocity(kAxisY);
        door.setAngularVelocity(kAxisZ);
        run(50);
        EXPECT_NEAR(hinge.getAngle(), 1, 0.03f) << limit;
    }
}

// A motor has a target speed, the largest angular impulse per step and, as a third value, the
// right to run faster than the target. The five stages follow one another on the same door, so
// each starts from the speed in which the one before has ended.
TEST_F(HingeTest, AMotorReachesItsSpeedAsFarAsItMay) {
    scene->setGravity({});
    auto& hinge = create<PhRevoluteJoint>(desc);
    // With the third value set, the door keeps its 2 although the target is 1, and its -1 although
    // the target is -0.5. The last motor is too weak to reach its target: against an inertia of
    // 1/6 + 1 = 7/6 its impulse adds 0.02 rad/s per step, which in 50 steps makes 1 and takes the
    // door from -1 to 0.
    const struct {
        PhMotorDesc motor;
        float speed;
    } stages[] = {
        {{2, 10}, 2}, {{1, 10, true}, 2}, {{-1, 10}, -1}, {{-0.5f, 10, true}, -1}, {{kMaxFloat, 0.02f * 7 / 6}, 0}};
    for (const auto& [motor, speed] : stages) {
        hinge.setMotor(motor);
        run(50);
        EXPECT_NEAR(hinge.getVelocity(), speed, 0.1f) << motor.velTarget;
        EXPECT_NEAR(door.getAngularVelocity().z, speed, 0.1f);
    }
}

// The range from 0.3 to 3.5 goes past half a turn, where the angle jumps from pi to -pi. The upper
// end is therefore read as 3.5 - 2 pi = -2.78. A strong motor pushes against both ends and must
// break through neither.
TEST_F(HingeTest, AMotorStopsAtItsLimitsHoweverStrongAndFastItIs) {
    desc.limit = {{0.3f}, {3.5f}};
    desc.flags = {PhRevoluteFlag::kLimit, PhRevoluteFlag::kMotor};
    auto& hinge = create<PhRevoluteJoint>(desc);
    // The door starts at 0, outside its range, and needs time to be brought to the lower limit
    // before the angles are checked step by step.
    run(100);
    for (const float force : {1.0f, 1e3f, kMaxFloat}) {
        // At 17 rad/s the door covers 0.34 rad in one step. A limit that took notice only after it
        // was passed would let it shoot far beyond, so the motor has to be slowed in the step
        // before.
        for (const auto& [speed, end] : {std::pair{5.0f, 3.5f - 2 * kPi}, {-17.0f, 0.3f}, {17.0f, 3.5f - 2 * kPi}}) {
            hinge.setMotor({speed, force});
            for (int step = 0; step < 100; ++step) {
                run(1);
                const float angle = hinge.getAngle();
                // Allowed is either side of the jump: above 0.25 or below -2.73. What lies between
                // is the forbidden part of the circle, with 0.05 rad of play at both ends.
                ASSERT_TRUE(angle > 0.25f || angle < 3.55f - 2 * kPi) << force << ' ' << speed << ' ' << angle;
            }
            EXPECT_NEAR(hinge.getAngle(), end, 0.01f) << force << ' ' << speed;
        }
    }
}

// The spring aims at 2.5 while the limit stops the door at 0.5, on either side. A spring that is
// solved apart from the limit would win as it gets stiffer, so the stiffness goes up to 1e7.
TEST_F(HingeTest, ASpringThatAimsPastALimitPressesAgainstItHoweverStiffItIs) {
    desc.limit = {{-0.5f}, {0.5f}};
    desc.flags = {PhRevoluteFlag::kLimit, PhRevoluteFlag::kSpring};
    auto& hinge = create<PhRevoluteJoint>(desc);
    for (const float stiffness : {15.0f, 1e5f, 1e7f}) {
        for (const float side : {-1.0f, 1.0f}) {
            hinge.setSpring({stiffness, 0.01f * stiffness, 2.5f * side});
            run(100);
            // After 100 steps of settling, 20 steps are checked one by one, because a single look
            // might miss a door that trembles about its limit.
            for (int step = 0; step < 20; ++step) {
                run(1);
                ASSERT_NEAR(hinge.getAngle(), 0.5f * side, 0.01f) << stiffness;
            }
        }
    }
}

// An arm of two or three short parts in which springs press each hinge against its upper limit.
// The cases vary the stiffness, how far the spring aims past the limit, the length of the step and
// the load at the end. All hinges must come to rest within 0.05 of the limit.
TEST_F(JointTest, TheSpringsOfAnArmPressItsPartsAgainstTheirLimits) {
    constexpr float kLimit = 0.5f;
    constexpr float kLength = 0.3f;
    for (const auto& [partCount, load, stiffness, excess, dt] : {std::tuple{3, 1.0f, 300.0f, 0.5f, 0.02f},
                                                                 {3, 1.0f, 1e4f, 0.5f, 0.02f},
                                                                 {3, 1.0f, 1e4f, 0.5f, 0.05f},
                                                                 {3, 1.0f, 1e4f, 0.01f, 0.02f},
                                                                 {2, 10.0f, 300.0f, 0.5f, 0.02f}}) {
        // The leading null stands for the world. The part before is then parts.back() for the
        // first hinge too, and the clean-up has to skip this entry.
        std::vector<PhActor*> parts{nullptr};
        std::vector<PhRevoluteJoint*> hinges;
        for (int i = 0; i < partCount; ++i) {
            const PhVec3 start = kAxisX * (kLength * static_cast<float>(i));
            // Parts of 0.26 m in a spacing of 0.3 m leave a gap round each hinge, so that
            // neighbours do not touch when the arm bends.
            PhActor& part = addBody(kPivot + start + kAxisX * (kLength / 2), PhBoxShapeDesc({0.13f, 0.03f, 0.03f}),
                                    {.mass = i + 1 < partCount ? 1 : load});
            auto desc = describe<PhRevoluteJointDesc>(&part, parts.back(), start);
            desc.limit = {{-kLimit}, {kLimit}};
            desc.flags = {PhRevoluteFlag::kLimit, PhRevoluteFlag::kSpring};
            hinges.push_back(&create<PhRevoluteJoint>(desc));
            parts.push_back(&part);
        }
        for (int step = 0; step < 200; ++step) {
            // A script may steer them in every step.
            const float target = kLimit + excess + 0.01f * static_cast<float>(step % 2);
            // Sets a slightly different target in each step, changing by 0.01. The joint must not
            // lose on this occasion what the solver has learnt about the load, or the arm would
            // sag.
            for (PhRevoluteJoint* hinge : hinges) hinge->setSpring({stiffness, 0.01f * stiffness, target});
            run(1, dt);
        }
        for (const PhRevoluteJoint* hinge : hinges) EXPECT_NEAR(hinge->getAngle(), kLimit, 0.05f) << stiffness;
        for (PhActor* part : std::span(parts).subspan(1)) scene->releaseActor(*part);
    }
}

// A weld and a hinge meet in a small hub of 1 kg, and an arm of 50 kg hangs from it. The solver
// has to pass the spring's torque through this light body to the heavy one, up and down, and stop
// at the limit.
TEST_F(JointTest, ASpringThatAimsPastItsLimitLiftsAHeavyArmOnASmallHub) {
    constexpr float kLimit = 0.8f;
    PhActor& hub = addBody(kPivot, PhBoxShapeDesc({0.1f, 0.1f, 0.1f}), {.mass = 1});
    PhActor& arm = addBody(kPivot + kAxisX * 1.1f, PhBoxShapeDesc({1, 0.1f, 0.1f}), {.mass = 50});
    create<PhFixedJoint>(describe<PhFixedJointDesc>(&arm, &hub, kAxisX * 0.1f));
    auto desc = describe<PhRevoluteJointDesc>(&hub, nullptr, {});
    desc.limit = {{-kLimit}, {kLimit}};
    desc.flags = {PhRevoluteFlag::kLimit, PhRevoluteFlag::kSpring};
    auto& hinge = create<PhRevoluteJoint>(desc);
    for (const float excess : {0.03f, 0.3f, 1.0f}) {
        for (const float side : {-1.0f, 1.0f}) {
            // At 0.8 rad the arm's weight asks for about 50 * 1.1 * 0.7 * g = 380 N m. Aiming 0.03
            // past the limit, the spring gives no more than 1e4 * 0.03 = 300 there, so the arm
            // stays a few hundredths short, which the tolerance of 0.06 admits. The larger aims
            // press it home.
            hinge.setSpring({1e4f, 1e3f, (kLimit + excess) * side});
            run(150, 0.02f);
            EXPECT_NEAR(hinge.getAngle(), kLimit * side, 0.06f) << excess;
        }
    }
}

// Under the weight of three parts the hinges sag below the angle at which their springs aim, so a
// limit at exactly that angle is not touched. The arm must then hang as it does with a limit at
// twice the angle, to within 1e-5.
TEST_F(JointTest, ALimitWhereASpringAimsLeavesItAlone) {
    constexpr float kTarget = 0.5f;
    constexpr float kLength = 0.3f;
    // Builds the arm with the given upper limit, lets it settle and returns how far the last hinge
    // stays below its target. It removes the parts again, so that both calls start from the same
    // state.
    const auto sagWith = [&](float limit) {
        std::vector<PhActor*> parts{nullptr};
        PhRevoluteJoint* hinge = nullptr;
        for (const float start : {0.0f, kLength, 2 * kLength}) {
            PhActor& part =
                addBody(kPivot + kAxisX * (start + kLength / 2), PhBoxShapeDesc({0.13f, 0.03f, 0.03f}), {.mass = 1});
            auto desc = describe<PhRevoluteJointDesc>(&part, parts.back(), kAxisX * start);
            desc.limit = {{-1.5f}, {limit}};
            desc.flags = {PhRevoluteFlag::kLimit, PhRevoluteFlag::kSpring};
            desc.spring = {300, 30, kTarget};
            hinge = &create<PhRevoluteJoint>(desc);
            parts.push_back(&part);
        }
        run(50, 0.02f);
        const float sag = kTarget - hinge->getAngle();
        for (PhActor* part : std::span(parts).subspan(1)) scene->releaseActor(*part);
        return sag;
    };
    EXPECT_NEAR(sagWith(kTarget), sagWith(2 * kTarget), 1e-5f);
}

// While both flags are set, the motor turns the door and the spring waits. The motor makes 1 rad/s
// and runs for 2.8 s, so the door gets beyond 2.5. Then the spring takes over with its target at
// -3.
TEST_F(HingeTest, ASpringTakesOverFromTheMotorAndGoesTheShortWay) {
    scene->setGravity({});
    desc.spring = {50, 10, -3};
    desc.motor = {1, 10};
    desc.flags = {PhRevoluteFlag::kMotor, PhRevoluteFlag::kSpring};
    auto& hinge = create<PhRevoluteJoint>(desc);
    run(140);
    ASSERT_GT(hinge.getAngle(), 2.5f);

    hinge.setFlags(PhRevoluteFlag::kSpring);
    // From about 2.8, the target of -3 lies 0.5 rad ahead across the jump at pi, but almost 6 rad
    // away by the long way back. Staying above 2.5 in size in all steps shows that the short way
    // is taken.
    for (int step = 0; step < 200; ++step) {
        run(1);
        ASSERT_GT(std::fabs(hinge.getAngle()), 2.5f);
    }
    EXPECT_NEAR(hinge.getAngle(), -3, 0.01f);
}

// Both drives are strong enough to hold the door level, and the flag picks the one at work. Once
// the flags are empty, no impulse of theirs may stay behind: the door has to swing down and past
// the bottom within 50 steps.
TEST_F(HingeTest, AMotorAndASpringThatAreSwitchedOffLetGo) {
    for (const PhRevoluteFlag drive : {PhRevoluteFlag::kMotor, PhRevoluteFlag::kSpring}) {
        desc.spring = {1000, 100, 0};
        desc.motor = {0, 1000};
        desc.flags = drive;
        auto& hinge = create<PhRevoluteJoint>(desc);
        run(10);
        EXPECT_NEAR(hinge.getAngle(), 0, 0.02f);
        hinge.setFlags({});
        run(50);
        EXPECT_LT(hinge.getAngle(), -kPi / 2);
        // The second drive needs a new hinge and the door back at its starting place, without the
        // speed of its fall.
        scene->releaseJoint(hinge);
        putAtRest(door, kAxisX);
    }
}

// A spring carries an arm with a loose crate on it. The sag is the torque divided by the stiffness
// that is effective, and it must come out the same for steps of 0.01, 0.033 and 0.05 s.
TEST_F(JointTest, ASpringBearsWhatLiesOnItsArmWhateverTheStep) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    constexpr float kStiffness = 1000;
    for (const float dt : {0.01f, 0.033f, 0.05f}) {
        PhActor& arm = addBody(kPivot + kAxisX, PhBoxShapeDesc({1, 0.1f, 0.2f}));
        // Half of the arm's thickness and half of the crate make 0.1 + 0.25 = 0.35, so the crate
        // starts just touching the arm.
        PhActor& load = addBody(kPivot + PhVec3(1.5f, 0.35f, 0), PhBoxShapeDesc(PhVec3(0.25f)), {.mass = 10});
        auto desc = describe<PhRevoluteJointDesc>(&arm, nullptr);
        desc.spring = {kStiffness, 0.3f * kStiffness};
        desc.flags = PhRevoluteFlag::kSpring;
        auto& hinge = create<PhRevoluteJoint>(desc);
        run(300, dt);
        // Taken from where the bodies really are, as the crate moves a little when the arm sags.
        // At the start it is g * (10 * 1.5 + 1) = 16 g, about 157 N m.
        const float torque = kGravity * (10 * offsetOf(load).x + offsetOf(arm).x);
        // A step takes back 0.7 of the deviation, so the spring works like one of 700 N m per rad.
        // With 157 N m the arm hangs at about -0.22 rad.
        EXPECT_NEAR(hinge.getAngle(), -torque / (0.7f * kStiffness), 0.01f) << dt;
        scene->releaseActor(load);
        scene->releaseActor(arm);
    }
}

// Three parts in a row are held out by springs of up to 1e6 N m per rad. Neither a sag nor a
// tremor may be left: the end stays within 5 cm of its height and slower than 0.1 m/s.
TEST_F(JointTest, StiffSpringsHoldOutAnArmOfSeveralPartsWithoutShakingIt) {
    PhVec3 shoulder;
    for (const float stiffness : {1e4f, 1e5f, 1e6f}) {
        PhActor* tip = nullptr;
        for (const float x : {0.0f, 1.0f, 2.0f}) {
            PhActor& part = addBody(kPivot + shoulder + kAxisX * (x + 0.5f), PhBoxShapeDesc({0.45f, 0.1f, 0.1f}));
            auto desc = describe<PhRevoluteJointDesc>(&part, tip, shoulder + kAxisX * x);
            desc.spring = {stiffness, 0.01f * stiffness};
            desc.flags = PhRevoluteFlag::kSpring;
            scene->createJoint(desc);
            tip = &part;
        }
        run(200);
        EXPECT_NEAR(offsetOf(*tip).y, 0, 0.05f) << stiffness;
        EXPECT_LT(tip->getLinearVelocity().length(), 0.1f) << stiffness;
        // The arms are not released, so the next one is built 1 m beside the last.
        shoulder += kAxisZ;
    }
}

// An arm of 1 kg carries up to 50 kg at its end, at first on the hinge's lower limit and then on
// its motor. Which of the two joints is made first decides the order in which the solver meets
// them, and it must make no difference.
TEST_F(JointTest, ALightArmOnAHingeHoldsAndLiftsAHeavyLoad) {
    for (const float mass : {1.0f, 10.0f, 50.0f}) {
        for (const bool hingeIsFirst : {true, false}) {
            SCOPED_TRACE(testing::Message() << mass << hingeIsFirst);
            PhActor& arm = addBody(kPivot + kAxisX, PhBoxShapeDesc({1, 0.05f, 0.05f}));
            PhActor& load = addBody(kPivot + PhVec3(2, -0.5f, 0), PhBoxShapeDesc(PhVec3(0.2f)), {.mass = mass});
            auto desc = describe<PhRevoluteJointDesc>(&arm, nullptr);
            desc.limit = {{0}, {1}};
            desc.flags = PhRevoluteFlag::kLimit;
            const auto rope = describe<PhRevoluteJointDesc>(&arm, &load, kAxisX * 2);
            if (!hingeIsFirst) scene->createJoint(rope);
            auto& hinge = create<PhRevoluteJoint>(desc);
            if (hingeIsFirst) scene->createJoint(rope);
            run(100);
            EXPECT_NEAR(hinge.getAngle(), 0, 0.01f);

            // A load that weighs half as much as the motor lifts takes 0.1 s to get up to its speed.
            const float torque = (2 * mass + 1) * kGravity;
            // The motor may use twice the torque of the weight, so one half is left for speeding
            // up. For a heavy load that gives about g / 2 rad/s^2, and the 0.5 rad/s are reached
            // after 0.1 s. In this time the arm covers 0.025 rad instead of 0.05, so after one
            // second it stands at 0.5 - 0.025 = 0.475.
            hinge.setMotor({0.5f, 2 * torque * kDt});
            run(50);
            EXPECT_NEAR(hinge.getAngle(), 0.475f, 0.03f);
            scene->releaseActor(load);
            scene->releaseActor(arm);
        }
    }
}

// Eight cabins of 1 kg hang at 5 m from a hub of 1 kg. A torque on the hub has to move them all as
// if the wheel were one body with the inertia 8 * 25 = 200.
TEST_F(JointTest, ABigWheelWithALightHubHoldsItsCabinsAndTurnsAsTheyWeigh) {
    constexpr int kCabins = 8;
    constexpr float kRadius = 5;
    constexpr float kTorque = 20;
    constexpr float kSeconds = 5;
    // Torque times time over inertia: 20 * 5 / 200 = 0.5 rad/s. The cabins can turn freely in
    // their joints, so their own spin does not enter, and the hub's 1/6 is left out as too small
    // to matter.
    constexpr float kSpeed = kTorque * kSeconds / (kCabins * kRadius * kRadius);
    scene->setGravity({});
    for (const bool hasBalls : {false, true}) {
        // The first wheel stays in the scene, so the second stands 10 m behind it.
        const PhVec3 middle = kAxisZ * (hasBalls ? 10 : 0);
        PhActor& hub = addBox(middle, {});
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&hub, nullptr, middle));
        std::vector<PhActor*> cabins;
        for (int i = 0; i < kCabins; ++i) {
            const PhVec3 hook = middle + PhQuat::fromAxisAngle(kAxisZ, 2 * kPi * i / kCabins).rotate({kRadius, 0, 0});
            cabins.push_back(&addBox(hook, {}));
            if (hasBalls) {
                // The hub as side 1 and the anchor in the middle of the cabin. Ball joints let the
                // cabins turn about all axes, while hinges hold them in the plane of the wheel;
                // the wheel must speed up alike with both.
                scene->createJoint(describe<PhSphericalJointDesc>(cabins.back(), &hub, hook));
            } else {
                scene->createJoint(describe<PhRevoluteJointDesc>(cabins.back(), &hub, hook));
            }
        }
        for (int step = 0; step < kSeconds / kDt; ++step) {
            hub.addTorque({0, 0, kTorque});
            run(1);
        }
        EXPECT_NEAR(hub.getAngularVelocity().z, kSpeed, 0.06f * kSpeed) << hasBalls;
        // The cabins must also stay on their circle, to 1 cm, although the light hub has to hold
        // back all of them.
        for (const PhActor* cabin : cabins) EXPECT_NEAR(distance(offsetOf(*cabin), middle), kRadius, 0.01f) << hasBalls;
    }
}

// A motor turns a hub of 1 kg with four blades, each as heavy as the hub and much longer. The
// blades are either rigid or may flap by 0.2 rad, and the steps are long or short. The speed must
// settle at the motor's target in all cases.
TEST_F(JointTest, AFanWithALightHubHoldsItsBladesAndTurnsAsItsMotorSays) {
    constexpr int kBlades = 4;
    constexpr float kSpeed = 2;
    const PhBoxShapeDesc bar({2, 0.1f, 0.1f});
    for (const float dt : {0.02f, 1 / 144.0f}) {
        for (const bool mayFlap : {false, true}) {
            SCOPED_TRACE(testing::Message() << dt << ' ' << mayFlap);
            PhActor& hub = addBody(kPivot, PhBoxShapeDesc({0.3f, 0.3f, 0.3f}), {});
            create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&hub, nullptr, {}, kAxisY)).setMotor({kSpeed, 100});
            std::vector<PhActor*> blades;
            for (int i = 0; i < kBlades; ++i) {
                // The direction of this blade. It also turns the blade's own frame, its root and
                // the axis of its hinge, so that the four are copies of one another.
                const PhQuat turn = PhQuat::fromAxisAngle(kAxisY, 2 * kPi * i / kBlades);
                blades.push_back(&addBody(kPivot + turn.rotate(kAxisX * 2.3f), bar, {}));
                blades.back()->setGlobalOrientationQuat(turn);
                // The root lies on the hub's edge, 0.3 from the axis. The axis of a flapping blade
                // points sideways, so that the tip moves up and down. Otherwise the hinge is
                // upright and its limits of 0 and 0 make it a weld.
                const auto root = describe<PhRevoluteJointDesc>(blades.back(), &hub, turn.rotate(kAxisX * 0.3f),
                                                                mayFlap ? turn.rotate(kAxisZ) : kAxisY);
                create<PhRevoluteJoint>(root).setLimits({{mayFlap ? -0.2f : 0}, {mayFlap ? 0.2f : 0}});
            }
            run(1000, dt);
            EXPECT_NEAR(hub.getAngularVelocity().y, kSpeed, 0.1f);
            for (PhActor* blade : blades) {
                // The middle of a blade runs on a circle of 2.3 m, which at 2 rad/s makes 4.6 m/s.
                EXPECT_NEAR(blade->getLinearVelocity().length(), 2.3f * kSpeed, 0.2f);
                scene->releaseActor(*blade);
            }
            scene->releaseActor(hub);
        }
    }
}

// A floor of 100 kg and 4 m width sits on a hub of 1 kg and 0.3 m. The motor acts on the hub
// alone, and the weld must pass its torque on to a far larger inertia. In the second case the hub
// is built in askew by 0.8 rad, so its own axes do not agree with those of the hinge.
TEST_F(JointTest, ACarouselOnASmallHubTurnsAsItsMotorSays) {
    constexpr float kSpeed = 2;
    for (const float skew : {0.0f, 0.8f}) {
        PhActor& hub = addBody(kPivot, PhBoxShapeDesc(PhVec3(0.15f)), {});
        hub.setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisX, skew));
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&hub, nullptr, {}, kAxisY)).setMotor({kSpeed, 1000});
        PhActor& floor = addBody(kPivot + kAxisY * 0.5f, PhBoxShapeDesc({2, 0.1f, 2}), {.mass = 100});
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&floor, &hub)).setLimits({{0}, {0}});
        run(500);
        EXPECT_NEAR(floor.getAngularVelocity().y, kSpeed, 0.1f) << skew;
        scene->releaseActor(floor);
        scene->releaseActor(hub);
    }
}

// Four loads are welded to the same side of a small hub that hangs on a hinge, so all of their
// weight twists the hub. They swing down as one piece and must neither come off nor gather speed.
TEST_F(JointTest, ALightHubHoldsWhatIsWeldedToItsOneSide) {
    PhActor& hub = addBody(kPivot, PhBoxShapeDesc(PhVec3(0.25f)), {});
    scene->createJoint(describe<PhRevoluteJointDesc>(&hub, nullptr));
    std::vector<PhActor*> loads;
    for (const float place : {0.0f, 1.0f, 2.0f, 3.0f}) {
        const PhVec3 offset(3, 0.2f * place, 0.3f * place);
        loads.push_back(&addBody(kPivot + offset, PhBoxShapeDesc(PhVec3(0.1f)), {}));
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(loads.back(), &hub, offset)).setLimits({{0}, {0}});
    }
    // The distance of the outermost load from the axis point, sqrt(9 + 0.36 + 0.81) = 3.19 m. A
    // rigid machine keeps it whatever its angle.
    const float reach = offsetOf(*loads.back()).length();
    for (int step = 0; step < 500; ++step) {
        run(1);
        ASSERT_NEAR(offsetOf(*loads.back()).length(), reach, 0.05f);
        // A point that falls by the full reach gets sqrt(2 g reach). The bound has twice that
        // energy, so it lets errors of the solver pass but not a machine that is shaking itself
        // apart.
        ASSERT_LT(loads.back()->getLinearVelocity().length(), std::sqrt(4 * kGravity * reach));
    }
}

// Four loads of 100 kg hang from the end of an arm of 1 kg, once on hinges and once welded. They
// sit side by side along z and all on one side of the arm's middle plane, so they also try to
// twist it.
TEST_F(JointTest, ALightArmHoldsSeveralHeavyLoadsAtItsEnd) {
    constexpr float kDrop = 0.4f;
    for (const bool isWelded : {false, true}) {
        PhActor& arm = addBody(kPivot + kAxisX * 1.5f, PhBoxShapeDesc({1.5f, 0.1f, 0.1f}), {});
        scene->createJoint(describe<PhRevoluteJointDesc>(&arm, nullptr));
        std::vector<PhActor*> loads;
        for (int i = 0; i < 4; ++i) {
            const PhVec3 hook = kAxisX * 3 + kAxisZ * (0.4f * i);
            loads.push_back(&addBody(kPivot + hook - kAxisY * kDrop, PhBoxShapeDesc(PhVec3(0.15f)), {.mass = 100}));
            auto& joint = create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(loads.back(), &arm, hook));
            if (isWelded) joint.setLimits({{0}, {0}});
        }
        for (int step = 0; step < 500; ++step) {
            run(1);
            // The loads fall by 3 m with the arm and by their drop of 0.4 m at most. The free fall
            // from that height sets the speed, with 30 % on top for the play between the loads.
            ASSERT_LT(loads.back()->getLinearVelocity().length(), 1.3f * std::sqrt(2 * kGravity * (3 + kDrop)));
        }
        for (PhActor* load : loads) scene->releaseActor(*load);
        scene->releaseActor(arm);
    }
}

// Lift acts on the balloon alone, and the gondola of 1 kg has to pass it on to 400 kg. At first
// the lift just balances the weight and nothing may move; then it is greater by 1 m/s^2 times the
// mass.
TEST_F(JointTest, ABalloonHoldsTheHeavyPartsOfALightGondolaAndBearsThemAsItPulls) {
    constexpr float kMass = 1 + 10 + 4 * 100;
    PhActor& gondola = addBox({}, {});
    PhActor& balloon = addBox(kAxisY * 3, {.mass = 10});
    std::vector<PhActor*> parts{&balloon};
    for (const PhVec3& side : {kAxisX, -kAxisX, kAxisZ, -kAxisZ}) parts.push_back(&addBox(side * 2, {.mass = 100}));
    for (PhActor* part : parts) {
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(part, &gondola)).setLimits({{0}, {0}});
    }
    for (const float climb : {0.0f, 1.0f}) {
        for (int step = 0; step < 5 / kDt; ++step) {
            // Balances the weight of all 411 kg and adds what the climb needs. It is given again
            // before each step.
            balloon.addForce(kAxisY * (kMass * (kGravity + climb)));
            run(1);
        }
        // After 5 s of balance the speed is still 0, and after 5 s more at 1 m/s^2 it is 5 m/s,
        // for each part alike.
        for (const PhActor* part : parts) EXPECT_THAT(part->getLinearVelocity(), IsNear(kAxisY * (5 * climb), 0.25f));
    }
}

// Three parts of 100 kg are welded to two sides of a core of 1 kg, so the common centre of mass
// lies far outside the core. Falling must not turn the machine, a kick on the core must move the
// whole mass, and without outside forces the spin may not grow.
TEST_F(JointTest, HeavyPartsOnOneSideOfALightCoreFallWithoutTurningAndTakeAKickAsTheyWeigh) {
    constexpr float kMass = 1 + 3 * 100;
    PhActor& core = addBox({}, {});
    std::vector<PhActor*> parts;
    for (const PhVec3& side : {kAxisX, kAxisZ, kAxisX + kAxisZ}) {
        parts.push_back(&addBox(side * 2, {.mass = 100}));
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(parts.back(), &core)).setLimits({{0}, {0}});
    }
    run(50);
    EXPECT_LT(core.getAngularVelocity().length(), 0.1f);
    // The speed of the centre of mass, from the sum of all momenta. The core's own mass is 1, so
    // its velocity can stand for its momentum.
    const auto findSpeed = [&] {
        PhVec3 momentum = core.getLinearVelocity();
        for (const PhActor* part : parts) momentum += part->getLinearVelocity() * part->getMass();
        return momentum / kMass;
    };
    EXPECT_THAT(findSpeed(), IsNear(kAxisY * -kGravity, 0.05f));
    // The impulse is 5 m/s times the total mass of 301 kg. All of it goes into the core, which
    // alone would fly off at 1505 m/s, so the welds have to spread it within the one step that
    // follows.
    core.addForce(kAxisX * (5 * kMass), PhForceMode::kImpulse);
    run(1);
    EXPECT_NEAR(findSpeed().x, 5, 0.3f);

    // Thrown in space, it spins on, or tumbles without gaining speed.
    scene->setGravity({});
    // Has to be read before the core is added to the list, as parts.back() is still the part at
    // the far corner here.
    const PhVec3 middle = parts.back()->getGlobalPosition();
    parts.push_back(&core);
    const auto spinFor500Steps = [&](const PhVec3& spin) {
        for (PhActor* part : parts) {
            part->setAngularDamping(0);
            part->setAngularVelocity(spin);
            // Gives the parts the velocities of one rigid body that turns about middle while it
            // flies along x, so that the welds have nothing to correct at the start. Damping is
            // off because the spin is to last.
            part->setLinearVelocity(kAxisX * 10 + cross(spin, part->getGlobalPosition() - middle));
        }
        run(500);
        return core.getAngularVelocity();
    };
    // The parts all lie in one plane, and y is the axis at right angles to it, about which a body
    // spins on steadily. The x axis is not such an axis, so there the machine tumbles, and just
    // the size of its spin is limited.
    EXPECT_THAT(spinFor500Steps(kAxisY * 2), IsNear(kAxisY * 2, 0.3f));
    EXPECT_LT(spinFor500Steps(kAxisX * 5).length(), 5.5f);
}

// The bodies may not move along z, as in a game that is played in a plane, although one part sits
// a little outside it. The machine first falls asleep, then gets a kick on its light core, which
// must wake all of it and push it as its 301 kg demand.
TEST_F(JointTest, ASleepingMachineOfAFlatGameTakesAKickOnItsLightCoreAndFallsAsItWeighs) {
    constexpr float kMass = 1 + 3 * 100;
    PhActor& core = addBox({}, {});
    std::vector<PhActor*> parts{&core};
    for (const PhVec3& side : {kAxisX, kAxisY, PhVec3(1, 1, 0.1f)}) {
        parts.push_back(&addBox(side * 2, {.mass = 100}));
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(parts.back(), &core)).setLimits({{0}, {0}});
    }
    for (PhActor* part : parts) {
        part->raiseBodyFlag(PhBodyFlag::kFrozenPositionZ);
        // A tiny common drift, slow enough for the machine to fall asleep without gravity.
        part->setLinearVelocity(kAxisY * 1e-3f);
    }
    const auto findSpeed = [&] {
        PhVec3 momentum;
        for (const PhActor* part : parts) momentum += part->getLinearVelocity() * part->getMass();
        return momentum / kMass;
    };
    scene->setGravity({});
    run(100);
    ASSERT_TRUE(core.isSleeping());
    core.addForce(kAxisX * (5 * kMass), PhForceMode::kImpulse);
    run(1);
    EXPECT_NEAR(findSpeed().x, 5, 0.3f);

    scene->setGravity(kAxisY * -kGravity);
    // Compares with the speed before gravity, because the machine still flies from the kick. One
    // second of falling must add -g.
    const float formerSpeed = findSpeed().y;
    run(50);
    EXPECT_NEAR(findSpeed().y - formerSpeed, -kGravity, 0.1f);
}

// Seven bodies get the same impulse, as in a blast, although the core weighs 1 kg and the others
// 9. Afterwards the whole must fly with the common speed of 5 m/s. Then it runs into a wall and
// must not spring back with more than a quarter of that.
TEST_F(JointTest, AMachineWithALightCoreFliesOffFromABlastAsItWeighsAndHardlyBouncesOffAWall) {
    constexpr int kParts = 6;
    constexpr float kHeavy = 9;
    constexpr float kMass = 1 + kParts * kHeavy;
    constexpr float kSpeed = 5;
    scene->setGravity({});
    PhActor& core = addBox({}, {});
    std::vector<PhActor*> parts{&core};
    for (int i = 0; i < kParts; ++i) {
        const PhVec3 side = PhQuat::fromAxisAngle(kAxisX, 2 * kPi / kParts * i).rotate(kAxisY);
        parts.push_back(&addBody(kPivot + side * 1.1f, PhBoxShapeDesc(PhVec3(0.25f)), {.mass = kHeavy}));
        const auto weld = describe<PhRevoluteJointDesc>(parts.back(), &core, side * 0.5f, kAxisX);
        create<PhRevoluteJoint>(weld).setLimits({{0}, {0}});
    }
    const auto findSpeed = [&] {
        float momentum = 0;
        for (const PhActor* part : parts) momentum += part->getLinearVelocity().x * part->getMass();
        return momentum / kMass;
    };
    for (PhActor* part : parts) {
        // One seventh of 5 m/s * 55 kg, about 39 kg m/s for each body. Left alone, the core would
        // go at 39 m/s and a heavy part at 4.4, so the welds have to even this out.
        part->addForce(kAxisX * (kSpeed * kMass / static_cast<float>(parts.size())), PhForceMode::kImpulse);
    }
    run(10);
    EXPECT_NEAR(findSpeed(), kSpeed, 0.1f);
    // The wall is put up only after the flight has been measured. Its near side lies at x = 2.5,
    // which the machine reaches well within the 50 steps.
    addStatic(kPivot + kAxisX * 3, PhBoxShapeDesc({0.5f, 5, 5}));
    run(50);
    EXPECT_NEAR(findSpeed(), 0, 0.25f * kSpeed);
}

// Five crates are welded into a pillar and dropped on the ground at three tilts. The blow runs
// through four welds, and what the solver leaves over shows as a hop. The mean of the greatest
// upward speeds must stay below 1.7 m/s.
TEST_F(JointTest, APillarOfWeldedCratesHopsLittleWhereItFalls) {
    constexpr float kEdge = 0.5f;
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    float rise = 0;
    for (const float tilt : {0.15f, 0.3f, 0.45f}) {
        const PhQuat turn = PhQuat::fromAxisAngle(kAxisZ, tilt);
        std::vector<PhActor*> crates;
        for (float height = 0; height < 5 * kEdge; height += kEdge) {
            // Here positions are given from the ground and not from kPivot. The tilt also shifts
            // the pillar in z, by 7.5 m from one case to the next, because the earlier pillars
            // stay where they fell.
            const PhVec3 place = PhVec3(0, 4.5f, 50 * tilt) + turn.rotate(kAxisY * height);
            PhActor& crate = addBody(place, PhBoxShapeDesc(PhVec3(kEdge / 2)), {.mass = 1});
            crate.setGlobalOrientationQuat(turn);
            if (!crates.empty()) {
                // describe() adds kPivot to the offset, so it is taken off first. The weld lies in
                // the middle of the upper crate.
                const auto weld = describe<PhRevoluteJointDesc>(&crate, crates.back(), place - kPivot, kAxisX);
                create<PhRevoluteJoint>(weld).setLimits({{0}, {0}});
            }
            crates.push_back(&crate);
        }
        float fastest = 0;
        for (int step = 0; step < 100; ++step) {
            run(1);
            float speed = 0;
            for (const PhActor* crate : crates) speed += crate->getLinearVelocity().y;
            fastest = std::max(fastest, speed / static_cast<float>(crates.size()));
        }
        // One third for each tilt, which adds up to the mean of the three cases.
        rise += fastest / 3;
    }
    EXPECT_LT(rise, 1.7f);
}

// A torque alone cannot move a centre of mass. A strong one on a part of 1 kg spins up a machine
// of 302 kg, and the errors made in the many welds must not add up to a push: a momentum of 10 is
// a drift of about 3 cm/s.
TEST_F(JointTest, ATorqueOnALightPartDoesNotDriveItsHeavyMachineAway) {
    scene->setGravity({});
    // The allowed spin is raised for all parts, so that the cap on angular velocity does not
    // interfere with a torque of 2000.
    PhActor& core = addBox({}, {.maxAngularVelocity = 150});
    std::vector<PhActor*> parts;
    for (const auto& [side, mass] :
         {std::pair{kAxisX, 100.0f}, {kAxisZ, 100.0f}, {kAxisX + kAxisZ, 100.0f}, {-kAxisX, 1.0f}}) {
        parts.push_back(&addBox(side * 2, {.mass = mass, .maxAngularVelocity = 150}));
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(parts.back(), &core)).setLimits({{0}, {0}});
    }
    for (int step = 0; step < 50; ++step) {
        parts.back()->addTorque(kAxisY * 2000);
        run(1);
    }
    PhVec3 momentum = core.getLinearVelocity();
    for (const PhActor* part : parts) momentum += part->getLinearVelocity() * part->getMass();
    EXPECT_LT(momentum.length(), 10);
}

// A table that stands on the ground, made of a top of 1 kg, four welded legs and a loose crate of
// 300 kg. The tests choose the mass of the legs and have to call addTable() first, since the
// pointers are empty until then.
class TableTest : public JointTest {
protected:
    static constexpr float kFriction = 0.4f;
    static constexpr float kCrateMass = 300;

    /// With a top of 1 kg and a crate on it.
    void addTable(float legMass) {
        // Sets the friction before the bodies are there. The sliding test works with the same
        // number to predict the speed.
        scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = kFriction, .staticFriction = kFriction});
        top = &addBody({0, 1.05f, 0}, PhBoxShapeDesc({1, 0.05f, 0.6f}), {});
        // The legs reach from the ground to 1 m, where the top begins with its half thickness of
        // 0.05 below 1.05. A weld sits at the upper end of its leg, and kPivot is taken off
        // because describe() adds it.
        for (const PhVec3& foot : {PhVec3(-0.9f, 0, -0.5f), {0.9f, 0, -0.5f}, {-0.9f, 0, 0.5f}, {0.9f, 0, 0.5f}}) {
            legs.push_back(&addBody(foot + kAxisY * 0.5f, PhBoxShapeDesc({0.05f, 0.5f, 0.05f}), {.mass = legMass}));
            const auto weld = describe<PhRevoluteJointDesc>(legs.back(), top, foot + kAxisY - kPivot, kAxisY);
            create<PhRevoluteJoint>(weld).setLimits({{0}, {0}});
        }
        // Stands 0.3 m off the middle, so the legs are loaded unequally, and starts 5 cm above the
        // top, on which it drops.
        crate = &addBody({0.3f, 1.4f, 0}, PhBoxShapeDesc(PhVec3(0.25f)), {.mass = kCrateMass});
    }

    PhActor* top = nullptr;
    std::vector<PhActor*> legs;
    PhActor* crate = nullptr;
};

// The legs are pushed with 1.25 times the friction of all that stands on them. What remains is a
// quarter of the friction, so the table speeds up with 0.25 * 0.4 * g, about 1 m/s^2. That is only
// right if the friction at the feet counts the weight of the crate too.
TEST_F(TableTest, WithHeavyLegsItSlidesAsTheyAndItsCrateWeigh) {
    constexpr float kLegMass = 100;
    constexpr float kWeight = (1 + 4 * kLegMass + kCrateMass) * kGravity;
    constexpr float kPush = 1.25f;
    addTable(kLegMass);
    run(50);
    for (int step = 0; step < 1 / kDt; ++step) {
        for (PhActor* leg : legs) leg->addForce(kAxisX * (kPush * kFriction * kWeight / 4));
        run(1);
    }
    // The crate is carried along by friction alone. It needs an acceleration of 0.1 g and could
    // take 0.4 g, so it must move as the top does.
    for (const PhActor* part : {top, crate}) {
        EXPECT_NEAR(part->getLinearVelocity().x, (kPush - 1) * kFriction * kGravity, 0.07f);
    }
}

// Four legs of 1 kg carry 300 kg, each hanging on the top by a weld. After 7 s the top must still
// be in its place, to within 10 cm.
TEST_F(TableTest, WithLightLegsItBearsItsCrate) {
    addTable(1);
    run(350);
    EXPECT_THAT(top->getGlobalPosition(), IsNear({0, 1.05f, 0}, 0.1f));
}

// The arm of 1 kg is pushed in its middle, while four loads of 100 kg sit at its end. They must
// hold it back with their full inertia of 400 * 9 = 3600.
TEST_F(JointTest, APushOnALightArmTurnsItsHeavyLoadsNoFasterThanTheyWeigh) {
    constexpr float kReach = 3;
    constexpr float kInertia = 400 * kReach * kReach;
    scene->setGravity({});
    PhActor& arm = addBody(kPivot + kAxisX * (kReach / 2), PhBoxShapeDesc({kReach / 2, 0.1f, 0.1f}), {});
    scene->createJoint(describe<PhRevoluteJointDesc>(&arm, nullptr));
    for (int i = 0; i < 4; ++i) {
        const PhVec3 end = kAxisX * kReach + kAxisZ * (0.4f * i);
        PhActor& load = addBody(kPivot + end, PhBoxShapeDesc(PhVec3(0.15f)), {.mass = 100});
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&load, &arm, end)).setLimits({{0}, {0}});
    }
    for (int step = 0; step < 0.5f / kDt; ++step) {
        // The force of 3600 / 1.5 = 2400 N at 1.5 m from the hinge makes a torque of 3600 and so 1
        // rad/s^2. It turns along with the arm to stay at right angles to it. After half a second
        // the speed is 0.5 rad/s.
        arm.addForce(arm.getGlobalPose().rotate(kAxisY) * (kInertia / (kReach / 2)));
        run(1);
    }
    EXPECT_NEAR(arm.getAngularVelocity().z, 0.5f, 0.05f);
}

// A post of 4 cm width has hardly any inertia of its own, and the torque acts on it. The gate that
// is clamped to it must decide how fast the two turn, whether it is lighter or much heavier than
// the post.
TEST_F(JointTest, ATorqueOnASlimPostTurnsItsGateAsFastAsThatWeighs) {
    constexpr float kWidth = 1;
    for (const float mass : {0.5f, 30.0f}) {
        PhActor& post = addBody(kPivot, PhBoxShapeDesc({0.02f, 0.7f, 0.02f}), {});
        scene->createJoint(describe<PhRevoluteJointDesc>(&post, nullptr, {}, kAxisY));
        const PhVec3 clamp = kAxisY * -0.5f;
        PhActor& gate =
            addBody(kPivot + clamp + kAxisX * (kWidth / 2), PhBoxShapeDesc({kWidth / 2, 0.1f, 0.01f}), {.mass = mass});
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&gate, &post, clamp)).setLimits({{0}, {0}});
        for (int step = 0; step < 1 / kDt; ++step) {
            // A plate that turns about its edge has the inertia m w^2 / 3. A torque of the same
            // number gives 1 rad/s^2, so the speed is 1 rad/s after one second.
            post.addTorque(kAxisY * (mass * kWidth * kWidth / 3));
            run(1);
        }
        for (PhActor* part : {&gate, &post}) {
            EXPECT_NEAR(part->getAngularVelocity().y, 1, 0.1f) << mass;
            scene->releaseActor(*part);
        }
    }
}

// Three boxes sit on the shaft by hinges that share its axis, so the shaft can turn in them
// without taking them along. Its motor must therefore feel the shaft's own inertia and nothing of
// the boxes, though they are 3 m away.
TEST_F(JointTest, AShaftTurnsAsIfAloneInWhatItDoesNotTurn) {
    constexpr float kImpulse = 0.01f;
    constexpr float kInertia = 1.0f / 6;
    constexpr int kSteps = 50;
    scene->setGravity({});
    PhActor& shaft = addBox({}, {});
    // The target speed is out of reach, so the motor gives its largest impulse in each step. Fifty
    // times 0.01 over 1/6 makes 3 rad/s.
    create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&shaft, nullptr)).setMotor({kMaxFloat, kImpulse});
    for (const PhVec3& arm : {kAxisX, kAxisY, -kAxisX}) {
        scene->createJoint(describe<PhRevoluteJointDesc>(&addBox(arm * 3, {}), &shaft));
    }
    run(kSteps);
    EXPECT_NEAR(shaft.getAngularVelocity().z, kSteps * kImpulse / kInertia, 0.1f);
}

// A shaft of 1 kg lies between two bearings of 1000 kg. Heavy neighbours must not make it sluggish
// about the axis in which it is free. The arm is part of the shaft in one case and a welded body
// in the other, and the shaft may be built in askew.
TEST_F(JointTest, ACrankTurnsFreelyInItsBearingsHoweverHeavyTheyAre) {
    constexpr float kInertia = 1.0f / 6;
    // A box of 1 kg whose middle is 1 m from the axis: 1/6 + 1. The welded crank has the shaft's
    // 1/6 besides.
    constexpr float kInertiaOfArm = kInertia + 1;
    scene->setGravity({});
    PhVec3 middle;
    for (const bool isOnePiece : {false, true}) {
        for (const float skew : {0.0f, 0.1f, 0.8f}) {
            // The machines are left in the scene, so each gets a place of its own, 10 m farther
            // along z.
            middle += kAxisZ * 10;
            std::vector<PhActor*> bearings;
            for (const float side : {-2.0f, 2.0f}) {
                bearings.push_back(&addBody(kPivot + middle + kAxisZ * side, kUnitBox, {.mass = 1000}));
            }
            PhActor& shaft = addBox(isOnePiece ? middle + kAxisX : middle, {});
            shaft.setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisX, skew));
            for (PhActor* bearing : bearings) {
                scene->createJoint(describe<PhRevoluteJointDesc>(&shaft, bearing, offsetOf(*bearing)));
            }
            if (!isOnePiece) {
                const auto weld = describe<PhRevoluteJointDesc>(&addBox(middle + kAxisX, {}), &shaft, middle);
                create<PhRevoluteJoint>(weld).setLimits({{0}, {0}});
            }
            for (int step = 0; step < 1 / kDt; ++step) {
                // The torque equals the inertia of whatever has to turn, which makes 1 rad/s^2 and
                // so 1 rad/s after a second. The check is then the same for both ways of building.
                shaft.addTorque(kAxisZ * (isOnePiece ? kInertiaOfArm : kInertia + kInertiaOfArm));
                run(1);
            }
            EXPECT_NEAR(shaft.getAngularVelocity().z, 1, 0.05f) << isOnePiece << ' ' << skew;
        }
    }
}

// The seat is held at two points that lie on one line, so together the two balls act as a hinge
// about z. The posts of 1000 kg are welded to the world. None of this may slow the seat as it
// swings down from the level.
TEST_F(JointTest, ASeatBetweenTwoBallsSwingsFreelyHoweverHeavyItsPostsAre) {
    PhActor& seat = addBox(kAxisX, {});
    for (const PhVec3& side : {kAxisZ * 2, kAxisZ * -2}) {
        PhActor& post = addBox(side, {.mass = 1000});
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&post, nullptr, side)).setLimits({{0}, {0}});
        scene->createJoint(describe<PhSphericalJointDesc>(&seat, &post, side));
    }
    // For small swings a quarter of the period is pi / 2 * sqrt((7/6) / g) = 0.54 s, and starting
    // from the level makes it longer by a factor of 1.18. After 1.2 times this the seat must be
    // past the bottom.
    constexpr float kSecondsToTheBottom = 0.64f;
    run(static_cast<int>(1.2f * kSecondsToTheBottom / kDt));
    EXPECT_LT(offsetOf(seat).x, 0);
}

// A box whose middle nearly coincides with that of the shaft is hinged to it 2 m to the side.
// Distances that are almost zero must not make the solver take the shaft for blocked. Alone it
// would reach 10 * 0.01 * 6 = 0.6 rad/s, and 0.1 is enough to show that it turns.
TEST_F(JointTest, AShaftAlsoTurnsWhileWhatHangsBesideItPassesItsCentre) {
    scene->setGravity({});
    PhActor& shaft = addBox({}, {});
    create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&shaft, nullptr)).setMotor({kMaxFloat, 0.01f});
    scene->createJoint(describe<PhRevoluteJointDesc>(&addBox(kAxisX * 1e-3f, {}), &shaft, kAxisX * 2));
    for (const float side : {-3.0f, 3.0f}) {
        scene->createJoint(describe<PhRevoluteJointDesc>(&addBox(kAxisX * side, {}), &shaft));
    }
    run(10);
    EXPECT_GT(shaft.getAngularVelocity().z, 0.1f);
}

// A latch above the long end of the beam holds a loaded catapult. The stone has to lie quietly in
// the bowl for 150 steps although the counterweight pulls hard, and must fly off once the latch is
// gone. The three cases change the masses of the arm and the weight.
TEST_F(JointTest, ACatapultThatALatchHoldsKeepsItsStoneAndThrowsIt) {
    for (const auto& [armMass, counterweight] : {std::pair{5.0f, 50.0f}, {1.0f, 20.0f}, {20.0f, 200.0f}}) {
        PhBoxShapeDesc beam(PhVec3(3, 0.15f, 0.15f));
        PhBoxShapeDesc bowl(PhVec3(0.05f, 0.4f, 0.3f));
        // Shifts the beam so that it reaches from -4.5 to 1.5 along its own x, with the hinge at
        // 0. The long end throws and the short one carries the weight. The bowl is the wall at the
        // far end against which the stone lies.
        beam.localPose.t = {-1.5f, 0, 0};
        bowl.localPose.t = {-4.5f, 0.4f, 0};
        // The cap on the spin is raised, so that it does not hold the arm back when it throws.
        const BodyDescriptor body{.mass = armMass, .maxAngularVelocity = 100};
        const PhMat34 pose{PhMat33(PhQuat::fromAxisAngle(kAxisZ, kPi / 6)), kPivot};
        PhActor& arm = *scene->createActor({.globalPose = pose, .body = &body, .shapes = {&beam, &bowl}});
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&arm, nullptr));
        // The short end in world directions, as an offset from kPivot, which is how addBox() and
        // describe() take it.
        const PhVec3 end = pose.rotate({1.5f, 0, 0});
        PhActor& weight = addBox(end - kAxisY * 0.6f, {.mass = counterweight});
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&weight, &arm, end));
        // Sits above the beam at half of the long side. The counterweight wants to lift that side,
        // so the beam is pressed against the latch.
        PhActor& latch = addStatic(pose.transform({-3, 0.4f, 0}), PhBoxShapeDesc({0.2f, 0.2f, 1}));
        PhActor& stone = addBody(pose.transform({-4.2f, 0.4f, 0}), PhSphereShapeDesc(0.25f));
        run(150);
        // The stone's place as seen from the arm, so that a small movement of the whole arm is not
        // taken for a rolling stone. A little lower than at the start is expected, as it sinks
        // into the contact.
        const PhVec3 place = arm.getGlobalPose().inverseTransform(stone.getGlobalPosition());
        EXPECT_THAT(place, IsNear({-4.2f, 0.37f, 0}, 0.1f)) << armMass;
        scene->releaseActor(latch);
        run(40);
        EXPECT_GT(stone.getLinearVelocity().length(), 10) << armMass;
        for (PhActor* actor : {&arm, &weight, &stone}) scene->releaseActor(*actor);
    }
}

// Everything here lies in the plane z = 0, so nothing should move the hanging weight out of it.
// Rounding errors that feed on the strain between hinge and latch would do so. The order of the
// hinge's sides is exchanged too, since it changes the signs in the solver.
TEST_F(JointTest, TheCounterweightOfALatchedArmDoesNotSwingSideways) {
    for (const auto& [load, isArmFirst] : {std::pair{100.0f, true}, {800, true}, {800, false}}) {
        PhActor& arm = addBody(kPivot - kAxisX * 1.5f, PhBoxShapeDesc({3, 0.1f, 0.1f}), {.mass = 30});
        create<PhRevoluteJoint>(
            describe<PhRevoluteJointDesc>(isArmFirst ? &arm : nullptr, isArmFirst ? nullptr : &arm));
        PhActor& weight = addBody(kPivot + PhVec3(1.4f, -0.9f, 0), PhSphereShapeDesc(0.25f), {.mass = load});
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&weight, &arm, {1.4f, 0, 0}));
        PhActor& latch = addStatic(kPivot + PhVec3(-3, 0.2f, 0), PhBoxShapeDesc({0.1f, 0.1f, 0.3f}));
        run(500);
        EXPECT_NEAR(offsetOf(weight).z, 0, 0.01f) << load << isArmFirst;
        for (PhActor* actor : {&arm, &weight, &latch}) scene->releaseActor(*actor);
    }
}

// A turntable speeds up with an arm and a seat of 80 kg hanging from it and then stops dead. The
// seat's inertia pulls at a light arm, whose hinge must keep the arm's z axis in line with that of
// the table.
TEST_F(JointTest, ASeatOnALightArmIsNotWrungWhenItsTurntableStops) {
    PhActor& table = addBox({}, {.flags = PhBodyFlag::kKinematic});
    PhActor& arm = addBody(kPivot + PhVec3(1, -0.7f, 0), PhBoxShapeDesc({0.05f, 0.7f, 0.05f}));
    PhActor& seat = addBody(kPivot + PhVec3(1, -1.7f, 0), PhBoxShapeDesc(PhVec3(0.2f)), {.mass = 80});
    create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&arm, &table, kAxisX));
    create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&seat, &arm, {1, -1.4f, 0}));
    float angle = 0;
    for (int step = 0; step < 400; ++step) {
        // The speed grows by 0.01 rad/s per step to about 2 rad/s. From step 200 on the angle
        // stays as it is, which stops the table within one step.
        if (step < 200) angle += 0.01f * static_cast<float>(step) * kDt;
        table.moveGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisY, angle));
        run(1);
        // A cosine of 0.9998 allows an angle of 0.02 rad between the two axes.
        ASSERT_GT(dot(arm.getGlobalPose().rotate(kAxisZ), table.getGlobalPose().rotate(kAxisZ)), 0.9998f) << step;
    }
}

// An inertia of zero stands for a body that cannot be turned at all. As the box hangs beside its
// hinge, it could only fall by turning, so it has to stay where it is. The division by a zero
// inertia must not spoil the joint either.
TEST_F(JointTest, AHingeHoldsABodyThatNothingCanTurn) {
    PhActor& box = addBox({1, 0, 0});
    box.setMassSpaceInertiaTensor({});
    create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&box, nullptr));
    run(50);
    EXPECT_THAT(offsetOf(box), IsNear(kAxisX, 0.01f));
}

// The hinge swings the propeller's axis round at 1.5 rad/s while the propeller spins about it at
// 50. Turning the axis must not eat up the spin, of which at most a tenth may be lost in 2 s.
TEST_F(JointTest, APropellerKeepsItsSpinWhileItsPlaneTurns) {
    scene->setGravity({});
    constexpr float kSpin = 50;
    PhActor& plane = addBox({}, {.flags = PhBodyFlag::kKinematic});
    // The cap on angular velocity is put at twice the spin, so that it cannot be what changes the
    // speed.
    PhActor& propeller = addBody(kPivot + kAxisZ, PhBoxShapeDesc({0.5f, 0.05f, 0.05f}),
                                 {.angularVelocity = kAxisZ * kSpin, .maxAngularVelocity = 2 * kSpin});
    create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&propeller, &plane, kAxisZ));
    for (int step = 1; step <= 100; ++step) {
        plane.moveGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisY, 1.5f * kDt * step));
        run(1);
    }
    EXPECT_NEAR(propeller.getAngularVelocity().length(), kSpin, 0.1f * kSpin);
}

// A stretched arm of three links is held by limits or by motors, at 50 or 120 steps per second.
// Whether the joints have a finite breaking limit must make no difference to how well they hold.
// The angles may not creep between the first second and the next.
TEST_F(JointTest, AnArmOfThreeHingesHoldsItsLoad) {
    constexpr int kLinks = 3;
    for (const auto& [rate, mass] : {std::pair{50.0f, 1.0f}, {50, 10}, {120, 10}}) {
        for (const bool hasMotors : {false, true}) {
            for (const float breakingImpulse : {kMaxFloat, 1000.0f}) {
                SCOPED_TRACE(testing::Message() << rate << ' ' << mass << ' ' << hasMotors << ' ' << breakingImpulse);
                std::vector<PhActor*> links{nullptr};
                std::vector<std::pair<PhRevoluteJoint*, PhMotorDesc>> hinges;
                for (int i = 0; i < kLinks; ++i) {
                    const float start = 2.0f * i;
                    links.push_back(&addBody(kPivot + kAxisX * (start + 1), PhBoxShapeDesc({1, 0.05f, 0.05f})));
                    auto desc = describe<PhRevoluteJointDesc>(links[i + 1], links[i], kAxisX * start);
                    const float reach = 2.0f * kLinks - start;
                    // What the hinge has to hold: the load at the full reach, and the links beyond
                    // it with 1 kg for 2 m, which gives reach / 2 kg at half the reach. For the
                    // first hinge with a load of 10 kg that is 6 * (10 + 1.5) * g = 69 g.
                    const float torque = reach * (mass + reach / 4) * kGravity;
                    desc.limit = {{0}, {1}};
                    desc.flags = hasMotors ? PhRevoluteFlag::kMotor : PhRevoluteFlag::kLimit;
                    desc.maxForce = desc.maxTorque = breakingImpulse;
                    // Half as much again as the weight needs. Dividing by the rate turns the
                    // torque into the impulse of one step, which is the unit of a motor's limit.
                    hinges.emplace_back(&create<PhRevoluteJoint>(desc), PhMotorDesc{0, 1.5f * torque / rate});
                }
                PhActor& load = addBody(kPivot + PhVec3(2 * kLinks, -0.5f, 0), kUnitBall, {.mass = mass});
                scene->createJoint(describe<PhRevoluteJointDesc>(links.back(), &load, kAxisX * (2.0f * kLinks)));

                // A motor is steered at every step, as a player would.
                const auto runForASecond = [&] {
                    for (int step = 0; step < static_cast<int>(rate); ++step) {
                        for (const auto& [hinge, motor] : hinges) {
                            if (hasMotors) hinge->setMotor(motor);
                        }
                        run(1, 1 / rate);
                    }
                };
                runForASecond();
                std::array<float, kLinks> angles;
                // The angles after the first second are the reference. What the arm has given in
                // settling is allowed, further sinking is not.
                for (int i = 0; i < kLinks; ++i) angles[i] = hinges[i].first->getAngle();
                runForASecond();
                for (int i = 0; i < kLinks; ++i) EXPECT_NEAR(hinges[i].first->getAngle(), angles[i], 0.02f) << i;
                EXPECT_GT(offsetOf(load).y, -1);

                scene->releaseActor(load);
                for (PhActor* link : links) {
                    if (link) scene->releaseActor(*link);
                }
            }
        }
    }
}

// Three pieces are joined end to end and to the world with kinds that allow no turning. The beam
// must stay level to 2 cm over 3 m. A slider serves as well, since its axis z is level and the
// weight does not move it along.
TEST_F(JointTest, ABeamThatIsBuiltOfPiecesStaysLevel) {
    const auto build = [this](auto joint, const PhVec3& aside = {}) {
        std::vector<PhActor*> pieces{nullptr};
        for (int i = 0; i < 3; ++i) {
            const PhVec3 start = kAxisX * static_cast<float>(i);
            pieces.push_back(&addBody(kPivot + start + kAxisX * 0.5f, PhBoxShapeDesc({0.5f, 0.1f, 0.1f})));
            joint.actor = {pieces[i + 1], pieces[i]};
            DynJointDescAnchorFromWorld(joint, kPivot + start + aside);
            scene->createJoint(joint);
        }
        run(100);
        EXPECT_NEAR(offsetOf(*pieces.back()).y, 0, 0.02f) << static_cast<int>(joint.getType());
        pieces.erase(pieces.begin());
        for (PhActor* piece : pieces) scene->releaseActor(*piece);
    };
    build(PhFixedJointDesc());
    build(PhPrismaticJointDesc());
    PhD6JointDesc weld;
    weld.xMotion = weld.yMotion = weld.zMotion = PhD6Motion::kLocked;
    weld.swing1Motion = weld.swing2Motion = weld.twistMotion = PhD6Motion::kLocked;
    build(weld);
    // With the anchor 20 m to the side the same weld has long levers, and any small turn shows as
    // a large gap there. The beam must be just as stiff.
    build(weld, kAxisZ * 20);  // Wherever its user has put the anchor.
}

// A crank rocks a beam through a rod, a closed loop of four hinges whose pins lie at different
// depths: the crank at 0.5, the rod at 0.25 and the beam at 0. The forces therefore twist the
// parts sideways. Over 10000 steps neither speed nor sideways drift may build up.
TEST_F(JointTest, ACrankRocksABeamForLongAlthoughItsPinsLieAtSeveralDepths) {
    for (const float turnsPerSecond : {0.25f, 1.0f, 3.0f}) {
        const PhVec3 shaft(-1.8f, -2, 0.5f);
        const PhVec3 depth = kAxisZ * 0.25f;
        PhActor& beam = addBody(kPivot, PhBoxShapeDesc({2, 0.1f, 0.1f}));
        PhActor& crank = addBody(kPivot + shaft, PhBoxShapeDesc({0.5f, 0.5f, 0.05f}));
        PhActor& rod = addBody(kPivot + PhVec3(shaft.x, -0.75f, 0) + depth, PhBoxShapeDesc({0.05f, 0.75f, 0.05f}));
        scene->createJoint(describe<PhRevoluteJointDesc>(&beam, nullptr));
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&crank, nullptr, shaft))
            .setMotor({2 * kPi * turnsPerSecond, 100});
        // The pin sits at y = -1.5, half a metre above the shaft, so the crank moves the rod on a
        // radius of 0.5 m. The rod's upper end drives the beam 1.8 m from its pivot.
        scene->createJoint(describe<PhRevoluteJointDesc>(&rod, &crank, PhVec3(shaft.x, -1.5f, 0) + depth));
        scene->createJoint(describe<PhRevoluteJointDesc>(&rod, &beam, PhVec3(shaft.x, 0, 0) + depth));
        float fastest = 0;
        for (int step = 0; step < 10000; ++step) {
            run(1);
            fastest = std::max(fastest, rod.getLinearVelocity().length());
        }
        // The crank's pin runs at 2 pi * 0.5 = 3.1 m/s for one turn per second. The bound of 5
        // leaves room for the rod's own swinging but not for shaking.
        EXPECT_LT(fastest, 5 * turnsPerSecond) << turnsPerSecond;
        EXPECT_NEAR(offsetOf(rod).z, depth.z, 2e-3f) << turnsPerSecond;
        for (PhActor* part : {&beam, &crank, &rod}) scene->releaseActor(*part);
    }
}

// Sixteen bars are welded to a closed ring, so that errors run round it and meet again. It is
// first turned by a motor through a hub and then thrown tumbling without one. The pieces must keep
// their distance from the middle to 6 cm for 3000 steps.
TEST_F(JointTest, AWheelOfWeldedPiecesHoldsTogetherAsItTurnsAndAsItTumbles) {
    constexpr int kPieces = 16;
    constexpr float kRadius = 2;
    // The point on the rim that belongs to a piece number. A half number gives the point between
    // two neighbours, where their weld sits.
    const auto spoke = [](float piece) {
        return PhQuat::fromAxisAngle(kAxisZ, piece * 2 * kPi / kPieces).rotate(kAxisX * kRadius);
    };
    // The half length 2 * pi / 16 = 0.39 makes a bar as long as a sixteenth of the rim.
    const PhBoxShapeDesc bar({0.1f, kRadius * kPi / kPieces, 0.1f});
    const auto weld = [&](PhActor& a, PhActor& b, const PhVec3& offset) {
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&a, &b, offset)).setLimits({});
    };
    for (const bool tumbles : {false, true}) {
        std::vector<PhActor*> rim;
        for (int i = 0; i < kPieces; ++i) {
            rim.push_back(&addBody(kPivot + spoke(i), bar));
            rim.back()->setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisZ, i * 2 * kPi / kPieces));
        }
        // The remainder joins the last piece to the first and closes the ring.
        for (int i = 0; i < kPieces; ++i) weld(*rim[i], *rim[(i + 1) % kPieces], spoke(i + 0.5f));
        if (tumbles) {
            scene->setGravity({});
            const PhVec3 spin(1, 2, 0.5f);
            for (PhActor* piece : rim) {
                piece->setAngularDamping(0);
                piece->setAngularVelocity(spin);
                // Each piece gets the speed that belongs to its place in one spinning body, so
                // that the ring is not under strain from the start.
                piece->setLinearVelocity(cross(spin, offsetOf(*piece)));
            }
        } else {
            PhActor& hub = addBox({});
            create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(&hub, nullptr)).setMotor({2, 1e6f});
            for (PhActor* piece : rim) weld(*piece, hub, {});
        }
        float worst = 0;
        for (int step = 0; step < 3000; ++step) {
            run(1);
            for (const PhActor* piece : rim) worst = std::max(worst, std::fabs(offsetOf(*piece).length() - kRadius));
        }
        EXPECT_LT(worst, 0.06f) << tumbles;
        for (PhActor* piece : rim) scene->releaseActor(*piece);
    }
}

// A crate drops on a hanging bridge of loose planks. A bridge that stores the blow and gives it
// back with interest would throw the crate above its starting height of 1 m. It must not let the
// crate through or sag below -3 either.
TEST_F(JointTest, ABridgeThrowsNothingHigherThanItFell) {
    for (const int planks : {10, 14}) {
        for (const float mass : {0.7f, 2.0f, 10.0f}) {
            PhRevoluteJointDesc joint;
            std::vector<PhActor*> bodies;
            for (int i = 0; i <= planks; ++i) {
                const PhVec3 start = kAxisX * static_cast<float>(i);
                PhActor* plank = nullptr;
                if (i < planks) plank = &addBody(kPivot + start + kAxisX * 0.5f, PhBoxShapeDesc({0.45f, 0.05f, 1}));
                // The former descriptor still holds the plank before in actor[1], or null for the
                // world at the first joint. The last turn of the loop has no new plank and ties
                // the end to the world.
                joint = describe<PhRevoluteJointDesc>(joint.actor[1], plank, start);
                scene->createJoint(joint);
                if (plank) bodies.push_back(plank);
            }
            PhActor& crate = addBody(kPivot + PhVec3(planks * 0.5f, 1, 0), kUnitBox, {.mass = mass});
            float highest = 0;
            for (int step = 0; step < 400; ++step) {
                run(1);
                highest = std::max(highest, offsetOf(crate).y);
            }
            EXPECT_LT(highest, 1) << planks << ' ' << mass;
            EXPECT_GT(offsetOf(crate).y, -3) << planks << ' ' << mass;
            for (PhActor* plank : bodies) scene->releaseActor(*plank);
            scene->releaseActor(crate);
        }
    }
}

// At x = 1000 neighbouring floats are about 6e-5 apart, so the anchors are a little wrong in each
// step. A bridge of two planks that is pulled straight turns such errors into sideways pushes, and
// these must not throw the crates off.
TEST_F(JointTest, ATautBridgeFarFromTheOriginThrowsNothingOff) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    const PhBoxShapeDesc plank({0.48f, 0.07f, 1});
    std::vector<const PhActor*> crates;
    for (int i = 10; i < 20; ++i) {
        const PhVec3 middle(1000.5f, 0, 600 + 5.1f * i);
        PhActor& left = addBody(kPivot + middle - kAxisX * 0.5f, plank);
        PhActor& right = addBody(kPivot + middle + kAxisX * 0.5f, plank);
        scene->createJoint(describe<PhRevoluteJointDesc>(&left, nullptr, middle - kAxisX));
        scene->createJoint(describe<PhRevoluteJointDesc>(&right, &left, middle));
        scene->createJoint(describe<PhRevoluteJointDesc>(&right, nullptr, middle + kAxisX));
        // Varies where and from what height each crate falls, by up to 1 m, so that ten bridges
        // try out ten different blows.
        const PhVec3 drop(0.01f * i - 0.5f, 1 + 0.01f * (7 * i % 100), 0.2f);
        crates.push_back(&addBody(kPivot + middle + drop, PhBoxShapeDesc(PhVec3(0.4f)), {.mass = 2.7f}));
    }
    for (int step = 0; step < 100; ++step) {
        run(1);
        // The highest crate falls about 1.5 m and so arrives with some 5.4 m/s. More than 7 could
        // only come from the bridge.
        for (const PhActor* crate : crates) ASSERT_LT(crate->getLinearVelocity().length(), 7) << step;
    }
}

// A joint that is locked but for its twist is held by a velocity drive. Without a target speed the
// drive keeps the twist at zero, so the bridge must stay level under a crate of 20 kg that stands
// near its free end.
TEST_F(JointTest, ADriveKeepsADrawbridgeLevelUnderACrate) {
    PhActor& bridge = addBody(kPivot + kAxisX * 2, PhBoxShapeDesc({2, 0.1f, 1}));
    const PhActor& crate = addBody(kPivot + PhVec3(3.3f, 0.38f, 0), PhBoxShapeDesc(PhVec3(0.3f)), {.mass = 20});
    auto desc = describe<PhD6JointDesc>(nullptr, &bridge);
    desc.xMotion = desc.yMotion = desc.zMotion = PhD6Motion::kLocked;
    desc.swing1Motion = desc.swing2Motion = PhD6Motion::kLocked;
    desc.twistDrive = {PhDriveType::kVelocity};
    scene->createJoint(desc);
    run(100);
    EXPECT_THAT(offsetOf(bridge), IsNear(kAxisX * 2, 0.01f));
    EXPECT_NEAR(offsetOf(crate).y, 0.35f, 0.02f);
}

// Moves the anchor and the axis of a running hinge while nothing pulls at it. The door's middle is
// then 2 m from an axis along x, so with gravity it must swing down to y = -2 below the new anchor
// at z = 2.
TEST_F(HingeTest, FollowsANewAnchorAndAxis) {
    auto& hinge = create<PhRevoluteJoint>(desc);
    // Strong damping lets the swing die out within the 400 steps before the place is compared.
    door.setAngularDamping(5);
    door.setLinearDamping(5);
    scene->setGravity({});
    run(2);
    hinge.setGlobalAnchor(kPivot + PhVec3(1, 0, 2));
    // A vector of length 2 is accepted, and the axis is read back at unit length.
    hinge.setGlobalAxis({2, 0, 0});
    EXPECT_THAT(hinge.getGlobalAnchor(), IsNear(kPivot + PhVec3(1, 0, 2)));
    EXPECT_THAT(hinge.getGlobalAxis(), IsNear(kAxisX));

    scene->setGravity({0, -kGravity, 0});
    run(400);
    EXPECT_THAT(offsetOf(door), IsNear({1, -2, 2}, 0.02f));
}

// Gives a box the same speed along and about all axes and looks at what one step with the joint
// leaves over. Each component must either survive whole or vanish. Both sides are tried, since the
// box may be either actor of the joint.
TEST_F(JointTest, EachKindLeavesOnlyItsOwnFreedoms) {
    // With the joint's axis along z, which components of a velocity and of a spin survive.
    const auto expectFreedoms = [&](auto desc, const PhVec3& slides, const PhVec3& turns) {
        for (const int side : {0, 1}) {
            PhActor& box = addBox({});
            // Turns the frame in which the body's inertia is kept. Confusing it with the body's
            // own frame would now show up as a wrong axis.
            box.setCMassOffsetLocalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, 1)));
            // The second pass would otherwise keep the released box of the first one in the other
            // place.
            desc.actor = {};
            desc.actor[side] = &box;
            DynJointDescAnchorFromWorld(desc, kPivot);
            PhJoint& joint = *scene->createJoint(desc);
            box.setLinearVelocity(PhVec3(0.1f));
            box.setAngularVelocity(PhVec3(0.1f));
            run(1);
            EXPECT_THAT(box.getLinearVelocity(), IsNear(slides * 0.1f, 2e-3f)) << static_cast<int>(desc.getType());
            EXPECT_THAT(box.getAngularVelocity(), IsNear(turns * 0.1f, 2e-3f)) << static_cast<int>(desc.getType());
            scene->releaseJoint(joint);
            scene->releaseActor(box);
        }
    };
    scene->setGravity({});
    const PhVec3 all(1);
    expectFreedoms(PhFixedJointDesc(), {}, {});
    expectFreedoms(PhPrismaticJointDesc(), kAxisZ, {});
    expectFreedoms(PhRevoluteJointDesc(), {}, kAxisZ);
    expectFreedoms(PhCylindricalJointDesc(), kAxisZ, kAxisZ);
    expectFreedoms(PhSphericalJointDesc(), {}, all);
    expectFreedoms(PhPointOnLineJointDesc(), kAxisZ, all);
    expectFreedoms(PhPointInPlaneJointDesc(), {1, 1, 0}, all);
    expectFreedoms(PhDistanceJointDesc(), all, all);

    PhD6JointDesc d6;
    // A D6 joint counts in its own frame, whose x is the joint's axis, the world's z, and whose y
    // is the normal, the world's x. Locking x and z leaves sliding along the world's x, and a
    // locked swing1 forbids turning about that same axis.
    d6.xMotion = d6.zMotion = d6.swing1Motion = PhD6Motion::kLocked;
    expectFreedoms(d6, kAxisX, {0, 1, 1});
}

// Hangs a box along x from each kind for 100 steps, then changes its centre and axes of mass while
// the joint is running, and waits again. Neither place nor orientation may change by that. The new
// centre stays on the line of pull, so the weight still puts no torque on the joint.
TEST_F(JointTest, EachKindHoldsALoadForLongAndThroughAChangeOfMass) {
    PhActor& box = addBox({1, 0, 0});
    scene->setGravity({kGravity, 0, 0});
    forEachKind(nullptr, &box, [&](const auto& desc) {
        if (desc.getType() == PhJointType::kPulley) return;
        PhJoint& joint = *scene->createJoint(desc);
        run(100);
        box.setCMassOffsetLocalPose({PhMat33(PhQuat::fromAxisAngle(kAxisY, 1)), {0.3f, 0, 0}});
        run(100);
        EXPECT_THAT(offsetOf(box), IsNear({1, 0, 0}, 0.03f)) << static_cast<int>(desc.getType());
        EXPECT_THAT(box.getGlobalOrientation(), IsNear(PhMat33(), 0.05f)) << static_cast<int>(desc.getType());
        EXPECT_EQ(joint.getState(), PhJointState::kSimulating);

        scene->releaseJoint(joint);
        // Restores mass frame and pose, because the next kind starts with the same box.
        box.setCMassOffsetLocalPose({});
        putAtRest(box, kAxisX);
    });
}

// Two free boxes of 1 and 3 kg get velocities that do not suit their joint. The joint may take
// energy out, but it acts equally on both, so the sums of momentum and of angular momentum must
// stay. A pulley is left out because its rope also pulls at points that are fixed in the world.
TEST_F(JointTest, JointsBetweenFreeBodiesKeepMomentumAndGainNoEnergy) {
    scene->setGravity({});
    const std::array bodies{&addBox({-1, 0, 0}), &addBox({1, 0, 0})};
    bodies[1]->setMass(3);
    const auto sum = [&](auto term) { return term(*bodies[0]) + term(*bodies[1]); };
    const auto momentum = [](const PhActor& body) { return body.getLinearMomentumVal(); };
    // The spin of a body about its own middle and the part that comes from its flight past the
    // pivot. Only the sum of both over the two bodies is kept.
    const auto spin = [](const PhActor& b) {
        return b.getAngularMomentumVal() + cross(offsetOf(b), b.getLinearMomentumVal());
    };
    const auto energy = [](const PhActor& body) { return body.computeKineticEnergy(); };

    forEachKind(bodies[0], bodies[1], [&](const auto& desc) {
        if (desc.getType() == PhJointType::kPulley) return;
        for (const int side : {0, 1}) {
            bodies[side]->setLinearVelocity(side == 0 ? PhVec3(-0.5f, 0.3f, 0.1f) : PhVec3(0.1f, -0.1f, 0));
            bodies[side]->setAngularVelocity({0.3f * static_cast<float>(side), 0, 0.2f});
        }
        // Taken before the joint exists, so that the jolt of its first step is judged as well.
        const std::tuple before(sum(momentum), sum(spin), sum(energy));
        PhJoint& joint = *scene->createJoint(desc);
        run(100);
        SCOPED_TRACE(static_cast<int>(desc.getType()));
        EXPECT_THAT(sum(momentum), IsNear(std::get<0>(before), 2e-3f));
        EXPECT_THAT(sum(spin), IsNear(std::get<1>(before), 0.02f));
        EXPECT_LT(sum(energy), std::get<2>(before));
        scene->releaseJoint(joint);
        putAtRest(*bodies[0], -kAxisX);
        putAtRest(*bodies[1], kAxisX);
    });
}

// A body of 0.1 kg is welded 2 m away from one of 10 kg. Small corrections at the heavy one are
// large at the light one, so a badly balanced weld would shake it. After 100 steps for falling and
// settling, it must stay below 0.1 m/s in each of 400 steps, in both orders.
TEST_F(JointTest, AWeldFlingsNoLightBodyAboutWhicheverComesFirst) {
    for (const bool isLightFirst : {true, false}) {
        PhActor& light =
            addBody({0, 4, 0}, PhBoxShapeDesc(PhVec3(0.2f)), {.mass = 0.1f, .angularVelocity = kAxisZ * 3});
        PhActor& heavy = addBody({2, 4, 0}, kUnitBox, {.mass = 10, .angularVelocity = kAxisZ * 3});
        scene->createJoint(isLightFirst ? describe<PhFixedJointDesc>(&light, &heavy)
                                        : describe<PhFixedJointDesc>(&heavy, &light));
        run(100);
        for (int step = 0; step < 400; ++step) {
            run(1);
            ASSERT_LT(light.getLinearVelocity().length(), 0.1f) << isLightFirst << ", step " << step;
        }
        scene->releaseActor(light);
        scene->releaseActor(heavy);
    }
}

// The bodies may not turn about x or about y, while the blow makes them spin about z. The weld has
// to take the frozen axis into account, also for a box that is built in at 0.3 rad, or the pair
// would not turn as one.
TEST_F(JointTest, WeldedBodiesWithAFrozenAxisTurnAsOne) {
    scene->setGravity({});
    for (const PhBodyFlag flag : {PhBodyFlag::kFrozenRotationX, PhBodyFlag::kFrozenRotationY}) {
        BodyDescriptor body = kRestless;
        body.flags = flag;
        PhActor& left = addBox({-1, 0, 0}, body);
        PhActor& right = addBox({1, 0, 0}, body);
        left.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, 0.3f)));
        scene->createJoint(describe<PhFixedJointDesc>(&left, &right));
        left.setLinearVelocity({0, 1, 0});
        run(50);
        // Each has an inertia of 1/6 of its own.
        for (const PhActor* box : {&left, &right}) {
            // The speed of 1 m/s at 1 m from the middle is an angular momentum of -1 about z. The
            // inertia of the pair is 2 * 1 + 2 * 1/6 = 7/3, so both must spin at -3/7 = -0.43.
            EXPECT_THAT(box->getAngularVelocity(), IsNear(PhVec3(0, 0, -1 / (2 + 1.0f / 3)), 0.01f));
        }
        scene->releaseActor(left);
        scene->releaseActor(right);
    }
}

// The core may turn about y alone, but the torque acts about all three axes. The welds must pass
// on the part about y to 400 kg and keep the blocked parts from leaking into the movement of the
// others.
TEST_F(JointTest, ATorqueTurnsALightCoreAndItsHeavyPartsAboutItsFreeAxisOnly) {
    constexpr float kMass = 100;
    // The core's own 1/6, and for each of the four parts its mass times 1 for the distance and 1/6
    // for itself: about 467 in all. A torque of this size gives 1 rad/s^2 and so 1 rad/s after a
    // second.
    constexpr float kInertia = 1.0f / 6 + 4 * kMass * (1 + 1.0f / 6);
    scene->setGravity({});
    PhActor& core = addBox({}, {.flags = PhBodyFlags(PhBodyFlag::kFrozenRotationX) | PhBodyFlag::kFrozenRotationZ});
    std::vector<PhActor*> bodies{&core};
    for (const PhVec3& side : {kAxisX, -kAxisX, kAxisZ, -kAxisZ}) {
        bodies.push_back(&addBox(side, {.mass = kMass}));
        create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(bodies.back(), &core)).setLimits({{0}, {0}});
        // The parts stand edge to edge with their neighbours and with the core, so contacts would
        // take a share of the load. They are switched off for all pairs, and the list already
        // holds the new part, which is skipped.
        for (PhActor* other : bodies) {
            if (other != bodies.back())
                scene->setActorPairFlags(*other, *bodies.back(), PhContactPairFlag::kIgnorePair);
        }
    }
    for (int step = 0; step < 1 / kDt; ++step) {
        core.addTorque(PhVec3(kInertia));
        run(1);
    }
    for (const PhActor* body : bodies) EXPECT_THAT(body->getAngularVelocity(), IsNear(kAxisY, 0.1f));
}

// The load can slide along the rail and has been put 2 m from the anchor. Its weight must act on
// the rail there, and the rail's answer must go through the load's own middle. Applied at the
// anchor instead, it would set the load spinning.
TEST_F(JointTest, ALoadThatHasSlidAlongAD6JointRestsOnItsRailWhereItIs) {
    for (const PhD6Motion across : {PhD6Motion::kLocked, PhD6Motion::kLimited}) {
        PhActor& rail = addBox({});
        PhActor& load = addBox({}, {.mass = 2, .wakeUpCounter = kMaxFloat, .solverIterationCount = 32});
        rail.setMassSpaceInertiaTensor(PhVec3(100));
        scene->createJoint(describe<PhRevoluteJointDesc>(nullptr, &rail));
        auto desc = describe<PhD6JointDesc>(&rail, &load, {}, kAxisX);
        desc.yMotion = desc.zMotion = across;
        scene->createJoint(desc);

        // A thousandth below the rail, so that a limited direction is touched from the start just
        // as a locked one is.
        putAtRest(load, {2, -1e-3f, 0});
        run(25);
        // Torque 2 kg * 2 m * g for 0.5 s, over the inertia 100 of the rail and 2 * 2^2 = 8 of the
        // load.
        EXPECT_NEAR(rail.getAngularVelocity().z, -2 * 2 * kGravity * 0.5f / (100 + 2 * 2 * 2), 5e-3f);
        EXPECT_THAT(load.getAngularVelocity(), IsNear(PhVec3()));
        scene->releaseActor(rail);
        scene->releaseActor(load);
    }
}

// The wagon is free along x alone and rolls 50 m away from its anchor: 10 m/s for 250 steps of
// 0.02 s. The long lever between anchor and wagon must neither slow it nor let it sink, on either
// side of the joint.
TEST_F(JointTest, AWagonStaysOnItsRailHoweverFarItRollsAndWhicheverSideItIs) {
    for (const bool isSide0 : {false, true}) {
        PhActor& wagon = addBody(kPivot, kUnitBox);
        auto desc = describe<PhD6JointDesc>(isSide0 ? &wagon : nullptr, isSide0 ? nullptr : &wagon, {}, kAxisX);
        desc.yMotion = desc.zMotion = PhD6Motion::kLocked;
        desc.swing1Motion = desc.swing2Motion = desc.twistMotion = PhD6Motion::kLocked;
        scene->createJoint(desc);
        wagon.setLinearVelocity({10, 0, 0});
        run(250);
        EXPECT_THAT(offsetOf(wagon), IsNear({50, 0, 0}, 0.05f)) << isSide0;
    }
}

// A rider lies loosely on a seat of 1 kg, at most ten times as heavy as it. Small shifts start a
// slight swinging, and after 8 s he must still sit in the middle, for a short and for a long arm.
TEST_F(JointTest, ASwingCarriesWhatSitsOnItsSeat) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    for (const float arm : {1.0f, 4.0f}) {
        for (const float load : {1.0f, 10.0f}) {
            PhActor& seat = addBody(kPivot - kAxisY * arm, PhBoxShapeDesc({0.5f, 0.05f, 0.3f}));
            scene->createJoint(describe<PhRevoluteJointDesc>(&seat, nullptr));
            // Half heights of 0.05 and 0.3 make 0.35, so the rider starts 2 cm deep in the seat
            // and a little off its middle.
            PhActor& rider = addBody(seat.getGlobalPosition() + PhVec3(0.02f, 0.33f, 0.01f),
                                     PhBoxShapeDesc({0.25f, 0.3f, 0.25f}), {.mass = load});
            run(400);
            EXPECT_THAT(rider.getGlobalPosition(), IsNear(kPivot + PhVec3(0, 0.3f - arm, 0), 0.1f)) << arm << load;
            scene->releaseActor(rider);
            scene->releaseActor(seat);
        }
    }
}

// The contact between a light seat and a rider of 40 kg is corrected in each step, and these
// corrections could pump the swing like a child does. The top speed measured much later must not
// exceed the one at the beginning.
TEST_F(JointTest, ASwingGainsNoHeightFromAHeavyRider) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    PhActor& seat = addBody(kPivot - kAxisY * 4, PhBoxShapeDesc({0.5f, 0.05f, 0.5f}));
    scene->createJoint(describe<PhRevoluteJointDesc>(&seat, nullptr));
    PhActor& rider =
        addBody(seat.getGlobalPosition() + kAxisY * 0.3f, PhBoxShapeDesc({0.4f, 0.3f, 0.4f}), {.mass = 40});
    run(50);
    // Seat and rider get the same push, so that the rider does not slide off.
    for (PhActor* actor : {&seat, &rider}) actor->setLinearVelocity({0.5f, 0, 0});
    // 500 steps last 10 s. A swing with an arm of 4 m takes about 4 s, so the fastest point at the
    // bottom is passed several times.
    const auto topSpeedOf = [&](int steps) {
        float top = 0;
        for (int step = 0; step < steps; ++step) {
            run(1);
            top = std::max(top, rider.getLinearVelocity().length());
        }
        return top;
    };
    const float atFirst = topSpeedOf(500);
    run(2000);
    EXPECT_LE(topSpeedOf(500), atFirst);
    // Makes sure that it swings at all, as the comparison before would hold for a seat at rest
    // too.
    EXPECT_GT(atFirst, 0.4f);
}

// The box sinks until its axis leans 0.5 rad against x, the edge of the cone. Then the cone is
// tilted and closed to a line while the joint runs, which leaves just the twist, and a torque
// drives that to its end.
TEST_F(JointTest, ABallJointKeepsToItsConeAndItsTwistLimits) {
    PhActor& box = addBox({1, 0, 0});
    box.setAngularDamping(5);
    auto desc = describe<PhSphericalJointDesc>(nullptr, &box, {}, kAxisX);
    desc.swingLimit.value = 0.5f;
    desc.twistLimit = {{-0.2f}, {0.6f}};
    desc.flags = {PhSphericalFlag::kSwingLimit, PhSphericalFlag::kTwistLimit};
    auto& joint = create<PhSphericalJoint>(desc);
    run(100);
    EXPECT_THAT(offsetOf(box), IsNear({std::cos(0.5f), -std::sin(0.5f), 0}, 0.02f));

    // The cone leans 0.3 towards the normal, which is z here, and closes.
    scene->setGravity({});
    // The direction is given in the joint's frame, where z is the axis and x the normal. In the
    // world it points to (cos 0.3, 0, sin 0.3), and a turn of -0.3 about y brings the box's axis
    // there.
    desc.swingAxis = {std::sin(0.3f), 0, std::cos(0.3f)};
    desc.swingLimit.value = 0;
    joint.loadFromDesc(desc);
    for (int step = 0; step < 100; ++step) {
        box.addLocalTorque(kAxisX);
        run(1);
    }
    // Twist first, then swing. The box is side 1, and turning it forwards about x brings the joint
    // to its limit of -0.2 and not to the one of 0.6.
    const PhQuat expected = PhQuat::fromAxisAngle(kAxisY, -0.3f) * PhQuat::fromAxisAngle(kAxisX, 0.2f);
    EXPECT_THAT(box.getGlobalOrientation(), IsNear(PhMat33(expected), 0.03f));
}

// The arm is put 1 rad out of place, far beyond the limits of 0.3, once in swing and once in
// twist. Within half a second it must be back, to within 0.05 of the limit.
TEST_F(JointTest, ABallJointThatABlowHasTurnedTooFarComesBackAtOnce) {
    scene->setGravity({});
    PhActor& arm = addBox({});
    auto desc = describe<PhSphericalJointDesc>(nullptr, &arm);
    desc.swingLimit.value = 0.3f;
    desc.twistLimit = {{-0.3f}, {0.3f}};
    desc.flags = {PhSphericalFlag::kSwingLimit, PhSphericalFlag::kTwistLimit};
    scene->createJoint(desc);
    for (const PhVec3& axis : {kAxisX, kAxisZ}) {
        arm.setGlobalOrientationQuat(PhQuat::fromAxisAngle(axis, 1));
        arm.setAngularVelocity({});
        run(25);
        // A direction at right angles to the turn. The angle between it and its turned self is the
        // angle of the turn, whichever axis was chosen.
        const PhVec3 across = cross(axis, kAxisY);
        EXPECT_LT(std::acos(dot(across, arm.getGlobalOrientation() * across)), 0.35f);
    }
}

// As a joint swings, the axis about which it twists changes too, and a limit or spring that acts
// about a slightly wrong one does work. Six hundred pairs with random spins are tried. The first
// half has twist limits and the second half twist springs.
TEST_F(JointTest, ATwistLimitOrSpringAddsNoEnergyHoweverFarTheJointSwings) {
    scene->setGravity({});
    RandomGeometry random;
    struct Pair {
        std::array<PhActor*, 2> boxes;
        float energy() const { return boxes[0]->computeKineticEnergy() + boxes[1]->computeKineticEnergy(); }
    };
    std::vector<std::pair<Pair, float>> pairs;
    for (int i = 0; i < 600; ++i) {
        const PhVec3 place(0, 0, 10.0f * i);
        const Pair pair{&addBox(place, {}), &addBox(place + kAxisX * 2, {})};
        auto desc = describe<PhSphericalJointDesc>(pair.boxes[0], pair.boxes[1], place + kAxisX, kAxisX);
        desc.flags = i < 300 ? PhSphericalFlag::kTwistLimit : PhSphericalFlag::kTwistSpring;
        // For an even number the upper limit is 4 rad, beyond half a turn and so out of reach,
        // which leaves a limit on one side only.
        desc.twistLimit = {{-0.3f}, {i % 2 ? 0.3f : 4.0f}};
        desc.twistSpring = {50};
        scene->createJoint(desc);
        for (PhActor* box : pair.boxes) box->setAngularVelocity(random.vector(-3, 3));
        pairs.emplace_back(pair, 0);
    }
    // The joint first has to bring the two spins into agreement, which costs energy. The reference
    // is therefore taken after five steps.
    run(5);
    for (auto& [pair, energy] : pairs) energy = pair.energy();
    run(400);
    float gained = 0;  // By all that have springs.
    for (size_t i = 0; i < pairs.size(); ++i) {
        const auto& [pair, energy] = pairs[i];
        if (i < 300) {
            EXPECT_LT(pair.energy(), 1.1f * energy + 0.01f);
        } else {
            // A single spring may give back what it had stored when the reference was taken. So
            // the springs are judged by their sum, which damping of any kind must bring below
            // zero.
            gained += pair.energy() - energy;
        }
    }
    EXPECT_LT(gained, 0);
}

// A hundred double pendulums with twist axes in random directions fall from the level. As they
// start at rest at height 0, their energy is 0, and it must never exceed 1 J per kg, which is a
// height of about 10 cm.
TEST_F(JointTest, AChainWithTwistLimitsSwingsNoHigherThanItFell) {
    RandomGeometry random;
    std::vector<std::array<PhActor*, 2>> chains;
    for (int i = 0; i < 100; ++i) {
        const PhVec3 place(0, 0, 10.0f * i);
        const std::array links{&addBox(place + kAxisX, {}), &addBox(place + kAxisX * 3, {})};
        for (const int link : {0, 1}) {
            auto desc = describe<PhD6JointDesc>(link ? links[0] : nullptr, links[link], place + kAxisX * (2.0f * link),
                                                random.direction());
            desc.xMotion = desc.yMotion = desc.zMotion = PhD6Motion::kLocked;
            // Every second chain may swing about one axis less, so that limit and lock have to
            // work together.
            desc.swing1Motion = i % 2 ? PhD6Motion::kLocked : PhD6Motion::kFree;
            desc.twistMotion = PhD6Motion::kLimited;
            desc.twistLimit.low.value = -0.7f;
            desc.twistLimit.high.value = 0.7f;
            scene->createJoint(desc);
        }
        chains.push_back(links);
    }
    std::vector<float> most(chains.size());
    for (int step = 0; step < 250; ++step) {
        run(1);
        for (size_t i = 0; i < chains.size(); ++i) {
            float energy = 0;
            for (const PhActor* link : chains[i]) {
                // Movement plus height, with heights counted from the pivot. Below it they are
                // negative and balance the speed that was gained.
                energy += link->computeKineticEnergy() + link->getMass() * 9.81f * offsetOf(*link).y;
            }
            most[i] = std::max(most[i], energy / chains[i][0]->getMass());
        }
    }
    EXPECT_LT(std::ranges::max(most), 1);
}

// The limits at 0 and 0 are springs of 10 with a damper of 1, so the joint gives way as soon as a
// torque acts. Damping of the body lets it come to rest within 400 steps, and the angle is
// compared with the formula for two torques.
TEST_F(JointTest, ASoftTwistLimitGivesInProportionToTheTorque) {
    scene->setGravity({});
    BodyDescriptor damped = kRestless;
    damped.angularDamping = 2;
    auto desc = describe<PhD6JointDesc>(nullptr, &addBox({}, damped), {}, kAxisX);
    desc.xMotion = desc.yMotion = desc.zMotion = desc.swing1Motion = desc.swing2Motion = PhD6Motion::kLocked;
    desc.twistMotion = PhD6Motion::kLimited;
    desc.twistLimit = {{0, 0, 10, 1}, {0, 0, 10, 1}};
    scene->createJoint(desc);
    for (const float torque : {0.5f, 1.0f}) {
        for (int step = 0; step < 400; ++step) {
            desc.actor[1]->addTorque({torque, 0, 0});
            run(1);
        }
        // The spring acts on the tangent of a quarter of the angle, of which a step takes back 0.7.
        const PhQuat turn = desc.actor[1]->getGlobalOrientationQuat();
        // Solves torque = 0.7 * 10 * tan(angle / 4) for the angle. A torque of 0.5 gives 4 *
        // atan(0.0714) = 0.29 rad and one of 1 gives 0.57. On the left the angle is read from the
        // quaternion, which here turns about x only.
        EXPECT_NEAR(2 * std::atan2(turn.x, turn.w), 4 * std::atan(torque / 7), 0.03f);
    }
}

// Twenty balls in a level row fall and crack like a whip, with an ordinary ball or a heavy one at
// the end. In each step no joint may gape as wide as the spacing of the balls, and the energy may
// not rise noticeably above its starting value of 0.
TEST_F(JointTest, AChainThatCracksLikeAWhipHoldsTogetherAndGainsNoEnergy) {
    const auto crack = [this](auto link, float load) {
        constexpr float kSpacing = 0.55f;
        std::vector<decltype(link)> links;
        for (int i = 0; i < 20; ++i) {
            const PhVec3 place = kPivot + kAxisX * (kSpacing * i);
            // The right side still reads the former descriptor, whose actor[1] is the ball before,
            // or null for the world at the first one.
            link.actor = {link.actor[1], &addBody(place, PhSphereShapeDesc(0.2f), {.mass = i < 19 ? 1 : load})};
            DynJointDescAnchorFromWorld(link, place - kAxisX * (kSpacing / 2));
            // Keeps a copy of the descriptor, from which the check below finds both anchors again.
            scene->createJoint(links.emplace_back(link));
        }
        for (int step = 0; step < 300; ++step) {
            run(1);
            float energy = 0;
            for (const PhJointDesc& desc : links) {
                const auto [before, ball] = desc.actor;
                // The world has no pose, so the identity stands in for it, and its local anchor is
                // already a world position.
                const PhVec3 end = (before ? before->getGlobalPose() : PhMat34()).transform(desc.localAnchor[0]);
                ASSERT_LT(distance(end, ball->getGlobalPose().transform(desc.localAnchor[1])), kSpacing) << step;
                energy += ball->computeKineticEnergy() + ball->getMass() * kGravity * offsetOf(*ball).y;
            }
            ASSERT_LT(energy, 1) << step;
        }
        // Or it would strike the next.
        for (const PhJointDesc& desc : links) scene->releaseActor(*desc.actor[1]);
    };
    for (const float load : {1.0f, 20.0f}) {
        crack(PhSphericalJointDesc(), load);
        crack(PhPointOnLineJointDesc(), load);
    }
}

// Hangs a chain of six short links with a heavy ball at its end, for tests that treat the ball
// roughly. hang() may be called again and again, provided that the bodies of the former chain have
// been released.
class LoadedChainTest : public JointTest {
protected:
    static constexpr float kLink = 0.5f;
    static constexpr int kLinks = 6;
    // The reach of a sound chain: six links and the half metre by which the load counts as one
    // more, 3.5 m in all.
    static constexpr float kLength = kLink * (kLinks + 1);

    /// Links of mass 1, and the load. All may spin as fast as they like.
    std::vector<PhActor*> hang(float mass) {
        std::vector<PhActor*> links{nullptr};
        for (int i = 0; i <= kLinks; ++i) {
            const PhVec3 top = kAxisY * (-kLink * static_cast<float>(i));
            const PhVec3 place = kPivot + top - kAxisY * (kLink / 2);
            links.push_back(i < kLinks ? &addBody(place, PhBoxShapeDesc({0.05f, kLink / 2, 0.05f}), {.mass = 1})
                                       : &addBody(place, PhSphereShapeDesc(kLink), {.mass = mass}));
            links.back()->setMaxAngularVelocity(kMaxFloat);
            // Neighbouring hinges are at right angles, like the links of a real chain, so that the
            // chain can bend in all directions though each joint has one axis.
            scene->createJoint(describe<PhRevoluteJointDesc>(links[i], links[i + 1], top, i % 2 ? kAxisX : kAxisZ));
        }
        // Takes out the null that stood for the world, so that callers can go through the bodies
        // without a check. The load is the last of them.
        links.erase(links.begin());
        return links;
    }
};

// For one second the ball is put in each step at a point 6 m from the pivot, while the chain
// reaches 3.5 m. Once let go, it must draw together, and from step 300 on no body may be farther
// away than its full length. Nine directions are tried.
TEST_F(LoadedChainTest, ComesTogetherAgainOnceItsLoadWasDraggedTooFarAndLetGo) {
    for (float angle = 0; angle < 2 * kPi; angle += 0.7f) {
        const std::vector<PhActor*> links = hang(30);
        for (int step = 0; step < 50; ++step) {
            putAtRest(*links.back(), PhVec3{std::cos(angle), std::sin(angle), 0} * (2 * kLink * kLinks));
            run(1);
        }
        run(300);
        for (int step = 0; step < 50; ++step) {
            run(1);
            for (const PhActor* link : links) ASSERT_LT(offsetOf(*link).length(), kLength) << angle;
        }
        for (PhActor* link : links) scene->releaseActor(*link);
    }
}

// The ball weighs 500 times as much as a link and is kicked sideways at 6 to 13.5 m/s. The chain
// may stretch for a while. It counts as torn if the ball is still beyond one and a half lengths
// after 300 steps.
TEST_F(LoadedChainTest, IsStretchedButNotTornByAWreckingBallThatIsKicked) {
    int torn = 0;
    for (float speed = 6; speed < 14; speed += 0.5f) {
        const std::vector<PhActor*> links = hang(500);
        links.back()->setLinearVelocity({speed, 0, speed / 5});
        run(300);
        torn += offsetOf(*links.back()).length() > 1.5f * kLength;
        for (PhActor* link : links) scene->releaseActor(*link);
    }
    EXPECT_LE(torn, 2);  // Chance decides about the odd one.
}

// The solver starts a step from the impulses of the step before. These have to be scaled when the
// length of the step changes, and must survive a call that touches the joint. The first case
// alternates steps of 0.02 and 0.008 s, the second sets something on each joint before each step.
TEST_F(JointTest, ALoadedChainSwingsOnThroughUnevenStepsAndChangesOfItsJoints) {
    constexpr float kLongStep = 0.02f;
    for (const auto& [shortStep, changes] : {std::pair{0.008f, false}, {kLongStep, true}}) {
        std::vector<PhActor*> links{nullptr};
        std::vector<PhRevoluteJoint*> joints;
        for (int i = 0; i < 10; ++i) {
            const PhVec3 start = kAxisX * static_cast<float>(i);
            links.push_back(
                &addBody(kPivot + start + kAxisX * 0.5f, PhSphereShapeDesc(0.2f), {.mass = i < 9 ? 1.0f : 3.0f}));
            joints.push_back(&create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(links[i], links[i + 1], start)));
        }
        for (int step = 0; step < 800; ++step) {
            if (changes) {
                // The values have no effect on the joint's behaviour. It is the call as such that
                // must not make the chain start afresh.
                for (PhRevoluteJoint* joint : joints) joint->setBreakable(kMaxFloat, kMaxFloat);
            }
            run(1, step % 2 ? shortStep : kLongStep);
            // The load's middle is 9.5 m from the pivot along the stretched chain, so this permits
            // about 10 % of stretch.
            ASSERT_LT(offsetOf(*links.back()).length(), 10.5f) << shortStep << ' ' << step;
        }
        links.erase(links.begin());
        for (PhActor* link : links) scene->releaseActor(*link);
    }
}

// A game may put a kinematic body somewhere else instead of moving it, and put the bodies that
// hang on it along with it. The joints then fit already. They must not carry the bodies a second
// time, which would show as speed.
TEST_F(JointTest, ABodyThatIsPutFartherWithItsCarrierIsNotTakenAlongTwice) {
    scene->setGravity({});
    for (const float frameRate : {24.0f, 50.0f, 144.0f}) {
        PhActor& carrier = addKinematic(kPivot - kAxisX, kUnitBox);
        PhActor& door = addBox(kAxisX);
        PhActor& lamp = addBox(kAxisY * 2);
        scene->createJoint(describe<PhRevoluteJointDesc>(&carrier, &door));
        scene->createJoint(describe<PhFixedJointDesc>(&lamp, &carrier));
        for (int step = 1, frame = 0; step <= 80; ++step) {
            // Does the frames that are due by the end of this step. At 24 per second some steps
            // get none, at 50 there is one for each, and at 144 there are two or three, so the
            // carrier is seen to move unevenly.
            for (; frame < step * kDt * frameRate; ++frame) {
                // The share of one frame in a turn of 1 rad/s about y and a flight of 3 m/s along
                // z. All three bodies are moved by it about the same point, so they keep their
                // places to one another.
                const PhMat34 turn{PhMat33(PhQuat::fromAxisAngle(kAxisY, 1 / frameRate)), kAxisZ * (3 / frameRate)};
                for (PhActor* actor : {&carrier, &door, &lamp}) {
                    actor->setGlobalPose(
                        {turn.M * actor->getGlobalOrientation(), kPivot + turn.transform(offsetOf(*actor))});
                }
                if (frame == 20) {
                    for (PhActor* actor : {&carrier, &door, &lamp}) {
                        // In one frame the whole group jumps by 50 m, which must not be taken for
                        // a speed either.
                        actor->setGlobalPosition(actor->getGlobalPosition() + kAxisX * 50);
                    }
                }
            }
            run(1);
            for (const PhActor* actor : {&door, &lamp}) {
                EXPECT_LT(actor->getLinearVelocity().length() + actor->getAngularVelocity().length(), 0.1f)
                    << frameRate << ' ' << step;
            }
        }
        for (PhActor* actor : {&carrier, &door, &lamp}) scene->releaseActor(*actor);
    }
}

// A kinematic ship sways by 6 m and rolls by 0.2 rad for 8 s. Below it hangs a chain with a
// heavier last link, and above it a hatch rests on its limit. Both must follow the ship at three
// lengths of step.
TEST_F(JointTest, AChainAndADoorHoldOnAShipThatRocks) {
    for (const float dt : {1 / 30.0f, kDt, 1 / 120.0f}) {
        SCOPED_TRACE(dt);
        PhActor& ship = addKinematic(kPivot, PhBoxShapeDesc({1.5f, 0.2f, 0.5f}));
        std::vector<PhActor*> links{&ship};
        for (int i = 0; i < 8; ++i) {
            const PhVec3 top = kAxisY * -(0.25f + 0.5f * i);
            links.push_back(&addBody(kPivot + top - kAxisY * 0.25f, PhBoxShapeDesc({0.05f, 0.2f, 0.05f}),
                                     {.mass = i == 7 ? 3.0f : 1.0f}));
            scene->createJoint(describe<PhRevoluteJointDesc>(links[i + 1], links[i], top));
        }
        PhActor& hatch = addBody(kPivot + PhVec3(0, 1, 0), PhBoxShapeDesc({1.5f, 0.1f, 0.5f}), {.mass = 10});
        auto hinge = describe<PhRevoluteJointDesc>(&hatch, &ship, {-1.5f, 1, 0});
        hinge.limit = {{0}, {1}};
        hinge.flags = PhRevoluteFlag::kLimit;
        // The lower limit of 0 carries the hatch. If it lagged behind the rolling ship, the angle
        // would leave 0.
        const auto& joint = create<PhRevoluteJoint>(hinge);

        float widestGap = 0;
        for (int step = 1; step * dt <= 8; ++step) {
            const float time = dt * static_cast<float>(step);
            ship.moveGlobalPose({PhMat33(PhQuat::fromAxisAngle(kAxisZ, 0.2f * std::sin(time))),
                                 kPivot + kAxisX * (3 - 3 * std::cos(time))});
            run(1, dt);
            EXPECT_NEAR(joint.getAngle(), 0, 0.05f);
            // Starts with the second link, as links[0] is the ship itself. Neighbouring links have
            // their middles half a metre apart when the chain is sound.
            for (size_t i = 2; i < links.size(); ++i) {
                const float apart = distance(links[i]->getGlobalPosition(), links[i - 1]->getGlobalPosition());
                widestGap = std::max(widestGap, std::fabs(apart - 0.5f));
            }
        }
        EXPECT_LT(widestGap, 0.05f);
        scene->releaseActor(hatch);
        for (PhActor* link : links) scene->releaseActor(*link);
    }
}

// The last of ten boxes weighs ten times as much as the others. At rest its middle should be 9.5 m
// below the pivot, and 0.13 m more is 1.4 %. The chain must also calm down enough to fall asleep.
TEST_F(JointTest, AChainStretchesByLittleOverAPercentUnderTenTimesTheWeightOfALink) {
    PhSphericalJointDesc link;
    for (int i = 0; i < 10; ++i) {
        const PhVec3 top = kPivot - kAxisY * static_cast<float>(i);
        link.actor = {link.actor[1], &addBody(top - kAxisY * 0.5f, kUnitBox, {.mass = i < 9 ? 1.0f : 10.0f})};
        DynJointDescAnchorFromWorld(link, top);
        scene->createJoint(link);
    }
    run(300);
    EXPECT_GT(offsetOf(*link.actor[1]).y, -9.5f - 0.13f);
    EXPECT_TRUE(link.actor[1]->isSleeping());
}

// The chain starts level, so that the ball swings and pulls with more than its weight at the
// bottom. Even then its middle may be no more than 8 % beyond the 9.5 m of the unstretched chain.
TEST_F(JointTest, AWreckingBallOf200TimesALinksWeightStretchesItsChainByLittle) {
    PhSphericalJointDesc link;
    for (int i = 0; i < 10; ++i) {
        const PhVec3 start = kPivot + kAxisX * static_cast<float>(i);
        link.actor = {link.actor[1], &addBody(start + kAxisX * 0.5f, kUnitBall, {.mass = i < 9 ? 1.0f : 200.0f})};
        DynJointDescAnchorFromWorld(link, start);
        scene->createJoint(link);
    }
    for (int step = 0; step < 300; ++step) {
        run(1);
        ASSERT_LT(offsetOf(*link.actor[1]).length(), 9.5f * 1.08f) << step;
    }
}

// Springs replace the hard parts of a ball joint: they hold the anchor, the swing and the twist.
// From a start with speed and spin the box must come to rest where the springs balance the load.
TEST_F(JointTest, TheSpringsOfABallJointPullItToRest) {
    PhActor& box = addBox({});
    auto desc = describe<PhSphericalJointDesc>(nullptr, &box);
    desc.jointSpring = {100, 10};
    desc.swingSpring = {20, 3};
    desc.twistSpring = {20, 3, 0.4f};
    auto& joint = create<PhSphericalJoint>(desc);
    using enum PhSphericalFlag;
    joint.setFlags({kJointSpring, kSidewaysSpring, kSwingSpring, kTwistSpring});
    box.setAngularVelocity({3, 2, 0});
    box.setLinearVelocity(kAxisX);
    run(300);
    // As a step takes back 0.7 of the deviation, the spring of 100 acts like one of 70, and 1 kg
    // sags by g / 70, about 14 cm. Swing returns to 0 and twist goes to its target of 0.4 rad.
    EXPECT_THAT(offsetOf(box), IsNear({0, -kGravity / 70, 0}, 5e-3f));
    EXPECT_THAT(box.getGlobalOrientation(), IsNear(PhMat33(PhQuat::fromAxisAngle(kAxisZ, 0.4f)), 0.01f));
}

// A distance limit acts only once it is passed by 0.025. Hanging from a maximum of 2 the box rests
// at -2.025, and standing on a minimum of 1 at 0.975. With a spring of 100 it sinks by a further g
// / 70.
TEST_F(JointTest, ADistanceJointGivesByTheSkinWidth) {
    using enum PhDistanceFlag;
    const struct {
        float startY;
        DistanceSettings settings;
        float restY;
    } cases[] = {
        {-1, {2, 0, {}, kMaximum}, -2.025f},
        {3, {0, 1, {}, kMinimum}, 0.975f},
        {-3, {2, 2, {}, {kMaximum, kMinimum}}, -2.025f},
        {-2, {2, 0, {100, 10}, {kMaximum, kSpring}}, -2.025f - kGravity / 70},
    };
    for (const auto& [startY, settings, restY] : cases) {
        PhActor& box = addBox({0, startY, 0});
        auto desc = describe<PhDistanceJointDesc>(nullptr, &box);
        // Puts the second anchor in the middle of the box, so that the distance counts from the
        // pivot to there. describe() had put both anchors on the pivot.
        desc.localAnchor[1] = {};
        // Overwrites the limits, the spring and the flags of the kind alone and leaves the actors
        // and anchors as they are.
        static_cast<DistanceSettings&>(desc) = settings;
        scene->createJoint(desc);
        run(200);
        EXPECT_NEAR(offsetOf(box).y, restY, 2e-3f) << startY;
        scene->releaseActor(box);
    }
}

// Two boxes hang 10 m below two pulleys, on one rope. The joint keeps the first length plus ratio
// times the second at desc.distance, which is chosen so that the rope is just taut at the start.
class PulleyTest : public JointTest {
protected:
    PhPulleyJoint& hang(float mass0, float mass1, float ratio) {
        left.setMass(mass0);
        right.setMass(mass1);
        PhPulleyJointDesc desc;
        desc.actor = {&left, &right};
        desc.pulley = {kPivot + PhVec3(-2, 10, 0), kPivot + PhVec3(2, 10, 0)};
        desc.distance = 10 + 10 * ratio;
        desc.ratio = ratio;
        return create<PhPulleyJoint>(desc);
    }

    PhActor& left = addBox({-2, 0, 0});
    PhActor& right = addBox({2, 0, 0});
};

// With 3 and 1 kg the surplus of 2 kg moves 4 kg, so the acceleration is g / 2. After one second
// the speed is g / 2, and the heavy side has sunk by g / 4.
TEST_F(PulleyTest, AcceleratesByTheDifferenceOfTheWeights) {
    hang(3, 1, 1);
    run(50);
    // Weighed by mass, because the rope is slack for a step now and then.
    EXPECT_NEAR((right.getLinearVelocity().y - 3 * left.getLinearVelocity().y) / 4, kGravity / 2, 0.01f);
    EXPECT_NEAR(offsetOf(left).y, -kGravity / 4, 0.1f);
    // What one side loses the other gains, as long as the rope keeps its length.
    EXPECT_NEAR(offsetOf(left).y + offsetOf(right).y, 0, 0.02f);
}

// With a ratio of 2 the second rope pulls twice as hard, so 1 kg balances 2 kg and the boxes keep
// the speed they are given. The first sinks by 1 m/s and the second rises by half of that, so 1 -
// 2 * 0.5 = 0 keeps the rope's length. In 2 s this makes -2 and 1.
TEST_F(PulleyTest, ARatioTradesForceForTravel) {
    hang(1, 2, 2);
    left.setLinearVelocity({0, -1, 0});
    right.setLinearVelocity({0, 0.5f, 0});
    run(100);
    EXPECT_NEAR(offsetOf(left).y, -2, 0.02f);
    EXPECT_NEAR(offsetOf(right).y, 1, 0.02f);
}

// The motor draws in the first side at 1 m/s against the surplus of 2 kg. After 1 s the box is 1 m
// higher. Later it arrives at its pulley, 10 m up, and has to stop there instead of being pulled
// through.
TEST_F(PulleyTest, AMotorWindsTheHeavierSideUp) {
    hang(3, 1, 1).setMotor({1, 100});
    run(50);
    EXPECT_NEAR(offsetOf(left).y, 1, 0.02f);
    EXPECT_NEAR(offsetOf(right).y, -1, 0.02f);
    run(1000);
    EXPECT_NEAR(offsetOf(left).y, 10, 0.1f);
    EXPECT_NEAR(left.getLinearVelocity().length(), 0, 0.02f);
}

TEST_F(PulleyTest, OnlyARigidOnePushes) {
    scene->setGravity({});
    for (const bool isRigid : {false, true}) {
        PhPulleyJoint& pulley = hang(1, 1, 1);
        if (isRigid) pulley.setFlags(PhPulleyFlag::kRigid);
        left.setLinearVelocity(kAxisY);
        run(50);
        EXPECT_NEAR(left.getLinearVelocity().y, isRigid ? 0.5f : 1, 0.02f);
        EXPECT_NEAR(right.getLinearVelocity().y, isRigid ? -0.5f : 0, 0.02f);
        scene->releaseJoint(pulley);
        putAtRest(left, -kAxisX * 2);
        putAtRest(right, kAxisX * 2);
    }
}

// Drives pull the box to a place along x and to an orientation and move it evenly along y. The
// targets are set after the first step, so they have to reach a joint that is already running.
TEST_F(JointTest, TheDrivesOfAD6JointFollowTheirTargets) {
    scene->setGravity({});
    PhActor& box = addBox({});
    auto desc = describe<PhD6JointDesc>(nullptr, &box, {}, kAxisX);
    // With the axis along x and the normal along y on both sides, the joint's frame agrees with
    // the world's, and the targets can be read as world coordinates.
    desc.localNormal = {kAxisY, kAxisY};
    desc.xDrive = desc.orientationDrive = {PhDriveType::kPosition, 100, 20};
    desc.yDrive = {PhDriveType::kVelocity};
    desc.flags = PhD6Flag::kSlerpDrive;
    auto& joint = create<PhD6Joint>(desc);
    run(1);

    const PhQuat turn = PhQuat::fromAxisAngle(PhVec3(1, 1, 0).unit(), 1);
    joint.setDrivePosition({2, 0, 0});
    joint.setDriveOrientation(turn);
    joint.setDriveLinearVelocity({0, 0.5f, 0});
    run(200);
    // Along y there is a speed of 0.5 m/s for 4 s, which makes 2 m, while x has reached its target
    // of 2.
    EXPECT_THAT(offsetOf(box), IsNear({2, 2, 0}, 0.02f));
    EXPECT_THAT(box.getGlobalOrientation(), IsNear(PhMat33(turn), 0.02f));
}

// Three position drives carry a lift to a point 3 m from its anchor. Their forces have to act on
// the lift itself and not at the far anchor. Otherwise they would tilt it if it is free to turn,
// or let it sag more the farther out it is.
TEST_F(JointTest, ALiftOnDrivesStaysLevelAndSagsNoMoreFurtherOut) {
    for (const PhD6Motion turns : {PhD6Motion::kFree, PhD6Motion::kLocked}) {
        PhActor& lift = addBody(kPivot, PhBoxShapeDesc({0.4f, 0.05f, 0.2f}));
        auto desc = describe<PhD6JointDesc>(nullptr, &lift, {}, kAxisX);
        desc.localNormal = {kAxisY, kAxisY};
        desc.twistMotion = desc.swing1Motion = desc.swing2Motion = turns;
        desc.xDrive = desc.yDrive = desc.zDrive = {PhDriveType::kPosition, 2000, 100};
        create<PhD6Joint>(desc).setDrivePosition({3, 1, 0});
        run(150);
        // The spring of 2000 counts for 0.7 of that, so 1 kg lowers the lift by g / 1400, about 7
        // mm.
        EXPECT_THAT(offsetOf(lift), IsNear({3, 1 - kGravity / (0.7f * 2000), 0}, 2e-3f));
        EXPECT_THAT(lift.getGlobalOrientation(), IsNear(PhMat33(), 1e-3f));
        scene->releaseActor(lift);
    }
}

TEST_F(JointTest, TwoFingersOnSpringsLiftACrateWithoutShaking) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.8f, .staticFriction = 0.8f});
    for (const auto& [dt, mass, halfHeight] :
         {std::tuple{1 / 60.0f, 3.0f, 0.14f}, {1 / 60.0f, 5.0f, 0.1f}, {1 / 50.0f, 10.0f, 0.1f}}) {
        PhActor& palm = addKinematic({0, 0.4f, 0}, PhBoxShapeDesc({0.4f, 0.05f, 0.1f}));
        PhActor& crate = addBody({0, 0.17f, 0}, PhBoxShapeDesc(PhVec3(0.2f)), {.mass = mass});
        std::vector<PhActor*> bodies{&palm, &crate};
        for (const float side : {-1.0f, 1.0f}) {
            const PhBoxShapeDesc shape({0.03f, halfHeight, 0.1f});
            bodies.push_back(&addBody({side * 0.25f, 0.2f, 0}, shape, {.mass = 0.5f}));
            PhD6JointDesc desc;
            desc.actor = {&palm, bodies.back()};
            DynJointDescAnchorFromWorld(desc, {side * 0.25f, 0.35f, 0});
            DynJointDescAxisFromWorld(desc, kAxisX);
            desc.yMotion = desc.zMotion = PhD6Motion::kLocked;
            desc.swing1Motion = desc.swing2Motion = desc.twistMotion = PhD6Motion::kLocked;
            desc.xDrive = {PhDriveType::kPosition, 2000, 100};
            // Aims 0.15 m inwards, but after 2 cm the finger meets the crate. The 0.13 m that are
            // left press it with at most 2000 * 0.13 = 260 N.
            desc.drivePosition = {-0.15f * side, 0, 0};
            scene->createJoint(desc);
        }
        run(60, dt);
        constexpr float kSpeed = 0.6f;
        for (int step = 1; step <= 100; ++step) {
            palm.moveGlobalPosition({0, 0.4f + kSpeed * dt * static_cast<float>(step), 0});
            run(1, dt);
            // The first 50 steps are for the jolt of starting. After that the crate has to keep
            // the speed of the hand in each step.
            if (step > 50) {
                EXPECT_NEAR(crate.getLinearVelocity().y, kSpeed, 0.1f) << mass << ' ' << step;
            }
        }
        for (PhActor* body : bodies) scene->releaseActor(*body);
    }
}

// A velocity drive turns one box, and a gear joint ties the twist of a second one to it. The ratio
// of -3 turns 2 rad/s into -6. Neither box is damped, so the speeds can be compared directly.
TEST_F(JointTest, AD6GearPassesTheSpinOfAVelocityDriveOn) {
    scene->setGravity({});
    BodyDescriptor undamped = kRestless;
    undamped.angularDamping = 0;
    PhActor& driven = addBox({}, undamped);
    PhActor& follower = addBox({3, 0, 0}, undamped);
    auto motor = describe<PhD6JointDesc>(&driven, nullptr, {}, kAxisX);
    motor.twistDrive = {PhDriveType::kVelocity};
    auto gear = describe<PhD6JointDesc>(&driven, &follower, {}, kAxisX);
    gear.flags = PhD6Flag::kGear;
    gear.ratio = -3;
    create<PhD6Joint>(gear);
    auto& joint = create<PhD6Joint>(motor);
    run(1);

    joint.setDriveAngularVelocity({2, 0, 0});
    run(25);
    EXPECT_THAT(driven.getAngularVelocity(), IsNear({2, 0, 0}, 0.01f));
    EXPECT_THAT(follower.getAngularVelocity(), IsNear({-6, 0, 0}, 0.01f));
}

// A slider along y falls on a plane 1 m below and bounces off it, while a second plane closes the
// way up. The point that may not pass the planes is fixed to either side of the joint.
TEST_F(JointTest, LimitPlanesEndASlidersTravel) {
    for (const bool pointIsOnActor1 : {true, false}) {
        PhActor& box = addBox({});
        PhActor* const world = nullptr;
        PhJoint& slider = *scene->createJoint(
            describe<PhPrismaticJointDesc>(pointIsOnActor1 ? world : &box, pointIsOnActor1 ? &box : world, {}, kAxisY));
        slider.setLimitPoint(kPivot, pointIsOnActor1);
        // The normal has length 2 and is brought to length 1. The last value is the restitution.
        slider.addLimitPlane(kAxisY * 2, kPivot - kAxisY, 0.5f);
        slider.addLimitPlane(-kAxisY, kPivot + kAxisY);

        float fastestRise = 0;
        for (int step = 0; step < 150; ++step) {
            run(1);
            fastestRise = std::max(fastestRise, box.getLinearVelocity().y);
        }
        // After a fall of 1 m the box arrives with sqrt(2 g), and a restitution of 0.5 sends it
        // back with half of this.
        EXPECT_NEAR(fastestRise, std::sqrt(2 * kGravity) / 2, 0.15f);
        EXPECT_NEAR(offsetOf(box).y, -1.025f, 0.01f);

        PhVec3 normal;
        float d = 0;
        slider.resetLimitPlaneIterator();
        EXPECT_TRUE(slider.getNextLimitPlane(normal, d));
        // The answer says whether more planes follow. With two planes the first call gives true
        // and the second gives false, and normal and d then hold the plane that was added first.
        EXPECT_FALSE(slider.getNextLimitPlane(normal, d));
        EXPECT_THAT(normal, IsNear(kAxisY));
        // The plane is dot(n, p) + d = 0. For the normal y and a point 1 m below the pivot, d is 1
        // - kPivot.y.
        EXPECT_NEAR(d, 1 - kPivot.y, 1e-4f);
        EXPECT_FALSE(slider.hasMoreLimitPlanes() || slider.getNextLimitPlane(normal, d));
        expectReport("Joint::getNextLimitPlane: you didn't call resetLimitPlaneIterator first!",
                     PhErrorCode::kInvalidOperation);

        // Without its planes the slider ends nowhere, and the box goes on falling.
        slider.purgeLimitPlanes();
        run(20);
        EXPECT_LT(offsetOf(box).y, -1.5f);
        scene->releaseActor(box);
    }
}

// Tears a chain of three apart and expects one step to close the gaps to the permitted 0.1. This
// works only from the root outwards: to move a link after its follower has been put in place would
// open that joint again.
TEST_F(JointTest, ProjectionClosesAStretchedChainFromItsRoot) {
    constexpr float kAllowedGap = 0.1f;
    const auto stretchAndStep = [&](auto desc) {
        desc.projectionDistance = kAllowedGap;
        desc.projectionMode = PhProjectionMode::kPosition;
        // The free end is made first, and the middle joint has its sides exchanged.
        const std::array links{&addBox({5, 0, 0}, {}), &addBox({3, 0, 0}, {}), &addBox({1, 0, 0}, {})};
        const std::array<std::array<PhActor*, 2>, 3> sides{
            {{links[1], links[0]}, {links[1], links[2]}, {nullptr, links[2]}}};
        std::vector<decltype(desc)> joints;
        // The joints sit at 4, 2 and 0 m, from the free end to the root.
        for (int i = 0; i < 3; ++i) {
            desc.actor = sides[i];
            DynJointDescAnchorFromWorld(desc, kPivot + kAxisX * static_cast<float>(4 - 2 * i));
            scene->createJoint(joints.emplace_back(desc));
        }
        // Five times the distance puts the links at 25, 15 and 5 m. The root joint then gapes by 4
        // m and the other two by 8.
        for (PhActor* link : links) link->setGlobalPosition(kPivot + offsetOf(*link) * 5);
        run(1);

        for (const auto& joint : joints) {
            const auto anchor = [&](int side) {
                return (joint.actor[side] ? joint.actor[side]->getGlobalPose() : PhMat34())
                    .transform(joint.localAnchor[side]);
            };
            EXPECT_NEAR(distance(anchor(0), anchor(1)), kAllowedGap, 1e-3f) << static_cast<int>(desc.getType());
        }
        for (PhActor* link : links) scene->releaseActor(*link);
    };
    scene->setGravity({});
    stretchAndStep(PhSphericalJointDesc());
    stretchAndStep(PhRevoluteJointDesc());
    PhD6JointDesc d6;
    d6.xMotion = d6.yMotion = d6.zMotion = PhD6Motion::kLocked;
    stretchAndStep(d6);
}

// Projection shifts bodies without regard to their speed. It must neither lift a load for nothing
// nor cover up that it is falling. A chain with 100 kg at its end is let go once hanging and once
// level, with three kinds of joint.
TEST_F(JointTest, AProjectedChainHidesNoSpeedAndGainsNoEnergyWhateverItCarries) {
    const auto check = [this](auto link, const PhVec3& along) {
        std::vector<PhActor*> bodies{nullptr};
        for (int i = 0; i < 10; ++i) {
            bodies.push_back(&addBox(along * (i + 0.5f), {.mass = i < 9 ? 1.0f : 100.0f}));
            // Makes a fresh descriptor for each link, which resets the settings, so the projection
            // is switched on again below.
            link = describe<decltype(link)>(bodies[i], bodies[i + 1], along * i);
            if constexpr (requires { link.xMotion; }) link.xMotion = link.yMotion = link.zMotion = PhD6Motion::kLocked;
            link.projectionMode = PhProjectionMode::kPosition;
            link.projectionDistance = 0.01f;
            scene->createJoint(link);
        }
        bodies.erase(bodies.begin());
        const auto measureEnergy = [&bodies] {
            float sum = 0;
            for (const PhActor* body : bodies)
                sum += body->computeKineticEnergy() + body->getMass() * kGravity * offsetOf(*body).y;
            return sum;
        };
        const float energy = measureEnergy();
        for (int step = 0; step < 500; ++step) {
            run(1);
            // For the load of 100 kg, 20 J is a height of 2 cm.
            ASSERT_LT(measureEnergy(), energy + 20);
        }
        // Let go hanging straight down, the chain has no reason to move, so at the end it must be
        // at rest. The level one is still swinging and is judged by its energy alone.
        if (along.y != 0) {
            EXPECT_LT(bodies.back()->getLinearVelocity().length(), 0.1f);
        }
        for (PhActor* body : bodies) scene->releaseActor(*body);
    };
    for (const PhVec3& along : {-kAxisY, kAxisX}) {
        check(PhSphericalJointDesc(), along);
        check(PhRevoluteJointDesc(), along);
        check(PhD6JointDesc(), along);
    }
}

TEST_F(JointTest, AVelocityDriveBetweenFreeBodiesKeepsTheirAngularMomentum) {
    scene->setGravity({});
    PhActor& first = addBox({}, {});
    PhActor& second = addBox({0, 3, 0}, {});
    auto desc = describe<PhD6JointDesc>(&first, &second, {}, kAxisX);
    // Moves the second anchor to the middle of the second box, so that the two anchors are 3 m
    // apart across the direction of the drive.
    desc.localAnchor[1] = {};
    desc.swing1Motion = desc.swing2Motion = desc.twistMotion = PhD6Motion::kLocked;
    desc.xDrive.type = PhDriveType::kVelocity;
    desc.driveLinearVelocity = {1, 0, 0};
    scene->createJoint(desc);
    run(100);
    PhVec3 momentum;
    for (const PhActor* box : {&first, &second}) {
        // The flight about the pivot and the spin of a cube of 1 kg, whose inertia is 1/6.
        momentum += cross(offsetOf(*box), box->getLinearVelocity()) + box->getAngularVelocity() / 6;
    }
    // Makes sure that the drive has moved something, since resting boxes would have no angular
    // momentum either.
    EXPECT_GT(first.getLinearVelocity().length(), 0.01f);
    EXPECT_NEAR(momentum.length(), 0, 0.01f);
}

// Turns a box 1.5 rad away in a single jump and looks at how far one step brings it back.
// Projection may leave its angle of 0.05 beyond what the joint permits, and it must not touch a
// turn in which the joint is free.
TEST_F(JointTest, ProjectionTurnsABodyBackToItsProjectionAngle) {
    const auto angleAfterStep = [&](auto desc, const PhVec3& axis) {
        PhActor& box = addBox({});
        desc.actor = {nullptr, &box};
        desc.projectionMode = PhProjectionMode::kPose;
        desc.projectionAngle = 0.05f;
        DynJointDescAnchorFromWorld(desc, kPivot);
        scene->createJoint(desc);
        box.setGlobalOrientationQuat(PhQuat::fromAxisAngle(axis, 1.5f));
        run(1);
        const PhQuat q = box.getGlobalOrientationQuat();
        scene->releaseActor(box);
        // The part of the quaternion along the axis gives the angle with its sign, so a box that
        // was turned too far back would be noticed.
        return 2 * std::atan2(dot(q.vector(), axis), q.w);
    };
    // Turning about x is forbidden to a hinge about z, so 0.05 is left. Turning about z is its
    // freedom, so the full 1.5 stay.
    EXPECT_NEAR(angleAfterStep(PhRevoluteJointDesc(), kAxisX), 0.05f, 1e-3f);
    EXPECT_NEAR(angleAfterStep(PhRevoluteJointDesc(), kAxisZ), 1.5f, 1e-3f);

    using enum PhD6Motion;
    // The expected angle is the limit plus 0.05. Twist backwards has the limit 0.1 and gives 0.15,
    // swing1 about x has 0.2 and gives 0.25, swing2 about y has 0.3 and gives 0.35. In the last
    // case swing1 is free, and nothing is taken back.
    const struct {
        PhD6Motion twist, swing1, swing2;
        PhVec3 axis;
        float angle;
    } cases[] = {{kLocked, kFree, kFree, kAxisZ, 0.05f},     {kLimited, kFree, kFree, -kAxisZ, 0.15f},
                 {kFree, kLocked, kLocked, kAxisX, 0.05f},   {kFree, kLimited, kLocked, kAxisX, 0.25f},
                 {kFree, kLimited, kLimited, kAxisY, 0.35f}, {kLocked, kFree, kLocked, kAxisX, 1.5f}};
    for (const auto& [twist, swing1, swing2, axis, angle] : cases) {
        PhD6JointDesc d6;
        std::tie(d6.twistMotion, d6.swing1Motion, d6.swing2Motion) = std::tie(twist, swing1, swing2);
        d6.twistLimit = {{-0.1f}, {0.4f}};
        d6.swing1Limit.value = 0.2f;
        d6.swing2Limit.value = 0.3f;
        EXPECT_NEAR(angleAfterStep(d6, axis), angle, 1e-3f) << axis;
    }
}

}  // namespace
}  // namespace ph::test
