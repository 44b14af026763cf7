/*
 * Tests what a scene's actors do when they are created, described, moved, pushed and refused. The
 * fixture builds on PhysicsTest, whose scene already holds a ground plane as its first actor, and
 * adds bodies with chosen mass data or with a randomly turned mass frame. Many tests run a table
 * of cases: each case changes an actor, steps the scene where the change only takes effect in a
 * step, compares the result with a value worked out by hand, and releases the actor so that the
 * next case finds its place empty. Tests of refusals also compare the reported texts, and then
 * check that nothing in the scene has changed.
 */
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

class Actors : public PhysicsTest {
protected:
    // Density and total mass are two ways to say the same thing, so a caller gives one and leaves
    // the other at 0. The result is dereferenced at once, which means that descriptions expected
    // to fail must go to scene->createActor directly.
    PhActor& createWith(float density, float mass, std::vector<const PhShapeDesc*> shapes, PhActorFlags flags = {}) {
        const BodyDescriptor body{.mass = mass};
        return *scene->createActor({.body = &body, .density = density, .flags = flags, .shapes = shapes});
    }

    /// A body whose actor frame and mass frame are both askew.
    PhActor& addLopsided() {
        // The three moments differ from each other and from the mass, so a test notices when axes
        // are swapped or when the actor frame is used in place of the mass frame. Without gravity,
        // only what the test itself does adds momentum.
        PhActor& actor =
            addBody({}, kUnitBox, {.massLocalPose = random.pose(), .massSpaceInertia = {1, 2, 3}, .mass = 4});
        actor.setGlobalPose({random.rotation(), {3, 50, -2}});
        actor.raiseBodyFlag(PhBodyFlag::kDisableGravity);
        return actor;
    }

    RandomGeometry random;
};

TEST_F(Actors, MassComesFromTheShapesAndTheDensityOrTheTotal) {
    const PhBoxShapeDesc cube(PhVec3(1));
    const PhBoxShapeDesc sheet({1, 0, 2});
    const PhSphereShapeDesc ball(1);
    const PhCapsuleShapeDesc capsule(1, 2);
    const auto trigger = asTrigger(ball);
    // Box dimensions are half extents: the cube measures 2 x 2 x 2, so density 1 gives mass 8 and
    // moments 8 / 3 * (1 + 1) = 16 / 3. The flat sheet has mass 16 = 2 * 2 * 4, as if its zero
    // half extent were 1, while its moments do use the zero. The capsule counts as a cylinder of
    // its full length 2 + 2 * 1 = 4: mass 4 pi, and 19 / 12 = (3 + 16) / 12 of that across its
    // axis.
    const struct {
        const PhShapeDesc* shape;
        float density, totalMass, mass;
        PhVec3 moments;
    } cases[] = {
        {&cube, 1, 0, 8, PhVec3(16.0f / 3)},
        {&cube, 0, 4, 4, PhVec3(8.0f / 3)},
        {&sheet, 1, 0, 16, PhVec3(4, 5, 1) * 16 / 3},
        {&ball, 2, 0, 8.3775806f, PhVec3(3.3510322f)},
        {&capsule, 1, 0, 4 * kPi, PhVec3(19.0f / 12, 0.5f, 19.0f / 12) * 4 * kPi},
    };
    for (const auto& [shape, density, totalMass, mass, moments] : cases) {
        // The trigger comes first in the list, so the expected numbers only hold if triggers add
        // neither mass nor inertia, wherever they stand.
        const PhActor& actor = createWith(density, totalMass, {&trigger, shape});
        EXPECT_FLOAT_EQ(actor.getMass(), mass);
        EXPECT_THAT(actor.getGlobalInertiaTensorVal(), IsNear(PhMat33::fromDiagonal(moments)));
    }
}

