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

class HingeJointTest : public PhysicsFixture {
protected:
    HingeJointTest() { door.transform.SetLocalScale({2, 2, 1}); }

    /// About z, at the left side.
    static HingeJoint& AddHinge(const Thing& thing) {
        HingeJoint& hinge = *AddComponent<HingeJoint>(thing.gameObject);
        hinge.SetAnchor({-0.5f, 0, 0});
        hinge.SetAxis(Vector3f::kZAxis);
        return hinge;
    }

    static uint32_t CountPhysicsJoints() { return GetPhysicsManager().GetScene().getNbJoints(); }

    /// On hinged wheels that are no children of it.
    Thing AddWagon(float z, float length, std::initializer_list<float> axles) {
        const Thing wagon = Add<BoxCollider>("Wagon", {0, 1, z}, Motion::kDynamic);
        wagon.transform.SetLocalScale({1.6f, 0.8f, length});
        wagon.body->SetMass(length * 200);
        for (const float side : {-1.0f, 1.0f}) {
            for (const float axle : axles) {
                const Thing wheel = Add("Wheel", {side, 0.45f, z + axle}, Motion::kDynamic);
                wheel.transform.SetLocalScale({0.9f, 0.9f, 0.9f});
                wheel.body->SetMass(20);
                HingeJoint& hinge = *AddComponent<HingeJoint>(wheel.gameObject);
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

TEST_F(HingeJointTest, TurnsItsTransformAsItsLimitsMotorAndSpringSay) {
    HingeJoint& hinge = AddHinge(door);
    hinge.SetLimits({-30, 90});
    hinge.SetUseLimits(true);
    Step(60);
    EXPECT_NEAR(hinge.GetAngle(), -30, 0.5f);
    EXPECT_LT(Magnitude(door.transform.GetPosition() - Vector3f(0.866f, -0.5f, 0)), 0.02f);

    // Lifting the door takes up to 9.81 newton-metres, however short the steps are.
    hinge.SetUseMotor(true);
    for (const auto& [step, torque, speed] :
         {std::tuple{0.005f, 5.0f, 0.0f}, {0.02f, 5.0f, 0.0f}, {0.02f, 30.0f, 45.0f}}) {
        GetTimeManager().SetFixedDeltaTime(step);
        hinge.SetMotor({45, torque});
        Step(25);
        EXPECT_NEAR(hinge.GetVelocity(), speed, 3);
    }

    door.body->SetUseGravity(false);
    hinge.SetUseLimits(false);
    hinge.SetMotor({10, 30, true});
    Step(25);
    EXPECT_NEAR(hinge.GetVelocity(), 45, 3);

    hinge.SetUseMotor(false);
    hinge.SetSpring({30, 5, 60});
    hinge.SetUseSpring(true);
    Step(100);
    EXPECT_NEAR(hinge.GetAngle(), 60, 2);
}

TEST_F(HingeJointTest, ItsSpringGivesByItsStiffnessAndItsDamperStopsASwing) {
    constexpr float kDegreesPerRadian = 57.29578f;
    door.body->SetUseGravity(false);
    HingeJoint& hinge = AddHinge(door);
    hinge.SetUseSpring(true);
    hinge.SetSpring({20, 5, 0});
    ConstantForce& push = *AddComponent<ConstantForce>(door.gameObject);
    push.SetTorque({0, 0, 4});
    Step(150);
    EXPECT_NEAR(hinge.GetAngle(), 4.0f / 20 * kDegreesPerRadian, 0.3f);

    constexpr float kInertiaAboutHinge = 5.0f / 3;
    push.SetTorque({});
    hinge.SetSpring({0, 5, 0});
    const float start = hinge.GetAngle();
    door.body->SetAngularVelocity({0, 0, 2});
    door.body->SetVelocity(door.transform.TransformDirection({0, 2, 0}));
    Step(150);
    EXPECT_NEAR(hinge.GetAngle() - start, kInertiaAboutHinge * 2 / 5 * kDegreesPerRadian, 1);
}

TEST_F(HingeJointTest, BouncesOffTheLimitThatSaysSoWhateverTheGravity) {
    GetPhysicsManager().SetGravity({0, -98.1f, 0});
    door.body->SetUseGravity(false);
    HingeJoint& hinge = AddHinge(door);
    hinge.SetLimits({-30, 30, 0, 0.8f});
    hinge.SetUseLimits(true);
    Step();
    door.body->SetAngularVelocity({0, 0, 4});
    door.body->SetVelocity({0, 4, 0});
    Step(10);
    EXPECT_NEAR(hinge.GetVelocity(), -0.8f * 4 * 57.3f, 10);
    Step(25);
    EXPECT_NEAR(hinge.GetAngle(), -30, 1);

    hinge.SetLimits({-30, 30, 0.5f, 0});
    door.body->SetAngularVelocity({0, 0, -4});
    door.body->SetVelocity(door.transform.TransformDirection({0, -4, 0}));
    Step(3);
    EXPECT_NEAR(hinge.GetVelocity(), 0.5f * 4 * 57.3f, 10);
}

TEST_F(HingeJointTest, AFigureThatFallsOnItsFeetBendsItsKneesNoFurtherThanTheyGo) {
    AddGround();
    for (const float height : {0.5f, 1.0f, 1.5f}) {
        std::vector<Thing> parts;
        std::vector<HingeJoint*> joints;
        const auto add = [&](const Vector3f& size, const Vector3f& position, const Thing* parent, JointLimits limits) {
            parts.push_back(Add<BoxCollider>("Part", position + Vector3f(5, height + 1.12f, 0), Motion::kDynamic));
            parts.back().transform.SetLocalScale(size);
            if (!parent) return;
            HingeJoint& joint = *AddComponent<HingeJoint>(parts.back().gameObject);
            joint.SetConnectedBody(parent->body);
            joint.SetAnchor({0, position.y > 0 ? -0.5f : 0.5f, 0});
            joint.SetLimits(limits);
            joint.SetUseLimits(true);
            joints.push_back(&joint);
        };
        parts.reserve(6);
        add({0.4f, 0.6f, 0.25f}, {}, nullptr, {});
        add({0.25f, 0.25f, 0.25f}, {0, 0.45f, 0}, &parts[0], {-40, 40});
        for (const float side : {-0.11f, 0.11f}) {
            add({0.15f, 0.4f, 0.15f}, {side, -0.51f, 0}, &parts[0], {-80, 30});
            add({0.12f, 0.4f, 0.12f}, {side, -0.92f, 0}, &parts.back(), {0, 120});
        }

        Step(125);
        for (const HingeJoint* joint : joints) {
            EXPECT_GT(joint->GetAngle(), joint->GetLimits().min - 10) << height;
            EXPECT_LT(joint->GetAngle(), joint->GetLimits().max + 10) << height;
        }
        for (const Thing& part : parts) DestroyGameObjectHierarchy(part.gameObject);
    }
}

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

TEST_F(HingeJointTest, BearsAsMuchWhileAClipOrAScriptSetsTheSameValuesInEachFrame) {
    // A boom whose springs press against its limits while its motors stand by, and a chain with a heavy end.
    for (const bool useLimits : {true, false}) {
        const Vector3f start(0, 20, useLimits ? 0 : 5);
        std::vector<Thing> parts{Add<BoxCollider>("Post", start, Motion::kKinematic)};
        const Vector3f way = useLimits ? Vector3f::kXAxis : -Vector3f::kYAxis;
        for (const float i : {1, 2, 3, 4}) {
            Rigidbody* last = parts.back().body;
            parts.push_back(Add<BoxCollider>("Part", start + way * i, Motion::kDynamic));
            HingeJoint& hinge = AddHinge(parts.back());
            hinge.SetConnectedBody(last);
            hinge.SetAnchor(way * -0.5f);
            hinge.SetUseLimits(useLimits);
            hinge.SetUseSpring(useLimits);
            hinge.SetSpring({500, 50, 30});
            hinge.SetMotor({45, 100});
        }
        if (!useLimits) parts.back().body->SetMass(60);
        for (int step = 0; step < 100; ++step) {
            for (const Thing& part : parts) {
                part.transform.SetLocalScale(Vector3f::kOne);
                if (HingeJoint* hinge = part.gameObject.FindComponent<HingeJoint>())
                    hinge->AwakeAfterLoad(AwakeMode::kDefault);
            }
            Step();
        }
        EXPECT_LT(Magnitude(parts.back().transform.GetPosition() - start - way * 4), 0.02f) << useLimits;
    }
}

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
    frame.body->MovePosition({-1, 0, 0.1f});
    Step(10);
    EXPECT_NEAR(door.transform.GetPosition().z, 0.1f, 0.01f);

    DestroyObjectWithChecks(&frame.gameObject);
    Step(50);
    EXPECT_EQ(CountPhysicsJoints(), 0u);
    EXPECT_LT(door.transform.GetPosition().y, -4);
    door.gameObject.DeactivateComponents();
    door.gameObject.Activate();
    Step();
    EXPECT_EQ(CountPhysicsJoints(), 0u);
}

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
        EXPECT_LT(Magnitude(door.transform.GetLocalPosition() - Vector3f(2, 0, 0)), 0.02f);
    }

    // One that is hung anew meanwhile is closed as it then stands.
    const std::function<void()> changes[] = {[&] { door.transform.SetRotation(AngleAxis(1, Vector3f::kZAxis)); },
                                             [&] { hinge.SetAxis(-Vector3f::kZAxis); }};
    for (const std::function<void()>& change : changes) {
        open();
        door.gameObject.DeactivateComponents();
        change();
        hinge.SetSpring({});
        door.gameObject.Activate();
        Step();
        EXPECT_NEAR(hinge.GetAngle(), 0, 0.1f);
    }
}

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

TEST_F(HingeJointTest, ARopeAndACraneDoNotGiveWayEachTimeThatTheyAreSwitchedOffAndOn) {
    AddGround();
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
    hang(mast, &base, {0, -0.5f, 0}, Vector3f::kYAxis);
    const Thing& boom = add({21.5f, 3.6f, 0}, {3, 0.2f, 0.2f});
    hang(boom, &mast, {-0.5f, 0, 0}, Vector3f::kYAxis);
    const Thing* load = nullptr;
    for (int i = 0; i < 9; ++i) {
        const Thing& link = add({0, 8 - 0.5f * i, 0}, {0.1f, 0.5f, 0.1f});
        hang(link, std::exchange(load, &link), {0, 0.5f, 0}, Vector3f::kXAxis);
    }
    load->body->SetMass(50);
    Step(100);

    const float heights[] = {boom.transform.GetPosition().y, load->transform.GetPosition().y};
    for (int i = 0; i < 20; ++i) {
        for (const Thing& part : parts) part.gameObject.DeactivateComponents();
        Step();
        for (const Thing& part : parts) part.gameObject.Activate();
        Step(50);
    }
    EXPECT_NEAR(boom.transform.GetPosition().y, heights[0], 0.02f);
    EXPECT_NEAR(load->transform.GetPosition().y, heights[1], 0.02f);
}

TEST_F(HingeJointTest, WhatIsHingedTogetherKeepsItsShapeWhenItGrowsAndWhenItIsMirrored) {
    Transform& crane = *engine.CreateGameObject("Crane").FindComponent<Transform>();
    crane.SetPosition({0, 20, 0});
    std::vector<Thing> parts{Add<BoxCollider>("Post", {}, Motion::kKinematic, &crane)};
    for (const Vector3f& place : {Vector3f(1, 0, 0), Vector3f(2, 0, 0), Vector3f(2, -1, 0)}) {
        Rigidbody* last = parts.back().body;
        parts.push_back(Add<BoxCollider>("Part", place, Motion::kDynamic, &crane));
        HingeJoint& hinge = AddHinge(parts.back());
        hinge.SetConnectedBody(last);
        if (place.y < 0) hinge.SetAnchor({0, 0.5f, 0});
        hinge.SetUseLimits(place.y == 0);  // The boom is stiff, and the load hangs.
    }
    Step(10);
    Vector3f size = Vector3f::kOne;
    const auto expectLoadAt = [&](const Vector3f& place) {
        const Vector3f load = parts.back().transform.GetPosition() - Vector3f(0, 20, 0);
        EXPECT_LT(Magnitude(load - Scale(place, size)), 0.05f) << size.x;
    };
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
    expectLoadAt({2, -1.5f, 0});
}

TEST_F(HingeJointTest, WhatPopsUpFromNothingOrVanishesForAWhileIsWholeAgain) {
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
            hinge.SetLimits({i == 2 ? -30.0f : 0, 0});
            hinge.SetUseLimits(true);
        }
        const Thing chest = Add<BoxCollider>("Chest", {0, 0, 5}, Motion::kDynamic);
        static_cast<BoxCollider&>(chest.collider).SetCenter({0, 0.5f, 0});
        parts.push_back(chest);
        for (const float i : {0, 1, 2})
            parts.push_back(Add<BoxCollider>("Crate", {2 * i, 0.5f, 0}, Motion::kDynamic, &prefab));
        std::vector<Vector3f> places;
        for (const Thing& part : parts) places.push_back(part.transform.GetLocalPosition());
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

