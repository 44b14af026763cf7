/*
 * Drives bodies along x by repeated calls under nine pairs of step rate and frame rate, and checks
 * what rests on them or stands in their way. ForEachClock sets the step length and hands the frame
 * length to a test, which builds a few bodies and passes Drive a callback. Drive calls it with a
 * growing distance, from the frame hook or the step hook, and returns the last distance as the
 * expected position. Each round removes its bodies, since the next builds new ones at the same
 * places.
 */
#include <functional>

#include "engine/physics/colliders/CharacterController.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/time/TimeManager.h"
#include "tests/engine/physics/PhysicsFixture.h"

namespace vexil {
namespace {

/// A script's call decides how a body gets there, whatever the frames and the steps, and whatever was called before.
class ToldMotion : public PhysicsFixture {
protected:
    using Say = std::function<void(const Thing& thing, const Vector3f& place)>;

    static void Put(const Thing& thing, const Vector3f& place) { thing.transform.SetPosition(place); }
    static void Move(const Thing& thing, const Vector3f& place) { thing.body->MovePosition(place); }

    // The trace names the clock for failures inside `run`, because it lives until the end of the
    // loop body.
    static void ForEachClock(const std::function<void(float frameSeconds)>& run) {
        for (const int steps : {30, 50, 120}) {
            for (const int frames : {25, 60, 144}) {
                SCOPED_TRACE(testing::Message() << steps << " steps and " << frames << " frames a second");
                GetTimeManager().SetFixedDeltaTime(1.0f / static_cast<float>(steps));
                run(1.0f / static_cast<float>(frames));
            }
        }
    }

    /// Says it in each frame or step of that time, and how far it has got by then.
    float Drive(float speed, float seconds, float frameSeconds, bool inSteps,
                const std::function<void(float way)>& say) {
        float way = 0;
        (inSteps ? engine.steps.fixedStep : engine.steps.afterUpdate) = [&] {
            say(way += speed * GetTimeManager().GetDeltaTime());
        };
        // The cast drops a part of a frame, so the distance is summed from the delta times rather
        // than taken as speed times seconds.
        engine.RunFrames(static_cast<int>(seconds / frameSeconds), frameSeconds);
        // The hook refers to `way` and `say`, so it goes before this call returns. Each of the
        // three frames after it is longer than the longest step, 1/30 s, which gives the last call
        // a step in which to take effect.
        engine.steps = {};
        engine.RunFrames(3, 0.04);
        return way;
    }

    Thing AddDeck(Motion motion, Transform* parent = nullptr) {
        Thing deck = Add<BoxCollider>("Deck", {0, -0.5f, 0}, motion, parent);
        // With its centre at -0.5 and a height of 1, the top lies at height 0. A crate that stays
        // at x = 0 while the deck goes 2 units is still well within the 10 units on each side.
        static_cast<BoxCollider&>(deck.collider).SetSize({20, 1, 20});
        return deck;
    }

    static void Remove(std::initializer_list<Thing> things) {
        for (const Thing& thing : things) DestroyGameObjectHierarchy(thing.gameObject);
    }
};

TEST_F(ToldMotion, AMovedBodyCarriesItsLoadAndOneThatIsPutSlidesAwayBelowIt) {
    struct Case {
        const char* name;
        Motion motion;
        Say say;
        bool carries;
    };
    const Case cases[] = {{"static, put", Motion::kStatic, Put, false},
                          {"kinematic, put", Motion::kKinematic, Put, false},
                          {"kinematic, moved", Motion::kKinematic, Move, true}};
    ForEachClock([&](float frameSeconds) {
        for (const Case& told : cases) {
            for (const bool inSteps : {false, true}) {
                const Thing deck = AddDeck(told.motion);
                const Thing crate = Add<BoxCollider>("Crate", {0, 0.45f, 0}, Motion::kDynamic);
                const float way = Drive(1, 2, frameSeconds, inSteps, [&](float x) { told.say(deck, {x, -0.5f, 0}); });
                EXPECT_NEAR(deck.transform.GetPosition().x, way, 1e-4f) << told.name << inSteps;
                EXPECT_NEAR(crate.transform.GetPosition().x, told.carries ? way : 0, 0.1f) << told.name << inSteps;
                Remove({deck, crate});
            }
        }
    });
}

// At 25 frames a second 0.8 s makes about 20 calls and 4 s about 100, so a speed that built up or
// faded over the calls would show.
TEST_F(ToldMotion, AMovedBodyStrikesAtItsSpeedTheHundredthTimeAsTheFirst) {
    constexpr float kSpeed = 4;
    ForEachClock([&](float frameSeconds) {
        for (const bool inSteps : {false, true}) {
            for (const float seconds : {0.8f, 4.0f}) {
                for (const auto& [say, speed] : {std::pair<Say, float>{Move, kSpeed}, {Put, 0}}) {
                    const Thing bat = Add<BoxCollider>("Bat", {}, Motion::kKinematic);
                    // The bat's centre is 1 unit short of the ball 0.3 s before the end. For 0.8 s
                    // the ball is at 3, and the bat reaches 2 after 0.5 s.
                    const Thing ball = Add("Ball", {1 + kSpeed * (seconds - 0.3f), 0, 0}, Motion::kDynamic);
                    ball.body->SetUseGravity(false);
                    Drive(kSpeed, seconds, frameSeconds, inSteps, [&](float x) { say(bat, {x, 0, 0}); });
                    EXPECT_NEAR(ball.body->GetVelocity().x, speed, 0.1f) << inSteps << seconds << speed;
                    Remove({bat, ball});
                }
            }
        }
    });
}

TEST_F(ToldMotion, AKinematicBodyTravelsWithWhatMovesAboveItAndIsPutWithWhatAScriptPuts) {
    ForEachClock([&](float frameSeconds) {
        for (const bool inSteps : {false, true}) {
            for (const auto& [say, carries] : {std::pair<Say, bool>{Move, true}, {Put, false}}) {
                const Thing ship = Add("Ship", {0, -9, 0}, Motion::kKinematic);
                const Thing deck = AddDeck(Motion::kKinematic, &ship.transform);
                // Set in world space after parenting, so the top is at height 0 although the ship
                // is at -9.
                deck.transform.SetPosition({0, -0.5f, 0});
                const Thing crate = Add<BoxCollider>("Crate", {0, 0.45f, 0}, Motion::kDynamic);
                const float way = Drive(1, 2, frameSeconds, inSteps, [&](float x) { say(ship, {x, -9, 0}); });
                EXPECT_NEAR(deck.body->GetPosition().x, way, 1e-4f) << inSteps << carries;
                EXPECT_NEAR(crate.transform.GetPosition().x, carries ? way : 0, 0.1f) << inSteps << carries;
                // The deck is a child of the ship and goes with its hierarchy.
                Remove({ship, crate});
            }
        }
    });
}

}  // namespace
}  // namespace vexil
