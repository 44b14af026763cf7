/*
 * Provides three-component float arithmetic as small value functions. Operators return new vectors
 * and the compound forms assign their results, so each formula stands once. Lengths, distances and
 * normalisation all build on lengthSquared, and what calls into <cmath> is not constexpr.
 */
#pragma once

#include <algorithm>
#include <cmath>

#include "physics/foundation/math/Scalar.h"

namespace ph {

/// A point or a direction.
struct PhVec3 {
    float x = 0;
    float y = 0;
    float z = 0;

    constexpr PhVec3() = default;
    constexpr PhVec3(float xValue, float yValue, float zValue) : x(xValue), y(yValue), z(zValue) {}
    // Explicit, so that a lone float never turns into a vector unnoticed.
    constexpr explicit PhVec3(float all) : x(all), y(all), z(all) {}

    /// The unit vector along axis 0, 1 or 2.
    static constexpr PhVec3 unitAxis(int axis) {
        return {axis == 0 ? 1.0f : 0.0f, axis == 1 ? 1.0f : 0.0f, axis == 2 ? 1.0f : 0.0f};
    }

    // There is no range check: any axis other than 0 or 1 gives z.
    constexpr float& operator[](int axis) { return axis == 0 ? x : (axis == 1 ? y : z); }
    constexpr float operator[](int axis) const { return axis == 0 ? x : (axis == 1 ? y : z); }
    // Exact comparison by float rules: -0 equals 0, and a NaN component makes a vector unequal to
    // itself.
    constexpr bool operator==(const PhVec3&) const = default;

    constexpr PhVec3 operator-() const { return {-x, -y, -z}; }
    constexpr PhVec3 operator+(const PhVec3& v) const { return {x + v.x, y + v.y, z + v.z}; }
    constexpr PhVec3 operator-(const PhVec3& v) const { return {x - v.x, y - v.y, z - v.z}; }
    constexpr PhVec3 operator*(float s) const { return {x * s, y * s, z * s}; }
    // One division and three products, so the last bit can differ from dividing each component. A
    // zero divisor gives infinities or NaN.
    constexpr PhVec3 operator/(float s) const { return *this * (1.0f / s); }
    constexpr PhVec3& operator+=(const PhVec3& v) { return *this = *this + v; }
    constexpr PhVec3& operator-=(const PhVec3& v) { return *this = *this - v; }
    constexpr PhVec3& operator*=(float s) { return *this = *this * s; }
    constexpr PhVec3& operator/=(float s) { return *this = *this / s; }

    // The squares overflow to infinity once a component exceeds about 1.8e19, although the length
    // itself would fit.
    constexpr float lengthSquared() const { return x * x + y * y + z * z; }
    float length() const { return std::sqrt(lengthSquared()); }
    constexpr bool isZero() const { return x == 0 && y == 0 && z == 0; }
    bool isFinite() const { return std::isfinite(x) && std::isfinite(y) && std::isfinite(z); }

    /// Scales the vector to length 1 and returns its former length. The zero vector stays as it is.
    float unitize() {
        const float formerLength = length();
        // For (3, 0, 4) the length 5 is returned and the vector becomes (0.6, 0, 0.8). The test
        // keeps a zero vector from turning into NaN.
        if (formerLength != 0) *this /= formerLength;
        return formerLength;
    }

    /// A copy of length 1, or the zero vector.
    [[nodiscard]] PhVec3 unit() const {
        PhVec3 copy = *this;
        copy.unitize();
        return copy;
    }
};

inline constexpr PhVec3 kAxisX{1, 0, 0};
inline constexpr PhVec3 kAxisY{0, 1, 0};
inline constexpr PhVec3 kAxisZ{0, 0, 1};

constexpr PhVec3 operator*(float s, const PhVec3& v) {
    return v * s;
}

constexpr float dot(const PhVec3& a, const PhVec3& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

constexpr PhVec3 cross(const PhVec3& a, const PhVec3& b) {
    // Right-handed: x cross y gives (0, 0, 1). Swapping the arguments flips the sign.
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

constexpr float distanceSquared(const PhVec3& a, const PhVec3& b) {
    return (a - b).lengthSquared();
}

inline float distance(const PhVec3& a, const PhVec3& b) {
    return (a - b).length();
}

constexpr PhVec3 lerp(const PhVec3& from, const PhVec3& to, float t) {
    // t is not clamped, so values outside 0 to 1 extrapolate. At t = 1 rounding can leave the
    // result slightly off `to`.
    return from + (to - from) * t;
}

// The functions below work component by component.

constexpr PhVec3 multiply(const PhVec3& a, const PhVec3& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

constexpr PhVec3 minimum(const PhVec3& a, const PhVec3& b) {
    // std::min returns its first argument when the comparison fails, so a NaN in `a` stays while
    // one in `b` is dropped.
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
}

constexpr PhVec3 maximum(const PhVec3& a, const PhVec3& b) {
    return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}

constexpr PhVec3 clamp(const PhVec3& v, const PhVec3& low, const PhVec3& high) {
    // The upper limit is applied last and wins if the limits cross: 5 with low 3 and high 1 gives
    // 1.
    return minimum(maximum(v, low), high);
}

inline PhVec3 absolute(const PhVec3& v) {
    return {std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)};
}

/// The axis of the largest component; the lowest such axis on a tie.
constexpr int largestAxis(const PhVec3& v) {
    // Strict comparisons keep the lower axis on a tie: (2, 5, 5) picks 1 here, and z does not
    // displace it.
    const int axis = v.y > v.x ? 1 : 0;
    return v.z > v[axis] ? 2 : axis;
}

}  // namespace ph
