/*
 * Checks what bodies do when a script puts an actor elsewhere between steps, as against giving it
 * a pose to move to. The first fixture runs its tests at three frame rates and in three ways; its
 * goOn puts or moves the actors by one step's worth, runs one step, and repeats. Bodies in touch
 * with a moved actor are to take on its speed, while those shifted by one that was put elsewhere
 * are to gain none. The later tests put bodies, floors and shapes into or past one another and
 * check that they part without being thrown.
 */
#include "physics/api/meshes/PhMeshShape.h"
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/CookedMeshes.h"

namespace ph::test {
namespace {

constexpr float kSpeed = 1.5f;

/// How a script says that something is to be elsewhere.
enum class Way { kPutStatic, kPutKinematic, kMoved };

std::ostream& operator<<(std::ostream& out, Way way) {
    // The labels are picked by the enumerator's number, so they must keep the order of Way.
    return out << std::array{"put, static", "put, kinematic", "moved"}[static_cast<size_t>(way)];
}

/// What puts an actor elsewhere, and what moves it there, at every frame rate.
class Moving : public PhysicsTest, public testing::WithParamInterface<std::tuple<int, Way>> {
protected:
    Moving() { scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f}); }
    ~Moving() override { log.take(); }  // Static actors that move are warned of.

    PhActor& add(const PhVec3& position, const PhShapeDesc& shape) {
        // A kMoved actor is kinematic as well; it differs from kPutKinematic in the call that goOn
        // makes.
        return way == Way::kPutStatic ? addStatic(position, shape) : addKinematic(position, shape);
    }

    /// Has the actors go on by the given speed, and turn.
    void goOn(float seconds, std::initializer_list<PhActor*> actors, const PhVec3& velocity, float spin = 0) {
        // The turn of one step. It is applied to the rotation alone, so an actor turns about its
        // own origin, wherever that lies.
        const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, spin * dt));
        // Starting half a step in keeps rounding from adding or dropping a step: one second at a
        // rate of 30 gives 30 steps, and a call with dt gives one.
        for (float time = dt / 2; time < seconds; time += dt) {
            for (PhActor* actor : actors) {
                const PhMat34 pose = actor->getGlobalPose();
                const PhMat34 next{turn * pose.M, pose.t + velocity * dt};
                way == Way::kMoved ? actor->moveGlobalPose(next) : actor->setGlobalPose(next);
            }
            run(1, dt);
        }
    }

    const float dt = 1.0f / std::get<int>(GetParam());
    const Way way = std::get<Way>(GetParam());
    // The speed a load is to end up with. It is worked out from way, so it has to be declared
    // after it.
    const float givenSpeed = way == Way::kMoved ? kSpeed : 0;
};

TEST_P(Moving, OnlyWhatMovesCarriesItsLoad) {
    PhActor& ferry = add({0, 0.5f, 0}, PhBoxShapeDesc({4, 0.2f, 4}));
    const PhActor& crate = addBody({0, 1.15f, 0}, kUnitBox);
    run(20);
    goOn(1, {&ferry}, kAxisX * kSpeed);
    EXPECT_NEAR(crate.getLinearVelocity().x, givenSpeed, 0.01f);
    // After one second the distance equals the speed. With a friction of 0.5 and a gravity of
    // about 9.8, the crate lags by 1.5 * 1.5 / 9.8, about 0.23, which the margin has to cover.
    EXPECT_NEAR(crate.getGlobalPosition().x, givenSpeed, 0.25f);  // It slips at first.

    // A belt is put back by a tile before it moves on.
    if (way != Way::kMoved) return;
    for (float time = 0; time < 1; time += dt) {
        // The ferry goes back by as much as goOn then moves it forward, so it stays in place
        // overall. The crate must feel the move and not the setback.
        ferry.setGlobalPosition(ferry.getGlobalPosition() - kAxisX * (kSpeed * dt));
        goOn(dt, {&ferry}, kAxisX * kSpeed);
    }
    EXPECT_NEAR(crate.getLinearVelocity().x, kSpeed, 0.01f);
}

