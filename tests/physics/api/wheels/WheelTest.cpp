/*
 * Drives four-wheeled cars over many kinds of ground and compares their height, speed and contacts
 * with values worked out by hand from load, spring, grip and time. The fixture builds each car as
 * one body with four wheel shapes at its corners and hands back a small view that reads its state
 * straight from the actor. Most tests let the car settle for some steps before they push, brake or
 * tilt it, because the expected values hold only for a car at rest on its springs. Slopes are made
 * by tilting gravity, so the ground stays flat and heights stay comparable. Tests that try several
 * settings in one scene empty it between rounds or give each car a lane of its own.
 */
#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "physics/api/wheels/PhWheelShape.h"
#include "tests/physics/api/meshes/MeshTest.h"
#include "tests/physics/support/HeightSamples.h"

namespace ph::test {
namespace {

using enum PhWheelFlag;

constexpr float kCarMass = 400;
constexpr float kRadius = 0.4f;
constexpr float kTravel = 0.3f;
constexpr float kSpring = 10000;
constexpr float kSkins = 0.05f;
// Each wheel carries a quarter of the car, so the load is 100 times gravity in newtons.
constexpr float kWheelLoad = kCarMass * kGravity / 4;
// With a load of 100 g and an effective stiffness of 0.7 * 10000 = 7000, the sag is g / 70, near
// 0.14 m at ordinary gravity.
constexpr float kSag = kWheelLoad / (0.7f * kSpring);  // The solver takes back 0.7 of any error in a step.
constexpr float kRideHeight = kRadius + kTravel - kSkins - kSag;
constexpr PhWheelSettings kTestWheel{.radius = kRadius, .suspensionTravel = kTravel, .suspension = {kSpring, 1500}};

// The curve peaks at a slip of 0.2 and falls to 0.8 from a slip of 1 on. With clamped friction the
// values act as friction coefficients, as the sliding test below relies on: a value of 0.4 slows
// the car by 0.4 g.
constexpr PhTireFunctionDesc kCoefficients{
    .extremumSlip = 0.2f, .extremumValue = 1, .asymptoteSlip = 1, .asymptoteValue = 0.8f};
constexpr PhWheelSettings kClampedWheel{.radius = kRadius,
                                        .suspensionTravel = kTravel,
                                        .suspension = kTestWheel.suspension,
                                        .longitudalTireForceFunction = kCoefficients,
                                        .lateralTireForceFunction = kCoefficients,
                                        .wheelFlags = kClampedFriction};

/// Its front wheels come first.
struct Car {
    PhActor& actor;

    // Shapes are indexed in the order of their creation, which is why addCar must create the front
    // pair first and why a car must have no other shapes.
    PhWheelShape& wheel(size_t index = 0) const { return *actor.getShapes()[index]->is<PhWheelShape>(); }
    PhVec3 position() const { return actor.getGlobalPosition(); }
    // Forward speed along the world's z axis, not the car's own, so it is meaningful only while
    // the car has not turned.
    float speed() const { return actor.getLinearVelocity().z; }

    // Takes a pointer to a setter of the wheel, so one loop serves motor torque, brake torque and
    // axle speed.
    void setAll(void (PhWheelShape::*set)(float), float value) const {
        for (size_t i = 0; i < 4; ++i) (wheel(i).*set)(value);
    }

    // For use when the first wheel must touch something: a missing contact fails the test here,
    // while ground() treats it as an ordinary answer.
    PhWheelContactInfo contact() const {
        PhWheelContactInfo info;
        EXPECT_NE(wheel().getContact(info), nullptr);
        return info;
    }

