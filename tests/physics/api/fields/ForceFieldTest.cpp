// What fields do to bodies, and how they come and go.

#include "tests/physics/api/fields/FieldTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using ForceFields = FieldTest;

constexpr PhForceFieldLinearKernelDesc kWind{.constant = {6, 0, 0}};
constexpr auto kExclude = PhForceFieldShapeGroupFlag::kExcludeGroup;

TEST_F(ForceFields, PushByForceByAccelerationOrByVolume) {
    using enum PhForceFieldInteraction;
    const PhForceFieldFlags perVolume = PhForceFieldFlag::kRigidBodyVolumeScaling;
    const BodyDescriptor massless;
    const PhBoxShapeDesc plank({0.5f, 0.5f, 1.5f});
    const PhActor& dense = *scene->createActor({.body = &massless, .density = 2, .shapes = {&plank}});
    const PhActor& weighed = addBody({0, 5, 0}, plank, {.mass = 4, .wakeUpCounter = 0});
    PhForceField& field = addField(kWind);

    // The plank's half extents give a volume of 3, so density 2 makes the first body weigh 6; the
    // second has mass 4. A plain force of 6 gives 6 / 6 = 1 and 6 / 4 = 1.5. With volume scaling
    // the first gets 6 * 3 / 6 = 3, but the second gets 6, as if its volume were 4; the plank's
    // own would give 4.5. An acceleration depends on neither mass nor volume.
    const std::tuple<PhForceFieldInteraction, PhForceFieldFlags, float, float> cases[] = {
        {kForce, {}, 1, 1.5f}, {kForce, perVolume, 3, 6}, {kAcceleration, perVolume, 6, 6}, {kNone, {}, 0, 0}};
    for (const auto& [interaction, flags, ofDense, ofWeighed] : cases) {
        field.setRigidBodyInteraction(interaction);
        field.setFlags(flags);
        EXPECT_THAT(accelerationOf(dense), IsNear(kAxisX * ofDense, 1e-3f));
        EXPECT_THAT(accelerationOf(weighed), IsNear(kAxisX * ofWeighed, 1e-3f));
    }
}

TEST_F(ForceFields, ASpringNeitherFeedsNorBrakesWhatSwingsInItEvenOnAFastCarrier) {
    // With fixed steps of 1/60 s, a frame of 1/30 s takes two substeps and one of 1/144 s often
    // takes none, so substeps and calls do not line up.
    for (const auto& [method, frame] : {std::pair{PhTimeStepMethod::kVariable, kDt},
                                        {PhTimeStepMethod::kFixed, 1.0f / 30},
                                        {PhTimeStepMethod::kFixed, 1.0f / 144}}) {
        scene = sdk.createScene(describeSpace());
        scene->setTiming(1.0f / 60, 8, method);
        PhActor& carrier = addBody({0, 5, 0}, kUnitBall, {.linearVelocity = {0, 0, 60}});
        // The pose is relative to the carrier at y = 5, so the spring's centre starts at the
        // origin, 3 away from the body. At 60 units a second, a centre one step of 1/60 s out of
        // date would sit a whole unit off in z, and a field left behind would lose the body from
        // its radius of 50 within a second.
        addField({.positionMultiplier = PhMat33::fromDiagonal(PhVec3(8))}, PhSphereForceFieldShapeDesc(50),
                 {.pose = {.t = {0, -5, 0}}, .actor = &carrier});
        const PhActor& body = addBody({3, 0, 0}, kUnitBall, {.mass = 2, .linearVelocity = {0, 0, 60}});
        const int second = static_cast<int>(1 / frame);
        run(30 * second, frame);
        float farthest = 0;
        // The thirty seconds before give any gain or loss of energy time to build up. Even if the
        // 8 acts as a force on mass 2, a swing takes 2 * pi / sqrt(8 / 2), about 3.14 s, so four
        // seconds hold a whole one and its peak.
        for (int i = 0; i < 4 * second; ++i) {
            run(1, frame);
            farthest = std::max(farthest, body.getGlobalPosition().x);
        }
        EXPECT_NEAR(farthest, 3, 0.1f) << frame;
        EXPECT_NEAR(body.getGlobalPosition().z, carrier.getGlobalPosition().z, 0.1f) << frame;
    }
}

