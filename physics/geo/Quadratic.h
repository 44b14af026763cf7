#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

namespace ph {

struct QuadraticRoots {
    float low;
    float high;  ///< Equal to `low` for a double root.
};

/// The real roots of a x^2 + b x + c; nothing when there are none or `a` is 0.
inline std::optional<QuadraticRoots> solveQuadratic(float a, float b, float c) {
    const float discriminant = b * b - 4 * a * c;
    if (a == 0 || !(discriminant >= 0)) return std::nullopt;
    const float root = std::sqrt(discriminant);
    const float first = (-b - root) / (2 * a);
    const float second = (root - b) / (2 * a);
    return QuadraticRoots{std::min(first, second), std::max(first, second)};
}

}  // namespace ph
