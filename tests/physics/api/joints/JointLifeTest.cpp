/*
 * Puts joints through their life: creation, changes while they run, breaking, release, saving,
 * drawing and random abuse. A test builds bodies round kPivot, makes joints from descriptors,
 * advances the scene with run() and then reads the state of the joint, the place of the bodies or
 * what the callbacks of the shared listener wrote down. Where forEachKind serves all ten kinds in
 * turn, the visitor has to release its joint, and to put back a body that has moved before it
 * returns, since the next descriptor is worked out from the poses of that moment.
 */
#include <random>

#include "tests/physics/api/joints/JointFixture.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using testing::ElementsAre;

// The impulse that gravity gives 1 kg in one step. Breaking limits are compared with the impulse
// of a step and not with a force, so the limits below are multiples of this: 1.1 times it carries
// a resting box of 1 kg, 0.9 times it does not.
constexpr float kWeightPerStep = kGravity * kDt;

// Gravity is turned along x, the one direction in which all kinds from forEachKind resist, so that
// the box hangs from the hook by its joint. The load is 1 weight per step: the limit of 10 carries
// it for 30 steps, and the limit of 0.4, set on the running joint, gives way.
TEST_F(JointTest, EachKindBreaksOnceWhenAStepNeedsMoreThanItsLimit) {
    std::vector<float> breaks;
    // The comma stores the impulse and then answers false, which leaves the broken joint in the
    // scene. The test needs that, because it still reads the state and releases the joint itself.
    listener.onBreak = [&](float impulse, PhJoint&) { return breaks.push_back(impulse), false; };
    PhActor& hook = addKinematic(kPivot - kAxisX, kUnitBox);
    PhActor& box = addBox({1, 0, 0});
    scene->setGravity({kGravity, 0, 0});

    forEachKind(&hook, &box, [&](const auto& desc) {
        SCOPED_TRACE(static_cast<int>(desc.getType()));
        PhJoint& joint = *scene->createJoint(desc);
        joint.setBreakable(10 * kWeightPerStep, kMaxFloat);
        run(30);
        EXPECT_EQ(joint.getState(), PhJointState::kSimulating);

        // Lowers the limit of a joint that has already been solved for 30 steps, so the new value
        // must reach the solver without the joint being made again.
        joint.setBreakable(0.4f * kWeightPerStep, kMaxFloat);
        run(30);
        // Exactly one entry, although 30 steps were run, shows that a broken joint is not reported
        // again. The impulse in the report is the limit and not the larger load. The exchange also
        // empties the list for the next kind.
        EXPECT_THAT(std::exchange(breaks, {}), ElementsAre(0.4f * kWeightPerStep));
        EXPECT_EQ(joint.getState(), PhJointState::kBroken);
        // Starting from x = 1, the box must have fallen more than 1 m, so the broken joint really
        // has let go and not merely changed its state.
        EXPECT_GT(offsetOf(box).x, 2);
        scene->releaseJoint(joint);
        // The box has fallen away by now. The next kind's anchors are computed from its pose as
        // soon as this visitor returns, and the fixture wants it at x = 1.
        putAtRest(box, kAxisX);
    });
}

// The load is one weight whatever its direction, so 1.1 must hold and 0.9 must break in all four.
// A limit that was compared axis by axis would fail here: along (1, 1, 1) an axis bears only 1 /
// sqrt(3) = 0.58 of the weight, and 0.9 would hold.
TEST_F(JointTest, BreaksUnderTheSameLoadWhicheverWayItPulls) {
    for (const PhVec3& down : {PhVec3(1, 0, 0), PhVec3(1, 1, 0), PhVec3(1, 1, 1), PhVec3(-1, 2, 5)}) {
        scene->setGravity(down.unit() * kGravity);
        // Takes a function that makes the descriptor instead of a descriptor, because a new box is
        // needed for each limit and the descriptor holds its address.
        const auto check = [&](auto describeJoint) {
            for (const float limit : {1.1f, 0.9f}) {
                // The box sits right on the anchor. With no lever arm its weight puts no torque on
                // the joint, and the force limit alone decides.
                PhActor& box = addBox({});
                PhJoint& joint = *scene->createJoint(describeJoint(box));
                joint.setBreakable(limit * kWeightPerStep, kMaxFloat);
                run(10);
                EXPECT_EQ(joint.getState(), limit > 1 ? PhJointState::kSimulating : PhJointState::kBroken);
                scene->releaseActor(box);
            }
        };
        SCOPED_TRACE(testing::Message() << down.x << " " << down.y << " " << down.z);
        check([](PhActor& box) { return describe<PhFixedJointDesc>(nullptr, &box); });
        check([](PhActor& box) { return describe<PhRevoluteJointDesc>(nullptr, &box); });
        check([](PhActor& box) { return describe<PhSphericalJointDesc>(nullptr, &box); });
        // A slider can bear the weight only across its axis. The cross product gives an axis at
        // right angles to the load: for down = (1, 0, 0) it is (0, -1, 0). None of the four
        // directions is parallel to z + x, so it never vanishes.
        check([&](PhActor& box) {
            return describe<PhPrismaticJointDesc>(nullptr, &box, {}, cross(down, kAxisZ + kAxisX));
        });

        // The same for the torque limit. A torque of 1 acts for kDt and so gives an angular
        // impulse of kDt, which lies between 0.9 kDt and 1.1 kDt. The force limit is out of reach,
        // so that the weight cannot break the joint instead.
        for (const float limit : {1.1f, 0.9f}) {
            PhActor& box = addBox({});
            PhJoint& joint = *scene->createJoint(describe<PhFixedJointDesc>(nullptr, &box));
            joint.setBreakable(kMaxFloat, limit * kDt);
            for (int step = 0; step < 10; ++step) {
                box.addTorque(down.unit());
                run(1);
            }
            EXPECT_EQ(joint.getState(), limit > 1 ? PhJointState::kSimulating : PhJointState::kBroken) << "by a torque";
            scene->releaseActor(box);
        }
    }
}

