/*
 * Checks which pairs the filter lets through, from its mask logic alone up to its effect in a
 * running scene. The mask test recomputes the filter's answer with 128-bit sets. The tests that
 * step a world set a rule, run it and compare the contacts or velocities that follow.
 */
#include <bitset>
#include <random>

#include "tests/physics/scene/CoreWorld.h"

namespace ph {
namespace {

using Bits = std::bitset<128>;

// Word 0 becomes the lowest 32 bits and word 3 the highest.
Bits toBits(const PhGroupsMask& mask) {
    return Bits(mask[0]) | Bits(mask[1]) << 32 | Bits(mask[2]) << 64 | Bits(mask[3]) << 96;
}

// The table is indexed by the value of the operation, so its order must match PhFilterOp. The last
// entry swaps the halves of b first: bits 0 to 63 of a meet bits 64 to 127 of b.
Bits reference(PhFilterOp op, const Bits& a, const Bits& b) {
    const Bits results[] = {a & b, a | b, a ^ b, ~(a & b), ~(a | b), ~(a ^ b), a & (b << 64 | b >> 64)};
    return results[static_cast<size_t>(op)];
}

TEST(PairFilter, GroupsMasksAgreeWithBitwiseLogic) {
    CoreWorld world;
    PairFilter& filter = world.scene->getPairFilter();
    std::mt19937 random(1);
    const auto mask = [&] {
        PhGroupsMask words;
        // Whole words of ones or zeros, with zeros twice as likely, make empty results common.
        // With random bits almost every result would have some bit set, and one of the two answers
        // would hardly be tested.
        for (uint32_t& word : words) word = random() % 3 == 0 ? ~0u : 0;
        return words;
    };
    const auto op = [&] { return static_cast<PhFilterOp>(random() % 7); };

    for (int trial = 0; trial < 2000; ++trial) {
        const std::array ops{op(), op(), op()};
        const std::array masks{mask(), mask(), mask(), mask()};
        filter.setFilterOps(ops[0], ops[1], ops[2]);
        filter.setFilterConstant0(masks[2]);
        filter.setFilterConstant1(masks[3]);
        filter.setFilterBool(trial % 2 == 0);
        // Each mask is joined with its own constant, then the two results with each other. The
        // pair passes when "some bit is set" equals the filter bool, so an empty result passes if
        // that is false.
        const Bits result = reference(ops[2], reference(ops[0], toBits(masks[0]), toBits(masks[2])),
                                      reference(ops[1], toBits(masks[1]), toBits(masks[3])));
        ASSERT_EQ(filter.filterGroupsMasks(masks[0], masks[1]), result.any() == (trial % 2 == 0)) << trial;
    }
}

TEST(PairFilter, EveryRuleTakesEffectOnOverlappingShapesInBothDirections) {
    using Rule = std::function<void(PairFilter&, PhActor&, PhActor&, bool blocked)>;
    const auto ignore = [](bool on) {
        return on ? PhContactPairFlags(PhContactPairFlag::kIgnorePair) : PhContactPairFlags();
    };
    // Each rule blocks the pair when its last argument is true and undoes that when it is false.
    // Some name the box before the ground, since the order of a pair must not matter.
    const Rule rules[] = {
        [](PairFilter& f, PhActor&, PhActor&, bool on) { f.setGroupCollisionFlag(7, 3, !on); },
        [](PairFilter& f, PhActor&, PhActor&, bool on) { f.setFilterBool(on); },
        [&](PairFilter& f, PhActor& a, PhActor& b, bool on) { f.setPairFlags(b.shape(), a.shape(), ignore(on)); },
        [&](PairFilter& f, PhActor& a, PhActor& b, bool on) { f.setPairFlags(*a.core, *b.core, ignore(on)); },
        [](PairFilter&, PhActor& a, PhActor&, bool on) {
            a.shape().setFlags(on ? PhShapeFlag::kDisableCollision : PhShapeFlags());
        },
        [](PairFilter&, PhActor&, PhActor& b, bool on) {
            b.core->setActorFlags(on ? PhActorFlag::kDisableCollision : PhActorFlags());
        },
        [](PairFilter&, PhActor&, PhActor& b, bool on) { b.body().setKinematic(on); },
    };

    for (const Rule& rule : rules) {
        SCOPED_TRACE(&rule - rules);
        CoreWorld world;
        PhActor& ground = world.addStatic({.geometry = PhPlane{}, .group = 3});
        PhActor& box = world.addBody({0, 0.45f, 0}, {.geometry = kUnitBox, .group = 7});
        box.core->setContactReportFlags({PhContactPairFlag::kStartTouch, PhContactPairFlag::kEndTouch});
        world.run();
        for (const bool blocked : {true, false}) {
            rule(world.scene->getPairFilter(), ground, box, blocked);
            // Keeps the box awake, as a sleeping pair reports nothing.
            box.body().setWakeCounter(kWakeInterval);
            world.run();
            EXPECT_THAT(world.contactEvents(),
                        testing::ElementsAre(blocked ? PhContactPairFlag::kEndTouch : PhContactPairFlag::kStartTouch));
        }
    }
}

TEST(PairFilter, FlagsGoWithTheirShapeAndAreNotInheritedWithItsId) {
    CoreWorld world;
    PairFilter& filter = world.scene->getPairFilter();
    PhActor& a = world.addBody({}, {kUnitBox});
    PhActor& b = world.addBody({}, {kUnitBox});
    filter.setPairFlags(a.shape(), b.shape(), PhContactPairFlag::kIgnorePair);
    filter.setPairFlags(*a.core, *b.core, PhContactPairFlag::kTouch);

    std::array<PhPairFlag, 3> records;
    ASSERT_EQ(filter.getPairFlagArray(records), 2u);
    EXPECT_THAT(records[0].shapes, testing::UnorderedElementsAre(a.firstShape, b.firstShape));
    EXPECT_THAT(records[1].actors, testing::UnorderedElementsAre(&a, &b));
    // The filter adds kActorPair itself, which tells this record from one for shapes.
    EXPECT_TRUE(records[1].flags.hasAll({PhContactPairFlag::kActorPair, PhContactPairFlag::kTouch}));

    b.core->release();
    world.scene->releaseDeferred();
    EXPECT_EQ(filter.getNbPairs(), 0u);
    // The new shape may take over the id of the released one, but must not take over its flags.
    EXPECT_TRUE(filter.shouldCollide(a.shape(), world.addBody({}, {kUnitBox}).shape()));
}

TEST(PairFilter, TheUsersAnswerHoldsUntilItIsAskedForAgain) {
    struct Filter : PhUserActorPairFiltering {
        bool filtered = true;
        int questions = 0;
        void filterActorPairs(std::span<PhActorPairFilter> pairs) override {
            questions += static_cast<int>(pairs.size());
            for (PhActorPairFilter& pair : pairs) pair.filtered = filtered;
        }
    } user;
    CoreWorld world({.callbacks = {.actorPairFiltering = &user}});
    world.addGround();
    PhActor& box = world.addBody({0, 0.45f, 0}, {kUnitBox});
    box.core->setActorFlags(PhActorFlag::kFilterActorPairs);
    box.core->setContactReportFlags(PhContactPairFlag::kStartTouch);
    world.run();

    user.filtered = false;
    // The changed skin width alone does not bring the question up again: the old answer holds.
    box.shape().setSkinWidth(0.02f);
    world.run();
    EXPECT_TRUE(world.contacts.empty());

    box.core->resetUserActorPairFiltering();
    world.run();
    EXPECT_EQ(world.contacts.size(), 1u);
    EXPECT_EQ(user.questions, 2);
}

TEST(PairFilter, ALowerDominanceGroupIsNotPushed) {
    for (const int strong : {0, 1}) {
        CoreWorld world(SceneDesc{});
        PhActor* balls[] = {&world.addBody({-1, 0, 0}, {kUnitBall}), &world.addBody({1, 0, 0}, {kUnitBall})};
        balls[0]->body().setLinearVelocity({1, 0, 0});
        balls[1]->body().setLinearVelocity({-1, 0, 0});
        // The ball left in its first group dominates the one put in group 5 and goes on at its own
        // speed. Both end with the velocity of the strong one: 1 if that is the first ball, -1 if
        // it is the second.
        balls[1 - strong]->core->setDominanceGroup(5);
        for (PhActor* ball : balls) ball->body().setBodyFlags(PhBodyFlag::kFrozenRotationZ);
        world.run(50);
        for (PhActor* ball : balls) EXPECT_NEAR(ball->body().getLinearVelocity().x, strong == 0 ? 1 : -1, 1e-3f);
    }
}

}  // namespace
}  // namespace ph
