#pragma once

#include <algorithm>

#include "base/math/Vector2.h"

namespace vexil {

/// A rectangle by its corner of least x and y. Scripts see the same sixteen bytes as Rect.
struct Rectf {
    float x = 0, y = 0, width = 0, height = 0;

    constexpr float GetXMax() const { return x + width; }
    constexpr float GetYMax() const { return y + height; }
    bool operator==(const Rectf&) const = default;

    /// The lower edges are inside, the upper ones outside.
    constexpr bool Contains(Vector2f point) const {
        return point.x >= x && point.x < GetXMax() && point.y >= y && point.y < GetYMax();
    }

    /// Becomes the intersection with `other`; without one, a side shrinks to 0.
    constexpr void Clip(const Rectf& other) {
        const float xMax = std::min(GetXMax(), other.GetXMax());
        const float yMax = std::min(GetYMax(), other.GetYMax());
        x = std::max(x, other.x);
        y = std::max(y, other.y);
        width = std::max(xMax - x, 0.0f);
        height = std::max(yMax - y, 0.0f);
    }
};

}  // namespace vexil