        // What is only flat, as in a 2D game, still falls.
        prefab.SetLocalScale({1, 1, 0});
        parts.back().transform.SetPosition({4, 5, 0});
        Step(50);
        EXPECT_LT(parts.back().transform.GetPosition().y, 2);
        DestroyGameObjectHierarchy(*prefab.GetGameObject());
        DestroyGameObjectHierarchy(chest.gameObject);
    }
}

TEST_F(HingeJointTest, WhatHangsOnABodyThatVanishesIsNotFlungAway) {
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
    EXPECT_LT(fastest, 5);
}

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

TEST_F(HingeJointTest, AChildOfAShipHangsStillAndAnythingElseIsTakenAlongWhileAScriptMovesTheShip) {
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
        float mean = 0;
        for (int frame = 1; frame <= 240; ++frame) {
            const float time = std::min(frame, 216) * kFrame;  // It stops at once.
            ship.transform.SetPosition({time < 2 ? time * time * 0.75f : 3 * time - 3, 20, 0});
            engine.RunFrames(1, kFrame);
            EXPECT_LT(Magnitude(lamp.body->GetVelocity()), 0.2f) << step << " " << frame;
            if (time > 3 && frame <= 216) mean += anchor.body->GetVelocity().x / (216 - 72);
        }
        EXPECT_NEAR(mean, 3, 0.3f) << step;
        for (const Thing& thing : {ship, lamp, anchor}) thing.gameObject.DeactivateComponents();
    }
}