    // Null when the first wheel touches nothing, which several tests expect.
    PhShape* ground() const {
        PhWheelContactInfo info;
        return wheel().getContact(info);
    }
};

class Wheels : public MeshTest {
protected:
    /// It stays awake unless told otherwise.
    Car addCar(const PhWheelSettings& settings = kTestWheel, const PhVec3& position = {0, 0.6f, 0},
               float wakeCounter = 1000) {
        // Mass and inertia are given outright because the actor starts without shapes from which
        // they could be derived.
        const BodyDescriptor body{.massSpaceInertia = PhVec3(300), .mass = kCarMass, .wakeUpCounter = wakeCounter};
        PhActor& actor =
            *scene->createActor({.globalPose = {.t = position}, .body = &body, .type = PhActorDescType::kShapeless});
        PhWheelShapeDesc wheel(settings);
        // The two corners at z = 1 come first and become wheels 0 and 1. Axles are 2 m apart, the
        // wheelbase used for the turn rate below.
        for (const PhVec3& corner : {PhVec3(1, 0, 1), {-1, 0, 1}, {1, 0, -1}, {-1, 0, -1}}) {
            wheel.localPose.t = corner;
            actor.createShape(wheel);
        }
        return {actor};
    }

    PhShape& addGround() { return addStaticShape({}, PhPlaneShapeDesc()); }

