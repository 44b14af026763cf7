/*
 * Converts rotations between quaternion, matrix, axis-angle and Euler form, and blends them.
 * Leaving quaternion form, even to rotate one vector, goes through RotationMatrix; the two
 * functions that aim a direction build a matrix first and return through MatrixToQuaternion. Slerp
 * hands close inputs to QuaternionLerp. Nothing is kept between calls.
 */
#include "base/math/Quaternion.h"

#include "base/math/Matrix3x3.h"
#include "base/math/Matrix4x4.h"

namespace vexil {
namespace {

// Needs unit length, since the diagonal is taken as 1 minus squares. The columns are the turned
// axes: for a quarter turn about z, z = w = 0.7071, so zz and wz are 1 and the x axis goes to (0,
// 1, 0).
Matrix3x3f RotationMatrix(const Quaternionf& q) {
    const float x2 = q.x * 2, y2 = q.y * 2, z2 = q.z * 2;
    const float xx = q.x * x2, yy = q.y * y2, zz = q.z * z2;
    const float xy = q.x * y2, xz = q.x * z2, yz = q.y * z2;
    const float wx = q.w * x2, wy = q.w * y2, wz = q.w * z2;

    Matrix3x3f m;
    m.SetBasis({1 - (yy + zz), xy + wz, xz - wy}, {xy - wz, 1 - (xx + zz), yz + wx}, {xz + wy, yz - wx, 1 - (xx + yy)});
    return m;
}

}  // namespace

Vector3f RotateVectorByQuat(const Quaternionf& q, const Vector3f& v) {
    return RotationMatrix(q).MultiplyVector3(v);
}

Quaternionf AngleAxis(float angle, const Vector3f& unitAxis) {
    const Vector3f v = unitAxis * std::sin(angle / 2);
    return {v.x, v.y, v.z, std::cos(angle / 2)};
}

Quaternionf AxisAngleToQuaternionSafe(const Vector3f& axis, float angle) {
    const float length = Magnitude(axis);
    // A NaN length fails the comparison as well and gives the identity.
    return length > 1e-6f ? AngleAxis(angle, axis / length) : Quaternionf::kIdentity;
}

Quaternionf EulerToQuaternion(const Vector3f& euler) {
    const Quaternionf qx{std::sin(euler.x / 2), 0, 0, std::cos(euler.x / 2)};
    const Quaternionf qy{0, std::sin(euler.y / 2), 0, std::cos(euler.y / 2)};
    const Quaternionf qz{0, 0, std::sin(euler.z / 2), std::cos(euler.z / 2)};
    return (qy * qx) * qz;
}

Vector3f QuaternionToEuler(const Quaternionf& q) {
    Vector3f euler;
    MatrixToEuler(RotationMatrix(q), euler);
    return euler;
}

void QuaternionToMatrix(const Quaternionf& q, Matrix3x3f& out) {
    out = RotationMatrix(q);
}

void QuaternionToMatrix(const Quaternionf& q, Matrix4x4f& out) {
    out = Matrix4x4f::FromMatrix3x3f(RotationMatrix(q));
}

// Shoemake's method: divide by the largest of the four components, for precision.
Quaternionf MatrixToQuaternion(const Matrix3x3f& m) {
    Quaternionf q;
    const float trace = m.Get(0, 0) + m.Get(1, 1) + m.Get(2, 2);
    if (trace > 0) {
        // For a rotation the trace is 4w² - 1, so root is 2w, and more than 1 in this branch.
        const float root = std::sqrt(trace + 1);
        const float s = 0.5f / root;
        q = {(m.Get(2, 1) - m.Get(1, 2)) * s, (m.Get(0, 2) - m.Get(2, 0)) * s, (m.Get(1, 0) - m.Get(0, 1)) * s,
             root / 2};
    } else {
        // Here w is at most a half, and the largest diagonal element marks the largest of x, y and
        // z. A half turn about x has the diagonal (1, -1, -1): i is 0, root is 2 and q.x becomes
        // 1.
        int i = m.Get(1, 1) > m.Get(0, 0) ? 1 : 0;
        if (m.Get(2, 2) > m.Get(i, i)) i = 2;
        // The order must stay cyclic, or the difference that yields w changes sign.
        const int j = (i + 1) % 3;
        const int k = (j + 1) % 3;

        const float root = std::sqrt(m.Get(i, i) - m.Get(j, j) - m.Get(k, k) + 1);
        const float s = 0.5f / root;
        q[i] = root / 2;
        q[j] = (m.Get(j, i) + m.Get(i, j)) * s;
        q[k] = (m.Get(k, i) + m.Get(i, k)) * s;
        q.w = (m.Get(k, j) - m.Get(j, k)) * s;
    }
    return NormalizeQuaternion(q);
}

Quaternionf FromToRotation(const Vector3f& from, const Vector3f& to) {
    if (Magnitude(from) < Vector3f::kEpsilon || Magnitude(to) < Vector3f::kEpsilon) return Quaternionf::kIdentity;
    return MatrixToQuaternion(Matrix3x3f().SetFromToRotation(Normalize(from), Normalize(to)));
}

bool LookRotation(const Vector3f& forward, const Vector3f& up, Quaternionf& out) {
    Matrix3x3f m;
    if (!m.SetLookRotation(forward, up)) return false;
    out = MatrixToQuaternion(m);
    return true;
}

Quaternionf Slerp(const Quaternionf& a, const Quaternionf& b, float t) {
    constexpr float kNearlyEqual = 0.95f;
    const float dot = Dot(a, b);
    const Quaternionf target = dot < 0 ? -b : b;
    // Dividing by the sine of a tiny angle loses precision, and rounding can lift the dot product
    // above 1, where acos gives NaN.
    if (std::abs(dot) >= kNearlyEqual) return QuaternionLerp(a, target, t);

    const float angle = std::acos(std::abs(dot));
    return (a * std::sin((1 - t) * angle) + target * std::sin(t * angle)) / std::sin(angle);
}

Quaternionf QuaternionLerp(const Quaternionf& a, const Quaternionf& b, float t) {
    // q and -q are the same rotation. Taking the sign with the non-negative dot product also keeps
    // the blend of unit inputs away from zero for t in [0, 1].
    const Quaternionf target = Dot(a, b) < 0 ? -b : b;
    return NormalizeQuaternion(a + (target - a) * t);
}

}  // namespace vexil