TEST_F(ForceFields, AWindCarriesABodyToItsOwnSpeedAndNoFaster) {
    constexpr float kGrip = 2, kSpeed = 4;
    addField({.velocityMultiplier = PhMat33::fromDiagonal(PhVec3(kGrip)), .velocityTarget = {kSpeed, 0, 0}});
    const PhActor& leaf = addBody({}, kUnitBall, {.linearVelocity = {0, 0, 3}});
    for (int second = 1; second <= 4; ++second) {
        run(static_cast<int>(std::round(1 / kDt)));
        // The push is 2 * (target - velocity), so the gap to the target shrinks as exp(-2t) on
        // each axis. After one second 0.135 of it is left, which makes x about 4 * 0.865 = 3.46
        // and z about 3 * 0.135 = 0.41.
        const float left = std::exp(-kGrip * static_cast<float>(second));
        EXPECT_THAT(leaf.getLinearVelocity(), IsNear({kSpeed * (1 - left), 0, 3 * left}, 0.05f)) << second;
    }
}

TEST_F(ForceFields, GatherNoForceInWhatIsPutToSleep) {
    addField(kWind);
    PhActor& body = addBody({}, kUnitBall);
    run(2);
    body.putToSleep();
    float speed = 0;
    for (int step = 0; step < 20; ++step) {
        run(1);
        // exchange stores the new speed and hands back the previous one. Pushes gathered during
        // sleep and paid out on waking would make one step gain more than the 6 * kDt that a
        // single step allows.
        const float before = std::exchange(speed, body.getLinearVelocity().x);
        EXPECT_LT(speed - before, kWind.constant.x * kDt * 1.01f) << step;
    }
    // Without this, a body that never woke again would pass the loop.
    EXPECT_GT(speed, 1);
}

TEST_F(ForceFields, ActOnceWhereGroupsOverlapAndNotWhereOneShelters) {
    PhActor& body = addBody({}, kUnitBall);
    // A second shape, so that a push counted per shape would come to 12 instead of 6.
    body.createShape(kUnitBox);
    PhForceFieldShapeGroup& shelter = *scene->createForceFieldShapeGroup({.flags = kExclude});
    PhForceField& field = addField(kWind, PhSphereForceFieldShapeDesc(5), {.shapeGroups = {&shelter}});
    PhForceFieldShapeGroup& annex = addGroup(field, placedAt({0, 5, 0}, PhBoxForceFieldShapeDesc(PhVec3(3))));
    const auto pushAt = [&](float height) {
        body.setGlobalPosition({0, height, 0});
        body.setLinearVelocity({});
        const float pushed = accelerationOf(body).x;
        EXPECT_NEAR(sample(field, {0, height, 0}).x, pushed, 1e-3f) << height;
        return std::round(pushed);
    };
    // The sphere reaches up to 5 and the annex covers 2 to 8. So 0 lies in the sphere, 3 in both,
    // 7 in the annex alone and 8.2 in neither; the overlap at 3 still pushes with 6.
    EXPECT_THAT((std::array{pushAt(0), pushAt(3), pushAt(7), pushAt(8.2f)}), testing::ElementsAre(6, 6, 6, 0));

    PhForceFieldShape& roof = *shelter.createShape(placedAt({0, 3, 0}, PhSphereForceFieldShapeDesc(1)));
    EXPECT_THAT((std::array{pushAt(0), pushAt(3), pushAt(7)}), testing::ElementsAre(6, 0, 6));
    // Radius 3.5 stretches the shelter from -0.5 to 6.5, so -1 is still pushed and 0 no longer.
    // The shelter does not reach 7, but with the annex's box gone nothing includes that point.
    roof.is<PhSphereForceFieldShape>()->setRadius(3.5f);
    annex.releaseShape(*annex.getShapeByIndex(0));
    EXPECT_THAT((std::array{pushAt(-1), pushAt(0), pushAt(7)}), testing::ElementsAre(6, 0, 0));
    annex.createShape(placedAt({0, 30, 0}, PhCapsuleForceFieldShapeDesc()));
    scene->releaseForceFieldShapeGroup(shelter);
    EXPECT_THAT((std::array{pushAt(0), pushAt(30)}), testing::ElementsAre(6, 6));
}