    // Takes the last actor of a freshly read list each time, since a release changes the list that
    // a plain loop would be walking.
    void clearScene() {
        while (scene->getNbActors() != 0) scene->releaseActor(*scene->getActors().back());
    }
};

TEST(TireFunction, RisesToItsExtremumAndSettlesOnItsAsymptote) {
    // With the default curve the extremum is 0.02 at a slip of 1 and the asymptote 0.01 from 2 on.
    // At half the extremum slip the grip is 0.0125, above the 0.01 of a straight line, because the
    // curve starts steep and flattens towards its peak. Negative slip mirrors the curve.
    for (const auto& [slip, grip] : {std::pair{0.0f, 0.0f},
                                     {0.5f, 0.0125f},
                                     {1, 0.02f},
                                     {1.5f, 0.015f},
                                     {2, 0.01f},
                                     {5, 0.01f},
                                     {-0.5f, -0.0125f}}) {
        EXPECT_FLOAT_EQ(PhTireFunctionDesc().evaluate(slip), grip) << slip;
    }
}

TEST(WheelDescription, RefusesWhatCannotRoll) {
    // No travel at all and a negative spring target are both allowed, so the checks must not be
    // tightened to refuse them.
    EXPECT_TRUE(PhWheelShapeDesc({.suspensionTravel = 0, .suspension = {.targetValue = -100}}).isValid());
    // Each entry spoils one value and leaves the rest at their defaults, so a failure points to a
    // single check; the message prints the entry's index.
    const PhWheelSettings faulty[] = {{.radius = 0},
                                      {.suspensionTravel = -1},
                                      {.suspension = {.spring = NAN}},
                                      {.suspension = {.damper = -1}},
                                      {.suspension = {.targetValue = NAN}},
                                      {.longitudalTireForceFunction = {.extremumSlip = 2}},
                                      {.lateralTireForceFunction = {.stiffnessFactor = -1}},
                                      {.inverseWheelMass = 0},
                                      {.motorTorque = INFINITY},
                                      {.brakeTorque = -1},
                                      {.steerAngle = NAN}};
    for (const PhWheelSettings& settings : faulty)
        EXPECT_FALSE(PhWheelShapeDesc(settings).isValid()) << &settings - faulty;
}

TEST_F(Wheels, SettleAtTheCompressionOfTheirLoadOnEveryKindOfGround) {
    const PhPlaneShapeDesc plane;
    const PhSphereShapeDesc ball(500);
    const PhBoxShapeDesc box(PhVec3(4));
    const PhCapsuleShapeDesc capsule(500, 1);
    const PhConvexShapeDesc hull(makeHull(boxMesh(PhVec3(4))));
    // The descriptions up to here are named locals because the table below holds references to
    // them, and they must outlive it.
    const PhTriangleMeshShapeDesc mesh(makeMesh(gridMesh(8)));
    PhTriangleMeshShapeDesc meshFromBehind = mesh;
    meshFromBehind.meshFlags = PhMeshShapeFlag::kDoubleSided;
    // A half turn about the x axis, which puts the back of the mesh on top; it is its own inverse
    // and keeps handedness.
    const PhMat33 upsideDown = PhMat33::fromDiagonal({1, -1, -1});
    const PhHeightFieldShapeDesc field(sdk.createHeightField(HeightSamples(9, 9).describe(-1)));

    // Each pose brings the top of the shape to y = 0: the capsule, for example, reaches 500 + 1 /
    // 2 above its centre and is lowered by 500.5. Mesh and field are shifted by uneven amounts, so
    // wheels at x = 1 and -1 stand at 5.3 and 3.3 in their coordinates, not on whole numbers.
    const std::pair<const PhShapeDesc&, PhMat34> grounds[] = {{plane, {}},
                                                              {ball, {.t = {0, -500, 0}}},
                                                              {box, {.t = {0, -4, 0}}},
                                                              {capsule, {.t = {0, -500.5f, 0}}},
                                                              {hull, {.t = {0, -4, 0}}},
                                                              {mesh, {.t = {-4.3f, 0, -4.4f}}},
                                                              {meshFromBehind, {upsideDown, {-4.3f, 0, 4.4f}}},
                                                              {field, {.t = {-4.3f, 0, -4.4f}}}};
    for (const auto& [desc, pose] : grounds) {
        SCOPED_TRACE(static_cast<int>(desc.getType()));
        clearScene();
        PhShape& ground = addStaticShape(pose, desc);
        const Car car = addCar();
        run(100);
        EXPECT_NEAR(car.position().y, kRideHeight, 0.005f);
        run(1, kDt / 2);  // The load does not depend on the length of the step.
        EXPECT_EQ(car.ground(), &ground);
        EXPECT_NEAR(car.contact().contactForce, kWheelLoad, kWheelLoad / 50);
        EXPECT_NEAR(car.contact().contactPosition, kRideHeight, 0.005f);
        EXPECT_GT(car.contact().contactNormal.y, 0.999f);
    }
}

// The spring of 100 can push back only about 100 * 0.3 = 30 N against a load of 100 g, so the
// suspension closes fully and the hub stands a radius above the ground, less the skins. Of the
// plane at 0 and the tops at 0.05 and 0.1, the highest one carries the wheel.
TEST_F(Wheels, StopAtTheEndOfTheirTravelAndStandOnTheHighestOfSeveralGrounds) {
    addGround();
    PhShape& kerb = addStaticShape({}, PhBoxShapeDesc({4, 0.1f, 4}));
    addStaticShape({}, PhBoxShapeDesc({4, 0.05f, 4}));
    const Car car = addCar({.radius = kRadius, .suspensionTravel = kTravel, .suspension = {100, 10}});
    run(100);
    EXPECT_EQ(car.ground(), &kerb);
    EXPECT_NEAR(car.position().y, 0.1f + kRadius - kSkins, 0.01f);
}

TEST_F(Wheels, KeepTheirStiffnessUntilTheyHaveLeftTheGround) {
    addGround();
    const Car car = addCar();
    run(100);
    // Half the stiffness would double the sag and lower the car by another g / 70, but the change
    // must not show while the wheels stay in contact.
    for (size_t i = 0; i < 4; ++i) car.wheel(i).setSuspension({kSpring / 2, 1500});
    run(100);
    EXPECT_NEAR(car.position().y, kRideHeight, 0.005f);
    // At 2 m the wheels, which reach 0.7 m down, lose the ground; the new stiffness counts from
    // the next landing.
    car.actor.setGlobalPosition({0, 2, 0});
    run(200);
    EXPECT_LT(car.position().y, kRideHeight - 0.02f);
}

TEST_F(Wheels, DriveTurnAndBrakeToAHaltWithoutReversing) {
    for (const auto& [settings, torque] : {std::pair{kTestWheel, 40.0f}, {kClampedWheel, 10}}) {
        SCOPED_TRACE(settings.wheelFlags.bits());
        clearScene();
        addGround();
        const Car car = addCar(settings);
        run(50);
        car.setAll(&PhWheelShape::setMotorTorque, torque);
        run(50);
        EXPECT_GT(car.speed(), 1);
        // The axle gains about the torque's value in radians per second over these 50 steps, which
        // are taken as one second. With a torque of 40 the rim moves at 40 * 0.4 = 16 m/s at most,
        // and the car cannot outrun it.
        EXPECT_LE(car.speed(), torque * kRadius * 1.01f);
        EXPECT_NEAR(car.position().x, 0, 0.02f);
        // The axle runs ahead of the road by the torque of one step, which the tire has not yet
        // passed on to the car.
        EXPECT_NEAR(car.wheel().getAxleSpeed() * kRadius, car.speed() + torque * kDt * kRadius, 0.1f);

        car.setAll(&PhWheelShape::setMotorTorque, 0);
        for (const size_t front : {0, 1}) car.wheel(front).setSteerAngle(0.3f);
        run(25);
        // As a bicycle with the same wheelbase would.
        const float turnRate = car.actor.getLinearVelocity().length() * std::tan(0.3f) / 2;
        EXPECT_NEAR(car.actor.getAngularVelocity().y, turnRate, turnRate / 4);

        car.setAll(&PhWheelShape::setBrakeTorque, 10 * torque);
        // Steps one at a time because a brake that overshoots zero could swing back before the
        // end; the speed must be checked after each step.
        for (int step = 0; step < 100; ++step) {
            run(1);
            ASSERT_GE(car.wheel().getAxleSpeed(), 0);
        }
        EXPECT_EQ(car.wheel().getAxleSpeed(), 0);
        EXPECT_LT(car.actor.getLinearVelocity().length(), 0.02f);
    }
}

TEST_F(Wheels, GripNoHarderWhenTheySlideAskewThanAhead) {
    constexpr float kGrip = 0.4f;
    PhWheelSettings settings = kClampedWheel;
    // Peak and asymptote are equal, so grip is a flat 0.4 past a slip of 0.01 and the slide does
    // not depend on the exact slip.
    settings.longitudalTireForceFunction = settings.lateralTireForceFunction = {
        .extremumSlip = 0.01f, .extremumValue = kGrip, .asymptoteSlip = 1, .asymptoteValue = kGrip};
    settings.brakeTorque = 1000;
    // At 0.8 radians the car slides about as much sideways as ahead. If each direction had its own
    // full grip, the two would add up to nearly 0.57 g; the loss over one second must stay at 0.4
    // g, as when sliding straight.
    for (const float angle : {0.0f, 0.8f}) {
        clearScene();
        addGround();
        const Car car = addCar(settings);
        run(50);
        car.actor.setLinearVelocity({10 * std::sin(angle), 0, 10 * std::cos(angle)});
        run(50);
        EXPECT_NEAR(car.actor.getLinearVelocity().length(), 10 - kGrip * kGravity, 0.2f) << angle;
    }
}

TEST_F(Wheels, RollSlowlyAcrossASlopeWithoutDriftingDown) {
    // The sideways pull stands in for a slope across the car's path, so any failure to hold it
    // shows as drift along x.
    scene->setGravity({3, -kGravity, 0});
    addGround();
    const Car car = addCar(kClampedWheel);
    run(50);
    car.actor.setLinearVelocity({0, 0, 0.5f});
    const PhVec3 start = car.position();
    run(100);
    // At 0.5 m/s for 100 steps, or two seconds, the car covers one metre along z, and x must
    // barely change.
    EXPECT_THAT(car.position() - start, IsNear(kAxisZ, 0.02f));
}

TEST_F(Wheels, HoldOnASlopeOnlyWhileBraked) {
    constexpr float kShortStep = 0.005f;
    scene->setGravity({0, -kGravity, 2});
    for (const PhWheelSettings& settings : {kTestWheel, kClampedWheel}) {
        clearScene();
        addGround();
        const Car car = addCar(settings);
        car.setAll(&PhWheelShape::setBrakeTorque, 1000);
        run(400, kShortStep);
        // Measured only after the first 400 steps, so that settling and the first give of the
        // tires are not counted as creep.
        const float parked = car.position().z;
        run(400, kShortStep);
        EXPECT_NEAR(car.position().z, parked, 0.002f);

        // Letting go proves that the brake held the car, and not friction that would hold it
        // anyway.
        car.setAll(&PhWheelShape::setBrakeTorque, 0);
        run(50);
        EXPECT_GT(car.speed(), 0.1f);
    }
}

TEST_F(Wheels, GoAlongWithAFerryOnlyWhileBraked) {
    constexpr float kFerrySpeed = 4;
    constexpr int kSteps = 200;
    for (const float brake : {1000.0f, 0.0f}) {
        const BodyDescriptor body{.mass = 1, .flags = PhBodyFlag::kKinematic};
        const PhBoxShapeDesc deck({4, 0.5f, 30});
        PhActor& ferry = *scene->createActor({.globalPose = {.t = {0, -0.5f, 0}}, .body = &body, .shapes = {&deck}});
        const Car car = addCar(kClampedWheel);
        car.setAll(&PhWheelShape::setBrakeTorque, brake);
        run(50);
        float z = 0;
        for (int step = 0; step < kSteps; ++step) {
            // The deck speeds up evenly over the first half of the steps and then keeps its speed,
            // so the braked tires are not asked for a sudden jump. The sum z is also the distance
            // the braked car must cover.
            z += kFerrySpeed * std::min(step / (kSteps / 2.0f), 1.0f) * kDt;
            ferry.moveGlobalPosition({0, -0.5f, z});
            run(1);
        }
        // Braked, the car rides along with its wheels still. Unbraked, it stays where it is while
        // the deck passes under it and turns the wheels backwards at the deck's speed.
        EXPECT_NEAR(car.speed(), brake != 0 ? kFerrySpeed : 0, 0.1f);
        EXPECT_NEAR(car.position().z, brake != 0 ? z : 0, 0.1f);
        EXPECT_NEAR(car.wheel().getAxleSpeed() * kRadius, brake != 0 ? 0 : -kFerrySpeed, 0.1f);
        clearScene();
    }
}

TEST_F(Wheels, TurnAtAGivenAxleSpeedOnlyWithTheOverride) {
    addGround();
    const Car car = addCar();
    car.setAll(&PhWheelShape::setAxleSpeed, 5);
    // Without the override flag the setter has no effect, so the axle stays at rest.
    EXPECT_EQ(car.wheel().getAxleSpeed(), 0);

    for (size_t i = 0; i < 4; ++i) car.wheel(i).setWheelFlags({kAxleSpeedOverride, kLongitudinalSlipAsVelocity});
    car.setAll(&PhWheelShape::setAxleSpeed, 5);
    // A strong brake is applied to show that it cannot slow an axle whose speed is prescribed.
    car.setAll(&PhWheelShape::setBrakeTorque, 1000);
    run(150);
    EXPECT_EQ(car.wheel().getAxleSpeed(), 5);
    EXPECT_NEAR(car.speed(), 5 * kRadius, 0.05f);
}

TEST_F(Wheels, SkidsStickBelowTheirStaticFrictionAndSlideAbove) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.5f});
    addGround();
    PhWheelSettings skid = kTestWheel;
    skid.wheelFlags = kMaterialFrictionMode;
    const Car car = addCar(skid, {0, 0.2f, 0});
    run(100);
    // In this mode the radius adds nothing to the height: the car rides at travel less skins and
    // sag, which is also why it starts lower, at 0.2 m.
    EXPECT_NEAR(car.position().y, kRideHeight - kRadius, 0.005f);

    // A pull of 0.3 g lies between the sliding friction of 0.5 * 0.4 = 0.2 and the static 0.5, so
    // only static friction can explain a car at rest.
    scene->setGravity({0, -kGravity, 0.3f * kGravity});
    run(50);
    EXPECT_NEAR(car.speed(), 0, 0.01f);

    // Sliding, it has the product of its two coefficients.
    scene->setGravity({0, -kGravity, 0.7f * kGravity});
    // Lets the wheels break loose first; the speed gained afterwards is then that of steady
    // sliding, (0.7 - 0.2) g over one second.
    run(25);
    const float before = car.speed();
    run(50);
    EXPECT_NEAR(car.speed() - before, (0.7f - 0.5f * 0.4f) * kGravity, 0.1f);
}

