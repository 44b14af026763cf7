#pragma once

#include <cstdint>

#include "base/math/Vector2.h"

namespace vexil {

enum class TouchPhase : int32_t { kBegan = 0, kMoved = 1, kStationary = 2, kEnded = 3, kCancelled = 4 };

/// Whether the finger is still down.
constexpr bool IsLive(TouchPhase phase) {
    return phase < TouchPhase::kEnded;
}

/// Names one stay of one finger on the screen, and is never used again. Zero names none.
using TouchHandle = uint64_t;

/// A finger as the host reports it. Locations are in points from the top left of the upright view.
struct PlatformTouch {
    TouchHandle handle = 0;
    TouchPhase phase = TouchPhase::kBegan;
    Vector2f location;
    Vector2f previousLocation;
    int tapCount = 1;
    double timestamp = 0;  ///< In seconds since launch.
};

}  // namespace vexil
