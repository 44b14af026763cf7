/*
 * Simulates fingers, sensors and keys and checks what scripts would see in the next frame. A
 * simulated touch goes through the touch table, which feeds both the script-visible phases and an
 * emulated mouse whose events reach a sink. Touches reported between two frames queue up and show
 * only once the frame is advanced, so a test reports first and then steps. Input manager, screen
 * and touch table are reached through global functions, so the fixture sets them up and resets
 * what outlives a test.
 */
#include <gmock/gmock.h>

#include "engine/assets/TransferUtility.h"
#include "engine/host/ScreenManager.h"
#include "engine/input/InputManager.h"
#include "engine/input/MouseEmulation.h"
#include "engine/input/Touches.h"
#include "tests/support/TestEngine.h"

namespace vexil {
namespace {

using enum ScreenOrientation;
using enum TouchPhase;
using testing::ElementsAre;
using testing::IsEmpty;

class InputTest : public testing::Test {
protected:
    // Runs after the members are built, so the engine in `m_Engine` already exists when the input
    // system starts.
    InputTest() { InputInit(); }
    ~InputTest() override {
        // `m_Screen` refers to the shared manager, so a size set by one test would otherwise carry
        // over into the next.
        m_Screen = {};
        SetInputEventSink(nullptr);
    }

    void Report(TouchHandle finger, TouchPhase phase, Vector2f location = {}) {
        auto touch = std::ranges::find(m_Down, finger, &PlatformTouch::handle);
        // A new finger starts with its previous location equal to its present one, so its first
        // report carries no movement. For a known finger the old location is read before the entry
        // is overwritten.
        if (touch == m_Down.end()) touch = m_Down.insert(touch, {finger, phase, location, location, 1, 0});
        *touch = {finger, phase, location, touch->location, 1, m_Engine.clock.Now()};
        // Passes the one changed touch along with the full list of fingers still down. The list is
        // what lets the table notice a finger that vanished without an end.
        ProcessTouches({&*touch, 1}, m_Down);
        // Erased after the call, because the span passed above points into this vector.
        if (!IsLive(phase)) m_Down.erase(touch);
    }

    /// The phases that scripts see in the next frame; the first touch is left in `m_Touch`.
    std::vector<TouchPhase> NextFrame() {
        // The old frame is closed before the touches advance. A mouse button pressed by a touch
        // therefore still counts as newly down when this returns.
        m_Input.EndFrame();
        AdvanceTouchFrame();
        std::vector<TouchPhase> phases;
        for (int i = 0; GetTouchByIndex(i, m_Touch); ++i) phases.push_back(m_Touch.phase);
        // The loop ends on a failed lookup, so the first touch is fetched again. With no touches
        // `m_Touch` has no meaningful content.
        GetTouchByIndex(0, m_Touch);
        return phases;
    }