TEST_F(Wheels, PressOnTheBodyThatTheyRollOntoAndForgetItWhenItIsReleased) {
    PhShape& road = addGround();
    const Car car = addCar();
    run(50);
    PhActor& raft =
        addBody({0, 0, 0}, PhBoxShapeDesc({3, 0.1f, 3}), {.mass = 400, .flags = PhBodyFlag::kDisableGravity});
    // Without this the road would hold up the raft, and the wheels' push on it could not be seen.
    // As the raft also has no gravity, its downward speed comes from the car.
    scene->setActorPairFlags(raft, road.getActor(), PhContactPairFlag::kIgnorePair);
    run(3);
    EXPECT_EQ(car.ground(), raft.getShapes()[0]);
    EXPECT_LT(raft.getLinearVelocity().y, -0.3f);

    scene->releaseActor(raft);
    // Asked before any further step: the release itself must clear the contact, or the wheel would
    // keep pointing to a shape that is gone.
    EXPECT_EQ(car.ground(), nullptr);
    run(100);
    EXPECT_EQ(car.ground(), &road);
    EXPECT_NEAR(car.position().y, kRideHeight, 0.005f);
}

TEST_F(Wheels, KeepTheirContactInSleepAndFallWhenTheirGroundGoes) {
    PhShape& ground = addGround();
    const Car car = addCar(kTestWheel, {0, 0.6f, 0}, kWakeInterval);
    run(150);
    ASSERT_TRUE(car.actor.isSleeping());
    EXPECT_EQ(car.ground(), &ground);
    const float height = car.position().y;
    car.actor.wakeUp(kWakeInterval);
    run(1);
    // The first step after waking must find the springs loaded as before; a contact lost in sleep
    // would let the car drop or bounce.
    EXPECT_NEAR(car.position().y, height, 0.001f);

    run(100);
    scene->releaseActor(ground.getActor());
    EXPECT_EQ(car.ground(), nullptr);
    run(5);
    // Releasing the ground must also wake the car. Free fall from rest for five steps gives
    // exactly five steps' worth of gravity.
    EXPECT_NEAR(car.actor.getLinearVelocity().y, -5 * kDt * kGravity, 1e-3f);
}

