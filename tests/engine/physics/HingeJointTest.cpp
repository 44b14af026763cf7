/*
 * Exercises hinge joints inside a running physics scene: limits, motors, springs, breaking,
 * cloning, and what happens when the hinged things are scaled, moved, switched off or destroyed. A
 * test builds bodies with the fixture's helpers, hangs them on one another or on the world, lets
 * time pass and compares positions, angles or speeds with values worked out by hand. Time passes
 * in two ways: Step advances physics alone, while engine.RunFrames also runs the callbacks in
 * engine.steps, which play the part of game scripts that write transforms. Where a test loops over
 * several cases, the things of one round are usually removed, switched off or placed apart so that
 * they don't disturb the next.
 */
#include "engine/physics/HingeJoint.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <tuple>

#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/time/TimeManager.h"
#include "physics/api/PhScene.h"
#include "tests/engine/physics/PhysicsFixture.h"

namespace vexil {
namespace {

// The door is 2 by 2 by 1 m and its centre lies 1 m right of the origin. With AddHinge the hinge
// line runs through the origin, so the centre moves on a circle of radius 1: at angle a it is at
// (cos a, sin a, 0), and its speed in metres per second equals its turning speed in radians per
// second. Many expected values below rest on this. The door falls unless it is hung, freed from
// gravity or switched off.
class HingeJointTest : public PhysicsFixture {
protected:
    // Members are initialised before the constructor's body runs, so the door already exists when
    // it is scaled here.
    HingeJointTest() { door.transform.SetLocalScale({2, 2, 1}); }

    /// About z, at the left side.
    static HingeJoint& AddHinge(const Thing& thing) {
        // The anchor is given in the thing's own space before scaling, so -0.5 is the left face at
        // whatever size: for the door, 2 m wide, that is 1 m from its centre. No connected body is
        // set, which hangs the thing on the world. Callers that want another bearer set it before
        // the first step.
        HingeJoint& hinge = *AddComponent<HingeJoint>(thing.gameObject);
        hinge.SetAnchor({-0.5f, 0, 0});
        hinge.SetAxis(Vector3f::kZAxis);
        return hinge;
    }

    static uint32_t CountPhysicsJoints() { return GetPhysicsManager().GetScene().getNbJoints(); }

    /// On hinged wheels that are no children of it.
    Thing AddWagon(float z, float length, std::initializer_list<float> axles) {
        // The mass grows with the length, so a wagon of 4 m weighs 800 against 20 for a wheel.
        const Thing wagon = Add<BoxCollider>("Wagon", {0, 1, z}, Motion::kDynamic);
        wagon.transform.SetLocalScale({1.6f, 0.8f, length});
        wagon.body->SetMass(length * 200);
        for (const float side : {-1.0f, 1.0f}) {
            for (const float axle : axles) {
                const Thing wheel = Add("Wheel", {side, 0.45f, z + axle}, Motion::kDynamic);
                wheel.transform.SetLocalScale({0.9f, 0.9f, 0.9f});
                wheel.body->SetMass(20);
                HingeJoint& hinge = *AddComponent<HingeJoint>(wheel.gameObject);
                // The wagon is the connected body but not the parent, so scaling the wagon leaves
                // the wheels' own transforms as they are. The empty anchor puts the hinge in the
                // wheel's centre, and the axis stays the one that a new HingeJoint starts with.
                hinge.SetConnectedBody(wagon.body);
                hinge.SetAnchor({});
            }
        }
        return wagon;
    }

    /// Without wheels it slides. Else they are its children.
    Thing AddCar(float x, bool hasWheels = true) {
        const Thing car = Add<BoxCollider>("Car", {x, hasWheels ? 0.95f : 0.4f, 0}, Motion::kDynamic);
        car.transform.SetLocalScale({1.8f, 0.8f, 4});
        car.body->SetMass(1000);
        for (const float side : {-1.0f, 1.0f}) {
            for (const float axle : {-1.3f, 1.3f}) {
                if (!hasWheels) continue;
                const Thing wheel = Add<SphereCollider>("Wheel", {x + side, 0.4f, axle}, Motion::kDynamic);
                wheel.transform.SetLocalScale({0.8f, 0.8f, 0.8f});
                wheel.transform.SetParent(&car.transform);
                wheel.body->SetMass(20);
                HingeJoint& hinge = *AddComponent<HingeJoint>(wheel.gameObject);
                hinge.SetConnectedBody(car.body);
                hinge.SetAnchor({});
            }
        }
        return car;
    }

    /// Puts each of them farther ahead in every step, as a script does.
    void Drive(const std::vector<Thing>& cars, float way, int steps) {
        engine.steps.fixedStep = [&] {
            for (const Thing& car : cars) {
                const Vector3f ahead = car.transform.TransformDirection(Vector3f::kZAxis);
                car.transform.SetPosition(car.transform.GetPosition() + ahead * way);
            }
        };
        engine.RunFrames(steps, 0.02);
        engine.steps = {};
    }

