/*
 * Exercises compartments: separate simulations attached to a main scene, whose bodies meet the
 * main scene's shapes through copies held near them. The tests create bodies in a compartment,
 * called guests, change something in the main scene, step both and check poses, events, queries
 * and error reports. Influence runs one way, from the main scene to its compartments, and a change
 * needs a step or more to arrive, so most checks run a few steps first. The later tests use
 * promises and futures to hold one step inside a callback while the other acts, which pins down
 * locking and the order of results.
 */
#include <future>
#include <mutex>
#include <random>
#include <thread>

#include "physics/api/ccd/PhCCDSkeleton.h"
#include "physics/api/compartments/PhCompartment.h"
#include "physics/api/fields/PhForceField.h"
#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/compartments/HardwareAbstraction.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/api/joints/PhJointKinds.h"
#include "tests/physics/api/meshes/MeshTest.h"
#include "tests/physics/support/HeightSamples.h"

namespace ph::test {
namespace {

using enum PhCompartmentFlag;
using enum PhSimulationStatus;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Many positions below are chosen against this size: with cells of 4, borders lie at 0, 4, 8 and
// so on along each axis.
constexpr float kCellSize = 4;
// Bounds the waits between callbacks, so that a deadlock shows as a failed expectation instead of
// a test that hangs.
constexpr std::chrono::seconds kPatience(30);

// Keeps one compartment ready in the current scene. Actors made through the helpers belong to that
// scene, so references to them end with restart().
class Compartments : public MeshTest {
protected:
    // Swaps in a new scene, for tests that need other flags or a clean start per case. The old
    // compartment goes with its scene, so the pointer has to be renewed here. There is no ground
    // afterwards; each case adds its own.
    void restart(PhSceneFlags flags = {}, uint32_t workers = 0) {
        SceneDescriptor desc = describeSceneWithoutGround();
        desc.userActorPairFiltering = &listener;
        desc.flags = flags;
        desc.internalThreadCount = workers;
        sdk.releaseScene(*scene);
        scene = sdk.createScene(desc);
        compartment = addCompartment();
    }

    PhCompartment* addCompartment() { return scene->createCompartment({.gridHashCellSize = kCellSize}); }

    // A null home puts the body into the main scene, which the random test relies on. The result
    // is dereferenced unchecked, so this is for descriptors that must succeed; refusals are tested
    // by calling createActor directly.
    PhActor& addTo(PhCompartment* home, const PhVec3& position, const PhShapeDesc& shape = kUnitBall) {
        const BodyDescriptor body{.mass = 1};
        return *scene->createActor(
            {.globalPose = {.t = position}, .body = &body, .compartment = home, .shapes = {&shape}});
    }

    PhActor& addGuest(const PhVec3& position, const PhShapeDesc& shape = kUnitBall) {
        return addTo(compartment, position, shape);
    }
    PhShape& addFloor() { return addStaticShape({}, PhPlaneShapeDesc()); }

    /// Its own, and the copies.
    static size_t actorsAround(const PhActor& guest) {
        // The guest's core leads to the low-level scene it is stepped in. A count of 1 therefore
        // means the guest alone, and 3 means it and two others.
        return ApiActor::coreOf(guest).getCoreScene().getFwScene().getActors().size();
    }

