/*
 * Checks which enter, stay and exit messages trigger colliders cause as objects move, change
 * shape, switch layers or go away. Each test places objects, advances physics with Step, and
 * compares what their witnesses recorded. Take empties a witness, so a later comparison holds only
 * new messages. Some tests act from inside a message by setting onEnter, which shows what becomes
 * of events of the same step that are still to be told.
 */
#include "engine/scene/lifetime/Destruction.h"
#include "tests/engine/physics/PhysicsFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Triggers = PhysicsFixture;

TEST_F(Triggers, TellBothKinematicBodiesInTheStepAfterATransformMoved) {
    Thing hero = AddTrigger("Hero", {});
    Thing shot = AddTrigger("Shot", {5, 0, 0});
    Step(10);
    ASSERT_TRUE(hero.body->IsSleeping() && shot.body->IsSleeping());

    // Centres 0.9 apart overlap, and the 1.9 apart further down do not. Only the transform is
    // written, so the step has to pick up the new place of a sleeping body by itself.
    shot.transform.SetPosition({0.9f, 0, 0});
    Step();
    EXPECT_THAT(hero.witness.Take(), ElementsAre("OnTriggerEnter Shot"));
    EXPECT_THAT(shot.witness.Take(), ElementsAre("OnTriggerEnter Hero"));

    Step(10);
    // One stay for each step, even though nothing moves in these ten.
    EXPECT_EQ(hero.witness.stays, 10);

    hero.transform.SetPosition({-1, 0, 0});
    Step();
    EXPECT_THAT(hero.witness.Take(), ElementsAre("OnTriggerExit Shot"));
    EXPECT_THAT(shot.witness.Take(), ElementsAre("OnTriggerExit Hero"));
}

TEST_F(Triggers, NoticeEveryKindOfChangeWhileAllBodiesSleep) {
    for (const Motion motion : {Motion::kKinematic, Motion::kStatic}) {
        Thing blast = AddTrigger("Blast", {}, motion);
        Thing enemy = Add("Enemy", {2, 0, 0}, Motion::kKinematic);
        auto& sphere = static_cast<SphereCollider&>(blast.collider);
        // The order matters. The first change leaves the radius at 0, so the next two must bring
        // the centre itself onto the enemy at x = 2, and the last two must bring the enemy to the
        // origin. The scale of -5 is on y alone, yet it has to widen the enemy along x.
        const std::function<void(bool)> changes[] = {
            [&](bool on) { sphere.SetRadius(on ? 2 : 0); },
            [&](bool on) { sphere.SetCenter({on ? 2.0f : 0, 0, 0}); },
            [&](bool on) { blast.transform.SetPosition({on ? 2.0f : 0, 0, 0}); },
            [&](bool on) { enemy.transform.SetLocalScale({1, on ? -5.0f : 1, 1}); },
            [&](bool on) { enemy.body->MovePosition({on ? 0 : 2.0f, 0, 0}); },
        };
        for (const auto& change : changes) {
            for (const bool on : {true, false}) {
                Step(5);
                change(on);
                Step(2);
                // The number printed on failure is the index of the change, 0 to 4.
                EXPECT_THAT(blast.witness.Take(), ElementsAre(on ? "OnTriggerEnter Enemy" : "OnTriggerExit Enemy"))
                    << &change - changes;
            }
        }
        // An enemy left at x = 2 would enter the next blast too, whose radius becomes 2, and add a
        // second message.
        DestroyObjectWithChecks(&blast.gameObject);
        DestroyObjectWithChecks(&enemy.gameObject);
    }
}

TEST_F(Triggers, IgnoredPairsOutlastDeactivationButNotDestruction) {
    Thing hero = AddTrigger("Hero", {});
    Thing shot = AddTrigger("Shot", {});
    // The pair is marked while one of its colliders is inactive, and the mark must hold in each
    // later life.
    shot.gameObject.DeactivateComponents();
    GetPhysicsManager().IgnoreCollision(hero.collider, shot.collider, true);
    for (int life = 0; life < 2; ++life) {
        shot.gameObject.Activate();
        Step(3);
        shot.gameObject.DeactivateComponents();
    }
    shot.gameObject.Activate();
    Step(5);
    EXPECT_THAT(hero.witness.Take(), IsEmpty());

    // The colliders are named in the other order here, and it is still the same pair.
    GetPhysicsManager().IgnoreCollision(shot.collider, hero.collider, false);
    Step();
    EXPECT_THAT(hero.witness.Take(), ElementsAre("OnTriggerEnter Shot"));

    // "Next" appears at the same place once the ignored shot is gone, and must not inherit the
    // mark. The list below also shows that the hero gets no exit for the shot.
    GetPhysicsManager().IgnoreCollision(shot.collider, hero.collider, true);
    DestroyObjectWithChecks(&shot.gameObject);
    hero.gameObject.DeactivateComponents();
    hero.gameObject.Activate();
    AddTrigger("Next", {});
    Step();
    EXPECT_THAT(hero.witness.Take(), ElementsAre("OnTriggerEnter Next"));
}

TEST_F(Triggers, FollowTheLayerMatrix) {
    GetPhysicsManager().SetLayersCollide(9, 0, false);
    Thing hero = AddTrigger("Hero", {});
    Thing ghost = AddTrigger("Ghost", {});
    // The layer changes before the first step, so the overlap has not been told yet when the
    // matrix starts to forbid it.
    ghost.gameObject.SetLayer(9);
    Step(5);
    EXPECT_THAT(hero.witness.Take(), IsEmpty());
    // Nothing moves, so the change of layer alone has to make the pair count.
    ghost.gameObject.SetLayer(8);
    Step();
    EXPECT_THAT(hero.witness.Take(), ElementsAre("OnTriggerEnter Ghost"));
}