// A joint that is about to break must not give way softly first. Two hinges at the ends carry a
// deck with a load on it, and until one of them breaks the deck may sink by no more than 5 cm.
// Whether a given limit holds is not asked here.
TEST_F(JointTest, AnOverloadedBridgeBreaksAtOnceAndDoesNotStretchFirst) {
    constexpr float kDeckMass = 500;
    for (const float cargoMass : {2000.0f, 4000.0f}) {
        for (const float limit : {1.25f, 1.11f, 0.9f}) {
            SCOPED_TRACE(testing::Message() << cargoMass << " " << limit);
            PhActor& deck = addBody(kPivot, PhBoxShapeDesc({2, 0.15f, 6}), {.mass = kDeckMass});
            std::vector<PhJoint*> hinges;
            for (const float end : {-6.0f, 6.0f}) {
                hinges.push_back(
                    scene->createJoint(describe<PhRevoluteJointDesc>(nullptr, &deck, kAxisZ * end, kAxisX)));
                // Each hinge bears half of the deck and the cargo. With 2000 kg of cargo that is
                // (500 + 2000) / 2 = 1250 kg, so the factor 0.9 sets the limit to the weight of
                // 1125 kg for one step.
                hinges.back()->setBreakable(limit * (kDeckMass + cargoMass) / 2 * kWeightPerStep, kMaxFloat);
            }
            // The half heights add up to 0.15 + 0.75 = 0.9, so at 0.85 the cargo starts 5 cm deep
            // in the deck, and contact and hinges are loaded from the first step.
            PhActor& cargo = addBody(kPivot + kAxisY * 0.85f, PhBoxShapeDesc({1, 0.75f, 1.5f}), {.mass = cargoMass});
            const auto holds = [](const PhJoint* hinge) { return hinge->getState() != PhJointState::kBroken; };
            // Stops in the step in which the first hinge breaks. Run any longer, and the check
            // below would see the deck falling, which is no stretching of the hinges.
            for (int step = 0; step < 200 && std::ranges::all_of(hinges, holds); ++step) run(1);
            EXPECT_GT(offsetOf(deck).y, -0.05f);
            for (PhActor* actor : {&deck, &cargo}) scene->releaseActor(*actor);
        }
    }
}

// The limit or the motor keeps the arm from turning, but the weight still goes through the anchor.
// The hinge has to count it in full: a limit of 1.5 weights holds and one of 0.8 breaks, whichever
// of the two holds the arm.
TEST_F(JointTest, ALimitOrAMotorThatHoldsAnArmHidesNothingOfTheLoadThatBreaksItsHinge) {
    for (const PhRevoluteFlag holder : {PhRevoluteFlag::kLimit, PhRevoluteFlag::kMotor}) {
        for (const float limit : {1.5f, 0.8f}) {
            PhActor& arm = addBox(kAxisX);
            auto& hinge = create<PhRevoluteJoint>(describe<PhRevoluteJointDesc>(nullptr, &arm));
            hinge.setLimits({{-0.02f, 0}, {0.02f, 0}});
            // The arm's weight acts 1 m from the axis, so holding it takes an angular impulse of 1
            // weight per step. The motor may use 10 and is not what gives way.
            hinge.setMotor({0, 10 * kWeightPerStep});
            // Comes after both setters, so that just the chosen one of the two is at work whatever
            // they did to the flags.
            hinge.setFlags(holder);
            hinge.setBreakable(limit * kWeightPerStep, kMaxFloat);
            run(30);
            EXPECT_EQ(hinge.getState() == PhJointState::kBroken, limit < 1) << limit;
            scene->releaseActor(arm);
        }
    }
}

TEST_F(JointTest, AHingeOnATurntableBearsNoMoreThanItTakesToTurnItsBody) {
    constexpr float kSpeed = 1;
    constexpr float kInertia = 1.0f / 6;  // Of a cube of 1 kg and 1 m.
    for (const bool breaks : {false, true}) {
        PhActor& table = addBox({}, {.flags = PhBodyFlag::kKinematic});
        PhActor& box = addBox({});
        auto desc = describe<PhRevoluteJointDesc>(&box, &table);
        desc.maxTorque = kSpeed * kInertia * (breaks ? 0.9f : 1.1f);
        const PhJoint& joint = *scene->createJoint(desc);
        // A step with the table at rest comes first, so that the turn is the only thing that loads
        // the hinge in the step that is judged.
        run(1);
        table.moveGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisY, kSpeed * kDt));
        run(1);
        EXPECT_EQ(joint.getState() == PhJointState::kBroken, breaks);
        for (PhActor* actor : {&table, &box}) scene->releaseActor(*actor);
    }
}