TEST_F(HingeJointTest, AFigureIsPickedUpByAHandThatPausesOnce) {
    AddGround();
    door.gameObject.DeactivateComponents();
    struct Part {
        Vector3f place, size;
        float mass, shoulder;
    };
    std::vector<Thing> parts;
    for (const auto& [place, size, mass, shoulder] : {Part{{0, 0.15f, 0}, {0.4f, 0.2f, 0.6f}, 60, 0},
                                                      {{0.4f, 0.15f, 0.25f}, {0.35f, 0.1f, 0.1f}, 3, 0.21f},
                                                      {{0.8f, 0.15f, 0.25f}, {0.35f, 0.1f, 0.1f}, 2, 0.6f}}) {
        parts.push_back(Add<BoxCollider>("Part", place, Motion::kDynamic));
        parts.back().transform.SetLocalScale(size);
        parts.back().body->SetMass(mass);
        if (parts.size() == 1) continue;
        HingeJoint& hinge = *AddComponent<HingeJoint>(parts.back().gameObject);
        hinge.SetConnectedBody(parts[parts.size() - 2].body);
        hinge.SetAnchor({(shoulder - place.x) / size.x, 0, 0});
        hinge.SetAxis(Vector3f::kYAxis);
    }
    parts.back().body->AddForceAndTorque({}, {0.1f, 0.1f, 0.1f});  // Something hit it before.
    engine.RunFrames(60, 1 / 60.0f);
    Transform& hand = parts.back().transform;
    const Vector3f start = hand.GetPosition();
    int frame = 0;
    engine.steps.afterUpdate = [&] {
        const float time = static_cast<float>(++frame) / 60;
        hand.SetPosition(start + Vector3f::kYAxis * (std::min(1.5f * time, 0.3f) + std::max(time - 0.5f, 0.0f)));
        // Many scripts also stop what they drag.
        if (frame > 90) parts.back().body->SetVelocity({});
    };
    engine.RunFrames(240, 1 / 60.0f);
    EXPECT_LT(Magnitude(parts[0].transform.GetPosition() - hand.GetPosition()), 1);
    EXPECT_LT(Magnitude(parts.back().body->GetAngularVelocity()), 0.1f);

    // Thrown by its hand, it does not fly as fast as a hand alone would.
    engine.steps = {};
    engine.RunFrames(2, 1 / 60.0f);
    const float thrownFrom = hand.GetPosition().x;
    parts.back().body->SetVelocity({8, 0, 0});
    engine.RunFrames(10, 1 / 60.0f);
    EXPECT_LT(hand.GetPosition().x - thrownFrom, 0.2f);
}

TEST_F(HingeJointTest, AHoverBikeThatBobsTakesItsRiderAsFarAsItsScriptSays) {
    constexpr float kSpeed = 3;
    door.gameObject.DeactivateComponents();
    // The second one waits for a second before it sets off.
    std::vector<Thing> bikes;
    std::deque<Thing> riders;
    for (const float z : {0, 10}) {
        const Thing& bike = bikes.emplace_back(Add<BoxCollider>("Bike", {0, 6, z}, Motion::kDynamic));
        bike.transform.SetLocalScale({2, 0.4f, 1});
        bike.body->SetMass(20);
        bike.body->SetDrag(0.5f);
        Rigidbody* below = bike.body;
        for (const float height : {6.5f, 6.95f, 7.35f}) {
            riders.push_back(Add<BoxCollider>("Part", {0, height, z}, Motion::kDynamic));
            riders.back().transform.SetLocalScale({0.3f, 0.35f, 0.3f});
            riders.back().body->SetMass(3);
            HingeJoint& hinge = *AddComponent<HingeJoint>(riders.back().gameObject);
            hinge.SetConnectedBody(std::exchange(below, riders.back().body));
            hinge.SetAnchor({0, -0.6f, 0});
            hinge.SetAxis(Vector3f::kZAxis);
            hinge.SetLimits({-10, 10});
            hinge.SetUseLimits(true);
        }
    }
    int frame = 0;
    engine.steps.afterUpdate = [&] {
        ++frame;
        for (const Thing& bike : bikes) {
            Vector3f place = bike.transform.GetPosition();
            place.x += &bike == &bikes[0] || frame > 60 ? kSpeed / 60 : 0;
            place.y = 6 + 0.3f * std::sin(static_cast<float>(frame) / 60);
            bike.transform.SetPositionAndRotation(place, Quaternionf::kIdentity);
        }
    };
    engine.RunFrames(540, 1 / 60.0f);
    EXPECT_NEAR(bikes[0].transform.GetPosition().x, kSpeed * 9, 3);
    EXPECT_NEAR(bikes[1].transform.GetPosition().x, kSpeed * 8, 3);
}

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
        if (++frame < 60) place.x += 2 / 60.0f;
        drone.transform.SetPosition(place);
        if (frame > 120) load.body->SetVelocity({2, load.body->GetVelocity().y, 0});
    };
    engine.RunFrames(120, 1 / 60.0f);
    const float start = drone.transform.GetPosition().x;
    engine.RunFrames(180, 1 / 60.0f);
    EXPECT_GT(drone.transform.GetPosition().x, start + 4);
}

