/*
 * Walks character controllers through small scenes and checks where they end. A test changes a
 * transform, as a script would, and the next frame takes the difference as a walk: the controller
 * stops at walls, climbs steps and writes the place it reached back into the transform. Further
 * tests tell walks from jumps, move the parents of characters, and watch what they push or
 * trigger. Many expected places are sums: a default hero stands at 1.08, half his height plus a
 * skin of 0.08, and stops 0.58 from a wall, his radius of 0.5 plus that skin.
 */
#include "engine/physics/colliders/CharacterController.h"

#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/physics/HingeJoint.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/time/TimeManager.h"
#include "physics/api/PhScene.h"
#include "tests/engine/physics/PhysicsFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;

// The ground and the hero are built before the constructor's frame runs, so when a test begins he
// has already stood for a frame, and a change of his transform counts as a walk and not as a first
// placing.
class CharacterControllerTest : public PhysicsFixture {
protected:
    CharacterControllerTest() { engine.RunFrames(1); }

    // The collider keeps its own size and the scale alone gives the block's, so the top lies half
    // of size.y above the centre.
    Thing AddBlock(const Vector3f& center, const Vector3f& size) {
        Thing block = Add<BoxCollider>("Block", center, Motion::kStatic);
        block.transform.SetLocalScale(size);
        return block;
    }

    /// Moves the transform in strides of 0.1 along x, as a script would, and returns where it ends.
    Vector3f Walk(int strides) {
        for (int i = 0; i < strides; ++i) {
            // Each stride starts from the place that the last frame left, so what is lost at a
            // wall is not made up later. The 0.1 downwards keeps the hero on the floor, since a
            // controller does not fall by itself.
            hero.transform.SetPosition(hero.transform.GetPosition() + Vector3f(0.1f, -0.1f, 0));
            engine.RunFrames(1);
        }
        return hero.transform.GetPosition();
    }

    Thing ground = AddGround();
    Thing hero = Add<CharacterController>("Hero", {0, 1.08f, 0}, Motion::kStatic);
    CharacterController& character = static_cast<CharacterController&>(hero.collider);
};

TEST_F(CharacterControllerTest, WalksToWhereItsTransformWasPutWithTheSizeThatItsScaleGives) {
    AddBlock({3, 0.1f, 0}, {4, 0.2f, 4});
    AddBlock({5, 2, 0}, {2, 4, 4});
    Vector3f end = Walk(60);
    EXPECT_NEAR(end.x, 4 - 0.58f, 1e-3f);
    EXPECT_NEAR(end.y, 0.2f + 1.08f, 1e-3f);
    // Sides are 1 and below is 4: he touches the wall and the floor, and nothing above.
    EXPECT_EQ(character.GetCollisionFlags().bits(), 5u);

    hero.transform.SetLocalScale({0.5f, 0.5f, 0.5f});
    character.SetSkinWidth(0.02f);
    character.SetCenter({0, 1, 0});
    // The radius is halved to 0.25, but the skin does not scale: 0.27 from the wall. The centre,
    // halved to 0.5 above the origin, is as high as half the body, so the origin is at the feet,
    // one skin of 0.02 above the floor at 0.2.
    end = Walk(20);
    EXPECT_NEAR(end.x, 4 - 0.27f, 1e-3f);
    EXPECT_NEAR(end.y, 0.22f, 1e-3f);
}

// The block's side is at x = 1 and its top at 0.7. The new offset must reach the controller that
// already exists, or the second walk would end like the first.
TEST_F(CharacterControllerTest, ClimbsWhatItsNewStepOffsetAllows) {
    AddBlock({5, 0.35f, 0}, {8, 0.7f, 4});
    EXPECT_LT(Walk(30).x, 1);
    character.SetStepOffset(0.9f);
    EXPECT_NEAR(Walk(30).y, 0.7f + 1.08f, 1e-3f);
}

// Under a far and tilted parent, places come back with small errors. The guest moves by 0 in y, so
// an error upwards would look like the start of a jump, during which a controller climbs no steps.
// It meets the block after 0.42 of the 0.8 it walks, so it has little time to climb.
TEST_F(CharacterControllerTest, TakesNoRoundingOfATurnedParentForAJumpAndSoClimbsAtOnce) {
    AddBlock({5, 0.1f, 0}, {8, 0.2f, 40});
    const Thing room = AddBlock({-30, 90, 7}, {1, 1, 1});
    room.transform.SetRotation(AngleAxis(0.1f, Vector3f(0.3f, 1, 0.2f)));
    const Thing guest = Add<CharacterController>("Guest", {}, Motion::kStatic, &room.transform);
    guest.transform.SetPosition({0, 1.08f, 3});
    for (int i = 0; i < 17; ++i) {
        engine.RunFrames(1);
        guest.transform.SetPosition(guest.transform.GetPosition() + Vector3f(0.05f, 0, 0));
    }
    EXPECT_GT(guest.transform.GetPosition().y, 1.2f);
}

// On top of the block the hero would be at 0.47 + 1.08 = 1.55. The bound is checked in each frame,
// so that even a short hop shows.
TEST_F(CharacterControllerTest, DoesNotRunUpABlockThatIsTooHigh) {
    character.SetRadius(0.25f);
    AddBlock({5, 0.235f, 0}, {8, 0.47f, 4});
    for (int i = 0; i < 30; ++i) {
        hero.transform.SetPosition(hero.transform.GetPosition() + Vector3f(0.19f, -0.1f, 0.06f));
        engine.RunFrames(1);
        ASSERT_LT(hero.transform.GetPosition().y, 1.2f) << i;
    }
}