TEST_F(Wheels, ForgetThePublishedGroundWhenItGoesAfterTheyHaveLeftIt) {
    PhShape& road = addGround();
    const Car car = addCar();
    run(50);
    PhActor& ramp = addStatic({0, -0.45f, 0}, PhBoxShapeDesc({3, 0.5f, 3}));
    // Starts a step without fetching it. The step meets the ramp, whose top is at 0.05, while the
    // wheel still reports the road from the last fetched step.
    scene->simulate(kDt);
    ASSERT_EQ(car.ground(), &road);
    scene->releaseActor(road.getActor());
    // The road is cleared from the published contact although the running step has already moved
    // on to the ramp; fetching then publishes the ramp.
    EXPECT_EQ(car.ground(), nullptr);
    scene->fetchResults(PhSimulationStatus::kAllFinished, true);
    EXPECT_EQ(car.ground(), ramp.getShapes()[0]);
}

TEST_F(Wheels, CanBeTakenOffASleepingCar) {
    addGround();
    const Car car = addCar(kTestWheel, {0, 0.6f, 0}, kWakeInterval);
    run(150);
    ASSERT_TRUE(car.actor.isSleeping());
    // Taking away a wheel must wake the car, or it would hang in its sleep at the old height with
    // one corner unsupported.
    car.actor.releaseShape(car.wheel());
    run(10);
    EXPECT_LT(car.position().y, kRideHeight - 0.01f);
}

