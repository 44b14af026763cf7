/*
 * Keeps the raw state of the input devices and moves the axes on from it. Changes to keys, mouse
 * and sticks have to come in before ProcessInput, which hands this object to each axis to read,
 * and EndFrame then drops what belongs to that frame alone. The default axes are there from
 * construction; stored data can replace them, and nothing else here is stored.
 */
#include "engine/input/InputManager.h"

#include "engine/object/DefineTransfer.h"
#include "engine/object/UseClass.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

InputAxis KeyAxis(const char* name, const char* positive, const char* negative, const char* altPositive,
                  const char* altNegative) {
    // At 3 per second, a held key takes a third of a second from 0 to 1, and its release as long
    // back.
    return {.name = name,
            .positiveKey = StringToKey(positive),
            .negativeKey = StringToKey(negative),
            .altPositiveKey = StringToKey(altPositive),
            .altNegativeKey = StringToKey(altNegative),
            .gravity = 3,
            .sensitivity = 3,
            .snap = true};
}

InputAxis Button(const char* name, const char* key, const char* altKey = "") {
    // At 1000 per second the value reaches 0 or 1 within any frame of a millisecond or more, so
    // the axis acts as a switch.
    return {.name = name,
            .positiveKey = StringToKey(key),
            .altPositiveKey = StringToKey(altKey),
            .gravity = 1000,
            .sensitivity = 1000};
}

InputAxis MovementAxis(const char* name, InputAxis::Type type, int axis) {
    // Sensitivity keeps its default of 0.1, so a mouse movement of 5 pixels gives 0.5.
    return {.name = name, .type = type, .axis = axis, .dead = 0};
}

InputAxis JoystickAxis(const char* name, int axis, bool invert) {
    return {.name = name,
            .type = InputAxis::Type::kJoystick,
            .axis = axis,
            .dead = 0.19f,
            .sensitivity = 1,
            .invert = invert};
}

}  // namespace

template <class TransferFunction>
void InputManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Axes, "m_Axes", kMetaSimple);
}
VEXIL_DEFINE_TRANSFER(InputManager)

void InputManager::Reset() {
    compositionString.clear();
    MakeDefaultAxes();
}

void InputManager::MakeDefaultAxes() {
    using enum InputAxis::Type;
    // Some names stand twice, once for keys and once for the joystick. Assigning the whole list
    // also puts the values back to 0.
    m_Axes = {
        KeyAxis("Horizontal", "right", "left", "d", "a"),
        KeyAxis("Vertical", "up", "down", "w", "s"),
        Button("Fire1", "left ctrl", "mouse 0"),
        Button("Fire2", "left alt", "mouse 1"),
        Button("Fire3", "left cmd", "mouse 2"),
        Button("Jump", "space"),
        MovementAxis("Mouse X", kMouseMovement, 0),
        MovementAxis("Mouse Y", kMouseMovement, 1),
        MovementAxis("Mouse ScrollWheel", kMouseMovement, 2),
        MovementAxis("Window Shake X", kWindowShake, 0),
        MovementAxis("Window Shake Y", kWindowShake, 1),
        JoystickAxis("Horizontal", 0, false),
        JoystickAxis("Vertical", 1, true),
        Button("Fire1", "joystick button 0"),
        Button("Fire2", "joystick button 1"),
        Button("Fire3", "joystick button 2"),
        Button("Jump", "joystick button 3"),
    };
}

void InputManager::ProcessInput() {
    for (InputAxis& axis : m_Axes) axis.Update(*this, GetTimeManager().GetDeltaTime());
}

void InputManager::EndFrame() {
    // Held keys, stick positions and the pointer's place stay, since they last until the next
    // change is reported.
    m_PressedKeys.reset();
    m_ReleasedKeys.reset();
    mouseDelta = {};
    windowShakeDelta = {};
    inputString.clear();
}

void InputManager::ResetInputState() {
    EndFrame();
    // Cleared directly and not through SetKeyState, so GetKeyUp reports no release for these keys.
    m_HeldKeys.reset();
    m_JoystickAxes = {};
    for (InputAxis& axis : m_Axes) axis.value = axis.rawValue = 0;
}

void InputManager::SetKeyState(int key, bool down) {
    // Compares with the old state, so this must come before the update below. Repeating a state
    // records nothing, which UpdateButtons in the mouse emulation relies on. A press and release
    // within one frame set both marks.
    if (down != m_HeldKeys.test(key)) (down ? m_PressedKeys : m_ReleasedKeys).set(key);
    m_HeldKeys.set(key, down);
}

float InputManager::GetJoystickAxis(int joystick, int axis) const {
    const bool exists = joystick >= 0 && joystick < kJoystickCount && axis >= 0 && axis < kAxesPerJoystick;
    return exists ? m_JoystickAxes[joystick][axis] : 0;
}

void UseInputClasses() {
    UseClass<InputManager>();
}

}  // namespace vexil
