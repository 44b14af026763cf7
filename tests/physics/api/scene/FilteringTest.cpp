/*
 * Checks what decides whether two bodies collide and which of them is pushed: dominance groups,
 * flags on pairs of actors, groups or shapes, and group masks. Most tests set a rule, call collide
 * and compare the two speeds that it returns. The balls are put back at the start of each call, so
 * several rules can be tried in one test, but the rules themselves stay in the scene until they
 * are replaced.
 */
#include "physics/api/joints/PhJointDesc.h"
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using enum PhContactPairFlag;

class Filtering : public PhysicsTest {
protected:
    Filtering() { scene->setGravity({}); }

    /// Throws one ball at the other. Returns their speeds afterwards.
    std::pair<float, float> collide() {
        hitter.setGlobalPosition({0, 5, 0});
        target.setGlobalPosition({1.5f, 5, 0});
        hitter.setLinearVelocity({4, 0, 0});
        target.setLinearVelocity({});
        run(25);
        return {std::round(hitter.getLinearVelocity().x), std::round(target.getLinearVelocity().x)};
    }

    // Equal masses that do not bounce share the speed of 4 as 2 and 2.
    static constexpr std::pair kSharedMomentum{2.0f, 2.0f};
    static constexpr std::pair kPassedThrough{4.0f, 0.0f};

    // The counter keeps both balls awake, so the target is not asleep when it is hit after a long
    // rest.
    PhActor& hitter = addBody({}, kUnitBall, {.wakeUpCounter = kMaxFloat});
    PhActor& target = addBody({}, kUnitBall, {.wakeUpCounter = kMaxFloat});
};

TEST_F(Filtering, ADominancePairSaysWhichSideIsPushed) {
    hitter.setDominanceGroup(1);
    target.setDominanceGroup(2);
    EXPECT_EQ(collide(), std::pair(4.0f, 4.0f)) << "at first the lower group is not pushed";
    // A 1 means that the side is pushed. Named in the other order, the pair reads {1, 0}: the
    // hitter in group 1 is stopped, and the target in group 2 does not move.
    scene->setDominanceGroupPair(2, 1, {0, 1});
    EXPECT_EQ(scene->getDominanceGroupPair(1, 2), (PhConstraintDominance{1, 0}));
    EXPECT_EQ(collide(), std::pair(0.0f, 0.0f));
    scene->setDominanceGroupPair(1, 2, {1, 1});
    EXPECT_EQ(collide(), kSharedMomentum);

    // The world, whose group is 0, holds even those whom that group does not push.
    scene->setDominanceGroupPair(0, 1, {1, 0});
    PhActor& standing = addBody({9, kRestHeight, 0}, kUnitBox);
    PhActor& hanging = addBody({12, 5, 0}, kUnitBox);
    for (PhActor* actor : {&standing, &hanging}) actor->setDominanceGroup(1);
    PhFixedJointDesc joint;
    // The second actor is left unset, so the joint ties the box to the world.
    joint.actor[0] = &hanging;
    DynJointDescAnchorFromWorld(joint, hanging.getGlobalPosition());
    scene->createJoint(joint);
    scene->setGravity({0, -kGravity, 0});
    run(30);
    EXPECT_NEAR(standing.getGlobalPosition().y, kRestHeight, 0.01f);
    EXPECT_NEAR(hanging.getGlobalPosition().y, 5, 0.01f);
}

