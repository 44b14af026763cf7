/*
 * Runs one script of changes and overlap queries in scenes that differ only in their pruners or
 * broad phase, and demands equal answers. In the first test, actors are known by the addresses of
 * the fixture's tags, which outlive each scene, and are compared as sets, so the order of hits is
 * free. The second test compares positions exactly and in order. The last one sends a ball across
 * a grid from outside its bounds to a target beyond the other side.
 */
#include <set>

#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

const PhBounds3 kWorld{PhVec3(-20), PhVec3(20)};

class Structures : public PhysicsTest {
protected:
    /// What the queries find, by the numbers of the actors, while these fall, come, go and are moved about.
    std::vector<std::set<void*>> answersIn(const SceneDescriptor& desc) {
        scene = sdk.createScene(desc);
        // A fixed seed gives each call the same places, choices and spheres, so a difference in
        // the answers can only come from the descriptor.
        RandomGeometry random(6);
        std::vector<PhActor*> actors;
        std::vector<std::set<void*>> answers;
        for (size_t step = 0; step < tags.size(); ++step) {
            const PhVec3 place = random.point() + kAxisY * 7;
            actors.push_back(step % 4 == 0 ? &addStatic(place, kUnitBall) : &addBody(place, kUnitBox));
            actors.back()->userData = &tags[step];

            PhActor*& chosen = actors[random.below(actors.size())];
            if (step % 5 == 0) {
                // The last actor takes the slot of the released one before the list shrinks, so no
                // released pointer stays in it. If the chosen actor is the last, it is replaced by
                // itself and then dropped.
                scene->releaseActor(*std::exchange(chosen, actors.back()));
                actors.pop_back();
            } else if (chosen->isDynamic()) {
                chosen->setGlobalPose({random.rotation(), random.point() + kAxisY * 7});
            }
            // Asked before the step, this sees additions, moves and releases that no step has
            // followed yet; the second query sees what the step itself moved.
            answers.push_back(actorsTouching({random.point(), 5}));
            run(1);
            answers.push_back(actorsTouching({random.point(), 5}));
        }
        return answers;
    }

    std::set<void*> actorsTouching(const PhSphere& sphere) {
        std::array<PhShape*, 128> shapes{};
        const uint32_t count = scene->overlapSphereShapes(sphere, {.buffer = shapes});
        std::set<void*> found;
        for (const PhShape* shape : std::span(shapes).first(count)) found.insert(shape->getActor().userData);
        return found;
    }

    std::array<char, 100> tags{};
};

TEST_F(Structures, EveryPrunerFindsTheSameShapes) {
    using enum PhPruningStructure;
    SceneDescriptor desc = describeScene();
    const auto expected = answersIn(desc);
    // Equal but nearly empty answers would prove little, so at least one must hold more than ten
    // actors.
    EXPECT_THAT(expected, testing::Contains(testing::SizeIs(testing::Gt(10))));

    desc.maxBounds = &kWorld;
    desc.treeAxis = 1;
    desc.staticPrunerKind = kDynamicTree;
    desc.dynamicTreeRebuildRateHint = 5;
    for (const PhPruningStructure kind : {kOctree, kQuadtree, kDynamicTree, kStaticTree}) {
        desc.dynamicPrunerKind = kind;
        EXPECT_EQ(answersIn(desc), expected) << static_cast<int>(kind);
    }

    // The refused 4 must leave the accepted 7 in place.
    scene->setDynamicTreeRebuildRateHint(7);
    scene->setDynamicTreeRebuildRateHint(4);
    expectReport("Scene::setDynamicTreeRebuildRateHint(): Param has to be >= 5!");
    EXPECT_EQ(scene->getDynamicTreeRebuildRateHint(), 7u);
}

TEST_F(Structures, AStructureThatASceneChoosesItselfChangesNeitherAPoseNorTheOrderOfAnswers) {
    const auto fallAndAsk = [this](const SceneDescriptor& desc) {
        scene = sdk.createScene(desc);
        std::vector<PhActor*> balls;
        // Neighbours are only 0.9 apart but differ in height by at least 1, so no balls of radius
        // 0.5 overlap at the start. Ball 45 starts at (4.5, 4, 1.8).
        for (int i = 0; i < 400; ++i)
            balls.push_back(&addBody({0.9f * (i % 20), 1.0f + i % 7, 0.9f * (i / 20)}, kUnitBall));
        std::vector<PhVec3> seen;
        for (int step = 0; step < 40; ++step) {
            run(1);
            for (int query = 0; query < 30; ++query) {
                std::array<PhShape*, 20> shapes{};
                const PhSphere sphere{{0.5f * query, 1, 9}, 2};
                const uint32_t count = scene->overlapSphereShapes(sphere, {.buffer = shapes});
                // Positions are kept in the order of the buffer, so a changed order fails the
                // comparison as a changed pose does.
                for (uint32_t i = 0; i < count; ++i) seen.push_back(shapes[i]->getActor().getGlobalPosition());
            }
        }
        for (const PhActor* ball : balls) seen.push_back(ball->getGlobalPosition());
        return seen;
    };
    SceneDescriptor plain = describeScene();
    plain.dynamicPrunerKind = PhPruningStructure::kNone;
    plain.broadPhaseKind = PhBroadPhaseKind::kSingle;
    EXPECT_EQ(fallAndAsk(describeScene()), fallAndAsk(plain));
}

TEST_F(Structures, OnTheGridABallRollsThroughEveryCellAndHitsAnotherBeyondTheBounds) {
    SceneDescriptor desc = describeScene();
    desc.maxBounds = &kWorld;
    desc.treeAxis = 1;
    desc.broadPhaseKind = PhBroadPhaseKind::kGrid;
    desc.gridCellsX = 4;
    desc.gridCellsY = 8;
    scene = sdk.createScene(desc);

    // Both balls start 5 outside the bounds. Their centres are 50 apart, so this one travels 49
    // before the two radii of 0.5 meet.
    const PhActor& ball = addBody({-25, kRestHeight, 0}, kUnitBall, {.linearVelocity = {15, 0, 0}});
    const PhActor& target = addBody({25, kRestHeight, 0}, kUnitBall);
    run(150);
    EXPECT_EQ(target.getGlobalPosition().x, 25);
    run(50);
    EXPECT_GT(target.getGlobalPosition().x, 27);
    EXPECT_NEAR(ball.getGlobalPosition().y, kRestHeight, 0.01f);
}

}  // namespace
}  // namespace ph::test
