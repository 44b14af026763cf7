#pragma once

#include <array>
#include <bitset>

#include "base/math/Vector2.h"
#include "base/math/Vector3.h"
#include "engine/input/InputAxis.h"
#include "engine/input/KeyNames.h"
#include "engine/object/ManagerTable.h"

namespace vexil {

/// The state of keys, mouse and joysticks, and the axes that follow them. On a touch screen only the mouse is ever
/// fed, by `EmulateMouseFromTouches`.
class InputManager final : public GlobalGameManager {
    VEXIL_CLASS(InputManager, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    static constexpr int kJoystickCount = 10;
    static constexpr int kAxesPerJoystick = 20;

    InputManager() { MakeDefaultAxes(); }

    void Reset() override;
    void CheckConsistency() override { ResetInputState(); }

    /// Updates the axes; early in each frame.
    void ProcessInput();
    /// Forgets what happened only in this frame.
    void EndFrame();
    /// Lets go of everything.
    void ResetInputState();

    void SetKeyState(int key, bool down);
    /// Held now, or pressed at any time in this frame.
    bool GetKey(int key) const { return m_HeldKeys.test(key) || m_PressedKeys.test(key); }
    bool GetKeyDown(int key) const { return m_PressedKeys.test(key); }
    bool GetKeyUp(int key) const { return m_ReleasedKeys.test(key); }

    /// 0 for a joystick or an axis that does not exist.
    float GetJoystickAxis(int joystick, int axis) const;
    void SetJoystickAxis(int joystick, int axis, float value) { m_JoystickAxes.at(joystick).at(axis) = value; }

    const std::vector<InputAxis>& GetAxes() const { return m_Axes; }

    Vector2f mousePosition;  ///< In pixels from the bottom left.
    Vector3f mouseDelta;     ///< Of this frame; z is the wheel.
    Vector2f windowShakeDelta;

    std::string inputString;  ///< Typed in this frame.
    std::string compositionString;
    Vector2f textFieldCursorPosition;
    bool textFieldInput = false;  ///< A text field of the GUI has the keyboard.

private:
    void MakeDefaultAxes();

    std::vector<InputAxis> m_Axes;
    std::bitset<kKeyCount> m_HeldKeys;
    std::bitset<kKeyCount> m_PressedKeys;
    std::bitset<kKeyCount> m_ReleasedKeys;
    std::array<std::array<float, kAxesPerJoystick>, kJoystickCount> m_JoystickAxes{};
};

inline InputManager& GetInputManager() {
    return GetManager<InputManager>(kInputManagerIndex);
}

/// Puts the input manager on the class list.
void UseInputClasses();

}  // namespace vexil
