#pragma once

#include <cstdint>
#include <limits>

namespace ph {

inline constexpr float kPi = 3.14159265358979323846f;
inline constexpr float kMaxFloat = std::numeric_limits<float>::max();
inline constexpr float kFloatEpsilon = std::numeric_limits<float>::epsilon();

constexpr float square(float value) {
    return value * value;
}

/// Conversions to an integer that round toward zero, down and up. They saturate, and NaN gives 0.
int32_t PhFloatTruncate(float value);
int32_t PhFloatFloor(float value);
int32_t PhFloatCeil(float value);

}  // namespace ph