// A walk from 0 to 6 would stop at the wall, whose face is at x = 2.5. Teleport has to pass it,
// and the next stride has to start from the new place.
TEST_F(CharacterControllerTest, JumpsWhenTeleportedOrPlacedBeforeItsFirstWalk) {
    AddBlock({3, 2, 0}, {1, 4, 4});
    character.Teleport({6, 1.08f, 0});
    EXPECT_NEAR(Walk(1).x, 6.1f, 1e-4f);

    // This ceiling, from y = 2.5 to 2.7, lies between the places at 3.9 and 1.08. A walk down
    // would end on it, so it shows whether the first change after switching on is taken as a
    // placing.
    AddBlock({0, 2.6f, 0}, {2, 0.2f, 2});
    for (const bool teleports : {false, true}) {
        hero.gameObject.DeactivateComponents();
        hero.transform.SetPosition({0, 3.9f, 0});
        hero.gameObject.Activate();
        if (teleports) {
            engine.steps.afterUpdate = [&] { character.Teleport({0, 1.08f, 0}); };
            engine.RunFrames(1);
            engine.steps.afterUpdate = {};
        } else {
            hero.transform.SetPosition({0, 1.08f, 0});
        }
        EXPECT_LT(Magnitude(Walk(2) - Vector3f(0.2f, 1.08f, 0)), 1e-3f) << teleports;
    }

    // A script that makes a hero and then puts him so far down has not let him fall.
    engine.steps.afterUpdate = [&] {
        hero.gameObject.DeactivateComponents();
        hero.transform.SetPosition({0, 8, 0});
        hero.gameObject.Activate();
        hero.transform.SetPosition({0, 1.08f, 0});
    };
    engine.RunFrames(1);
    EXPECT_NEAR(hero.transform.GetPosition().y, 1.08f, 1e-3f);
    engine.steps.afterUpdate = {};

    // Nor does he open the door at which the level has him, if a saved game puts him elsewhere.
    const Thing door = AddTrigger("Door", {9, 1, 0}, Motion::kStatic);
    hero.gameObject.DeactivateComponents();
    hero.transform.SetPosition({9, 1.08f, 0});
    hero.gameObject.Activate();
    hero.transform.SetPosition({-9, 1.08f, 0});
    engine.RunFrames(3);
    EXPECT_THAT(door.witness.Take(), ElementsAre());
}

// The ray down at x = 4 meets the hero's head near 2.08, or the ground at 0 if his collider is
// still elsewhere. The first height is read in the same step that puts him there, so only the
// second is checked; 0.07 s is long enough for several steps.
TEST_F(CharacterControllerTest, APassengerWhoIsPutSomewhereBeforeAStepIsThereInTheNextOne) {
    Transform* ship = engine.CreateGameObject("Ship").FindComponent<Transform>();
    hero.transform.SetParent(ship);
    for (const bool isReborn : {false, true}) {
        engine.RunFrames(2);
        if (isReborn) {  // Meanwhile the ship goes on.
            hero.gameObject.DeactivateComponents();
            ship->SetPosition({0, 0, 3});
        }
        std::vector<float> heights;
        engine.steps.fixedStep = [&] {
            if (heights.empty() && isReborn) {
                hero.transform.SetPosition({4, 1.08f, 0});
                hero.gameObject.Activate();
            } else if (heights.empty()) {
                character.Teleport({4, 1.08f, 0});
            }
            RaycastHit hit;
            GetPhysicsManager().Raycast({4, 9, 0}, {0, -1, 0}, 20, hit, ~0u);
            heights.push_back(hit.point.y);
        };
        engine.RunFrames(1, 0.07f);
        engine.steps.fixedStep = {};
        ASSERT_GT(heights.size(), 1);
        EXPECT_GT(heights[1], 1) << isReborn;
    }
}

// A fall right after switching on must not be taken for a jump through the floor. At 2.5 even the
// head, 1 above the centre at -1.42, would be below the surface, and he still has to end at 1.08.
TEST_F(CharacterControllerTest, StaysOnTheFloorIfItIsPutThereWithTheSpeedOfAFall) {
    for (const float sunk : {0.2f, 1.0f, 2.5f}) {
        hero.gameObject.DeactivateComponents();
        hero.transform.SetPosition({3, 1.08f, 0});
        hero.gameObject.Activate();
        engine.steps.afterUpdate = [&] { hero.transform.SetPosition({3, 1.08f - sunk, 0}); };
        engine.RunFrames(1);
        EXPECT_NEAR(hero.transform.GetPosition().y, 1.08f, 1e-3f) << sunk;
    }
}

// The first block's face is at x = 0.7, hence 0.12. The second lies on a layer that the hero's
// layer ignores. Another character stops him at 1.08, which is two radii and one skin.
TEST_F(CharacterControllerTest, PassesWhatItsLayerOrItselfIgnoresAndStopsAtOtherCharacters) {
    const Thing ignored = AddBlock({1.2f, 2, 0}, {1, 4, 4});
    AddBlock({3, 2, 0}, {1, 4, 4}).gameObject.SetLayer(9);
    GetPhysicsManager().SetLayersCollide(0, 9, false);
    const Thing other = Add<CharacterController>("Other", {7, 1.08f, 0}, Motion::kStatic);
    EXPECT_NEAR(Walk(5).x, 0.12f, 1e-3f);
    GetPhysicsManager().IgnoreCollision(character, ignored.collider, true);
    EXPECT_NEAR(Walk(1).x, 0.22f, 1e-3f);
    hero.gameObject.DeactivateComponents();  // As a portal does.
    hero.gameObject.Activate();
    EXPECT_NEAR(Walk(80).x, 7 - 1.08f, 0.05f);
    GetPhysicsManager().IgnoreCollision(character, other.collider, true);
    EXPECT_GT(Walk(30).x, 8);
}

// Such as the one that looks for walls behind the hero, to keep a camera out of them.
TEST_F(CharacterControllerTest, PassesThroughAnotherWhoDetectsNoCollisions) {
    const Thing feeler = Add<CharacterController>("Feeler", {3, 1.08f, 0}, Motion::kStatic);
    static_cast<CharacterController&>(feeler.collider).SetDetectCollisions(false);
    // All 60 strides count, so the feeler at 3 neither holds up the hero nor is pushed along.
    EXPECT_NEAR(Walk(60).x, 6, 1e-3f);
    EXPECT_NEAR(feeler.transform.GetPosition().x, 3, 1e-3f);
    feeler.transform.SetPosition({9, 1.08f, 0});
    engine.RunFrames(1);
    // The hero stands at 6, so it gets no further than about 6 - 1.08 = 4.92.
    EXPECT_LT(feeler.transform.GetPosition().x, 5) << "it is itself stopped by others";
}

