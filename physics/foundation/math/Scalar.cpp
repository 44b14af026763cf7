/*
 * Turns floats into 32-bit integers, with floor and ceil rounding first and sharing one range
 * guard.
 */
#include "physics/foundation/math/Scalar.h"

#include <cmath>

namespace ph {

int32_t PhFloatTruncate(float value) {
    constexpr float kTwoToThe31 = 2147483648.0f;
    // The cast is defined only in range; NaN, infinities and -2147483648 itself fall through.
    if (std::fabs(value) < kTwoToThe31) return static_cast<int32_t>(value);
    if (std::isnan(value)) return 0;
    return value > 0 ? std::numeric_limits<int32_t>::max() : std::numeric_limits<int32_t>::min();
}

int32_t PhFloatFloor(float value) {
    return PhFloatTruncate(std::floor(value));
}

int32_t PhFloatCeil(float value) {
    return PhFloatTruncate(std::ceil(value));
}

}  // namespace ph
