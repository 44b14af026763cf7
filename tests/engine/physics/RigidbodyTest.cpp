/*
 * Runs bodies, colliders and rays through small scenes and compares the outcome with numbers that
 * can be worked out by hand. Many tests play the part of a script: hooks in engine.steps call
 * MovePosition or write to a Transform in a frame or in a fixed step, and physics has to cope with
 * both. Time is counted in fixed steps of 0.02 s unless a test sets another length, so 50 steps
 * make a second. Expected places allow for the skins, by which things at rest overlap by 0.05.
 */
#include <optional>
#include <random>
#include <utility>

#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/physics/HingeJoint.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/time/TimeManager.h"
#include "physics/api/PhScene.h"
#include "tests/engine/physics/PhysicsFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;
using Bodies = PhysicsFixture;

/// A unit ball rests sunk into the ground by the two skins.
constexpr float kRestHeight = 0.45f;

// The ball falls 0.5 before it touches, so it arrives with √(2 · 9.81 · 0.5) = √9.81. Each side
// must see the normal and the relative velocity from its own point of view, which is why the sign
// differs between the two callbacks.
TEST_F(Bodies, FallOntoStaticCollidersAndTellBothSides) {
    Thing ground = AddGround();
    Thing ball = Add("Ball", {3, 1, 0}, Motion::kDynamic);
    const auto expectImpact = [](float up) {
        return [up](const MessageData& data) {
            const auto& collision = *static_cast<const Collision*>(data.value.record);
            ASSERT_EQ(collision.contacts.size(), 1u);
            EXPECT_NEAR(collision.contacts[0].normal.y, up, 1e-4f);
            EXPECT_NEAR(collision.contacts[0].point.x, 3, 1e-4f);
            EXPECT_EQ(collision.contacts[0].otherCollider, collision.collider);
            EXPECT_NEAR(collision.relativeVelocity.y, up * std::sqrt(9.81f), 0.2f);
        };
    };
    AddComponent<ConstantForce>(ball.gameObject);  // One of zero does not keep it awake.
    ball.witness.onEnter = expectImpact(1);
    ground.witness.onEnter = expectImpact(-1);

    Step(100);
    EXPECT_NEAR(ball.transform.GetPosition().y, kRestHeight, 0.01f);
    EXPECT_TRUE(ball.body->IsSleeping());
    EXPECT_THAT(ball.witness.Take(), ElementsAre("OnCollisionEnter Ground"));
    EXPECT_EQ(ball.witness.stays, 0);

    // First the ball and then the ground is the only one that asks for stays, so neither may
    // depend on the other's wish. The ball is asleep by now and has to be woken before three steps
    // can give three stays.
    for (const auto& [listener, other] : {std::pair{&ball, &ground}, {&ground, &ball}}) {
        listener->witness.supportedMessages = SupportsCollisionStay;
        other->witness.supportedMessages = 0;
        for (Thing* thing : {listener, other}) thing->gameObject.RefreshSupportedMessages();
        ball.body->WakeUp();
        listener->witness.stays = 0;
        Step(3);
        EXPECT_EQ(listener->witness.stays, 3);
    }

    Step(100);
    ASSERT_TRUE(ball.body->IsSleeping());
    ground.transform.SetPosition({0, -10, 0});
    Step(3);
    // The enter is the note from the first impact, which has not been taken until now. The exit
    // must come although the ball was asleep when the ground went away.
    EXPECT_THAT(ground.witness.Take(), ElementsAre("OnCollisionEnter Ball", "OnCollisionExit Ball"));
}

TEST_F(Bodies, WakeWhenSomethingStaticComesOrGrowsIntoThem) {
    AddGround();
    Thing wall = Add<BoxCollider>("Wall", {0, -3, 0}, Motion::kStatic);
    Thing ball = Add("Ball", {0, kRestHeight, 0}, Motion::kDynamic);
    // The first two put the face of a wall 0.2 deep into the ball: 0.5 + 0.5 - 0.8. The third
    // widens the wall that the second has left beside the ball, by 0.25 on each side. The order
    // matters for that reason, and the ball must wake and give way each time.
    const std::function<void()> changes[] = {
        [&] { Add<BoxCollider>("NewWall", {-0.8f, 0.5f, 0}, Motion::kStatic); },
        [&] { wall.transform.SetPosition(ball.transform.GetPosition() - Vector3f{0.8f, 0, 0}); },
        [&] { wall.transform.SetLocalScale({1.5f, 1, 1}); },
    };
    for (const auto& change : changes) {
        Step(100);
        ASSERT_TRUE(ball.body->IsSleeping());
        const float before = ball.transform.GetPosition().x;
        change();
        Step(50);
        EXPECT_GT(ball.transform.GetPosition().x, before + 0.1f) << &change - changes;
    }
}

TEST_F(Bodies, WakeWhenAGhostThatStandsInThemTurnsSolid) {
    AddGround();
    const Thing ball = Add("Ball", {0, kRestHeight, 0}, Motion::kDynamic);
    const Thing ghost = AddTrigger("Ghost", {-0.7f, 0.5f, 0});
    const Thing friendly = Add("Friend", {-0.6f, 0.5f, 0}, Motion::kKinematic);
    GetPhysicsManager().IgnoreCollision(friendly.collider, ball.collider, true);
    Step(100);
    ASSERT_TRUE(ball.body->IsSleeping());
    ghost.collider.SetTrigger(false);
    Step(100);
    ASSERT_TRUE(ball.body->IsSleeping());
    EXPECT_NEAR(ball.transform.GetPosition().x, 0.25f, 0.1f);
    GetPhysicsManager().IgnoreCollision(friendly.collider, ball.collider, false);
    ball.body->WakeUp();
    Step(50);
    EXPECT_NEAR(ball.transform.GetPosition().x, 0.35f, 0.02f);

    // They are friends no more, also when the ball comes back.
    ball.gameObject.DeactivateComponents();
    ball.transform.SetPosition({0.25f, kRestHeight, 0});
    ball.gameObject.Activate();
    Step(50);
    EXPECT_NEAR(ball.transform.GetPosition().x, 0.35f, 0.02f);
}

// Arm and counterweight have no bodies and so are part of the crane. With both, the centre of mass
// is above the base; without the counterweight it moves to x = (0 + 2) / 2 = 1, beyond the edge at
// 0.5. The sleeping crane must wake and use the new centre to fall over.
TEST_F(Bodies, ACraneThatLosesItsCounterweightFallsOver) {
    AddGround();
    const Thing crane = Add<BoxCollider>("Crane", {0, 0.5f, 0}, Motion::kDynamic);
    Add<BoxCollider>("Arm", {2, 1, 0}, Motion::kStatic, &crane.transform);
    const Thing counterweight = Add<BoxCollider>("Counterweight", {-2, 1, 0}, Motion::kStatic, &crane.transform);
    Step(100);
    ASSERT_TRUE(crane.body->IsSleeping());
    DestroyObjectWithChecks(&counterweight.collider);
    Step(100);
    EXPECT_LT(crane.transform.TransformDirection(Vector3f::kYAxis).y, 0.9f);
}

// A turn by 3 radians, nearly half a circle, about a tilted axis swings the head into the ground
// in one go. Both parts have to come out on the upper side: a unit box that lies flat has its
// centre at 0.45, so 0.4 is the limit.
TEST_F(Bodies, StayOnTheGroundHoweverFarAScriptTurnsThem) {
    AddGround();
    for (const Vector3f& axis : {Vector3f(0, 1, -3), {2, 1, -3}, {4, 1, -2}}) {
        const Thing hammer = Add<BoxCollider>("Hammer", {0, 2, 0}, Motion::kDynamic);
        const Thing head = Add<BoxCollider>("Head", {1, 0, 0.5f}, Motion::kStatic, &hammer.transform);
        Step(80);
        hammer.transform.SetRotation(AxisAngleToQuaternionSafe(axis, 3));
        Step(60);
        for (const Thing& part : {hammer, head}) EXPECT_GT(part.transform.GetPosition().y, 0.4f) << axis.x;
        DestroyGameObjectHierarchy(hammer.gameObject);
    }
}

// Switching gravity on has to wake the balloon. With drag, the speed settles where drag and
// gravity balance, at 9.81 / drag: 4.9 for 2 and 2.45 for 4, and three seconds are ample for that.
TEST_F(Bodies, FollowNewSettingsFromTheirSleepOn) {
    const Thing balloon = Add("Balloon", {0, 99, 0}, Motion::kDynamic);
    balloon.body->SetUseGravity(false);
    Step(100);
    ASSERT_TRUE(balloon.body->IsSleeping());
    balloon.body->SetUseGravity(true);
    for (const float drag : {2.0f, 4.0f}) {
        balloon.body->SetDrag(drag);
        Step(150);
        EXPECT_NEAR(balloon.body->GetVelocity().y, -9.81f / drag, 0.1f);
    }

    const Thing ground = AddGround();
    const Thing crate = Add<BoxCollider>("Crate", {5, kRestHeight, 0}, Motion::kDynamic);
    Step(100);
    ASSERT_TRUE(crate.body->IsSleeping());
    // Nothing moves here, and yet the crate has to notice that the ground under it no longer
    // counts, and fall through it from its sleep.
    GetPhysicsManager().IgnoreCollision(ground.collider, crate.collider, true);
    Step(50);
    EXPECT_LT(crate.transform.GetPosition().y, -2);
}

TEST_F(Bodies, GoOnAsTheyWereToldWhileTheyHadNoSize) {
    const Thing coin = Add("Coin", {}, Motion::kDynamic);
    coin.body->SetUseGravity(false);
    // At a scale of zero the coin still has to remember the speeds it is given. The zero in the
    // middle is a case of its own: it must replace the 3 that the coin has from the round before.
    for (const Vector3f& speed : {Vector3f(3, 0, 0), {}, {0, 5, 0}}) {
        coin.transform.SetLocalScale(Vector3f::kZero);
        Step(5);
        coin.body->SetVelocity(speed);
        coin.body->SetAngularVelocity(speed);
        Step(5);
        coin.transform.SetLocalScale(Vector3f::kOne);
        Step(5);
        EXPECT_NEAR(Magnitude(coin.body->GetVelocity() - speed), 0, 0.01f) << speed.x;
        EXPECT_NEAR(Magnitude(coin.body->GetAngularVelocity() - speed), 0, 0.1f) << speed.x;
    }
}

// The pots are placed evenly to both sides of the shot's path, so it reaches them in the same
// step. The first enter switches the shot off while the second is still to be told, and that one
// must then be dropped, whichever pot comes first.
TEST_F(Bodies, AShotThatBreaksOnOneOfTwoPotsIsGoneForTheOther) {
    Thing shot = Add("Shot", {}, Motion::kDynamic);
    shot.body->SetUseGravity(false);
    shot.body->SetVelocity({10, 0, 0});
    Thing pots[] = {Add("Pot", {1.5f, 0, 0.5f}, Motion::kStatic), Add("Pot", {1.5f, 0, -0.5f}, Motion::kStatic)};
    for (Thing& pot : pots) pot.witness.onEnter = [&](const MessageData&) { shot.gameObject.DeactivateComponents(); };
    Step(10);
    EXPECT_EQ(pots[0].witness.Take().size() + pots[1].witness.Take().size(), 1u);
}

// After a fall of 7.3 the thing arrives at about 12 m/s and moves 0.24 in a step, so it may be
// found deep in the target. The contact must nevertheless be reported on the surface, which is at
// y = 0 for the table as for the rock.
TEST_F(Bodies, TellWhereTheSurfaceIsThatTheyHitHoweverFastTheyWere) {
    const auto drop = [this](const Thing& target, const Thing& thing) {
        // Stays empty if nothing is hit, and the matcher then fails, so a miss cannot pass for a
        // contact at height 0.
        std::optional<float> height;
        thing.witness.onEnter = [&](const MessageData& data) {
            height = static_cast<const Collision*>(data.value.record)->contacts[0].point.y;
        };
        Step(100);
        DestroyGameObjectHierarchy(thing.gameObject);
        DestroyGameObjectHierarchy(target.gameObject);
        return height;
    };
    for (const Motion motion : {Motion::kStatic, Motion::kKinematic}) {
        for (const float fall : {2.0f, 5.1f, 7.3f}) {
            const Vector3f top{0, 0.5f + fall, 0};
            EXPECT_THAT(drop(Add<BoxCollider>("Table", {0, -0.5f, 0}, motion), Add("Ball", top, Motion::kDynamic)),
                        testing::Optional(testing::FloatNear(0, 1e-3f)));
            EXPECT_THAT(drop(Add("Rock", {0, -0.5f, 0}, motion), Add<BoxCollider>("Crate", top, Motion::kDynamic)),
                        testing::Optional(testing::FloatNear(0, 1e-3f)));
        }
    }

    // A crate that tips over is held by its middle too.
    Add("Boulder", {}, Motion::kStatic).transform.SetLocalScale({6, 6, 6});
    // The boulder has a radius of 3 about the origin, so each contact has to be 3 away from it,
    // wherever on the curve the crate strikes and however it is tilted.
    for (float x = -2; x <= 2; x += 0.4f) {
        const Thing crate = Add<BoxCollider>("Crate", {x, 6, 1}, Motion::kDynamic);
        crate.witness.onEnter = [&](const MessageData& data) {
            for (const ContactPoint& contact : static_cast<const Collision*>(data.value.record)->contacts)
                EXPECT_NEAR(Magnitude(contact.point), 3, 1e-3f) << x;
        };
        Step(100);
        DestroyGameObjectHierarchy(crate.gameObject);
    }
}

