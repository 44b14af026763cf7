#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

namespace vexil {

inline constexpr float kPi = 3.1415927f;
inline constexpr float kInfinity = std::numeric_limits<float>::infinity();

/// Truncates toward zero like a cast, but a value out of range gives the nearest limit and NaN gives 0.
template <std::integral Integer, std::floating_point Real>
constexpr Integer SaturatingCast(Real value) {
    using Limits = std::numeric_limits<Integer>;
    if (value >= static_cast<Real>(Limits::max())) return Limits::max();
    if (value > static_cast<Real>(Limits::min())) return static_cast<Integer>(value);
    return value != value ? 0 : Limits::min();
}

inline int32_t FloorToInt(float value) {
    return SaturatingCast<int32_t>(std::floor(value));
}

/// Halves round up.
inline int32_t RoundToInt(float value) {
    return FloorToInt(value + 0.5f);
}

constexpr float Deg2Rad(float degrees) {
    return degrees / 360 * 2 * kPi;
}

constexpr float Rad2Deg(float radians) {
    return radians / 2 / kPi * 360;
}

/// NaN passes through.
constexpr float Clamp01(float value) {
    return value < 0 ? 0 : value > 1 ? 1 : value;
}

constexpr float Lerp(float a, float b, float t) {
    return a * (1 - t) + b * t;
}

constexpr float Sqr(float value) {
    return value * value;
}

inline bool CompareApproximately(float a, float b, float tolerance = 1e-6f) {
    return std::abs(a - b) < tolerance;
}

}  // namespace vexil
