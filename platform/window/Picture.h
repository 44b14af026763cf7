#pragma once

#include "base/math/Rect.h"
#include "platform/ScreenOrientation.h"

namespace vexil {

/// The game's picture as the user sees it: the upright view, turned to suit the screen orientation. Places in both are
/// in points from the top left.
struct Picture {
    Vector2f GetSize() const;

    Vector2f ToView(Vector2f point) const;

    /// The pixels that it covers in a window: as many as its shape allows, centred.
    Rectf FitInto(Vector2f windowSize) const;

    /// A window pixel outside the picture gives the nearest point on its edge.
    Vector2f FromWindow(Vector2f pixel, Vector2f windowSize) const;

    ScreenOrientation orientation = ScreenOrientation::kPortrait;
};

}  // namespace vexil