// Three equal welds break in the same step, and the callback changes the scene in the middle of
// the reports. The order of the reports, the guard against re-entry and the joint counts must all
// stand up to it.
TEST_F(JointTest, TheReportOfABreakComesFirstAndMayChangeTheScene) {
    addStatic(kPivot, asTrigger(PhSphereShapeDesc(3)));
    PhActor& box = addBox({1, 0, 0});
    auto desc = describe<PhFixedJointDesc>(nullptr, &box);
    // Stopping a spin of 1 rad/s takes an angular impulse of 1/6. Even shared by three joints that
    // is about 0.056 for each, well above the limit of 0.01, so that all three break at once.
    box.setAngularVelocity(kAxisZ);
    desc.maxTorque = 0.01f;
    const std::array joints{scene->createJoint(desc), scene->createJoint(desc), scene->createJoint(desc)};

    std::vector<std::string> reports;
    listener.onTrigger = [&](auto&&...) { reports.push_back("trigger"); };
    listener.onBreak = [&](float impulse, PhJoint& joint) {
        reports.push_back("break");
        EXPECT_EQ(impulse, 0.01f);
        // New shapes are refused while a callback runs: the call returns null and reports a
        // re-entry. Releasing a joint, as below, is allowed.
        EXPECT_EQ(box.createShape(kUnitBall), nullptr);
        expectReport(kReentry, PhErrorCode::kInvalidOperation);
        // At the first report the other two are still waiting. Should the reported joint be
        // joints[1], the choice falls on joints[0], otherwise on joints[1], so it is never the
        // reported one.
        if (reports.size() == 1) {
            // One that still waits for its report, and the reported one in spite of the answer.
            scene->releaseJoint(*joints[&joint == joints[1] ? 0 : 1]);
            scene->releaseJoint(joint);
        }
        // Asks the scene to release the reported joint. In the first report that has been done
        // already, so the answer must not release it twice.
        return true;
    };
    run(1);
    // Two reports for three broken joints: the one that was released while it waited is not
    // reported any more. The trigger that the box touches in the same step comes last.
    EXPECT_THAT(reports, ElementsAre("break", "break", "trigger"));
    EXPECT_EQ(scene->getNbJoints(), 0u);
    EXPECT_EQ(scene->getStats().joints.current, 0);
    EXPECT_EQ(scene->getStats().joints.peak, 3);
}

// Walks through whatever decides if two jointed boxes collide: the joint, the global parameter,
// the joint's own flag, its release and its breaking. A default distance joint restricts no
// movement, so the contact alone can push the boxes apart.
TEST_F(JointTest, JointedBodiesCollideOnlyIfAskedOrOnceTheJointIsGone) {
    scene->setGravity({});
    PhActor& a = addBox({-0.3f, 0, 0});
    PhActor& b = addBox({0.3f, 0, 0});
    // Puts the boxes back with their centres 0.6 apart, which is 0.4 deep for edges of 1 m. If
    // they collide, 10 steps drive b from 0.3 beyond 0.35; if the pair is filtered, it stays.
    const auto arePushedApart = [&] {
        for (PhActor* body : {&a, &b}) body->setGlobalPose({.t = kPivot + kAxisX * (body == &a ? -0.3f : 0.3f)});
        run(10);
        return offsetOf(b).x > 0.35f;
    };
    EXPECT_TRUE(arePushedApart());

    auto desc = describe<PhDistanceJointDesc>(&a, &b);
    auto& joint = create<PhDistanceJoint>(desc);
    EXPECT_FALSE(arePushedApart());
    sdk.setParameter(PhParameter::kFilterJointedPairs, 0);
    EXPECT_TRUE(arePushedApart());
    sdk.setParameter(PhParameter::kFilterJointedPairs, 1);
    EXPECT_FALSE(arePushedApart());

    desc.jointFlags |= PhJointFlag::kCollisionEnabled;
    // The flag is changed on the running joint, so the pair, which was filtered until now, must
    // get its contacts back.
    joint.loadFromDesc(desc);
    EXPECT_TRUE(arePushedApart());
    scene->releaseJoint(joint);

    PhJoint& weld = *scene->createJoint(describe<PhFixedJointDesc>(&a, &b));
    // With limits of zero the weld breaks under whatever it has to bear. The first call gives it
    // the steps to do so, and its answer is not looked at; the second one must find the boxes
    // colliding again.
    weld.setBreakable(0, 0);
    arePushedApart();
    EXPECT_TRUE(arePushedApart());
}