TEST_F(ForceFields, TravelWithTheirActorAndSpareItAndWhatIsFilteredOut) {
    PhActor& carrier = addBody({-20, 0, 0}, kUnitBall);
    const PhActor& kinematic = addKinematic({0, 2, 0}, kUnitBall);
    PhSphereShapeDesc immune(0.5f);
    immune.group = 3;
    PhActor& target = addBody({0, -2, 0}, immune);
    addStatic({0, 0, 3}, kUnitBox);
    PhForceField& field = addField(kWind, PhSphereForceFieldShapeDesc(5), {.actor = &carrier, .group = 31});
    EXPECT_EQ(accelerationOf(target).x, 0);
    carrier.setGlobalPosition({});
    EXPECT_NEAR(accelerationOf(target).x, 6, 1e-3f);
    EXPECT_EQ(carrier.getLinearVelocity(), PhVec3());
    EXPECT_EQ(kinematic.getGlobalPosition().x, 0);

    scene->setGroupCollisionFlag(31, 3, false);
    EXPECT_EQ(accelerationOf(target).x, 0);
    // One shape that passes the filter is enough to have the whole body pushed.
    target.createShape(kUnitBox);
    EXPECT_NEAR(accelerationOf(target).x, 6, 1e-3f);
    scene->setFilterOps(PhFilterOp::kOr, PhFilterOp::kOr, PhFilterOp::kXor);
    // The groups mask filters on top of the groups: the box whose group has just let it through is
    // now stopped too.
    field.setGroupsMask({1, 0, 0, 0});
    EXPECT_EQ(accelerationOf(target).x, 0);

    // Releasing the carrier draws only a warning; the field outlives it and has its actor cleared.
    scene->releaseActor(carrier);
    expectReport("ApiScene::releaseActor: releasing actor still linked to a force field", PhErrorCode::kWarning);
    EXPECT_EQ(field.getActor(), nullptr);
}

TEST_F(ForceFields, AreScaledByVarietyAndMaterial) {
    scene->setForceFieldScale(0, 0, 2);
    expectReport("ApiScene::setForceFieldMaterial: force field ID is invalid.");
    for (const uint16_t expected : {1, 2, 3}) EXPECT_EQ(scene->createForceFieldVariety(), expected);
    // Releasing 1 and 3 leaves 2 as the highest in use, and the next variety takes the lowest free
    // number, 1, rather than 4.
    scene->releaseForceFieldVariety(1);
    scene->releaseForceFieldVariety(3);
    EXPECT_EQ(scene->getHighestForceFieldVariety(), 2);
    EXPECT_EQ(scene->createForceFieldVariety(), 1);

    PhActor& sail = addBody({}, kUnitBall);
    const uint16_t canvas = scene->createForceFieldMaterial();
    addField(kWind).setForceFieldVariety(2);
    // The scale belongs to the pair of variety and material. Before the sail takes the canvas it
    // feels the full 6, and afterwards 6 * -0.5 = -3.
    scene->setForceFieldScale(2, canvas, -0.5f);
    EXPECT_NEAR(accelerationOf(sail).x, 6, 1e-3f);
    sail.setForceFieldMaterial(canvas);
    EXPECT_NEAR(accelerationOf(sail).x, -3, 1e-3f);
    // The sail is not given another material, yet the scale goes with the released one and counts
    // as 1 again.
    scene->releaseForceFieldMaterial(canvas);
    EXPECT_NEAR(accelerationOf(sail).x, 6, 1e-3f);
}

TEST_F(ForceFields, FollowAKernelThatChangesEveryStepAndDoNotDependOnTheFrameRate) {
    const PhActor& body = addBody({}, kUnitBall);
    PhForceFieldLinearKernel& kernel = kernelOf(addField({}));
    for (int step = 1; step <= 10; ++step) {
        kernel.setConstant(kAxisX * static_cast<float>(step));
        run(1);
    }
    // A step's push is worked out with the kernel as it stands but felt in the next step. The ten
    // steps therefore apply 0, 1, 2 and so on up to 9, which sums to 45, with the 10 still
    // waiting.
    EXPECT_NEAR(body.getLinearVelocity().x, 45 * kDt, 1e-4f);

    // Five substeps in twenty calls, then six in two.
    scene->setTiming(kDt, 8, PhTimeStepMethod::kFixed);
    const int allocations = allocator.allocations;
    run(20, kDt / 4);
    run(2, 3 * kDt);
    // Eleven substeps each apply the constant 10, beginning with the one left waiting above, which
    // adds 110.
    EXPECT_NEAR(body.getLinearVelocity().x, (45 + 110) * kDt, 1e-4f);
    EXPECT_EQ(allocator.allocations, allocations);

    // Of a field that is gone, only the last substep's answer is still felt, and for one substep.
    scene->releaseForceField(*scene->getForceFields()[0]);
    // Three substeps run, but only the first brings another 10, so 155 becomes 165.
    run(1, 3 * kDt);
    EXPECT_NEAR(body.getLinearVelocity().x, (45 + 120) * kDt, 1e-4f);
}

