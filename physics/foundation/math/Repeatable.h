#pragma once

#include <cmath>
#include <numbers>

#include "physics/foundation/math/Scalar.h"

// The C library picks the code of its sine, cosine and power by processor, and the variants do not round alike. A step
// must give the same bits everywhere, so it goes through these. Tangents and the inverse functions of floats have one
// variant only.

namespace ph {

/// An angle with the same sine, cosine and quaternion. The variants agree on every float below 16, but not above.
inline float withinTwoTurns(float radians) {
    return std::fmod(radians, 4 * kPi);
}

/// `share` to the power of `exponent`, for a share above 0 and up to 1, and an exponent that is not negative.
inline float powerOfShare(float share, float exponent) {
    using std::numbers::ln2;
    constexpr int kTerms = 12;
    constexpr double kUnderflow = -110;

    // ln m = 2 (z + z³/3 + z⁵/5 + ...), with z = (m - 1) / (m + 1).
    int twos = 0;
    const double mantissa = std::frexp(share, &twos);
    const double z = (mantissa - 1) / (mantissa + 1);
    double series = 0;
    for (int k = kTerms - 1; k >= 0; --k) series = 1.0 / (2 * k + 1) + z * z * series;
    const double logarithm = share == 1 ? 0 : exponent * (twos * ln2 + 2 * z * series);
    if (!(logarithm > kUnderflow)) return 0;

    // e^(n ln 2 + r) = 2^n (1 + r + r²/2 + ...).
    const int n = static_cast<int>(logarithm / ln2);
    const double r = logarithm - n * ln2;
    double power = 1;
    for (int k = kTerms; k > 0; --k) power = 1 + power * r / k;
    return static_cast<float>(std::ldexp(power, n));
}

}  // namespace ph
