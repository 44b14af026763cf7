#pragma once

#include <cstdint>
#include <string>

#include "base/math/Vector2.h"

namespace vexil {

/// One event for the immediate-mode GUI.
struct InputEvent {
    enum class Type : int32_t {
        kMouseDown = 0,
        kMouseUp = 1,
        kMouseMove = 2,
        kMouseDrag = 3,
        kKeyDown = 4,
        kKeyUp = 5,
        kScrollWheel = 6,
        kRepaint = 7,
        kLayout = 8,
        kIgnore = 11,
        kUsed = 12,
    };

    Type type = Type::kIgnore;
    Vector2f mousePosition;  ///< In pixels from the top left.
    Vector2f delta;          ///< Since the last frame, or the turns of the wheel.
    int32_t button = 0;
    int32_t modifiers = 0;
    float pressure = 0;
    int32_t clickCount = 0;
    char16_t character = 0;
    uint16_t keyCode = 0;
    std::string commandName;
};

}  // namespace vexil
