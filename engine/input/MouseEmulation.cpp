#include "engine/input/MouseEmulation.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <utility>

#include "engine/input/InputManager.h"
#include "engine/input/ScreenManager.h"
#include "engine/input/Touches.h"

namespace vexil {
namespace {

constexpr int kEmulatedButtons = 3;
constexpr int kButtonsWithEvents = 2;
constexpr size_t kMaxFingers = 16;
constexpr float kMinSquaredMovement = 1e-6f;

struct EmulatedMouse {
    int fingers = 0;
    // Fingers, by their IDs.
    std::bitset<kMaxFingers> ignored;
    std::array<Vector2f, kMaxFingers> places;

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

/// The pointer moves by `drag` with the fingers. One that comes or goes shifts only its position.
void SendMouseEventsFromTouches(int fingers, int previousFingers, bool hasMoved, Vector2f drag) {
    using enum InputEvent::Type;
    // Fingers that land have not dragged the pointer there, and those that leave have.
    if (hasMoved) Send(previousFingers > 0 ? kMouseDrag : kMouseMove, previousFingers > 1 ? 1 : 0, drag);

    for (int button = 0; button < kButtonsWithEvents; ++button) {
        const bool isDown = button < fingers;
        if (isDown != (button < previousFingers)) Send(isDown ? kMouseDown : kMouseUp, button);
    }
}

/// Follows the fingers that were there before this frame, or with `landed` all that are down now.
void FollowFingers(bool landed) {
    int count = 0, down = 0;
    Vector2f sum, drag;
    Touch touch;
    for (int i = 0; GetTouchByIndex(i, touch); ++i) {
        const bool lands = touch.phase == TouchPhase::kBegan;
        if (landed ? !IsLive(touch.phase) : lands) continue;
        // One that moves at once presses where it came down, and has dragged from there in the next frame.
        const Vector2f place = lands ? touch.position - touch.deltaPosition : touch.position;
        const Vector2f previousPlace = std::exchange(gMouse.places[touch.fingerId], place);
        // Keys may stand in for fingers that go down beside the screen. Only scripts look for those.
        if (lands) gMouse.ignored.set(touch.fingerId, !IsOnScreen(place));
        if (gMouse.ignored[touch.fingerId]) continue;
        sum += place;
        if (!lands) drag += place - previousPlace;
        ++count;
        down += IsLive(touch.phase);
    }

    InputManager& input = GetInputManager();
    Vector2f movement;
    if (count > 0) {
        input.mousePosition = sum / static_cast<float>(count);
        movement = input.mousePosition - std::exchange(gMouse.position, input.mousePosition);
        input.mouseDelta += {movement.x, movement.y, 0};
        drag = drag / static_cast<float>(count);
    }

    const int previousFingers = std::exchange(gMouse.fingers, down);
    const int affectedButtons = std::min(std::max(down, previousFingers), kEmulatedButtons);
    for (int button = 0; button < affectedButtons; ++button)
        input.SetKeyState(kFirstMouseButtonKey + button, button < down);
    SendMouseEventsFromTouches(down, previousFingers, SqrMagnitude(movement) > kMinSquaredMovement, drag);
}

}  // namespace

void EmulateMouseFromTouches() {
    GetInputManager().mouseDelta = {};
    // A finger that lands as another leaves is a new press.
    FollowFingers(false);
    FollowFingers(true);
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
