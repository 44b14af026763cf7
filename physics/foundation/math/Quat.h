#pragma once

#include "physics/foundation/math/Vec3.h"

namespace ph {

/// A quaternion; a rotation when it has length 1. The default is the identity.
struct PhQuat {
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 1;

    constexpr PhQuat() = default;
    constexpr PhQuat(float xValue, float yValue, float zValue, float wValue)
        : x(xValue), y(yValue), z(zValue), w(wValue) {}
    constexpr PhQuat(const PhVec3& v, float wValue) : x(v.x), y(v.y), z(v.z), w(wValue) {}

    /// The right-handed rotation by `radians` about a unit axis.
    static PhQuat fromAxisAngle(const PhVec3& axis, float radians) {
        return {axis * std::sin(radians / 2), std::cos(radians / 2)};
    }

    constexpr PhVec3 vector() const { return {x, y, z}; }
    constexpr bool operator==(const PhQuat&) const = default;

    constexpr PhQuat operator-() const { return {-x, -y, -z, -w}; }
    constexpr PhQuat operator+(const PhQuat& q) const { return {x + q.x, y + q.y, z + q.z, w + q.w}; }
    constexpr PhQuat operator*(float s) const { return {x * s, y * s, z * s, w * s}; }

    /// The rotation `q` followed by this one.
    constexpr PhQuat operator*(const PhQuat& q) const {
        return {q.vector() * w + vector() * q.w + cross(vector(), q.vector()), w * q.w - dot(vector(), q.vector())};
    }

    /// The inverse of a rotation.
    [[nodiscard]] constexpr PhQuat conjugate() const { return {-x, -y, -z, w}; }

    constexpr float lengthSquared() const { return x * x + y * y + z * z + w * w; }
    float length() const { return std::sqrt(lengthSquared()); }
    bool isFinite() const { return vector().isFinite() && std::isfinite(w); }

    /// A copy of length 1, or the zero quaternion.
    [[nodiscard]] PhQuat unit() const {
        const float norm = length();
        return norm != 0 ? *this * (1 / norm) : *this;
    }

    constexpr PhVec3 rotate(const PhVec3& v) const {
        const PhVec3 twist = cross(vector(), v) * 2;
        return v + twist * w + cross(vector(), twist);
    }

    constexpr PhVec3 inverseRotate(const PhVec3& v) const { return conjugate().rotate(v); }
};

constexpr float dot(const PhQuat& a, const PhQuat& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

}  // namespace ph