    Thing door = Add<BoxCollider>("Door", {1, 0, 0}, Motion::kDynamic);
};

// Goes through limit, motor and spring on one hinge, each phase starting from the pose in which
// the last one ended. The phases therefore can't be reordered without working out the expected
// values again.
TEST_F(HingeJointTest, TurnsItsTransformAsItsLimitsMotorAndSpringSay) {
    HingeJoint& hinge = AddHinge(door);
    hinge.SetLimits({-30, 90});
    hinge.SetUseLimits(true);
    Step(60);
    // The weight pulls the door down onto its lower limit. At -30 degrees the centre is at (cos
    // 30, -sin 30) = (0.866, -0.5), so the next check proves that the transform has turned about
    // the hinge line and not just that the joint reports the angle.
    EXPECT_NEAR(hinge.GetAngle(), -30, 0.5f);
    EXPECT_LT(Magnitude(door.transform.GetPosition() - Vector3f(0.866f, -0.5f, 0)), 0.02f);

    // Lifting the door takes up to 9.81 newton-metres, however short the steps are.
    hinge.SetUseMotor(true);
    // A torque of 5 is less than the door's weight asks for, so the door stays on its limit at
    // speed 0 with both step lengths. A torque of 30 is enough, and the motor reaches its 45
    // degrees per second. Running the weak motor at 0.005 and at 0.02 shows whether the torque is
    // wrongly scaled by the step.
    for (const auto& [step, torque, speed] :
         {std::tuple{0.005f, 5.0f, 0.0f}, {0.02f, 5.0f, 0.0f}, {0.02f, 30.0f, 45.0f}}) {
        GetTimeManager().SetFixedDeltaTime(step);
        hinge.SetMotor({45, torque});
        Step(25);
        EXPECT_NEAR(hinge.GetVelocity(), speed, 3);
    }

    door.body->SetUseGravity(false);
    hinge.SetUseLimits(false);
    // The third value lets the door run freely above the motor's speed. The door still turns at 45
    // from the phase before, and a motor set to 10 must not brake it, so 45 is expected again.
    // Gravity and limits are off because either would change the speed.
    hinge.SetMotor({10, 30, true});
    Step(25);
    EXPECT_NEAR(hinge.GetVelocity(), 45, 3);

    hinge.SetUseMotor(false);
    // The values are stiffness, damper and target angle, so the door comes to rest at 60 degrees.
    hinge.SetSpring({30, 5, 60});
    hinge.SetUseSpring(true);
    Step(100);
    EXPECT_NEAR(hinge.GetAngle(), 60, 2);
}

// Checks that stiffness and damper count in newton-metres per radian, although the angles are
// reported in degrees.
TEST_F(HingeJointTest, ItsSpringGivesByItsStiffnessAndItsDamperStopsASwing) {
    constexpr float kDegreesPerRadian = 57.29578f;
    door.body->SetUseGravity(false);
    HingeJoint& hinge = AddHinge(door);
    hinge.SetUseSpring(true);
    hinge.SetSpring({20, 5, 0});
    ConstantForce& push = *AddComponent<ConstantForce>(door.gameObject);
    push.SetTorque({0, 0, 4});
    Step(150);
    // At rest the spring's torque equals the push: 4 / 20 = 0.2 radians, or about 11.5 degrees.
    EXPECT_NEAR(hinge.GetAngle(), 4.0f / 20 * kDegreesPerRadian, 0.3f);

    // A box 2 by 2 m of mass 1 has (4 + 4) / 12 = 2/3 about its centre, and its centre is 1 m from
    // the hinge, which adds 1. Changing the door's size, mass or anchor changes this value.
    constexpr float kInertiaAboutHinge = 5.0f / 3;
    push.SetTorque({});
    hinge.SetSpring({0, 5, 0});
    const float start = hinge.GetAngle();
    // Both velocities are needed for a clean turn about the hinge: at 2 radians per second a
    // centre 1 m away moves at 2 m/s, along the door's own y axis because the door is no longer
    // level. With just one of them the joint would have to correct the motion, and the door would
    // start at another speed.
    door.body->SetAngularVelocity({0, 0, 2});
    door.body->SetVelocity(door.transform.TransformDirection({0, 2, 0}));
    Step(150);
    // With no stiffness left, the damper takes away momentum in proportion to the angle covered,
    // so the door stops after inertia * speed / damper = 5/3 * 2 / 5 = 0.667 radians, about 38
    // degrees from the start.
    EXPECT_NEAR(hinge.GetAngle() - start, kInertiaAboutHinge * 2 / 5 * kDegreesPerRadian, 1);
}

// Scene gravity is ten times the usual 9.81, but the door itself is exempt from it. A change in
// the bounce could thus come only from how the scene's gravity enters into the limits, not from
// the door's weight.
TEST_F(HingeJointTest, BouncesOffTheLimitThatSaysSoWhateverTheGravity) {
    GetPhysicsManager().SetGravity({0, -98.1f, 0});
    door.body->SetUseGravity(false);
    HingeJoint& hinge = AddHinge(door);
    // The last two values are the bounce at the lower and at the upper limit. Here the upper one
    // gives back 0.8 and the lower one nothing.
    hinge.SetLimits({-30, 30, 0, 0.8f});
    hinge.SetUseLimits(true);
    Step();
    door.body->SetAngularVelocity({0, 0, 4});
    door.body->SetVelocity({0, 4, 0});
    Step(10);
    // The door meets +30 degrees at 4 radians per second and comes back at 0.8 * 4 = 3.2, about
    // -183 degrees per second.
    EXPECT_NEAR(hinge.GetVelocity(), -0.8f * 4 * 57.3f, 10);
    Step(25);
    // On its way back it reaches -30, where the bounce is 0, and stays there.
    EXPECT_NEAR(hinge.GetAngle(), -30, 1);

    // The bounces change places in strength: the door already lies on the lower limit and is
    // thrown against it, so it must leave at 0.5 * 4 = 2 radians per second, about 115 degrees,
    // within a few steps. The velocity is turned into the door's own direction because it stands
    // at -30 degrees.
    hinge.SetLimits({-30, 30, 0.5f, 0});
    door.body->SetAngularVelocity({0, 0, -4});
    door.body->SetVelocity(door.transform.TransformDirection({0, -4, 0}));
    Step(3);
    EXPECT_NEAR(hinge.GetVelocity(), 0.5f * 4 * 57.3f, 10);
}

// Drops a jointed figure from three heights. The hard landing may push a joint past its limit a
// little, so 10 degrees of slack are allowed.
TEST_F(HingeJointTest, AFigureThatFallsOnItsFeetBendsItsKneesNoFurtherThanTheyGo) {
    AddGround();
    for (const float height : {0.5f, 1.0f, 1.5f}) {
        std::vector<Thing> parts;
        std::vector<HingeJoint*> joints;
        const auto add = [&](const Vector3f& size, const Vector3f& position, const Thing* parent, JointLimits limits) {
            // The soles are 1.12 m below the middle of the torso: the shin's centre is at -0.92
            // and half its length is 0.2. Adding 1.12 therefore makes height the clearance of the
            // feet above y = 0. The 5 m to the side keep the figure off the door.
            parts.push_back(Add<BoxCollider>("Part", position + Vector3f(5, height + 1.12f, 0), Motion::kDynamic));
            parts.back().transform.SetLocalScale(size);
            if (!parent) return;
            HingeJoint& joint = *AddComponent<HingeJoint>(parts.back().gameObject);
            joint.SetConnectedBody(parent->body);
            // Parts above the torso's centre are hinged at their lower end, such as the head, and
            // those below it at their upper end, such as thighs and shins.
            joint.SetAnchor({0, position.y > 0 ? -0.5f : 0.5f, 0});
            joint.SetLimits(limits);
            joint.SetUseLimits(true);
            joints.push_back(&joint);
        };
        // The calls below pass pointers into this vector while it grows. Room for all six parts,
        // which are torso, head, two thighs and two shins, keeps those pointers valid. Raise the
        // number when adding a part.
        parts.reserve(6);
        add({0.4f, 0.6f, 0.25f}, {}, nullptr, {});
        add({0.25f, 0.25f, 0.25f}, {0, 0.45f, 0}, &parts[0], {-40, 40});
        for (const float side : {-0.11f, 0.11f}) {
            add({0.15f, 0.4f, 0.15f}, {side, -0.51f, 0}, &parts[0], {-80, 30});
            // The argument parts.back() is evaluated before the call adds the shin, so it is the
            // thigh that was added just before.
            add({0.12f, 0.4f, 0.12f}, {side, -0.92f, 0}, &parts.back(), {0, 120});
        }

        Step(125);
        for (const HingeJoint* joint : joints) {
            EXPECT_GT(joint->GetAngle(), joint->GetLimits().min - 10) << height;
            EXPECT_LT(joint->GetAngle(), joint->GetLimits().max + 10) << height;
        }
        // Clears the ground for the figure of the next height.
        for (const Thing& part : parts) DestroyGameObjectHierarchy(part.gameObject);
    }
}

// Waking the hinge again after each step does what an animation clip does when it writes the
// fields. If the hinge took its present pose as the new zero each time, the limit would sink with
// the door, and the door would pass -30 degrees. The expected pose is the same as without waking.
TEST_F(HingeJointTest, KeepsToItsLimitsWhileAClipAnimatesItsFields) {
    HingeJoint& hinge = AddHinge(door);
    hinge.SetLimits({-30, 90});
    hinge.SetUseLimits(true);
    for (int frame = 0; frame < 60; ++frame) {
        Step();
        hinge.AwakeAfterLoad(AwakeMode::kDefault);
    }
    EXPECT_NEAR(hinge.GetAngle(), -30, 0.5f);
    EXPECT_LT(Magnitude(door.transform.GetPosition() - Vector3f(0.866f, -0.5f, 0)), 0.02f);
}

// Builds four parts in a row on a fixed post, first sideways as a boom with limits and springs,
// then downwards as a chain. Rewriting the same scale and waking the hinges before each step must
// cost the joints none of their strength, so the last part has to stay within 2 cm of 4 m from the
// post.
TEST_F(HingeJointTest, BearsAsMuchWhileAClipOrAScriptSetsTheSameValuesInEachFrame) {
    // A boom whose springs press against its limits while its motors stand by, and a chain with a heavy end.
    for (const bool useLimits : {true, false}) {
        // The boom isn't removed before the chain is built, so the chain is put 5 m away along z.
        const Vector3f start(0, 20, useLimits ? 0 : 5);
        std::vector<Thing> parts{Add<BoxCollider>("Post", start, Motion::kKinematic)};
        const Vector3f way = useLimits ? Vector3f::kXAxis : -Vector3f::kYAxis;
        for (const float i : {1, 2, 3, 4}) {
            Rigidbody* last = parts.back().body;
            parts.push_back(Add<BoxCollider>("Part", start + way * i, Motion::kDynamic));
            HingeJoint& hinge = AddHinge(parts.back());
            hinge.SetConnectedBody(last);
            // Half a part back along the row is the face towards the last part: (-0.5, 0, 0) for
            // the boom and (0, 0.5, 0) for the chain.
            hinge.SetAnchor(way * -0.5f);
            hinge.SetUseLimits(useLimits);
            hinge.SetUseSpring(useLimits);
            hinge.SetSpring({500, 50, 30});
            // The motor gets values but isn't switched on, so it must add no torque.
            hinge.SetMotor({45, 100});
        }
        // The chain's last part is made heavy, which is hard on the light ones above it.
        if (!useLimits) parts.back().body->SetMass(60);
        for (int step = 0; step < 100; ++step) {
            for (const Thing& part : parts) {
                // The scale is already one. Writing it again must not count as a change that
                // rebuilds anything.
                part.transform.SetLocalScale(Vector3f::kOne);
                if (HingeJoint* hinge = part.gameObject.FindComponent<HingeJoint>())
                    hinge->AwakeAfterLoad(AwakeMode::kDefault);
            }
            Step();
        }
        EXPECT_LT(Magnitude(parts.back().transform.GetPosition() - start - way * 4), 0.02f) << useLimits;
    }
}

// A hinge needs both bodies. Switching off either of them takes the joint out of the simulation,
// and switching it on again brings it back.
TEST_F(HingeJointTest, ComesAndGoesWithEitherBody) {
    Thing frame = Add("Frame", {-1, 0, 0}, Motion::kKinematic);
    AddHinge(door).SetConnectedBody(frame.body);
    for (GameObject* side : {&frame.gameObject, &door.gameObject}) {
        Step();
        EXPECT_EQ(CountPhysicsJoints(), 1u);
        side->DeactivateComponents();
        Step();
        EXPECT_EQ(GetPhysicsManager().GetScene().getStats().joints.current, 0);
        side->Activate();
    }

    Step();
    // The frame is moved along the hinge's own axis. The door may turn about that line but not
    // slide along it, so it has to follow by 0.1.
    frame.body->MovePosition({-1, 0, 0.1f});
    Step(10);
    EXPECT_NEAR(door.transform.GetPosition().z, 0.1f, 0.01f);

    // No connected body means hanging on the world, but a door whose bearer has been destroyed
    // must not fall back to that. It has to drop instead: one second of free fall is about 4.9 m,
    // which is past the -4 asked for. Switching the door off and on afterwards must not hang it on
    // the world either.
    DestroyObjectWithChecks(&frame.gameObject);
    Step(50);
    EXPECT_EQ(CountPhysicsJoints(), 0u);
    EXPECT_LT(door.transform.GetPosition().y, -4);
    door.gameObject.DeactivateComponents();
    door.gameObject.Activate();
    Step();
    EXPECT_EQ(CountPhysicsJoints(), 0u);
}

// The angle is measured from the pose in which the door was hung. That pose has to outlive a
// pause, or a door switched on while open at 50 degrees would take this for closed. The loop
// pauses the frame first and then the door.
TEST_F(HingeJointTest, ADoorThatWasSwitchedOffWhileItStoodOpenStillCloses) {
    const Thing frame = Add("Frame", {-1, 0, 0}, Motion::kKinematic);
    door.transform.SetParent(&frame.transform);
    door.body->SetUseGravity(false);
    HingeJoint& hinge = AddHinge(door);
    hinge.SetConnectedBody(frame.body);
    hinge.SetUseSpring(true);
    const auto open = [&] {
        hinge.SetSpring({200, 30, 50});
        Step(100);
        EXPECT_NEAR(hinge.GetAngle(), 50, 1);
    };
    for (GameObject* side : {&frame.gameObject, &door.gameObject}) {
        open();
        // The size is read before the scale may be set to zero in the next line, so that it can be
        // restored. In the second round it is 0.8 already and becomes 0.64.
        const Vector3f size = frame.transform.GetLocalScale();
        if (side == &door.gameObject) frame.transform.SetLocalScale(Vector3f::kZero);
        side->DeactivateComponents();
        Step();
        frame.transform.SetPosition({300, 0.1f, 0});  // The whole house moves, and is smaller.
        frame.transform.SetLocalScale(size * 0.8f);
        frame.transform.SetRotation(AngleAxis(1, Vector3f::kYAxis));
        side->Activate();
        Step();
        EXPECT_NEAR(hinge.GetAngle(), 50, 1);
        hinge.SetSpring({200, 30, 0});
        Step(100);
        // Once closed, the door is back at its first place relative to the frame: 1 - (-1) = 2
        // along x. This holds in local space whatever the house's position, turn and size.
        EXPECT_LT(Magnitude(door.transform.GetLocalPosition() - Vector3f(2, 0, 0)), 0.02f);
    }

    // One that is hung anew meanwhile is closed as it then stands.
    open();
    door.gameObject.DeactivateComponents();
    // A new axis makes the old reference pose meaningless, so the hinge counts from the pose in
    // which the door stands when it is switched on: 0 instead of 50. The emptied spring keeps
    // anything from driving the door away from there.
    hinge.SetAxis(-Vector3f::kZAxis);
    hinge.SetSpring({});
    door.gameObject.Activate();
    Step();
    EXPECT_NEAR(hinge.GetAngle(), 0, 0.1f);
}

// The opposite of a door in a frame: here the load has moved freely while its bearer was off. The
// joint has to form at the new distance instead of drawing the load back up to where it first
// hung.
TEST_F(HingeJointTest, ALoadThatFellWhileItsHookWasOffHangsWhereItIsWhenThatComesOnAgain) {
    const Thing hook = Add("Hook", {0, 2, 0}, Motion::kKinematic);
    HingeJoint& hinge = AddHinge(door);
    hinge.SetConnectedBody(hook.body);
    Step(10);
    hook.gameObject.DeactivateComponents();
    Step(50);
    const float height = door.transform.GetPosition().y;
    ASSERT_LT(height, -4);
    hook.gameObject.Activate();
    for (int step = 0; step < 100; ++step) {
        Step();
        // The load's centre is 1 m from the hinge line, so swinging takes it round a circle 2 m
        // across. Its height can then differ by 2 m at most, plus a little slack, while a load
        // pulled back to its old place would leave this range.
        ASSERT_NEAR(door.transform.GetPosition().y, height, 2.1f) << step;
    }
}

// The door is the house's child but hangs on the world. The house moves by 300 along x, which
// takes the door from 1 to 301, and no step comes before the door is switched off and on. A joint
// that kept its old point in the world would pull the door back across those 300 m.
TEST_F(HingeJointTest, AHouseThatIsMovedAndThenSwitchedOffAndOnKeepsItsDoorWhichHangsOnTheWorld) {
    const Thing house = Add("House", {-9, 0, 0}, Motion::kStatic);
    door.transform.SetParent(&house.transform);
    door.body->SetUseGravity(false);
    AddHinge(door);
    Step();
    house.transform.SetPosition({291, 0, 0});
    door.gameObject.DeactivateComponents();
    door.gameObject.Activate();
    Step(10);
    EXPECT_LT(Magnitude(door.transform.GetPosition() - Vector3f(301, 0, 0)), 0.01f);
}

// Hinged parts under load sag slightly. If each switch took the sagged pose as the new rest pose,
// the sag would add up over the 20 rounds, so the whole drift may be no more than 2 cm.
TEST_F(HingeJointTest, ARopeAndACraneDoNotGiveWayEachTimeThatTheyAreSwitchedOffAndOn) {
    AddGround();
    // References to parts are kept while more are added. A deque leaves its elements in place when
    // it grows at the end, which a vector doesn't promise.
    std::deque<Thing> parts;
    const auto add = [&](const Vector3f& position, const Vector3f& size) -> const Thing& {
        const Thing& part = parts.emplace_back(Add<BoxCollider>("Part", position, Motion::kDynamic));
        part.transform.SetLocalScale(size);
        return part;
    };
    const auto hang = [](const Thing& part, const Thing* holder, const Vector3f& anchor, const Vector3f& axis) {
        HingeJoint& hinge = *AddComponent<HingeJoint>(part.gameObject);
        hinge.SetConnectedBody(holder ? holder->body : nullptr);
        hinge.SetAnchor(anchor);
        hinge.SetAxis(axis);
    };

    const Thing& base = add({20, 0.5f, 0}, {3, 1, 3});
    const Thing& mast = add({20, 2.5f, 0}, {0.3f, 3, 0.3f});
    // The mast is 3 m long, so its lower end is at 2.5 - 1.5 = 1, right on top of the base. The
    // boom below likewise starts at x = 20, on the mast's line. The hinges turn about y, so they
    // have to bear the boom's weight against tipping.
    hang(mast, &base, {0, -0.5f, 0}, Vector3f::kYAxis);
    const Thing& boom = add({21.5f, 3.6f, 0}, {3, 0.2f, 0.2f});
    hang(boom, &mast, {-0.5f, 0, 0}, Vector3f::kYAxis);
    const Thing* load = nullptr;
    for (int i = 0; i < 9; ++i) {
        const Thing& link = add({0, 8 - 0.5f * i, 0}, {0.1f, 0.5f, 0.1f});
        // The exchange hands over the previous link as the holder and makes this one the next
        // holder. The first link gets null and so hangs on the world. After the loop, load is the
        // lowest link, which is then made heavy.
        hang(link, std::exchange(load, &link), {0, 0.5f, 0}, Vector3f::kXAxis);
    }
    load->body->SetMass(50);
    Step(100);

    // The heights are taken after the parts have settled, so the first sag isn't counted.
    const float heights[] = {boom.transform.GetPosition().y, load->transform.GetPosition().y};
    for (int i = 0; i < 20; ++i) {
        // All parts go off before a step is made, and all come on again before the next, so joints
        // are restored while some of their bodies are still missing.
        for (const Thing& part : parts) part.gameObject.DeactivateComponents();
        Step();
        for (const Thing& part : parts) part.gameObject.Activate();
        Step(50);
    }
    EXPECT_NEAR(boom.transform.GetPosition().y, heights[0], 0.02f);
    EXPECT_NEAR(load->transform.GetPosition().y, heights[1], 0.02f);
}

// Scaling the crane has to move the anchors of its children's joints along, or the joints would
// hold the parts at their old distances.
TEST_F(HingeJointTest, AHingedChainKeepsItsShapeWhenItGrowsAndWhenItIsMirrored) {
    Transform& crane = *engine.CreateGameObject("Crane").FindComponent<Transform>();
    crane.SetPosition({0, 20, 0});
    std::vector<Thing> parts{Add<BoxCollider>("Post", {}, Motion::kKinematic, &crane)};
    for (const Vector3f& place : {Vector3f(1, 0, 0), Vector3f(2, 0, 0), Vector3f(2, -1, 0)}) {
        Rigidbody* last = parts.back().body;
        parts.push_back(Add<BoxCollider>("Part", place, Motion::kDynamic, &crane));
        HingeJoint& hinge = AddHinge(parts.back());
        hinge.SetConnectedBody(last);
        // The load is below the boom's last part, so its hinge goes to its upper face, at y =
        // -0.5.
        if (place.y < 0) hinge.SetAnchor({0, 0.5f, 0});
        hinge.SetUseLimits(place.y == 0);  // The boom is stiff, and the load hangs.
    }
    Step(10);
    Vector3f size = Vector3f::kOne;
    const auto expectLoadAt = [&](const Vector3f& place) {
        // Subtracts the crane's position, so that a place can be given in the crane's unscaled
        // space. For example, (2, -1, 0) is expected at (4, -2, 0) with size 2, and at (-1, -0.5,
        // 0) after mirroring.
        const Vector3f load = parts.back().transform.GetPosition() - Vector3f(0, 20, 0);
        EXPECT_LT(Magnitude(load - Scale(place, size)), 0.05f) << size.x;
    };
    // Grows slowly to double size over 25 steps, then jumps to the mirrored half size in a single
    // one.
    for (const auto& [target, steps] : {std::pair{Vector3f(2, 2, 2), 25}, {Vector3f(-0.5f, 0.5f, 0.5f), 1}}) {
        const Vector3f start = size;
        for (int step = 1; step <= steps; ++step) {
            size = Lerp(start, target, static_cast<float>(step) / static_cast<float>(steps));
            crane.SetLocalScale(size);
            Step();
        }
        Step(50);
        expectLoadAt({2, -1, 0});
    }
    // If only the load grows, it reaches farther down from where it hangs.
    parts.back().transform.SetLocalScale({2, 2, 2});
    Step(50);
    // The hinge stays at y = -0.5 and the load's half height doubles to 1, so its centre goes to
    // -1.5. The crane's mirrored size still applies on top of that.
    expectLoadAt({2, -1.5f, 0});
}

// At scale zero the bodies have no extent and lie in one point. The assembly starts like this in
// the first round, and in both rounds it vanishes for 50 steps and then grows back. Everything has
// to return to its place within 0.2 m.
TEST_F(HingeJointTest, AModelThatPopsUpFromNothingOrVanishesForAWhileIsWholeAgain) {
    door.gameObject.DeactivateComponents();
    AddGround();
    for (const bool isThereAtFirst : {false, true}) {
        Transform& prefab = *engine.CreateGameObject("Prefab").FindComponent<Transform>();
        prefab.SetLocalScale(isThereAtFirst ? Vector3f::kOne : Vector3f::kZero);
        std::vector<Thing> parts{Add<BoxCollider>("Post", {0, 5, 0}, Motion::kKinematic, &prefab)};
        for (const float i : {1, 2}) {
            Rigidbody* last = parts.back().body;
            parts.push_back(Add<BoxCollider>("Boom", {i, 5, 0}, Motion::kDynamic, &prefab));
            AddHinge(parts.back()).SetConnectedBody(last);
            HingeJoint& hinge = *parts.back().gameObject.FindComponent<HingeJoint>();
            // The first boom is held level by equal limits. The second may drop by 30 degrees.
            hinge.SetLimits({i == 2 ? -30.0f : 0, 0});
            hinge.SetUseLimits(true);
        }
        const Thing chest = Add<BoxCollider>("Chest", {0, 0, 5}, Motion::kDynamic);
        // The collider is raised by half its height, so the chest's origin is at its bottom and
        // scaling it doesn't lift it off the ground.
        static_cast<BoxCollider&>(chest.collider).SetCenter({0, 0.5f, 0});
        parts.push_back(chest);
        for (const float i : {0, 1, 2})
            parts.push_back(Add<BoxCollider>("Crate", {2 * i, 0.5f, 0}, Motion::kDynamic, &prefab));
        std::vector<Vector3f> places;
        // Local places are used because the prefab's scale may be zero now, which would make the
        // world positions coincide. The prefab stays at the origin, so at scale one they equal the
        // world positions checked below.
        for (const Thing& part : parts) places.push_back(part.transform.GetLocalPosition());
        // The second boom turns about x = 1.5 with its centre 0.5 m away. At -30 degrees that
        // gives 1.5 + 0.5 * 0.866 along x and 5 - 0.25 in height.
        places[2] = {1.5f + 0.433f, 4.75f, 0};  // It hangs down as far as it may.

        const auto scaleTo = [&](float scale) {
            for (Transform* transform : {&prefab, &chest.transform}) transform->SetLocalScale(Vector3f::kOne * scale);
        };
        Step(50);
        scaleTo(0);
        Step(50);
        for (int step = 1; step <= 20; ++step) {
            scaleTo(static_cast<float>(step) / 20);
            Step();
        }
        Step(50);
        for (size_t i = 0; i < parts.size(); ++i)
            EXPECT_LT(Magnitude(parts[i].transform.GetPosition() - places[i]), 0.2f) << isThereAtFirst << i;

        // A body that is only flat, as in a 2D game, still falls.
        prefab.SetLocalScale({1, 1, 0});
        parts.back().transform.SetPosition({4, 5, 0});
        Step(50);
        EXPECT_LT(parts.back().transform.GetPosition().y, 2);
        DestroyGameObjectHierarchy(*prefab.GetGameObject());
        DestroyGameObjectHierarchy(chest.gameObject);
    }
}

// The post is 6 m long and bears the door at its right end, 3 m from its own centre. When its
// scale becomes zero, that end falls onto the centre. A joint that followed would tear the door 3
// m aside within a step.
TEST_F(HingeJointTest, ABodyThatHangsOnOneThatVanishesIsNotFlungAway) {
    const Thing post = Add<BoxCollider>("Post", {-3, 0, 0}, Motion::kDynamic);
    post.transform.SetLocalScale({6, 1, 1});
    post.body->SetUseGravity(false);
    post.body->SetMass(100);
    HingeJoint& hinge = AddHinge(door);
    hinge.SetConnectedBody(post.body);
    hinge.SetLimits({-20, 20});
    hinge.SetUseLimits(true);
    Step(5);
    post.transform.SetLocalScale(Vector3f::kZero);
    float fastest = 0;
    for (int step = 0; step < 100; ++step) {
        Step();
        fastest = std::max(fastest, Magnitude(door.body->GetVelocity()));
    }
    // Free fall over two seconds would reach nearly 20 m/s, so the bound also asks that the door
    // isn't simply let go.
    EXPECT_LT(fastest, 5);
}

// The wagon is switched between no size and full size every 10 steps while it rolls. It must
// neither jump, having started at a height of 1, nor lose much of its speed of 5.
TEST_F(HingeJointTest, AWagonThatBlinksByItsScaleRollsOn) {
    door.gameObject.DeactivateComponents();
    AddGround();
    const Thing wagon = AddWagon(0, 4, {-1.4f, 1.4f});
    Step(10);
    wagon.body->SetVelocity({0, 0, 5});
    const Vector3f size = wagon.transform.GetLocalScale();
    for (const float scale : {0, 1, 0, 1, 0, 1}) {
        wagon.transform.SetLocalScale(size * scale);
        Step(10);
        EXPECT_LT(wagon.transform.GetPosition().y, 1.1f);
    }
    EXPECT_GT(wagon.body->GetVelocity().z, 3);
}

// Both loads hang 3 m below the ship's height by the same kind of hinge. The lamp is the ship's
// child, so its transform moves with the ship and its body needs next to no velocity. The anchor
// has no parent and has to be towed by the joint.
TEST_F(HingeJointTest, AChildOfAShipHangsStillAndAnythingElseIsTakenAlongWhileAScriptMovesTheShip) {
    // A frame of 1/24 s isn't a whole number of steps: it holds two or three steps of 0.02, and
    // eight or nine of 0.005. The ship's movement has to be spread evenly over them.
    constexpr float kFrame = 1.0f / 24;
    for (const float step : {0.02f, 0.005f}) {
        GetTimeManager().SetFixedDeltaTime(step);
        const Thing ship = Add("Ship", {0, 20, 0}, Motion::kKinematic);
        const Thing lamp = Add("Lamp", {0, -3, 0}, Motion::kDynamic, &ship.transform);
        const Thing anchor = Add("Anchor", {0, 17, 3}, Motion::kDynamic);
        for (const Thing* load : {&lamp, &anchor}) {
            HingeJoint& hinge = *AddComponent<HingeJoint>(load->gameObject);
            hinge.SetConnectedBody(ship.body);
            hinge.SetAnchor({0, 3, 0});
            hinge.SetAxis(Vector3f::kZAxis);
        }
        float way = 0;
        for (int frame = 1; frame <= 240; ++frame) {
            const float time = std::min(frame, 216) * kFrame;  // It stops at once.
            // The ship speeds up to 3 m/s in two seconds and then keeps that speed. Both formulas
            // give 3 m at time 2, so there is no jump between them.
            ship.transform.SetPosition({time < 2 ? time * time * 0.75f : 3 * time - 3, 20, 0});
            engine.RunFrames(1, kFrame);
            EXPECT_LT(Magnitude(lamp.body->GetVelocity()), 0.2f) << step << " " << frame;
            // Frames 72 and 216 are at 3 and 9 seconds, so way ends up as the distance covered in
            // 6 seconds of steady travel, and way / 6 should be 3 m/s.
            if (frame == 72) way -= anchor.transform.GetPosition().x;
            if (frame == 216) way += anchor.transform.GetPosition().x;
        }
        EXPECT_NEAR(way / 6, 3, 0.3f) << step;
        for (const Thing& thing : {ship, lamp, anchor}) thing.gameObject.DeactivateComponents();
    }
}

// The script writes the drone's whole position in each frame, but after the first second it
// changes nothing except the height. Writing back x as it was read must not pin the drone there:
// the load has to be able to tow it.
TEST_F(HingeJointTest, ADroneThatIsFlownAndThenOnlyKeptAtItsHeightIsTowedByItsLoad) {
    door.gameObject.DeactivateComponents();
    const Thing drone = Add<BoxCollider>("Drone", {0, 3, 0}, Motion::kDynamic);
    const Thing load = Add<BoxCollider>("Load", {0, 1.5f, 0}, Motion::kDynamic);
    HingeJoint& rope = *AddComponent<HingeJoint>(load.gameObject);
    rope.SetConnectedBody(drone.body);
    rope.SetAnchor({0, 1.2f, 0});
    rope.SetAxis(Vector3f::kZAxis);
    int frame = 0;
    engine.steps.afterUpdate = [&] {
        Vector3f place = drone.transform.GetPosition();
        place.y = 3;
        // Moves the drone in 59 frames by 1/30 m each, nearly 2 m in all.
        if (++frame < 60) place.x += 2 / 60.0f;
        drone.transform.SetPosition(place);
        if (frame > 120) load.body->SetVelocity({2, load.body->GetVelocity().y, 0});
    };
    engine.RunFrames(120, 1 / 60.0f);
    const float start = drone.transform.GetPosition().x;
    engine.RunFrames(180, 1 / 60.0f);
    // The load is driven at 2 m/s for 180 frames, which is 3 seconds or 6 m. The drone may lag
    // behind, but not by more than 2 m.
    EXPECT_GT(drone.transform.GetPosition().x, start + 4);
}

// Setting the beam's position in every frame has to leave its rotation to physics.
TEST_F(HingeJointTest, ABeamThatAScriptKeepsOnItsSpotTiltsUnderTheHeavierPan) {
    door.gameObject.DeactivateComponents();
    const Thing beam = Add<BoxCollider>("Beam", {0, 5, 0}, Motion::kDynamic);
    beam.transform.SetLocalScale({4, 0.1f, 0.2f});
    for (const float side : {-1.0f, 1.0f}) {
        const Thing pan = Add<BoxCollider>("Pan", {side * 1.9f, 4, 0}, Motion::kDynamic);
        pan.transform.SetLocalScale({0.4f, 0.1f, 0.4f});
        // Gives 1 on the left and 2 on the right, so the right end goes down and the beam's x axis
        // points below the horizon.
        pan.body->SetMass(1.5f + side / 2);
        HingeJoint& hinge = *AddComponent<HingeJoint>(pan.gameObject);
        hinge.SetConnectedBody(beam.body);
        // The pan is 0.1 high and the anchor is scaled with it, so 10 means 1 m: right at the
        // beam's height of 5.
        hinge.SetAnchor({0, 10, 0});
        hinge.SetAxis(Vector3f::kZAxis);
    }
    engine.steps.afterUpdate = [&] { beam.transform.SetPosition({0, 5, 0}); };
    engine.RunFrames(90, 1 / 60.0f);
    EXPECT_LT(beam.transform.TransformDirection(Vector3f::kXAxis).y, -0.3f);
}

// A body at rest falls asleep and is left out of the simulation. Changing the mass of a pan has to
// wake the scales, or they would stay level under unequal loads.
TEST_F(HingeJointTest, ScalesThatHaveComeToRestTiltWhenAPanIsFilled) {
    const Thing beam = Add<BoxCollider>("Beam", {0, 20, 0}, Motion::kDynamic);
    beam.transform.SetLocalScale({4, 0.1f, 0.2f});
    AddHinge(beam).SetAnchor({});
    std::vector<Thing> pans;
    for (const float x : {-2.0f, 2.0f}) {
        pans.push_back(Add("Pan", {x, 19, 0}, Motion::kDynamic));
        HingeJoint& hinge = AddHinge(pans.back());
        hinge.SetConnectedBody(beam.body);
        // The pans are 1 m below the beam and 2 m to either side, so their hinges are at the
        // beam's two ends.
        hinge.SetAnchor({0, 1, 0});
    }
    Step(100);
    ASSERT_TRUE(beam.body->IsSleeping());
    pans[0].body->SetMass(2);
    Step(25);
    EXPECT_LT(pans[0].transform.GetPosition().y, 18.8f);
}

// The motor's torque is far greater than needed to hold the bar. Contact with an obstacle must
// stop it all the same, without the bar being pressed through.
TEST_F(HingeJointTest, AStrongMotorStopsWhereItsBarMeetsTheGroundOrAPost) {
    AddGround();
    door.gameObject.DeactivateComponents();
    for (const Vector3f& axis : {Vector3f::kZAxis, Vector3f::kYAxis}) {
        const Thing bar = Add<BoxCollider>("Bar", {2, 1, 0}, Motion::kDynamic);
        bar.transform.SetLocalScale({4, 0.2f, 0.5f});
        const Thing post = Add<BoxCollider>("Post", {0, 1, -3}, Motion::kStatic);
        HingeJoint& hinge = AddHinge(bar);
        hinge.SetAxis(axis);
        hinge.SetMotor({20, 10000});
        hinge.SetUseMotor(true);
        // At 20 degrees per second, 12 seconds are enough for 240 degrees. About z the bar needs
        // some 195 to come down on the other side, and about y some 73 to reach the post.
        engine.RunFrames(600, 0.02);
        // About z, the hinge is 1 m above the ground and the bar is 4 m long, so it touches down
        // with a sine of 1/4 and points to x = -0.97. About y, the corner of the post stops it at
        // about 0.29, which is within the tolerance.
        EXPECT_NEAR(bar.transform.TransformDirection(Vector3f::kXAxis).x, axis.y > 0 ? 0.25f : -0.97f, 0.1f);
        for (const Thing& thing : {bar, post}) thing.gameObject.DeactivateComponents();
    }
}

// The script writes back the hammer's rotation with x and y set to zero in each fixed step. This
// must not take away its speed, or the blow would be weak.
TEST_F(HingeJointTest, AHammerStrikesAsHardAsItWeighsWhileTheScriptOfAFlatGameKeepsItInItsPlane) {
    const Thing hammer = Add("Hammer", {-3, 3, 0}, Motion::kDynamic);
    hammer.body->SetMass(20);
    // The pivot is 3 m to the right of the hammer, above the crate. The hammer drops 3 m on its
    // quarter circle, which gives sqrt(2 * 9.81 * 3), or about 7.7 m/s, when it arrives.
    AddHinge(hammer).SetAnchor({3, 0, 0});
    const Thing crate = Add<BoxCollider>("Crate", {}, Motion::kDynamic);
    crate.body->SetUseGravity(false);
    door.gameObject.DeactivateComponents();
    engine.steps.fixedStep = [&] {
        hammer.transform.SetLocalEulerAngles({0, 0, hammer.transform.GetLocalEulerAngles().z});
    };
    engine.RunFrames(60, 0.02);
    EXPECT_GT(crate.body->GetVelocity().x, 6);
}

// The ship carries the lamp as its child while it moves, rises and tilts, but the lamp must still
// swing by itself.
TEST_F(HingeJointTest, ALampSwingsOnAShipThatRocksAndHeaves) {
    const Thing ship = Add("Ship", {0, 6, 0}, Motion::kKinematic);
    const Thing lamp = Add<BoxCollider>("Lamp", {0, -1, 0}, Motion::kDynamic, &ship.transform);
    HingeJoint& hinge = *AddComponent<HingeJoint>(lamp.gameObject);
    hinge.SetConnectedBody(ship.body);
    hinge.SetAnchor({0, 1, 0});
    hinge.SetAxis(Vector3f::kZAxis);
    lamp.body->SetVelocity({1, 0, 0});
    float time = 0;
    float leftmost = 0;
    engine.steps.afterUpdate = [&] {
        time += 1 / 60.0f;
        ship.transform.SetPositionAndRotation({2 * time, 6 + 0.2f * std::sin(time), 0},
                                              AngleAxis(0.2f * std::sin(time), Vector3f::kZAxis));
        // Measured against the ship's own x, so that the voyage of 2 m/s doesn't count. The lamp
        // is first pushed to the right, so going past -0.2 shows that it swings back through the
        // middle.
        leftmost = std::min(leftmost, lamp.transform.GetPosition().x - 2 * time);
    };
    engine.RunFrames(240, 1 / 60.0f);
    EXPECT_LT(leftmost, -0.2f);
}

// The wheels are children and also hinged to the car. Each turn that the script makes has to take
// them along, without their joints turning the car back or farther.
TEST_F(HingeJointTest, AScriptSteersACarWhoseHingedWheelsAreItsChildren) {
    constexpr int kSteps = 200;
    constexpr float kTurnPerStep = 0.01f;
    door.gameObject.DeactivateComponents();
    AddGround();
    const Thing car = Add<BoxCollider>("Car", {0, 0.9f, 0}, Motion::kDynamic);
    car.body->SetMass(10);
    for (const float side : {-0.8f, 0.8f}) {
        for (const float axle : {-0.7f, 0.7f}) {
            const Thing wheel = Add("Wheel", {side, -0.4f, axle}, Motion::kDynamic, &car.transform);
            HingeJoint& hinge = *AddComponent<HingeJoint>(wheel.gameObject);
            hinge.SetConnectedBody(car.body);
            hinge.SetAnchor({});
        }
    }
    const auto getAhead = [&] { return car.transform.TransformDirection(Vector3f::kZAxis); };
    engine.RunFrames(50, 0.02);
    engine.steps.fixedStep = [&] {
        // Turns before moving, so getAhead in the next line already gives the new direction.
        car.transform.SetRotation(AngleAxis(kTurnPerStep, Vector3f::kYAxis) * car.transform.GetRotation());
        car.transform.SetPosition(car.transform.GetPosition() + getAhead() * 0.1f);
    };
    engine.RunFrames(kSteps, 0.02);
    // The turn adds up to 0.01 * 200 = 2 radians. It has to stay below pi, since atan2 would wrap
    // round beyond that.
    EXPECT_NEAR(std::atan2(getAhead().x, getAhead().z), kTurnPerStep * kSteps, 0.03f);
}

// The script pushes the car back by 0.04 m in every step, 8 m in all, whatever is in the way. The
// resistance has to travel from the obstacle through trailer and bar to the car.
TEST_F(HingeJointTest, ACarThatAScriptReversesStopsWhenItsTrailerStandsBeforeAWallOrACrateThere) {
    door.gameObject.DeactivateComponents();
    AddGround();
    for (const bool hasCrate : {false, true}) {
        SCOPED_TRACE(hasCrate);
        const auto add = [](const Thing& thing, const Vector3f& size, float mass) {
            thing.transform.SetLocalScale(size);
            thing.body->SetMass(mass);
            return thing;
        };
        const Thing car = add(Add<BoxCollider>("Car", {0, 0.55f, 0}, Motion::kDynamic), {1.8f, 1.2f, 4}, 1000);
        const Thing bar = add(Add<BoxCollider>("Bar", {0, 0.5f, -2.8f}, Motion::kDynamic), {0.2f, 0.2f, 1.2f}, 40);
        const Thing trailer = add(Add<BoxCollider>("Trailer", {0, 0.7f, -5.4f}, Motion::kDynamic), {2, 1.5f, 4}, 300);
        // The bar is hinged to the car and the trailer to the bar, each at its front end: at z =
        // -2.8 + 0.6 = -2.2 and at -5.4 + 2 = -3.4. One turns about y and the other about x, so
        // the trailer can both steer and pitch.
        for (const auto& [part, bearer, axis] :
             {std::tuple{bar, car, Vector3f::kYAxis}, {trailer, bar, Vector3f::kXAxis}}) {
            HingeJoint& hinge = *AddComponent<HingeJoint>(part.gameObject);
            hinge.SetConnectedBody(bearer.body);
            hinge.SetAnchor({0, 0, 0.5f});
            hinge.SetAxis(axis);
        }
        const Thing crate = add(Add<BoxCollider>("Crate", {0, 0.95f, -9.4f}, Motion::kDynamic), {2, 2, 2}, 100);
        // The trailer ends at z = -7.4. The first obstacle is at -8.4 in both rounds: the wall's
        // face, or the front of the crate, whose back touches the wall. So the train has 1 m of
        // free way.
        const Thing wall = Add<BoxCollider>("Wall", {0, 2, hasCrate ? -10.9f : -8.9f}, Motion::kStatic);
        if (!hasCrate) crate.gameObject.DeactivateComponents();
        wall.transform.SetLocalScale({20, 4, 1});
        engine.steps.fixedStep = [&] {
            car.transform.SetPosition(car.transform.GetPosition() - Vector3f(0, 0, 0.04f));
        };
        engine.RunFrames(200, 0.02);
        EXPECT_LT(Magnitude(car.transform.GetPosition() - Vector3f(0, 0.55f, -1.4f)), 0.8f);
        engine.steps = {};
        for (const Thing& thing : {car, bar, trailer, crate, wall}) thing.gameObject.DeactivateComponents();
    }
}

// The script holds x and height in every frame and passes z through. Turning by a set angular
// velocity and turning by a torque both have to get through these writes.
TEST_F(HingeJointTest, AScriptSteersOnTheSpotWhatItKeepsAtItsHeight) {
    door.gameObject.DeactivateComponents();
    std::vector<Thing> boats;
    for (const float z : {0, 9}) {
        boats.push_back(Add<BoxCollider>("Boat", {0, 0, z}, Motion::kDynamic));
        HingeJoint& mast = *AddComponent<HingeJoint>(Add<BoxCollider>("Mast", {0, 1, z}, Motion::kDynamic).gameObject);
        mast.SetConnectedBody(boats.back().body);
        mast.SetAxis(Vector3f::kYAxis);
    }
    engine.steps.afterUpdate = [&] {
        for (const Thing& boat : boats) boat.transform.SetPosition({0, 0, boat.transform.GetPosition().z});
    };
    engine.RunFrames(30, 1 / 60.0f);
    engine.steps.fixedStep = [&] {
        boats[0].body->SetAngularVelocity(Vector3f::kYAxis);
        boats[1].body->AddForceAndTorque({}, Vector3f::kYAxis * 0.3f);
    };
    engine.RunFrames(60, 1 / 60.0f);
    // At 1 radian per second for one second, the first boat's x axis gets a z of -sin(1) = -0.84.
    for (const Thing& boat : boats) EXPECT_LT(boat.transform.TransformDirection(Vector3f::kXAxis).z, -0.5f);
}

// The door's weight is about 9.81 newtons, so the hinge bears it with 11 and breaks with 9.
// Testing two step lengths shows that a force is compared and not the impulse of a step, which
// doubles with the step.
TEST_F(HingeJointTest, BreaksAtItsForceWhateverTheStepAndIsDestroyed) {
    HingeJoint& hinge = *AddComponent<HingeJoint>(door.gameObject);
    hinge.SetBreakForce(11);
    for (const float step : {0.02f, 0.04f}) {
        GetTimeManager().SetFixedDeltaTime(step);
        Step(5);
        ASSERT_NE(door.gameObject.FindComponent<HingeJoint>(), nullptr);
    }
    hinge.SetBreakForce(9);
    // This step breaks the joint and destroys the component, so hinge must not be used from here
    // on. The last check makes sure that the bar on immediate destruction, a global switch, is
    // lifted again afterwards.
    Step();
    EXPECT_EQ(door.gameObject.FindComponent<HingeJoint>(), nullptr);
    EXPECT_EQ(GetPhysicsManager().GetScene().getStats().joints.current, 0);
    EXPECT_FALSE(GetDisableImmediateDestruction());
}

// The things start inside the ground and the posts, where contacts push them out while the hinge
// holds on. The two must not work against each other so hard that the hinge breaks.
TEST_F(HingeJointTest, AGateDeepInTheGroundAndInPostsStaysOnHingesThatMayBreak) {
    door.gameObject.DeactivateComponents();
    AddGround();
    for (const float x : {-1.0f, 1.0f}) {
        Add<BoxCollider>("Post", {x, 1, 0}, Motion::kStatic).transform.SetLocalScale({0.1f, 2, 0.1f});
    }
    // Of the two gates, one can swing out of the far post.
    const struct {
        const char* name;
        Vector3f position, size, anchor, axis;
        JointLimits limits;
        float way;
    } cases[] = {
        {"gate", {0, 0.4f, 0.005f}, {2.2f, 1.2f, 0.05f}, {-0.5f, 0, 0}, Vector3f::kYAxis, {-90, 0}, 0.03f},
        {"other gate", {0, 0.4f, 0.005f}, {2.2f, 1.2f, 0.05f}, {-0.5f, 0, 0}, Vector3f::kYAxis, {0, 90}, 0},
        {"panel", {0, 0.4f, 0}, {2.2f, 1.2f, 0.05f}, {0, -0.5f, 0}, Vector3f::kXAxis, {0, 0}, 0},
        {"lamp", {4, 1.3f, 0}, {0.2f, 3, 0.2f}, {0, -0.5f, 0}, Vector3f::kXAxis, {-90, 90}, 0},
    };
    for (const float step : {1 / 24.0f, 0.02f, 1 / 144.0f}) {
        GetTimeManager().SetFixedDeltaTime(step);
        for (const auto& [name, position, size, anchor, axis, limits, way] : cases) {
            SCOPED_TRACE(testing::Message() << name << " " << step);
            const Thing thing = Add<BoxCollider>(name, position, Motion::kDynamic);
            thing.transform.SetLocalScale(size);
            thing.body->SetMass(20);
            HingeJoint& hinge = *AddComponent<HingeJoint>(thing.gameObject);
            hinge.SetAnchor(anchor);
            hinge.SetAxis(axis);
            hinge.SetLimits(limits);
            hinge.SetUseLimits(true);
            // The weight is 20 * 9.81 = 196 newtons.
            hinge.SetBreakForce(400);  // Twice its weight.
            Step(50);
            EXPECT_NE(thing.gameObject.FindComponent<HingeJoint>(), nullptr);
            EXPECT_NEAR(Magnitude(thing.transform.GetPosition() - position), way, 0.01f);
            thing.gameObject.DeactivateComponents();
        }
    }
}

// The ground rises by 0.1 into the bottom edge of the door, which stood exactly on it. The post is
// kinematic and can't give way, so the hinge has to hold the door down without breaking.
TEST_F(HingeJointTest, ADoorStaysOnItsPostWhenTheGroundIsPutUp) {
    const Thing post = Add<BoxCollider>("Post", {-0.1f, 1, 0}, Motion::kKinematic);
    const Thing ground = Add<BoxCollider>("Ground", {0, -0.5f, 0}, Motion::kStatic);
    post.transform.SetLocalScale({0.1f, 2, 0.1f});
    ground.transform.SetLocalScale({20, 1, 20});
    door.transform.SetPosition({0.5f, 1, 0});
    door.transform.SetLocalScale({1, 2, 0.1f});
    HingeJoint& hinge = AddHinge(door);
    hinge.SetAxis(Vector3f::kYAxis);
    hinge.SetConnectedBody(post.body);
    hinge.SetBreakForce(400);
    Step(20);
    ground.transform.SetPosition({0, -0.4f, 0});
    Step(100);
    EXPECT_NE(door.gameObject.FindComponent<HingeJoint>(), nullptr);
    EXPECT_LT(Magnitude(door.transform.GetPosition() - Vector3f(0.5f, 1, 0)), 0.05f);
}

// Unlike a gate hung on a fixed point, this one is joined stiffly to a post that itself turns on a
// hinge. To get out of the pillar, both have to swing together about the line at x = -0.1.
TEST_F(HingeJointTest, AGateDeepInTheGroundSwingsOutOfAPillarWithThePostOnWhichItHangs) {
    door.gameObject.DeactivateComponents();
    AddGround();
    Add<BoxCollider>("Pillar", {2, 1, 0}, Motion::kStatic).transform.SetLocalScale({0.1f, 2, 0.1f});
    for (const float step : {1 / 24.0f, 0.02f, 1 / 144.0f}) {
        SCOPED_TRACE(step);
        GetTimeManager().SetFixedDeltaTime(step);
        const Thing post = Add<BoxCollider>("Post", {0, 0.8f, 0}, Motion::kDynamic);
        const Thing gate = Add<BoxCollider>("Gate", {1.1f, 0.4f, 0.005f}, Motion::kDynamic);
        post.transform.SetLocalScale({0.2f, 2, 0.2f});
        gate.transform.SetLocalScale({2, 1.2f, 0.05f});
        for (const Thing& thing : {post, gate}) {
            thing.body->SetMass(20);
            HingeJoint& hinge = *AddComponent<HingeJoint>(thing.gameObject);
            hinge.SetAnchor({-0.5f, 0, 0});
            hinge.SetAxis(Vector3f::kYAxis);
            hinge.SetBreakForce(600);  // Half more than the weight of both.
        }
        HingeJoint& weld = *gate.gameObject.FindComponent<HingeJoint>();
        // Both hinges were made hanging on the world. The gate's is moved to the post before the
        // first step, at x = 1.1 - 1 = 0.1, the face where they meet.
        weld.SetConnectedBody(post.body);
        weld.SetUseLimits(true);
        Step(50);
        // The gate starts at z = 0.005 and is pushed by some 0.03 to come clear of the pillar.
        EXPECT_NEAR(gate.transform.GetPosition().z, 0.035f, 0.01f);
        for (const Thing& thing : {post, gate}) {
            EXPECT_NE(thing.gameObject.FindComponent<HingeJoint>(), nullptr);
            thing.gameObject.DeactivateComponents();
        }
    }
}

// The hand is a trigger and passes through the obstacle, while the crate that it holds has to stay
// in front, however far the hand pulls. This is tried with a turning and a stiff hold, and with a
// second crate in tow.
TEST_F(HingeJointTest, ABodyInAHandStopsAtAWallOrAFloorThroughWhichTheHandGoes) {
    door.gameObject.DeactivateComponents();
    for (const Vector3f& ahead : {Vector3f::kXAxis, -Vector3f::kYAxis}) {
        const Thing obstacle = Add<BoxCollider>("Obstacle", ahead * 2, Motion::kStatic);
        // Leaves 0.1 along the way ahead and 3 m across it, so the same line makes a thin wall or
        // a thin floor.
        obstacle.transform.SetLocalScale(Vector3f(3, 3, 3) - Abs(ahead) * 2.9f);
        for (const float step : {1 / 24.0f, 0.02f, 1 / 144.0f}) {
            for (const auto& [isFixed, hasTrailer] : {std::pair{false, false}, {true, false}, {false, true}}) {
                SCOPED_TRACE(testing::Message() << ahead.x << " " << step << " " << isFixed << " " << hasTrailer);
                GetTimeManager().SetFixedDeltaTime(step);
                const Thing hand = AddTrigger("Hand", {});
                const Thing crate = Add<BoxCollider>("Crate", {}, Motion::kDynamic);
                crate.transform.SetLocalScale({0.5f, 0.5f, 0.5f});
                HingeJoint& hold = *AddComponent<HingeJoint>(crate.gameObject);
                hold.SetConnectedBody(hand.body);
                hold.SetAnchor({});
                hold.SetUseLimits(isFixed);
                const Thing trailer = Add<BoxCollider>("Trailer", ahead * -0.55f, Motion::kDynamic);
                trailer.transform.SetLocalScale({0.5f, 0.5f, 0.5f});
                AddComponent<HingeJoint>(trailer.gameObject)->SetConnectedBody(crate.body);
                if (!hasTrailer) trailer.gameObject.DeactivateComponents();
                // The hand moves by step metres per step, which is 1 m/s at each step length, and
                // ends 1 m behind the obstacle's middle.
                for (float way = 0; way < 3; Step()) hand.body->MovePosition(ahead * (way += step));
                // The obstacle's near face is at 1.95 and half the crate is 0.25, so contact is at
                // about 1.7, within the tolerance.
                EXPECT_NEAR(Dot(crate.transform.GetPosition(), ahead), 1.75f, 0.1f);
                trailer.gameObject.DeactivateComponents();
                crate.gameObject.DeactivateComponents();
                hand.gameObject.DeactivateComponents();
            }
        }
        obstacle.gameObject.DeactivateComponents();
    }
}

// The hand moves level while the slope rises at 30 degrees, so it sinks ever deeper below the
// surface. The crate has to glide up instead of sticking where the hand went in.
TEST_F(HingeJointTest, AHandThatGoesIntoASlopeDrawsItsLoadUpOnIt) {
    door.gameObject.DeactivateComponents();
    const Thing slope = Add<BoxCollider>("Slope", {}, Motion::kStatic);
    slope.transform.SetLocalScale({40, 1, 6});
    slope.transform.SetRotation(AngleAxis(kPi / 6, Vector3f::kZAxis));
    for (const float step : {1 / 24.0f, 0.02f, 1 / 144.0f}) {
        GetTimeManager().SetFixedDeltaTime(step);
        const Thing hand = AddTrigger("Hand", {-2, 0, 0});
        const Thing crate = Add<BoxCollider>("Crate", {-2, 0, 0}, Motion::kDynamic);
        crate.transform.SetLocalScale({0.5f, 0.5f, 0.5f});
        HingeJoint& hold = *AddComponent<HingeJoint>(crate.gameObject);
        hold.SetConnectedBody(hand.body);
        hold.SetAnchor({});
        for (float way = -2; way < 6; Step()) hand.body->MovePosition({way += step, 0, 0});
        // The slope's centre is the origin, so turning the position back is enough to get
        // coordinates along and across it, in unscaled metres.
        const Vector3f place = slope.transform.InverseTransformDirection(crate.transform.GetPosition());
        // Half the slope's thickness and half the crate make 0.5 + 0.25. Along the slope the hand
        // gets to about 6 * cos 30 = 5.2, and the crate has to pass 4.
        EXPECT_NEAR(place.y, 0.75f, 0.1f) << step;
        EXPECT_GT(place.x, 4) << step;
        crate.gameObject.DeactivateComponents();
        hand.gameObject.DeactivateComponents();
    }
}

// The car jumps up by 1 m in one go. If the wheel stayed behind, the joint would have to make up
// the whole metre, with a force that could break it. So the wheel has to be taken along.
TEST_F(HingeJointTest, AWheelThatMayBreakOffComesAlongWhenAScriptLiftsItsCar) {
    door.gameObject.DeactivateComponents();
    AddGround();
    const Thing car = Add<BoxCollider>("Car", {0, 0.5f, 0}, Motion::kDynamic);
    car.body->SetMass(500);
    const Thing wheel = Add<BoxCollider>("Wheel", {1, 0.8f, 0}, Motion::kDynamic);
    wheel.transform.SetLocalScale({0.3f, 0.6f, 0.6f});
    wheel.body->SetMass(20);
    HingeJoint& hinge = *AddComponent<HingeJoint>(wheel.gameObject);
    hinge.SetConnectedBody(car.body);
    hinge.SetAnchor({});
    hinge.SetBreakForce(10'000);
    engine.RunFrames(10, 0.02);
    car.transform.SetPosition({0, 1.5f, 0});
    engine.RunFrames(50, 0.02);
    EXPECT_NE(wheel.gameObject.FindComponent<HingeJoint>(), nullptr);
    // The wheel keeps its offset of (1, 0.3, 0), whose length is sqrt(1.09) = 1.044.
    EXPECT_NEAR(Magnitude(wheel.transform.GetPosition() - car.transform.GetPosition()), 1.04f, 0.02f);
}

TEST_F(HingeJointTest, BreaksAtItsTorque) {
    // The door's weight pulls a metre from an upright hinge.
    HingeJoint& hinge = AddHinge(door);
    hinge.SetAxis(Vector3f::kYAxis);
    hinge.SetBreakTorque(20);
    // The weight makes a torque of about 9.81 newton-metres, which lies between the 20 that holds
    // and the 5 that breaks.
    Step(5);
    ASSERT_NE(door.gameObject.FindComponent<HingeJoint>(), nullptr);
    hinge.SetBreakTorque(5);
    Step(2);
    EXPECT_EQ(door.gameObject.FindComponent<HingeJoint>(), nullptr);
}

TEST_F(HingeJointTest, ANewOneHangsItsMeshByTheTop) {
    Mesh& mesh = CreateObject<Mesh>();
    mesh.SetBounds({{1, 5, 0}, {1, 3, 2}});
    AddComponent<MeshFilter>(door.gameObject)->SetSharedMesh(&mesh);
    // The bounds are centre and extents, so the top of the mesh is at 5 + 3 = 8 over the centre's
    // x and z.
    EXPECT_EQ(AddComponent<HingeJoint>(door.gameObject)->GetAnchor(), Vector3f(1, 8, 0));
}

// Adding a hinge to a bare object brings a Rigidbody with it, placed before the hinge. The body
// then can't be removed while a hinge is left, unless it is forced.
TEST_F(HingeJointTest, ItsBodyComesFirstAndCannotLeaveBeforeIt) {
    GameObject& box = engine.CreateGameObject("Box");
    std::string error;
    EXPECT_EQ(AddComponentByName(box, "Joint", &error), nullptr);
    EXPECT_THAT(error, testing::HasSubstr("Cannot add component of type 'Joint' because it is abstract"));

    HingeJoint* first = AddComponent<HingeJoint>(box);
    Component* second = AddComponentByName(box, "VexilEngine.HingeJoint");
    // The four are the Transform, one body and two hinges: the second hinge shares the body that
    // came with the first.
    ASSERT_EQ(box.GetComponentCount(), 4u);
    EXPECT_EQ(box.GetComponentAtIndex(1), box.FindComponent<Rigidbody>());
    Step();

    EXPECT_TRUE(DestroyObjectWithChecks(first));
    EXPECT_FALSE(DestroyObjectWithChecks(box.FindComponent<Rigidbody>()));
    EXPECT_TRUE(engine.log.Contains("Can't remove Rigidbody because HingeJoint depends on it"));
    engine.log.Clear();
    EXPECT_EQ(CountPhysicsJoints(), 1u);

    // Forcing the removal leaves the second hinge in place without a body. It moves up to index 1
    // and has no joint in the scene.
    EXPECT_TRUE(DestroyObjectWithChecks(box.FindComponent<Rigidbody>(), true));
    Step();
    EXPECT_EQ(CountPhysicsJoints(), 0u);
    EXPECT_EQ(box.GetComponentAtIndex(1), second);
}

// The fields get values that differ from one another where they can, so two that are swapped in
// copying are noticed. UseMotor stays false between two that are true for the same reason.
TEST_F(HingeJointTest, AClonedAssemblyKeepsItsSettingsAndHangsOnItsOwnBodies) {
    using testing::FieldsAre;
    Thing frame = Add("Frame", {0, 20, 0}, Motion::kKinematic);
    Thing flap = Add("Flap", {2, 0, 0}, Motion::kDynamic, &frame.transform);
    flap.body->SetMass(2);
    flap.body->SetDrag(3);
    flap.body->SetAngularDrag(4);
    flap.body->SetUseGravity(false);
    flap.body->SetInterpolate(true);
    ConstantForce& wind = *AddComponent<ConstantForce>(flap.gameObject);
    wind.SetForce({1, 2, 3});
    wind.SetTorque({4, 5, 6});
    HingeJoint& source = *AddComponent<HingeJoint>(flap.gameObject);
    source.SetConnectedBody(frame.body);
    source.SetAxis(Vector3f::kZAxis);
    source.SetBreakForce(7);
    source.SetBreakTorque(8);
    source.SetLimits({-10, 20, 0.25f, 0.5f});
    source.SetMotor({30, 40, true});
    source.SetSpring({50, 60, 15});
    source.SetUseLimits(true);
    source.SetUseSpring(true);

    auto& clone = static_cast<GameObject&>(*CloneObjectNamed(frame.gameObject));
    const auto& copy = *clone.FindComponent<Transform>()->GetChild(0)->FindComponent<HingeJoint>();
    // The reference to the frame has to point into the copy. If it still pointed to the source's
    // frame, the clone would hang on the original assembly.
    EXPECT_EQ(copy.GetConnectedBody(), clone.FindComponent<Rigidbody>());
    EXPECT_THAT(std::tuple(copy.GetAxis(), copy.GetBreakForce(), copy.GetBreakTorque(), copy.GetUseLimits(),
                           copy.GetUseMotor(), copy.GetUseSpring()),
                FieldsAre(Vector3f::kZAxis, 7, 8, true, false, true));
    EXPECT_THAT(copy.GetLimits(), FieldsAre(-10, 20, 0.25f, 0.5f));
    EXPECT_THAT(copy.GetMotor(), FieldsAre(30, 40, true));
    EXPECT_THAT(copy.GetSpring(), FieldsAre(50, 60, 15));

    const Rigidbody& body = *copy.FindComponent<Rigidbody>();
    EXPECT_THAT(std::tuple(body.GetMass(), body.GetDrag(), body.GetAngularDrag(), body.GetUseGravity(),
                           body.IsKinematic(), body.GetInterpolate()),
                FieldsAre(2, 3, 4, false, false, true));
    EXPECT_EQ(copy.FindComponent<ConstantForce>()->GetForce(), Vector3f(1, 2, 3));
    EXPECT_EQ(copy.FindComponent<ConstantForce>()->GetTorque(), Vector3f(4, 5, 6));
}

// Builds a truss 16 m long from 31 bars, held at its two ends alone. It stands only if the solver
// carries the load through the many hinges without letting them stretch.
TEST_F(HingeJointTest, ABridgeOfManyBarsHoldsItselfUp) {
    constexpr int kPanelCount = 8;
    // Maps each corner to the first bar that reached it. The two ends start with null, so bars
    // that end there are hinged to the world. Floats can serve as keys because the coordinates are
    // small whole numbers and compare exactly.
    std::map<std::pair<float, float>, Rigidbody*> nodes{{{0, 0}, nullptr}, {{2 * kPanelCount, 0}, nullptr}};
    std::vector<Thing> bars;
    const auto addBar = [&](const Vector3f& from, const Vector3f& to) {
        const Vector3f way = to - from;
        // Triggers don't push one another apart, which matters because bars overlap where they
        // meet.
        bars.push_back(AddTrigger("Bar", (from + to) / 2.0f, Motion::kDynamic));
        bars.back().transform.SetRotation(AngleAxis(std::atan2(way.y, way.x), Vector3f::kZAxis));
        for (const Vector3f& end : {from, to}) {
            // If the corner is new, this bar becomes the bearer for later ones and needs no hinge
            // there. Otherwise it is hinged to the bearer, so the bars at a corner hang on one of
            // them in a star and not in a ring.
            const auto [node, isNew] = nodes.try_emplace({end.x, end.y}, bars.back().body);
            if (isNew) continue;
            HingeJoint& hinge = AddHinge(bars.back());
            // The bar isn't scaled, so the anchor is in metres: half its length towards the end in
            // question, such as 1.12 for a slanting bar of 2.24.
            hinge.SetAnchor({(end == to ? 0.5f : -0.5f) * Magnitude(way), 0, 0});
            hinge.SetConnectedBody(node->second);
        }
    };
    for (float x = 0; x < 2 * kPanelCount; x += 2) {
        addBar({x, 0, 0}, {x + 2, 0, 0});
        addBar({x, 0, 0}, {x + 1, 2, 0});
        addBar({x + 1, 2, 0}, {x + 2, 0, 0});
        if (x > 0) addBar({x - 1, 2, 0}, {x + 1, 2, 0});
    }
    float deepest = 0;
    for (int i = 0; i < 50; ++i) {
        Step(2);
        // The lower bars start at height 0, so deepest is how far the bridge sags at its worst,
        // not just at the end.
        for (const Thing& bar : bars) deepest = std::min(deepest, bar.transform.GetPosition().y);
    }
    EXPECT_GT(deepest, -0.15f);
}

}  // namespace
}  // namespace vexil
