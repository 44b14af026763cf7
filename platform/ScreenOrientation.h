#pragma once

#include <cstdint>

namespace vexil {

/// How the picture lies on the surface, which itself is always upright.
enum class ScreenOrientation : int32_t {
    kUnknown = 0,  ///< Drawn and touched like kLandscapeRight.
    kPortrait = 1,
    kPortraitUpsideDown = 2,
    kLandscapeLeft = 3,
    kLandscapeRight = 4,
};

constexpr bool IsLandscape(ScreenOrientation orientation) {
    return orientation != ScreenOrientation::kPortrait && orientation != ScreenOrientation::kPortraitUpsideDown;
}

/// Quarter turns, counter-clockwise, that bring the picture onto the surface.
constexpr int GetQuarterTurns(ScreenOrientation orientation) {
    switch (orientation) {
        case ScreenOrientation::kPortrait: return 0;
        case ScreenOrientation::kPortraitUpsideDown: return 2;
        case ScreenOrientation::kLandscapeLeft: return 3;
        default: return 1;
    }
}

}  // namespace vexil