/// Twists what is above its field's origin.
struct Twister final : PhForceFieldKernel {
    bool evaluate(PhVec3& force, PhVec3& torque, const PhVec3& position, const PhVec3&) const override {
        onEvaluate();
        force = kAxisZ * epsilon;
        torque = twist;
        return position.y > 0;
    }

    // A default object is enough here, as update() assigns the whole state, onEvaluate included.
    std::unique_ptr<PhForceFieldKernel> clone() const override { return std::make_unique<Twister>(); }
    void update(PhForceFieldKernel& copy) const override { static_cast<Twister&>(copy) = *this; }
    void takeSdkParameter(float value) override { epsilon = value; }

    std::function<void()> onEvaluate = [] {};
    PhVec3 twist{0, 2, 0};
    float epsilon = 0;
};

TEST_F(ForceFields, TakeAKernelOfTheUser) {
    Twister twister;
    sdk.setParameter(PhParameter::kForceFieldKernelEpsilon, 0.5f);
    PhActor& above = addBody({0, 1, 0}, kUnitBall, {.massSpaceInertia = PhVec3(4)});
    const PhActor& below = addBody({0, -1, 0}, kUnitBall);
    PhForceField& field =
        addField({}, PhSphereForceFieldShapeDesc(5), {.coordinates = PhForceFieldCoordinates::kToroidal});
    field.setForceFieldKernel(&twister);
    const uint16_t variety = scene->createForceFieldVariety();
    const uint16_t material = scene->createForceFieldMaterial();
    scene->setForceFieldScale(variety, material, 3);
    field.setForceFieldVariety(variety);
    above.setForceFieldMaterial(material);
    // The first of the 11 steps moves nothing yet, so ten count. Torque 2 over inertia 4 gives
    // 0.5, epsilon gives a force of 0.5, and the scale triples both, hence 15 * kDt for either
    // velocity. The expected directions are plain y and z, so toroidal coordinates leave this
    // kernel's answer unturned here.
    run(11);
    EXPECT_THAT(above.getAngularVelocity(), IsNear({0, 3 * 0.5f * 10 * kDt, 0}));
    EXPECT_THAT(above.getLinearVelocity(), IsNear({0, 0, 3 * 0.5f * 10 * kDt}));
    EXPECT_EQ(below.getLinearVelocity(), PhVec3());

    // The field's y axis now is z, and outward from there is here along y.
    twister.twist = {3, 2, 0};
    // The columns send the field's x, y and z to the world's y, z and x. The point (0, 1, 4) is
    // thus (1, 4, 0) to the field: above its origin, so evaluate() accepts it, and 1 out from the
    // axis along world y. The twist's 3 outward and 2 along the axis come out as (0, 3, 2).
    field.setPose({.M = PhMat33::fromColumns(kAxisY, kAxisZ, kAxisX)});
    field.setCoordinates(PhForceFieldCoordinates::kCylindrical);
    const PhVec3 place(0, 1, 4);
    PhVec3 force;
    PhVec3 torque;
    field.samplePoints({&place, 1}, {}, {&force, 1}, {&torque, 1});
    EXPECT_THAT(torque, IsNear({0, 3, 2}));

    twister.onEvaluate = [&] { scene->releaseForceField(field); };
    run(1);
    EXPECT_THAT(log.take(), testing::Each(testing::Field(&Report::code, PhErrorCode::kInvalidOperation)));
    // Stops the test if the field did go, as the release below uses its reference. That release is
    // needed because twister lives on this stack frame, while the scene belongs to the fixture,
    // which outlasts it.
    ASSERT_EQ(scene->getNbForceFields(), 1u);
    scene->releaseForceField(field);
}