// Two halves that are 2 long and sit at -1 and +1 on x make one box of 4 x 1 x 3, whose inertia
// has a simple formula. The random pose makes the sum go through rotated and shifted tensors.
TEST_F(Actors, ACompoundHasTheInertiaOfTheBoxThatItsHalvesMakeUp) {
    const PhMat34 pose = random.pose();
    PhBoxShapeDesc left({1, 0.5f, 1.5f});
    PhBoxShapeDesc right = left;
    left.localPose = pose * PhMat34{.t = -kAxisX};
    right.localPose = pose * PhMat34{.t = kAxisX};
    // Both halves must weigh 12, or the common centre would leave pose.t. The left gets there by
    // its density, 2 * (2 * 1 * 3), the right by its own mass, which outweighs the density of 1
    // given for the actor.
    left.density = 2;
    right.mass = 12;
    // The solid box formula m / 12 * (b² + c²) with edges 4, 1 and 3 and mass 24, turned into the
    // actor's frame.
    const PhMat33 aboutCenter = rotateDiagonalTensor(pose.M, PhVec3(1 + 9, 16 + 9, 16 + 1) * 24 / 12);

    const PhActor& centred = createWith(1, 0, {&left, &right});
    EXPECT_FLOAT_EQ(centred.getMass(), 24);
    EXPECT_THAT(centred.getCMassLocalPosition(), IsNear(pose.t));
    EXPECT_THAT(centred.getGlobalInertiaTensorVal(), IsNear(aboutCenter, 0.01f));

    // With this flag the mass frame stays at the actor's origin instead of going to the centre of
    // the shapes.
    const PhActor& kept = createWith(1, 0, {&left, &right}, PhActorFlag::kKeepMassFrame);
    // This is the parallel axis theorem as a matrix: the squared cross product matrix of t is t tᵀ
    // - |t|² I, so a factor of -24 gives the positive shift for a mass of 24.
    const PhMat33 shift = PhMat33::crossProduct(pose.t) * PhMat33::crossProduct(pose.t) * -24.0f;
    EXPECT_EQ(kept.getCMassLocalPosition(), PhVec3());
    EXPECT_THAT(kept.getGlobalInertiaTensorVal(), IsNear(aboutCenter + shift, 0.01f));
}

// Seen from the actor's origin, the grain's moment about x is about 20² + 10² = 500, and its own
// is 0.4e-10 for the smaller radius. A float near 500 cannot hold such a difference, so the
// inertia must not be summed about the origin and shifted back afterwards.
TEST_F(Actors, ASmallShapeFarFromTheActorsOriginKeepsItsInertia) {
    for (const float radius : {0.01f, 1e-5f}) {
        PhSphereShapeDesc grain(radius);
        grain.localPose.t = {30, 20, 10};
        const PhActor& actor = createWith(0, 1, {&grain});
        EXPECT_EQ(actor.getCMassLocalPosition(), grain.localPose.t);
        EXPECT_THAT(actor.getMassSpaceInertiaTensorVal() / square(radius), IsNear(PhVec3(0.4f)));
    }
}

TEST_F(Actors, TheStepObeysWhatWasSetAfterCreation) {
    scene->setGravity({});
    // The impulse has a torque of 1 about z, and the moment there is 1, so the untouched body
    // spins at 1. Moving the mass centre to -x doubles the arm and so the spin. A quarter turn of
    // the mass frame about x brings the moment 2 onto z, hence 1 / 2; one about y brings the
    // moment 4 there, and with the doubled arm that is 2 / 4.
    const struct {
        std::function<void(PhActor&)> change;
        float spin;  ///< About z, after a unit impulse along y at one unit along x.
    } cases[] = {
        {[](PhActor&) {}, 1},
        {[](PhActor& a) { a.setMaxAngularVelocity(0.25f); }, 0.25f},
        {[](PhActor& a) { a.setMassSpaceInertiaTensor({1, 1, 5}); }, 0.2f},
        {[](PhActor& a) { a.setCMassOffsetLocalPosition(-kAxisX); }, 2},
        {[](PhActor& a) { a.setCMassOffsetLocalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisX, kPi / 2))); }, 0.5f},
        {[](PhActor& a) { a.setCMassOffsetLocalPose({PhMat33(PhQuat::fromAxisAngle(kAxisY, kPi / 2)), -kAxisX}); },
         0.5f},
    };
    for (const auto& [change, spin] : cases) {
        PhActor& actor = addBody({0, 50, 0}, kUnitBall, {.massSpaceInertia = {4, 2, 1}});
        // The change comes after creation and before the impulse, so a value that was cached when
        // the body was made would show up as the spin of the first case.
        change(actor);
        actor.addForceAtLocalPos(kAxisY, kAxisX, PhForceMode::kImpulse);
        run(1);
        EXPECT_THAT(actor.getAngularVelocity(), IsNear(kAxisZ * spin)) << &change - &cases[0].change;
        scene->releaseActor(actor);
    }
}