// Follows a hanging chain of two through sleep and waking. Both bodies have default wake counters
// instead of kRestless, as they could not sleep otherwise, and are damped so that they come to
// rest within 50 steps.
TEST_F(JointTest, AChainSleepsAsOneAndWakesWithWhatItHangsFrom) {
    PhActor& hook = addKinematic(kPivot, kUnitBall);
    PhActor& upper = addBox({0, -2, 0}, {.linearDamping = 3, .angularDamping = 3});
    PhActor& lower = addBox({0, -4, 0}, {.linearDamping = 3, .angularDamping = 3});
    scene->createJoint(describe<PhSphericalJointDesc>(&hook, &upper, {0, -1, 0}));
    PhJoint& link = *scene->createJoint(describe<PhSphericalJointDesc>(&upper, &lower, {0, -3, 0}));
    run(50);
    ASSERT_TRUE(upper.isSleeping() && lower.isSleeping());
    // Two and not three, because the kinematic hook belongs to no island even though a joint ties
    // it to the chain.
    EXPECT_EQ(scene->getIslandActorCount(lower), 2u);

    // The sleeping chain must notice that its hook moves. If it slept on, lower would stay at -4
    // instead of following to -3.9.
    hook.moveGlobalPosition(kPivot + PhVec3(0, 0.1f, 0));
    run(100);
    EXPECT_THAT(offsetOf(lower), IsNear({0, -3.9f, 0}, 0.02f));
    ASSERT_TRUE(lower.isSleeping());

    // Without a body to move, the upper joint rests; afterwards it holds again.
    upper.raiseBodyFlag(PhBodyFlag::kKinematic);
    run(5);
    upper.clearBodyFlag(PhBodyFlag::kKinematic);
    // Lets the upper body take part in the simulation again at once, so that its joint to the hook
    // has to hold what hangs from it.
    upper.wakeUp();
    run(100);
    EXPECT_THAT(offsetOf(lower), IsNear({0, -3.9f, 0}, 0.02f));

    // Takes both joints along with the body. The link object can still be asked afterwards: it is
    // broken, names no actors and gives a finite anchor, but the scene neither counts nor lists
    // it.
    scene->releaseActor(upper);
    EXPECT_EQ(link.getState(), PhJointState::kBroken);
    EXPECT_THAT(link.getActors(), ElementsAre(nullptr, nullptr));
    EXPECT_TRUE(link.getGlobalAnchor().isFinite());
    EXPECT_EQ(scene->getNbJoints(), 0u);
    scene->resetJointIterator();
    EXPECT_EQ(scene->getNextJoint(), nullptr);
    // The lower box has lost its support and must wake by itself. Asleep, it would go on floating
    // at -3.9.
    run(20);
    EXPECT_LT(offsetOf(lower).y, -4.2f);
}

// Twenty dolls of ten parts and 70 kg each drop in random postures from a height of 2 m. Heaps of
// limited ball joints tend to tremble, so it is enough if more than 140 of the 200 parts are
// asleep after 1000 steps.
TEST_F(JointTest, MostRagdollsThatLieOnTheGroundFallAsleep) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    RandomGeometry random;
    for (float z = 0; z < 200; z += 10) {
        const PhMat34 pose{random.rotation(), {0, 2, z}};
        // Adds one part, given in the doll's own frame, and hangs it from its parent by a ball
        // joint. Both bodies must have their final orientation before the descriptor is filled in,
        // because its frames are worked out from their poses. The trunk has no parent and gets no
        // joint.
        const auto addPart = [&](PhActor* parent, const PhVec3& joint, const PhVec3& middle, const PhShapeDesc& shape,
                                 float mass) {
            PhActor& part = addBody(pose.transform(middle), shape, {.mass = mass});
            part.setGlobalOrientation(pose.M);
            if (!parent) return &part;
            PhSphericalJointDesc desc;
            desc.actor = {parent, &part};
            DynJointDescAnchorFromWorld(desc, pose.transform(joint));
            // The axis runs along the doll's length. The swing limit is therefore a cone of 1 rad
            // round the limb, and the twist of 0.5 rad either way is a turn about the bone.
            DynJointDescAxisFromWorld(desc, pose.rotate(kAxisY));
            desc.swingLimit.value = 1;
            desc.twistLimit = {{-0.5f}, {0.5f}};
            desc.flags = {PhSphericalFlag::kSwingLimit, PhSphericalFlag::kTwistLimit};
            scene->createJoint(desc);
            return &part;
        };
        PhActor* trunk = addPart(nullptr, {}, {}, PhBoxShapeDesc({0.18f, 0.3f, 0.1f}), 35);
        addPart(trunk, {0, 0.32f, 0}, {0, 0.46f, 0}, PhSphereShapeDesc(0.12f), 5);
        // The sign mirrors the shoulder and the hip to the other side. Going down from such a
        // point, the upper bone has its middle at 0.2, the elbow or knee is at 0.4 and the lower
        // bone has its middle at 0.6, with half the mass.
        for (const float side : {-1.0f, 1.0f}) {
            for (const auto& [hip, radius, mass] :
                 {std::tuple{PhVec3(0.25f, 0.2f, 0), 0.05f, 2.0f}, {PhVec3(0.1f, -0.35f, 0), 0.07f, 8.0f}}) {
                const PhVec3 top(side * hip.x, hip.y, 0);
                const PhCapsuleShapeDesc bone(radius, 0.25f);
                PhActor* upper = addPart(trunk, top, top - kAxisY * 0.2f, bone, mass);
                addPart(upper, top - kAxisY * 0.4f, top - kAxisY * 0.6f, bone, mass / 2);
            }
        }
    }
    run(1000);
    EXPECT_GT(std::ranges::count_if(scene->getActors(), &PhActor::isSleeping), 140);
}