TEST_F(ForceFields, RefuseWhatWouldBreakThem) {
    PhForceField& field = addField(kWind, PhSphereForceFieldShapeDesc(), {.forceFieldVariety = 5, .name = "gust"});
    PhForceFieldLinearKernel& kernel = kernelOf(field);
    PhForceField& twin = *scene->createForceField({.kernel = &kernel});
    PhForceFieldShapeGroup& group = addGroup(field, PhBoxForceFieldShapeDesc());
    PhScene& other = *sdk.createScene(describeScene());
    const PhSphereForceFieldShapeDesc insideOut(-1);
    const std::string badField = "Supplied PhForceFieldDesc is not valid. createForceField returns NULL. ";
    const std::string stillUsed = "ApiScene::releaseForceFieldLinearKernel: kernel is still used by a force field!";
    // Each entry pairs a call with the message it must report. The last one has to stay last: it
    // does release twin, which an earlier entry still uses, and only the kernel is refused,
    // because field holds it.
    expectRefusals({
        {[&] { scene->createForceField({}); }, badField + "PhForceFieldDesc::kernel must not be null."},
        {[&] { scene->createForceField({.group = 32, .kernel = &kernel}); },
         badField + "PhForceFieldDesc::group must be below 32."},
        {[&] { scene->createForceField({.includeGroupShapes = {&insideOut}, .kernel = &kernel}); },
         badField + "PhSphereForceFieldShapeDesc::radius must not be negative."},
        {[&] { scene->createForceFieldLinearKernel({.torusRadius = -0.5f}); },
         "Supplied PhForceFieldLinearKernelDesc is not valid. createForceFieldLinearKernel returns NULL. "
         "PhForceFieldLinearKernelDesc::torusRadius must not be negative."},
        {[&] { scene->createForceFieldLinearKernel({.constant = {0, NAN, 0}}); },
         "Supplied PhForceFieldLinearKernelDesc is not valid. createForceFieldLinearKernel returns NULL. "
         "The vectors of a PhForceFieldLinearKernelDesc must be finite."},
        {[&] { scene->createForceFieldShapeGroup({.shapes = {nullptr}}); },
         "Supplied PhForceFieldShapeGroupDesc is not valid. createForceFieldShapeGroup returns NULL. "
         "The list of shapes has a null."},
        {[&] { group.createShape(PhConvexForceFieldShapeDesc()); },
         "ApiForceFieldShapeGroup::createShape: desc.isValid() fails! PhConvexForceFieldShapeDesc::meshData must not "
         "be "
         "null."},
        {[&] { field.setForceFieldKernel(nullptr); }, "ApiForceField::setForceFieldKernel: bad kernel pointer!"},
        {[&] { field.setForceFieldKernel(other.createForceFieldLinearKernel({})); },
         "ApiForceField::setForceFieldKernel: Kernel belongs to another scene!"},
        {[&] { other.createForceField({.kernel = &kernel}); },
         "ApiScene::createForceField: Kernel belongs to another scene!"},
        {[&] { field.setGroup(32); }, "ApiForceField::setGroup: invalid params! Group must be <= 31!"},
        {[&] { field.setActor(other.getActors()[0]); }, "ApiForceField::setActor: Actor belongs to another scene!"},
        {[&] { field.addShapeGroup(group); }, "ApiForceField::addShapeGroup: Group was already added to force field!"},
        {[&] { field.addShapeGroup(twin.getIncludeShapeGroup()); },
         "ApiForceField::addShapeGroup: Adding the include group of a force field to the force field shape groups is "
         "not supported!"},
        {[&] { field.addShapeGroup(*other.createForceFieldShapeGroup({})); },
         "ApiForceField::addShapeGroup: Group belongs to another scene!"},
        {[&] { scene->releaseForceFieldShapeGroup(field.getIncludeShapeGroup()); },
         "ApiScene::releaseForceFieldShapeGroup: not an object of this scene, or already released!"},
        {[&] { scene->releaseForceFieldVariety(0); }, "ApiScene::releaseForceFieldVariety: variety is not in use!"},
        {[&] { scene->releaseForceField(twin), scene->releaseForceFieldLinearKernel(kernel); }, stillUsed},
    });

    field.removeShapeGroup(field.getIncludeShapeGroup());
    EXPECT_EQ(sample(field, {}), kWind.constant);
    EXPECT_EQ(field.getNextShapeGroup(), &group);
    EXPECT_EQ(field.getNextShapeGroup(), nullptr);
    PhForceFieldDesc saved;
    field.saveToDesc(saved);
    // Variety 5 was never created here and is kept all the same. The kernel is not saved, and
    // since a null kernel is refused, a saved description needs one set before it can create a
    // field.
    EXPECT_THAT(std::tuple(saved.forceFieldVariety, saved.name, saved.kernel),
                testing::FieldsAre(5, testing::StrEq("gust"), nullptr));
    // The negative -2 reads back as 1, while 0 and 3 are kept.
    kernel.setFalloffLinear({-2, 0, 3});
    EXPECT_EQ(kernel.getFalloffLinear(), PhVec3(1, 0, 3));

    scene->releaseForceField(field);
    EXPECT_EQ(scene->getNextForceFieldLinearKernel(), &kernel);
    scene->releaseForceFieldLinearKernel(kernel);
    EXPECT_EQ(scene->getNbForceFieldLinearKernels(), 0u);
}