TEST_F(Triggers, AShotThatDeactivatesItselfHitsExactlyOneEnemy) {
    Thing shot = AddTrigger("Shot", {});
    Thing left = Add("Enemy", {-0.8f, 0, 0}, Motion::kKinematic);
    Thing right = Add("Enemy", {0.8f, 0, 0}, Motion::kKinematic);
    // Both enemies overlap the shot in the same step, so a second event is waiting when the first
    // is told. Destroying is refused inside the message, and switching off is what has to cancel
    // the second event for both sides.
    shot.witness.onEnter = [&](const MessageData&) {
        EXPECT_FALSE(DestroyObjectWithChecks(&shot.gameObject));
        shot.gameObject.DeactivateComponents();
    };
    Step(3);
    EXPECT_THAT(shot.witness.Take(), ElementsAre("OnTriggerEnter Enemy"));
    EXPECT_EQ(left.witness.Take().size() + right.witness.Take().size(), 1u);
    EXPECT_EQ(engine.log.Count("Destroying object immediately is not permitted"), 1);
    engine.log.Clear();
}

TEST_F(Triggers, AShotThatIsFiredAgainAtOnceLeavesTheEventsOfItsLastFlightBehind) {
    for (const bool isTrigger : {true, false}) {
        // Nothing is removed between the passes, so the second one runs 10 units higher.
        const float y = isTrigger ? 0 : 10;
        const auto addShot = [&](float x) {
            Thing shot = Add("Shot", {x, y, 0}, Motion::kDynamic);
            shot.collider.SetTrigger(isTrigger);
            Add("Enemy", {x - 0.8f, y, 0}, Motion::kKinematic);
            return shot;
        };
        Thing before = addShot(-50);
        Thing shot = addShot(0);
        Add("Enemy", {0.8f, y, 0}, Motion::kKinematic);
        Thing after = addShot(50);
        // Holds copies, because the handler stays on the object after this pass of the loop. The
        // middle shot has enemies at -0.8 and 0.8 and is active again when the second event comes
        // up, so being active must not be enough to let that event through.
        shot.witness.onEnter = [shot, y](const MessageData&) {
            shot.gameObject.DeactivateComponents();
            shot.transform.SetPosition({100, y, 0});
            shot.gameObject.Activate();
        };
        Step(3);
        // Nor do the others miss theirs.
        for (Thing* each : {&before, &shot, &after}) EXPECT_EQ(each->witness.Take().size(), 1u) << isTrigger;
    }
}

TEST_F(Triggers, AChildColliderRidesOnItsBodyAndTellsBoth) {
    Thing gate = AddTrigger("Gate", {0, 0, -3}, Motion::kStatic);
    Thing walker = Add("Walker", {}, Motion::kKinematic);
    // Static here means no body of its own, so the collider belongs to the walker's body.
    Thing fist = Add("Fist", {3, 0, 0}, Motion::kStatic, &walker.transform);
    EXPECT_EQ(fist.collider.GetAttachedRigidbody(), walker.body);

    // A quarter turn about y takes the fist from (3, 0, 0) to (0, 0, -3), onto the gate, while the
    // walker's own collider stays 3 units away.
    walker.body->MoveRotation(AngleAxis(kPi / 2, Vector3f::kYAxis));
    Step(2);
    EXPECT_THAT(gate.witness.Take(), ElementsAre("OnTriggerEnter Fist"));
    EXPECT_THAT(fist.witness.Take(), ElementsAre("OnTriggerEnter Gate"));
    EXPECT_THAT(walker.witness.Take(), ElementsAre("OnTriggerEnter Gate"));

    // This is (0, 0, -1) in the world, 2 units from the gate.
    fist.transform.SetLocalPosition({1, 0, 0});
    Step();
    EXPECT_THAT(gate.witness.Take(), ElementsAre("OnTriggerExit Fist"));

    // An object that the fist's script switches off gets no message any more.
    fist.witness.onEnter = [&](const MessageData&) { walker.gameObject.DeactivateComponents(); };
    // Drops what the walker got so far, so that the empty list at the end speaks of the new enter
    // alone.
    walker.witness.Take();
    fist.transform.SetLocalPosition({3, 0, 0});
    Step();
    EXPECT_THAT(gate.witness.Take(), ElementsAre("OnTriggerEnter Fist"));
    EXPECT_THAT(walker.witness.Take(), IsEmpty());
}

TEST_F(Triggers, AndBlocksThatAreManyAndStaticLeaveRoomForThePairsOfBodies) {
    // All 1050 lie at the origin, half of them triggers, which makes 550725 overlapping pairs. The
    // step meets them before the ground and the ball exist, so if such pairs used up the room, the
    // ball would get no contact and fall through.
    for (int i = 0; i < 1050; ++i) Add("Zone or block", {}, Motion::kStatic).collider.SetTrigger(i % 2 == 0);
    Step();
    AddGround();
    const Thing ball = Add("Ball", {20, 0.6f, 0}, Motion::kDynamic);
    Step(25);
    EXPECT_GT(ball.transform.GetPosition().y, 0.4f);
}

}  // namespace
}  // namespace vexil