// Resizing a shape leaves the mass alone until updateMassFromShapes is called. The box then has
// half extents of 1 and a volume of 8, so a density of 2 gives 16.
TEST_F(Actors, TheMassFollowsTheShapesOnlyOnRequest) {
    PhActor& actor = createWith(1, 0, {&kUnitBox});
    PhShape& shape = *actor.getShapes()[0];
    shape.is<PhBoxShape>()->setDimensions(PhVec3(1));
    EXPECT_FLOAT_EQ(actor.getMass(), 1);
    EXPECT_TRUE(actor.updateMassFromShapes(2, 0));
    EXPECT_FLOAT_EQ(actor.getMass(), 16);

    // With its only shape a trigger there is no volume to weigh, so the call returns false and
    // reports why.
    shape.setFlag(PhShapeFlag::kTrigger, true);
    EXPECT_FALSE(actor.updateMassFromShapes(1, 0));
    expectReport(
        "Actor::updateMassFromShapes: Can't compute mass from shapes: must have at least one non-trigger shape!");

    // A dynamic actor may lose its last shape. A given total mass is then still accepted, and the
    // moments fall back to 1 each, as there is no shape to derive them from. The reference to the
    // shape must not be used from here on.
    actor.releaseShape(shape);
    EXPECT_TRUE(actor.updateMassFromShapes(0, 10));
    EXPECT_FLOAT_EQ(actor.getMass(), 10);
    EXPECT_EQ(actor.getMassSpaceInertiaTensorVal(), PhVec3(1));
}

// The setters with Offset in their name shift the mass frame inside the actor and leave the actor
// where it is; those without it carry the actor along and keep the local mass pose. Each half of
// the test checks the part that must stay with exact equality.
TEST_F(Actors, TheMassFrameMovesEitherWithinTheActorOrWithIt) {
    PhActor& actor = addLopsided();
    const PhMat34 before = actor.getGlobalPose();
    const PhMat34 target = random.pose();
    const auto expectMassFrameAt = [&actor](const PhMat34& pose) {
        EXPECT_THAT(actor.getCMassGlobalPosition(), IsNear(pose.t));
        EXPECT_THAT(actor.getCMassGlobalOrientation(), IsNear(pose.M));
    };
    actor.setCMassOffsetGlobalPosition(target.t);
    actor.setCMassOffsetGlobalOrientation(target.M);
    expectMassFrameAt(target);
    EXPECT_EQ(actor.getGlobalPose(), before);

    const PhMat34 local = actor.getCMassLocalPose();
    actor.setCMassGlobalPosition(before.t);
    actor.setCMassGlobalOrientation(before.M);
    expectMassFrameAt(before);
    EXPECT_EQ(actor.getCMassLocalPose(), local);

    actor.setCMassGlobalPose(target);
    expectMassFrameAt(target);
    EXPECT_EQ(actor.getCMassLocalPose(), local);
    // The whole pose is set in one call this time, so the actor's pose is taken anew: the call
    // before has just moved the actor.
    const PhMat34 actorPose = actor.getGlobalPose();
    actor.setCMassOffsetGlobalPose(before);
    expectMassFrameAt(before);
    EXPECT_THAT(actor.getGlobalPosition(), IsNear(actorPose.t));
    EXPECT_THAT(actorPose.M * actor.getCMassLocalOrientation(), IsNear(before.M));
    // The inverse tensor is read separately from the tensor, so their product shows whether both
    // followed the changes of the frame.
    EXPECT_THAT(actor.getGlobalInertiaTensorInverseVal() * actor.getGlobalInertiaTensorVal(), IsNear(PhMat33()));
}