// On seats that are narrower than people, nobody slides off. And on each screen friends are seen late, so two who both
// stepped aside would go on doing so.
TEST_F(CharacterControllerTest, APuppyStaysOnTheFloorAsItsMasterLandsBesideItInALongFrame) {
    // Local y -0.8 puts the puppy at 0.28: half its height, scaled to 0.2, plus the unscaled skin
    // of 0.08. As a child it is carried along by each move of its master, so its own place has to
    // be set again when he jumps.
    const Thing puppy = Add<CharacterController>("Puppy", {2, -0.8f, 0}, Motion::kStatic, &hero.transform);
    puppy.transform.SetLocalScale({0.2f, 0.2f, 0.2f});
    puppy.gameObject.DeactivateComponents();
    puppy.gameObject.Activate();
    engine.RunFrames(2);
    const Vector3f place = puppy.transform.GetPosition();
    hero.transform.SetPosition(hero.transform.GetPosition() + Vector3f(0, 1.5f, 0));
    puppy.transform.SetPosition(place);
    engine.RunFrames(2);
    hero.transform.SetPosition(hero.transform.GetPosition() - Vector3f(0, 1.6f, 0));
    engine.RunFrames(1, 0.15f);
    EXPECT_NEAR(puppy.transform.GetPosition().y, place.y, 0.01f);

    const Thing ship = AddBlock({0, 7.9f, 20}, {8, 0.2f, 8});
    character.Teleport({0, 9.08f, 20});
    hero.transform.SetParent(&ship.transform);
    engine.RunFrames(2);
    const Vector3f seat = puppy.transform.GetPosition() - ship.transform.GetPosition();
    ship.transform.SetPosition(ship.transform.GetPosition() + Vector3f(1.2f, 0, 0));
    // The puppy sinks by 1 in all, 0.5 with the hero and 0.5 by itself.
    for (Transform* falling : {&hero.transform, &puppy.transform})
        falling->SetPosition(falling->GetPosition() + Vector3f(0, -0.5f, 0));
    engine.RunFrames(1, 0.1f);
    EXPECT_LT(Magnitude(puppy.transform.GetPosition() - ship.transform.GetPosition() - seat), 0.01f) << "on board, too";
}

// From 0.5 to 1.5 pi the hands change sides, and the straight way there leads through the hero,
// who must not hold them up. At 1 pi they would be at z = -0.9, but the wall's face at -1 leaves
// too little room for their radius of 0.2, so they stop short.
TEST_F(CharacterControllerTest, AChildOfACharacterIsBeforeItAgainWhenItTurnsAboutUnlessAWallIsThere) {
    const Thing hands = Add<CharacterController>("Hands", {0, 0, 0.9f}, Motion::kStatic, &hero.transform);
    static_cast<CharacterController&>(hands.collider).SetRadius(0.2f);
    static_cast<CharacterController&>(hands.collider).SetHeight(0.4f);
    AddBlock({0, 2, -1.1f}, {1, 4, 0.2f});
    engine.RunFrames(2);
    for (const auto& [angle, expected] :
         {std::pair{0.5f, Vector3f(0.9f, 1.08f, 0)}, {1.5f, {-0.9f, 1.08f, 0}}, {1, {0, 1.08f, -0.743f}}}) {
        hero.transform.SetRotation(AngleAxis(angle * ph::kPi, Vector3f::kYAxis));
        hands.transform.SetLocalPosition({0, 0, 0.9f});
        engine.RunFrames(1);
        EXPECT_LT(Magnitude(hands.transform.GetPosition() - expected), 0.01f) << angle;
    }
}

// Each stride lowers the leader by 0.1 and his child with him. The follower must end up on the
// floor whichever of the two was switched on last.
TEST_F(CharacterControllerTest, AFollowerStaysOnTheFloorAlsoAfterItsLeaderWasSwitchedOffAndOn) {
    const Thing follower = Add<CharacterController>("Follower", {0, 0, 3}, Motion::kStatic, &hero.transform);
    for (const bool isOlder : {false, true}) {
        if (isOlder) {
            hero.gameObject.DeactivateComponents();
            hero.gameObject.Activate();
        }
        engine.RunFrames(1);
        Walk(5);
        EXPECT_NEAR(follower.transform.GetPosition().y, 1.08f, 1e-3f) << isOlder;
    }
}

// Twelve stairs of 0.2 rise beside the leader's flat way, up to a wall whose face is at x = 4.85.
// After 40 strides the follower has to be level with him in x, with nothing lost on the stairs.
// The next 20 would take it to 6, so it meets the wall.
TEST_F(CharacterControllerTest, AFollowerClimbsTheStairsBesideHisLeaderAndFeelsTheWallAboveThem) {
    const Thing follower = Add<CharacterController>("Follower", {0, 0, 3}, Motion::kStatic, &hero.transform);
    for (int i = 0; i < 12; ++i) {
        const float height = 0.2f * static_cast<float>(i + 1);
        AddBlock({1.5f + 0.3f * static_cast<float>(i), height / 2, 3}, {0.3f, height, 2});
    }
    AddBlock({5.1f, 3, 3}, {0.5f, 6, 2});
    engine.steps.afterUpdate = [&] {
        follower.transform.SetPosition(follower.transform.GetPosition() + Vector3f(0, -0.05f, 0));
    };
    const Vector3f end = Walk(40);
    EXPECT_NEAR(follower.transform.GetPosition().x, end.x, 1e-3f);
    Walk(20);
    EXPECT_TRUE(static_cast<CharacterController&>(follower.collider)
                    .GetCollisionFlags()
                    .has(ph::ControllerCollisionFlag::kSides));
}

// Half the deck's thickness, 0.1, and 1.08 give the local height 1.18. The ferry moves at 3 along
// x and on a sine in y, while the passenger is pressed down at 3 a second. Frames both shorter and
// longer than the steps are tried.
TEST_F(CharacterControllerTest, APassengerKeepsHisPlaceOnAFerryThatGoesUpAndDownHoweverItIsMoved) {
    enum Drive { kTransform, kMoveInUpdate, kMoveInStep };
    for (const float stepRate : {30.0f, 50.0f, 120.0f}) {
        GetTimeManager().SetFixedDeltaTime(1 / stepRate);
        for (const float frameRate : {25.0f, 60.0f, 144.0f}) {
            for (const Drive drive : {kTransform, kMoveInUpdate, kMoveInStep}) {
                const Thing ferry = Add<BoxCollider>("Ferry", {0, 9, 0}, Motion::kKinematic);
                static_cast<BoxCollider&>(ferry.collider).SetSize({4, 0.2f, 4});
                const Thing passenger = Add<CharacterController>("Passenger", {0.5f, 1.18f, 0.5f}, Motion::kStatic);
                passenger.transform.SetParent(&ferry.transform, Transform::Keep::kLocalPose);
                engine.RunFrames(2, 1 / frameRate);
                // Told in Update, the ferry's collider arrives only in the last step before the next frame.
                const float tolerance = 0.02f + (drive == kMoveInUpdate ? 1 / std::min(frameRate, stepRate) : 0);

                // The start is captured once for each ferry, so that each ride begins at (0, 9,
                // 0), where the ferry was made.
                const auto getPlace = [start = GetTimeManager().GetTime()](double time) {
                    const auto seconds = static_cast<float>(time - start);
                    return Vector3f(3 * seconds, 9 + std::sin(seconds), 0);
                };
                engine.steps.fixedStep = [&] {
                    if (drive == kMoveInStep) ferry.body->MovePosition(getPlace(GetTimeManager().GetTime()));
                };
                engine.steps.afterUpdate = [&] {
                    const Vector3f place = getPlace(GetTimeManager().GetTime());
                    if (drive == kTransform) ferry.transform.SetPosition(place);
                    if (drive == kMoveInUpdate) ferry.body->MovePosition(place);
                    passenger.transform.SetPosition(passenger.transform.GetPosition() - Vector3f(0, 3 / frameRate, 0));
                };
                for (float time = 0; time < 4; time += 1 / frameRate) {
                    engine.RunFrames(1, 1 / frameRate);
                    ASSERT_LT(Magnitude(passenger.transform.GetLocalPosition() - Vector3f(0.5f, 1.18f, 0.5f)),
                              tolerance)
                        << stepRate << " steps, " << frameRate << " frames, drive " << drive << ", " << time;
                }
                // The hooks refer to the ferry and the passenger, so they go before these do. The
                // passenger is destroyed first because, as the ferry's child, he would otherwise
                // go with it and leave a dangling pointer.
                engine.steps = {};
                for (GameObject* thing : {&passenger.gameObject, &ferry.gameObject}) DestroyGameObjectHierarchy(*thing);
            }
        }
    }
}

