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

    // The two terms of q have the same sign, so a root keeps its digits however much smaller it is than the other.
    const float q = -(b + std::copysign(std::sqrt(discriminant), b)) / 2;
    const float first = q / a;
    const float second = discriminant == 0 ? first : c / q;
    return QuadraticRoots{std::min(first, second), std::max(first, second)};
}

/// The least root of a x^2 + b x + c in [0, upper]. Here `a` may be 0.
inline std::optional<float> solveQuadraticInRange(float a, float b, float c, float upper) {
    const auto roots = a == 0 ? QuadraticRoots{-c / b, -c / b} : solveQuadratic(a, b, c);
    if (!roots) return std::nullopt;
    const float root = roots->low >= 0 ? roots->low : roots->high;
    return root >= 0 && root <= upper ? std::optional(root) : std::nullopt;
}

}  // namespace ph