TEST_F(Actors, AKinematicTurnKeepsThePositionAndAMoveOfTheSameStep) {
    const PhQuat turn = PhQuat::fromAxisAngle(kAxisY, 0.5f);
    PhActor& paddle = addKinematic({0, 5, 0}, kUnitBox);
    paddle.moveGlobalOrientationQuat(turn);
    run(1);
    EXPECT_THAT(paddle.getGlobalPosition(), IsNear({0, 5, 0}));
    EXPECT_THAT(paddle.getGlobalOrientation(), IsNear(PhMat33(turn)));

    // Two partial moves before one step must add up to one target. If the turn started from the
    // current pose instead of the pending one, it would throw away the move to x = 1.
    paddle.moveGlobalPosition({1, 5, 0});
    paddle.moveGlobalOrientation({});
    run(1);
    EXPECT_THAT(paddle.getGlobalPosition(), IsNear({1, 5, 0}));
    EXPECT_THAT(paddle.getGlobalOrientation(), IsNear(PhMat33()));
}

TEST_F(Actors, MomentumAndEnergyDoNotDependOnHowTheBodyIsTurned) {
    PhActor& actor = addLopsided();
    // Column 2 of the mass frame is the axis with the moment 3, so an angular momentum of 6 along
    // it gives a spin of 2 without any wobble. The linear momentum of 8 on a mass of 4 also gives
    // 2, and the energy is (16 + 12) / 2 = 14.
    const PhVec3 heaviestAxis = actor.getCMassGlobalOrientation().column(2);
    actor.setLinearMomentum({8, 0, 0});
    actor.setAngularMomentum(heaviestAxis * 6);
    EXPECT_THAT(actor.getAngularVelocity(), IsNear(heaviestAxis * 2));
    EXPECT_NEAR(actor.computeKineticEnergy(), (4 * 2 * 2 + 3 * 2 * 2) / 2.0f, 1e-4f);
    // The local point is meant in the mass frame, not in the actor's frame; the two differ here,
    // so the wrong one would give another velocity.
    EXPECT_THAT(actor.getLocalPointVelocity(kAxisX),
                IsNear(actor.getPointVelocity(actor.getCMassGlobalPose().transform(kAxisX))));
}

TEST_F(Actors, AnImpulseGivesTheSameMomentumInWhicheverFrameItIsNamed) {
    const PhVec3 impulse(1, -2, 0.5f);
    const PhVec3 point(0.3f, 0.2f, -0.4f);
    constexpr PhForceMode kMode = PhForceMode::kImpulse;
    for (int way = 0; way < 5; ++way) {
        PhActor& actor = addLopsided();
        const PhMat34 pose = actor.getGlobalPose();
        // The arm runs from the mass centre, not from the actor's origin, to the point where the
        // impulse acts. Both factors are in world coordinates.
        const PhVec3 torque = cross(pose.transform(point) - actor.getCMassGlobalPosition(), pose.rotate(impulse));
        switch (way) {
            case 0: actor.addLocalForceAtLocalPos(impulse, point, kMode); break;
            case 1: actor.addLocalForceAtPos(impulse, pose.transform(point), kMode); break;
            case 2: actor.addForceAtLocalPos(pose.rotate(impulse), point, kMode); break;
            case 3: actor.addForceAtPos(pose.rotate(impulse), pose.transform(point), kMode); break;
            // A local force without a point acts on the mass centre and gives no spin, so the
            // torque is added by hand, turned back into the actor's frame.
            default: actor.addLocalForce(impulse, kMode); actor.addLocalTorque(pose.inverseRotate(torque), kMode);
        }
        // The step is so short that the body hardly turns before its momentum is read.
        run(1, 1e-5f);
        EXPECT_THAT(actor.getLinearMomentumVal(), IsNear(pose.rotate(impulse))) << way;
        EXPECT_THAT(actor.getAngularMomentumVal(), IsNear(torque, 1e-3f)) << way;
        scene->releaseActor(actor);
    }
}

