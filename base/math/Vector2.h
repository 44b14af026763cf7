/*
 * Plain two-float arithmetic, passed by value and usable in constant expressions except for
 * Magnitude, which needs a square root. The compound operators are built on the binary ones, and
 * both length functions on Dot, so each formula stands in one place.
 */
#pragma once

#include <cmath>

namespace vexil {

struct Vector2f {
    float x = 0, y = 0;

    // Unchecked: an index other than 0 reaches y.
    constexpr float& operator[](int i) { return i == 0 ? x : y; }
    constexpr float operator[](int i) const { return i == 0 ? x : y; }
    bool operator==(const Vector2f&) const = default;

    constexpr Vector2f operator-() const { return {-x, -y}; }
    constexpr Vector2f operator+(Vector2f v) const { return {x + v.x, y + v.y}; }
    constexpr Vector2f operator-(Vector2f v) const { return {x - v.x, y - v.y}; }
    constexpr Vector2f operator*(float s) const { return {x * s, y * s}; }
    constexpr Vector2f operator/(float s) const { return {x / s, y / s}; }
    constexpr Vector2f& operator+=(Vector2f v) { return *this = *this + v; }
    constexpr Vector2f& operator-=(Vector2f v) { return *this = *this - v; }
    constexpr Vector2f& operator*=(float s) { return *this = *this * s; }
};

constexpr float Dot(Vector2f a, Vector2f b) {
    return a.x * b.x + a.y * b.y;
}

// Enough for comparing lengths, without the cost of the root.
constexpr float SqrMagnitude(Vector2f v) {
    return Dot(v, v);
}

inline float Magnitude(Vector2f v) {
    return std::sqrt(Dot(v, v));
}

}  // namespace vexil