// Else its script would not let it jump.
TEST_F(CharacterControllerTest, FeelsTheGroundInEveryFrameOnALiftThatGoesUpOrDown) {
    // The lift's top is 0.5 above its middle, hence 1.58. Going down by 0.04 a frame, it drops
    // away from a hero who sinks by only 0.003, so he has to be taken along with the floor for the
    // flags to stay at 4, which is below.
    const Thing lift = AddBlock({0, 9, 0}, {4, 1, 4});
    for (Transform* parent : {static_cast<Transform*>(nullptr), &lift.transform}) {
        hero.transform.SetParent(parent);
        character.Teleport(lift.transform.GetPosition() + Vector3f(0, 1.58f, 0));
        engine.RunFrames(1);
        for (const float rise : {0.04f, -0.04f}) {
            for (int i = 0; i < 20; ++i) {
                lift.transform.SetPosition(lift.transform.GetPosition() + Vector3f(0, rise, 0));
                hero.transform.SetPosition(hero.transform.GetPosition() - Vector3f(0, 0.003f, 0));
                engine.RunFrames(1);
                ASSERT_EQ(character.GetCollisionFlags().bits(), 4u) << (parent != nullptr) << ", " << rise << ", " << i;
                ASSERT_NEAR(hero.transform.GetPosition().y - lift.transform.GetPosition().y, 1.58f, 1e-3f);
            }
        }
    }
}

// The passenger is let off beside the tram just before it goes back by 20. If its way were still
// added to his, he would be drawn towards the lamp post and the trigger at the start. He stays at
// 1.58 in the air, as nothing moves him down.
TEST_F(CharacterControllerTest, ACharacterThatGetsOffStaysThereAsTheTramGoesBackToItsStart) {
    AddBlock({-10, 2, 1.6f}, {0.5f, 4, 0.5f});  // A lamp post beside the track.
    Transform& tram = *engine.CreateGameObject("Tram").FindComponent<Transform>();
    Add<BoxCollider>("Deck", {0, -0.5f, 0}, Motion::kStatic, &tram).transform.SetLocalScale({4, 1, 2});
    Transform& passenger = Add<CharacterController>("Passenger", {0, 1.08f, 0}, Motion::kStatic, &tram).transform;
    const Thing start = Add<BoxCollider>("Start", {-20, 2, 0}, Motion::kStatic);
    start.collider.SetTrigger(true);
    const auto getOff = [&] {
        // The hook runs in each fixed step, but he gets off only once.
        if (!passenger.GetParent()) return;
        passenger.SetParent(nullptr);
        passenger.SetPosition({0, 1.58f, 3});
        tram.SetPosition({-20, 0.5f, 0});
    };
    for (const bool inFixedStep : {false, true}) {
        passenger.SetParent(&tram);
        tram.SetPosition({0, 0.5f, 0});
        passenger.SetLocalPosition({0, 1.08f, 0});
        engine.RunFrames(3);
        if (inFixedStep) {
            engine.steps.fixedStep = getOff;
        } else {
            getOff();
        }
        engine.RunFrames(3);
        EXPECT_LT(Magnitude(passenger.GetPosition() - Vector3f(0, 1.58f, 3)), 0.01f) << inFixedStep;
        EXPECT_TRUE(start.witness.Take().empty()) << inFixedStep;
    }
    engine.steps.fixedStep = {};
}

// The wall stands across the way of the bus, from x = 19.5 to 20.5. It must not hold the
// passenger, who is carried, while the floor of the bus still has to catch his own fall of 2.08.
TEST_F(CharacterControllerTest, APassengerGoesAlongWhenHisVehicleIsPutBehindAWall) {
    AddBlock({20, 10, 0}, {1, 20, 40});
    Transform& bus = *engine.CreateGameObject("Bus").FindComponent<Transform>();
    Add<BoxCollider>("Floor", {0, -0.5f, 0}, Motion::kStatic, &bus).transform.SetLocalScale({6, 1, 3});
    bus.SetPosition({0, 9, 0});
    Transform& passenger = Add<CharacterController>("Passenger", {0, 1.08f, 0}, Motion::kStatic, &bus).transform;
    engine.RunFrames(2);
    bus.SetPosition({40, 1, 0});
    passenger.SetLocalPosition({0, -1, 0});  // He falls far in a long frame.
    engine.RunFrames(1);
    EXPECT_LT(Magnitude(passenger.GetLocalPosition() - Vector3f(0, 1.08f, 0)), 0.01f);

    // So does who was put behind the wall between two compartments.
    Add<BoxCollider>("Wall", {1, 1, 0}, Motion::kStatic, &bus).transform.SetLocalScale({0.2f, 2, 3});
    // This hides the fixture's character: from here on the name means the passenger's controller.
    auto& character = *passenger.FindComponent<CharacterController>();
    character.Teleport(bus.GetPosition() + Vector3f(2.5f, 1.08f, 0));
    engine.RunFrames(2);
    EXPECT_LT(Magnitude(passenger.GetLocalPosition() - Vector3f(2.5f, 1.08f, 0)), 0.01f);
    passenger.GetGameObject()->DeactivateComponents();
    passenger.SetLocalPosition({-2, 1.08f, 0});
    passenger.GetGameObject()->Activate();
    engine.RunFrames(2);
    EXPECT_LT(Magnitude(passenger.GetLocalPosition() - Vector3f(-2, 1.08f, 0)), 0.01f);
}