TEST_F(HingeJointTest, ABeamThatAScriptKeepsOnItsSpotTiltsUnderTheHeavierPan) {
    door.gameObject.DeactivateComponents();
    const Thing beam = Add<BoxCollider>("Beam", {0, 5, 0}, Motion::kDynamic);
    beam.transform.SetLocalScale({4, 0.1f, 0.2f});
    for (const float side : {-1.0f, 1.0f}) {
        const Thing pan = Add<BoxCollider>("Pan", {side * 1.9f, 4, 0}, Motion::kDynamic);
        pan.transform.SetLocalScale({0.4f, 0.1f, 0.4f});
        pan.body->SetMass(1.5f + side / 2);
        HingeJoint& hinge = *AddComponent<HingeJoint>(pan.gameObject);
        hinge.SetConnectedBody(beam.body);
        hinge.SetAnchor({0, 10, 0});
        hinge.SetAxis(Vector3f::kZAxis);
    }
    engine.steps.afterUpdate = [&] { beam.transform.SetPosition({0, 5, 0}); };
    engine.RunFrames(90, 1 / 60.0f);
    EXPECT_LT(beam.transform.TransformDirection(Vector3f::kXAxis).y, -0.3f);
}

TEST_F(HingeJointTest, ScalesThatHaveComeToRestTiltWhenAPanIsFilled) {
    const Thing beam = Add<BoxCollider>("Beam", {0, 20, 0}, Motion::kDynamic);
    beam.transform.SetLocalScale({4, 0.1f, 0.2f});
    AddHinge(beam).SetAnchor({});
    std::vector<Thing> pans;
    for (const float x : {-2.0f, 2.0f}) {
        pans.push_back(Add("Pan", {x, 19, 0}, Motion::kDynamic));
        HingeJoint& hinge = AddHinge(pans.back());
        hinge.SetConnectedBody(beam.body);
        hinge.SetAnchor({0, 1, 0});
    }
    Step(100);
    ASSERT_TRUE(beam.body->IsSleeping());
    pans[0].body->SetMass(2);
    Step(25);
    EXPECT_LT(pans[0].transform.GetPosition().y, 18.8f);
}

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
        engine.RunFrames(600, 0.02);
        EXPECT_NEAR(bar.transform.TransformDirection(Vector3f::kXAxis).x, axis.y > 0 ? 0.25f : -0.97f, 0.1f);
        for (const Thing& thing : {bar, post}) thing.gameObject.DeactivateComponents();
    }
}

TEST_F(HingeJointTest, AHammerStrikesAsHardAsItWeighsWhileTheScriptOfAFlatGameKeepsItInItsPlane) {
    const Thing hammer = Add("Hammer", {-3, 3, 0}, Motion::kDynamic);
    hammer.body->SetMass(20);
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
        leftmost = std::min(leftmost, lamp.transform.GetPosition().x - 2 * time);
    };
    engine.RunFrames(240, 1 / 60.0f);
    EXPECT_LT(leftmost, -0.2f);
}

TEST_F(HingeJointTest, BoatsWhoseScriptsKeepThemAfloatAreStillTowedAndABalloonBearsItsLoad) {
    door.gameObject.DeactivateComponents();
    Thing balloon = Add("Balloon", {3, 9, 5}, Motion::kDynamic);
    Thing load = Add("Load", {3, 7, 5}, Motion::kDynamic);
    load.body->SetMass(20);
    HingeJoint& rope = *AddComponent<HingeJoint>(load.gameObject);
    rope.SetConnectedBody(balloon.body);
    rope.SetAnchor({0, 2, 0});
    for (const float seconds : {1 / 24.0f, 1 / 60.0f, 1 / 144.0f}) {
        std::vector<Thing> boats;
        for (int i = 0; i < 3; ++i) {
            boats.push_back(Add<BoxCollider>("Boat", {-1.5f * i, 0, 0}, Motion::kDynamic));
            if (i == 0) continue;
            HingeJoint& hinge = *AddComponent<HingeJoint>(boats[i].gameObject);
            hinge.SetConnectedBody(boats[i - 1].body);
            hinge.SetAnchor({0.75f, 0, 0});
            hinge.SetAxis(Vector3f::kYAxis);
        }
        float speed = 0;
        engine.steps.afterUpdate = [&] {
            for (const Thing& boat : boats) {
                Vector3f place = boat.transform.GetPosition();
                place.y = 0;
                if (&boat == &boats[0]) place.x += speed * seconds;
                boat.transform.SetPosition(place);
            }
            balloon.transform.SetPosition({3, 9, 5});
        };
        engine.RunFrames(static_cast<int>(1 / seconds), seconds);
        speed = 2;
        for (int second = 0; second < 3; ++second) {
            engine.RunFrames(static_cast<int>(1 / seconds), seconds);
            // The load must not fall on after a long frame.
            engine.RunFrames(1, 0.15);
            engine.RunFrames(static_cast<int>(0.1f / seconds), seconds);
            EXPECT_NEAR(load.transform.GetPosition().y, 7, 0.05f) << seconds;
        }
        EXPECT_GT(boats[0].transform.GetPosition().x, 5) << seconds;
        EXPECT_NEAR(boats[2].transform.GetPosition().x, boats[0].transform.GetPosition().x - 3, 0.2f) << seconds;
        engine.steps = {};
        for (const Thing& boat : boats) boat.gameObject.DeactivateComponents();
    }
}

TEST_F(HingeJointTest, ACarThatAScriptDrivesOverTheGroundDrawsItsTrailersAtItsSpeed) {
    door.gameObject.DeactivateComponents();
    AddGround();
    std::vector<Thing> train;
    for (int i = 0; i < 3; ++i) {
        train.push_back(Add<BoxCollider>("Wagon", {0, 0.5f, -5.0f * i}, Motion::kDynamic));
        train[i].transform.SetLocalScale({2, 1, 4});
        if (i == 0) continue;
        HingeJoint& hitch = *AddComponent<HingeJoint>(train[i].gameObject);
        hitch.SetConnectedBody(train[i - 1].body);
        hitch.SetAnchor({0, 0, 0.625f});
        hitch.SetAxis(Vector3f::kYAxis);
    }
    const Transform& car = train[0].transform;
    engine.steps.fixedStep = [&] { train[0].transform.SetPosition(car.GetPosition() + Vector3f(0, 0, 0.1f)); };
    engine.RunFrames(50, 0.02);
    const float start = car.GetPosition().z;
    engine.RunFrames(150, 0.02);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(train[i].transform.GetPosition().z, start + 15 - 5 * i, 0.3f) << i;
    engine.steps = {};
    engine.RunFrames(50, 0.02);
    // It no longer holds its own.
    train[1].body->SetVelocity({0, 0, -6});
    engine.RunFrames(2, 0.02);
    EXPECT_LT(train[0].body->GetVelocity().z, -1);
}

