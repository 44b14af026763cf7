#include "engine/input/MouseEmulation.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "engine/host/ScreenManager.h"
#include "engine/input/InputManager.h"
#include "engine/input/Touches.h"

namespace vexil {
namespace {

constexpr int kEmulatedButtons = 3;
constexpr int kButtonsWithEvents = 2;
constexpr float kMinSquaredMovement = 1e-6f;

struct EmulatedMouse {
    FingerSet holding;
    std::array<Vector2f, FingerSet().size()> places;

    int pressedButtons = 0;
    Vector2f position;
};

EmulatedMouse gMouse;
void (*gSink)(const InputEvent&) = nullptr;

void Send(InputEvent::Type type, int button, Vector2f movement = {}) {
    InputEvent event = FillMouseEventFromInput();
    event.type = type;
    event.button = button;
    event.delta = {movement.x, -movement.y};
    if (gSink) gSink(event);
}

bool IsOnScreen(Vector2f point) {
    const ScreenManager& screen = GetScreenManager();
    return point.x >= 0 && point.y >= 0 && point.x <= screen.GetWidth() && point.y <= screen.GetHeight();
}

/// To the middle of the fingers, which have moved by `drag` in all. One that comes or goes shifts only the pointer.
void MovePointer(Vector2f drag = {}) {
    if (gMouse.holding.none()) return;
    Vector2f sum;
    for (size_t finger = 0; finger < gMouse.places.size(); ++finger) {
        if (gMouse.holding[finger]) sum += gMouse.places[finger];
    }
    const auto fingers = static_cast<float>(gMouse.holding.count());

    InputManager& input = GetInputManager();
    input.mousePosition = sum / fingers;
    const Vector2f movement = input.mousePosition - std::exchange(gMouse.position, input.mousePosition);
    input.mouseDelta += {movement.x, movement.y, 0};
    if (SqrMagnitude(movement) <= kMinSquaredMovement) return;
    // A finger that lands has not dragged the pointer there.
    const bool isDrag = gMouse.pressedButtons > 0;
    Send(isDrag ? InputEvent::Type::kMouseDrag : InputEvent::Type::kMouseMove, gMouse.pressedButtons > 1,
         drag / fingers);
}

void UpdateButtons() {
    const int pressed = std::min(static_cast<int>(gMouse.holding.count()), kEmulatedButtons);
    const int previous = std::exchange(gMouse.pressedButtons, pressed);
    for (int button = 0; button < std::max(pressed, previous); ++button) {
        const bool isDown = button < pressed;
        GetInputManager().SetKeyState(kFirstMouseButtonKey + button, isDown);
        if (button < kButtonsWithEvents && isDown != (button < previous))
            Send(isDown ? InputEvent::Type::kMouseDown : InputEvent::Type::kMouseUp, button);
    }
}

/// The fingers that were there before this frame.
void FollowHoldingFingers() {
    FingerSet live;
    Vector2f drag;
    Touch touch;
    for (int i = 0; GetTouchByIndex(i, touch); ++i) {
        live.set(touch.fingerId, IsLive(touch.phase));
        if (touch.phase == TouchPhase::kBegan || !gMouse.holding[touch.fingerId]) continue;
        drag += touch.position - std::exchange(gMouse.places[touch.fingerId], touch.position);
    }
    MovePointer(drag);
    gMouse.holding &= live;
    UpdateButtons();
}

/// Presses, drags and releases at once.
void EndTap(const Touch& touch) {
    MovePointer();
    UpdateButtons();
    const Vector2f drag = touch.position - std::exchange(gMouse.places[touch.fingerId], touch.position);
    MovePointer(drag);
    gMouse.holding.reset(touch.fingerId);
    UpdateButtons();
}

void LandFingers() {
    Touch former, touch;
    std::optional<double> formerEnd;
    // Those that land in one frame stand in the order in which they did.
    for (int i = 0; GetTouchByIndex(i, touch); ++i) {
        if (touch.phase != TouchPhase::kBegan) continue;
        const TouchLanding landing = GetTouchLanding(touch.fingerId);
        // Keys may stand in for fingers that go down beside the screen. Only scripts look for those.
        if (!IsOnScreen(landing.place)) continue;
        // In a long frame a tap may be over before the next.
        if (formerEnd && *formerEnd <= landing.time) EndTap(former);
        // One that moves at once presses where it came down, and has dragged from there in the next frame.
        gMouse.places[touch.fingerId] = landing.place;
        gMouse.holding.set(touch.fingerId);
        former = touch;
        formerEnd = landing.endTime;
    }
    MovePointer();
    UpdateButtons();
}

}  // namespace

void EmulateMouseFromTouches() {
    // A finger that lands as another leaves is a new press.
    FollowHoldingFingers();
    LandFingers();
}

FingerSet GetFingersOnMouse() {
    return gMouse.holding;
}

InputEvent FillMouseEventFromInput() {
    const Vector2f position = GetInputManager().mousePosition;
    InputEvent event;
    event.mousePosition = {position.x, GetScreenManager().GetHeight() - position.y};
    event.pressure = 1;
    event.clickCount = 1;

    Touch touch;
    for (int i = 0; GetTouchByIndex(i, touch); ++i) event.clickCount = std::max(event.clickCount, touch.tapCount);
    return event;
}

void SetInputEventSink(void (*sink)(const InputEvent&)) {
    gSink = sink;
}

void ResetMouseEmulation() {
    gMouse = {};
}

}  // namespace vexil