TEST_F(Actors, OnlyARealDisturbanceWakesASleeper) {
    // The pairs lie on either side of each rule: a speed of 0.1 is too slow to wake the body and
    // 0.2 is enough, a force wakes unless its last argument forbids it, and setting the pose that
    // the actor already has counts as no change.
    const struct {
        std::function<void(PhActor&)> change;
        bool wakes;
    } cases[] = {
        {[](PhActor& a) { a.setLinearVelocity({0.1f, 0, 0}); }, false},
        {[](PhActor& a) { a.setLinearVelocity({0.2f, 0, 0}); }, true},
        {[](PhActor& a) { a.addForce(kAxisX, PhForceMode::kForce, false); }, false},
        {[](PhActor& a) { a.addTorque(kAxisX); }, true},
        {[](PhActor& a) { a.setGlobalPose(a.getGlobalPose()); }, false},
        {[](PhActor& a) { a.setGlobalPosition({0, 9, 0}); }, true},
        {[](PhActor& a) { a.setMass(3); }, false},
    };
    for (const auto& [change, wakes] : cases) {
        PhActor& actor = addBody({0, 5, 0}, kUnitBall);
        actor.putToSleep();
        actor.setLinearVelocity({5, 0, 0});
        EXPECT_TRUE(actor.isSleeping()) << "a request for sleep outweighs changes in the same step";
        // This step ends the time in which the request for sleep wins. Without it the change below
        // would be ignored as well.
        run(1);
        change(actor);
        EXPECT_EQ(actor.isSleeping(), !wakes) << &change - &cases[0].change;
        scene->releaseActor(actor);
    }
}

TEST_F(Actors, ShapesKeepTheirPlaceInAnActorOfEitherKind) {
    // Both actors exist from the start, but the one that waits stays at x = 10, out of the way of
    // the ray, which is cast at x = 0.
    for (PhActor* actor : {&addStatic({10, 0, 0}, kUnitBox), &addBody({10, 0, 0}, kUnitBox)}) {
        PhShape& shape = *actor->getShapes()[0];
        // The shape is placed in the world, and the actor has to turn that into a local pose: 11 -
        // 10 leaves one unit along x.
        shape.setGlobalPosition({11, 0, 0});
        EXPECT_EQ(shape.getLocalPosition(), kAxisX);

        // The quarter turn about z takes the local x to y, so the shape ends one above the actor
        // at y = 21. Its top is at 21.5, and the ray from 30 meets it after 8.5. No step runs in
        // between, so the ray must already see the moved shape.
        actor->setGlobalPose({PhMat33(PhQuat::fromAxisAngle(kAxisZ, kPi / 2)), {0, 20, 0}});
        if (!actor->isDynamic()) expectReport("Static actor moved", PhErrorCode::kWarning);
        EXPECT_THAT(shape.is<PhBoxShape>()->getWorldOBB().center, IsNear({0, 21, 0}));

        PhRaycastHit hit;
        EXPECT_EQ(scene->raycastClosestShape({{0, 30, 0}, -kAxisY}, hit), &shape);
        EXPECT_NEAR(hit.distance, 8.5f, 1e-4f);
        scene->releaseActor(*actor);
    }
}

TEST_F(Actors, DescriptionsSurviveASaveAndLoad) {
    PhCapsuleShapeDesc capsule(0.25f, 2);
    capsule.localPose.t = kAxisZ;
    capsule.shapeFlags |= PhShapeFlag::kDisableSceneQueries;
    capsule.group = 7;
    capsule.name = "limb";
    const BodyDescriptor body{.mass = 3, .angularDamping = 0.5f, .sleepLinearVelocity = 2, .solverIterationCount = 9};
    const PhActor& first = *scene->createActor({.body = &body, .group = 300, .name = "doll", .shapes = {&capsule}});

    // The caller owns the storage: the actor's description only points to the body and the shape,
    // so each of the three is filled by its own call, and the first two must live until the copy
    // is created.
    PhCapsuleShapeDesc savedShape;
    BodyDescriptor savedBody;
    PhActorDesc saved{.body = &savedBody, .shapes = {&savedShape}};
    first.getShapes()[0]->is<PhCapsuleShape>()->saveToDesc(savedShape);
    first.saveBodyToDesc(savedBody);
    first.saveToDesc(saved);

    const PhActor& copy = *scene->createActor(saved);
    const PhShape& shape = *copy.getShapes()[0];
    EXPECT_STREQ(copy.getName(), "doll");
    EXPECT_EQ(copy.getGroup(), 300);
    EXPECT_EQ(copy.getSolverIterationCount(), 9u);
    EXPECT_EQ(copy.getSleepLinearVelocity(), 2);
    EXPECT_THAT(copy.getGlobalInertiaTensorVal(), IsNear(first.getGlobalInertiaTensorVal()));
    EXPECT_STREQ(shape.getName(), "limb");
    EXPECT_EQ(shape.getGroup(), 7);
    // The height of 2 is that of the segment without the caps, so its upper end is 1 above the
    // centre, which lies at z = 1.
    EXPECT_EQ(shape.is<PhCapsuleShape>()->getWorldCapsule().segment.p1, PhVec3(0, 1, 1));
    EXPECT_TRUE(shape.getFlag(PhShapeFlag::kDisableSceneQueries).any());
    EXPECT_EQ(shape.is<PhBoxShape>(), nullptr);
}