// The acceleration is 6 / 2 = 3, which makes 3 m/s after the second that 50 steps take. The only
// collider is a trigger, so the mass has to come from the body's setting and not from a solid
// shape.
TEST_F(Bodies, AConstantForceAcceleratesByTheMassEvenWithoutSolidColliders) {
    Thing rocket = AddTrigger("Rocket", {}, Motion::kDynamic);
    rocket.body->SetMass(2);
    rocket.body->SetUseGravity(false);
    AddComponent<ConstantForce>(rocket.gameObject)->SetForce({6, 0, 0});
    Step(50);
    EXPECT_NEAR(rocket.body->GetVelocity().x, 3, 1e-3f);
    EXPECT_EQ(rocket.transform.GetPosition(), rocket.body->GetPosition());
}

TEST_F(Bodies, AConstantTorqueSpinsUpAboutAnAxisOfTheWorld) {
    Thing top = Add("Top", {}, Motion::kDynamic);
    top.body->SetAngularDrag(0);
    top.body->SetRotation(AngleAxis(1, Vector3f::kXAxis));
    static_cast<SphereCollider&>(top.collider).SetRadius(1);
    ConstantForce& force = *AddComponent<ConstantForce>(top.gameObject);
    force.SetTorque({0, 2, 0});
    Step(25);
    EXPECT_NEAR(top.body->GetAngularVelocity().y, 2 / 0.4f * 0.5f, 1e-3f);

    force.SetTorque({});
    top.body->SetAngularDrag(1);
    Step(50);
    // An angular drag of 1 leaves 1/e of the spin after one second, about 0.92 of the 2.5.
    EXPECT_NEAR(top.body->GetAngularVelocity().y, 2.5f * std::exp(-1.0f), 0.02f);
}

// The cutter sets the force to zero in its first fixed update. If the force acts before that, one
// step of it remains: 50 · 0.02 = 1. Were the order that of enabling, the speed would be 0.
TEST_F(Bodies, AConstantForceActsBeforeScriptsThatWereEnabledEarlier) {
    Thing rocket = Add("Rocket", {}, Motion::kDynamic);
    AddComponent<ForceCutter>(rocket.gameObject);
    AddComponent<ConstantForce>(rocket.gameObject)->SetForce({50, 0, 0});
    Step(3);
    EXPECT_NEAR(rocket.body->GetVelocity().x, 1, 1e-4f);
}

// A solid ball that rolls without sliding gains 5/7 · g · sin(slope), whatever its size, which is
// about 7.2 m/s after three seconds. The balls start 0.03 inside the surface so that they do not
// drop first, and at different z so that they do not meet.
TEST_F(Bodies, SmallBallsRollDownAHillAsFastAsLargeOnes) {
    constexpr float kSlope = 0.35f;
    Thing hill = Add<BoxCollider>("Hill", {}, Motion::kStatic);
    hill.transform.SetLocalScale({100, 1, 10});
    hill.transform.SetRotation(AxisAngleToQuaternionSafe({0, 0, 1}, -kSlope));
    const Vector3f top = hill.transform.TransformDirection({-40, 0.47f, 0});
    const Vector3f up = hill.transform.TransformDirection({0, 1, 0});
    for (const float size : {0.05f, 0.2f, 1.0f}) {
        Thing ball = Add("Ball", top + up * (size / 2) + Vector3f(0, 0, size * 3), Motion::kDynamic);
        ball.transform.SetLocalScale({size, size, size});
        Step(150);
        EXPECT_NEAR(Magnitude(ball.body->GetVelocity()), 5 / 7.0f * 9.81f * std::sin(kSlope) * 3, 0.2f) << size;
    }
}

// In one second the spin of 1 adds one radian to the 0.5 that the top was turned by. The parts
// after that check that the inertia follows the collider at once, each with a torque applied for
// one step.
TEST_F(Bodies, SpinFromWhereTheyAreTurnedAndAsTheirPresentCollidersAllow) {
    Thing top = Add("Top", {}, Motion::kDynamic);
    top.body->SetUseGravity(false);
    top.body->SetAngularDrag(0);
    top.body->SetRotation(AngleAxis(0.5f, Vector3f::kYAxis));
    top.body->SetAngularVelocity({0, 1, 0});
    Step(50);
    EXPECT_NEAR(Dot(top.transform.GetRotation(), AngleAxis(1.5f, Vector3f::kYAxis)), 1, 1e-6f);

    // A ball of mass 1 has an inertia of 0.4 r².
    static_cast<SphereCollider&>(top.collider).SetRadius(1);
    // The gain is 20 · 0.02 / 0.4 = 1, on top of the 1 it already has. At twice the scale the
    // radius is 2 and the inertia 1.6, so 80 · 0.02 / 1.6 adds 1 again.
    top.body->AddForceAndTorque({}, {0, 20, 0});
    Step();
    EXPECT_NEAR(top.body->GetAngularVelocity().y, 2, 1e-4f);
    top.transform.SetLocalScale({2, 2, 2});
    top.body->AddForceAndTorque({}, {0, 80, 0});
    Step();
    EXPECT_NEAR(top.body->GetAngularVelocity().y, 2 + 1, 1e-4f);

    // A flat plate of mass 1 that a script lets go has m·a²/6.
    Thing plate = Add<BoxCollider>("Plate", {5, 0, 0}, Motion::kKinematic);
    static_cast<BoxCollider&>(plate.collider).SetSize({1, 0, 1});
    plate.body->SetUseGravity(false);
    Step();
    plate.body->SetKinematic(false);
    plate.body->AddForceAndTorque({}, {0, 20, 0});
    Step();
    // The torque gives 20 · 0.02 · 6 = 2.4. As a trigger the plate gains only 20 · 0.02 / 1 = 0.4
    // from the same torque.
    EXPECT_NEAR(plate.body->GetAngularVelocity().y, 2.4f, 0.01f);

    // A trigger has no substance, and its mass stands in for the inertia.
    plate.collider.SetTrigger(true);
    plate.body->AddForceAndTorque({}, {0, 20, 0});
    Step();
    EXPECT_NEAR(plate.body->GetAngularVelocity().y, 2.4f + 0.4f, 0.01f);
}

// The collider has no extent and is off the origin of the object. The body has to turn about the
// collider's new centre, so that point stays where it is in the world while the origin swings
// round it: 1.2 radians at a distance of 0.76 move it by about 0.86.
TEST_F(Bodies, TurnAboutTheCentreOfCollidersThatWereJustMovedHoweverSmall) {
    Thing speck = Add("Speck", {}, Motion::kDynamic);
    speck.body->SetUseGravity(false);
    static_cast<SphereCollider&>(speck.collider).SetRadius(0);
    const Vector3f center{0.3f, 0.7f, 0.1f};
    speck.collider.SetCenter(center);
    speck.body->SetAngularVelocity({0, 0, 3});
    Step(20);
    EXPECT_NEAR(
        Magnitude(speck.transform.GetPosition() + RotateVectorByQuat(speck.transform.GetRotation(), center) - center),
        0, 1e-4f);
    EXPECT_GT(Magnitude(speck.transform.GetPosition()), 0.5f);
}

// The move is requested while the body is dynamic and has to survive the change to kinematic that
// follows before the step. The enter shows that the body has really arrived in the physics scene
// and not just in its transform.
TEST_F(Bodies, AMoveIsKeptWhenTheBodyThenTurnsKinematic) {
    Thing gate = AddTrigger("Gate", {5, 0, 0}, Motion::kStatic);
    Thing crate = Add("Crate", {}, Motion::kDynamic);
    crate.body->MovePosition({5, 0, 0});
    crate.body->SetKinematic(true);
    Step();
    EXPECT_EQ(crate.transform.GetPosition(), (Vector3f{5, 0, 0}));
    EXPECT_THAT(gate.witness.Take(), ElementsAre("OnTriggerEnter Crate"));

    const Thing ball = Add("Ball", {0, 5, 0}, Motion::kDynamic);
    Step();
    // The same within a fixed step, where the move and the change come just before the simulation.
    engine.steps.fixedStep = [&] {
        ball.body->MovePosition({5, 0, 0});
        ball.body->SetKinematic(true);
    };
    engine.RunFrames(1, 0.02);
    EXPECT_EQ(ball.transform.GetPosition(), (Vector3f{5, 0, 0}));
    EXPECT_THAT(gate.witness.Take(), ElementsAre("OnTriggerEnter Ball"));
}

// Position and rotation are settled separately: the move decides where the lift goes, while the
// later change of the transform decides how it is turned. For the same part, the later of the two
// calls wins, whichever kind it is.
TEST_F(Bodies, TheLastOfAMoveAndATransformChangeWinsPartByPart) {
    Thing lift = Add("Lift", {}, Motion::kKinematic);
    const Quaternionf turned = AngleAxis(1, Vector3f::kYAxis);
    lift.body->MovePosition({1, 0, 0});
    lift.transform.SetLocalRotation(turned);
    lift.transform.SetLocalScale({2, 2, 2});
    Step();
    EXPECT_EQ(lift.transform.GetPosition(), (Vector3f{1, 0, 0}));
    EXPECT_NEAR(Dot(lift.body->GetRotation(), turned), 1, 1e-6f);

    lift.body->MovePosition({2, 0, 0});
    lift.transform.SetPosition({3, 0, 0});
    Step();
    EXPECT_EQ(lift.body->GetPosition(), (Vector3f{3, 0, 0}));

    lift.transform.SetPosition({4, 0, 0});
    lift.body->MovePosition({5, 0, 0});
    Step();
    EXPECT_EQ(lift.transform.GetPosition(), (Vector3f{5, 0, 0}));

    // A move from a frame is followed by one from a fixed step. The idle frames after that must
    // not bring back the older target of 8.
    engine.steps.afterUpdate = [&] { lift.body->MovePosition({8, 0, 0}); };
    engine.RunFrames(1, 0.02);
    engine.steps = {.fixedStep = [&] { lift.body->MovePosition({5, 0, 0}); }};
    engine.RunFrames(1, 0.02);
    engine.steps = {};
    engine.RunFrames(5, 0.02);
    EXPECT_EQ(lift.transform.GetPosition(), (Vector3f{5, 0, 0}));

    // A target that is not a number has to be refused as a whole, with one message in the log, and
    // the lift stays at its last good place.
    lift.body->MovePosition({NAN, 0, 0});
    Step();
    EXPECT_EQ(lift.transform.GetPosition(), (Vector3f{5, 0, 0}));
    EXPECT_EQ(engine.log.Count("not finite"), 1);
    engine.log.Clear();
}