TEST_F(Wheels, ShowTheirContactToTheModifierAndToContactReports) {
    struct Modifier final : PhWheelContactModifier {
        bool modifyContact(PhWheelShape* wheel, PhVec3&, PhVec3&, float& position, float&, PhShape* other,
                           uint16_t& material, uint32_t) override {
            seen = {wheel, other, material};
            // The contact appears 0.1 m nearer than it is, so the spring lifts the car until it
            // rides 0.1 m higher.
            position -= 0.1f;
            return keeps;
        }

        std::tuple<PhWheelShape*, PhShape*, uint16_t> seen;
        bool keeps = true;
    } modifier;

    PhShape& ground = addGround();
    // A new material gets index 1 after the default one at 0, so the modifier's argument can be
    // told from a default.
    ground.setMaterial(scene->createMaterial({})->getMaterialIndex());
    const Car car = addCar();
    for (size_t i = 0; i < 4; ++i) car.wheel(i).setWheelContactModifier(&modifier);
    car.actor.setContactReportFlags(PhContactPairFlag::kTouch);
    int points = 0;
    listener.onContact = [&](const PhContactPair& pair, PhContactPairFlags) {
        // Restarted for each reported pair, so the final count belongs to one report and must be
        // four, one point per wheel.
        points = 0;
        for (ContactStreamIterator contacts(pair.stream); contacts.nextPair() && contacts.nextPatch(); ++points) {
            // The normal points towards the first actor of the pair, and either may come first,
            // hence the sign.
            EXPECT_EQ(contacts.getPatchNormal().y, pair.actors[0] == &car.actor ? 1 : -1);
        }
    };
    run(100);
    EXPECT_EQ(points, 4);
    // Wheels are handled in order, so the last call seen is for wheel 3.
    EXPECT_EQ(modifier.seen, std::tuple(&car.wheel(3), &ground, uint16_t{1}));
    EXPECT_NEAR(car.position().y, kRideHeight + 0.1f, 0.005f);

    modifier.keeps = false;
    run(5);
    EXPECT_EQ(car.ground(), nullptr);
    EXPECT_NEAR(car.actor.getLinearVelocity().y, -5 * kDt * kGravity, 0.01f);
}