    // This initializer runs right after the base class's constructor, so the scene has to exist by
    // then; creating it in SetUp would be too late.
    PhCompartment* compartment = addCompartment();
};

TEST_F(Compartments, BodiesComeToRestOnEveryKindOfGroundOfTheMainScene) {
    const PhPlaneShapeDesc plane;
    const PhSphereShapeDesc ball(500);
    const PhBoxShapeDesc box(PhVec3(4));
    const PhCapsuleShapeDesc capsule(500, 1);
    const PhConvexShapeDesc hull(makeHull(boxMesh(PhVec3(4))));
    const PhTriangleMeshShapeDesc mesh(makeMesh(gridMesh(8)));
    const PhHeightFieldShapeDesc field(sdk.createHeightField(HeightSamples(9, 9).describe(-1)));
    // Each position puts the top of the ground at y = 0, so one expected height serves all rows:
    // the capsule reaches 500 + 1/2 above its centre and is lowered by 500.5. The mesh and the
    // field are shifted so that the ball comes down at local (4.3, 4.4), away from their edges.
    // The pairs hold references, so the descriptors above must outlive the loop.
    const std::pair<const PhShapeDesc&, PhVec3> grounds[] = {
        {plane, {}},        {ball, {0, -500, 0}},      {box, {0, -4, 0}},         {capsule, {0, -500.5f, 0}},
        {hull, {0, -4, 0}}, {mesh, {-4.3f, 0, -4.4f}}, {field, {-4.3f, 0, -4.4f}}};
    for (const auto& [desc, position] : grounds) {
        SCOPED_TRACE(static_cast<int>(desc.getType()));
        restart();
        addStatic(position, desc);
        const PhActor& guest = addGuest({0, 1, 0});
        run(60);
        EXPECT_NEAR(guest.getGlobalPosition().y, kRestHeight, 0.01f);
        EXPECT_TRUE(guest.isSleeping());
        EXPECT_EQ(guest.getCompartment(), compartment);
    }
}

TEST_F(Compartments, FeelTheMainScenesBodiesButAreNotFeltByThemOrByEachOther) {
    // Without gravity, any change in velocity comes from a contact.
    scene->setGravity({});
    PhActor& ram = addBody({-2, 0, 0}, kUnitBall, {.linearVelocity = {2, 0, 0}});
    const PhActor& first = addGuest({0, 0, 0});
    // Overlaps the first guest by 0.9, yet neither may move, as they live in different
    // compartments.
    const PhActor& second = addTo(addCompartment(), {0.1f, 0, 0});
    // The ram covers 2 * 0.02 = 0.04 a step and has a gap of about 1 to close, so after 10 steps
    // it has touched nothing.
    run(10);
    EXPECT_TRUE(first.getLinearVelocity().isZero());
    EXPECT_NE(ApiActor::coreOf(first).getId(), ApiActor::coreOf(second).getId());
    run(50);
    // Exact equality: the ram has pushed two bodies of mass 1 by now and must not have lost any
    // speed to them.
    EXPECT_EQ(ram.getLinearVelocity(), PhVec3(2, 0, 0));
    EXPECT_GT(first.getLinearVelocity().x, 1.9f);
    EXPECT_GT(second.getLinearVelocity().x, 1.9f);

    // And those that are moved.
    PhActor& piston = addKinematic({-2, 9, 0}, kUnitBall);
    const PhActor& pushed = addGuest({0, 9, 0});
    for (int i = 0; i < 60; ++i) {
        // 0.04 per step of 0.02 seconds is a speed of 2, which the pushed ball should take on.
        piston.moveGlobalPosition({-2 + 0.04f * static_cast<float>(i), 9, 0});
        run(1);
    }
    EXPECT_NEAR(pushed.getLinearVelocity().x, 2, 0.1f);
}

TEST_F(Compartments, KeepCopiesOnlyOfWhatIsNearAndNeverLoseTheFloorBetweenCells) {
    addFloor();
    // One box every 10 units, at x = 2, 12 and so on up to 92, hanging at y = 3 where the ball
    // passes beneath without touching.
    for (int i = 0; i < 10; ++i) addStatic({10.0f * static_cast<float>(i) + 2, 3, 2}, kUnitBox);
    PhActor& guest = addGuest({2, kRestHeight, 2});
    run(30);
    // The guest, the floor and the box at x = 2, which shares the guest's cell; the other nine are
    // too far away.
    EXPECT_EQ(actorsAround(guest), 3u);

    // Fast enough to leave a cell and enter another within one step.
    guest.setLinearVelocity({150, 0, 0});
    int partings = 0;
    // A floor copy that was dropped and made again at a cell border would end the touching pair,
    // so an end of touch counts as a failure even if the ball hardly sinks.
    guest.setContactReportFlags(PhContactPairFlag::kEndTouch);
    listener.onContact = [&](const PhContactPair&, PhContactPairFlags) { ++partings; };
    for (int step = 0; step < 45; ++step) {
        run(1);
        // A step without the floor would add kGravity * kDt of downward speed.
        ASSERT_NEAR(guest.getLinearVelocity().y, 0, 0.05f) << step;
    }
    EXPECT_EQ(partings, 0);
    // At about 3 units a step the ball is near x = 137 by now, well past the last box, so just the
    // guest and the floor remain. The copies of boxes it passed must have been removed.
    EXPECT_EQ(actorsAround(guest), 2u);
}

TEST_F(Compartments, FastBodiesAreStoppedByWhatLiesJustBehindTheBorderOfTheirCell) {
    for (const float border : {0.0f, kCellSize}) {
        for (const float depth : {0.01f, 0.2f}) {
            SCOPED_TRACE(testing::Message() << "border " << border << ", depth " << depth);
            restart();
            // The surface lies just across the border from the body. With border 4 and depth 0.2,
            // top is 3.8: the slab spans y = 2.8 to 3.8 and the wall has its face at x = 3.8. If
            // copies were made only once a body had entered the cell, it could already be inside
            // the surface.
            const float top = border - depth;
            addStatic({0, top - 0.5f, 0}, PhBoxShapeDesc({3, 0.5f, 3}));
            addStatic({top - 0.1f, top + 9, 0}, PhBoxShapeDesc({0.1f, 3, 3}));
            const PhActor& crate = addGuest({0.5f, top + 5, 0.5f}, PhBoxShapeDesc(PhVec3(0.1f)));
            PhActor& ball = addGuest({top + 2, top + 9, 0}, PhSphereShapeDesc(0.1f));
            // 0.2 a step, as much as the larger depth, so the ball can cross the border and reach
            // the wall in the same step. It starts 2 units away and arrives after about 10 of the
            // 20 steps.
            ball.setLinearVelocity({-10, 0, 0});
            run(20);
            EXPECT_GT(ball.getGlobalPosition().x, top);
            run(60);
            EXPECT_GT(crate.getGlobalPosition().y, top);
        }
    }
}

TEST_F(Compartments, FollowEveryChangeToTheGroundTheyStandOn) {
    using Change = std::function<void(PhShape&)>;
    // The value a fallen body is clamped to below, so that it does not matter how far it fell.
    constexpr float kFalls = -1;
    const PhBoxShapeDesc slab({2, 0.5f, 2});
    // Each row changes the ground, then names how far the resting height should shift. The slab's
    // top starts at -0.5 + 0.5 = 0; a half height of 0.2 puts it at -0.3, and an added box of half
    // height 0.6 at 0.1. Rows that end the contact expect kFalls. The row with the restricted and
    // fluid kinds expects 0, since the guests' compartments are of neither kind.
    const std::pair<Change, float> cases[] = {
        {[](PhShape& s) { s.setLocalPosition({0, -0.3f, 0}); }, -0.3f},
        {[](PhShape& s) { s.is<PhBoxShape>()->setDimensions({2, 0.2f, 2}); }, -0.3f},
        {[](PhShape& s) { s.setSkinWidth(0.125f); }, -0.1f},
        {[](PhShape& s) { s.getActor().createShape(PhBoxShapeDesc({2, 0.6f, 2})); }, 0.1f},
        {[](PhShape& s) { s.getActor().moveGlobalPosition({0, -0.7f, 0}); }, -0.2f},
        {[](PhShape& s) { s.getActor().setGlobalPosition({0, -0.2f, 0}); }, 0.3f},
        {[](PhShape& s) { s.getActor().setGlobalPosition({50, 0, 0}); }, kFalls},
        {[](PhShape& s) { s.setFlag(PhShapeFlag::kDisableCollision, true); }, kFalls},
        {[](PhShape& s) { s.setGroup(5); }, kFalls},
        {[](PhShape& s) { s.setGroupsMask({{1}}); }, kFalls},
        {[](PhShape& s) { s.setNonInteractingCompartmentTypes(PhCompartmentKind::kRigidBody); }, kFalls},
        {[](PhShape& s) {
             s.setNonInteractingCompartmentTypes({PhCompartmentKind::kRestrictedRigidBody, PhCompartmentKind::kFluid});
         },
         0},
        {[](PhShape& s) { s.getActor().raiseActorFlag(PhActorFlag::kDisableResponse); }, kFalls},
        {[](PhShape& s) { s.getActor().releaseShape(s); }, kFalls},
        {[this](PhShape& s) { scene->releaseActor(s.getActor()); }, kFalls},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        // Rows move, regroup or even release the ground, so each needs a scene of its own.
        restart();
        scene->setGroupCollisionFlag(0, 5, false);
        scene->setFilterOps(PhFilterOp::kOr, PhFilterOp::kOr, PhFilterOp::kOr);  // Only what has no mask collides.
        // Kinematic, because some rows move the actor, and moving a static one raises a warning.
        // The last rows release the shape or its actor, so this reference must not be used after
        // the change.
        PhShape& ground = *addKinematic({0, -0.5f, 0}, slab).getShapes()[0];
        // The second compartment is newer than the rules.
        std::vector guests{&addGuest({0, 0.5f, 0}), &addTo(addCompartment(), {0, 0.5f, 0})};
        run(10);
        row.first(ground);
        // Two seconds outlast the 60 steps that follow (1.2 seconds), so a guest cannot sleep
        // through a change and seem to ignore it.
        for (PhActor* guest : guests) guest->wakeUp(2);
        // A body that comes later finds the ground as it is now.
        guests.push_back(&addTo(addCompartment(), {0, 0.8f, 0}));
        // The newcomer started at 0.8 so that it is clear of the highest ground in the table,
        // whose top is at 0.3: 0.3 + 0.5 for the ball's radius.
        run(60);
        for (const PhActor* guest : guests)
            EXPECT_NEAR(std::max(guest->getGlobalPosition().y - kRestHeight, kFalls), row.second, 0.01f);
    }
}

TEST_F(Compartments, ABodyThatIsPutIntoASleeperMovesItAside) {
    addFloor();
    PhActor& door = addKinematic({-3, 0.5f, 0}, PhBoxShapeDesc({0.2f, 1, 1}));
    PhActor& guest = addGuest({0.4f, 0.5f, 0});
    while (!guest.isSleeping()) run(1);
    // The door now spans x = -0.2 to 0.2 and the sleeping ball -0.1 to 0.9, an overlap of 0.3.
    // Nothing wakes the guest explicitly; the door's arrival has to. It should end with its centre
    // about a radius from the door's face, near 0.7 less a little allowed overlap.
    door.setGlobalPosition({0, 0.5f, 0});
    run(60);
    EXPECT_NEAR(guest.getGlobalPosition().x, 0.65f, 0.1f);
}

TEST_F(Compartments, FollowAStaticHeightFieldThatIsMovedScaledOrLoadedAnew) {
    PhHeightField& field = *sdk.createHeightField(HeightSamples(9, 9, 10).describe(-1));
    PhHeightFieldShapeDesc desc(&field);
    // Samples of 10 at a scale of 0.1 give a surface at y = 1. The steps below follow from this:
    // 10 * 0.05 = 0.5, then 4 * 0.05 = 0.2, then 0.2 - 0.5 = -0.3.
    desc.heightScale = 0.1f;
    PhHeightFieldShape& ground = *addStaticShape({}, desc).is<PhHeightFieldShape>();
    PhActor& guest = addGuest({4.3f, 1.5f, 4.4f});
    // Wakes the guest for longer than the 50 steps take, so it follows the surface down, and
    // returns the height of the ground it came to rest on.
    const auto groundLevel = [&] {
        guest.wakeUp(2);
        run(50);
        return guest.getGlobalPosition().y - kRestHeight;
    };
    EXPECT_NEAR(groundLevel(), 1, 0.01f);
    ground.setHeightScale(0.05f);
    EXPECT_NEAR(groundLevel(), 0.5f, 0.01f);
    field.loadFromDesc(HeightSamples(12, 12, 4).describe(-1));
    EXPECT_NEAR(groundLevel(), 0.2f, 0.01f);
    ground.getActor().setGlobalPosition({0, -0.5f, 0});
    expectReport("Static actor moved", PhErrorCode::kWarning);
    EXPECT_NEAR(groundLevel(), -0.3f, 0.01f);
}

TEST_F(Compartments, HaveTheScenesMaterialsUnderTheSameIndices) {
    // One of the two is made when the table has a gap.
    PhMaterial& gap = *scene->createMaterial({});
    // kMax lets the floor's restitution of 1 win over the ball's own, so the bounce depends on the
    // floor's material alone.
    PhMaterial& rubber = *scene->createMaterial({.restitution = 1, .restitutionCombineMode = PhCombineMode::kMax});
    // Released after rubber was made, so rubber keeps an index above the hole. The first
    // compartment saw both creations; the second is created later and must leave the same hole, or
    // the floor's index would name something else there.
    scene->releaseMaterial(gap);
    PhShape& floor = addFloor();
    floor.setMaterial(rubber.getMaterialIndex());
    PhActor* guests[] = {&addGuest({0, 1, 0}), &addTo(addCompartment(), {0, 1, 0})};
    // Throws both balls down again. A bounce leaves them rising faster than 1 after 15 steps;
    // otherwise they are nearly at rest.
    const auto expectBounce = [&](bool bounces) {
        for (PhActor* guest : guests) {
            guest->setGlobalPosition({0, 1, 0});
            guest->setLinearVelocity({0, -3, 0});
        }
        run(15);
        for (const PhActor* guest : guests) EXPECT_EQ(guest->getLinearVelocity().y > 1, bounces);
    };
    expectBounce(true);
    floor.setMaterial(0);
    expectBounce(false);
    floor.setMaterial(rubber.getMaterialIndex());
    expectBounce(true);
    rubber.setRestitution(0);
    expectBounce(false);
    // Made bouncy again before the release, so that a compartment still using the released
    // material would bounce and fail the check.
    rubber.setRestitution(1);
    scene->releaseMaterial(rubber);
    expectBounce(false);

    // A sideways pull of 2 against a weight of 10: friction 1 holds the crate, while friction 0
    // lets it reach about 2 * 30 * 0.02 = 1.2.
    scene->setGravity({2, -10, 0});
    const PhActor& crate = addGuest({9, kRestHeight, 0}, kUnitBox);
    PhMaterial& ground = *scene->getMaterialFromIndex(0);
    for (const float friction : {1.0f, 0.0f}) {
        ground.setStaticFriction(friction);
        ground.setDynamicFriction(friction);
        run(30);
        EXPECT_EQ(crate.getLinearVelocity().x > 0.5f, friction == 0) << "what lies there feels it, too";
    }

    while (scene->getNbMaterials() < 256) scene->createMaterial({});
    // The main scene still makes the material. It is the compartments' table that is full, which
    // is reported rather than refused.
    EXPECT_NE(scene->createMaterial({}), nullptr);
    expectReport("SceneManager::onCreateMaterial: hardware scene ran out of mirrored material slots!",
                 PhErrorCode::kInvalidOperation);
}

TEST_F(Compartments, AreFoundByQueriesAndCountsWhichSeeNoCopy) {
    scene->setGravity({});
    PhShape* main = addStatic({0, 0, 3}, kUnitBox).getShapes()[0];
    PhShape* near = addGuest({0, 0, 1.5f}).getShapes()[0];
    PhShape* far = addTo(addCompartment(), {0, 0, 4.5f}).getShapes()[0];
    run(5);
    // Makes sure that a copy of the box exists; otherwise the counts below would prove nothing.
    ASSERT_EQ(actorsAround(near->getActor()), 2u);
    EXPECT_EQ(scene->getNbStaticShapes(), 1u);
    EXPECT_EQ(scene->getNbDynamicShapes(), 2u);

    PhRaycastHit hit;
    // Along z the shapes span 1 to 2 (near), 2.5 to 3.5 (main) and 4 to 5 (far). A ray from 0
    // meets near at distance 1, one from 2.2 meets main, and one from 3.7 can only meet far, in
    // the second compartment.
    EXPECT_EQ(scene->raycastClosestShape({{}, kAxisZ}, hit), near);
    EXPECT_FLOAT_EQ(hit.distance, 1);
    EXPECT_EQ(scene->raycastClosestBounds({{0, 0, 2.2f}, kAxisZ}, hit), main);
    EXPECT_TRUE(scene->raycastAnyShape({{0, 0, 3.7f}, kAxisZ}));
    EXPECT_FALSE(scene->raycastAnyBounds({{}, kAxisX}));
    EXPECT_EQ(scene->raycastAllShapes({{}, kAxisZ}, listener), 3u);
    EXPECT_TRUE(scene->checkOverlapSphere({{0, 0, 5}, 0.1f}));

    std::array<PhShape*, 4> found{};
    // The room for two results is shared by all the scenes searched: the main scene's shape comes
    // first, then the compartments' in turn until the buffer is full.
    EXPECT_EQ(scene->overlapSphereShapes({{}, 10}, {std::span(found).first(2)}), 2u);
    EXPECT_THAT(found, ElementsAre(main, near, nullptr, nullptr));
    EXPECT_EQ(scene->cullShapes(std::array{PhPlane{kAxisY, -10}}, {found}), 3u);
    EXPECT_THAT(found, ElementsAre(main, near, far, nullptr));

    // Declines more after the first result. The search must then stop altogether, giving 1, and
    // not go on to the next compartment.
    struct FirstOnly final : PhUserRaycastReport, PhUserEntityReport<PhShape*> {
        bool reportHit(const PhRaycastHit&) override { return false; }
        bool reportBatch(std::span<PhShape* const>) override { return false; }
    } firstOnly;
    EXPECT_EQ(scene->raycastAllBounds({{}, kAxisZ}, firstOnly), 1u);
    EXPECT_EQ(scene->overlapSphereShapes({{}, 10}, {.report = &firstOnly}), 1u);
}

TEST_F(Compartments, ReportEachEventOnceAndByTheOriginals) {
    PhShape& floor = addFloor();
    PhShape& gate = addStaticShape({.t = {0, 2, 0}}, asTrigger(PhBoxShapeDesc({3, 0.1f, 3})));
    PhActor& resident = addBody({2, 3, 0}, kUnitBall);
    PhActor& guest = addGuest({0, 3, 0});
    guest.setContactReportFlags(PhContactPairFlag::kStartTouch);

    // The lists for entering and sleeping are appended to, so an event delivered by both the
    // original and a copy would show up as an extra element.
    std::vector<PhActor*> entered, touched, slept;
    listener.onTrigger = [&](PhShape& trigger, PhShape& other, PhTriggerStatus status) {
        EXPECT_EQ(&trigger, &gate);
        if (status == PhTriggerStatus::kEnter) entered.push_back(&other.getActor());
    };
    listener.onContact = [&](const PhContactPair& pair, PhContactPairFlags) {
        touched.assign(pair.actors.begin(), pair.actors.end());
    };
    listener.onSleep = [&](Listener::Actors actors) { slept.insert(slept.end(), actors.begin(), actors.end()); };
    run(120);
    EXPECT_THAT(entered, UnorderedElementsAre(&resident, &guest));
    EXPECT_THAT(touched, UnorderedElementsAre(&guest, &floor.getActor()));
    EXPECT_THAT(slept, UnorderedElementsAre(&resident, &guest));

    // Clears the flags the compartment was created with. The guest still falls asleep, but its
    // sleep is no longer reported.
    compartment->setFlags({});
    slept.clear();
    // One step's worth of waking, so that it falls asleep again within the 10 steps.
    guest.wakeUp(kDt);
    run(10);
    EXPECT_TRUE(guest.isSleeping());
    EXPECT_THAT(slept, testing::IsEmpty());
}

TEST_F(Compartments, HaveJointsThatAreListedAndBreakAndFeelForceFields) {
    scene->setGravity({});
    PhActor& guest = addTo(addCompartment(), {0, 0, 0});
    PhFixedJointDesc desc;
    desc.actor[0] = &guest;
    // With no gravity the joint carries no load, so this low limit holds until the force field
    // starts to pull.
    desc.maxForce = 0.01f;
    PhJoint* joint = scene->createJoint(desc);
    EXPECT_EQ(scene->getNbJoints(), 1u);
    scene->resetJointIterator();
    EXPECT_EQ(scene->getNextJoint(), joint);

    const PhSphereForceFieldShapeDesc extent(50);
    scene->createForceField(
        {.includeGroupShapes = {&extent}, .kernel = scene->createForceFieldLinearKernel({.constant = {5, 0, 0}})});
    // Returning true lets the broken joint be released, which the count of 0 confirms.
    listener.onBreak = [&](float, PhJoint& broken) { return &broken == joint; };
    run(5);
    EXPECT_EQ(scene->getNbJoints(), 0u);

    // No force piles up while it stands still.
    guest.getCompartment()->setTimeScale(0);
    run(10);
    guest.getCompartment()->setTimeScale(1);
    const float before = guest.getLinearVelocity().x;
    run(2);
    // Two steps at an acceleration of 5 add 0.2. Had the force gathered during the 10 halted
    // steps, the gain would be about 1.2.
    EXPECT_NEAR(guest.getLinearVelocity().x - before, 2 * 5 * kDt, 1e-4f);
}

TEST_F(Compartments, HaveContinuousCollisionByTheirOwnFlagAgainstTheSkeletonsOfTheMainScene) {
    const auto withSkeleton = [this](const PhVec3& extents) {
        PhBoxShapeDesc desc(extents);
        desc.shapeFlags |= PhShapeFlag::kDynamicDynamicCCD;
        desc.ccdSkeleton = sdk.createCCDSkeleton(boxMesh(extents).triangleDesc());
        return desc;
    };
    scene->setGravity({});
    PhShape& wall = *addKinematic({2, 0, 0}, withSkeleton({0.02f, 9, 9})).getShapes()[0];
    PhActor& bullet = addGuest({}, withSkeleton(PhVec3(0.5f)));
    const auto passesTheWall = [&] {
        bullet.setGlobalPose({});
        bullet.setLinearVelocity({});
        // Steps at rest give the wall's copy time to reach the compartment before the shot;
        // changes are not seen at once.
        run(3);
        // Covers 3.5 in a single step: the bullet's front starts at 0.5, before the wall at 1.98,
        // and its back ends at 3, behind it. Neither pose overlaps the wall, so only continuous
        // collision can stop it.
        bullet.setLinearVelocity({3.5f / kDt, 0, 0});
        run(1);
        return bullet.getGlobalPosition().x > 2;
    };
    EXPECT_TRUE(passesTheWall());
    compartment->setFlags(kContinuousCollision);
    EXPECT_FALSE(passesTheWall());

    PhCCDSkeleton& skeleton = *wall.getCCDSkeleton();
    // The skeleton is detached before it is released, so the shape is not left pointing at it.
    wall.setCCDSkeleton(nullptr);
    sdk.releaseCCDSkeleton(skeleton);
    EXPECT_TRUE(passesTheWall());

    addTo(scene->createCompartment({.flags = {kRestrictedScene, kContinuousCollision}}), {},
          withSkeleton(PhVec3(0.5f)));
    expectReport("CCD shape created in restricted scene!", PhErrorCode::kWarning);
    run(2);
    expectReport("Scene is restricted. Continuous Collision Detection disabled for this scene!", PhErrorCode::kWarning);
}

TEST_F(Compartments, RunAtTheirOwnPace) {
    PhActor& guest = addGuest({});
    // Nothing holds the guest up, so its gain in downward speed divided by gravity measures the
    // time its compartment has simulated.
    const auto secondsSimulatedIn = [&](int steps) {
        const float before = guest.getLinearVelocity().y;
        run(steps);
        return (before - guest.getLinearVelocity().y) / kGravity;
    };
    // Nothing has been simulated yet, so there are no results to wait for, even when asked to
    // block.
    EXPECT_FALSE(compartment->checkResults(true));
    EXPECT_EQ(compartment->getTiming().method, PhTimeStepMethod::kVariable);
    compartment->setTimeScale(0.5f);
    guest.addForce(kAxisX * 8);
    EXPECT_NEAR(secondsSimulatedIn(4), 2 * kDt, 1e-6f);
    // The force acts for one step, and that step is half as long here: 8 * 0.01 = 0.08 for a mass
    // of 1.
    EXPECT_NEAR(guest.getLinearVelocity().x, 8 * kDt / 2, 1e-6f);

    scene->setTiming(kDt / 2, 8, PhTimeStepMethod::kFixed);
    compartment->setTiming(kDt / 4, 3, PhTimeStepMethod::kFixed);
    // The scale shortens each substep and leaves their number alone. A step of kDt holds four
    // substeps of kDt / 4, the limit cuts them to three, and each counts half: 0.375 * kDt.
    // Scaling the step first would give two substeps and 0.5 * kDt.
    EXPECT_NEAR(secondsSimulatedIn(1), 0.5f * 3 * kDt / 4, 1e-6f);
    EXPECT_EQ(compartment->getTiming().lastSubstepCount, 3u);

    // Its results can be had before the scene's, and then are not delivered again.
    const float before = guest.getLinearVelocity().y;
    scene->simulate(kDt);
    // New velocities stay hidden until results are fetched.
    EXPECT_EQ(guest.getLinearVelocity().y, before);
    EXPECT_TRUE(compartment->fetchResults(true));
    EXPECT_LT(guest.getLinearVelocity().y, before);
    scene->fetchResults(kAllFinished, true);

    compartment->setTimeScale(0);
    EXPECT_EQ(secondsSimulatedIn(3), 0);
}

TEST_F(Compartments, LetTheMainScenesResultsBeFetchedWhileTheyAreStillStepping) {
    restart(PhSceneFlag::kSimulationThread);
    const PhActor& resident = addBody({9, 0, 0}, kUnitBall);
    addGuest({0, 0, 0}).raiseActorFlag(PhActorFlag::kFilterActorPairs);
    // Overlaps the first guest, so the compartment has a pair to filter. The resident is far away
    // and gives the main scene none.
    addGuest({0.5f, 0, 0});
    std::promise<void> fetched;
    uint32_t shapesSeen = 0;
    // Holds the compartment's step open until the main scene's results are in. The future can be
    // taken once, so the callback must run exactly once, for this one pair.
    listener.onFilter = [&] {
        shapesSeen = scene->overlapSphereShapes({{}, 100}, {});
        fetched.get_future().wait();
    };

    scene->simulate(kDt);
    // Would hang if the main scene's results waited for the compartments, as the filter is
    // released further down.
    EXPECT_TRUE(scene->fetchResults(kRigidBodiesFinished, true));
    EXPECT_LT(resident.getLinearVelocity().y, 0);
    EXPECT_FALSE(scene->checkResults(kAllFinished));
    EXPECT_FALSE(compartment->fetchResults());
    compartment->setTimeScale(2);
    expectReport("PhysicsSDK: setTimeScale: WriteLock is still acquired. Procedure call skipped to avoid a deadlock!",
                 PhErrorCode::kInvalidOperation);

    fetched.set_value();
    EXPECT_TRUE(scene->fetchResults(kAllFinished, true));
    // The sphere reaches the resident too, but a query from a compartment's callback sees that
    // compartment alone: two shapes of three.
    EXPECT_EQ(shapesSeen, 2u);
}

TEST_F(Compartments, CallbacksOfBothStepsReachTheOtherScenesObjectsSafely) {
    const PhShape& floor = addStaticShape({.t = {0, -1, 0}}, PhBoxShapeDesc({3, 1, 3}));
    PhActor& guest = addGuest({1, kRestHeight, 1});
    for (PhActor* actor : {&guest, &addBody({-1, kRestHeight, -1}, kUnitBall)}) {
        actor->raiseActorFlag(PhActorFlag::kContactModification);
    }
    run(5);

    // Each is inside its substep, and so holds its scene's lock, when the other asks.
    std::promise<void> mainIsInside;
    std::promise<float> floorTop;
    // The main scene steps on the test's own thread and the compartment on another, so the
    // thread's id tells whose callback this is. The promises can be set once, so each side must be
    // called once in the step.
    listener.onModify = [&, mainThread = std::this_thread::get_id()] {
        if (std::this_thread::get_id() != mainThread) {
            mainIsInside.get_future().wait_for(kPatience);
            return floorTop.set_value(floor.getWorldBounds().max.y);
        }
        mainIsInside.set_value();
        // Waits while the main scene's step is still open. The answer can come only if the
        // compartment can read the floor's bounds without the main scene's lock.
        std::future<float> answer = floorTop.get_future();
        ASSERT_EQ(answer.wait_for(kPatience), std::future_status::ready);
        EXPECT_EQ(answer.get(), floor.getWorldBounds().max.y);
        guest.setLinearVelocity({0, 5, 0});
    };
    run(1);
    // Exactly the value set: it was neither overwritten by the results of the compartment's
    // running step nor changed by gravity.
    EXPECT_EQ(guest.getLinearVelocity(), PhVec3(0, 5, 0));
}

TEST_F(Compartments, TheirCallbacksAskCopiesOrAreRefusedWhileTheMainSceneIsLocked) {
    const PhTriangleMeshShapeDesc grid(makeMesh(gridMesh(4)));
    const auto& floor = *addStaticShape({}, grid).is<PhTriangleMeshShape>();
    // Too far from the guest to be copied into its compartment, so questions about it would need
    // the main scene itself.
    auto& far = *addStaticShape({.t = {100, 0, 0}}, grid).is<PhTriangleMeshShape>();
    PhActor& stranger = addTo(addCompartment(), {-50, 0, 0});
    addGuest({1.3f, kRestHeight, 1.4f}).raiseActorFlag(PhActorFlag::kContactModification);
    addBody({3.3f, kRestHeight, 3.4f}, kUnitBall).raiseActorFlag(PhActorFlag::kContactModification);
    run(5);

    std::vector<PhTriangle> triangles;
    PhTriangle triangle;
    const PhBounds3 all{PhVec3(-200), PhVec3(200)};
    // Each asks for something outside the asking compartment and would find something if answered.
    // A refusal has to return an empty, false or zero result.
    const std::pair<const char*, std::function<bool()>> questions[] = {
        {"getWorldBounds", [&] { return !far.getWorldBounds().isEmpty(); }},
        {"checkOverlapAABB", [&] { return stranger.getShapes()[0]->checkOverlapAABB(all); }},
        {"getTriangle", [&] { return far.getTriangle(triangle, nullptr, nullptr, 0); }},
        {"overlapAABBTriangles", [&] { return !far.overlapAABBTriangles(all, {}).empty(); }},
        {"overlapAABBTriangles", [&] { return scene->overlapAABBTriangles(all, triangles) != 0; }},
        {"getIslandActorCount", [&] { return scene->getIslandActorCount(stranger) != 0; }},
        {"linearOBBSweep", [&] { return scene->linearOBBSweep({{2, 5, 2}, PhVec3(1)}, kAxisY * -9, {}, {}) != 0; }},
    };
    const auto askFromTheCompartment = [&] {
        for (const auto& [operation, finds] : questions) {
            EXPECT_FALSE(finds()) << operation;
            expectReport(std::string("PhysicsSDK: ") + operation +
                             ": A compartment's callback cannot reach outside it. Procedure call skipped to avoid a "
                             "deadlock!",
                         PhErrorCode::kInvalidOperation);
        }
        scene->lockQueries();
        // The floor lies near the guest, so it is answered from the copy: the box fits inside one
        // cell of the grid, which has two triangles.
        EXPECT_EQ(floor.overlapAABBTriangles({{0.1f, -1, 0.1f}, {0.9f, 1, 0.9f}}, {}).size(), 2u);
        scene->unlockQueries();
    };

    std::promise<void> mainIsInside, asked;
    std::once_flag mainOnce, compartmentOnce;
    const auto holdTheMainScene = [&] {
        // The span points at storage owned by the library. The compartment's question to the same
        // floor must not write there, so the contents are compared with a saved list after it has
        // asked.
        const std::span<const uint32_t> listed = floor.overlapAABBTriangles(all, {});
        const std::vector<uint32_t> before(listed.begin(), listed.end());
        mainIsInside.set_value();
        ASSERT_EQ(asked.get_future().wait_for(kPatience), std::future_status::ready);
        EXPECT_TRUE(std::ranges::equal(listed, before));
    };
    // Contacts with a mesh can call back more than once in a step, while the promises can be set
    // once; hence the once flags.
    listener.onModify = [&, mainThread = std::this_thread::get_id()] {
        if (std::this_thread::get_id() == mainThread) return std::call_once(mainOnce, holdTheMainScene);
        std::call_once(compartmentOnce, [&] {
            mainIsInside.get_future().wait_for(kPatience);
            askFromTheCompartment();
            asked.set_value();
        });
    };
    run(1);
    // Outside the callback the query works again and sees both grids: 2 * 4 * 4 cells * 2
    // triangles = 64.
    EXPECT_EQ(scene->overlapAABBTriangles(all, triangles), 64u);
    // Setting a promise twice throws, so this proves that the compartment's callback ran to its
    // end.
    EXPECT_THROW(asked.set_value(), std::future_error);
}

TEST_F(Compartments, AChangeFromTheMainScenesStepWaitsForTheirs) {
    addFloor();
    PhActor& guest = addGuest({1, kRestHeight, 1});
    PhActor& other = addGuest({3, kRestHeight, 3});
    for (PhActor* actor : {&guest, &addBody({-1, kRestHeight, -1}, kUnitBall)}) {
        actor->raiseActorFlag(PhActorFlag::kContactModification);
    }
    PhDistanceJointDesc desc;
    desc.actor = {&guest, &other};
    PhJoint& joint = *scene->createJoint(desc);
    run(5);

    const std::function<void()> changes[] = {
        [&] { joint.setBreakable(1000, 1000); },
        [&] { scene->setActorPairFlags(guest, other, PhContactPairFlag::kIgnorePair); },
        [&] { scene->setShapePairFlags(*guest.getShapes()[0], *other.getShapes()[0], PhContactPairFlag::kIgnorePair); },
    };
    for (const auto& change : changes) {
        std::promise<void> changed;
        // Starts as true, so the test also fails if the compartment's callback is never called.
        std::atomic<bool> changedUnderItsFeet = true;
        listener.onModify = [&, mainThread = std::this_thread::get_id()] {
            if (std::this_thread::get_id() == mainThread) {
                change();
                return changed.set_value();
            }
            // The wait has to be short and finite: the change cannot finish until this step ends,
            // so waiting for it without limit would deadlock. If it becomes ready here, it was
            // made during the step.
            changedUnderItsFeet =
                changed.get_future().wait_for(std::chrono::milliseconds(30)) == std::future_status::ready;
        };
        // Both steps are over when this returns, which matters because the callback refers to the
        // promise and flag of this iteration.
        run(1);
        EXPECT_FALSE(changedUnderItsFeet) << &change - changes;
    }
    EXPECT_EQ(joint.getBreakable().maxForce, 1000);
    // One record for the actor pair and one for the shape pair.
    EXPECT_EQ(scene->getNbPairs(), 2u);
}

TEST_F(Compartments, GiveTheSamePosesWithAnyThreadsThroughRandomCreationAndRelease) {
    // Plays the same random history and returns the final poses. The generator is seeded alike
    // each time but is also drawn from in contact callbacks, so a different order of reports would
    // change every later choice and show up in the poses.
    const auto play = [&](PhSceneFlags flags, uint32_t workers) {
        restart(flags, workers);
        addFloor();
        const std::array<PhCompartment*, 3> homes{nullptr, compartment, addCompartment()};
        std::mt19937 random(7);
        const auto place = [&] { return static_cast<float>(random() % 600) / 100; };
        const auto releaseAny = [&] {
            // Index 0 is the floor, created first, and is skipped. Releasing only above 20 keeps
            // at least 20 actors once that many exist.
            if (scene->getNbActors() > 20)
                scene->releaseActor(*scene->getActors()[1 + random() % (scene->getNbActors() - 1)]);
        };
        // Refers to locals of this call, so no step may run after play() returns until the next
        // call has replaced it.
        listener.onContact = [&](const PhContactPair&, PhContactPairFlags) { releaseAny(); };
        for (int step = 0; step < 100; ++step) {
            addTo(homes[random() % 3], {place(), 1, place()}, kUnitBox)
                .setContactReportFlags(PhContactPairFlag::kStartTouch);
            run(1);
        }
        std::vector<PhMat34> poses;
        for (const PhActor* actor : scene->getActors()) poses.push_back(actor->getGlobalPose());
        return poses;
    };
    const std::vector<PhMat34> alone = play({}, 0);
    EXPECT_GE(alone.size(), 20u);
    // Compared exactly, without a tolerance.
    EXPECT_EQ(play({PhSceneFlag::kSimulationThread, PhSceneFlag::kParallelStep}, 2), alone);
}

TEST_F(Compartments, SeeTheGroundAStepSoonerInSequenceAndAllocateNothingInASteadyStep) {
    // The number of steps for which a new guest still has no copies around it: two by default, one
    // when compartments step in sequence.
    for (const auto& [flags, blindSteps] : {std::pair{PhSceneFlags(), 2}, {PhSceneFlag::kSequentialCompartments, 1}}) {
        restart(flags);
        addFloor();
        // Kept awake so that its copy has to be updated in every step counted below.
        addBody({1, 0.5f, 3}, kUnitBall, {.wakeUpCounter = 100});
        PhActor& guest = addGuest({1, 0.5f, 1});
        guest.wakeUp(100);
        run(blindSteps);
        EXPECT_EQ(actorsAround(guest), 1u);
        run(1);
        EXPECT_EQ(actorsAround(guest), 3u);

        run(20);
        // Counted after 20 more steps, by which time buffers have grown to the size they need.
        const int allocations = allocator.allocations;
        run(20);
        EXPECT_EQ(allocator.allocations, allocations);
    }
}

TEST_F(Compartments, RefuseWhatTheyCannotDo) {
    // Each has one field out of range and keeps the defaults elsewhere.
    const CompartmentDescriptor faulty[] = {{.type = PhCompartmentType{3}},  {.type = PhCompartmentType{-1}},
                                            {.deviceCode = PhDeviceCode{1}}, {.gridHashCellSize = 0},
                                            {.gridHashTablePower = 32},      {.timeScale = -1}};
    for (const CompartmentDescriptor& desc : faulty) {
        EXPECT_EQ(scene->createCompartment(desc), nullptr);
        expectFault("Scene::createCompartment(): desc.isValid() fails!", "CompartmentDescriptor::");
    }
    PhCompartment* fluid =
        scene->createCompartment({.type = PhCompartmentType::kFluid, .deviceCode = PhDeviceCode::kAnyDevice});
    EXPECT_EQ(fluid->getDeviceCode(), PhDeviceCode::kFirstDevice);
    std::array<PhCompartment*, 3> listed{};
    uint32_t iterator = 0;
    // The two that were accepted, in order of creation; the refused ones left no entry. The
    // iterator remembers the position, so a second call returns 0.
    EXPECT_EQ(scene->getCompartmentArray(listed, iterator), 2u);
    EXPECT_THAT(listed, ElementsAre(compartment, fluid, nullptr));
    EXPECT_EQ(scene->getCompartmentArray(listed, iterator), 0u);

    // NAN is not less than 0, so a test for negative values alone would let it through. The flags
    // are refused in part: the restricted bit is reported and dropped, while continuous collision
    // still takes effect.
    expectRefusals(
        {{[&] { scene->getCompartmentArray({}, iterator); }, "Scene::getCompartmentArray(): dest buffer not valid!"},
         {[&] { compartment->setTimeScale(NAN); }, "The time scale must be nonnegative!"},
         {[&] { compartment->setFlags({kRestrictedScene, kContinuousCollision}); },
          "PH_CF_RESTRICTED_SCENE is immutable and can not be changed."}});
    EXPECT_EQ(compartment->getFlags(), kContinuousCollision);

    EXPECT_EQ(scene->createActor({.compartment = fluid, .shapes = {&kUnitBox}}), nullptr);
    expectReport("Attempt to create actor in non-rigid body type compartment!", PhErrorCode::kInvalidOperation);
    EXPECT_EQ(sdk.createScene(describeScene())->createActor({.compartment = compartment, .shapes = {&kUnitBox}}),
              nullptr);
    expectReport("Attempt to create actor in a compartment which does not belong to this scene!",
                 PhErrorCode::kInvalidOperation);

    // Two million units across, with cells of 4, would be half a million cells along each axis.
    addGuest({}, PhBoxShapeDesc(PhVec3(1e6f)));
    run(2);
    expectReport(
        "A body is too large for its compartment's gridHashCellSize, and will not meet the shapes of the main scene.",
        PhErrorCode::kWarning);
}

TEST_F(Compartments, ScenesNameAndTimeTheirProfileZones) {
    run(1);
    EXPECT_STREQ(scene->getProfileZone(16)->name, "PrHSM_TotalSimulationTime");
    EXPECT_EQ(scene->getProfileZone(16)->callCount, 1u);
    // Zone 0 takes at least as long as zone 16. Zone 5 is known but has not been entered, while
    // zone 6 does not exist and gives null.
    EXPECT_GE(scene->getProfileZone(0)->hierarchicalTime, scene->getProfileZone(16)->hierarchicalTime);
    EXPECT_EQ(scene->getProfileZone(5)->callCount, 0u);
    EXPECT_EQ(scene->getProfileZone(6), nullptr);

    // Of these four ids, 7 and 9 are kept, once each and in the order given.
    scene->setProfileZoneIds(std::array{7u, 9u, 7u, 3u});
    EXPECT_THAT(static_cast<ApiScene*>(scene)->getHardwareAbstraction().getProfileZoneIds(), ElementsAre(7, 9));
}

}  // namespace
}  // namespace ph::test