// Tries the ferry with even, uneven and sometimes very long frames. The crate must keep its place
// on it, the ferry must be where the script says at the end, and with even frames the speed
// between must be steady.
TEST_F(Bodies, ABodyThatAScriptMovesInEachFrameCarriesItsLoadAndGetsAsFarAsItSays) {
    constexpr float kSpeed = 3;
    // Speeds up evenly for one second and then goes on at 3 m/s. Both parts give 1.5 at time 1 and
    // have the same speed there, so the crate gets no jerk from the path itself.
    const auto placeAt = [](float time) { return time < 1 ? kSpeed / 2 * time * time : kSpeed * (time - 0.5f); };
    struct Frames {
        float seconds;
        float unevenness = 0;
        float longFrame = 0;  ///< Added to every hundredth.
        float mostSlip = 0.1f;
    };
    for (const auto& [seconds, unevenness, longFrame, mostSlip] : {Frames{1 / 24.0f},
                                                                   {1 / 60.0f},
                                                                   {1 / 144.0f},
                                                                   {1 / 60.0f, 0.1f, 0, 0.4f},
                                                                   {1 / 60.0f, 0, 0.05f},
                                                                   {1 / 60.0f, 0, 0.25f, 0.9f}}) {
        for (const bool goesOnFromItsPlace : {false, true}) {
            Thing ferry = Add<BoxCollider>("Ferry", {0, -0.5f, 0}, Motion::kKinematic);
            ferry.transform.SetLocalScale({20, 1, 20});
            Thing crate = Add<BoxCollider>("Crate", {2, 0.45f, 0}, Motion::kDynamic);
            std::mt19937 random(1);
            float time = 0;
            engine.steps.afterUpdate = [&] {
                const float before = std::exchange(time, time + GetTimeManager().GetDeltaTime());
                // In the second variant the target is the present place plus the way of this
                // frame. An error in the place then adds up from frame to frame, while the first
                // variant, which uses the time alone, would hide it.
                const float x = goesOnFromItsPlace ? ferry.transform.GetPosition().x - placeAt(before) : 0;
                ferry.body->MovePosition({x + placeAt(time), -0.5f, 0});
                ferry.body->MoveRotation(AngleAxis(0.3f * placeAt(time), Vector3f::kYAxis));
            };
            engine.steps.fixedStep = [&] {
                if (time > 5 && unevenness + longFrame == 0) {
                    EXPECT_NEAR(ferry.body->GetVelocity().x, kSpeed, 0.01f) << seconds;
                }
            };
            for (int frame = 0; time < 8; ++frame) {
                const float length = seconds * std::uniform_real_distribution(1 - unevenness, 1 + unevenness)(random);
                engine.RunFrames(1, frame % 100 == 99 ? length + longFrame : length);
            }
            // The place of the crate as seen from the ferry, with its turn undone. The ferry's
            // centre is 0.5 below its deck and the crate rests at 0.45 above it, hence 0.95.
            const Vector3f place = RotateVectorByQuat(Inverse(ferry.transform.GetRotation()),
                                                      crate.transform.GetPosition() - ferry.transform.GetPosition());
            EXPECT_NEAR(Magnitude(place - Vector3f(2, 0.95f, 0)), 0, mostSlip) << seconds << longFrame;
            engine.steps = {};
            engine.RunFrames();  // The last move is seen in the next frame.
            EXPECT_NEAR(ferry.transform.GetPosition().x, placeAt(time), 0.01f) << seconds;
            ferry.gameObject.DeactivateComponents();
            crate.gameObject.DeactivateComponents();
        }
    }
}

// Frames of 33 to 37 ms hold now one and now two fixed steps. The script moves the train in the
// steps themselves, so the uneven frames must not shake the luggage: after some 94 seconds and
// more than a kilometre it may be off by 0.1 at most.
TEST_F(Bodies, LuggageStaysInItsPlaceOnALongRideThoughFramesAreUneven) {
    Thing train = Add<BoxCollider>("Train", {0, -0.5f, 0}, Motion::kKinematic);
    train.transform.SetLocalScale({20, 1, 20});
    Thing luggage = Add<BoxCollider>("Luggage", {0, 0.45f, 0}, Motion::kDynamic);
    std::mt19937 random(1);
    float x = 0, speed = 0;
    engine.steps.fixedStep = [&] {
        speed = std::min(speed + GetTimeManager().GetDeltaTime(), 12.0f);
        train.body->MovePosition({x += speed * GetTimeManager().GetDeltaTime(), -0.5f, 0});
    };
    for (int frame = 0; frame < 2700; ++frame) {
        engine.RunFrames(1, std::uniform_real_distribution(0.033, 0.037)(random));
    }
    EXPECT_NEAR(luggage.transform.GetPosition().x, train.transform.GetPosition().x, 0.1f);
}

// Else what is piled up on a lift or a ship soon slides apart.
TEST_F(Bodies, ALiftThatAScriptMovesCarriesItsLoadSmoothly) {
    for (const auto& [seconds, inFixedUpdate] :
         {std::pair{0.05, false}, {0.037, false}, {1 / 30.0, false}, {1 / 60.0, false}, {1 / 30.0, true}}) {
        Thing lift = Add<BoxCollider>("Lift", {0, -0.5f, 0}, Motion::kKinematic);
        lift.transform.SetLocalScale({4, 1, 4});
        Thing crate = Add<BoxCollider>("Crate", {0, 0.45f, 0}, Motion::kDynamic);
        float time = 0;
        (inFixedUpdate ? engine.steps.fixedStep : engine.steps.afterUpdate) = [&] {
            time += GetTimeManager().GetDeltaTime();
            lift.body->MovePosition({0, 1.5f - 2 * std::cos(time), 0});
        };
        float farthestOff = 0;
        while (time < 8) {
            engine.RunFrames(1, seconds);
            const float off = std::fabs(crate.body->GetVelocity().y - 2 * std::sin(time));
            if (time > 1) farthestOff = std::max(farthestOff, off);
        }
        EXPECT_LT(farthestOff, 0.25f) << seconds << inFixedUpdate;
        engine.steps = {};
        lift.gameObject.DeactivateComponents();
        crate.gameObject.DeactivateComponents();
    }
}

// The door moves at 3 m/s and gets its last target just before a frame of 0.3 s, which holds about
// 15 steps. If it went on at its former speed it would get 0.9 too far; it has to stop at the
// target in each of these steps.
TEST_F(Bodies, ADoorThatHasJustClosedStaysThereInALongFrame) {
    for (const float end : {1.01f, 1.02f, 1.03f}) {
        Thing door = Add<BoxCollider>("Door", {}, Motion::kKinematic);
        engine.steps.fixedStep = [&] { EXPECT_LT(door.transform.GetPosition().x, end + 1e-4f); };
        for (float x = 0; x < end;) {
            x = std::min(x + 0.05f, end);
            door.body->MovePosition({x, 0, 0});
            engine.RunFrames(1, x < end ? 1 / 60.0 : 0.3);
        }
        engine.RunFrames();
        EXPECT_EQ(door.transform.GetPosition().x, end);
        engine.steps = {};
        door.gameObject.DeactivateComponents();
    }
}

// There is a gap of 0.2 between the two triggers when the shot is at its start. It is put back and
// moved on in the same frame, so that any overshoot on the way back, or a start from behind the
// gun, would touch the gunner.
TEST_F(Bodies, AShotThatIsPutBackToTheGunStartsThere) {
    Thing gunner = AddTrigger("Gunner", {-1.2f, 0, 0}, Motion::kStatic);
    Thing shot = AddTrigger("Shot", {}, Motion::kKinematic);
    for (const float range : {1.0f, 30.0f}) {
        engine.steps.afterUpdate = [&] {
            if (shot.transform.GetPosition().x > range) shot.transform.SetPosition({});
            const Vector3f way(50 * GetTimeManager().GetDeltaTime(), 0, 0);
            shot.body->MovePosition(shot.transform.GetPosition() + way);
        };
        engine.RunFrames(200, 1 / 60.0);
        EXPECT_THAT(gunner.witness.Take(), ElementsAre()) << range;
    }
}

TEST_F(Bodies, MoveAsTheyAreToldOnOthersThatMoveToo) {
    // The three bits stand for the order of creation and for who moves in fixed steps: variant 5 =
    // 1 + 4 has an older tank that moves in frames, while turret and drone move in steps. The
    // result must not depend on any of them.
    for (int variant = 0; variant < 8; ++variant) {
        const bool tankIsOlder = variant & 1;
        const bool tankMovesInSteps = variant & 2;
        const bool restMovesInSteps = variant & 4;
        std::optional<Thing> tank;
        if (tankIsOlder) tank.emplace(Add("Tank", {}, Motion::kKinematic));
        Thing turret = Add("Turret", {0, 2, 0}, Motion::kKinematic);
        Thing drone = Add("Drone", {0, 9, 0}, Motion::kKinematic);
        if (!tankIsOlder) tank.emplace(Add("Tank", {}, Motion::kKinematic));
        for (const Thing& child : {turret, drone}) child.transform.SetParent(&tank->transform);

        float time = 0;
        float mostAside = 0;
        // Called from both hooks, it acts for each group only in the one that the variant chose.
        // The tank starts later than the others, and the drone's place is given in the world, so
        // its x has to stay 0 however far its parent gets.
        const auto move = [&](bool inSteps) {
            if (inSteps == restMovesInSteps) {
                turret.body->MoveRotation(AngleAxis(time, Vector3f::kYAxis));
                drone.body->MovePosition({0, 9, time});
            }
            if (time > 0.2f) mostAside = std::max(mostAside, std::abs(drone.body->GetPosition().x));
            if (time > 0.1f && inSteps == tankMovesInSteps) tank->body->MovePosition({time, 0, 0});
        };
        engine.steps.fixedStep = [&] { move(true); };
        engine.steps.afterUpdate = [&] { move(false); };
        for (; time < 1; time += 0.05f) engine.RunFrames(1, 0.05);
        engine.steps = {};
        engine.RunFrames(10);
        EXPECT_GT(tank->body->GetPosition().x, 0.9f);
        // The turret is only told to turn, so it has to be carried by the tank exactly.
        EXPECT_EQ(turret.body->GetPosition(), tank->body->GetPosition() + Vector3f(0, 2, 0)) << variant;
        EXPECT_NEAR(mostAside, 0, 1e-4f) << variant;

        // A body that gets no more calls is taken along, and a move counts whatever the tank does after it.
        tank->body->MovePosition({9, 0, 0});
        engine.RunFrames(10);
        EXPECT_GT(drone.body->GetPosition().x, 7) << variant;
        drone.body->MovePosition({0, 9, 0});
        tank->transform.SetPosition({20, 0, 0});
        engine.RunFrames(10);
        EXPECT_EQ(drone.body->GetPosition(), Vector3f(0, 9, 0)) << variant;
        EXPECT_EQ(drone.transform.GetPosition(), drone.body->GetPosition()) << variant;

        // A body that is switched off on its way gives up its move.
        drone.body->MovePosition({0, 9, 5});
        drone.gameObject.DeactivateComponents();
        drone.gameObject.Activate();
        tank->transform.SetPosition({30, 0, 0});
        engine.RunFrames(10);
        // Ten is the way of the tank from 20 to 30, and z is 0, so the move to 5 has left no
        // trace.
        EXPECT_EQ(drone.body->GetPosition(), Vector3f(10, 9, 0)) << variant;
        for (const Thing& thing : {turret, drone, *tank}) thing.gameObject.DeactivateComponents();
    }
}

// The ship speeds up at 2 m/s² to 3 m/s in 1.5 s and goes on, while the lift rises at 1 m/s for
// three seconds. The lift's target is given in the world and already contains the ship's way, so
// this way must not be added a second time through the parent.
TEST_F(Bodies, ALiftThatRisesOnAShipCarriesItsLoad) {
    Thing ship = Add("Ship", {0, -9, 0}, Motion::kKinematic);
    Thing lift = Add<BoxCollider>("Lift", {0, 8.5f, 0}, Motion::kKinematic, &ship.transform);
    lift.transform.SetLocalScale({4, 1, 4});
    Thing crate = Add<BoxCollider>("Crate", {0, 0.45f, 0}, Motion::kDynamic);
    float time = 0;
    engine.steps.fixedStep = [&] {
        time += GetTimeManager().GetDeltaTime();
        const float start = std::min(time, 1.5f);
        const Vector3f place{start * start + 3 * (time - start), -9, 0};
        ship.body->MovePosition(place);
        lift.body->MovePosition(place + Vector3f(0, 8.5f + std::min(time, 3.0f), 0));
    };
    engine.RunFrames(300, 1 / 60.0);
    EXPECT_NEAR(Magnitude(crate.transform.GetPosition() - lift.transform.GetPosition() - Vector3f(0, 0.95f, 0)), 0,
                0.2f);
}

// The boxes overlap by 0.1, which would push two strangers apart. The lift hangs below the truck
// in the hierarchy, with a cabin in between that has no body, and so it must not push the truck
// when this turns dynamic.
TEST_F(Bodies, ATruckIsNotPushedByWhatItCarries) {
    Thing truck = Add<BoxCollider>("Truck", {}, Motion::kKinematic);
    truck.body->SetUseGravity(false);
    Transform& cabin = *engine.CreateGameObject("Cabin", &truck.transform).FindComponent<Transform>();
    Thing lift = Add<BoxCollider>("Lift", {0, 0, -0.9f}, Motion::kKinematic, &cabin);
    engine.RunFrames(2, 1 / 30.0);
    truck.body->SetKinematic(false);
    engine.RunFrames(30, 1 / 30.0);
    EXPECT_EQ(truck.transform.GetPosition(), Vector3f::kZero);

    // One that is no part of it pushes, and so it does again when it has got off.
    lift.transform.SetParent(nullptr);
    engine.RunFrames(30, 1 / 30.0);
    // As a stranger the lift pushes the truck until only the 0.05 of the skins is left of the
    // overlap of 0.1.
    EXPECT_GT(truck.transform.GetPosition().z, 0.03f);

    // A body that gets on while the truck is switched off is taken along, too.
    truck.gameObject.DeactivateComponents();
    lift.transform.SetParent(&cabin);
    lift.transform.SetLocalPosition({0, 0, -0.6f});
    engine.RunFrames(2, 1 / 30.0);
    truck.gameObject.Activate();
    const Vector3f start = truck.transform.GetPosition();
    engine.RunFrames(30, 1 / 30.0);
    EXPECT_LT(Magnitude(truck.transform.GetPosition() - start), 0.01f);
}