// By default a body of group 0 is not moved by one of group 1 through their joint. The servant
// comes along at 1 m/s: at first it is stopped and the master stays at 0, then, with the pair set
// to {1, 1}, the equal masses share the speed and both get 0.5.
TEST_F(JointTest, AChangeOfDominanceReachesARunningJoint) {
    scene->setGravity({});
    PhActor& master = addBox({-1, 0, 0});
    PhActor& servant = addBox({1, 0, 0});
    scene->createJoint(describe<PhSphericalJointDesc>(&master, &servant));
    // The joint has to be running before the group changes, since the test asks if a change still
    // gets through to it.
    run(1);
    servant.setDominanceGroup(1);
    for (const float sharedSpeed : {0.0f, 0.5f}) {
        master.setLinearVelocity({});
        servant.setLinearVelocity(kAxisX);
        run(1);
        EXPECT_NEAR(master.getLinearVelocity().x, sharedSpeed, 1e-4f);
        // Takes effect in the second pass, which expects the shared speed of 0.5.
        scene->setDominanceGroupPair(0, 1, {1, 1});
    }
}

// Changes each kind through loadFromDesc, reads it back with saveToDesc and compares the two. The
// settings must come back exactly, the axes only nearly, because the joint brings them to unit
// length.
TEST_F(JointTest, EachKindSurvivesASaveAndALoad) {
    PhActor& a = addBox({-1, 0, 0});
    PhActor& b = addBox({1, 0, 0});
    std::vector<PhJoint*> created;
    forEachKind(&a, &b, [&]<class Desc>(Desc desc) {
        auto& joint = *created.emplace_back(scene->createJoint(desc))->template as<PhJointOf<Desc>>();
        EXPECT_EQ(joint.is(desc.getType()), &joint);

        desc.name = "link";
        desc.userData = &a;
        desc.maxTorque = 7;
        desc.useAccelerationSpring = true;
        // Slightly short of a unit vector but near enough to be accepted, whereas the test of
        // invalid descriptors has 0.9 refused. What is saved must be the full kAxisY. The normal
        // is replaced as well, to stay at right angles to the new axis.
        desc.localAxis[1] = {0, 0.96f, 0};
        desc.localNormal[1] = kAxisX;
        if constexpr (requires { desc.flags; }) desc.flags = desc.flags.fromBits(3);
        joint.loadFromDesc(desc);

        Desc saved;
        joint.saveToDesc(saved);
        // The qualified names pick the comparison of one base class at a time. Actors, name,
        // anchors and axes are left to the checks that follow.
        EXPECT_TRUE(saved.Desc::Settings::operator==(desc));
        EXPECT_TRUE(saved.CommonJointSettings::operator==(desc));
        EXPECT_EQ(std::tie(saved.actor, saved.name, saved.userData, saved.localAnchor),
                  std::tie(desc.actor, desc.name, desc.userData, desc.localAnchor));
        EXPECT_THAT(saved.localAxis, ElementsAre(IsNear(desc.localAxis[0]), IsNear(kAxisY)));
        EXPECT_THAT(saved.localNormal, ElementsAre(IsNear(desc.localNormal[0]), IsNear(kAxisX)));
    });

    scene->resetJointIterator();
    // The iterator gives the newest joint first, hence the comparison from the back of the list.
    for (; !created.empty(); created.pop_back()) EXPECT_EQ(scene->getNextJoint(), created.back());
    EXPECT_EQ(scene->getNextJoint(), nullptr);
}

