#pragma once

#include "base/math/Vector3.h"

namespace vexil {

struct Matrix3x3f;
struct Matrix4x4f;

/// A rotation; by default none. Angles are in radians. Scripts see the same sixteen bytes as Quaternion.
struct Quaternionf {
    float x = 0, y = 0, z = 0, w = 1;

    static const Quaternionf kIdentity;

    constexpr float& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr float operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    bool operator==(const Quaternionf&) const = default;

    constexpr Quaternionf operator-() const { return {-x, -y, -z, -w}; }
    constexpr Quaternionf operator+(const Quaternionf& q) const { return {x + q.x, y + q.y, z + q.z, w + q.w}; }
    constexpr Quaternionf operator-(const Quaternionf& q) const { return {x - q.x, y - q.y, z - q.z, w - q.w}; }
    constexpr Quaternionf operator*(float s) const { return {x * s, y * s, z * s, w * s}; }
    constexpr Quaternionf operator/(float s) const { return {x / s, y / s, z / s, w / s}; }

    /// Rotates by `b` first, then by this.
    constexpr Quaternionf operator*(const Quaternionf& b) const {
        return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y - x * b.z + y * b.w + z * b.x,
                w * b.z + x * b.y - y * b.x + z * b.w, w * b.w - x * b.x - y * b.y - z * b.z};
    }
};

inline constexpr Quaternionf Quaternionf::kIdentity{0, 0, 0, 1};

constexpr float Dot(const Quaternionf& a, const Quaternionf& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

inline float Magnitude(const Quaternionf& q) {
    return std::sqrt(Dot(q, q));
}

/// The conjugate, which undoes a unit quaternion.
constexpr Quaternionf Inverse(const Quaternionf& q) {
    return {-q.x, -q.y, -q.z, q.w};
}

inline Quaternionf NormalizeQuaternion(const Quaternionf& q) {
    return q / Magnitude(q);
}

/// Gives the identity for a quaternion that is all but zero.
inline Quaternionf NormalizeQuaternionSafe(const Quaternionf& q) {
    const float length = Magnitude(q);
    return length < Vector3f::kEpsilon ? Quaternionf::kIdentity : q / length;
}

/// `q` must have unit length.
Vector3f RotateVectorByQuat(const Quaternionf& q, const Vector3f& v);

Quaternionf AngleAxis(float angle, const Vector3f& unitAxis);
/// Takes an axis of any length; a zero axis gives the identity.
Quaternionf AxisAngleToQuaternionSafe(const Vector3f& axis, float angle);

/// Rotates about z first, then about x, then about y.
Quaternionf EulerToQuaternion(const Vector3f& euler);
/// Each angle lies in about [0, 2 pi].
Vector3f QuaternionToEuler(const Quaternionf& q);

void QuaternionToMatrix(const Quaternionf& q, Matrix3x3f& out);
void QuaternionToMatrix(const Quaternionf& q, Matrix4x4f& out);
Quaternionf MatrixToQuaternion(const Matrix3x3f& m);

/// The shortest turn between two directions of any length; the identity when one is zero.
Quaternionf FromToRotation(const Vector3f& from, const Vector3f& to);
/// Turns z to `forward`, and y as near to `up` as it can. False, with `out` untouched, when the two span no plane.
bool LookRotation(const Vector3f& forward, const Vector3f& up, Quaternionf& out);

/// Both take the shorter way round. Slerp turns at a steady rate; QuaternionLerp is cheaper.
Quaternionf Slerp(const Quaternionf& a, const Quaternionf& b, float t);
Quaternionf QuaternionLerp(const Quaternionf& a, const Quaternionf& b, float t);

}  // namespace vexil