// The relation between the two has to be right whenever a collider appears. First the truck gets
// one after the lift has already become its child; then the lift gets a new one after it has left,
// and from then on it pushes.
TEST_F(Bodies, ABodyThatGetsItsColliderLateKnowsWhatCarriesIt) {
    GameObject& truck = engine.CreateGameObject("Truck");
    auto& transform = *truck.FindComponent<Transform>();
    AddComponent<Rigidbody>(truck)->SetUseGravity(false);
    Thing lift = Add<BoxCollider>("Lift", {0, 0, -0.9f}, Motion::kKinematic, &transform);
    engine.RunFrames(3, 1 / 30.0);
    AddComponent<BoxCollider>(truck);
    engine.RunFrames(30, 1 / 30.0);
    EXPECT_EQ(transform.GetPosition(), Vector3f::kZero);

    DestroyObjectWithChecks(&lift.collider);
    lift.transform.SetParent(nullptr);
    lift.body->SetMass(2);
    engine.RunFrames(3, 1 / 30.0);
    AddComponent<BoxCollider>(lift.gameObject);
    engine.RunFrames(30, 1 / 30.0);
    EXPECT_GT(transform.GetPosition().z, 0.03f);
}

// The script moves the car along its own nose by up to 0.4 a step, so it climbs only if the
// contact with the ramp tilts it. The ramp has to turn it without throwing it up.
TEST_F(Bodies, ACarThatAScriptDrivesUpARampStaysOnIt) {
    constexpr float kSlope = 0.175f;
    AddGround();
    Thing ramp = Add<BoxCollider>("Ramp", {0, -0.5f, 0}, Motion::kStatic);
    ramp.transform.SetLocalScale({10, 1, 200});
    ramp.transform.SetRotation(AxisAngleToQuaternionSafe({1, 0, 0}, -kSlope));
    for (const float speed : {12.0f, 20.0f}) {
        Thing car = Add<BoxCollider>("Car", {0, 1.4f, -15}, Motion::kDynamic);
        static_cast<BoxCollider&>(car.collider).SetSize({2.4f, 1.8f, 7});
        std::vector<Thing> wheels;
        for (const float x : {-1.0f, 1.0f}) {
            for (const float z : {-2.0f, 2.2f})
                wheels.push_back(Add("Wheel", {x, -0.9f, z}, Motion::kStatic, &car.transform));
        }
        float highest = 0;
        engine.steps.fixedStep = [&] {
            const Vector3f place = car.transform.GetPosition();
            const Vector3f way = RotateVectorByQuat(car.transform.GetRotation(), {0, 0, speed * 0.02f});
            car.transform.SetPosition(place + way);
            // Measures the height above the ramp, or above the level ground before it. The car
            // starts at 1.4, and 2 is the limit.
            highest = std::max(highest, place.y - std::max(0.0f, place.z * std::tan(kSlope)));
        };
        engine.RunFrames(static_cast<int>(60 / speed * 30), 1 / 30.0);
        engine.steps = {};
        EXPECT_LT(highest, 2) << speed;
        for (const Thing& wheel : wheels) wheel.gameObject.DeactivateComponents();
        car.gameObject.DeactivateComponents();
    }
}

// The headings go from a slanting approach to almost straight at the wall. Close to the wall the
// script also turns the kart a little in each step, which presses its corners into the wall; that
// must not be resolved by lifting it. Its centre starts at 0.25.
TEST_F(Bodies, AKartThatAScriptSteersAtAWallStaysOnItsWheels) {
    AddGround();
    const Thing wall = Add<BoxCollider>("Wall", {20, 5, 0}, Motion::kStatic);
    wall.transform.SetLocalScale({1, 10, 200});
    for (const auto& [speed, heading] : {std::pair{12.0f, 1.0f}, {15.0f, 1.1f}, {15.0f, 1.3f}, {15.0f, 1.5f}}) {
        const Thing kart = Add<BoxCollider>("Kart", {15, 0.25f, 0}, Motion::kDynamic);
        kart.transform.SetLocalScale({1, 0.5f, 2});
        kart.transform.SetRotation(AngleAxis(heading, Vector3f::kYAxis));
        float highest = 0;
        engine.steps.fixedStep = [&] {
            const Vector3f place = kart.transform.GetPosition();
            const float turn = place.x > 18 ? 0.01f : 0;
            const Quaternionf rotation = kart.transform.GetRotation() * AngleAxis(turn, Vector3f::kYAxis);
            kart.transform.SetRotation(rotation);
            kart.transform.SetPosition(place + RotateVectorByQuat(rotation, Vector3f::kZAxis) * (speed * 0.02f));
            highest = std::max(highest, place.y);
        };
        engine.RunFrames(150, 1 / 30.0);
        engine.steps = {};
        EXPECT_LT(highest, 0.3f) << speed << " at " << heading;
        kart.gameObject.DeactivateComponents();
    }
}

// The wall's face is at 5, so the car should stop near 4.55. The script pushes it in anew in each
// frame, by 8 / 30 = 0.27 at the lowest rate, which makes 4.82 the farthest place to be seen.
TEST_F(Bodies, AnInterpolatedCarThatAScriptDrivesInUpdateStopsAtAWall) {
    AddGround();
    Add<BoxCollider>("Wall", {5.5f, 2, 0}, Motion::kStatic).transform.SetLocalScale({1, 4, 20});
    for (const float frameRate : {30.0f, 60.0f, 144.0f}) {
        const Thing car = Add<BoxCollider>("Car", {0, 0.45f, 0}, Motion::kDynamic);
        car.body->SetInterpolate(true);
        engine.steps.beforeUpdate = [&] {
            const float way = 8 * GetTimeManager().GetDeltaTime();
            car.transform.SetPosition(car.transform.GetPosition() + Vector3f(way, 0, 0));
        };
        engine.RunFrames(static_cast<int>(3 * frameRate), 1 / frameRate);
        EXPECT_GT(car.transform.GetPosition().x, 4.5f) << frameRate;
        EXPECT_LT(car.transform.GetPosition().x, 4.85f) << frameRate << ", farther in than by one frame's way";
        engine.steps = {};
        DestroyGameObjectHierarchy(car.gameObject);
    }
}

// At 50 m/s the kart is put forward by a whole metre in a step, which is the thickness of the
// wall, so it could land behind it. The ground is long because six seconds at this speed make 300
// m.
TEST_F(Bodies, AFastKartThatAScriptDrivesDoesNotGetThroughAWall) {
    struct Drive {
        float heading, speed, stop;
        bool inFixedSteps;
        double frame;
        float step = 0.02f;
    };
    AddGround().transform.SetLocalScale({100, 1, 1000});
    const Thing wall = Add<BoxCollider>("Wall", {20, 5, 0}, Motion::kStatic);
    wall.transform.SetLocalScale({1, 10, 1000});
    // The face of the wall is at 19.5. A kart that meets it head on stops with its half length of
    // 1 before it, near 18.6; one that comes at a slant ends up alongside, with its half width of
    // 0.5, near 19.
    for (const auto [heading, speed, stop, inFixedSteps, frame, step] : {
             Drive{1.4f, 15, 18.6f, false, 1 / 60.0},
             Drive{1.6f, 15, 18.6f, false, 1 / 60.0},
             Drive{0.8f, 25, 19, false, 1 / 30.0},
             Drive{0.8f, 25, 19, false, 1 / 30.0, 0.005f},
             Drive{0.1f, 50, 19, true, 1 / 30.0},
             Drive{1.6f, 50, 18.6f, true, 1 / 30.0},
         }) {
        GetTimeManager().SetFixedDeltaTime(step);
        const Thing kart = Add<BoxCollider>("Kart", {10, 0.25f, 0}, Motion::kDynamic);
        kart.transform.SetLocalScale({1, 0.5f, 2});
        kart.transform.SetRotation(AngleAxis(heading, Vector3f::kYAxis));
        const auto drive = [&](float seconds) {
            kart.transform.SetPosition(kart.transform.GetPosition() +
                                       kart.transform.TransformDirection(Vector3f::kZAxis) * (speed * seconds));
        };
        if (inFixedSteps) {
            engine.steps.fixedStep = [&] { drive(step); };
        } else {
            engine.steps.afterUpdate = [&] { drive(GetTimeManager().GetDeltaTime()); };
        }
        engine.RunFrames(static_cast<int>(6 / frame), frame);
        engine.steps = {};
        // Without the script the kart can settle, so the place checked next is one it can keep.
        engine.RunFrames(30, frame);
        EXPECT_NEAR(kart.transform.GetPosition().x, stop, 0.2f) << heading << ' ' << speed << ' ' << step;
        EXPECT_NEAR(kart.transform.GetPosition().y, 0.2f, 0.05f) << heading << ' ' << speed;
        kart.gameObject.DeactivateComponents();
    }
}

// The car has a mass of 1000 and is moved by its transform, so its push has no natural limit. The
// door may get faster than the car, as it swings about a hinge at its edge and may be struck near
// it, but not by more than three times.
TEST_F(Bodies, ACarThatAScriptDrivesIntoADoorDoesNotFlingIt) {
    AddGround();
    for (const float speed : {3.0f, 5.0f, 8.0f}) {
        for (const float side : {-0.6f, -0.3f, 0.0f, 0.3f, 0.6f}) {
            const Thing door = Add<BoxCollider>("Door", {0, 1.1f, 0}, Motion::kDynamic);
            door.transform.SetLocalScale({1, 2, 0.1f});
            HingeJoint& hinge = *AddComponent<HingeJoint>(door.gameObject);
            hinge.SetAnchor({-0.5f, 0, 0});
            hinge.SetAxis(Vector3f::kYAxis);
            const Thing car = Add<BoxCollider>("Car", {side, 0.5f, -4}, Motion::kDynamic);
            car.transform.SetLocalScale({2, 1, 4});
            car.transform.SetRotation(AngleAxis(0.1f, Vector3f::kYAxis));
            car.body->SetMass(1000);
            float fastest = 0;
            engine.steps.fixedStep = [&] {
                const Vector3f way = RotateVectorByQuat(car.transform.GetRotation(), {0, 0, speed * 0.02f});
                car.transform.SetPosition(car.transform.GetPosition() + way);
                fastest = std::max(fastest, Magnitude(door.body->GetVelocity()));
            };
            engine.RunFrames(90, 1 / 30.0);
            engine.steps = {};
            EXPECT_LT(fastest, 3 * speed) << speed << " m/s, " << side << " m aside";
            for (const Thing& thing : {door, car}) thing.gameObject.DeactivateComponents();
        }
    }
}

// The hero walks against a crate on a deck that moves with or against him. At 1.5 m/s he could get
// 4.5 farther in three seconds; the crate costs him some of that, but he must neither stop nor be
// left behind by the ferry.
TEST_F(Bodies, ACharacterThatPushesACrateOnAFerryStaysOnIt) {
    for (const float ferrySpeed : {-3.0f, 3.0f}) {
        const Thing ferry = Add<BoxCollider>("Ferry", {0, -0.5f, 0}, Motion::kKinematic);
        ferry.transform.SetLocalScale({6, 1, 30});
        const Thing hero = Add<BoxCollider>("Hero", {0, 0.45f, 0}, Motion::kDynamic);
        const Thing crate = Add<BoxCollider>("Crate", {0, 0.45f, 2}, Motion::kDynamic);
        engine.steps.fixedStep = [&] {
            ferry.body->MovePosition(ferry.transform.GetPosition() + Vector3f(0, 0, ferrySpeed * 0.02f));
        };
        engine.RunFrames(30, 1 / 30.0);
        const auto findPlace = [&] { return hero.transform.GetPosition().z - ferry.transform.GetPosition().z; };
        // Places are compared relative to the ferry, and only after a second in which the hero has
        // settled on it.
        const float start = findPlace();
        engine.steps.afterUpdate = [&] {
            hero.transform.SetPosition(hero.transform.GetPosition() + Vector3f(0, 0, 1.5f / 30));
        };
        engine.RunFrames(90, 1 / 30.0);
        engine.steps = {};
        EXPECT_NEAR(findPlace(), start + 3.5f, 1.2f) << ferrySpeed;
        for (const Thing& thing : {ferry, hero, crate}) thing.gameObject.DeactivateComponents();
    }
}