class Storm : public FieldTest {
protected:
    /// Fields, groups and bodies come and go, between the steps and in their reports. Returns where the bodies end.
    std::vector<PhVec3> rage(const SceneDescriptor& desc) {
        scene = sdk.createScene(desc);
        // The fixed seed makes runs comparable, provided that steps and wake reports come in the
        // same order, since both draw from this one generator.
        RandomGeometry random(3);
        listener.onWake = [&](auto) { changeSomething(random); };
        for (int step = 0; step < 300; ++step) {
            changeSomething(random);
            run(1);
        }
        // The callback refers to the local generator, so it has to be taken out before that goes
        // out of scope.
        listener.onWake = [](auto) {};

        std::vector<PhVec3> positions;
        for (const PhActor* actor : scene->getActors()) positions.push_back(actor->getGlobalPosition());
        return positions;
    }

    void changeSomething(RandomGeometry& random) {
        const auto fields = scene->getForceFields();
        PhForceField* field = fields.empty() ? nullptr : fields[random.below(fields.size())];
        scene->resetForceFieldShapeGroupsIterator();
        PhForceFieldShapeGroup* group = scene->getNextForceFieldShapeGroup();
        const auto shape = placedAt(random.point(), PhSphereForceFieldShapeDesc(3));
        const uint32_t action = random.below(10);

        // The order of the branches guards the later ones. Without actors this one is taken, so a
        // release has one to pick; without a field it is this or the next, so the rest may use the
        // pointer. A 6 with no group falls through to moving the field.
        if (action < 3 || scene->getNbActors() == 0) {
            addBody(random.point(), kUnitBall, {.wakeUpCounter = 0});
        } else if (action < 5 || !field) {
            addField({.positionMultiplier = PhMat33(), .positionTarget = random.point()}, shape);
        } else if (action == 5) {
            addGroup(*field, shape, random.below(2) == 0 ? kExclude : PhForceFieldShapeGroupFlags());
        } else if (action == 6 && group) {
            scene->releaseForceFieldShapeGroup(*group);
        } else if (action == 7) {
            scene->releaseActor(*scene->getActors()[random.below(scene->getNbActors())]);
        } else if (action == 8) {
            scene->releaseForceField(*field);
        } else {
            field->setPose(random.pose());
        }
    }
};

TEST_F(Storm, EndsTheSameWithAnyThreadsAndEitherBroadPhase) {
    SceneDescriptor desc = describeSpace();
    const std::vector<PhVec3> expected = rage(desc);
    EXPECT_GT(expected.size(), 20u);

    const PhBounds3 bounds{PhVec3(-4), PhVec3(4)};
    desc.maxBounds = &bounds;
    desc.broadPhaseKind = PhBroadPhaseKind::kGrid;
    desc.gridCellsX = desc.gridCellsY = 4;
    desc.flags = {PhSceneFlag::kSimulationThread, PhSceneFlag::kParallelStep};
    desc.internalThreadCount = 2;
    // Compared exactly, with no tolerance, so even pushes summed in another order could show.
    EXPECT_EQ(rage(desc), expected);
}

}  // namespace
}  // namespace ph::test
