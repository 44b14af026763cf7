#pragma once

#include "base/math/Scalar.h"

namespace vexil {

/// A point or a direction. Scripts see the same twelve bytes as Vector3.
struct Vector3f {
    float x = 0, y = 0, z = 0;

    /// A vector no longer than this has no direction.
    static constexpr float kEpsilon = 1e-5f;
    static const Vector3f kZero, kOne, kXAxis, kYAxis, kZAxis, kInfinite;

    constexpr float& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    constexpr float operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
    const float* GetPtr() const { return &x; }
    bool operator==(const Vector3f&) const = default;

    constexpr Vector3f operator-() const { return {-x, -y, -z}; }
    constexpr Vector3f operator+(const Vector3f& v) const { return {x + v.x, y + v.y, z + v.z}; }
    constexpr Vector3f operator-(const Vector3f& v) const { return {x - v.x, y - v.y, z - v.z}; }
    constexpr Vector3f operator*(float s) const { return {x * s, y * s, z * s}; }
    constexpr Vector3f operator/(float s) const { return {x / s, y / s, z / s}; }
    friend constexpr Vector3f operator*(float s, const Vector3f& v) { return v * s; }
    constexpr Vector3f& operator+=(const Vector3f& v) { return *this = *this + v; }
    constexpr Vector3f& operator-=(const Vector3f& v) { return *this = *this - v; }
    constexpr Vector3f& operator*=(float s) { return *this = *this * s; }
    constexpr Vector3f& operator/=(float s) { return *this = *this / s; }
};

inline constexpr Vector3f Vector3f::kZero{0, 0, 0};
inline constexpr Vector3f Vector3f::kOne{1, 1, 1};
inline constexpr Vector3f Vector3f::kXAxis{1, 0, 0};
inline constexpr Vector3f Vector3f::kYAxis{0, 1, 0};
inline constexpr Vector3f Vector3f::kZAxis{0, 0, 1};
inline constexpr Vector3f Vector3f::kInfinite{kInfinity, kInfinity, kInfinity};

constexpr float Dot(const Vector3f& a, const Vector3f& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

constexpr Vector3f Cross(const Vector3f& a, const Vector3f& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

/// The component-wise product.
constexpr Vector3f Scale(const Vector3f& a, const Vector3f& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

constexpr Vector3f Min(const Vector3f& a, const Vector3f& b) {
    return {b.x < a.x ? b.x : a.x, b.y < a.y ? b.y : a.y, b.z < a.z ? b.z : a.z};
}

constexpr Vector3f Max(const Vector3f& a, const Vector3f& b) {
    return {b.x > a.x ? b.x : a.x, b.y > a.y ? b.y : a.y, b.z > a.z ? b.z : a.z};
}

inline Vector3f Abs(const Vector3f& v) {
    return {std::abs(v.x), std::abs(v.y), std::abs(v.z)};
}

inline bool IsFinite(const Vector3f& v) {
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

constexpr float SqrMagnitude(const Vector3f& v) {
    return Dot(v, v);
}

inline float Magnitude(const Vector3f& v) {
    return std::sqrt(Dot(v, v));
}

/// `v` must not be zero.
inline Vector3f Normalize(const Vector3f& v) {
    return v / Magnitude(v);
}

/// Gives `fallback` for a vector that has no direction.
inline Vector3f NormalizeSafe(const Vector3f& v, const Vector3f& fallback = Vector3f::kZero) {
    const float length = Magnitude(v);
    return length > Vector3f::kEpsilon ? v / length : fallback;
}

constexpr Vector3f Lerp(const Vector3f& a, const Vector3f& b, float t) {
    return a * (1 - t) + b * t;
}

/// Turns the direction at a steady rate and interpolates the length.
Vector3f Slerp(const Vector3f& a, const Vector3f& b, float t);

/// Some unit vector perpendicular to the unit vector `n`.
Vector3f OrthoNormalVector(const Vector3f& n);

/// Makes `a` a unit vector and `b` a unit vector perpendicular to it, whatever they were.
void OrthoNormalize(Vector3f& a, Vector3f& b);

}  // namespace vexil
