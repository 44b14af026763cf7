// What a setter stores, its getter gives back, whatever was set in between. What the values do is tested by feature.

#include "physics/api/effectors/PhEffector.h"
#include "physics/api/fields/PhForceField.h"
#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "physics/api/joints/PhJointKinds.h"
#include "physics/api/wheels/PhWheelShape.h"
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/HeightSamples.h"

namespace ph::test {
namespace {

/// A setter, its getter and a value to try them with.
template <class Object>
struct Property {
    // The value's type comes from the getter alone, as it cannot be deduced from this parameter.
    // That lets a row give a braced list such as {1, 2, true}, whatever form the setter's own
    // parameter has. Both lambdas hold copies, so the temporaries of a row may go.
    template <class Set, class Get>
    Property(Set setter, Get getter, std::invoke_result_t<Get, Object&> value)
        : set([=](Object& object) { (object.*setter)(value); }),
          isKept([=](Object& object) { return (object.*getter)() == value; }) {}

    // Hiding the value's type behind a function lets rows for floats, flags and poses share one
    // vector.
    std::function<void(Object&)> set;
    // Compares with ==, without tolerance, so a value that is converted for storage must come back
    // exactly.
    std::function<bool(Object&)> isKept;
};

// The identity wrapper keeps the second parameter out of deduction. The object's type follows from
// the first argument, and the braced rows can then convert to properties of that type.
template <class Object>
void expectKept(Object& object, const std::vector<Property<std::type_identity_t<Object>>>& properties) {
    // All values are set before the first is read. Reading each back at once would miss a setter
    // that overwrites the value of an earlier row.
    for (const auto& property : properties) property.set(object);
    for (size_t row = 0; row < properties.size(); ++row) {
        // Rows count from 0, in the order of the table in the test.
        EXPECT_TRUE(properties[row].isKept(object)) << typeid(Object).name() << ", row " << row;
    }
}

using testing::FieldsAre;
using PropertiesOf = PhysicsTest;

// Turns by 90 degrees about the z axis: x goes to y, and y to -x. Its entries are only 0, 1 and
// -1.
const PhMat33 kQuarterTurn = PhMat33::fromColumns(kAxisY, -kAxisX, kAxisZ);
const PhGroupsMask kMask{{1, 2, 3, 4}};
// The getter's result is compared as an address, not as text, which works because setter and check
// use this same pointer.
const char* const kName = "name";  // Objects keep the pointer.

TEST_F(PropertiesOf, AMaterial) {
    using M = PhMaterial;
    // The values differ from row to row, so two friction settings that shared storage would show
    // up.
    expectKept(*scene->createMaterial({}),
               {
                   {&M::setDynamicFriction, &M::getDynamicFriction, 0.1f},
                   {&M::setStaticFriction, &M::getStaticFriction, 0.2f},
                   {&M::setDynamicFrictionV, &M::getDynamicFrictionV, 0.3f},
                   {&M::setStaticFrictionV, &M::getStaticFrictionV, 0.4f},
                   {&M::setDirOfAnisotropy, &M::getDirOfAnisotropy, kAxisZ},
                   {&M::setFrictionCombineMode, &M::getFrictionCombineMode, PhCombineMode::kMin},
                   {&M::setRestitutionCombineMode, &M::getRestitutionCombineMode, PhCombineMode::kMax},
                   {&M::setFlags, &M::getFlags, PhMaterialFlag::kDisableFriction},
               });
    // The scene already has a material at index 0, so the new one gets index 1.
    EXPECT_EQ(scene->getHighestMaterialIndex(), 1);

    PhMaterialDesc saved;
    scene->getMaterialFromIndex(1)->saveToDesc(saved);
    // Matches the fields in the order of their declaration, and would not compile if their number
    // changed. The third, 0, is one that no row has set.
    EXPECT_THAT(saved, FieldsAre(0.1f, 0.2f, 0, 0.3f, 0.4f, kAxisZ, PhMaterialFlag::kDisableFriction,
                                 PhCombineMode::kMin, PhCombineMode::kMax, nullptr));
}

TEST_F(PropertiesOf, AnActorAndItsShape) {
    using A = PhActor;
    PhActor& actor = addBody({0, 5, 0}, PhCapsuleShapeDesc(1, 1));
    // Neighbouring settings get different numbers, 3 to 9, so that a getter that reads the wrong
    // one is found out.
    expectKept(actor, {
                          {&A::setName, &A::getName, kName},
                          {&A::setSolverIterationCount, &A::getSolverIterationCount, 255},
                          {&A::setAngularDamping, &A::getAngularDamping, 0.25f},
                          {&A::setMaxAngularVelocity, &A::getMaxAngularVelocity, 3},
                          {&A::setCCDMotionThreshold, &A::getCCDMotionThreshold, 4},
                          {&A::setSleepAngularVelocity, &A::getSleepAngularVelocity, 5},
                          {&A::setSleepEnergyThreshold, &A::getSleepEnergyThreshold, 6},
                          {&A::setDominanceGroup, &A::getDominanceGroup, 7},
                          {&A::setForceFieldMaterial, &A::getForceFieldMaterial, 8},
                          {&A::setContactReportThreshold, &A::getContactReportThreshold, 9},
                          {&A::setContactReportFlags, &A::getContactReportFlags, PhContactPairFlag::kEndTouch},
                      });

    using S = PhCapsuleShape;
    // The shape is first cast to its own kind, as radius and height belong to the capsule while
    // most of the other rows concern settings that shapes have in common.
    expectKept(*actor.getShapes()[0]->is<S>(), {
                                                   {&S::setLocalPose, &S::getLocalPose, {kQuarterTurn, kAxisX}},
                                                   {&S::setGroupsMask, &S::getGroupsMask, kMask},
                                                   {&S::setMaterial, &S::getMaterial, 2},
                                                   {&S::setSkinWidth, &S::getSkinWidth, 0.125f},
                                                   {&S::setRadius, &S::getRadius, 3},
                                                   {&S::setHeight, &S::getHeight, 4},
                                                   {&S::setNonInteractingCompartmentTypes,
                                                    &S::getNonInteractingCompartmentTypes, PhCompartmentKind::kCloth},
                                               });
}

// Works through the conversion between world and actor space with an actor that is both turned and
// moved, so that leaving out either part gives a wrong result.
TEST_F(PropertiesOf, AShapePlacedInTheWorldOnATurnedActor) {
    PhActor& actor = addBody({}, kUnitBall);
    actor.setGlobalPose({kQuarterTurn, {1, 2, 3}});
    PhShape& shape = *actor.getShapes()[0];
    // Looks at where the x axis ends up and at the position, with a tolerance, since these poses
    // are computed and not merely stored.
    const auto expectPose = [](const PhMat34& pose, const PhVec3& xAxis, const PhVec3& position) {
        EXPECT_THAT(pose.rotate(kAxisX), IsNear(xAxis));
        EXPECT_THAT(pose.t, IsNear(position));
    };

    shape.setGlobalPose({.t = {1, 7, 3}});
    // In the world the shape lies (0, 5, 0) from the actor. The actor's turn takes x to y, so
    // undoing it gives (5, 0, 0). The shape is not turned in the world, so its x axis is -y as
    // seen by the actor, which the turn takes back to x.
    expectPose(shape.getLocalPose(), -kAxisY, {5, 0, 0});
    shape.setGlobalOrientation(PhMat33::fromColumns(kAxisZ, kAxisX, kAxisY));
    // A new orientation must leave the position alone. The first column of the matrix is z, which
    // is where x now points.
    expectPose(shape.getGlobalPose(), kAxisZ, {1, 7, 3});
    shape.setLocalOrientation(kQuarterTurn);
    // The local quarter turn adds to that of the actor: x goes to y and then to -x, half a turn in
    // all. The position again stays.
    expectPose(shape.getGlobalPose(), -kAxisX, {1, 7, 3});
}

TEST_F(PropertiesOf, APlaneAndABallInTheirDescriptors) {
    PhPlaneShapeDesc plane;
    PhPlaneShape& wall = *addStatic({}, plane).getShapes()[0]->is<PhPlaneShape>();
    wall.setPlane(kAxisX, 3);
    // Saves into the descriptor that the shape was made from, so the new plane must replace the
    // values that were there.
    wall.saveToDesc(plane);
    // Pairs let one check cover normal and distance together.
    EXPECT_EQ(std::pair(plane.normal, plane.d), std::pair(kAxisX, 3.0f));

    // Starts with a radius of 2, so that 0.5 can only have come from the saved shape.
    PhSphereShapeDesc ball(2);
    addStatic({}, asTrigger(kUnitBall)).getShapes()[0]->is<PhSphereShape>()->saveToDesc(ball);
    EXPECT_EQ(ball.radius, 0.5f);
    // Flags common to all kinds of shape must be saved along with the sphere's own radius.
    EXPECT_TRUE(ball.shapeFlags.has(PhShapeFlag::kTrigger));
}

TEST_F(PropertiesOf, AWheel) {
    using W = PhWheelShape;
    W& wheel = *addBody({0, 5, 0}, PhWheelShapeDesc()).getShapes()[0]->is<W>();
    // The two tire functions are set before the table and read after it, so the other setters must
    // leave them alone too. They are compared by one field each, with different values to tell
    // them apart.
    wheel.setLongitudalTireForceFunction({.extremumSlip = 0.5f});
    wheel.setLateralTireForceFunction({.extremumSlip = 1.5f});
    // As in the other tables, the numbers are all different, so torque, brake and radius cannot
    // stand in for each other unnoticed.
    expectKept(wheel, {
                          {&W::setRadius, &W::getRadius, 2},
                          {&W::setSuspensionTravel, &W::getSuspensionTravel, 3},
                          {&W::setSuspension, &W::getSuspension, {4, 5, 0.5f}},
                          {&W::setInverseWheelMass, &W::getInverseWheelMass, 6},
                          {&W::setMotorTorque, &W::getMotorTorque, 7},
                          {&W::setBrakeTorque, &W::getBrakeTorque, 8},
                          {&W::setSteerAngle, &W::getSteerAngle, 0.25f},
                          {&W::setWheelFlags, &W::getWheelFlags, PhWheelFlag::kClampedFriction},
                      });
    // Reading both after both were set shows that the longitudinal and the lateral function do not
    // share storage.
    EXPECT_EQ(wheel.getLongitudalTireForceFunction().extremumSlip, 0.5f);
    EXPECT_EQ(wheel.getLateralTireForceFunction().extremumSlip, 1.5f);
}

TEST_F(PropertiesOf, AHeightFieldAndItsShape) {
    HeightSamples samples(3, 4, 10);
    // One sample out of twelve is raised from 10 to 30, which makes the interpolation below worth
    // checking.
    samples.at(1, 2).height = 30;
    // Made by the SDK and not by a scene. The test does not release it, so releasing the SDK has
    // to free it, or the fixture would count live blocks.
    PhHeightField& field = *sdk.createHeightField(samples.describe(-2));
    // Rows and columns differ in number, so mixing them up would fail here.
    EXPECT_EQ(std::tuple(field.getNbRows(), field.getNbColumns(), field.getThickness()), std::tuple(3u, 4u, -2.0f));
    // Lies on row 1, halfway between columns 1 and 2, whose heights are 10 and 30, so the mean of
    // 20 is expected. With row and column swapped, the raised sample would play no part.
    EXPECT_EQ(field.getHeight(1, 1.5f), 20);

    using H = PhHeightFieldShape;
    // Three different scales make sure that height, row and column are not confused.
    expectKept(*addStatic({}, PhHeightFieldShapeDesc(&field)).getShapes()[0]->is<H>(),
               {
                   {&H::setHeightScale, &H::getHeightScale, 2},
                   {&H::setRowScale, &H::getRowScale, 3},
                   {&H::setColumnScale, &H::getColumnScale, 4},
                   {&H::setHoleMaterial, &H::getHoleMaterial, 5},
                   {&H::setMaterialIndexHighBits, &H::getMaterialIndexHighBits, 0x80},
               });
}

TEST_F(PropertiesOf, AHingeAndAnEffector) {
    PhActor& door = addBody({0, 5, 0}, kUnitBox);
    PhRevoluteJointDesc desc;
    // Only the first end of the joint is given a body. The second keeps its default.
    desc.actor[0] = &door;
    using J = PhRevoluteJoint;
    // Creation returns the general joint, which is cast to the hinge to reach the motor and the
    // spring.
    expectKept(*scene->createJoint(desc)->as<J>(),
               {
                   {&J::setName, &J::getName, kName},
                   {&J::setMotor, &J::getMotor, {1, 2, true}},
                   {&J::setSpring, &J::getSpring, {3, 4, 0.5f}},
                   {&J::setProjectionMode, &J::getProjectionMode, PhProjectionMode::kPose},
                   {&J::setUseAccelerationSpring, &J::getUseAccelerationSpring, true},
                   {&J::setSolverExtrapolationFactor, &J::getSolverExtrapolationFactor, 1.5f},
               });

    using E = PhSpringAndDamperEffector;
    E& effector = *scene->createSpringAndDamperEffector({});
    // Drops what has been reported so far, as the fixture wants an empty log at the end. Reports
    // from the calls that follow still count.
    log.take();
    expectKept(effector, {
                             {&E::setName, &E::getName, kName},
                             {&E::setLinearSpring, &E::getLinearSpring, {1, 2, 3, 4, 5}},
                             {&E::setLinearDamper, &E::getLinearDamper, {-6, 7, 8, 9}},
                         });
    // The effector has no setter for a single end, so both bodies and their points are set in one
    // call and read back through the descriptor.
    effector.setBodies(nullptr, kAxisX, &door, kAxisY);
    PhSpringAndDamperEffectorDesc saved;
    effector.saveToDesc(saved);
    // The points lie on different axes, so exchanging the two ends would be noticed.
    EXPECT_EQ(std::tuple(saved.pos1, saved.body2, saved.pos2), std::tuple(kAxisX, &door, kAxisY));
}

TEST_F(PropertiesOf, ABallJointAndAPulley) {
    PhSphericalJointDesc ballDesc;
    ballDesc.actor[0] = &addBody({0, 5, 0}, kUnitBox);
    using B = PhSphericalJoint;
    B& ball = *scene->createJoint(ballDesc)->as<B>();
    expectKept(ball, {
                         {&B::setFlags, &B::getFlags, PhSphericalFlag::kSwingLimit},
                         {&B::setProjectionMode, &B::getProjectionMode, PhProjectionMode::kPose},
                     });
    // Tries both ends, because the getter tells by its result which one the point belongs to. A
    // fixed answer would pass only one of the two rounds.
    for (const bool isOnSecondActor : {false, true}) {
        // Declared inside the loop, so the second round cannot pass with the point that the first
        // one read.
        PhVec3 point;
        ball.setLimitPoint({1, 2, 3}, isOnSecondActor);
        EXPECT_EQ(ball.getLimitPoint(point), isOnSecondActor);
        // The point is compared with a tolerance, unlike the values in the tables, which must be
        // exactly equal.
        EXPECT_THAT(point, IsNear({1, 2, 3}));
    }

    PhPulleyJointDesc pulleyDesc;
    // Stands 5 units from the box of the ball joint, so the two do not overlap.
    pulleyDesc.actor[0] = &addBody({5, 5, 0}, kUnitBox);
    using P = PhPulleyJoint;
    expectKept(*scene->createJoint(pulleyDesc)->as<P>(), {
                                                             {&P::setMotor, &P::getMotor, {1, 2, true}},
                                                             {&P::setFlags, &P::getFlags, PhPulleyFlag::kRigid},
                                                         });
}

TEST_F(PropertiesOf, AForceFieldWithItsKernelAndShape) {
    using K = PhForceFieldLinearKernel;
    K& kernel = *scene->createForceFieldLinearKernel({});
    // The vectors use a different number for each setting, from 1 to 7 with the torus radius in
    // between, so linear and quadratic falloff, for example, cannot be mixed up.
    expectKept(kernel, {
                           {&K::setName, &K::getName, kName},
                           {&K::setConstant, &K::getConstant, PhVec3(1)},
                           {&K::setPositionMultiplier, &K::getPositionMultiplier, kQuarterTurn},
                           {&K::setPositionTarget, &K::getPositionTarget, PhVec3(2)},
                           {&K::setVelocityMultiplier, &K::getVelocityMultiplier, PhMat33()},
                           {&K::setVelocityTarget, &K::getVelocityTarget, PhVec3(3)},
                           {&K::setTorusRadius, &K::getTorusRadius, 4},
                           {&K::setNoise, &K::getNoise, PhVec3(5)},
                           {&K::setFalloffLinear, &K::getFalloffLinear, PhVec3(6)},
                           {&K::setFalloffQuadratic, &K::getFalloffQuadratic, PhVec3(7)},
                       });

    using F = PhForceField;
    using enum PhForceFieldInteraction;
    // The field's descriptor takes the address of this one, so it must exist until the field has
    // been created.
    const PhCapsuleForceFieldShapeDesc extent;
    F& field = *scene->createForceField({.includeGroupShapes = {&extent}, .kernel = &kernel});
    // Each kind of interaction has its own row, and the values alternate, so neighbouring settings
    // that share storage would clash.
    expectKept(field, {
                          {&F::setName, &F::getName, kName},
                          {&F::setPose, &F::getPose, {kQuarterTurn, kAxisX}},
                          {&F::setCoordinates, &F::getCoordinates, PhForceFieldCoordinates::kToroidal},
                          {&F::setGroupsMask, &F::getGroupsMask, kMask},
                          {&F::setForceFieldVariety, &F::getForceFieldVariety, 3},
                          {&F::setFluidInteraction, &F::getFluidInteraction, kNone},
                          {&F::setClothInteraction, &F::getClothInteraction, kAcceleration},
                          {&F::setSoftBodyInteraction, &F::getSoftBodyInteraction, kNone},
                          {&F::setRigidBodyInteraction, &F::getRigidBodyInteraction, kForce},
                      });

    using S = PhCapsuleForceFieldShape;
    PhForceFieldShapeGroup& group = field.getIncludeShapeGroup();
    // The group hands out its shapes one after another and remembers where it is, so the walk has
    // to be reset before the first call.
    group.resetShapesIterator();
    S& shape = *group.getNextShape()->is<S>();
    // The field was created with a single shape, so the second call must find the end.
    EXPECT_EQ(group.getNextShape(), nullptr);
    // The links upward are checked as well: from the shape to its group, and from the shape to the
    // field.
    EXPECT_EQ(std::pair(&shape.getShapeGroup(), shape.getForceField()), std::pair(&group, &field));
    // The shape is turned the same way as the field but shifted along z instead of x, so its pose
    // cannot be that of the field.
    expectKept(shape, {
                          {&S::setName, &S::getName, kName},
                          {&S::setPose, &S::getPose, {kQuarterTurn, kAxisZ}},
                          {&S::setRadius, &S::getRadius, 2},
                          {&S::setHeight, &S::getHeight, 3},
                      });
}

TEST_F(PropertiesOf, AScene) {
    using S = PhScene;
    // A second listener, so that getting it back cannot be confused with the one that the fixture
    // passes to its own scene.
    Listener other;
    // Takes the place of the fixture's scene in this test. The first scene stays with the SDK and
    // goes when the SDK is released.
    scene = sdk.createScene({.flags = PhSceneFlag::kParallelStep});
    // The first five rows store the same object through five different interfaces, each of which
    // has its own getter.
    expectKept(*scene, {
                           {&S::setUserNotify, &S::getUserNotify, &other},
                           {&S::setUserContactModify, &S::getUserContactModify, &other},
                           {&S::setUserTriggerReport, &S::getUserTriggerReport, &other},
                           {&S::setUserContactReport, &S::getUserContactReport, &other},
                           {&S::setUserActorPairFiltering, &S::getUserActorPairFiltering, &other},
                           {&S::setSolverBatchSize, &S::getSolverBatchSize, 7},
                           {&S::setFilterBool, &S::getFilterBool, true},
                           {&S::setFilterConstant0, &S::getFilterConstant0, kMask},
                           {&S::setFilterConstant1, &S::getFilterConstant1, {{5, 6, 7, 8}}},
                       });

    using enum PhFilterOp;
    scene->setFilterOps(kOr, kXor, kNand);
    // The three operations are all different, so the check also covers their order.
    EXPECT_THAT(scene->getFilterOps(), testing::ElementsAre(kOr, kXor, kNand));
    scene->setGroupCollisionFlag(1, 2, false);
    // Asks with the groups in the opposite order, as the flag belongs to the pair and not to a
    // direction.
    EXPECT_FALSE(scene->getGroupCollisionFlag(2, 1));
    scene->setActorGroupPairFlags(3, 4, PhContactPairFlag::kEndTouch);
    EXPECT_EQ(scene->getActorGroupPairFlags(4, 3), PhContactPairFlag::kEndTouch);
    // Groups 3 and 4 must be stored as one pair, even though they are looked up both ways round.
    EXPECT_EQ(scene->getNbActorGroupPairs(), 1u);
    const uint16_t variety = scene->createForceFieldVariety();
    scene->setForceFieldScale(variety, scene->createForceFieldMaterial(), 0.5f);
    // The material just created is the highest, so the scale is found under the same two keys
    // without keeping the material's number.
    EXPECT_EQ(scene->getForceFieldScale(variety, scene->getHighestForceFieldMaterial()), 0.5f);
    // The scene still refers to the local listener, so it has to go before the test returns. The
    // fixture would release it only later, when that listener no longer exists.
    sdk.releaseScene(*scene);
}

}  // namespace
}  // namespace ph::test