// The first way takes the rear wall from x = -3.2 to 0.7, past the place where he stood, and the
// last does the same with the side wall. If the coach moved first and he were walked after it,
// these walls would shut him out.
TEST_F(CharacterControllerTest, APassengerStaysInAClosedCoachDuringALongFrame) {
    Transform& coach = *engine.CreateGameObject("Coach").FindComponent<Transform>();
    coach.SetPosition({0, 9, 0});
    for (const auto& [center, size] : {std::pair{Vector3f(0, -0.5f, 0), Vector3f(9, 1, 3)},
                                       {Vector3f(-3.2f, 1, 0), Vector3f(0.2f, 2, 3)},
                                       {Vector3f(0, 1, 1), Vector3f(9, 2, 0.2f)}}) {
        Add<BoxCollider>("Part", center, Motion::kStatic, &coach).transform.SetLocalScale(size);
    }
    Transform& passenger = Add<CharacterController>("Passenger", {0, 1.08f, 0}, Motion::kStatic, &coach).transform;
    engine.RunFrames(2);
    for (const Vector3f& way : {Vector3f(3.9f, 0, 0), {9, 0, 0}, {4, 0, 2}}) {
        coach.SetPosition(coach.GetPosition() + way);
        engine.RunFrames(1);
        EXPECT_LT(Magnitude(passenger.GetLocalPosition() - Vector3f(0, 1.08f, 0)), 0.01f) << way.x;
    }
}

// The piston's half size of 1 and his radius of 0.5 demand a distance of 1.49, but only as long as
// there is room. The wall's face is at 4, and at the end of its swing, at z = 3, the piston
// touches it. After such a squeeze he only has to be on the floor and inside the wall.
TEST_F(CharacterControllerTest, APassengerWhomAPistonPressesAgainstTheWallStaysInATurningShip) {
    Transform& ship = *engine.CreateGameObject("Ship").FindComponent<Transform>();
    const auto addPart = [&](const Vector3f& center, const Vector3f& size) -> Transform& {
        Transform& part = Add<BoxCollider>("Part", center, Motion::kStatic, &ship).transform;
        part.SetLocalScale(size);
        return part;
    };
    addPart({0, -0.5f, 0}, {12, 1, 8});
    addPart({0, 2, 4.5f}, {12, 4, 1});
    Transform& piston = addPart({0, 1.2f, 0}, {2, 2, 2});
    Transform& passenger = Add<CharacterController>("Passenger", {0.3f, 1.08f, 2}, Motion::kStatic, &ship).transform;
    for (float time = 0; time < 4; time += 0.02f) {
        ship.SetRotation(AngleAxis(time, Vector3f(0, 1, 0)));
        piston.SetLocalPosition({0, 1.2f, 3 * std::sin(2 * time)});
        passenger.SetLocalPosition(passenger.GetLocalPosition() - Vector3f(0, 0.1f, 0));
        engine.RunFrames(1);
        if (time < 0.3f) {
            ASSERT_GT(passenger.GetLocalPosition().z, piston.GetLocalPosition().z + 1.49f) << time;
        }
    }
    EXPECT_NEAR(passenger.GetLocalPosition().y, 1.08f, 0.02f);
    EXPECT_LT(passenger.GetLocalPosition().z, 3.6f);
}

// The lorry makes 1.67 in a frame, over five times the barrier's thickness, so rider and barrier
// could change places between two frames. Both belong to the level, but the barrier does not ride
// along with him and has to stop him, whether it drifts across his way or towards him. Without it
// he would reach 50.
TEST_F(CharacterControllerTest, ABarrierOfTheSameLevelThatMovesStopsWhoPassesOnAFastLorry) {
    constexpr float kFrame = 1.0f / 24;
    for (const Vector3f& drift : {Vector3f(0, 0, 1), Vector3f(-20, 0, 0)}) {
        Transform& level = *engine.CreateGameObject("Level").FindComponent<Transform>();
        const auto addPart = [&](const Vector3f& center, const Vector3f& size, Transform& parent) -> Transform& {
            Transform& part = Add<BoxCollider>("Part", center, Motion::kStatic, &parent).transform;
            part.SetLocalScale(size);
            return part;
        };
        Transform& lorry = *engine.CreateGameObject("Lorry", &level).FindComponent<Transform>();
        addPart({0, -0.5f, 0}, {40, 1, 3}, lorry);
        Transform& barrier = addPart({30, 2, 0}, {0.3f, 2, 12}, level);
        Transform& rider = Add<CharacterController>("Rider", {0, 1.08f, 0}, Motion::kStatic, &lorry).transform;
        for (int frame = 0; frame < 30; ++frame) {
            lorry.SetPosition(lorry.GetPosition() + Vector3f(40 * kFrame, 0, 0));
            barrier.SetPosition(barrier.GetPosition() + drift * kFrame);
            engine.RunFrames(1, kFrame);
        }
        EXPECT_LT(rider.GetPosition().x, barrier.GetPosition().x) << drift.x;
        DestroyGameObjectHierarchy(*level.GetGameObject());
    }
}

// The seat lies inside the car's own collider. While he is the car's child, the two must not push
// each other apart; once he has no parent, his body drives the car away.
TEST_F(CharacterControllerTest, ADriverPushesHisCarOnlyOnceHeHasGotOut) {
    const Thing car = Add<BoxCollider>("Car", {0, -0.25f, 9}, Motion::kDynamic);
    static_cast<BoxCollider&>(car.collider).SetSize({4, 1, 2});
    car.collider.SetCenter({0, 0.7f, 0});
    const Vector3f seat(0.3f, 0.5f, 0.1f);
    hero.gameObject.DeactivateComponents();
    hero.transform.SetParent(&car.transform);
    hero.transform.SetLocalPosition(seat);
    hero.gameObject.Activate();

    const auto drive = [&] { car.transform.SetPosition(car.transform.GetPosition() + Vector3f(0.16f, 0, 0)); };
    for (const float way : {16.0f, 32.0f}) {
        // These 2 s hold 100 steps of 0.02 s, and 100 times 0.16 is 16.
        engine.steps.fixedStep = drive;
        engine.RunFrames(60, 1 / 30.0);
        engine.steps.fixedStep = {};
        const Vector3f parked = car.transform.GetPosition();
        EXPECT_LT(Magnitude(parked - Vector3f(way, -0.25f, 9)), 0.2f);
        // As when the street is switched off for a while, or he alone.
        for (GameObject* gameObject : {&car.gameObject, &hero.gameObject}) {
            gameObject->DeactivateComponents();
            engine.RunFrames(50, 0.01);
            gameObject->Activate();
            engine.RunFrames(50, 0.01);
        }
        EXPECT_LT(Magnitude(car.transform.GetPosition() - parked), 0.01f) << way;
        EXPECT_LT(Magnitude(hero.transform.GetLocalPosition() - seat), 0.01f) << way;
    }

    hero.transform.SetParent(nullptr);
    const Vector3f start = car.transform.GetPosition();
    engine.RunFrames(30, 1 / 30.0);
    EXPECT_GT(Magnitude(car.transform.GetPosition() - start), 0.3f);
}

