#pragma once

#include "base/math/Vector3.h"

namespace vexil {

struct Matrix4x4f;

/// A linear map of column vectors, stored column by column; by default the identity.
struct Matrix3x3f {
    float m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

    /// The upper left part.
    static Matrix3x3f FromMatrix4x4f(const Matrix4x4f& source);

    constexpr float& Get(int row, int column) { return m[row + 3 * column]; }
    constexpr float Get(int row, int column) const { return m[row + 3 * column]; }
    constexpr Vector3f GetColumn(int column) const { return {Get(0, column), Get(1, column), Get(2, column)}; }
    bool operator==(const Matrix3x3f&) const = default;

    Matrix3x3f& SetIdentity() { return *this = {}; }
    Matrix3x3f& SetScale(const Vector3f& s) { return SetBasis({s.x, 0, 0}, {0, s.y, 0}, {0, 0, s.z}); }
    /// The three vectors become the columns.
    Matrix3x3f& SetBasis(const Vector3f& x, const Vector3f& y, const Vector3f& z) {
        return *this = {{x.x, x.y, x.z, y.x, y.y, y.z, z.x, z.y, z.z}};
    }
    /// The right-handed rotation by `angle` radians.
    Matrix3x3f& SetAxisAngle(const Vector3f& unitAxis, float angle);
    /// The shortest turn from one unit vector to another.
    Matrix3x3f& SetFromToRotation(const Vector3f& from, const Vector3f& to);
    /// Turns z to `forward`, and y as near to `up` as it can. False, and unchanged, when the two span no plane.
    bool SetLookRotation(const Vector3f& forward, const Vector3f& up);

    constexpr Vector3f MultiplyVector3(const Vector3f& v) const {
        return GetColumn(0) * v.x + GetColumn(1) * v.y + GetColumn(2) * v.z;
    }
    Matrix3x3f operator*(const Matrix3x3f& b) const;
    Matrix3x3f& MultiplyInPlace(const Matrix3x3f& b) { return *this = *this * b; }

    Matrix3x3f& Transpose();
    /// A singular matrix becomes zero and gives false.
    bool Invert();
    /// Makes the matrix that carries normals.
    bool InvertTranspose();
};

/// The angles of EulerToQuaternion, each in about [0, 2 pi]. False when x is a quarter turn, where y and z cannot be
/// told apart and z is given as 0.
bool MatrixToEuler(const Matrix3x3f& rotation, Vector3f& euler);

}  // namespace vexil