TEST_F(HingeJointTest, ACarOnHingedWheelsGoesAndStopsWithItsTrailerAsItsScriptSays) {
    door.gameObject.DeactivateComponents();
    AddGround();
    const Thing car = AddWagon(0, 4, {-1.4f, 1.4f});
    const Thing trailer = AddWagon(-4.3f, 3, {-0.6f});
    HingeJoint& hitch = *AddComponent<HingeJoint>(trailer.gameObject);
    hitch.SetConnectedBody(car.body);
    hitch.SetAnchor({0, 0, 0.6f});
    hitch.SetAxis(Vector3f::kYAxis);
    engine.steps.fixedStep = [&] { car.transform.SetPosition(car.transform.GetPosition() + Vector3f(0, 0, 0.1f)); };
    engine.RunFrames(50, 0.02);
    const float start = car.transform.GetPosition().z;
    engine.RunFrames(100, 0.02);
    const float end = car.transform.GetPosition().z;
    EXPECT_NEAR(end - start, 10, 0.3f);
    engine.steps = {};
    engine.RunFrames(50, 0.02);
    EXPECT_GT(car.transform.GetPosition().z, end - 0.1f);
}

TEST_F(HingeJointTest, ACarOnHingedWheelsGoesStraightWhereFramesAreLongerThanSteps) {
    constexpr float kSpeed = 10;
    constexpr float kFrameSeconds = 1.0f / 30;
    door.gameObject.DeactivateComponents();
    AddGround().transform.SetLocalScale({100, 1, 400});
    for (const auto& [step, start] : {std::pair{0.02f, 0.0f}, {0.01f, -20.0f}, {0.005f, -40.0f}}) {
        GetTimeManager().SetFixedDeltaTime(step);
        const Thing car = AddWagon(start, 4, {-1.4f, 1.4f});
        engine.steps.afterUpdate = [&] {
            car.transform.SetPosition(car.transform.GetPosition() + Vector3f(0, 0, kSpeed * kFrameSeconds));
        };
        engine.RunFrames(300, kFrameSeconds);
        EXPECT_NEAR(car.transform.GetPosition().x, 0, 1) << step;
        EXPECT_GT(car.transform.TransformDirection(Vector3f::kZAxis).z, 0.99f) << step;
    }
}

TEST_F(HingeJointTest, ACarOnHingedWheelsTakesItsCargoAlongAndGivesItsSpeedToWhatItHits) {
    constexpr float kSpeed = 3;
    door.gameObject.DeactivateComponents();
    AddGround();
    const Thing parkedCar = AddWagon(8, 4, {-1.4f, 1.4f});
    const Thing car = AddWagon(0, 4, {-1.4f, 1.4f});
    const Thing cargo[] = {Add<BoxCollider>("Loose", {0, 1.9f, -1}, Motion::kDynamic),
                           Add<BoxCollider>("Child", {0, 1.9f, 1}, Motion::kDynamic)};
    cargo[1].transform.SetParent(&car.transform);

    // Who walks with a sword at his side does not drag the ground along, if that can roll.
    const Thing trolley = AddWagon(40, 14, {-5, 5});
    trolley.body->SetMass(20);
    const Thing hero = Add<BoxCollider>("Hero", {0, 1.9f, 35}, Motion::kDynamic);
    hero.body->SetMass(80);
    AddHinge(Add<BoxCollider>("Sword", {1, 1.9f, 35}, Motion::kDynamic)).SetConnectedBody(hero.body);

    float speed = 0;
    engine.steps.fixedStep = [&] {
        speed = std::min(speed + 0.05f, kSpeed);
        for (const Thing* thing : {&car, &hero})
            thing->transform.SetPosition(thing->transform.GetPosition() + Vector3f(0, 0, speed * 0.02f));
    };
    engine.RunFrames(150, 0.02);
    EXPECT_NEAR(parkedCar.body->GetVelocity().z, kSpeed, 0.3f);
    EXPECT_NEAR(car.transform.GetPosition().z - cargo[0].transform.GetPosition().z, 1, 0.3f);
    EXPECT_NEAR(cargo[1].transform.GetPosition().z - car.transform.GetPosition().z, 1, 0.3f);
    EXPECT_NEAR(trolley.transform.GetPosition().z, 40, 0.3f);
}

TEST_F(HingeJointTest, ACarOnHingedWheelsKeepsToTheRoadOverAKerbAndUpARamp) {
    door.gameObject.DeactivateComponents();
    AddGround();
    constexpr float kSlope = 0.2f;
    constexpr float kFoot = 22;
    for (const auto& [height, z, length] : {std::tuple{2.49f, kFoot + 14.8f, 30.0f}, {0.3f, -33.0f, 8.0f}}) {
        const Thing ramp = Add<BoxCollider>("Ramp", {0, height, z}, Motion::kStatic);
        ramp.transform.SetLocalScale({20, 1, length});
        ramp.transform.SetRotation(AngleAxis(-kSlope, Vector3f::kXAxis));
    }
    Add<BoxCollider>("Kerb", {0, 0, 12}, Motion::kStatic).transform.SetLocalScale({20, 0.3f, 10});
    Transform& car = AddWagon(-45, 4, {-1.4f, 1.4f}).transform;
    float highest = 0;
    float lowest = 1;
    engine.steps.fixedStep = [&] {
        const Vector3f place = car.GetPosition();
        lowest = std::min(lowest, place.y);
        if (place.z > 0) highest = std::max(highest, place.y - std::max(place.z - kFoot, 0.0f) * std::tan(kSlope));
        car.SetPosition(place + car.TransformDirection({0, 0, 0.16f}));
    };
    engine.RunFrames(530, 0.02);
    EXPECT_GT(car.GetPosition().z, 38);
    EXPECT_LT(highest, 1.3f);
    EXPECT_GT(lowest, 0.85f);  // Where it lands after a leap, its wheels do not sink in.
}

