#pragma once

#include <cstddef>

#include "base/math/Quaternion.h"
#include "base/math/Vector3.h"

namespace vexil {

/// A transform of column vectors, stored column by column as OpenGL takes it; by default the identity.
struct Matrix4x4f {
    float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    static const Matrix4x4f kIdentity;
    static Matrix4x4f FromMatrix3x3f(const Matrix3x3f& source);

    constexpr float& Get(int row, int column) { return m[row + 4 * column]; }
    constexpr float Get(int row, int column) const { return m[row + 4 * column]; }
    constexpr float& operator[](int i) { return m[i]; }
    constexpr float operator[](int i) const { return m[i]; }
    const float* GetPtr() const { return m; }
    bool operator==(const Matrix4x4f&) const = default;

    constexpr Vector3f GetAxisX() const { return {m[0], m[1], m[2]}; }
    constexpr Vector3f GetAxisY() const { return {m[4], m[5], m[6]}; }
    constexpr Vector3f GetAxisZ() const { return {m[8], m[9], m[10]}; }
    constexpr Vector3f GetPosition() const { return {m[12], m[13], m[14]}; }
    /// Changes only the translation.
    Matrix4x4f& SetPosition(const Vector3f& t);

    Matrix4x4f& SetIdentity() { return *this = {}; }
    Matrix4x4f& SetTranslate(const Vector3f& t) { return SetIdentity().SetPosition(t); }
    Matrix4x4f& SetScale(const Vector3f& s) { return SetIdentity().Scale(s); }
    /// Scales, then rotates, then translates.
    Matrix4x4f& SetTRS(const Vector3f& t, const Quaternionf& q, const Vector3f& s);
    Matrix4x4f& SetTR(const Vector3f& t, const Quaternionf& q);
    /// The inverse of SetTR.
    Matrix4x4f& SetTRInverse(const Vector3f& t, const Quaternionf& q);

    Matrix4x4f& SetOrtho(float left, float right, float bottom, float top, float zNear, float zFar);
    /// `fovY` is the vertical field of view in degrees.
    Matrix4x4f& SetPerspective(float fovY, float aspect, float zNear, float zFar);
    /// A square view, given the cotangent of half its angle.
    Matrix4x4f& SetPerspectiveCotan(float cotangent, float zNear, float zFar);

    /// All three multiply on the right, so their argument acts on a point first.
    Matrix4x4f& Translate(const Vector3f& t);
    Matrix4x4f& Scale(const Vector3f& s);
    Matrix4x4f& MultiplyInPlace(const Matrix4x4f& b) { return *this = *this * b; }

    Matrix4x4f& SetMultiply(const Matrix4x4f& a, const Matrix4x4f& b) { return *this = a * b; }
    Matrix4x4f operator*(const Matrix4x4f& b) const;

    /// Ignores the translation.
    constexpr Vector3f MultiplyVector3(const Vector3f& v) const {
        return GetAxisX() * v.x + GetAxisY() * v.y + GetAxisZ() * v.z;
    }
    /// For an affine matrix.
    constexpr Vector3f MultiplyPoint3(const Vector3f& p) const { return MultiplyVector3(p) + GetPosition(); }
    /// Divides by w. False, with a zero result, for a point in the plane of the eye.
    bool PerspectiveMultiplyPoint3(const Vector3f& p, Vector3f& out) const;

    /// `in` and `out` may be the same array.
    void MultiplyPoint3Array(const Vector3f* in, Vector3f* out, size_t count) const;
    void MultiplyVector3Array(const Vector3f* in, Vector3f* out, size_t count) const;
};

inline constexpr Matrix4x4f Matrix4x4f::kIdentity{};

/// out[i] = (base * a[i]) * b[i].
void MultiplyMatrixArrayWithBase(const Matrix4x4f& base, const Matrix4x4f* a, const Matrix4x4f* b, Matrix4x4f* out,
                                 size_t count);

/// Inverts any matrix; the two may be the same. A singular one gives false and the zero matrix.
bool InvertMatrix4x4_Full(const Matrix4x4f& source, Matrix4x4f& destination);

/// Whether all elements differ by less than `tolerance`.
bool CompareApproximately(const Matrix4x4f& a, const Matrix4x4f& b, float tolerance = Vector3f::kEpsilon);

}  // namespace vexil