// Spoils a valid descriptor in one place at a time. Creating a joint from it must give null,
// loading it into a living hinge must leave that unchanged, and both must name the field that is
// to blame.
TEST_F(JointTest, InvalidDescriptorsAreRefused) {
    PhActor& box = addBox({});
    PhActor& wall = addStatic({}, kUnitBox);
    using Desc = PhRevoluteJointDesc;
    // Several values lie just beyond the border: a normal that leans 0.17 towards the axis, an
    // axis of length 0.9, an extrapolation factor of 2.1. The lower limit of 1 is at fault because
    // it lies above the upper one.
    const std::pair<std::function<void(Desc&)>, const char*> faults[] = {
        {[](Desc& d) { d.actor = {}; }, "actor"},
        {[&](Desc& d) { d.actor = {&box, &box}; }, "actor"},
        {[&](Desc& d) { d.actor[1] = &wall; }, "actor"},
        {[](Desc& d) { d.localNormal[1] = {1, 0, 0.17f}; }, "localNormal"},
        {[](Desc& d) { d.localAxis[0] = {0, 0, 0.9f}; }, "localAxis"},
        {[](Desc& d) { d.localAnchor[0].x = NAN; }, "localAnchor"},
        {[](Desc& d) { d.maxForce = 0; }, "maxForce"},
        {[](Desc& d) { d.solverExtrapolationFactor = 2.1f; }, "solverExtrapolationFactor"},
        {[](Desc& d) { d.projectionAngle = 0.01f; }, "projectionAngle"},
        {[](Desc& d) { d.limit.low.value = 1; }, "limit.low"},
        {[](Desc& d) { d.limit.low.restitution = 1.5f; }, "restitution"},
        {[](Desc& d) { d.motor.maxForce = -1; }, "motor.maxForce"},
        {[](Desc& d) { d.motor.velTarget = NAN; }, "numbers"},
    };
    const auto valid = describe<Desc>(&box, nullptr);
    auto& hinge = create<PhRevoluteJoint>(valid);
    for (const auto& [spoil, field] : faults) {
        Desc desc = valid;
        spoil(desc);
        EXPECT_EQ(scene->createJoint(desc), nullptr);
        expectFault("ApiScene::createJoint: desc.isValid() fails!", field);
        hinge.loadFromDesc(desc);
        expectFault("PhRevoluteJoint::loadFromDesc: desc.isValid() fails!", field);
    }

    // An actor of a second scene. Which check catches it depends on its partner: next to a body of
    // this scene the two do not fit together, next to the world the actor itself is in the wrong
    // scene.
    PhScene& elsewhere = *sdk.createScene(describeScene());
    const BodyDescriptor body{.mass = 1};
    PhActor* stranger = elsewhere.createActor({.body = &body, .shapes = {&kUnitBox}});
    expectRefusals({
        {[&] { scene->createJoint(describe<Desc>(&wall, scene->getActors().front())); },
         "ApiScene::createJoint: at least one of the two actors must be dynamic!"},
        {[&] { scene->createJoint(describe<Desc>(&box, stranger)); },
         "ApiScene::createJoint: hardware and software actors may not be jointed together!"},
        {[&] { scene->createJoint(describe<Desc>(nullptr, stranger)); },
         "ApiScene::createJoint: the actors must be in this scene!"},
        {[&] { hinge.loadFromDesc(describe<Desc>(&box, stranger)); },
         "PhRevoluteJoint::loadFromDesc: the actors must be in the joint's scene!"},
        {[&] { hinge.setBreakable(10, -1); }, "Joint::setBreakable: maxForce should be nonnegative!"},
        {[&] { hinge.setGlobalAxis({}); }, "Joint::setGlobalAxis: the axis must have a direction!"},
        {[&] { hinge.setLimitPoint(PhVec3(NAN)); }, "Joint::setLimitPoint: the point must be finite!"},
        {[&] { hinge.addLimitPlane(kAxisX, PhVec3(NAN)); }, "Joint::addLimitPlane: the plane is not valid!"},
        {[&] { hinge.addLimitPlane({}, {}); }, "Joint::addLimitPlane: the plane is not valid!"},
        {[&] { hinge.setSolverExtrapolationFactor(0.25f); },
         "Joint::setSolverExtrapolationFactor: solverExtrapolationFactor should be in [0,2]!"},
    });
    // After all these refusals the hinge must still have the settings it was made with, so no
    // failed call has written a part of its values.
    Desc saved;
    hinge.saveToDesc(saved);
    EXPECT_TRUE(saved.CommonJointSettings::operator==(valid));

    // A scene refuses to release a joint of another scene, and the joint lives on where it
    // belongs.
    elsewhere.releaseJoint(hinge);
    expectReport("Scene::removeJoint: joint is not in the scene.", PhErrorCode::kInvalidOperation);
    EXPECT_EQ(scene->getNbJoints(), 1u);
}

// A joint cannot be moved to other actors. Loading a descriptor that names a different body is
// accepted, and after the next step the joint is broken, although it shows the new actors. From
// then on the setters refuse to work.
TEST_F(JointTest, AJointThatIsGivenOtherActorsBreaksAndThenRefusesChanges) {
    auto desc = describe<PhRevoluteJointDesc>(&addBox({}), nullptr);
    auto& hinge = create<PhRevoluteJoint>(desc);
    desc.actor[1] = &addBox({2, 0, 0});
    hinge.loadFromDesc(desc);
    run(1);
    EXPECT_EQ(hinge.getState(), PhJointState::kBroken);
    EXPECT_EQ(hinge.getActors(), desc.actor);

    const std::string isBroken = ": Joint is broken. Broken joints can't be manipulated!";
    expectRefusals({
        {[&] { hinge.setGlobalAnchor({}); }, "Joint::setGlobalAnchor" + isBroken},
        {[&] { hinge.setGlobalAxis(kAxisX); }, "Joint::setGlobalAxis" + isBroken},
        {[&] { hinge.setBreakable(1, 1); }, "Joint::setBreakable" + isBroken},
        {[&] { hinge.setLimitPoint({}); }, "Joint::setLimitPoint" + isBroken},
        {[&] { hinge.addLimitPlane(kAxisX, {}); }, "Joint::addLimitPlane" + isBroken},
        {[&] { hinge.loadFromDesc(desc); }, "PhRevoluteJoint::loadFromDesc" + isBroken},
        {[&] { hinge.setMotor({}); }, "RevoluteJoint::setMotor" + isBroken},
        {[&] { hinge.setSpring({}); }, "RevoluteJoint::setSpring" + isBroken},
        {[&] { hinge.setLimits({}); }, "PhRevoluteJoint::setLimits: Joint is broken. Broken joints can't be saved!"},
    });
    // Neither the refused motor, nor the spring, nor the limits have switched on their flag.
    EXPECT_FALSE(hinge.getFlags().any());
}