TEST_F(HingeJointTest, ACarThatAScriptDrivesKeepsItsSpeedThoughItsSteeredWheelsTouchItsSides) {
    door.gameObject.DeactivateComponents();
    AddGround();
    for (const auto& [height, hasChildren] : {std::pair{0.55f, false}, {1.0f, true}, {1.0f, false}}) {
        SCOPED_TRACE(testing::Message() << height << hasChildren);
        const Thing car = Add<BoxCollider>("Car", {0, height, 0}, Motion::kDynamic);
        car.transform.SetLocalScale({1.8f, height < 1 ? 1.2f : 0.8f, 4});
        car.body->SetMass(1000);
        std::vector<Thing> parts{car};
        const auto hang = [&](const Thing& part, const Thing& bearer, float size, const Vector3f& axis) {
            part.transform.SetLocalScale({size, size, size});
            part.body->SetMass(20);
            HingeJoint& hinge = *AddComponent<HingeJoint>(part.gameObject);
            hinge.SetConnectedBody(bearer.body);
            hinge.SetAnchor({});
            hinge.SetAxis(axis);
            if (hasChildren) part.transform.SetParent(&car.transform);
            parts.push_back(part);
        };
        for (const float side : {-1.0f, 1.0f}) {
            for (const float front : {-1.4f, 1.4f}) {
                const Thing kingpin = Add("Kingpin", {0.8f * side, 0.42f, front}, Motion::kDynamic);
                hang(kingpin, car, 0.2f, Vector3f::kYAxis);
                hang(Add("Wheel", {side, 0.42f, front}, Motion::kDynamic), kingpin, 0.9f, Vector3f::kXAxis);
            }
        }
        engine.RunFrames(50, 0.02);
        const Vector3f start = car.transform.GetPosition();
        engine.steps.fixedStep = [&] { car.transform.SetPosition(car.transform.GetPosition() + Vector3f(0, 0, 0.1f)); };
        engine.RunFrames(200, 0.02);
        EXPECT_LT(Magnitude(car.transform.GetPosition() - start - Vector3f(0, 0, 20)), 2);
        EXPECT_NEAR(car.transform.GetPosition().y, start.y, 0.3f);
        engine.steps = {};
        for (const Thing& part : parts) part.gameObject.DeactivateComponents();
    }
}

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
        car.transform.SetRotation(AngleAxis(kTurnPerStep, Vector3f::kYAxis) * car.transform.GetRotation());
        car.transform.SetPosition(car.transform.GetPosition() + getAhead() * 0.1f);
    };
    engine.RunFrames(kSteps, 0.02);
    EXPECT_NEAR(std::atan2(getAhead().x, getAhead().z), kTurnPerStep * kSteps, 0.03f);
}

TEST_F(HingeJointTest, ACarThatAScriptDrivesIntoAWallOrACrateThereStaysOnItsWheels) {
    door.gameObject.DeactivateComponents();
    AddGround();
    for (const float crateMass : {0.0f, 0.1f, 100.0f}) {
        SCOPED_TRACE(crateMass);
        const bool hasCrate = crateMass > 0;
        std::vector<Thing> things{Add<BoxCollider>("Wall", {0, 2, hasCrate ? 6.5f : 4}, Motion::kStatic)};
        things[0].transform.SetLocalScale({20, 4, 1});
        if (hasCrate) {
            things.push_back(Add<BoxCollider>("Crate", {0, 0.75f, 4}, Motion::kDynamic));
            things[1].transform.SetLocalScale({1.5f, 1.5f, 1.5f});
            things[1].body->SetMass(crateMass);
        }
        const Thing car = Add<BoxCollider>("Car", {0, 1, 0}, Motion::kDynamic);
        car.transform.SetLocalScale({1.6f, 0.8f, 4});
        car.body->SetMass(1000);
        const auto hang = [&](const Thing& part, const Thing& bearer, const Vector3f& size, const Vector3f& anchor) {
            part.transform.SetLocalScale(size);
            part.body->SetMass(20);
            HingeJoint& hinge = *AddComponent<HingeJoint>(part.gameObject);
            hinge.SetConnectedBody(bearer.body);
            hinge.SetAnchor(anchor);
            things.push_back(part);
        };
        for (const float side : {-1.0f, 1.0f}) {
            for (const float front : {-1.4f, 1.4f}) {
                hang(Add("Wheel", {side, 0.42f, front}, Motion::kDynamic), car, {0.9f, 0.9f, 0.9f}, {});
            }
        }
        // The load that its crane has put down on it does not bear it.
        const Thing arm = Add<BoxCollider>("Arm", {0, 2, -1}, Motion::kDynamic);
        hang(arm, car, {0.2f, 0.2f, 1}, {0, 0, -0.5f});
        hang(Add<BoxCollider>("Load", {0, 1.65f, -0.5f}, Motion::kDynamic), arm, {0.5f, 0.5f, 0.5f}, {0, 0.7f, 0});
        engine.steps.fixedStep = [&] { car.transform.SetPosition(car.transform.GetPosition() + Vector3f(0, 0, 0.1f)); };
        engine.RunFrames(100, 0.02);
        EXPECT_LT(Magnitude(car.transform.GetPosition() - Vector3f(0, 1, hasCrate ? 2.5f : 1.5f)), 0.2f);
        engine.steps = {};
        things.push_back(car);
        for (const Thing& thing : things) thing.gameObject.DeactivateComponents();
    }
}

TEST_F(HingeJointTest, FastCarsWhoseWheelsAreTheirChildrenDoNotClimbTheWallBehindACrate) {
    door.gameObject.DeactivateComponents();
    AddGround();
    Add<BoxCollider>("Wall", {0, 2, 6.5f}, Motion::kStatic).transform.SetLocalScale({20, 4, 1});
    std::vector<Thing> cars;
    for (const auto& [x, crateMass] : {std::pair{-3.0f, 1.0f}, {3.0f, 20.0f}}) {
        Add<BoxCollider>("Crate", {x, 0.5f, 4}, Motion::kDynamic).body->SetMass(crateMass);
        cars.push_back(AddCar(x));
    }
    Drive(cars, 0.16f, 300);
    for (const Thing& car : cars) {
        EXPECT_NEAR(car.transform.GetPosition().y, 0.95f, 0.2f);
        EXPECT_NEAR(car.transform.GetPosition().z, 3, 0.2f);
    }
}