TEST_P(Moving, LiftsAndPushesWhatIsInItsWayAndOnlyGivesItASpeedIfItMoves) {
    PhBoxShapeDesc leaf({1, 1, 0.05f});
    // Puts the actor's origin at a lower corner of the leaf, so that turning the actor swings the
    // leaf as on a hinge.
    leaf.localPose.t = {1, 1, 0};
    PhActor& lift = add({0, 2, 0}, PhBoxShapeDesc({2, 0.5f, 2}));
    PhActor& wall = add({10, 1, 0}, PhBoxShapeDesc({0.2f, 1, 2}));
    PhActor& door = add({20, 0, 0}, leaf);
    PhActor& crate = addBody({-1, 3, 0}, kUnitBox);
    PhActor& marble = addBody({1, 2.6f, 0}, PhSphereShapeDesc(0.05f));
    PhActor& pushed = addBody({11, kRestHeight, 0}, kUnitBox);
    PhActor& guest = addBody({21, kRestHeight, -0.7f}, kUnitBox);
    run(200);
    // The door has to meet a body that is asleep, or the test would not show that it wakes and
    // pushes one.
    ASSERT_TRUE(guest.isSleeping());
    for (int half = 0; half < 2; ++half) {
        goOn(0.5f, {&lift}, kAxisY * kSpeed);
        for (const PhActor* rider : {&crate, &marble}) {
            EXPECT_NEAR(rider->getLinearVelocity().y, givenSpeed, 0.1f);
            // The top of the lift is 0.5 above its centre and the marble rests at 0.55, so it may
            // sink in by 0.1 at most.
            EXPECT_GT(rider->getGlobalPosition().y, lift.getGlobalPosition().y + 0.45f);
        }
        goOn(0.5f, {&wall}, kAxisX * kSpeed);
        EXPECT_NEAR(pushed.getLinearVelocity().x, givenSpeed, 0.1f);
        EXPECT_GT(pushed.getGlobalPosition().x, wall.getGlobalPosition().x + 0.6f);
        goOn(0.5f, {&door}, {}, kSpeed);
        // Seen from the door, the guest stays on the side it started on, at about -0.55 when it
        // touches; a guest that got through would have a positive z.
        EXPECT_LT(door.getGlobalPose().inverseTransform(guest.getGlobalPosition()).z, -0.4f);
    }
    if (way == Way::kMoved) return;
    EXPECT_LT(guest.getLinearVelocity().length(), kSpeed / 2);  // It leans on the door, and would slip down.
}

TEST_P(Moving, PressesNothingThroughAWall) {
    if (way == Way::kPutStatic) return;  // To the solver it is a part of the wall.
    addStatic({3, 1, 0}, PhBoxShapeDesc({0.1f, 1, 2}));
    PhActor& piston = add({0, 0.5f, 0}, PhBoxShapeDesc({0.5f, 0.4f, 0.5f}));
    const PhActor& crate = addBody({1.5f, kRestHeight, 0}, kUnitBox);
    // The piston goes 2.7, which takes its face from 0.5 to 3.2, past the near side of the wall at
    // 2.9. The crate touches the wall with its centre at 2.4 and has nowhere to go.
    goOn(1.8f, {&piston}, kAxisX * kSpeed);
    EXPECT_LT(crate.getGlobalPosition().x, 2.6f);
}

INSTANTIATE_TEST_SUITE_P(AtEveryRate, Moving,
                         testing::Combine(testing::Values(30, 50, 120),
                                          testing::Values(Way::kPutStatic, Way::kPutKinematic, Way::kMoved)));

using Putting = PhysicsTest;