TEST_F(Filtering, ActorPairsAndActorGroupsAskForReportsAndPairsCanBeIgnored) {
    PhContactPairFlags seen;
    listener.onContact = [&](const PhContactPair&, PhContactPairFlags events) { seen |= events; };
    scene->setActorPairFlags(hitter, target, {kIgnorePair, kTouch});
    // Ignoring a pair drops the other flags given with it, and the order of the two actors does
    // not matter.
    EXPECT_EQ(scene->getActorPairFlags(target, hitter), kIgnorePair);
    EXPECT_EQ(collide(), kPassedThrough);

    // Setting new flags replaces the old ones, so the pair collides again. The hitter is still in
    // group 0, which makes the group pair apply as well, and the events of both rules are joined.
    scene->setActorPairFlags(hitter, target, kStartTouch);
    target.setGroup(300);
    scene->setActorGroupPairFlags(300, 0, kTouch);
    EXPECT_EQ(collide(), kSharedMomentum);
    EXPECT_EQ(seen, PhContactPairFlags({kStartTouch, kTouch}));

    std::array<PhActorGroupPair, 2> groups;
    uint32_t iterator = 0;
    ASSERT_EQ(scene->getActorGroupPairArray(groups, iterator), 1u);
    // The pair was set as 300 and 0 but is listed with the smaller group first.
    EXPECT_THAT(groups[0], testing::FieldsAre(0, 300, kTouch));
    // The iterator is past the last pair, so the next call yields nothing.
    EXPECT_EQ(scene->getActorGroupPairArray(groups, iterator), 0u);
}

TEST_F(Filtering, TheMaskFilterDecidesForPairsAndForQueries) {
    // Shapes collide if their masks share a bit, counting those of the constants.
    scene->setFilterOps(PhFilterOp::kOr, PhFilterOp::kOr, PhFilterOp::kAnd);
    scene->setFilterBool(true);
    const PhGroupsMask red{0, 0, 0, 1};
    const PhGroupsMask blue{0, 0, 0, 2};
    hitter.getShapes()[0]->setGroupsMask(red);
    target.getShapes()[0]->setGroupsMask(blue);
    // With constants of zero, red is 1 and blue is 2, and 1 & 2 is 0.
    EXPECT_EQ(collide(), kPassedThrough);
    // The query mask goes through the same filter, and only the target shares a bit with blue.
    EXPECT_EQ(scene->overlapSphereShapes({{}, 100}, {}, {.groupsMask = &blue}), 1u);
    const PhPlane farWall{kAxisX, -100};
    EXPECT_EQ(scene->cullShapes({&farWall, 1}, {}, {.groupsMask = &blue}), 1u);

    // Now the sides are 1 | 1 = 1 and 2 | 1 = 3, which share the lowest bit.
    scene->setFilterConstant0(red);
    scene->setFilterConstant1(red);
    EXPECT_EQ(collide(), kSharedMomentum);
}

TEST_F(Filtering, AReleasedShapeTakesItsPairFlagsAndNoOthersWithIt) {
    RandomGeometry random;
    std::vector<PhShape*> shapes;
    for (int i = 0; i < 8; ++i) shapes.push_back(hitter.createShape(kUnitBall));
    // Holds the expected state of each pair in both orders, since the flags do not depend on the
    // order of the shapes.
    bool ignored[8][8] = {};
    for (int round = 0; round < 500; ++round) {
        const uint32_t a = random.below(8);
        const uint32_t b = random.below(8);
        // Two equal picks cannot form a pair, so that case is used to replace the shape in the
        // slot.
        if (a != b) {
            ignored[a][b] = ignored[b][a] = random.below(3) != 0;
            scene->setShapePairFlags(*shapes[a], *shapes[b], ignored[a][b] ? kIgnorePair : PhContactPairFlags());
        } else {
            hitter.releaseShape(*shapes[a]);
            // The pending release is carried out before the next shape is made. The new shape must
            // start without flags, even though it takes over the slot of the old one.
            scene->flushPending();
            shapes[a] = hitter.createShape(kUnitBall);
            for (int other = 0; other < 8; ++other) ignored[a][other] = ignored[other][a] = false;
        }
        // All 28 pairs are compared after each round, so flags lost from an unrelated pair show up
        // at once.
        for (int i = 0; i < 8; ++i) {
            for (int j = 0; j < i; ++j)
                ASSERT_EQ(scene->getShapePairFlags(*shapes[i], *shapes[j]).any(), ignored[i][j]);
        }
    }
}

}  // namespace
}  // namespace ph::test