// The script sets the ball forward by 0.3 a step, as if it ran at 15 m/s, and goes on doing so
// when the bag is in the way. The bag is heavy and hangs from a hinge 2 above its centre; being
// pressed again and again must not add up to a great speed.
TEST_F(Bodies, ALightBallThatAScriptMovesOnDoesNotFlingAHeavyBag) {
    AddGround();
    const Thing bag = Add<BoxCollider>("Bag", {0.26f, 1.2f, 0}, Motion::kDynamic);
    bag.transform.SetLocalScale({0.5f, 1, 0.5f});
    bag.body->SetMass(300);
    HingeJoint& hinge = *AddComponent<HingeJoint>(bag.gameObject);
    hinge.SetAnchor({0, 2, 0});
    hinge.SetAxis(Vector3f::kXAxis);
    const Thing ball = Add<SphereCollider>("Ball", {0, 0.45f, -5}, Motion::kDynamic);
    ball.transform.SetLocalScale(Vector3f::kOne * 0.9f);
    engine.steps.fixedStep = [&] {
        ball.transform.SetPosition(ball.transform.GetPosition() + Vector3f(0, 0, 0.3f));
        EXPECT_LT(Magnitude(bag.body->GetVelocity()), 3);
    };
    engine.RunFrames(24, 1 / 30.0);
}

// The script dictates x and z without regard to the crates and leaves only the height to physics.
// So the car is put deeper into them with each step, by 0.16, and the crates have to give way at a
// moderate speed.
TEST_F(Bodies, AScriptThatSaysWhereACarIsDoesNotFlingWhatHoldsItUp) {
    AddGround();
    const Thing car = Add<BoxCollider>("Car", {0.07f, 0.45f, -5}, Motion::kDynamic);
    car.transform.SetLocalScale({1.8f, 0.9f, 3.5f});
    car.body->SetInterpolate(true);
    const Thing crates[] = {Add<BoxCollider>("Crate", {0, 0.45f, 0}, Motion::kDynamic),
                            Add<BoxCollider>("Crate", {0, 0.45f, 1}, Motion::kDynamic)};
    for (const Thing& crate : crates) crate.body->SetMass(1000);
    float place = -5;
    engine.steps.fixedStep = [&] {
        place += 8 * 0.02f;
        car.transform.SetPosition({0.07f, car.transform.GetPosition().y, place});
        for (const Thing& crate : crates) EXPECT_LT(Magnitude(crate.body->GetVelocity()), 5) << place;
    };
    engine.RunFrames(45, 1 / 30.0);
}

// The piston advances by 8 in all, past the wall's face at 5.5, so in the end there is no room for
// the crates. One that lies against the wall has its centre at about 5, and 5.2 allows for some
// pressure. The sideways shift by a script must not let them slip through.
TEST_F(Bodies, APistonPressesCratesThatABeltMovesAgainstAWallAndNotThroughIt) {
    AddGround();
    Add<BoxCollider>("Wall", {6, 2, 0}, Motion::kStatic).transform.SetLocalScale({1, 4, 20});
    const Thing piston = Add<BoxCollider>("Piston", {-1, 1, 0}, Motion::kKinematic);
    piston.transform.SetLocalScale({1, 1.9f, 2});
    const Thing crates[] = {Add<BoxCollider>("Crate", {1, 0.5f, 0}, Motion::kDynamic),
                            Add<BoxCollider>("Crate", {2.2f, 0.5f, 0}, Motion::kDynamic)};
    engine.steps.fixedStep = [&] {
        piston.transform.SetPosition(piston.transform.GetPosition() + Vector3f(0.04f, 0, 0));
        for (const Thing& crate : crates) {
            const Vector3f place = crate.transform.GetPosition();
            crate.transform.SetPosition(place + Vector3f(0, 0, 0.004f));
            EXPECT_LT(place.x, 5.2f);
        }
    };
    engine.RunFrames(120, 1 / 30.0);
    engine.steps = {};
}

// The block's side moves from 3 to 4 and so gets one metre into the crate. Ten steps later the
// crate has to lie against it again, at 4 + 2.5 - 0.05 = 6.45, which leaves no time for a slow
// creep.
TEST_F(Bodies, LeaveABlockAtOnceThatIsPutIntoThem) {
    AddGround();
    const Thing block = Add<BoxCollider>("Block", {0, 1, 0}, Motion::kStatic);
    block.transform.SetLocalScale({6, 2, 6});
    const Thing crate = Add<BoxCollider>("Crate", {5.5f, 2.5f, 0}, Motion::kDynamic);
    crate.transform.SetLocalScale({5, 5, 5});
    Step(20);
    block.transform.SetPosition({1, 1, 0});
    Step(10);
    EXPECT_NEAR(crate.transform.GetPosition().x, 6.45f, 0.1f);
}

// The cupboard is turned by about 45°, so a corner faces the crate. From frame 21 to 69 the script
// drags the crate against it and a little upwards, and in frame 25 it also switches the crate off
// and on, which makes the body forget how it got there.
TEST_F(Bodies, ABodyDraggedAgainstACupboardLiesOnTheFloorOnceItIsLetGo) {
    AddGround();
    Add<BoxCollider>("Cupboard", {2, 0.5f, 0}, Motion::kStatic)
        .transform.SetRotation(AngleAxis(0.8f, Vector3f::kYAxis));
    for (const float place : {-0.4f, -0.2f, 0.2f, 0.4f}) {
        const Thing crate = Add<BoxCollider>("Crate", {0.6f, 0.45f, place}, Motion::kDynamic);
        int frame = 0;
        engine.steps.afterUpdate = [&] {
            if (++frame == 25) {
                crate.gameObject.DeactivateComponents();
                crate.gameObject.Activate();
            }
            if (frame > 20 && frame < 70)
                crate.transform.SetPosition(crate.transform.GetPosition() + Vector3f(0.06f, 0.006f, 0));
        };
        engine.RunFrames(150, 0.02f);
        engine.steps = {};
        EXPECT_NEAR(crate.transform.GetPosition().y, kRestHeight, 0.1f) << place;
        crate.gameObject.DeactivateComponents();
    }
}

// The hero is put past the middle of the wall, so the right side would be nearer. He has to come
// out on the left, where he stood before: -0.5 - 0.5 + 0.05 = -0.95.
TEST_F(Bodies, ABodyThatIsPutIntoAWallLeavesItByTheSideFromWhichItCame) {
    AddGround();
    const Thing wall = Add<BoxCollider>("Wall", {0, 5, 0}, Motion::kStatic);
    wall.transform.SetLocalScale({1, 10, 20});
    const Thing hero = Add<BoxCollider>("Hero", {-1, 0.45f, 0}, Motion::kDynamic);
    Step(20);
    hero.transform.SetPosition({0.2f, 0.45f, 0});
    Step(30);
    EXPECT_NEAR(hero.transform.GetPosition().x, -0.95f, 0.1f);
}

// The sword turns by 0.2 a step, which is 10 rad/s, and meets the ball about 1.56 from the axis,
// so it hits at more than 15 m/s. The ten rounds shift the ball by 0.02 each, so that the blow
// falls at different moments within a step.
TEST_F(Bodies, ASwordHitsAsHardAsItIsSwungWhileItsHeroWalks) {
    for (int i = 0; i < 10; ++i) {
        Thing hero = AddTrigger("Hero", {}, Motion::kStatic);
        Thing sword = Add<BoxCollider>("Sword", {}, Motion::kKinematic, &hero.transform);
        static_cast<BoxCollider&>(sword.collider).SetSize({0.15f, 0.3f, 1.5f});
        sword.collider.SetCenter({0, 0, 1});
        // One of a level is kinematic before it gets its shape.
        sword.gameObject.DeactivateComponents();
        sword.gameObject.Activate();
        Thing ball = Add("Ball", {1.2f + 0.02f * i, 0, 1}, Motion::kDynamic);
        ball.transform.SetLocalScale({0.3f, 0.3f, 0.3f});
        ball.body->SetUseGravity(false);
        float angle = 0;
        engine.steps.fixedStep = [&] { sword.body->MoveRotation(AngleAxis(angle += 0.2f, Vector3f::kYAxis)); };
        // The hero moves in the frames while the sword turns in the steps. A change of the
        // parent's place must not cancel the turn or reduce its speed.
        engine.steps.afterUpdate = [&] { hero.transform.SetPosition({0, 0, 0.1f * angle}); };
        while (angle < 2.5f) engine.RunFrames(1, 1 / 60.0);
        engine.steps = {};
        EXPECT_GT(Magnitude(ball.body->GetVelocity()), 10) << i;
        for (const Thing& thing : {ball, sword, hero}) thing.gameObject.DeactivateComponents();
    }
}

// After one second of free fall the parent is nearly 5 lower. The kinematic child has to follow
// with a matching speed, so that it could push things properly, while the dynamic one without
// gravity stays where it is in spite of its parent.
TEST_F(Bodies, AMovingParentCarriesKinematicChildrenButNotDynamicOnes) {
    Thing parent = AddTrigger("Parent", {}, Motion::kDynamic);
    Thing carried = Add("Carried", {0, 0, 5}, Motion::kKinematic, &parent.transform);
    Thing free = Add("Free", {5, 0, 0}, Motion::kDynamic, &parent.transform);
    free.body->SetUseGravity(false);
    Step(50);
    EXPECT_LT(parent.transform.GetPosition().y, -4);
    EXPECT_NEAR(carried.transform.GetPosition().y, parent.transform.GetPosition().y, 1e-4f);
    EXPECT_NEAR(carried.body->GetVelocity().y, parent.body->GetVelocity().y, 0.3f);
    EXPECT_NEAR(free.transform.GetPosition().y, 0, 1e-4f);
}

// The script that moves the ferry runs after that of the hero.
TEST_F(Bodies, ABodyThatIsPutSomewhereInAStepGetsThereThoughItsParentMovesOnOrIsNew) {
    const Thing ferry = Add("Ferry", {}, Motion::kStatic);
    const Thing hero = Add("Hero", {10, 0, 0}, Motion::kDynamic, &ferry.transform);
    hero.body->SetUseGravity(false);
    const float angle = 0.02f;
    Step();
    // The hero's target is set before the ferry moves in the same step. He must therefore be taken
    // along, and what remains in his parent's space is his own way: 50 · 0.06 = 3 upwards and a
    // turn of one radian.
    engine.steps.fixedStep = [&] {
        hero.body->MovePosition(hero.body->GetPosition() + Vector3f(0, 0.06f, 0));
        hero.body->MoveRotation(hero.body->GetRotation() * AngleAxis(angle, Vector3f::kXAxis));
        ferry.transform.SetPosition(ferry.transform.GetPosition() + Vector3f(0.7f, 0, 0));
        ferry.transform.SetRotation(ferry.transform.GetRotation() * AngleAxis(angle, Vector3f::kYAxis));
    };
    engine.RunFrames(50, 0.02);
    EXPECT_NEAR(Magnitude(hero.transform.GetLocalPosition() - Vector3f(10, 3, 0)), 0, 0.07f);
    EXPECT_GT(Dot(hero.transform.GetLocalRotation(), AngleAxis(50 * angle, Vector3f::kXAxis)), 0.999f);

    // Farther, while the ferry turns, or it itself.
    float z = 10;
    for (Transform* turned : {&ferry.transform, &hero.transform}) {
        engine.steps.fixedStep = [&] {
            hero.body->MovePosition(ferry.transform.TransformPointByChain({0, 3, z}));
            turned->SetRotation(turned->GetRotation() * AngleAxis(1.5f, Vector3f::kYAxis));
            ferry.transform.SetPosition(ferry.transform.GetPosition() + Vector3f(0.7f, 0, 0));
        };
        engine.RunFrames(1, 0.02);
        // The target was computed from the ferry before it turned and moved on, so it has to hold
        // in the ferry's space afterwards. The sign of z changes between the rounds to make the
        // second way a long one.
        EXPECT_NEAR(Magnitude(hero.transform.GetLocalPosition() - Vector3f(0, 3, z)), 0, 0.01f) << z;
        z = -z;
    }

    // A new parent only rounds its place in the world.
    const Vector3f hold{-20.1f, 3, 5};
    engine.steps.fixedStep = [&] {
        hero.body->MovePosition(hold);
        hero.transform.SetParent(hero.transform.GetParent() ? nullptr : &ferry.transform);
    };
    for (int i = 0; i < 4; ++i) {
        engine.RunFrames(1, 0.02);
        EXPECT_NEAR(Magnitude(hero.transform.GetPosition() - hold), 0, 0.001f) << i;
        // Puts the hero far from the target, so that the next round has to move him and cannot
        // pass by leaving him there.
        hero.transform.SetPosition({7.7f, 2.3f, 50});
    }
}