// Counts the debug lines by colour. In the first part each kind but the fixed joint must draw
// something, and nothing may lie farther from the pivot than 5.1, which just takes in the pulleys
// at 5.
TEST_F(JointTest, JointsDrawWhatTheParametersAskFor) {
    // Runs a step first, since the lines are read after a step and must show the latest changes.
    const auto countLines = [&](uint32_t color) {
        run(1);
        return std::ranges::count(scene->getDebugRenderable()->lines, color, &PhDebugLine::color);
    };
    scene->setGravity({});
    PhActor& box = addBox({1, 0, 0});
    for (const PhParameter parameter : {PhParameter::kVisualizationScale, PhParameter::kVisualizeJointFrames,
                                        PhParameter::kVisualizeJointAxes, PhParameter::kVisualizeJointLimits}) {
        sdk.setParameter(parameter, 1);
    }
    forEachKind(nullptr, &box, [&]<class Desc>(Desc desc) {
        // A ball joint and a D6 joint draw their limits, so these are switched on here, with an
        // opening of 1 rad where an angle is needed.
        if constexpr (std::is_same_v<Desc, PhSphericalJointDesc>) desc.flags = desc.flags.fromBits(3);
        if constexpr (std::is_same_v<Desc, PhD6JointDesc>) {
            desc.yMotion = desc.zMotion = desc.swing1Motion = desc.swing2Motion = desc.twistMotion =
                PhD6Motion::kLimited;
            desc.swing1Limit.value = desc.swing2Limit.value = desc.twistLimit.high.value = 1;
        }
        PhJoint& joint = *scene->createJoint(desc);
        run(1);
        const auto lines = scene->getDebugRenderable()->lines;
        EXPECT_EQ(lines.empty(), desc.getType() == PhJointType::kFixed);
        for (const PhDebugLine& line : lines)
            EXPECT_LT(std::max(distance(line.p0, kPivot), distance(line.p1, kPivot)), 5.1f);
        scene->releaseJoint(joint);
    });

    auto desc = describe<PhRevoluteJointDesc>(&box, nullptr, {1, 0, 0});
    desc.limit = {{-0.5f}, {0.5f}};
    desc.projectionMode = PhProjectionMode::kPose;
    auto& hinge = create<PhRevoluteJoint>(desc);
    // Turns the box 0.7 rad about the hinge, beyond the limit of 0.5, so that the pointer and the
    // limit can be told apart.
    box.setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisZ, 0.7f));
    for (const float height : {-1.0f, -2.0f, -3.0f}) hinge.addLimitPlane(kAxisY, {0, height, 0});
    EXPECT_EQ(countLines(0xFF0000), 13);
    EXPECT_EQ(countLines(0xFFD000), 1);
    EXPECT_EQ(countLines(0xFF00FFFF), 2);
    const auto findEnd = [&](uint32_t color) {
        return std::ranges::find(scene->getDebugRenderable()->lines, color, &PhDebugLine::color)->p1;
    };
    EXPECT_LT(distance(findEnd(0xFFD000), findEnd(0xFF00D0)), 0.3f);  // The pointer stands just beyond its limit.

    // Without its own flags the joint no longer draws its frames, axes and limits. The red lines
    // fall from 13 to 3.
    desc.jointFlags = {};
    hinge.loadFromDesc(desc);
    box.raiseBodyFlag(PhBodyFlag::kDrawDebug);
    sdk.setParameter(PhParameter::kVisualizeArticulations, 1);
    EXPECT_EQ(countLines(0xFF0000), 3);
}

// Runs the same chains with three threads and with none and compares the poses for exact equality,
// so the order in which threads finish must not influence a single bit. Afterwards it checks that
// a settled scene steps without asking for memory.
TEST_F(JointTest, ChainsMoveAlikeOnAnyNumberOfThreadsAndAllocateNothing) {
    const auto swing = [&](uint32_t threads) {
        SceneDescriptor desc = describeScene();
        desc.flags.set(PhSceneFlag::kParallelStep, threads != 0);
        desc.internalThreadCount = threads;
        // Batches of one split the work as finely as possible, which gives the threads the most
        // chances to get in each other's way.
        desc.solverBatchSize = 1;
        scene = sdk.createScene(desc);
        PhActor* last = nullptr;
        // Only the descriptors are taken from forEachKind; the actors are filled in below. Each
        // kind hangs three boxes in a row, 3 m beside the next kind so that the chains stay apart,
        // and the joint sits 1.5 m before the middle of its box.
        forEachKind(nullptr, nullptr, [&](auto joint) {
            if constexpr (requires { joint.projectionMode; }) joint.projectionMode = PhProjectionMode::kPose;
            const float z = 3.0f * static_cast<float>(joint.getType());
            last = nullptr;
            for (const float x : {1.0f, 4.0f, 7.0f}) {
                joint.actor = {last, &addBox({x, 0, z})};
                DynJointDescAnchorFromWorld(joint, kPivot + PhVec3(x - 1.5f, 0, z));
                scene->createJoint(joint);
                last = joint.actor[1];
            }
        });
        run(100);
        std::vector<PhMat34> poses;
        for (const PhActor* actor : scene->getActors()) poses.push_back(actor->getGlobalPose());
        return poses;
    };
    const std::vector<PhMat34> parallel = swing(3);
    EXPECT_EQ(swing(0), parallel);

    // With shapes, a chance swing could bring more pairs together than ever before.
    for (PhActor* actor : scene->getActors()) {
        if (actor->isDynamic()) actor->releaseShape(*actor->getShapes().front());
    }
    // Gives the scene time to bring its buffers to their full size before the counting starts.
    run(100);
    const int before = allocator.allocations;
    run(20);
    EXPECT_EQ(allocator.allocations, before);
}

