/*
 * Tests contacts generated from real shapes, from single impacts to a settled heap, along with
 * touch events, impulse reports and edits made in mid-step. A test adds bodies to the fixture's
 * world, joins them explicitly through `pair`, and steps; bodies that are not paired pass through
 * each other, which lets several scenes share one world. A step can be split into contact
 * generation and solving, so that a test can change contacts or poses in between. Bodies come to
 * rest sunk by the contact distance, and many scenes start at that height to be free of
 * correction.
 */
#include <gmock/gmock.h>

#include "physics/dynamics/context/DynRegistry.h"
#include "tests/physics/dynamics/LowWorld.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph {
namespace {

/// Runs each test with patches and with contacts that are solved one by one.
class Contacts : public testing::TestWithParam<bool> {
protected:
    // The parameter overrides whatever the descriptor says, so each scene runs with both kinds of
    // contacts.
    DynHandle pair(const LowWorld::Body& a, const LowWorld::Body& b, DynManagerDesc desc = {}) const {
        desc.modifiableContacts = GetParam();
        return world.pair(a, b, desc);
    }

    // Centre height of a resting ball of radius 0.5 or a unit box lying flat: the half size less
    // the depth that contacts tolerate.
    static constexpr float kRestHeight = 0.5f - kContactDistance;
    const LowWorld world;
};

INSTANTIATE_TEST_SUITE_P(Modifiable, Contacts, testing::Bool());

TEST_P(Contacts, BodiesRestSunkByTheContactDistanceInEitherOrder) {
    const auto sphere = world.add(LowWorld::falling({0, 1, 0}));
    const auto box = world.add(LowWorld::falling({5, 1, 0}), kUnitBox);
    // The ground is the first body here and the second in the box's pair, which covers both
    // orders.
    const DynHandle underSphere = pair(world.ground, sphere);
    pair(box, world.ground);
    world.run(100);
    EXPECT_NEAR(sphere.position().y, kRestHeight, 1e-4f);
    EXPECT_NEAR(box.position().y, kRestHeight, 1e-3f);

    // The sphere has settled by now, so stale contacts would leave it where it is. With the new
    // distance it must sink to 0.5 - 0.2 = 0.3.
    DynManagerSetFloat(underSphere, DynManagerFloat::kContactDistance, 0.2f);
    world.run(50);
    EXPECT_NEAR(sphere.position().y, 0.3f, 1e-4f) << "a pair at rest follows a new distance";
}

TEST_P(Contacts, AStackOfBoxesStaysStanding) {
    LowWorld::Body top = world.ground;
    for (int level = 0; level < 5; ++level) {
        // Odd levels are shifted by 0.02, so the stack is slightly uneven. A box is paired just
        // with the one beneath it.
        const auto box = world.add(LowWorld::falling({0.02f * (level % 2), 0.5f + level, 0}), kUnitBox);
        pair(box, top, {.staticFriction = 0.5f, .dynamicFriction = 0.5f});
        top = box;
    }
    world.run(500);
    // The fifth box has its centre at 4.5, and each of the five contacts below it lets the stack
    // sink by one contact distance.
    EXPECT_NEAR(top.position().y, 4.5f - 5 * kContactDistance, 0.05f);
    EXPECT_NEAR(std::hypot(top.position().x, top.position().z), 0, 0.1f);
}

// Rounding decides which heap forms. In some a few bodies slip late, or creep on where they are wedged, so this asks
// only what holds for all of them.
TEST_P(Contacts, AHeapOfEveryKindOfShapeComesToRestAboveTheGround) {
    constexpr LowGeometry kKinds[] = {kUnitBox, LowGeometry::sphere(0.5f), LowGeometry::capsule(0.5f, 0.4f)};
    const DynManagerDesc material{.staticFriction = 0.6f, .dynamicFriction = 0.5f};
    test::RandomGeometry random(0.4f);
    std::vector<LowWorld::Body> bodies;
    for (int i = 0; i < 24; ++i) {
        // Bodies start in two columns and twelve layers, 2.6 apart, plus a random offset. Body 5,
        // for example, gets column 5 % 2 = 1 and layer 5 / 2 = 2, so x = 2.6 and y = 2.1 + 5.2 =
        // 7.3.
        DynAtomDesc desc = LowWorld::falling(random.point() + PhVec3(i % 2 * 2.6f, 2.1f + i / 2 * 2.6f, 0));
        desc.pose.q = random.quaternion();
        desc.damping = {0.5f, 2};
        const auto body = world.add(desc, kKinds[i % 3]);
        pair(body, world.ground, material);
        // Pairing with each earlier body covers every combination once: 276 pairs among 24 bodies,
        // besides the 24 with the ground.
        for (const auto& other : bodies) pair(body, other, material);
        bodies.push_back(body);
    }

    const auto getPlaces = [&] {
        std::vector<PhVec3> places;
        for (const auto& body : bodies) places.push_back(body.position());
        return places;
    };

    // Thirty seconds to settle, followed by ten windows of one second in which rest is judged.
    world.run(1500);
    std::vector<bool> hasRested(bodies.size());
    for (int second = 0; second < 10; ++second) {
        const std::vector<PhVec3> before = getPlaces();
        world.run(50);
        const std::vector<PhVec3> after = getPlaces();
        float rise = 0;
        for (size_t i = 0; i < bodies.size(); ++i) {
            // A low speed at the end of a window is not enough, as a slow creep would pass; the
            // body must also have moved less than 0.01 during it. Resting in one window suffices,
            // so a late slip is forgiven.
            const bool couldSleep = bodies[i].velocity().length() < 0.15f;
            if (couldSleep && distance(before[i], after[i]) < 0.01f) hasRested[i] = true;
            // Rises and falls are summed over the whole heap, so one body tipping up while others
            // sink is allowed.
            rise += after[i].y - before[i].y;
            ASSERT_GT(after[i].y, kRestHeight - 0.01f);
            for (size_t other = 0; other < i; ++other) {
                ASSERT_GT(distance(after[i], after[other]), 0.9f) << "every shape holds a ball of radius 0.5";
            }
        }
        EXPECT_LT(rise, 0.1f) << "the heap gains no energy";
    }

    std::array<int, std::size(kKinds)> restless{};
    // Bodies were created in the order of the kinds, so the index modulo 3 is the kind.
    for (size_t i = 0; i < bodies.size(); ++i) restless[i % restless.size()] += !hasRested[i];
    EXPECT_THAT(restless, testing::Each(testing::Le(4))) << "of the eight of each kind";
}

TEST_P(Contacts, OnlyApproachesBeyondTheThresholdBounce) {
    // The ball starts at its resting height, in contact and without error to correct. An approach
    // at 4 returns half its speed, while one at 1 is too slow and is simply stopped.
    for (const auto& [approach, departure] : {std::pair{-4.0f, 2.0f}, {-1.0f, 0.0f}}) {
        const auto ball = world.add(LowWorld::weightless({0, kRestHeight, 0}, {0, approach, 0}));
        pair(ball, world.ground, {.restitution = 0.5f});
        world.run(1);
        EXPECT_NEAR(ball.velocity().y, departure, 1e-4f);
    }
}

TEST_P(Contacts, EqualBallsExchangeVelocitiesUnlessOneDominates) {
    // With equal weight the balls swap their speeds. A factor of 0 makes the hitter immovable for
    // this pair: it keeps its 4, and full restitution sends the target off 4 faster, at 8.
    for (const auto& [dominance, hitterAfter, targetAfter] : {std::tuple{1.0f, 0.0f, 4.0f}, {0.0f, 4.0f, 8.0f}}) {
        const auto hitter = world.add(LowWorld::weightless({0, 5, 0}, {4, 0, 0}));
        const auto target = world.add(LowWorld::weightless({0.96f, 5, 0}));
        pair(hitter, target, {.restitution = 1, .dominance0 = dominance});
        world.run(1);
        EXPECT_NEAR(hitter.velocity().x, hitterAfter, 1e-4f);
        EXPECT_NEAR(target.velocity().x, targetAfter, 1e-4f);
    }
}

TEST_P(Contacts, AnOffCentreHitKeepsLinearAndAngularMomentum) {
    DynAtomDesc tumbling = LowWorld::weightless({0, 5, 0}, {3, 0, 0});
    tumbling.pose.q = PhQuat::fromAxisAngle(PhVec3(1, 2, 3).unit(), 0.4f);
    const auto hitter = world.add(tumbling, kUnitBox);
    const auto target = world.add(LowWorld::weightless({1.5f, 5.4f, 0.2f}), kUnitBox);
    pair(hitter, target, {.staticFriction = 0.3f, .dynamicFriction = 0.3f});
    world.run(25);

    PhVec3 linear;
    PhVec3 angular;
    for (const DynAtomState& state : {hitter.state(), target.state()}) {
        linear += state.velocity.linear;
        // Momentum is taken about the hitter's starting point. It moves straight through that
        // point without spin, so the sum is zero from the start. The unit cubes have mass 1 and
        // inertia 1/6.
        angular += cross(state.pose.p - PhVec3(0, 5, 0), state.velocity.linear) + state.velocity.angular / 6;
    }
    // Makes sure that the hit took place, since without it the sums below would be preserved
    // trivially.
    EXPECT_GT(target.velocity().x, 0.5f);
    EXPECT_NEAR(distance(linear, {3, 0, 0}), 0, 1e-4f);
    EXPECT_NEAR(angular.length(), 0, 0.02f);
}

TEST_P(Contacts, SlidingFrictionIsLimitedByTheNormalImpulse) {
    for (const LowGeometry& geometry : {LowGeometry::sphere(0.5f), kUnitBox}) {
        DynAtomDesc desc = LowWorld::falling({0, kRestHeight, 0}, {10, 0, 0});
        // No inverse inertia means that the body cannot turn, so the ball slides instead of
        // starting to roll.
        desc.inverseMass.inertia = {};
        const auto body = world.add(desc, geometry);
        pair(body, world.ground, {.staticFriction = 0.4f, .dynamicFriction = 0.2f});
        world.run(50);
        // Over one second friction takes 0.2 * 9.81 = 1.96 from the speed. The higher static
        // coefficient must not apply to a sliding body.
        EXPECT_NEAR(10 - body.velocity().x, 0.2f * kGravity, 0.05f);
    }
}

TEST_P(Contacts, ABodyThatIsOnlyPushedOutOfTheGroundIsNotBraked) {
    // The ball starts 0.04 too deep and has no weight. The push that lifts it out is a correction
    // of position, and friction must not take it for a load.
    const auto body = world.add(LowWorld::weightless({0, kRestHeight - 0.04f, 0}, {1, 0, 0}));
    pair(body, world.ground, {.staticFriction = 0.5f, .dynamicFriction = 0.5f});
    world.run(1);
    EXPECT_GT(body.position().y, kRestHeight - 0.03f);
    EXPECT_NEAR(distance(body.velocity(), {1, 0, 0}), 0, 1e-5f);
}

TEST_P(Contacts, StaticFrictionHoldsWhatDynamicFrictionCannotAndHoldsAgainAfterASlide) {
    DynAtomDesc desc = LowWorld::falling({0, kRestHeight, 0});
    desc.inverseMass.inertia = {};
    const auto puck = world.add(desc);
    pair(puck, world.ground, {.staticFriction = 0.6f, .dynamicFriction = 0.2f, .persistenceTolerance = 0.01f});
    // The pull is a share of the weight and replaces the atom's whole linear acceleration, so
    // gravity is set along with it.
    const auto distanceUnderPull = [&](float shareOfWeight, int steps) {
        const float before = puck.position().x;
        DynAtomSetVec(puck.atom, DynAcceleration{.linear = PhVec3(shareOfWeight, -1, 0) * kGravity});
        world.run(steps);
        return puck.position().x - before;
    };
    // A pull of 0.4 stays below the static 0.6 and holds for four seconds. At 0.7 the puck breaks
    // loose and accelerates with 0.7 - 0.2 of gravity, covering about 0.39 in 20 steps.
    EXPECT_NEAR(distanceUnderPull(0.4f, 200), 0, 1e-3f);
    EXPECT_GT(distanceUnderPull(0.7f, 20), 0.3f);
    const float speed = puck.velocity().x;
    distanceUnderPull(0.4f, 50);
    EXPECT_NEAR(puck.velocity().x - speed, (0.4f - 0.2f) * kGravity, 0.01f) << "the same pull now keeps it sliding";
    // The puck moves at about 3.9 by now, and braking with 0.2 of gravity takes about 100 steps.
    // The remaining 50 let static friction take hold again before the last pull.
    distanceUnderPull(0, 150);
    EXPECT_NEAR(distanceUnderPull(0.4f, 200), 0, 1e-3f);
}

TEST_P(Contacts, StaticFrictionHoldsABoxAgainstASidewaysPull) {
    DynAtomDesc desc = LowWorld::falling({0, kRestHeight, 0});
    // Unlike the puck, this box can turn, so its contacts must hold it for ten seconds against
    // creeping and tilting alike.
    desc.acceleration.linear.x = 0.3f * kGravity;
    const auto box = world.add(desc, kUnitBox);
    pair(box, world.ground, {.staticFriction = 0.6f, .dynamicFriction = 0.6f});
    world.run(500);
    EXPECT_NEAR(box.position().x, 0, 0.01f);
}

TEST_P(Contacts, BothWallsOfAGrooveCarryAndBrakeWithinOnePair) {
    DynAtomDesc desc = LowWorld::falling({0, kRestHeight, 0}, {0, 0, 10});
    desc.inverseMass.inertia = {};
    const auto ball = world.add(desc);
    const DynHandle manager = pair(ball, world.ground, {.staticFriction = 0.2f, .dynamicFriction = 0.2f});
    // Contacts are fed in through the pair's internal callback, which stands in for the collision
    // routine.
    SimContactCallback& contacts =
        DynContextOfHandle(manager)->narrowPhase.getManager(DynHandleIndex(manager))->getCallback();

    for (int step = 0; step < 50; ++step) {
        // The ground's one contact gives way to those of two walls.
        world.generateContacts();
        // Beginning anew discards what generation has just found, so this has to come between
        // generation and solving.
        contacts.beginContacts();
        // The normals have length 1 and carry the weight with 0.8 of their impulses. Together the
        // walls thus push with 9.81 / 0.8 = 12.3, and friction of 0.2 brakes by about 2.45 in a
        // second.
        for (const PhVec3& normal : {PhVec3(0.6f, 0.8f, 0), PhVec3(-0.6f, 0.8f, 0)}) {
            // How far the ball is below its resting place along this normal. At that place the
            // separation is exactly the tolerated depth, so the solver has nothing to correct.
            const float sunk = dot(PhVec3(0, kRestHeight, 0) - ball.position(), normal);
            contacts.addContact(
                {.point = ball.position() - normal * 0.5f, .normal = normal, .separation = -kContactDistance - sunk});
        }
        contacts.endContacts();
        world.solve();
    }
    EXPECT_NEAR(ball.position().x, 0, 0.01f);
    EXPECT_NEAR(ball.position().y, kRestHeight, 0.01f);
    // Friction across the groove may wedge the ball a little, or bear some of its weight.
    EXPECT_NEAR(10 - ball.velocity().z, 0.2f * kGravity / 0.8f, 0.6f);
}

TEST_P(Contacts, APairThatDidNotMoveOrWasAsleepStillResistsAPush) {
    for (const bool slept : {false, true}) {
        const auto ball = world.add(LowWorld::weightless({0, kRestHeight + 1e-4f, 0}));
        const DynHandle manager = pair(ball, world.ground);
        // Three steps without motion give the pair a chance to reuse old contacts. The push that
        // follows would carry the ball 0.2 down in one step if those contacts no longer resisted.
        world.run(3);
        if (slept) {
            DynManagerDeactivate(manager);
            DynManagerActivate(manager);
        }
        DynAtomSetVec(ball.atom, DynVelocity{.linear = {0, -10, 0}});
        world.run(1);
        EXPECT_NEAR(ball.position().y, kRestHeight, 1e-3f) << slept;
    }
}

TEST_P(Contacts, TouchEventsFollowChangesOfGeometryEvenWithoutResponse) {
    int owner = 0;
    const auto ball = world.add(LowWorld::weightless({0, 1, 0}));
    const DynHandle manager = pair(ball, world.ground, {.userData = &owner, .noResponse = true});
    // Runs one step and returns the counts of touches begun and ended in it, in that order.
    const auto eventsAfterStep = [this] {
        world.run(1);
        return DynContextGetTouchEventCounts(world.context);
    };
    EXPECT_THAT(eventsAfterStep(), testing::FieldsAre(0, 0));

    // The ball's centre is at 1, so radius 2 reaches the ground and 0.5 does not. Only the change
    // is an event: the next step reports nothing although the touch lasts, and without response
    // the ball stays at 1.
    DynShapeSetFloat(ball.shape, DynShapeFloat::kRadius, 2);
    EXPECT_THAT(eventsAfterStep(), testing::FieldsAre(1, 0));
    DynTouchRecord started{};
    DynContextGetTouchEvents(world.context, &started, nullptr);
    EXPECT_THAT(started, testing::FieldsAre(manager, &owner));
    EXPECT_THAT(eventsAfterStep(), testing::FieldsAre(0, 0));
    EXPECT_EQ(ball.position().y, 1);

    DynShapeSetFloat(ball.shape, DynShapeFloat::kRadius, 0.5f);
    EXPECT_THAT(eventsAfterStep(), testing::FieldsAre(0, 1));

    // Steps without change come first, so the pair is at rest when the shape moves and must notice
    // the new pose by itself.
    world.run(3);
    DynBodyShapeSetPose(ball.bodyShape, {.p = {0, -0.8f, 0}});
    EXPECT_THAT(eventsAfterStep(), testing::FieldsAre(1, 0)) << "the shape has moved on its atom";

    world.run(3);
    world.generateContacts();
    // Contacts for this step already exist when the atom moves, so the loss of touch can be found
    // only in the next step. The move must not be forgotten by then.
    DynAtomSetPose(ball.atom, {.p = {0, 3, 0}});
    world.solve();
    EXPECT_THAT(eventsAfterStep(), testing::FieldsAre(0, 1)) << "the atom was moved in mid-step";
}

TEST_P(Contacts, ARestingBodyIsPushedOutWhenItMayNoLongerLieSoDeep) {
    const auto ball = world.add(LowWorld::weightless({0, 0.31f, 0}));
    const DynHandle manager = pair(ball, world.ground);
    // With 0.2 allowed, the ball may lie as low as 0.3, so at 0.31 nothing pushes it and it stays
    // exactly in place. Restoring the smaller distance must wake this idle pair.
    DynManagerSetFloat(manager, DynManagerFloat::kContactDistance, 0.2f);
    world.run(3);
    ASSERT_EQ(ball.position().y, 0.31f);
    DynManagerSetFloat(manager, DynManagerFloat::kContactDistance, kContactDistance);
    world.run(100);
    EXPECT_NEAR(ball.position().y, kRestHeight, 0.01f);
}

TEST_P(Contacts, ReadBackTheirPlaceAndTheWeightTheyCarry) {
    const auto box = world.add(LowWorld::falling({3, kRestHeight, 0}), kUnitBox);
    const DynHandle manager = pair(box, world.ground, {.accumulateImpulses = true});
    world.run(20);

    const std::vector<DynHandle> contacts = LowWorld::contactsOf(manager);
    // One contact for each corner of the lower face, at x = 2.5 and x = 3.5.
    ASSERT_EQ(contacts.size(), 4u);
    float impulse = 0;
    for (const DynHandle contact : contacts) {
        const PhPose frame = DynContactConstraintGetPose(contact, DynContactPose::kFrame1);
        // The frame's x axis is the contact normal and points up, so the x part of each impulse is
        // its share of the weight. The four together make 0.1962 per step.
        EXPECT_NEAR(frame.rotate(kAxisX).y, 1, 1e-5f);
        EXPECT_NEAR(std::fabs(frame.p.x - 3), 0.5f, 1e-3f);
        impulse += DynContactConstraintGetVec(contact, DynContactVec::kImpulse).x;
    }
    EXPECT_NEAR(impulse, kGravity * kDt, 1e-3f);
}

TEST_P(Contacts, PairsAreListedWhenTheirSummedImpulsePassesTheThreshold) {
    // The box presses with 0.1962 per step, between the two thresholds. A single corner carries
    // about 0.05, so the first case is listed only if the corners are added up.
    for (const auto& [threshold, listed] : {std::pair{0.15f, 1u}, {0.25f, 0u}}) {
        DynAtomDesc desc = LowWorld::falling({0, kRestHeight, 0});
        desc.contactReportThreshold = threshold;
        const auto box = world.add(desc, kUnitBox);
        const DynHandle manager = pair(box, world.ground);
        world.run(20);
        ASSERT_EQ(DynContextGetAtomPairCount(world.context), listed);
        // Filled beforehand with the values expected of a listed pair, so the same check holds in
        // both rounds: the unlisted one must leave the record alone. The ground has no atom.
        DynAtomPair atoms{kDynNoHandle, box.atom};
        DynContextGetAtomPairs(world.context, &atoms);
        EXPECT_THAT(atoms, testing::FieldsAre(kDynNoHandle, box.atom));
        // Removes the pair, so the next round counts its own alone.
        DynManagerDestroy(manager);
    }
}

TEST_P(Contacts, AContactThatDoesNotPushCountsNothingTowardsTheThreshold) {
    // The ball starts 0.001 deep and sinks another 0.02 in the step, which the contact distance
    // still allows. The contact exists but exerts no impulse, so the speed stays at -1 and no pair
    // is listed.
    DynAtomDesc desc = LowWorld::weightless({0, 0.499f, 0}, {0, -1, 0});
    desc.contactReportThreshold = 3;
    const auto ball = world.add(desc);
    pair(ball, world.ground);
    world.run(1);
    EXPECT_EQ(ball.velocity().y, -1);
    EXPECT_EQ(DynContextGetAtomPairCount(world.context), 0u);
}

TEST_P(Contacts, OnlyModifiableOnesCanBeChangedOrRemovedAndOnlyForOneStep) {
    const auto weaken = [](DynHandle contact) {
        DynContactConstraintSetFloat(contact, DynContactFloat::kMaxImpulse, 0);
    };
    // The unary plus turns the lambda into a function pointer, giving both edits one type to loop
    // over.
    for (void (*edit)(DynHandle) : {+weaken, &DynContactConstraintDestroy}) {
        const auto ball = world.add(LowWorld::weightless({0, kRestHeight, 0}, {0, -1, 0}));
        const DynHandle manager = pair(ball, world.ground);
        world.generateContacts();
        // The edit has to fall between generation and solving. With modifiable contacts the ball
        // passes at full speed; otherwise the edit has no effect and it is stopped.
        edit(LowWorld::contactsOf(manager).at(0));
        world.solve();
        EXPECT_NEAR(ball.velocity().y, GetParam() ? -1 : 0, 1e-4f);
        // Generation makes the contact anew, unedited, so the ball stops in this step in either
        // mode.
        world.run(1);
        EXPECT_NEAR(ball.velocity().y, 0, 1e-4f);
    }
}

}  // namespace
}  // namespace ph