// The script moves the hero along with the ferry and adds his running speed, so after two seconds
// at 1 m/s he is 2 ahead. If friction carried him as well, or held him back because the ferry
// stood still at first, the number would differ.
TEST_F(Bodies, ACharacterOnAFerryThatHasWaitedRunsOnIt) {
    const Thing ferry = Add<BoxCollider>("Ferry", {0, -0.5f, 0}, Motion::kStatic);
    static_cast<BoxCollider&>(ferry.collider).SetSize({60, 1, 20});
    const Thing hero = Add<BoxCollider>("Hero", {0, 0.45f, -8}, Motion::kDynamic);
    float speed = 0;
    float running = 0;
    const auto advance = [](const Thing& thing, float x) {
        thing.transform.SetPosition(thing.transform.GetPosition() + Vector3f(x, 0, 0));
    };
    engine.steps.fixedStep = [&] {
        advance(ferry, speed * 0.02f);
        advance(hero, (speed + running) * 0.02f);
    };
    engine.RunFrames(15, 1 / 30.0);
    speed = 2;
    engine.RunFrames(45, 1 / 30.0);
    running = 1;
    engine.RunFrames(60, 1 / 30.0);
    EXPECT_NEAR(hero.transform.GetPosition().x - ferry.transform.GetPosition().x, 2, 0.05f);
}

// On this slope the figure is just short of tipping: the line down from its centre, 0.9 high,
// meets the slope 0.9 · tan 0.25 = 0.23 aside, and its base ends at 0.25. It must neither creep
// nor topple in ten seconds. Standing at right angles to the slope gives cos 0.25 = 0.97 for the
// last check.
TEST_F(Bodies, AFigureStandsOnASlopeByItsAngularDrag) {
    constexpr float kSlope = 0.25f;
    const Thing hill = Add<BoxCollider>("Hill", {}, Motion::kStatic);
    hill.transform.SetLocalScale({100, 1, 10});
    hill.transform.SetRotation(AngleAxis(kSlope, Vector3f::kZAxis));
    const Thing figure = Add<BoxCollider>("Figure", {0, 1.5f, 0}, Motion::kDynamic);
    static_cast<BoxCollider&>(figure.collider).SetSize({0.5f, 1.8f, 0.5f});
    figure.body->SetAngularDrag(50);
    Step(100);
    const Vector3f place = figure.transform.GetPosition();
    Step(500);
    EXPECT_LT(Magnitude(figure.transform.GetPosition() - place), 0.01f);
    EXPECT_GT(figure.transform.TransformDirection(Vector3f::kYAxis).y, 0.95f);
}

// A speed of 3 with a radius of 0.5 needs a spin of 6, so the wheel rolls without sliding. The
// script turns it farther the same way in each frame, and this must neither reset the spin nor
// brake the wheel.
TEST_F(Bodies, RollOnWhileAScriptTurnsThemTheSameWay) {
    AddGround();
    Thing wheel = Add("Wheel", {0, kRestHeight, 0}, Motion::kDynamic);
    Add<BoxCollider>("Hub", {}, Motion::kStatic, &wheel.transform).transform.SetLocalScale({0.2f, 0.2f, 0.2f});
    wheel.body->SetVelocity({3, 0, 0});
    wheel.body->SetAngularVelocity({0, 0, -6});
    for (int frame = 0; frame < 60; ++frame) {
        wheel.transform.SetRotation(AngleAxis(-0.03f, Vector3f::kZAxis) * wheel.transform.GetRotation());
        engine.RunFrames(1, 1 / 30.0f);
    }
    EXPECT_GT(wheel.body->GetVelocity().x, 2.5f);
}

// A script that only displaces the ball must not take away the speed it has gained. Whatever the
// displacement is, one second of falling has to end at 9.81 m/s.
TEST_F(Bodies, FallOnWhereAScriptOnlyMovesThemAlong) {
    constexpr float kFrame = 1 / 60.0f;
    Thing rock = Add("Rock", {}, Motion::kStatic);
    Thing ball = Add("Ball", {0, 20, 0}, Motion::kDynamic);
    const auto expectFreeFall = [&](const char* what, auto&& script) {
        ball.transform.SetPosition({0, 20, 0});
        ball.body->SetVelocity({});
        for (int frame = 0; frame < 60; ++frame) {
            script(ball.transform.GetPosition());
            engine.RunFrames(1, kFrame);
        }
        EXPECT_NEAR(ball.body->GetVelocity().y, -9.81f, 0.3f) << what;
    };
    expectFreeFall("sideways", [&](const Vector3f& p) { ball.transform.SetPosition(p + Vector3f(kFrame, 0, 0)); });
    expectFreeFall("back to its line", [&](const Vector3f& p) { ball.transform.SetPosition({0, p.y, 0}); });
    // The ball is lifted back to 20 whenever it has fallen by a metre, and still has to keep its
    // speed.
    expectFreeFall("back to its start", [&](const Vector3f& p) {
        if (p.y < 19) ball.transform.SetPosition({0, 20, 0});
    });
    // The usual way to keep coordinates small: the ball returns to the origin and the world is
    // shifted by as much.
    expectFreeFall("with the world", [&](const Vector3f& p) {
        rock.transform.SetPosition(rock.transform.GetPosition() - p);
        ball.transform.SetPosition({});
    });
}

// A script holds the boat at the water level and resets its rotation there, both in the steps and
// in the frames, and also drives it along its nose at 5 m/s. The bank tilts the nose upwards, so
// the drive lifts the boat; away from the water, gravity has to win before it is 5 high.
TEST_F(Bodies, FallBackFromASteepBankAfterALakeHasHeldThemUp) {
    for (const float degrees : {30.0f, 35.0f, 40.0f}) {
        Thing bank = Add<BoxCollider>("Bank", {0, 0, 5}, Motion::kStatic);
        bank.transform.SetLocalScale({12, 1, 30});
        bank.transform.SetRotation(AngleAxis(-degrees * kPi / 180, Vector3f::kXAxis));
        Thing boat = Add<BoxCollider>("Boat", {0, 0, -5}, Motion::kDynamic);
        const auto swim = [&] {
            const Vector3f place = boat.transform.GetPosition();
            if (place.y < 0) boat.transform.SetPositionAndRotation({place.x, 0, place.z}, {});
        };
        engine.steps.fixedStep = swim;
        float highest = 0;
        for (int frame = 0; frame < 300; ++frame) {
            engine.RunFrames(1, 0.036f);
            swim();
            const Vector3f ahead = boat.transform.TransformDirection({0, 0, 5 * GetTimeManager().GetDeltaTime()});
            boat.transform.SetPosition(boat.transform.GetPosition() + ahead);
            highest = std::max(highest, boat.transform.GetPosition().y);
        }
        engine.steps.fixedStep = {};
        EXPECT_LT(highest, 5) << degrees;
        boat.gameObject.DeactivateComponents();
        bank.gameObject.DeactivateComponents();
    }
}

// For eight of every ten seconds the script lifts the hero at a steady speed. Gravity must go on
// adding up meanwhile, so that the way up ends after speed² / (2 · 9.81), about 3.3 for a speed of
// 8. If each displacement wiped out the fall, he would rise without end.
TEST_F(Bodies, HopNoHigherThanGravityLetsThemWhileAScriptLiftsThem) {
    AddGround();
    for (const float frameSeconds : {1 / 24.0f, 1 / 60.0f}) {
        for (const float speed : {3.0f, 5.0f, 8.0f}) {
            Thing hero = Add<BoxCollider>("Hero", {0, 0.5f, 0}, Motion::kDynamic);
            float highest = 0;
            for (float time = 0; time < 60; time += frameSeconds) {
                const bool walks = std::fmod(time, 10.0f) < 2;
                const Vector3f way = walks ? hero.transform.TransformDirection({1, 0, 0}) : Vector3f(0, speed, 0);
                hero.transform.SetPosition(hero.transform.GetPosition() + way * frameSeconds);
                engine.RunFrames(1, frameSeconds);
                highest = std::max(highest, hero.transform.GetPosition().y);
            }
            EXPECT_LT(highest, 2 + speed * speed / (2 * 9.81f)) << speed;
            hero.gameObject.DeactivateComponents();
        }
    }
}

// The hand has no body and belongs to the nearest active one above it. Destroying, switching off,
// switching on and leaving each change which one that is. The ray at x = 4 shows that the shape is
// still there after each change, and not only the right answer about the body.
TEST_F(Bodies, CollidersFindTheirBodyAgainWhenTheHierarchyChanges) {
    Thing root = Add("Root", {}, Motion::kKinematic);
    Thing arm = Add("Arm", {2, 0, 0}, Motion::kKinematic, &root.transform);
    Thing hand = Add("Hand", {2, 0, 0}, Motion::kStatic, &arm.transform);
    const auto expectHandOn = [&](const Rigidbody* body) {
        RaycastHit hit;
        ASSERT_TRUE(GetPhysicsManager().Raycast({4, 5, 0}, -Vector3f::kYAxis, kInfinity, hit, ~0u));
        EXPECT_EQ(hit.collider, &hand.collider);
        EXPECT_EQ(hand.collider.GetAttachedRigidbody(), body);
    };
    expectHandOn(arm.body);
    DestroyObjectWithChecks(arm.body);
    expectHandOn(root.body);
    root.gameObject.DeactivateComponents();
    expectHandOn(nullptr);
    root.gameObject.Activate();
    expectHandOn(root.body);
    hand.transform.SetParent(nullptr);
    expectHandOn(nullptr);
}

// No step runs between the two changes. The load has to be off the cart's body before that goes,
// or its shape would go with it.
TEST_F(Bodies, AColliderThatLeftJustBeforeItsBodyWentKeepsColliding) {
    Thing cart = Add("Cart", {}, Motion::kKinematic);
    Thing load = Add("Load", {5, 0, 0}, Motion::kStatic, &cart.transform);
    load.transform.SetParent(nullptr);
    cart.gameObject.DeactivateComponents();
    EXPECT_TRUE(GetPhysicsManager().RaycastAny({5, 9, 0}, -Vector3f::kYAxis, kInfinity, ~0u));
}

// Frames of 7 ms are shorter than a step, so without interpolation the transform would stand still
// in some frames and jump in others. At 1 m/s each frame has to move it by 0.007, for a free body
// as well as for one moved by 0.02 in each step.
TEST_F(Bodies, AnInterpolatedTransformGlidesOneStepBehind) {
    Thing puck = Add("Puck", {}, Motion::kDynamic);
    puck.body->SetUseGravity(false);
    puck.body->SetInterpolate(true);
    puck.body->SetVelocity({1, 0, 0});
    Step(3);
    for (int frame = 0; frame < 20; ++frame) {
        const float before = puck.transform.GetPosition().x;
        engine.RunFrames(1, 0.007);
        EXPECT_NEAR(puck.transform.GetPosition().x - before, 0.007f, 1e-5f);
    }
    Thing door = Add("Door", {0, 9, 0}, Motion::kKinematic);
    door.body->SetInterpolate(true);
    engine.steps.fixedStep = [&] { door.body->MovePosition(door.body->GetPosition() + Vector3f(0.02f, 0, 0)); };
    engine.RunFrames(10, 0.007);
    for (int frame = 0; frame < 20; ++frame) {
        const float before = door.transform.GetPosition().x;
        engine.RunFrames(1, 0.007);
        EXPECT_NEAR(door.transform.GetPosition().x - before, 0.007f, 1e-5f);
    }
    // A body that appears between two steps is seen there at once.
    Thing spark = Add("Spark", {5, 9, 9}, Motion::kDynamic);
    spark.body->SetInterpolate(true);
    engine.steps = {};
    engine.RunFrames(1, 0.0001);
    EXPECT_NEAR(spark.transform.GetPosition().x, 5, 1e-3f);
    // It falls asleep while it still creeps.
    puck.body->SetVelocity({0.1f, 0, 0});
    // Interpolation shows the body one step late, so a body that falls asleep in motion must still
    // be caught up with by its transform.
    Step(40);
    EXPECT_EQ(puck.transform.GetPosition(), puck.body->GetPosition());
}