TEST_F(HingeJointTest, ACarThatAScriptDrivesOpensAGateUnlessItIsShut) {
    door.gameObject.DeactivateComponents();
    AddGround();
    std::vector<Thing> cars;
    for (const bool isShut : {false, true}) {
        for (const bool hasWheels : {false, true}) {
            const float x = static_cast<float>(cars.size()) * 10 - 15;
            const Thing gate = Add<BoxCollider>("Gate", {x, 0.8f, 6}, Motion::kDynamic);
            gate.transform.SetLocalScale({4.2f, 1.2f, 0.1f});
            gate.body->SetMass(20);
            HingeJoint& hinge = AddHinge(gate);
            hinge.SetAxis(Vector3f::kYAxis);
            hinge.SetLimits(isShut ? JointLimits{0, 100} : JointLimits{-100, 0});
            hinge.SetUseLimits(true);
            cars.push_back(AddCar(x, hasWheels));
        }
    }
    Drive(cars, 0.1f, 160);
    for (size_t i = 0; i < cars.size(); ++i) {
        EXPECT_NEAR(cars[i].transform.GetPosition().z, i < 2 ? 16 : 4, 0.3f) << i;
    }
}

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
        for (const auto& [part, bearer, axis] :
             {std::tuple{bar, car, Vector3f::kYAxis}, {trailer, bar, Vector3f::kXAxis}}) {
            HingeJoint& hinge = *AddComponent<HingeJoint>(part.gameObject);
            hinge.SetConnectedBody(bearer.body);
            hinge.SetAnchor({0, 0, 0.5f});
            hinge.SetAxis(axis);
        }
        const Thing crate = add(Add<BoxCollider>("Crate", {0, 0.95f, -9.4f}, Motion::kDynamic), {2, 2, 2}, 100);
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

TEST_F(HingeJointTest, AScriptBalancesARiderOnADrivenWheel) {
    door.gameObject.DeactivateComponents();
    AddGround();
    constexpr float kTurnsPerSecond = 1;
    constexpr float kHeight = 1.7f;
    for (const bool isChild : {false, true}) {
        const Thing rider = Add<BoxCollider>("Rider", {0, kHeight, 0}, Motion::kDynamic);
        rider.body->SetMass(60);
        const Thing wheel = Add("Wheel", {0, 0.5f, 0}, Motion::kDynamic);
        wheel.body->SetMass(5);
        if (isChild) wheel.transform.SetParent(&rider.transform);
        HingeJoint& axle = *AddComponent<HingeJoint>(wheel.gameObject);
        axle.SetConnectedBody(rider.body);
        axle.SetAnchor({});
        axle.SetMotor({360 * kTurnsPerSecond, 100});
        axle.SetUseMotor(true);
        engine.steps.fixedStep = [&] { rider.transform.SetRotation(Quaternionf::kIdentity); };
        engine.RunFrames(200, 0.02);
        const float start = rider.transform.GetPosition().z;
        engine.RunFrames(100, 0.02);
        EXPECT_NEAR(rider.transform.GetPosition().z - start, 2 * kTurnsPerSecond * ph::kPi, 0.1f) << isChild;
        EXPECT_NEAR(rider.transform.GetPosition().y, kHeight, 0.1f) << isChild;

        // He steers in a circle.
        constexpr int kSteps = 400;
        const Vector3f place = rider.transform.GetPosition();
        int step = 0;
        engine.steps.fixedStep = [&] {
            rider.transform.SetRotation(AngleAxis(2 * ph::kPi * ++step / kSteps, Vector3f::kYAxis));
        };
        engine.RunFrames(kSteps / 2, 0.02);
        EXPECT_NEAR(rider.transform.GetPosition().x - place.x, 8 * kTurnsPerSecond, 0.5f) << isChild;
        engine.RunFrames(kSteps / 2, 0.02);
        EXPECT_LT(Magnitude(rider.transform.GetPosition() - place), 0.5f) << isChild;
        engine.steps = {};
        rider.gameObject.DeactivateComponents();
        wheel.gameObject.DeactivateComponents();
    }
}

TEST_F(HingeJointTest, WhatAForceDrivesGoesOnWithItsTrailerWhileAScriptPutsItIntoItsLane) {
    door.gameObject.DeactivateComponents();
    AddGround();
    for (const auto& [height, hasForce] : {std::pair{0.5f, true}, {5.0f, true}, {0.5f, false}}) {
        const Thing leader = Add<BoxCollider>("Leader", {0, height, 0}, Motion::kDynamic);
        const Thing trailer = Add<BoxCollider>("Trailer", {0, height, -2}, Motion::kDynamic);
        trailer.body->SetUseGravity(height < 1);
        HingeJoint& hitch = *AddComponent<HingeJoint>(trailer.gameObject);
        hitch.SetConnectedBody(leader.body);
        hitch.SetAnchor({0, 0, 1});
        hitch.SetAxis(Vector3f::kYAxis);
        engine.steps.fixedStep = [&] {
            if (hasForce) return leader.body->AddForceAndTorque({0, 0, 20}, {});
            leader.body->SetVelocity({0, leader.body->GetVelocity().y, 8});
        };
        engine.steps.afterUpdate = [&] {
            Vector3f place = leader.transform.GetPosition();
            place.x += (2 - place.x) * 0.03f;
            if (height > 1) place.y = height;
            leader.transform.SetPosition(place);
        };
        engine.RunFrames(100, 0.02);
        EXPECT_GT(leader.transform.GetPosition().z, 10) << height;
        EXPECT_NEAR(Magnitude(leader.transform.GetPosition() - trailer.transform.GetPosition()), 2, 0.1f) << height;
        // Nor does it lose its speed when it only coasts, and is put aside once.
        engine.steps = {};
        engine.RunFrames(10, 0.02);
        const float speed = leader.body->GetVelocity().z;
        leader.transform.SetPosition(leader.transform.GetPosition() + Vector3f(3, 0, 0));
        engine.RunFrames(10, 0.02);
        EXPECT_NEAR(leader.body->GetVelocity().z, speed, 1.5f) << height;
        for (const Thing* thing : {&leader, &trailer}) thing->gameObject.DeactivateComponents();
    }
}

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
    for (const Thing& boat : boats) EXPECT_LT(boat.transform.TransformDirection(Vector3f::kXAxis).z, -0.5f);
}

TEST_F(HingeJointTest, BreaksAtItsForceWhateverTheStepAndIsDestroyed) {
    HingeJoint& hinge = *AddComponent<HingeJoint>(door.gameObject);
    hinge.SetBreakForce(11);
    for (const float step : {0.02f, 0.04f}) {
        GetTimeManager().SetFixedDeltaTime(step);
        Step(5);
        ASSERT_NE(door.gameObject.FindComponent<HingeJoint>(), nullptr);
    }
    hinge.SetBreakForce(9);
    Step();
    EXPECT_EQ(door.gameObject.FindComponent<HingeJoint>(), nullptr);
    EXPECT_EQ(GetPhysicsManager().GetScene().getStats().joints.current, 0);
    EXPECT_FALSE(GetDisableImmediateDestruction());
}