TEST_F(Wheels, AreARayToOverlapQueriesAndACylinderToTheMass) {
    PhWheelShapeDesc desc(kTestWheel);
    const BodyDescriptor body;
    // For the ordinary wheel the mass is that of a cylinder as wide as its radius: 3.1416 * 0.4 *
    // 0.4 * 0.4 = 0.2011 at a density of 1.
    for (const auto& [flags, mass] : {std::pair{PhWheelFlags(), 0.2011f}, {kMaterialFrictionMode, 0.7037f}}) {
        desc.wheelFlags = flags;
        EXPECT_NEAR(scene->createActor({.body = &body, .density = 1, .shapes = {&desc}})->getMass(), mass, 1e-4f);
    }
    clearScene();

    PhWheelShape& wheel = *addStaticShape({.t = {0, 5, 0}}, PhWheelShapeDesc(kTestWheel)).is<PhWheelShape>();
    // The ray crosses the wheel's own line at y = 4.9 and still finds nothing: raycasts pass
    // wheels by.
    EXPECT_FALSE(scene->raycastAnyShape({{-1, 4.9f, 0}, kAxisX}));
    const auto findsAt = [&](const PhVec3& center) {
        const PhBounds3 bounds = PhBounds3::fromCenterExtents(center, PhVec3(0.1f));
        return std::array{scene->checkOverlapSphere({center, 0.1f}), scene->checkOverlapAABB(bounds),
                          scene->checkOverlapOBB(PhBox::fromBounds(bounds)),
                          scene->checkOverlapCapsule({{center, center + kAxisZ}, 0.1f})};
    };
    // The wheel's line runs from 5 down by radius and travel to 4.3. A probe of 0.1 around 4.25
    // touches it; one at x = 0.2 misses it although it lies within the wheel's radius. The probe
    // at 3.5 is out of reach until a travel of 2 takes the line down to 2.6.
    EXPECT_THAT(findsAt({0, 4.25f, 0}), testing::Each(true));
    EXPECT_THAT(findsAt({0.2f, 4.5f, 0}), testing::Each(false));
    EXPECT_THAT(findsAt({0, 3.5f, 0}), testing::Each(false));
    wheel.setSuspensionTravel(2);
    EXPECT_THAT(findsAt({0, 3.5f, 0}), testing::Each(true));

    wheel.saveToDesc(desc);
    EXPECT_EQ(desc.suspensionTravel, 2);
    EXPECT_EQ(desc.suspension, kTestWheel.suspension);
}