// Runners 0 and 1 are not interpolated, 2 and 3 are and start 9 higher. The even ones are moved by
// their transform, the odd ones by MovePosition. All must get as far as the script says and fall
// as fast as the stone, which no script touches.
TEST_F(Bodies, ARunnerGetsAsFarAsItsScriptSaysInEachFrameAndFallsAsFastAsAnyOther) {
    // Below it, places are rounded.
    Transform& level = *engine.CreateGameObject("Level").FindComponent<Transform>();
    level.SetPosition({93.3f, 0, 82.1f});
    level.SetRotation(AngleAxis(0.5f, Vector3f::kYAxis));
    level.SetLocalScale({1.3f, 1.3f, 1.3f});
    for (const float seconds : {1 / 24.0f, 1 / 60.0f, 1 / 144.0f}) {
        std::vector<Thing> runners;
        for (const bool interpolate : {false, true}) {
            for (const float z : {0, 5}) {
                runners.push_back(Add("Runner", {}, Motion::kDynamic, &level));
                runners.back().transform.SetPosition({0, interpolate ? 9.0f : 0.0f, z});
                runners.back().body->SetInterpolate(interpolate);
            }
        }
        Thing stone = Add("Stone", {5, 0, 20}, Motion::kDynamic);
        engine.RunFrames(2, seconds);
        const float start = GetTimeManager().GetFrameTime();
        engine.steps.afterUpdate = [&] {
            const Vector3f way(2 * GetTimeManager().GetDeltaTime(), 0, 0);
            for (const size_t i : {0, 2}) runners[i].transform.SetPosition(runners[i].transform.GetPosition() + way);
            for (const size_t i : {1, 3}) runners[i].body->MovePosition(runners[i].transform.GetPosition() + way);
        };
        engine.RunFrames(static_cast<int>(0.8f / seconds), seconds);
        const auto way = static_cast<float>(2 * (GetTimeManager().GetFrameTime() - start));
        for (size_t i = 0; i < runners.size(); ++i) {
            EXPECT_NEAR(runners[i].transform.GetPosition().x, way, 0.01f) << seconds << " runner " << i;
            EXPECT_NEAR(runners[i].body->GetPosition().y - (i < 2 ? 0 : 9), stone.body->GetPosition().y, 0.01f)
                << seconds << " runner " << i;
            runners[i].gameObject.DeactivateComponents();
        }
        engine.steps = {};
        stone.gameObject.DeactivateComponents();
    }
}

// While the ball flies, its transform is shown behind the body. Setting the transform must put the
// body at exactly that place, and not add the distance between the two, which is up to 0.2 at this
// speed.
TEST_F(Bodies, AnInterpolatedBallThatFliesIsPutBackJustToItsStart) {
    const Vector3f start{0, 50, 0};
    const Thing ball = Add("Ball", start, Motion::kDynamic);
    ball.body->SetInterpolate(true);
    engine.RunFrames(2);
    ball.body->SetVelocity({10, 0, 0});
    engine.RunFrames(30, 1 / 60.0f);
    ball.transform.SetPosition(start);
    EXPECT_EQ(ball.body->GetPosition(), start);
}

// Within a fixed step the script has to read the place that the body has reached, and not the
// interpolated one shown in the last frame. Otherwise each target would fall short: the x read in
// step n must be 0.04 · n. The rotation, set through the transform, adds up in the same way.
TEST_F(Bodies, AnInterpolatedBodyThatGoesOnFromItsTransformInEachStepKeepsItsSpeed) {
    for (const float seconds : {1 / 60.0f, 1 / 144.0f}) {
        Thing ferry = Add("Ferry", {}, Motion::kKinematic);
        ferry.body->SetInterpolate(true);
        int steps = 0;
        engine.steps.fixedStep = [&] {
            EXPECT_NEAR(ferry.transform.GetPosition().x, 0.04f * static_cast<float>(steps++), 1e-4f) << seconds;
            ferry.body->MovePosition(ferry.transform.GetPosition() + Vector3f(0.04f, 0, 0));
            ferry.transform.SetRotation(ferry.transform.GetRotation() * AngleAxis(0.01f, Vector3f::kYAxis));
        };
        while (steps < 50) engine.RunFrames(1, seconds);
        EXPECT_NEAR(Dot(ferry.body->GetRotation(), AngleAxis(0.5f, Vector3f::kYAxis)), 1, 1e-5f) << seconds;
        engine.steps = {};
        ferry.gameObject.DeactivateComponents();
    }
}

// While the time scale is 0 the body must not move, and neither the empty time step nor the frames
// may use up the request. It has to be carried out when time runs again, even though it is as
// small as 0.005.
TEST_F(Bodies, AMoveMadeWhileTimeStandsStillIsKeptForTheNextStep) {
    Thing lift = Add("Lift", {}, Motion::kKinematic);
    engine.RunFrames(3, 0.05);
    GetTimeManager().SetTimeScale(0);
    engine.RunFrames();
    lift.body->MovePosition({0.005f, 0, 0});
    GetPhysicsManager().ZeroTimeStep();
    engine.RunFrames(2);
    EXPECT_EQ(lift.body->GetPosition(), Vector3f::kZero);
    GetTimeManager().SetTimeScale(1);
    engine.RunFrames(5, 0.2);
    EXPECT_EQ(lift.body->GetPosition(), (Vector3f{0.005f, 0, 0}));
    EXPECT_EQ(lift.transform.GetPosition(), lift.body->GetPosition());
}

// The peak of the actor count tells the scenes apart: it is above zero in the one that was used
// and zero in the new one. The copy is then activated there, and its speed of 10 along z shows
// that the gravity set earlier is still valid, and that a drag of -1 does not speed it up.
TEST_F(Bodies, SettingsSurviveCloningAndANewScene) {
    GetPhysicsManager().SetGravity({0, 0, 10});
    Thing source = Add<BoxCollider>("Source", {}, Motion::kDynamic);
    source.collider.SetTrigger(true);
    static_cast<BoxCollider&>(source.collider).SetSize({1, 2, 3});
    source.body->SetDrag(-1);
    source.gameObject.DeactivateComponents(DeactivateOperation::kLevelLoad);
    ASSERT_GT(GetPhysicsManager().GetScene().getStats().actors.peak, 0);
    GetPhysicsManager().AfterWorldDestroyed();
    EXPECT_EQ(GetPhysicsManager().GetScene().getStats().actors.peak, 0);

    auto& copy = static_cast<GameObject&>(*CloneObjectNamed(source.gameObject));
    copy.Activate();
    Step(50);
    EXPECT_TRUE(copy.FindComponent<Collider>()->IsTrigger());
    EXPECT_EQ(copy.FindComponent<BoxCollider>()->GetSize(), (Vector3f{1, 2, 3}));
    EXPECT_NEAR(copy.FindComponent<Rigidbody>()->GetVelocity().z, 10, 1e-3f);
}

// The twin flies the same way 100 higher and is not interrupted, so it serves as the measure.
// Being switched off for a level load must keep the speeds, while the normal way of switching off
// sets them to zero. The grip makes the body one of two shapes.
TEST_F(Bodies, MoveOnThroughALevelLoadAndRestAfterBeingSwitchedOff) {
    const auto add = [this](float height) {
        Thing racket = Add("Racket", {0, height, 0}, Motion::kDynamic);
        Add<BoxCollider>("Grip", {2, 0, 0}, Motion::kStatic, &racket.transform);
        racket.body->SetVelocity({3, 4, 0});
        racket.body->SetAngularVelocity({0, 5, 1});
        return racket;
    };
    const Thing racket = add(0);
    const Thing twin = add(100);
    const Thing lift = Add("Lift", {50, 0, 0}, Motion::kKinematic);
    const auto restart = [&](DeactivateOperation operation) {
        GameObject& grip = *racket.transform.GetChild(0)->GetGameObject();
        // All parts are switched off before the first is switched on again, so the body and both
        // its shapes really go and are rebuilt.
        for (GameObject* part : {&racket.gameObject, &grip, &lift.gameObject}) part->DeactivateComponents(operation);
        for (GameObject* part : {&racket.gameObject, &grip, &lift.gameObject}) part->Activate();
    };
    Step(20);
    lift.body->MovePosition({50, 1, 0});
    Step();
    restart(DeactivateOperation::kLevelLoad);
    Step(20);
    const Vector3f way = twin.body->GetPosition() - racket.body->GetPosition();
    EXPECT_LT(Magnitude(way - Vector3f(0, 100, 0)), 1e-3f);
    EXPECT_LT(Magnitude(twin.body->GetAngularVelocity() - racket.body->GetAngularVelocity()), 1e-3f);
    EXPECT_EQ(lift.body->GetPosition(), (Vector3f{50, 1, 0}));
    restart(DeactivateOperation::kNormal);
    EXPECT_EQ(racket.body->GetVelocity(), Vector3f::kZero);
    EXPECT_EQ(racket.body->GetAngularVelocity(), Vector3f::kZero);
}

// Makes 2000 random changes from a fixed seed, so a failure can be repeated, and compares the
// shapes in the scene with the active colliders after each. The two picked objects may be one and
// the same or parent and child, which makes the odd cases come up as well.
TEST_F(Bodies, EveryActiveColliderKeepsExactlyOneShapeThroughRandomChanges) {
    std::mt19937 random(7);
    const auto roll = [&](size_t count) { return random() % count; };
    const auto pick = [&]() -> GameObject& {
        const std::vector<InstanceID> all = Object::FindInstanceIDsOfClass(ClassID::kGameObject);
        return *PPtr<GameObject>(all[roll(all.size())]).GetIfLoaded();
    };
    const auto toggle = [](GameObject& object) {
        object.IsActive() ? object.DeactivateComponents() : object.Activate();
    };

    for (int round = 0; round < 2000; ++round) {
        while (Object::FindObjectsOfClass(ClassID::kGameObject).size() < 12) {
            Thing thing = Add("Thing", {roll(20) * 0.1f, roll(20) * 0.1f, 0}, static_cast<Motion>(roll(3)));
            thing.collider.SetTrigger(roll(2) == 0);
            // Switches a random object on or off from within a message, that is, while the results
            // of a step are being told.
            thing.witness.onEnter = [&](const MessageData&) { toggle(pick()); };
        }
        GameObject& object = pick();
        GameObject& other = pick();
        Rigidbody* body = object.FindComponent<Rigidbody>();
        switch (roll(6)) {
            case 0: DestroyObjectWithChecks(&object); break;
            case 1: toggle(object); break;
            case 2: object.FindComponent<Transform>()->SetParent(other.FindComponent<Transform>()); break;
            case 3: body ? void(DestroyObjectWithChecks(body)) : void(AddComponent<Rigidbody>(object)); break;
            case 4:
                GetPhysicsManager().IgnoreCollision(*object.FindComponent<Collider>(), *other.FindComponent<Collider>(),
                                                    true);
                break;
            default: Step();
        }

        const auto isActive = [](Object* collider) { return static_cast<Collider*>(collider)->IsActive(); };
        ASSERT_EQ(GetPhysicsManager().GetScene().getTotalNbShapes(),
                  std::ranges::count_if(Object::FindObjectsOfClass(ClassID::kCollider), isActive))
            << round;
    }
}

// The gate ends with its face at 2.55 and the kerb begins at 2.9, which leaves 0.35 for a crate of
// 0.5. The lowest crate is thus jammed with no way out, and that must not shake the two above it
// off, whatever the length of the step.
TEST_F(Bodies, AStackStandsWhenAGateShutsOnItsLowestCrate) {
    AddGround();
    Add<BoxCollider>("Kerb", {3, 0.2f, 0}, Motion::kStatic).transform.SetLocalScale({0.2f, 0.4f, 4});
    for (const float step : {1 / 24.0f, 0.02f, 1 / 144.0f}) {
        GetTimeManager().SetFixedDeltaTime(step);
        std::vector<Thing> things;
        for (const float height : {0.25f, 0.75f, 1.25f}) {
            things.push_back(Add<BoxCollider>("Crate", {2.6f, height, 0}, Motion::kDynamic));
            things.back().transform.SetLocalScale({0.5f, 0.5f, 0.5f});
        }
        things.push_back(Add<BoxCollider>("Gate", {}, Motion::kKinematic));
        things.back().transform.SetLocalScale({1, 0.45f, 2});
        for (float time = 0; time < 8; time += step) {
            things[3].body->MovePosition({std::min(0.5f + time, 2.05f), 0.225f, 0});
            Step();
        }
        EXPECT_NEAR(things[2].transform.GetPosition().y, 1.25f, 0.2f) << step;
        for (const Thing& thing : things) thing.gameObject.DeactivateComponents();
    }
}

// The lower side of the press goes from 3.5 down to 3.5 - 3.3 = 0.2, though the two crates are 2
// high together. After 150 steps it goes up again. The crates may be squeezed aside, but none may
// end up on top of the press.
TEST_F(Bodies, APressKeepsWhatItComesDownOnBelow) {
    AddGround();
    const Thing press = Add<BoxCollider>("Press", {0, 4, 0}, Motion::kKinematic);
    press.transform.SetLocalScale({3, 1, 3});
    const Thing crates[] = {Add<BoxCollider>("Crate", {0, 0.5f, 0}, Motion::kDynamic),
                            Add<BoxCollider>("Crate", {0, 1.5f, 0}, Motion::kDynamic)};
    for (int step = 1; step <= 300; ++step) {
        const float way = 0.022f * static_cast<float>(std::min(step, 300 - step));
        press.body->MovePosition({0, 4 - way, 0});
        Step();
    }
    for (const Thing& crate : crates) EXPECT_LT(crate.transform.GetPosition().y, 2);
}

