#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstdint>

namespace vexil {

/// What playback does at the ends of a clip. Scripts and files use these numbers.
enum class WrapMode : int32_t {
    kDefault = 0,  ///< Stops at the end. On a clip: leaves the choice to the component that plays it.
    kOnce = 1,
    kLoop = 2,
    kPingPong = 4,
    kClampForever = 8,  ///< Holds the last pose and never stops.
};

/// A span of time, in seconds.
struct TimeRange {
    float start = 0;
    float end = 0;

    float GetLength() const { return end - start; }
    bool operator==(const TimeRange&) const = default;
};

/// Folds `time` into [0, length]. A length of zero gives 0.
template <std::floating_point Real>
Real Repeat(Real time, Real length) {
    if (!(length > 0)) return 0;
    // Rounding can leave the remainder just outside the range.
    return std::clamp(time - std::floor(time / length) * length, Real{0}, length);
}

/// Runs from 0 to `length` and back again as `time` grows.
template <std::floating_point Real>
Real PingPong(Real time, Real length) {
    return length - std::abs(Repeat(time, 2 * length) - length);
}

/// The place within `range` at which a clip is sampled at `time`. `kDefault` does not wrap.
float WrapAnimationTime(float time, TimeRange range, WrapMode mode);

}  // namespace vexil