// Creates, breaks and releases joints and bodies at random, between the steps and from inside the
// callbacks of contacts, contact changes and breaks. The fixed seed makes a failure repeatable.
// Two lists keep account of what is alive, and at the end they must agree with the scene.
TEST_F(JointTest, SurvivesRandomChangesBetweenStepsAndInCallbacks) {
    std::mt19937 random(19);
    std::vector<PhActor*> bodies;
    std::vector<PhJoint*> joints;
    // Swaps a random entry to the end and returns it. The caller can then drop it with pop_back,
    // or pick a second entry from the others. The list must not be empty.
    const auto take = [&](auto& list) {
        std::swap(list[random() % list.size()], list.back());
        return list.back();
    };
    // One change in five puts the body to sleep, one makes it kinematic, one shifts its centre of
    // mass, and the remaining two make it dynamic and wake it. The double share keeps the heap
    // from freezing for good.
    const auto changeABody = [&] {
        if (bodies.empty()) return;
        PhActor& body = *take(bodies);
        switch (random() % 5) {
            case 0: return body.putToSleep();
            case 1: return body.raiseBodyFlag(PhBodyFlag::kKinematic);
            case 2: return body.setCMassOffsetLocalPosition({0.1f * static_cast<float>(random() % 3), 0, 0});
            default: return body.clearBodyFlag(PhBodyFlag::kKinematic), body.wakeUp();
        }
    };
    const auto changeTheJoints = [&] {
        if (bodies.size() < 2) return;
        // The joints of a released body break but stay in the list. They still count as existing
        // until releaseJoint is called for them, and the final comparison of the counts relies on
        // that.
        if (random() % 8 == 0) {
            scene->releaseActor(*take(bodies));
            return bodies.pop_back();
        }
        if (joints.size() > 15) {
            scene->releaseJoint(*take(joints));
            return joints.pop_back();
        }
        const auto type = static_cast<PhJointType>(random() % 10);
        PhActor* first = take(bodies);
        // take() has left the first body at the end of the list, so a choice among the others
        // cannot join a body to itself. In one case of three the partner is the world.
        forEachKind(first, random() % 3 ? bodies[random() % (bodies.size() - 1)] : nullptr, [&](auto desc) {
            if (desc.getType() != type) return;
            if constexpr (requires { desc.projectionMode; }) desc.projectionMode = PhProjectionMode::kPose;
            DynJointDescAnchorFromWorld(desc, first->getGlobalPosition());
            // Half of the joints are so weak that they soon break, which supplies the break
            // reports.
            desc.maxForce = random() % 2 ? 0.3f : 50;
            joints.push_back(scene->createJoint(desc));
        });
    };

    int breaks = 0;
    int modifications = 0;
    scene->setUserContactModify(&listener);
    // Changes a body at the seventh, fourteenth and so on call, in the middle of a step while
    // contacts are being prepared.
    listener.onModify = [&](auto&&...) { ++modifications % 7 == 0 ? changeABody() : void(); };
    listener.onContact = [&](auto&&...) { changeTheJoints(); };
    listener.onBreak = [&](float, PhJoint& joint) {
        const bool release = ++breaks % 2 == 0;
        // Must come before changeTheJoints. That function could otherwise pick this joint and
        // release it, and the answer true would then release it a second time.
        if (release) std::erase(joints, &joint);
        changeTheJoints();
        return release;
    };
    for (int step = 0; step < 400; ++step) {
        if (bodies.size() < 12) {
            PhActor& body =
                *bodies.emplace_back(&addBody(PhVec3(random() % 4, 1 + random() % 3, random() % 4), kUnitBall));
            // Without these two settings neither onModify nor onContact would be called, and the
            // changes would happen between the steps only.
            body.raiseActorFlag(PhActorFlag::kContactModification);
            body.setContactReportFlags(PhContactPairFlag::kStartTouch);
        }
        changeABody();
        changeTheJoints();
        run(1);
    }
    // Makes sure that the run has really passed through both callbacks often enough to mean
    // something.
    EXPECT_GT(std::min(breaks, modifications), 20);
    EXPECT_EQ(scene->getStats().joints.current, static_cast<int>(joints.size()));
    for (const PhActor* body : bodies) EXPECT_TRUE(body->getGlobalPose().isFinite());
}

}  // namespace
}  // namespace ph::test