// The step's top at 0.2 lifts him to 1.28. The lorry comes at half the waggon's speed from speed +
// 2 ahead. In the first 15 frames the gap closes by 0.75 times speed, too little to meet, and in
// the next 60 by 3 times speed, which is enough in all three rounds. Its underside at 9.5 is above
// the step, so it meets only him.
TEST_F(CharacterControllerTest, APassengerRisesWithAStepThatAppearsAndIsSweptOffByWhatComesTowardsHim) {
    constexpr float kFrame = 1.0f / 30;
    for (const float speed : {1.0f, 10.0f, 30.0f}) {
        Transform& waggon = *engine.CreateGameObject("Waggon").FindComponent<Transform>();
        waggon.SetPosition({0, 9, 0});
        Add<BoxCollider>("Floor", {0, -0.1f, 0}, Motion::kStatic, &waggon).transform.SetLocalScale({9, 0.2f, 3});
        Transform& passenger = Add<CharacterController>("Passenger", {0, 1.08f, 0}, Motion::kStatic, &waggon).transform;
        const Thing lorry = Add<BoxCollider>("Lorry", {speed + 2, 10.5f, 0}, Motion::kKinematic);
        lorry.transform.SetLocalScale({2, 2, 2});
        const auto drive = [&](int frames) {
            for (int i = 0; i < frames; ++i) {
                waggon.SetPosition(waggon.GetPosition() + Vector3f(speed * kFrame, 0, 0));
                lorry.transform.SetPosition(lorry.transform.GetPosition() - Vector3f(speed / 2 * kFrame, 0, 0));
                engine.RunFrames(1, kFrame);
            }
        };
        drive(10);
        Add<BoxCollider>("Step", {0, 0.1f, 0}, Motion::kStatic, &waggon).transform.SetLocalScale({1, 0.2f, 1});
        drive(5);
        EXPECT_LT(Magnitude(passenger.GetLocalPosition() - Vector3f(0, 1.28f, 0)), 0.01f) << speed;
        drive(60);
        EXPECT_LT(passenger.GetPosition().x, lorry.transform.GetPosition().x) << speed;
        for (Transform* top : {&waggon, &lorry.transform}) DestroyGameObjectHierarchy(*top->GetGameObject());
    }
}

// The holder offers no floor to ride on, so its motion counts as the hero's own walk; as a ride it
// would carry him to 3, into the other.
TEST_F(CharacterControllerTest, StopsAtOthersWhenAParentWithoutCollidersMovesIt) {
    Transform& holder = *engine.CreateGameObject("Holder").FindComponent<Transform>();
    hero.transform.SetParent(&holder);
    Add<CharacterController>("Other", {3, 1.08f, 0}, Motion::kStatic);
    for (int i = 1; i <= 20; ++i) {
        holder.SetPosition({0.15f * static_cast<float>(i), 0, 0});
        engine.RunFrames(1);
    }
    EXPECT_NEAR(hero.transform.GetPosition().x, 3 - 1.08f, 0.01f);
}

// The gate hears of one entry, although a Rigidbody sits on the same object: the controller
// remains a collider of its own, attached to no body. Later, neither a layer that is ignored nor
// detection that is switched off may let a trigger hear of him.
TEST_F(CharacterControllerTest, IsAColliderToRaysAndTriggersEvenBesideABody) {
    AddComponent<Rigidbody>(hero.gameObject)->SetKinematic(true);
    const Thing gate = AddTrigger("Gate", {2, 1, 0}, Motion::kStatic);
    Walk(20);
    Step(2);
    EXPECT_THAT(gate.witness.Take(), ElementsAre("OnTriggerEnter Hero"));
    RaycastHit hit;
    ASSERT_TRUE(GetPhysicsManager().Raycast({2, 5, 0}, {0, -1, 0}, 10, hit, ~0u));
    EXPECT_EQ(hit.collider, &character);
    EXPECT_EQ(character.GetAttachedRigidbody(), nullptr);

    const Thing foreign = AddTrigger("Foreign", {4, 1, 0}, Motion::kStatic);
    foreign.gameObject.SetLayer(8);
    GetPhysicsManager().SetLayersCollide(8, 9, false);
    hero.gameObject.SetLayer(9);
    Walk(20);
    Step(2);
    EXPECT_THAT(foreign.witness.Take(), ElementsAre());

    character.SetDetectCollisions(false);
    const Thing unaware = AddTrigger("Unaware", {6, 1, 0}, Motion::kStatic);
    Walk(20);
    Step(2);
    EXPECT_THAT(unaware.witness.Take(), ElementsAre());
}

// Such as the finish of a race. But of a run, a bad link may bring some metres at once.
TEST_F(CharacterControllerTest, HardlyKicksWhatRollsAgainstItFasterThanItWalks) {
    constexpr float kPace = 3;
    for (const double frame : {1.0 / 60, 1.0 / 30, 0.133}) {
        const Thing ball = Add("Ball", {4, 0.5f, 0}, Motion::kDynamic);
        ball.body->SetVelocity({-2, 0, 0});
        character.Teleport({0, 1.08f, 0});
        hero.transform.SetPosition({1, 1.08f, 0});  // A dash, after which it walks.
        engine.RunFrames(1, frame);
        // The ball must leave faster than the hero's pace of 3 but below 3.9, although the two
        // close at 5. The dash of 1 in a single frame must not pass for his speed at the kick.
        float fastest = 0;
        for (double time = 0; time < 3; time += frame) {
            const float stride = kPace * static_cast<float>(frame);
            hero.transform.SetPosition(hero.transform.GetPosition() + Vector3f(stride, -0.1f, 0));
            engine.RunFrames(1, frame);
            fastest = std::max(fastest, Magnitude(ball.body->GetVelocity()));
        }
        EXPECT_GT(fastest, kPace) << frame;
        EXPECT_LT(fastest, 1.3f * kPace) << frame;
        DestroyGameObjectHierarchy(ball.gameObject);
    }
}