// The centre is shifted by half the length, so the bridge turns about its end. It comes down by 3°
// a step, at which its tip moves at about 10 m/s. Having no thickness, it could easily get past
// the crates or force them into the ground.
TEST_F(Bodies, AFlatDrawbridgeDoesNotPressCratesThroughTheGround) {
    AddGround();
    const Thing bridge = Add<BoxCollider>("Bridge", {0, 0.02f, 0}, Motion::kKinematic);
    static_cast<BoxCollider&>(bridge.collider).SetSize({4, 0, 3});
    bridge.collider.SetCenter({2, 0, 0});
    std::vector<Thing> crates;
    for (const float place : {1.0f, 2.2f, 3.4f})
        crates.push_back(Add<BoxCollider>("Crate", {place, 0.5f, 0}, Motion::kDynamic));
    for (int degrees = 90; degrees >= 0; degrees -= 3) {
        bridge.transform.SetLocalRotation(AngleAxis(static_cast<float>(degrees) / 57.29578f, Vector3f::kZAxis));
        Step();
    }
    Step(100);
    for (const Thing& crate : crates) EXPECT_GT(crate.transform.GetPosition().y, 0);
}

// Twelve crates stand in four columns that take up 4 in width, and the walls leave only 2 between
// them at the end. The crates have to go upwards or to the side; one with a centre beyond 1 would
// be in a wall or behind it.
TEST_F(Bodies, WallsThatCloseFromBothSidesKeepWhatIsBetweenThem) {
    AddGround();
    std::vector<Thing> crates;
    for (int i = 0; i < 12; ++i) {
        const Vector3f place(1.05f * static_cast<float>(i % 4) - 1.575f, 0.5f + static_cast<float>(i / 4), 0);
        crates.push_back(Add<BoxCollider>("Crate", place, Motion::kDynamic));
    }
    const Thing walls[] = {Add<BoxCollider>("Wall", {-4, 2, 0}, Motion::kKinematic),
                           Add<BoxCollider>("Wall", {4, 2, 0}, Motion::kKinematic)};
    for (const Thing& wall : walls) wall.transform.SetLocalScale({1, 4, 4});
    for (float place = 4; place > 1.5f; place -= 0.02f) {
        for (const Thing& wall : walls)
            wall.body->MovePosition({std::copysign(place, wall.transform.GetPosition().x), 2, 0});
        Step();
    }
    for (const Thing& crate : crates) EXPECT_LT(std::fabs(crate.transform.GetPosition().x), 1);
}

// Two pushers drive the crates outwards until only 0.1 is left between them and the walls: 5 -
// (4.4 + 0.5). All targets include the place of the wagon, which moves at 4 m/s. A crate that is 5
// or more away from the middle has been pressed into a wall.
TEST_F(Bodies, ACrateThatIsPushedAboutInAMovingWagonStaysInIt) {
    const Thing wagon = Add<BoxCollider>("Wagon", {}, Motion::kKinematic);
    static_cast<BoxCollider&>(wagon.collider).SetSize({12, 1, 4});
    std::vector<Thing> crates;
    for (const float side : {-1.0f, 1.0f}) {
        const Thing wall = Add<BoxCollider>("Wall", {5.5f * side, 2, 0}, Motion::kStatic, &wagon.transform);
        wall.transform.SetLocalScale({1, 3, 4});
        crates.push_back(Add<BoxCollider>("Crate", {3 * side, 1, 0}, Motion::kDynamic));
    }
    const Thing pushers[] = {Add("Pusher", {0, 1.1f, 0}, Motion::kKinematic),
                             Add("Pusher", {0, 1.1f, 0}, Motion::kKinematic)};
    for (int step = 0; step < 200; ++step) {
        const Vector3f place(0.08f * static_cast<float>(step), 0, 0);
        const float way = std::min(1 + 0.04f * static_cast<float>(step), 4.4f);
        wagon.body->MovePosition(place);
        pushers[0].body->MovePosition(place + Vector3f(-way, 1.1f, 0));
        pushers[1].body->MovePosition(place + Vector3f(way, 1.1f, 0));
        Step();
    }
    for (const Thing& crate : crates) {
        EXPECT_LT(std::fabs(crate.transform.GetPosition().x - wagon.transform.GetPosition().x), 5);
    }
}

using Colliders = PhysicsFixture;

TEST_F(Colliders, FitTheMeshOfTheGameObjectThatTheyAreAddedTo) {
    Mesh& mesh = CreateObject<Mesh>();
    // The bounds hold a centre and half sizes, so the box gets twice (1, 3, 2). The sphere takes
    // the largest half size as its radius, and the ray from the right meets it at x = 3.
    mesh.SetBounds({{0, 5, 0}, {1, 3, 2}});
    GameObject& statue = engine.CreateGameObject("Statue");
    AddComponent<MeshFilter>(statue)->SetSharedMesh(&mesh);

    BoxCollider* box = AddComponent<BoxCollider>(statue);
    EXPECT_EQ(box->GetCenter(), Vector3f(0, 5, 0));
    EXPECT_EQ(box->GetSize(), Vector3f(2, 6, 4));
    DestroyObjectWithChecks(box);

    AddComponent<SphereCollider>(statue);
    RaycastHit hit;
    ASSERT_TRUE(GetPhysicsManager().Raycast({10, 5, 0}, -Vector3f::kXAxis, kInfinity, hit, ~0u));
    EXPECT_NEAR(hit.point.x, 3, 1e-4f);
}

// The things start at 8 m/s and so move 0.16 or more in a step, farther than a marble is thick,
// while floor and some coins have no thickness at all. The same floor as a trigger lets all 32
// through, which proves that they would fall if it did not hold them.
TEST_F(Colliders, AFlatBoxHoldsCoinsAndMarblesWhileItIsSolid) {
    Thing floor = Add<BoxCollider>("Floor", {}, Motion::kStatic);
    const auto countFallen = [&] {
        std::vector<Thing> things;
        for (int i = 0; i < 32; ++i) {
            const Vector3f place{(i % 8) - 3.5f, 1 + 0.01f * i, (i / 8) - 1.5f};
            things.push_back(i % 2 ? Add("Marble", place, Motion::kDynamic)
                                   : Add<BoxCollider>("Coin", place, Motion::kDynamic));
            // Every other coin is flat itself, as a card is.
            const float thickness = i % 4 ? 0.02f : 0;
            things.back().transform.SetLocalScale(i % 2 ? Vector3f(0.1f, 0.1f, 0.1f) : Vector3f(0.2f, thickness, 0.2f));
            things.back().transform.SetLocalRotation(AngleAxis(0.2f * i, Vector3f::kXAxis));
            things.back().body->SetVelocity({0, -8, 0});
        }
        Step(40);
        // Nobody sees a card that lies just below the surface.
        const auto hasFallen = [](const Thing& thing) { return thing.transform.GetPosition().y <= 0; };
        const auto fallen = std::ranges::count_if(things, hasFallen);
        for (const Thing& thing : things) DestroyObjectWithChecks(&thing.gameObject);
        return fallen;
    };

    // Whichever of its sides is flat, that lies level.
    const std::pair<Vector3f, Quaternionf> poses[] = {{{1, 0, 1}, AngleAxis(0.1f, Vector3f::kYAxis)},
                                                      {{0, 1, 1}, AngleAxis(kPi / 2, Vector3f::kZAxis)},
                                                      {{1, 1, 0}, AngleAxis(kPi / 2, Vector3f::kXAxis)}};
    for (const auto& [size, turn] : poses) {
        floor.transform.SetLocalScale({1, 1, 1});
        static_cast<BoxCollider&>(floor.collider).SetSize(size);
        floor.transform.SetLocalTRS({}, turn, {10, 10, 10});
        EXPECT_EQ(countFallen(), 0);
        floor.collider.SetTrigger(true);
        EXPECT_EQ(countFallen(), 32);
        floor.collider.SetTrigger(false);
    }

    // So does the plate of a lift, which takes along what lies on it, until it breaks off and is itself to land on
    // something flat.
    floor.body = AddComponent<Rigidbody>(floor.gameObject);
    floor.body->SetKinematic(true);
    EXPECT_EQ(countFallen(), 0);
    const Thing crate = Add<BoxCollider>("Crate", {2, 0.5f, 0}, Motion::kDynamic);
    float angle = 0;
    engine.steps.fixedStep = [&] {
        // The new turn is applied on top of the pose that lays this plate level, so it goes round
        // the world's vertical axis. After 100 steps of 0.01 the crate has to have gone round by
        // one radian, too.
        floor.body->MoveRotation(AngleAxis(angle += 0.01f, Vector3f::kYAxis) * poses[2].second);
    };
    engine.RunFrames(100);
    engine.steps = {};
    const Vector3f place = crate.transform.GetPosition();
    EXPECT_NEAR(std::atan2(-place.z, place.x), 1, 0.15f);
    const Thing cellar = Add<BoxCollider>("Cellar", {0, -2, 0}, Motion::kStatic);
    static_cast<BoxCollider&>(cellar.collider).SetSize({100, 0, 100});
    floor.body->SetKinematic(false);
    Step(100);
    // Both are flat now. The plate has to come to rest just above the cellar's plane and not pass
    // it.
    EXPECT_THAT(floor.transform.GetPosition().y, testing::AllOf(testing::Gt(-2), testing::Lt(-1.99f)));
}

// The centres are exactly in the plane of the floor, so neither side is nearer. Both things have
// to come up and not drop through.
TEST_F(Colliders, ABodyThatBeginsHalfInAFlatFloorComesUp) {
    const Thing floor = Add<BoxCollider>("Floor", {}, Motion::kStatic);
    static_cast<BoxCollider&>(floor.collider).SetSize({10, 0, 10});
    const Thing crate = Add<BoxCollider>("Crate", {-2, 0, 0}, Motion::kDynamic);
    const Thing ball = Add("Ball", {2, 0, 0}, Motion::kDynamic);
    Step(100);
    EXPECT_GT(crate.transform.GetPosition().y, 0.4f);
    EXPECT_GT(ball.transform.GetPosition().y, 0.4f);
}

// The floor gets a new size in each of twelve steps while the crate lies on it, and this must not
// count as a new collision. The marble at 3.5 then lands near the edge of the grown floor, at
// 3.75, to show that the new size is really in force.
TEST_F(Colliders, ABodyOnAFlatFloorHitsItOnceThoughTheFloorGrows) {
    Thing floor = Add<BoxCollider>("Floor", {}, Motion::kStatic);
    static_cast<BoxCollider&>(floor.collider).SetSize({1, 0, 1});
    Thing crate = Add<BoxCollider>("Crate", {0, 0.5f, 0}, Motion::kDynamic);
    for (float width = 2; width < 8; width += 0.5f) {
        floor.transform.SetLocalScale({width, 1, width});
        Step();
    }
    EXPECT_THAT(crate.witness.Take(), ElementsAre("OnCollisionEnter Floor"));
    Thing marble = Add("Marble", {3.5f, 0.5f, 0}, Motion::kDynamic);
    Step(5);
    EXPECT_THAT(marble.witness.Take(), ElementsAre("OnCollisionEnter Floor"));
}

using Rays = PhysicsFixture;

TEST_F(Rays, HitTheNearestColliderOfTheMaskedLayersAtItsScaledSize) {
    PhysicsManager& physics = GetPhysicsManager();
    Thing ground = AddGround();
    Thing cloud = AddTrigger("Cloud", {});
    cloud.gameObject.SetLayer(4);
    // The scale also applies to the centre, which gets to y = 4. The radius follows the largest
    // scale, 0.5 · 4 = 2, so the top is at 6 and a ray from 10 meets it after 4.
    cloud.collider.SetCenter({0, 1, 0});
    cloud.transform.SetLocalScale({1, 4, 1});

    const Vector3f above{0, 10, 0};
    const Vector3f down = -Vector3f::kYAxis;
    RaycastHit hit;
    ASSERT_TRUE(physics.Raycast(above, down, kInfinity, hit, ~0u));
    EXPECT_EQ(hit.collider, &cloud.collider);
    EXPECT_NEAR(hit.distance, 4, 1e-4f);
    EXPECT_NEAR(hit.normal.y, 1, 1e-4f);

    // The mask 1 leaves only layer 0, so the ray passes the cloud on layer 4 and goes on to the
    // ground.
    ASSERT_TRUE(physics.Raycast(above, down, kInfinity, hit, 1));
    EXPECT_EQ(hit.collider, &ground.collider);
    EXPECT_FALSE(physics.RaycastAny(above, down, 0, ~0u));
    EXPECT_TRUE(physics.RaycastAny(above, down, 5, ~0u));
    // The ground is 10 away and thus out of reach of a ray of length 5, so a hit can come only
    // from the cloud. It has to follow the move at once, without a step.
    cloud.transform.SetPosition({7, 0, 0});
    EXPECT_FALSE(physics.RaycastAny(above, down, 5, ~0u));
    cloud.transform.SetPosition({});
    physics.SetRaycastsHitTriggers(false);
    EXPECT_FALSE(physics.RaycastAny(above, down, 5, ~0u));
}

}  // namespace
}  // namespace vexil