TEST_F(Actors, APlaneLiesWhereItsEquationSays) {
    // The scene's own ground is its first actor. Raising its plane to y = 2 must also raise the
    // height at which the ball comes to rest.
    PhPlaneShape& plane = *scene->getActors()[0]->getShapes()[0]->is<PhPlaneShape>();
    plane.setPlane(kAxisY, 2);
    EXPECT_EQ(plane.getPlane().d, 2);
    const PhActor& ball = addBody({0, 4, 0}, kUnitBall);
    run(100);
    EXPECT_NEAR(ball.getGlobalPosition().y, 2 + kRestHeight, 1e-3f);
}

TEST_F(Actors, InvalidDescriptionsCreateNothing) {
    // Returns the changed description by value. The table below stores pointers to these copies,
    // so they are kept in named variables that live as long as the table.
    const auto changed = [](auto change) {
        PhSphereShapeDesc desc;
        change(desc);
        return desc;
    };
    const auto badGroup = changed([](PhShapeDesc& d) { d.group = 32; });
    const auto badSkin = changed([](PhShapeDesc& d) { d.skinWidth = -0.5f; });
    const auto badPose = changed([](PhShapeDesc& d) { d.localPose.t.x = NAN; });
    const auto trigger = asTrigger(kUnitBall);
    const PhSphereShapeDesc point(0);
    const PhBoxShapeDesc insideOut({1, -1, 1});
    const BodyDescriptor massless;
    const BodyDescriptor heavy{.mass = 1};
    const BodyDescriptor infinite{.mass = INFINITY};
    const BodyDescriptor lost{.mass = 1, .linearVelocity = {NAN, 0, 0}};
    const BodyDescriptor spun{.mass = 1, .angularVelocity = {0, INFINITY, 0}};
    const BodyDescriptor shapeless{.massSpaceInertia = {1, NAN, 1}, .mass = 1};
    const BodyDescriptor unsolved{.mass = 1, .solverIterationCount = 256};

    // Each entry breaks one rule, and the second member names the field that the report must
    // blame. An actor without a body may not have a dominance group, exactly one of mass and
    // density must be given, and the bad sphere stands second to show that the check does not stop
    // at the first shape.
    const std::pair<PhActorDesc, const char*> invalid[] = {
        {{}, "PhActorDesc::shapes"},
        {{.shapes = {nullptr}}, "PhActorDesc::shapes"},
        {{.shapes = {&badGroup}}, "PhShapeDesc::group"},
        {{.shapes = {&badSkin}}, "PhShapeDesc::skinWidth"},
        {{.shapes = {&badPose}}, "PhShapeDesc::localPose"},
        {{.shapes = {&kUnitBox, &point}}, "PhSphereShapeDesc::radius"},
        {{.shapes = {&insideOut}}, "PhBoxShapeDesc::dimensions"},
        {{.dominanceGroup = 1, .shapes = {&kUnitBox}}, "PhActorDesc::dominanceGroup"},
        {{.body = &heavy, .dominanceGroup = 32, .shapes = {&kUnitBox}}, "PhActorDesc::dominanceGroup"},
        {{.body = &massless, .shapes = {&kUnitBox}}, "BodyDescriptor::mass"},
        {{.body = &infinite, .shapes = {&kUnitBox}}, "BodyDescriptor::mass"},
        {{.body = &massless, .density = INFINITY, .shapes = {&kUnitBox}}, "PhActorDesc::density"},
        {{.body = &heavy, .density = 1, .shapes = {&kUnitBox}}, "PhActorDesc::density"},
        {{.body = &massless, .density = 1, .shapes = {&trigger}}, "PhActorDesc::density"},
        {{.body = &heavy, .shapes = {&trigger}}, "BodyDescriptor::massSpaceInertia"},
        {{.body = &lost, .shapes = {&kUnitBox}}, "BodyDescriptor::linearVelocity"},
        {{.body = &spun, .shapes = {&kUnitBox}}, "BodyDescriptor::angularVelocity"},
        {{.body = &shapeless, .shapes = {&kUnitBox}}, "BodyDescriptor::massSpaceInertia"},
        {{.body = &unsolved, .shapes = {&kUnitBox}}, "BodyDescriptor::solverIterationCount"},
    };
    for (const auto& [desc, field] : invalid) {
        EXPECT_EQ(scene->createActor(desc), nullptr);
        expectFault("Supplied PhActorDesc is not valid. createActor returns NULL.", field);
    }

    // This description passes the validity check and fails later, when the inertia of an endless
    // plane is needed. That is why there are two reports, the cause and then the failure, and why
    // the shape count is compared: only the ground's shape may be left.
    const PhPlaneShapeDesc plane;
    EXPECT_EQ(scene->createActor({.body = &heavy, .shapes = {&kUnitBox, &plane}}), nullptr);
    const std::vector<Report> reports = log.take();
    ASSERT_EQ(reports.size(), 2u);
    EXPECT_THAT(reports[0].message, testing::StartsWith("Actor::loadFromDescInternal: Compute mesh inertia tensor"));
    EXPECT_EQ(reports[1].message, "Actor Initialisation failed: returned NULL.");
    EXPECT_EQ(scene->getTotalNbShapes(), 1u);
}