TEST_F(Putting, LeavesABodyItsVelocityAndPartsItAsFastAsItGotIn) {
    scene->setGravity({});
    addStatic({3, 5, 0}, PhBoxShapeDesc({0.2f, 2, 2}));
    for (const int rate : {30, 50, 120}) {
        SCOPED_TRACE(rate);
        const float dt = 1.0f / static_cast<float>(rate);
        // From either side, in small steps and at once.
        for (const float side : {-1.0f, 1.0f}) {
            PhActor& hero = addBody({3 + 3 * side, 5, 0}, kUnitBox, {.linearVelocity = kAxisZ * 0.1f});
            for (float time = 0; time < 3; time += dt) {
                // The puts add up to 9 but the wall is met after 2.3, so from then on each step
                // has to undo a fresh push into it.
                hero.setGlobalPosition(hero.getGlobalPosition() - kAxisX * (side * 3 * dt));
                run(1, dt);
                ASSERT_THAT(hero.getLinearVelocity(), IsNear(kAxisZ * 0.1f, 0.01f)) << time;
            }
            // Touching would be at 0.2 + 0.5 = 0.7 from the wall's centre; 0.65 leaves an overlap
            // of 0.05.
            EXPECT_NEAR(hero.getGlobalPosition().x, 3 + 0.65f * side, 0.06f);
            // A step at height 15, well above the wall's top at 7, ends the contact. The next put
            // is then one jump, 0.4 deep, which half a second has to undo.
            hero.setGlobalPosition({3 + 0.3f * side, 15, 0});
            run(1, dt);
            hero.setGlobalPosition({3 + 0.3f * side, 5, 0});
            run(rate / 2, dt);
            EXPECT_NEAR(hero.getGlobalPosition().x, 3 + 0.65f * side, 0.1f);
            EXPECT_THAT(hero.getLinearVelocity(), IsNear(kAxisZ * 0.1f, 0.01f));
            scene->releaseActor(hero);
        }
    }

    // Nor does he stick to the wall as he falls.
    scene->setGravity({0, -kGravity, 0});
    addStatic({3, 100, 0}, PhBoxShapeDesc({0.2f, 50, 2}));
    PhActor& hero = addBody({2.3f, 100, 0}, kUnitBox);
    for (int step = 0; step < 50; ++step) {
        hero.setGlobalPosition(hero.getGlobalPosition() + kAxisX * 0.06f);
        run(1);
    }
    // Losing 5 in height is the free fall of 50 steps, so being pressed into the wall may hardly
    // brake it.
    EXPECT_NEAR(hero.getGlobalPosition().y, 95, 0.2f);
}

TEST_F(Putting, LeavesWhatIsOnAFloorOnItWhateverChanges) {
    const PhBoxShapeDesc hull({1, 0.25f, 1});
    PhBoxShapeDesc turret(PhVec3(0.7f));
    turret.localPose.t.y = 0.95f;
    const struct {
        const char* name;
        std::function<void(PhActor& crate, PhActor& tank, PhActor& floor)> change;
    } cases[] = {
        {"put down", [](auto& crate, auto&, auto&) { crate.setGlobalPosition({0, 4.9f, 0}); }},
        {"floor put up", [](auto&, auto&, auto& floor) { floor.setGlobalPosition({0, 5.4f, 0}); }},
        {"grown with a parent above",
         [](auto& crate, auto&, auto&) {
             crate.setGlobalPosition({0, 4.9f, 0});
             crate.getShapes()[0]->template is<PhBoxShape>()->setDimensions(PhVec3(0.35f));
             crate.updateMassFromShapes(0, 1);
         }},
        {"turret lost",
         [](auto&, auto& tank, auto&) {
             tank.releaseShape(*tank.getShapes()[1]);
             tank.updateMassFromShapes(0, 1);
             tank.wakeUp();
         }},
    };
    for (const auto& [name, change] : cases) {
        for (const float thickness : {0.04f, 0.2f, 0.4f, 1.0f}) {
            SCOPED_TRACE(testing::Message() << name << ", floor " << thickness);
            PhBoxShapeDesc slab({5, thickness / 2, 5});
            // Keeps the top of the slab at the actor's origin for each thickness. A crate put at
            // 4.9 has its centre below the underside of the thinnest slab, at 4.96, and must still
            // come out on top.
            slab.localPose.t.y = -thickness / 2;
            PhActor& floor = addKinematic({0, 5, 0}, slab);
            PhActor& crate = addBody({0, 5.25f, 0}, PhBoxShapeDesc(PhVec3(0.25f)));
            const BodyDescriptor body{.mass = 1};
            PhActor& tank =
                *scene->createActor({.globalPose = {.t = {3, 5.25f, 0}}, .body = &body, .shapes = {&hull, &turret}});
            run(50);
            change(crate, tank, floor);
            run(200);
            for (PhActor* actor : {&crate, &tank}) {
                // The grown crate has a half height of 0.35 and so may rest 0.1 higher than the
                // others, which the margin allows for.
                EXPECT_NEAR(actor->getGlobalPosition().y, floor.getGlobalPosition().y + 0.25f, 0.12f);
                scene->releaseActor(*actor);
            }
            scene->releaseActor(floor);
        }
    }
}