TEST_F(CharacterControllerTest, PushesCratesUpToAWallOrShutDoorAndNotIntoItOrEachOther) {
    const Quaternionf turn = AngleAxis(std::numbers::pi_v<float> / 4, Vector3f::kYAxis);
    const Vector3f ahead = RotateVectorByQuat(turn, Vector3f::kXAxis);
    const Thing wall = AddBlock(ahead * 6 + Vector3f(0, 2.1f, 0), {1, 4, 9});
    wall.transform.SetRotation(turn);
    std::vector<Thing> crates;
    for (const float way : {3.9f, 2.7f, 1.5f}) {
        crates.push_back(Add<BoxCollider>("Crate", ahead * way + Vector3f(0, 0.5f, 0), Motion::kDynamic));
        crates.back().transform.SetRotation(turn);
    }
    hero.transform.SetRotation(turn);
    // Reaching 0.85 to each side, this box is wider than the hero, so it is the one that meets the
    // crates.
    const Thing pusher = Add<BoxCollider>("Pusher", {}, Motion::kKinematic, &hero.transform);
    static_cast<BoxCollider&>(pusher.collider).SetSize({1.7f, 1, 1.7f});

    using Case = std::pair<std::string_view, float>;
    // The order matters: the hinged door needs the body that the sliding door has added to the
    // same wall.
    for (const auto& [kind, give] : {Case{"wall", 0.1f}, Case{"sliding door", 0.1f}, Case{"hinged door", 0.3f}}) {
        if (kind == "sliding door") AddComponent<Rigidbody>(wall.gameObject)->SetKinematic(true);
        if (kind == "hinged door") {
            wall.gameObject.FindComponent<Rigidbody>()->SetKinematic(false);
            HingeJoint& hinge = *AddComponent<HingeJoint>(wall.gameObject);
            hinge.SetAnchor({0, 0, 0.5f});
            hinge.SetAxis(Vector3f::kYAxis);
            hinge.SetUseLimits(true);
        }
        engine.steps.beforeUpdate = [&] {
            const float way = 5 * GetTimeManager().GetDeltaTime();
            hero.transform.SetPosition(hero.transform.GetPosition() + ahead * way - Vector3f(0, way, 0));
        };
        engine.RunFrames(40, 1 / 30.0);
        engine.steps.beforeUpdate = {};
        float expected = 5.97f;
        for (const Thing& crate : crates) {
            EXPECT_NEAR(Dot(crate.transform.GetPosition(), ahead), expected -= 0.95f, give) << kind;
        }
    }
}

// The two meet after about 0.4 s, near frame 24, so long frames from the 10th to the 49th come
// before, at and after the kick. In 0.2 s the hero goes 0.6 at once, which must not push harder
// than his 3 a second.
TEST_F(CharacterControllerTest, KicksNoHarderAfterALongFrame) {
    for (int timing = 0; timing < 40; ++timing) {
        character.Teleport({0, 1.08f, 0});
        const Thing ball = Add("Ball", {3, 0.45f, 0}, Motion::kDynamic);
        ball.body->SetVelocity({-2, 0, 0});
        float fastest = 0;
        for (int frame = 0; frame < 60; ++frame) {
            const float seconds = frame == 10 + timing ? 0.2f : 1 / 60.0f;
            engine.steps.beforeUpdate = [&] {
                const float way = 3 * GetTimeManager().GetDeltaTime();
                hero.transform.SetPosition(hero.transform.GetPosition() + Vector3f(way, -way, 0));
            };
            engine.RunFrames(1, seconds);
            fastest = std::max(fastest, ball.body->GetVelocity().x);
        }
        EXPECT_LT(fastest, 3.1f) << timing;
        engine.steps.beforeUpdate = {};
        DestroyGameObjectHierarchy(ball.gameObject);
    }
}

// A quarter turn brings the square box back onto itself, so the crate has no cause to leave. Only
// on the way would the corners reach 0.92, where the sides reach 0.65.
TEST_F(CharacterControllerTest, FlingsNothingWithItsHandsWhenItTurnsAbout) {
    const Thing hands = Add<BoxCollider>("Hands", {0, -0.2f, 0}, Motion::kKinematic, &hero.transform);
    static_cast<BoxCollider&>(hands.collider).SetSize({1.3f, 1, 1.3f});
    const Thing crate = Add<BoxCollider>("Crate", {1.14f, 0.5f, 0}, Motion::kDynamic);
    for (int turns = 1; turns <= 4; ++turns) {
        engine.RunFrames(9 + turns);  // Frames fit the steps in several ways.
        hero.transform.SetRotation(
            AngleAxis(static_cast<float>(turns) * std::numbers::pi_v<float> / 2, Vector3f::kYAxis));
        engine.RunFrames(60);
        EXPECT_LT(Magnitude(crate.transform.GetPosition() - Vector3f(1.14f, 0.5f, 0)), 0.3f) << turns;
    }
}

// The crate's near side and the hands' side are both 0.7 from the hero, and the hands go 9 in that
// direction. A body that swept through instead of jumping would hit the crate at great speed. The
// hero is moved once by switching him off and on and once through his parent.
TEST_F(CharacterControllerTest, FlingsNothingWithItsHandsWhenItIsPutElsewhere) {
    const Thing hands = Add<BoxCollider>("Hands", {0, 0, 0}, Motion::kKinematic, &hero.transform);
    static_cast<BoxCollider&>(hands.collider).SetSize({1.4f, 1, 1.4f});
    const Thing ferry = Add("Ferry", {0, -5, 0}, Motion::kStatic);
    const auto getFastestAfter = [&](const std::function<void()>& putElsewhere) {
        engine.RunFrames(10, 1 / 60.0);
        const float place = hero.transform.GetPosition().x;
        const Thing crate = Add<BoxCollider>("Crate", {place - 1.2f, 0.5f, 0}, Motion::kDynamic);
        engine.RunFrames(10, 1 / 60.0);
        engine.steps.beforeUpdate = putElsewhere;
        engine.RunFrames(1, 1 / 60.0);
        engine.steps.beforeUpdate = {};
        float fastest = 0;
        for (int frame = 0; frame < 10; ++frame) {
            engine.RunFrames(1, 1 / 60.0);
            fastest = std::max(fastest, Magnitude(crate.body->GetVelocity()));
        }
        // The hands must really have arrived, or a crate at rest would prove nothing.
        EXPECT_NEAR(hands.body->GetPosition().x, place - 9, 1e-3f);
        return fastest;
    };
    EXPECT_LT(getFastestAfter([&] {
                  hero.gameObject.DeactivateComponents();
                  hero.transform.SetPosition({-9, 1.08f, 0});
                  hero.gameObject.Activate();
              }),
              0.1f);
    hero.transform.SetParent(&ferry.transform);
    EXPECT_LT(getFastestAfter([&] { ferry.transform.SetPosition({-9, -5, 0}); }), 0.1f);
}

