/*
 * Checks what contact reports say about touching actors, what a user may change in contacts, and
 * what debug drawing shows. The stream test writes and reads a stream directly; the report tests
 * ask for events through flags, step a world and compare the events and streams of the latest run.
 * The tests allow for either order of the two actors in a pair, so they look up the side of their
 * own actor first and turn signs to suit.
 */
#include "tests/physics/scene/CoreWorld.h"

namespace ph {
namespace {

using enum PhContactPairFlag;
using testing::ElementsAre;

constexpr PhContactPairFlags kTouchReports{kStartTouch, kTouch, kEndTouch, kForces};

std::vector<PhContactPoint> pointsOf(PhContactStream stream) {
    std::vector<PhContactPoint> points;
    for (ContactStreamIterator it(stream); it.nextPair();) {
        while (it.nextPatch()) {
            while (it.nextPoint()) points.push_back(it.getPoint());
        }
    }
    return points;
}

TEST(ContactStream, ReadsBackWhatWasWrittenAndSkipsWhatIsNotAskedFor) {
    PhShape a, b, c;
    MeshContactBuffer writer;
    writer.reset();
    // The two contacts with normal y form one patch and the one with normal x a second; beginPair
    // opens the next pair.
    writer.beginPair(&a, &b, {PhContactStreamFlag::kFeatureIndices, PhContactStreamFlag::kPointForces});
    writer.addContact(kAxisY, {{1, 2, 3}, 0.01f, 7, {3, 0xFFFF}});
    writer.addContact(kAxisY, {{4, 5, 6}, -0.02f, 8, {0x10000, 5}});
    writer.addContact(kAxisX, {{7, 8, 9}, 0, 9});
    writer.beginPair(&c, &a, {});
    writer.addContact(kAxisX, {{0, 0, 1}, -0.5f, 10, {1, 2}});

    const std::vector<PhContactPoint> points = pointsOf(writer.getStream());
    ASSERT_EQ(points.size(), 4u);
    // The depth given as 0.01 is read back as a separation, with the sign turned.
    EXPECT_EQ(points[0].separation, -0.01f);
    EXPECT_THAT(points[0].featureIndices, ElementsAre(3, 0xFFFF));
    EXPECT_THAT(points[1].featureIndices, ElementsAre(0x10000, 5));
    EXPECT_EQ(points[2].force, 9);
    EXPECT_EQ(points[3].position, PhVec3(0, 0, 1));
    // The second pair did not ask for feature indices, so the 1 and 2 given with its contact are
    // not kept.
    EXPECT_THAT(points[3].featureIndices, ElementsAre(kNoFeature, kNoFeature));

    // The shape a is first in one pair and second in the other, and one call marks it in both.
    ContactStreamIterator::markShapeDeleted(writer.getStream(), &a);
    ContactStreamIterator it(writer.getStream());
    // Goes to the second patch without reading the points of the first, so the iterator must skip
    // them itself.
    ASSERT_TRUE(it.nextPair() && it.nextPatch() && it.nextPatch());
    EXPECT_EQ(it.getPatchNormal(), kAxisX);
    EXPECT_TRUE(it.isDeletedShape(0) && !it.isDeletedShape(1));
    ASSERT_TRUE(it.nextPair());
    EXPECT_TRUE(it.getShape(0) == &c && !it.isDeletedShape(0) && it.isDeletedShape(1));
    EXPECT_FALSE(it.nextPair());
}

TEST(ContactReport, ABoxLandsCarriesItsWeightAndLeaves) {
    CoreWorld world;
    world.addGround();
    PhActor& box = world.addBody({0, 0.6f, 0}, {.geometry = kUnitBox, .flags = PhShapeFlag::kPointForces});
    box.core->setContactReportFlags(kTouchReports);
    box.body().setWakeCounter(100);
    world.run(60);
    // Repeated events are listed once: 60 steps show one start and one unbroken touch.
    EXPECT_THAT(world.contactEvents(), ElementsAre(kStartTouch, kTouch));

    const CoreWorld::Contact resting = world.contacts.back();
    const int side = resting.pair.actors[0] == &box ? 0 : 1;
    const float up = side == 0 ? 1 : -1;
    EXPECT_NEAR(resting.pair.normalForceSum.y * up, kGravity, 0.2f);

    ContactStreamIterator it(resting.stream);
    ASSERT_TRUE(it.nextPair() && it.nextPatch());
    EXPECT_EQ(it.getShape(side), box.firstShape);
    EXPECT_NEAR(it.getPatchNormal().y, up, 1e-4f);
    float force = 0;
    for (const PhContactPoint& point : pointsOf(resting.stream)) {
        // The contacts lie under the corners, sunk by 0.05, and their forces add up to the weight.
        EXPECT_NEAR(std::fabs(point.position.x), 0.5f, 0.01f);
        EXPECT_NEAR(point.separation, -0.05f, 0.005f);
        force += point.force;
    }
    EXPECT_NEAR(force, kGravity, 0.2f);

    box.body().setGlobalPosition({0, 10, 0});
    world.run(5);
    ASSERT_EQ(world.contacts.size(), 1u);
    EXPECT_EQ(world.contacts[0].events, kEndTouch);
    ContactStreamIterator parted(world.contacts[0].stream);
    ASSERT_TRUE(parted.nextPair());
    EXPECT_EQ(parted.getShape(side), box.firstShape);
    // The stream still names the pair, but has no patch as nothing touches.
    EXPECT_FALSE(parted.nextPatch());
}

TEST(ContactReport, IsMadePerActorPairAndEndsWithTheLastShape) {
    CoreWorld world;
    world.addGround();
    PhActor& table = world.addBody({0, 0.45f, 0}, {.geometry = kUnitBox, .localPose = {.p = {-1, 0, 0}}});
    PhShape& second = world.addShape(table, {.geometry = kUnitBox, .localPose = {.p = {1, 0, 0}}});
    world.scene->getPairFilter().setActorGroupPairFlags(0, 0, kTouchReports);
    world.run(2);
    // One report for each of the two steps, not one for each shape. Four corners on each of two
    // boxes make the 8 points.
    EXPECT_EQ(world.contacts.size(), 2u);
    EXPECT_EQ(pointsOf(world.contacts.back().stream).size(), 8u);

    // A new contact manager is no new touch.
    table.core->setActorFlags(PhActorFlag::kPerPointFriction);
    world.run(2);
    EXPECT_THAT(world.contactEvents(), ElementsAre(kTouch));

    second.core->release();
    // With both shapes gone the touch of the actors ends once, not once per shape.
    table.shape().release();
    world.scene->releaseDeferred();
    world.run(3);
    ASSERT_EQ(world.contacts.size(), 1u);
    EXPECT_EQ(world.contacts[0].events, kEndTouch);
    const int side = world.contacts[0].pair.actors[0] == &table ? 0 : 1;
    for (ContactStreamIterator it(world.contacts[0].stream); it.nextPair();) {
        EXPECT_TRUE(it.isDeletedShape(side) && !it.isDeletedShape(1 - side));
    }
}

TEST(ContactReport, AnActorReleasedInACallbackIsFlaggedInLaterReportsAndMakesNoNewOnes) {
    CoreWorld world;
    world.addGround();
    PhActor& box = world.addBody({0, 0.45f, 0}, {kUnitBox});
    box.core->setContactReportFlags(kTouchReports);
    world.onContact = [&](const PhContactPair&) { box.core->release(); };
    // The first callback releases the box while a second report is already waiting. That one still
    // comes, with the box flagged as deleted, and the next step adds none.
    world.run(2, 2);

    ASSERT_EQ(world.contacts.size(), 2u);
    const int side = world.contacts[1].pair.actors[0] == &box ? 0 : 1;
    EXPECT_TRUE(world.contacts[1].pair.actorDeleted[side] && !world.contacts[1].pair.actorDeleted[1 - side]);
    ContactStreamIterator it(world.contacts[1].stream);
    EXPECT_TRUE(it.nextPair() && it.isDeletedShape(side));
}

TEST(ContactReport, AShapeWithoutResponseIsReportedAsItFallsThrough) {
    using enum PhContactPairFlag;
    CoreWorld world;
    world.addStatic({kUnitBox});
    PhActor& ghost = world.addBody({0, 1.5f, 0}, {.geometry = kUnitBall, .flags = PhShapeFlag::kDisableResponse});
    ghost.core->setContactReportFlags({kStartTouch, kEndTouch});
    world.run(50);
    EXPECT_EQ(world.contactEvents(), (std::vector<PhContactPairFlags>{kStartTouch, kEndTouch}));
    // 50 steps of free fall take one second, so the speed equals kGravity only if the box did not
    // slow the ball.
    EXPECT_NEAR(ghost.body().getLinearVelocity().y, -kGravity, 1e-3f);
}

TEST(ContactReport, OnlyAHardLandingPassesTheThreshold) {
    for (const float speed : {0.1f, 5.0f}) {
        CoreWorld world;
        world.addGround();
        PhActor& ball = world.addBody({0, 0.46f, 0}, {kUnitBall});
        ball.body().setLinearVelocity({0, -speed, 0});
        // The landing at 5 exceeds the threshold of 2 and the one at 0.1 does not. The load at
        // rest stays below it, so the event ends again within the ten steps.
        ball.body().setContactReportThreshold(2);
        ball.core->setContactReportFlags({kStartTouchAboveThreshold, kEndTouchAboveThreshold});
        world.run(10);
        std::vector<PhContactPairFlags> expected;
        if (speed > 2) expected = {kStartTouchAboveThreshold, kEndTouchAboveThreshold};
        EXPECT_EQ(world.contactEvents(), expected);
    }
}

TEST(ContactReport, ASlidingLoadStaysAboveItsThresholdAndShowsItsFriction) {
    for (const bool perPointFriction : {true, false}) {
        CoreWorld world({.gravity = {0, -kGravity, 0},
                         .defaultMaterial = {.dynamicFriction = 0.25f},
                         .perPointFriction = perPointFriction});
        world.addGround();
        PhActor& sledge = world.addBody({0, 0.45f, 0}, {kUnitBox});
        sledge.body().setLinearVelocity({10, 0, 0});
        // Half of what gravity gives a unit mass in one step, so the resting load alone stays
        // above it.
        sledge.body().setContactReportThreshold(kGravity * kDt / 2);
        sledge.core->setContactReportFlags({kStartTouchAboveThreshold, kTouchAboveThreshold, kForces});
        world.run(20);
        EXPECT_THAT(world.contactEvents(), ElementsAre(kStartTouchAboveThreshold, kTouchAboveThreshold));
        const float speed = sledge.body().getLinearVelocity().x;
        world.run(1);
        // The loss of speed over one step gives the friction on a unit mass, which the reported
        // sum must match.
        const float force = (sledge.body().getLinearVelocity().x - speed) / kDt;
        const PhContactPair& pair = world.contacts.back().pair;
        EXPECT_NEAR(pair.frictionForceSum.x * (pair.actors[0] == &sledge ? 1 : -1), force, 0.05f);
        EXPECT_LT(force, -0.2f * kGravity);
    }
}

TEST(ContactReport, NewFlagsDoNotInterruptTheTouchOfASleepingPair) {
    // Moved by 0.9 in x and z, the ball is at least 0.4 * sqrt(2) = 0.57 from the box's corner,
    // more than its radius of 0.5, although their bounds still overlap. Unmoved, it must bring no
    // second kStartTouch.
    for (const auto& [shift, events] : {std::pair{0.0f, std::vector<PhContactPairFlags>{}}, {0.9f, {kEndTouch}}}) {
        CoreWorld world;
        world.addGround();
        world.addBody({0, 0.45f, 0}, {kUnitBox});
        PhActor& upper = world.addBody({0, 1.4f, 0}, {kUnitBall});
        upper.core->setContactReportFlags({kStartTouch, kEndTouch});
        world.run(100);
        ASSERT_TRUE(upper.body().isSleeping());

        upper.core->setContactReportFlags({kStartTouch, kEndTouch, kForces});
        world.run(2);
        EXPECT_THAT(world.contacts, testing::IsEmpty());
        upper.body().setGlobalPosition(upper.position() + PhVec3(shift, 0, shift));
        upper.body().setWakeCounter(1);
        world.run(2);
        EXPECT_EQ(world.contactEvents(), events);
    }
}

TEST(ContactModification, ChangesOrDisablesTheContactsOfActorsThatAskForIt) {
    struct Modifier : PhUserContactModify {
        bool keep = true;
        // The field that was altered is named in changes; returning false drops the contact
        // altogether.
        bool modifyContact(PhContactChanges& changes, const PhShape*, const PhShape*, uint32_t, uint32_t,
                           PhModifiableContact& contact) override {
            contact.restitution = 1;
            changes = PhContactChange::kRestitution;
            return keep;
        }
    };

    // With a restitution of 1 the ball rebounds at the speed of 4 it came with; without its
    // contact it passes through the ground at that speed. This scene has no gravity, which would
    // alter both.
    for (const auto& [keep, speedAfter] : {std::pair{true, 4.0f}, {false, -4.0f}}) {
        Modifier modifier;
        modifier.keep = keep;
        CoreWorld world({.callbacks = {.contactModify = &modifier}});
        world.addGround();
        PhActor& modified = world.addBody({0, 0.6f, 0}, {kUnitBall});
        PhActor& plain = world.addBody({5, 0.6f, 0}, {kUnitBall});
        modified.core->setActorFlags(PhActorFlag::kContactModification);
        for (PhActor* ball : {&modified, &plain}) ball->body().setLinearVelocity({0, -4, 0});
        world.run(8);
        EXPECT_NEAR(modified.body().getLinearVelocity().y, speedAfter, 0.01f);
        EXPECT_NEAR(plain.body().getLinearVelocity().y, 0, 0.01f);
    }
}

TEST(DebugDrawing, ShowsOnlyWhatTheParametersAskFor) {
    struct Case {
        PhParameter parameter;
        size_t lines;
    };
    using enum PhParameter;
    // A box and its bounds have 12 edges each. Its four contacts give one line each for the
    // normals and three each for the points; a body of one shape draws no compound bounds.
    for (const auto [parameter, lines] : {Case{kVisualizeShapes, 12},
                                          {kVisualizeShapeBounds, 12},
                                          {kVisualizeContactNormal, 4},
                                          {kVisualizeContactPoint, 12},
                                          {kVisualizeCompoundBounds, 0}}) {
        CoreWorld world;
        world.addGround();
        world.addBody({0, 0.45f, 0}, {.geometry = kUnitBox, .flags = PhShapeFlag::kVisualization});
        const auto countLines = [&] {
            world.run(2);
            return world.scene->getDebugRenderableBuffer().getRenderable().lines.size();
        };
        world.sdk.setParameter(parameter, 1);
        // Until the scale is set nothing is drawn, although the parameter is on.
        EXPECT_EQ(countLines(), 0u);
        world.sdk.setParameter(kVisualizationScale, 1);
        EXPECT_EQ(countLines(), lines);
    }
}

}  // namespace
}  // namespace ph