TEST_F(Wheels, AreDrawnOnTheGroundAndAllocateNothingOnceRolling) {
    addGround().setFlag(PhShapeFlag::kVisualization, false);
    const Car car = addCar();
    car.setAll(&PhWheelShape::setMotorTorque, 1);
    run(50);
    // Counted after 50 steps of warm-up, when buffers have grown to their size, and before drawing
    // is switched on.
    const int allocations = allocator.allocations;
    run(50);
    EXPECT_EQ(allocator.allocations, allocations);

    sdk.setParameter(PhParameter::kVisualizationScale, 1);
    sdk.setParameter(PhParameter::kVisualizeShapes, 1);
    // With the ground and the other wheels hidden, the last lines in the buffer belong to wheel 0.
    for (const size_t hidden : {1, 2, 3}) car.wheel(hidden).setFlag(PhShapeFlag::kVisualization, false);
    run(1);
    const std::span<const PhDebugLine> lines = scene->getDebugRenderable()->lines;
    ASSERT_GT(lines.size(), 24u);
    const PhVec3 hub = car.contact().contactPoint + kAxisY * kRadius;
    for (const PhDebugLine& line : lines.last(21 + 3)) {
        EXPECT_NEAR(line.p0.x, hub.x, 0.01f);
        EXPECT_NEAR(distance(line.p0, hub), kRadius, 0.03f);
    }
}

TEST_F(Wheels, DriveOverLooseBoardsHoweverLightTheyAre) {
    addGround();
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    float x = 0;
    for (const float mass : {1.0f, 4.0f, 10.0f, 40.0f}) {
        // Each car gets its own lane 10 m further on, since earlier cars and boards stay in the
        // scene. The boards reuse the x set here.
        const Car car = addCar(kTestWheel, {x += 10, 0.6f, 0});
        for (const float z : {5.0f, 8.0f, 11.0f})
            addBody({x, 0.03f, z}, PhBoxShapeDesc({1.5f, 0.03f, 1}), {.mass = mass});
        run(50);
        car.actor.setLinearVelocity({0, 0, 6});
        for (int step = 0; step < 150; ++step) {
            run(1);
            ASSERT_NEAR(car.position().y, kRideHeight, 0.2f) << mass;
        }
        // At 6 m/s for 150 steps, or three seconds, a free-rolling car covers 18 m, beyond the
        // last board's end at 12; boards that caught or threw it would show here or in the height.
        EXPECT_NEAR(car.position().z, 18, 0.5f) << mass;
    }
}

}  // namespace
}  // namespace ph::test