TEST_F(HingeJointTest, AFenceOrALampPostBreaksOffWhenACarThatAScriptDrivesRunsIntoIt) {
    door.gameObject.DeactivateComponents();
    AddGround();
    const Thing car = Add<BoxCollider>("Car", {}, Motion::kDynamic);
    car.transform.SetLocalScale({1, 1, 2});
    car.body->SetMass(500);
    engine.steps.fixedStep = [&] { car.transform.SetPosition(car.transform.GetPosition() + Vector3f(0, 0, 0.1f)); };
    for (const bool isPost : {false, true}) {
        const Thing thing = Add<BoxCollider>("Thing", {0, 1.5f, 5}, Motion::kDynamic);
        thing.transform.SetLocalScale({isPost ? 0.2f : 1.9f, isPost ? 3 : 2.6f, 0.2f});
        thing.body->SetMass(30);
        HingeJoint& hinge = *AddComponent<HingeJoint>(thing.gameObject);
        hinge.SetAnchor({0, isPost ? -0.5f : 0.5f, 0});
        hinge.SetUseLimits(true);
        isPost ? hinge.SetBreakTorque(500) : hinge.SetBreakForce(3000);
        car.transform.SetPosition({0, 0.5f, 0});
        engine.RunFrames(50, 0.02);
        EXPECT_EQ(thing.gameObject.FindComponent<HingeJoint>(), nullptr) << isPost;
        thing.gameObject.DeactivateComponents();
    }
}

TEST_F(HingeJointTest, WhatStandsDeepInTheGroundAndInPostsStaysOnHingesThatMayBreak) {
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
            hinge.SetBreakForce(400);  // Twice its weight.
            Step(50);
            EXPECT_NE(thing.gameObject.FindComponent<HingeJoint>(), nullptr);
            EXPECT_NEAR(Magnitude(thing.transform.GetPosition() - position), way, 0.01f);
            thing.gameObject.DeactivateComponents();
        }
    }
}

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
        weld.SetConnectedBody(post.body);
        weld.SetUseLimits(true);
        Step(50);
        EXPECT_NEAR(gate.transform.GetPosition().z, 0.035f, 0.01f);
        for (const Thing& thing : {post, gate}) {
            EXPECT_NE(thing.gameObject.FindComponent<HingeJoint>(), nullptr);
            thing.gameObject.DeactivateComponents();
        }
    }
}

TEST_F(HingeJointTest, WhatAHandCarriesStopsAtAWallOrAFloorThroughWhichTheHandGoes) {
    door.gameObject.DeactivateComponents();
    for (const Vector3f& ahead : {Vector3f::kXAxis, -Vector3f::kYAxis}) {
        const Thing obstacle = Add<BoxCollider>("Obstacle", ahead * 2, Motion::kStatic);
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
                for (float way = 0; way < 3; Step()) hand.body->MovePosition(ahead * (way += step));
                EXPECT_NEAR(Dot(crate.transform.GetPosition(), ahead), 1.75f, 0.1f);
                trailer.gameObject.DeactivateComponents();
                crate.gameObject.DeactivateComponents();
                hand.gameObject.DeactivateComponents();
            }
        }
        obstacle.gameObject.DeactivateComponents();
    }
}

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
        const Vector3f place = slope.transform.InverseTransformDirection(crate.transform.GetPosition());
        EXPECT_NEAR(place.y, 0.75f, 0.1f) << step;
        EXPECT_GT(place.x, 4) << step;
        crate.gameObject.DeactivateComponents();
        hand.gameObject.DeactivateComponents();
    }
}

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
    EXPECT_NEAR(Magnitude(wheel.transform.GetPosition() - car.transform.GetPosition()), 1.04f, 0.02f);
}

TEST_F(HingeJointTest, BreaksAtItsTorque) {
    // The door's weight pulls a metre from an upright hinge.
    HingeJoint& hinge = AddHinge(door);
    hinge.SetAxis(Vector3f::kYAxis);
    hinge.SetBreakTorque(20);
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
    EXPECT_EQ(AddComponent<HingeJoint>(door.gameObject)->GetAnchor(), Vector3f(1, 8, 0));
}

TEST_F(HingeJointTest, ItsBodyComesFirstAndCannotLeaveBeforeIt) {
    GameObject& box = engine.CreateGameObject("Box");
    std::string error;
    EXPECT_EQ(AddComponentByName(box, "Joint", &error), nullptr);
    EXPECT_THAT(error, testing::HasSubstr("Cannot add component of type 'Joint' because it is abstract"));

    HingeJoint* first = AddComponent<HingeJoint>(box);
    Component* second = AddComponentByName(box, "VexilEngine.HingeJoint");
    ASSERT_EQ(box.GetComponentCount(), 4u);
    EXPECT_EQ(box.GetComponentAtIndex(1), box.FindComponent<Rigidbody>());
    Step();

    EXPECT_TRUE(DestroyObjectWithChecks(first));
    EXPECT_FALSE(DestroyObjectWithChecks(box.FindComponent<Rigidbody>()));
    EXPECT_TRUE(engine.log.Contains("Can't remove Rigidbody because HingeJoint depends on it"));
    engine.log.Clear();
    EXPECT_EQ(CountPhysicsJoints(), 1u);

    EXPECT_TRUE(DestroyObjectWithChecks(box.FindComponent<Rigidbody>(), true));
    Step();
    EXPECT_EQ(CountPhysicsJoints(), 0u);
    EXPECT_EQ(box.GetComponentAtIndex(1), second);
}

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

TEST_F(HingeJointTest, ABridgeOfManyBarsHoldsItselfUp) {
    constexpr int kPanelCount = 8;
    std::map<std::pair<float, float>, Rigidbody*> nodes{{{0, 0}, nullptr}, {{2 * kPanelCount, 0}, nullptr}};
    std::vector<Thing> bars;
    const auto addBar = [&](const Vector3f& from, const Vector3f& to) {
        const Vector3f way = to - from;
        bars.push_back(AddTrigger("Bar", (from + to) / 2.0f, Motion::kDynamic));
        bars.back().transform.SetRotation(AngleAxis(std::atan2(way.y, way.x), Vector3f::kZAxis));
        for (const Vector3f& end : {from, to}) {
            const auto [node, isNew] = nodes.try_emplace({end.x, end.y}, bars.back().body);
            if (isNew) continue;
            HingeJoint& hinge = AddHinge(bars.back());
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
        for (const Thing& bar : bars) deepest = std::min(deepest, bar.transform.GetPosition().y);
    }
    EXPECT_GT(deepest, -0.15f);
}

}  // namespace
}  // namespace vexil