    TestEngine m_Engine{UseInputClasses};
    InputManager& m_Input = GetInputManager();
    ScreenManager& m_Screen = GetScreenManager();
    std::vector<PlatformTouch> m_Down;
    Touch m_Touch;
};

TEST_F(InputTest, ATapBetweenTwoFramesIsSeenToBeginAndThenToEnd) {
    Report(1, kBegan, {10, 20});
    Report(1, kEnded, {10, 20});
    EXPECT_THAT(NextFrame(), ElementsAre(kBegan));
    // Platform locations count from the top and script positions from the bottom: 480 - 20 = 460.
    EXPECT_EQ(m_Touch.position, (Vector2f{10, 460}));

    Report(2, kBegan);
    // The end of the first tap was held back one frame, so it appears together with the new
    // finger.
    EXPECT_THAT(NextFrame(), ElementsAre(kEnded, kBegan));
    EXPECT_THAT(NextFrame(), ElementsAre(kStationary));
    // The first touch still held id 0 when this finger came down, and an id does not change when
    // the other touch leaves.
    EXPECT_EQ(m_Touch.fingerId, 1);
}

TEST_F(InputTest, MovesWithinAFrameAddUpInPixels) {
    m_Screen.SetScreenSize(640, 960);
    Report(1, kBegan, {10, 10});
    NextFrame();
    for (const float x : {13.0f, 17.0f}) {
        m_Engine.clock.Advance(0.25);
        Report(1, kMoved, {x, 11});
    }
    EXPECT_THAT(NextFrame(), ElementsAre(kMoved));
    // The 640 by 960 screen has two pixels per point. In x, 10 to 17 is 7 points or 14 pixels; in
    // y, 1 point downwards becomes -2.
    EXPECT_EQ(m_Touch.deltaPosition, (Vector2f{14, -2}));
    EXPECT_EQ(m_Touch.deltaTime, 0.5f);

    EXPECT_THAT(NextFrame(), ElementsAre(kStationary));
    EXPECT_EQ(m_Touch.deltaPosition, Vector2f{});
}

TEST_F(InputTest, TheSeventeenthFingerIsIgnoredAndAVanishedOneIsCancelledOnce) {
    for (TouchHandle finger = 1; finger <= 17; ++finger) Report(finger, kBegan);
    EXPECT_EQ(NextFrame().size(), 16u);

    // Finger 1 disappears without an end being reported; the next report of another finger exposes
    // that.
    m_Down.erase(m_Down.begin());
    Report(2, kMoved);
    EXPECT_EQ(NextFrame().front(), kCancelled);
    EXPECT_EQ(NextFrame().size(), 15u);
    EXPECT_EQ(m_Engine.log.Count("Stale touch detected!"), 1);
}

TEST_F(InputTest, TwoFingersOnTheScreenAreTwoMouseButtonsAndDragWithTheSecond) {
    using enum InputEvent::Type;
    using Event = std::tuple<InputEvent::Type, int, float, Vector2f>;
    // Static, so the sink lambda can reach it without a capture.
    static std::vector<Event> events;
    SetInputEventSink([](const InputEvent& e) { events.emplace_back(e.type, e.button, e.mousePosition.y, e.delta); });
    const auto nextEvents = [this] {
        NextFrame();
        return std::exchange(events, {});
    };

    // This finger comes down below the 480-point screen and never counts for the mouse, not even
    // when it later moves to 300.
    Report(3, kBegan, {0, 600});
    Report(1, kBegan, {0, 140});
    Report(1, kMoved, {0, 100});
    Report(2, kBegan, {0, 200});
    // The pointer sits midway between the two fingers where they came down: (140 + 200) / 2 = 170.
    // The move of finger 1 to 100 waits for the next frame.
    EXPECT_THAT(nextEvents(), ElementsAre(Event{kMouseMove, 0, 170, {}}, Event{kMouseDown, 0, 170, {}},
                                          Event{kMouseDown, 1, 170, {}}))
        << "a finger that moves at once presses where it came down, and has not dragged anything yet";
    EXPECT_TRUE(m_Input.GetKey(StringToKey("mouse 1")));
    // The midpoint is now (100 + 200) / 2 = 150, which is 20 less than at the press.
    EXPECT_THAT(nextEvents(), ElementsAre(Event{kMouseDrag, 1, 150, {0, -20}}));
    EXPECT_THAT(nextEvents(), IsEmpty());
    Report(1, kMoved, {60, -100});
    Report(3, kMoved, {0, 300});
    EXPECT_THAT(nextEvents(), ElementsAre(Event{kMouseDrag, 1, 50, {30, -100}})) << "a drag may leave the screen";

    Report(1, kEnded, {60, -200});
    Report(2, kEnded, {0, 200});
    // The last midpoint, (-200 + 200) / 2 = 0, is delivered as a drag of -50 before the buttons go
    // up.
    EXPECT_THAT(nextEvents(),
                ElementsAre(Event{kMouseDrag, 1, 0, {0, -50}}, Event{kMouseUp, 0, 0, {}}, Event{kMouseUp, 1, 0, {}}))
        << "a quick stroke reaches the place where the fingers leave";
    EXPECT_FALSE(m_Input.GetKey(StringToKey("mouse 0")));

    Report(4, kBegan, {0, 100});
    nextEvents();
    Report(4, kEnded, {0, 100});
    Report(5, kBegan, {0, 300});
    for (const Vector2f place : {Vector2f{1, 310}, {0.1f, 320}}) Report(5, kMoved, place);
    Report(5, kEnded, {0.1f, 320});
    Report(6, kBegan, {0, 50});
    // One frame holds a release, a complete stroke and a new press, in the order they happened.
    // The two moves of the stroke merge into one drag from 300 to 320.
    EXPECT_THAT(nextEvents(),
                ElementsAre(Event{kMouseUp, 0, 100, {}}, Event{kMouseMove, 0, 300, {}}, Event{kMouseDown, 0, 300, {}},
                            Event{kMouseDrag, 0, 320, {0.1f, 20}}, Event{kMouseUp, 0, 320, {}},
                            Event{kMouseMove, 0, 50, {}}, Event{kMouseDown, 0, 50, {}}))
        << "quick clicks and strokes stay apart, also from the very edge";
    // The pointer went from 100 to 50 over the whole frame; with y counted upwards that is +50.
    EXPECT_EQ(m_Input.mouseDelta, (Vector3f{0, 50, 0}));
    EXPECT_THAT(nextEvents(), IsEmpty());

    Report(6, kEnded, {0, 50});
    nextEvents();
    for (const TouchPhase phase : {kBegan, kEnded}) {
        for (const TouchHandle finger : {7, 8}) {
            m_Engine.clock.Advance(0.01);
            Report(finger, phase, {0, finger * 20.0f});
        }
    }
    // The midpoint of 140 and 160 is 150. Both fingers have already lifted, yet no release is
    // delivered in the frame of the press.
    EXPECT_THAT(nextEvents(), ElementsAre(Event{kMouseMove, 0, 150, {}}, Event{kMouseDown, 0, 150, {}},
                                          Event{kMouseDown, 1, 150, {}}))
        << "a quick tap with two fingers is one click with the second button";
}

TEST_F(InputTest, AccelerationSamplesLastUntilAFrameBringsNewOnes) {
    OnAccelerometerSample({0, -1, 0}, 5);
    OnAccelerometerSample({1, 0, 0}, 5.5);
    // Two frames pass without a sample, and the old ones must survive both.
    NextFrame();
    NextFrame();
    ASSERT_EQ(GetAccelerationEvents().size(), 2u);
    EXPECT_EQ(GetAccelerationEvents()[0].deltaTime, 0);
    EXPECT_EQ(GetAccelerationEvents()[1].deltaTime, 0.5f);

    // The first sample after a frame boundary replaces the old list instead of extending it.
    OnAccelerometerSample({0, 0, 1}, 6.5);
    EXPECT_EQ(GetAccelerationEvents().size(), 1u);
    EXPECT_EQ(GetCurrentAcceleration(), Vector3f::kZAxis);
    ClearAccelerationEvents();
    EXPECT_EQ(GetCurrentAcceleration(), Vector3f::kZero);
}

TEST_F(InputTest, AResetOfTheTouchesLetsTheMouseButtonGo) {
    Report(1, kBegan);
    NextFrame();
    EXPECT_TRUE(m_Input.GetKeyDown(kFirstMouseButtonKey));
    ResetTouchTable();
    EXPECT_THAT(NextFrame(), IsEmpty());
    EXPECT_TRUE(m_Input.GetKeyUp(kFirstMouseButtonKey));
}

TEST_F(InputTest, AKeyAxisRisesHoldsSnapsAndFalls) {
    // A copy, so that the updates below act on this axis alone.
    InputAxis horizontal = m_Input.GetAxes()[0];
    // A step of 0.1 s changes the value by 0.3. Both keys together hold it, the top is cut at 1,
    // and pressing left at 0.7 snaps to 0 before going negative.
    const std::tuple<bool, bool, float> frames[] = {{false, true, 0.3f}, {false, true, 0.6f},  {true, true, 0.6f},
                                                    {false, true, 0.9f}, {false, true, 1},     {false, false, 0.7f},
                                                    {true, false, 0},    {true, false, -0.3f}, {false, false, 0}};
    for (const auto& [left, right, value] : frames) {
        m_Input.SetKeyState(StringToKey("left"), left);
        m_Input.SetKeyState(StringToKey("right"), right);
        horizontal.Update(m_Input, 0.1f);
        m_Input.EndFrame();
        EXPECT_NEAR(horizontal.value, value, 1e-6f);
    }
}

TEST_F(InputTest, AJoystickAxisHasADeadZoneAndMayBeInverted) {
    // Small values give 0 and the rest is stretched: 0.595 fits a dead zone of 0.19, as (0.595 -
    // 0.19) / 0.81 = 0.5. Out-of-range input is clamped, and the sign is turned.
    for (const auto& [raw, value] : {std::pair{0.1f, 0.0f}, {0.595f, -0.5f}, {-1.5f, 1.0f}}) {
        m_Input.SetJoystickAxis(0, 1, raw);
        m_Input.ProcessInput();
        EXPECT_NEAR(m_Input.GetAxes()[12].value, value, 1e-6f);
    }
}

TEST_F(InputTest, AxesStoreTheirKeysByName) {
    // An unknown name gives 0, and names are case-sensitive, so "A" is unknown.
    for (const auto& [name, key] :
         {std::pair{"joystick 3 button 4", 394}, {"undo", 322}, {"f15", 296}, {"return", 13}, {"A", 0}, {"%", 0}}) {
        EXPECT_EQ(StringToKey(name), key) << name;
    }
    std::vector<uint8_t> bytes;
    WriteObjectToVector(m_Input, bytes);
    EXPECT_THAT(std::string(bytes.begin(), bytes.end()), testing::HasSubstr("left ctrl"));
    ReadObjectFromVector(m_Input, bytes);
    EXPECT_EQ(m_Input.GetAxes().at(2).altPositiveKey, kFirstMouseButtonKey);
}

}  // namespace
}  // namespace vexil