TEST_F(Actors, OnlyAStaticCompoundFromAPlainListIsWarnedOf) {
    // These two creations must stay silent, one because the actor has a body and the other because
    // of its type. Only the third one may cause the report that is expected at the end.
    createWith(1, 0, {&kUnitBox, &kUnitBall});
    scene->createActor({.type = PhActorDescType::kQuietShapeList, .shapes = {&kUnitBox, &kUnitBall}});
    EXPECT_NE(scene->createActor({.shapes = {&kUnitBox, &kUnitBall}}), nullptr);
    expectReport("Creating static compound shape - performance warning", PhErrorCode::kWarning);
}

TEST_F(Actors, ADescriptionThatIsSetToItsDefaultsKeepsItsKind) {
    PhCapsuleShapeDesc capsule(2, 3);
    capsule.density = 5;
    // The reset goes through the base class, yet it must also reach the capsule's own radius and
    // leave the type alone.
    PhShapeDesc& any = capsule;
    any.setToDefault();
    EXPECT_EQ(std::tuple(any.getType(), capsule.radius, any.density), std::tuple(PhShapeType::kCapsule, 1, 1));
}

TEST_F(Actors, RefusalsNameTheCallAndChangeNothing) {
    PhActor& wall = addStatic({}, kUnitBox);
    PhActor& door = addKinematic({}, kUnitBox);
    PhActor& ball = addBody({}, kUnitBall);
    // Each call runs on an actor of the wrong kind or with a value just past its limit, such as
    // 256 iterations or group 32. The texts are compared, so rewording a message means changing it
    // here too.
    expectRefusals({
        {[&] { wall.getLinearVelocity(); }, "Actor::getLinearVelocity: Actor must be dynamic!"},
        {[&] { wall.setSleepLinearVelocity(1); }, "Actor::setSleepLinearVelocity: Actor must be dynamic!"},
        {[&] { wall.getCMassGlobalPose(); }, "Actor::getCMassGlobalPose: Cannot be called on a static actor!"},
        {[&] { door.addLocalTorque(kAxisX); }, "Actor::addLocalTorque: Actor must be (non-kinematic) dynamic!"},
        {[&] { ball.moveGlobalPosition(kAxisX); }, "Actor::moveGlobalPosition: Actor must be kinematic!"},
        {[&] { ball.setMass(0); }, "Body::setMass: mass is 0.000000, should be positive!"},
        {[&] { ball.setMass(INFINITY); }, "Body::setMass: mass must be finite!"},
        {[&] { ball.updateMassFromShapes(0, INFINITY); },
         "Actor::updateMassFromShapes: density and total mass must be finite!"},
        {[&] { ball.setLinearDamping(-1); }, "Actor::setLinearDamping: The linear damping must be nonnegative!"},
        {[&] { ball.setSolverIterationCount(256); },
         "Actor::setSolverIterationCount: Iteration count must be no greater than 255!"},
        {[&] { ball.setDominanceGroup(32); }, "Actor::setDominanceGroup: invalid params! Group must be <= 31!"},
        {[&] { ball.updateMassFromShapes(1, 1); },
         "Actor::updateMassFromShapes: density and total mass may not both be nonzero!"},
        {[&] { ball.createShape(PhCapsuleShapeDesc(1, 0)); },
         "Actor::createShape: desc.isValid() fails! PhCapsuleShapeDesc::height must be positive."},
        {[&] { ball.getShapes()[0]->setGroup(32); }, "group ID must be < 32!"},
        {[&] { ball.getShapes()[0]->is<PhSphereShape>()->setRadius(0); },
         "SphereShape::setRadius: radius should be positive!"},
        {[&] { ball.releaseShape(*door.getShapes()[0]); }, "Actor::releaseShape: shape not found!"},
        {[&] { wall.releaseShape(*wall.getShapes()[0]); },
         "Actor::releaseShape: Can't release shape: A static actor can't be left with no shapes!"},
    });
    // After the refusals the ball still has its old values, and the scene the four shapes of the
    // ground, the wall, the door and the ball.
    EXPECT_EQ(ball.getMass(), 1);
    EXPECT_EQ(ball.getSolverIterationCount(), 4u);
    EXPECT_EQ(scene->getTotalNbShapes(), 4u);
}