TEST_F(Putting, ThrowsNothingOutOfWhatItIsPutIntoOrMadeIn) {
    PhActor& crate = addBody({0, kRestHeight, 0}, kUnitBox);
    PhActor& other = addBody({3, kRestHeight, 0}, kUnitBox);
    run(20);
    other.setGlobalPosition({0.2f, kRestHeight + 0.1f, 0.1f});
    for (int step = 0; step < 100; ++step) {
        const PhVec3 before = other.getGlobalPosition();
        run(1);
        // However deep the overlap, the bodies may part no faster than 2.5 per second.
        ASSERT_LT(distance(before, other.getGlobalPosition()), 2.5f * kDt) << step;
    }
    EXPECT_GT(distance(crate.getGlobalPosition(), other.getGlobalPosition()), 0.85f);

    // Nor does what is made within something.
    addStatic({6, 1, 0}, kUnitBox);
    PhActor& made = addBody({6, 1.7f, 0}, kUnitBox);
    // Lowers the centre of mass to 1.4, which is inside the static box, whose top is at 1.5.
    made.setCMassOffsetLocalPosition({0, -0.3f, 0});
    run(1);
    EXPECT_NEAR(made.getGlobalPosition().y, 1.7f, 1.5f * kDt);
}

TEST_F(Putting, LeavesACoinBelowATableTop) {
    MemoryStream cooked = cookTriangles(boxMesh({1, 0.01f, 1}));
    const PhTriangleMeshShapeDesc top(sdk.createTriangleMesh(cooked));
    addStatic({10, 1, 0}, top);
    PhActor& coin = addBody({10, 1.05f, 0}, PhBoxShapeDesc({0.1f, 0.02f, 0.1f}));
    run(50);
    ASSERT_GT(coin.getGlobalPosition().y, 1);
    // The coin is put straight through the table top, whose underside is at 0.99. It has to fall
    // from there and not be drawn back up.
    coin.setGlobalPosition({10, 0.8f, 0});
    run(100);
    EXPECT_LT(coin.getGlobalPosition().y, 0.1f);
}

TEST_F(Putting, DoesTheSameTheFirstAndTheHundredthTime) {
    scene->setGravity({});
    PhActor& hand = addKinematic({0, 5, 0}, kUnitBox);
    PhActor& crate = addBody({5, 5, 0}, kUnitBox);
    std::vector<PhVec3> ends;
    for (int i = 0; i < 100; ++i) {
        hand.setGlobalPosition({0, 5, 0});
        crate.setGlobalPosition({1, 5, 0});
        run(2);
        hand.setGlobalPosition({0.1f, 5, 0});
        run(3);
        ends.push_back(crate.getGlobalPosition());
        ASSERT_LT(crate.getLinearVelocity().length(), 1e-3f) << i;
    }
    // Both actors start each round from the same places, so a different end would mean that
    // something was carried over from an earlier round.
    EXPECT_THAT(ends, testing::Each(IsNear(ends.front(), 1e-4f)));
    // The hand is put 0.1 into the crate, which is shifted until an overlap of 0.05 is left: 0.1 +
    // 1 - 0.05 = 1.05.
    EXPECT_NEAR(ends.front().x, 1.05f, 0.02f);
}

}  // namespace
}  // namespace ph::test
