#pragma once

#include <cstdint>
#include <string>

namespace vexil {

class InputManager;

/// A named value that follows keys, the mouse or a joystick. For keys and joysticks it lies between -1 and 1.
struct InputAxis {
    enum class Type : int32_t { kKeys = 0, kMouseMovement = 1, kJoystick = 2, kWindowShake = 3 };

    static const char* GetTypeString() { return "InputAxis"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

    /// Moves the value on by one frame of `deltaTime` seconds.
    void Update(const InputManager& input, float deltaTime);

    std::string name{};  ///< Several axes may share one.
    std::string descriptiveName{};
    std::string descriptiveNegativeName{};

    Type type = Type::kKeys;
    int positiveKey = 0;
    int negativeKey = 0;
    int altPositiveKey = 0;
    int altNegativeKey = 0;
    int axis = 0;  ///< Which axis of the mouse, joystick or window.
    int joyNum = 0;

    float gravity = 0;         ///< Speed of the return to 0, per second.
    float dead = 0.001f;       ///< Joystick values smaller than this count as 0.
    float sensitivity = 0.1f;  ///< For keys the speed per second; otherwise a factor.
    bool snap = false;         ///< Jumps to 0 when the opposite key is pressed.
    bool invert = false;

    float value = 0;
    float rawValue = 0;  ///< This frame's input, unsmoothed and unscaled.
};

}  // namespace vexil