TEST_F(Actors, NoNumberThatIsNoneGetsIntoTheWorld) {
    // Only y is bad, so a check that looked at x alone would let it pass.
    const PhVec3 bad(0, NAN, 0);
    PhActor& wall = addStatic({}, kUnitBox);
    PhActor& door = addKinematic({2, 0, 0}, kUnitBox);
    PhActor& ball = addBody({4, 0, 0}, kUnitBall);
    expectRefusals({
        {[&] { ball.setCMassGlobalPosition(bad); }, "Actor::setCMassGlobalPosition: All numbers must be finite!"},
        {[&] { wall.setGlobalPosition(bad); }, "Actor::setGlobalPosition: All numbers must be finite!"},
        {[&] { ball.setGlobalPose({{}, bad}); }, "Actor::setGlobalPose: All numbers must be finite!"},
        {[&] { ball.setGlobalOrientationQuat({bad, 1}); },
         "Actor::setGlobalOrientationQuat: All numbers must be finite!"},
        {[&] { door.moveGlobalPosition(bad); }, "Actor::moveGlobalPosition: All numbers must be finite!"},
        {[&] { ball.setLinearVelocity(bad); }, "Actor::setLinearVelocity: All numbers must be finite!"},
        {[&] { ball.setAngularMomentum(bad); }, "Actor::setAngularMomentum: All numbers must be finite!"},
        {[&] { ball.addTorque(bad); }, "Actor::addTorque: All numbers must be finite!"},
        {[&] { ball.addForceAtPos(kAxisX, bad); }, "Actor::addForceAtPos: All numbers must be finite!"},
    });
    // A number that had slipped in would spread through the poses during these steps.
    run(5);
    for (const PhActor* actor : {&wall, &door, &ball}) EXPECT_TRUE(actor->getGlobalPose().isFinite());
}

TEST_F(Actors, AKinematicOneArrivesAtAWholePoseInOneStep) {
    PhActor& lift = addKinematic({0, 5, 0}, kUnitBox);
    // The columns say where the axes go: x to y, and y to -x, which is a quarter turn about z.
    lift.moveGlobalPose({PhMat33::fromColumns(kAxisY, -kAxisX, kAxisZ), {1, 6, 0}});
    // A move only sets a target; the pose changes in the next step.
    EXPECT_EQ(lift.getGlobalPosition(), PhVec3(0, 5, 0));
    run(1);
    EXPECT_THAT(lift.getGlobalPosition(), IsNear({1, 6, 0}));
    EXPECT_THAT(lift.getGlobalPose().rotate(kAxisX), IsNear(kAxisY));
}

}  // namespace
}  // namespace ph::test