// The ramp rises at 30 degrees, above the limit of 20 and below 40 and 90. The small step offset
// keeps the hero from climbing it as if it were a step.
TEST_F(CharacterControllerTest, WalksUpARampOnlyWithinItsSlopeLimit) {
    AddBlock({4, 0, 0}, {12, 0.1f, 4})
        .transform.SetRotation(AngleAxis(std::numbers::pi_v<float> / 6, Vector3f::kZAxis));
    character.SetStepOffset(0.05f);
    const Vector3f start = hero.transform.GetPosition();
    for (const float limit : {40, 90}) {
        character.SetSlopeLimit(20);
        EXPECT_LT(Walk(100).y, 1.4f);
        // The count shows that a change of the limit leaves no additional actor in the scene.
        const uint32_t actorCount = GetPhysicsManager().GetScene().getNbActors();
        character.SetSlopeLimit(limit);
        EXPECT_EQ(GetPhysicsManager().GetScene().getNbActors(), actorCount);
        EXPECT_GT(Walk(40).y, 2) << limit;
        character.Teleport(start);
    }
}

// The bounds start at y = 0, so the feet are at the origin and rest one skin of 0.08 above the
// ground. The horse is 2.4 long but 1.7 high: a radius of 1.2 would reach below its feet, so the
// height has to limit it. The picture has no height and stands like a ball of radius 0.5, hence
// 0.58.
TEST_F(CharacterControllerTest, StandsOnItsFeetHoweverLongOrFlatItIs) {
    Mesh& mesh = CreateObject<Mesh>();
    const auto getFeet = [&](const Vector3f& size, const Vector3f& scale) {
        mesh.SetBounds({{0, size.y / 2, 0}, size / 2});
        GameObject& animal = engine.CreateGameObject("Animal");
        auto& transform = *animal.FindComponent<Transform>();
        transform.SetPosition({20, 1, 0});
        AddComponent<MeshFilter>(animal)->SetSharedMesh(&mesh);
        AddComponent<CharacterController>(animal);
        for (int i = 0; i < 60; ++i) {
            // Some are trodden flat only once they stand.
            if (i == 30) transform.SetLocalScale(scale);
            transform.SetPosition(transform.GetPosition() - Vector3f(0, 0.05f, 0));
            engine.RunFrames(1);
        }
        const float feet = transform.GetPosition().y;
        DestroyGameObjectHierarchy(animal);
        return feet;
    };
    EXPECT_NEAR(getFeet({0.6f, 1.7f, 2.4f}, Vector3f::kOne), 0.08f, 1e-3f) << "horse";
    EXPECT_NEAR(getFeet({3, 0.5f, 0.6f}, Vector3f::kOne), 0.08f, 1e-3f) << "crocodile";
    EXPECT_NEAR(getFeet({1, 1, 1}, {2, 1, 4}), 0.08f, 1e-3f) << "car made of a cube";
    EXPECT_NEAR(getFeet({0.8f, 1.8f, 0.8f}, {1.4f, 0.1f, 1.4f}), 0.08f, 1e-3f) << "flat foe";
    EXPECT_NEAR(getFeet({1, 0, 1}, Vector3f::kOne), 0.58f, 1e-3f) << "picture, which may stand upright";
}

// The centre of the bounds is 1.13 from the origin, but the wall's face only 1. A controller
// around that centre would swing into the wall as the dragon turns, so it has to stand about the
// origin.
TEST_F(CharacterControllerTest, ADragonTurnsBesideAWallWithoutItsTailPushingItAway) {
    AddBlock({0, 2, 11}, {8, 4, 0.4f});
    Mesh& mesh = CreateObject<Mesh>();
    mesh.SetBounds({{0.8f, 0.75f, -0.8f}, {1.9f, 0.75f, 1.9f}});  // Its tail is bent.
    GameObject& dragon = engine.CreateGameObject("Dragon");
    auto& transform = *dragon.FindComponent<Transform>();
    transform.SetPosition({0, 0.08f, 9.8f});
    AddComponent<MeshFilter>(dragon)->SetSharedMesh(&mesh);
    AddComponent<CharacterController>(dragon);
    for (int i = 0; i < 36; ++i) {
        engine.RunFrames(1);
        transform.SetRotation(AngleAxis(static_cast<float>(i) / 6, Vector3f::kYAxis));
    }
    EXPECT_LT(Magnitude(transform.GetPosition() - Vector3f(0, 0.08f, 9.8f)), 1e-3f);
}

// Of the half sizes (1, 3, 2), the larger of x and z gives the radius 2, and y gives the height 6.
// The step offset of -1 is held at 0. The bounds span x from 4 to 6, so the origin is outside them
// and the centre stays with the mesh.
TEST_F(CharacterControllerTest, FitsItsMeshAndPassesItsSettingsToAClone) {
    Mesh& mesh = CreateObject<Mesh>();
    mesh.SetBounds({{5, 0, 1}, {1, 3, 2}});
    GameObject& statue = engine.CreateGameObject("Statue");
    AddComponent<MeshFilter>(statue)->SetSharedMesh(&mesh);
    CharacterController& source = *AddComponent<CharacterController>(statue);
    source.SetSlopeLimit(10);
    source.SetStepOffset(-1);
    source.SetSkinWidth(0.25f);
    source.SetDetectCollisions(false);

    const auto& copy = *static_cast<GameObject&>(*CloneObjectNamed(statue)).FindComponent<CharacterController>();
    EXPECT_EQ(copy.GetCenter(), Vector3f(5, 0, 1)) << "beside its place, as the statue is";
    EXPECT_THAT(std::tuple(copy.GetRadius(), copy.GetHeight(), copy.GetSlopeLimit(), copy.GetStepOffset(),
                           copy.GetSkinWidth(), copy.GetDetectCollisions()),
                testing::FieldsAre(2, 6, 10, 0, 0.25f, false));
}

}  // namespace
}  // namespace vexil
