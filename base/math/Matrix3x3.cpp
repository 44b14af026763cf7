#include "base/math/Matrix3x3.h"

#include <utility>

#include "base/math/Matrix4x4.h"

namespace vexil {
namespace {

/// c I + h v v^T + K, where K is the matrix of the cross product with `k`.
Matrix3x3f RodriguesMatrix(float c, float h, const Vector3f& v, const Vector3f& k) {
    Matrix3x3f result;
    return result.SetBasis(v * (h * v.x) + Vector3f{c, k.z, -k.y}, v * (h * v.y) + Vector3f{-k.z, c, k.x},
                           v * (h * v.z) + Vector3f{k.y, -k.x, c});
}

/// A half turn about some axis perpendicular to `from`.
Matrix3x3f ReversingMatrix(const Vector3f& from) {
    Vector3f u{0, from.z, -from.y};
    if (SqrMagnitude(u) < 0.000001) u = {-from.z, 0, from.x};
    u = Normalize(u);
    const Vector3f w = Cross(u, from);

    const auto column = [&](int i) { return w * w[i] - from * from[i] - u * u[i]; };
    return Matrix3x3f().SetBasis(column(0), column(1), column(2));
}

/// The slack keeps rounding noise around 0 from turning into a full turn.
float MakeEulerPositive(float angle) {
    constexpr float kSlack = 0.0001f;
    if (angle < -kSlack) return angle + 2 * kPi;
    if (angle > 2 * kPi - kSlack) return angle - 2 * kPi;
    return angle;
}

}  // namespace

Matrix3x3f Matrix3x3f::FromMatrix4x4f(const Matrix4x4f& source) {
    return Matrix3x3f().SetBasis(source.GetAxisX(), source.GetAxisY(), source.GetAxisZ());
}

Matrix3x3f& Matrix3x3f::SetAxisAngle(const Vector3f& unitAxis, float angle) {
    const float c = std::cos(angle);
    return *this = RodriguesMatrix(c, 1 - c, unitAxis, unitAxis * std::sin(angle));
}

// The method of Moller and Hughes.
Matrix3x3f& Matrix3x3f::SetFromToRotation(const Vector3f& from, const Vector3f& to) {
    constexpr double kOpposite = -0.999999;
    const float e = Dot(from, to);
    if (e < kOpposite) return *this = Matrix3x3f().SetFromToRotation(-from, to) * ReversingMatrix(from);

    // Both are the same; each is precise where the other is not.
    const Vector3f v = Cross(from, to);
    const float h = e > 0 ? 1 / (1 + e) : (1 - e) / Dot(v, v);
    return *this = RodriguesMatrix(e, h, v, v);
}

bool Matrix3x3f::SetLookRotation(const Vector3f& forward, const Vector3f& up) {
    if (Magnitude(forward) < Vector3f::kEpsilon) return false;
    const Vector3f z = Normalize(forward);

    const Vector3f right = Cross(up, z);
    if (Magnitude(right) < Vector3f::kEpsilon) return false;
    const Vector3f x = Normalize(right);

    const Vector3f y = Cross(z, x);
    if (!CompareApproximately(SqrMagnitude(y), 1)) return false;
    SetBasis(x, y, z);
    return true;
}

Matrix3x3f Matrix3x3f::operator*(const Matrix3x3f& b) const {
    return Matrix3x3f().SetBasis(MultiplyVector3(b.GetColumn(0)), MultiplyVector3(b.GetColumn(1)),
                                 MultiplyVector3(b.GetColumn(2)));
}

Matrix3x3f& Matrix3x3f::Transpose() {
    std::swap(Get(0, 1), Get(1, 0));
    std::swap(Get(0, 2), Get(2, 0));
    std::swap(Get(1, 2), Get(2, 1));
    return *this;
}

bool Matrix3x3f::Invert() {
    Matrix4x4f embedded = Matrix4x4f::FromMatrix3x3f(*this);
    const bool invertible = InvertMatrix4x4_Full(embedded, embedded);
    *this = FromMatrix4x4f(embedded);
    return invertible;
}

bool Matrix3x3f::InvertTranspose() {
    const bool invertible = Invert();
    Transpose();
    return invertible;
}

bool MatrixToEuler(const Matrix3x3f& r, Vector3f& euler) {
    constexpr float kSteep = 0.999f;
    constexpr float kGimbalLock = 1e-4f;
    const float sinX = -r.Get(1, 2);
    float cosX = std::hypot(r.Get(1, 0), r.Get(1, 1));
    const bool isUnique = cosX > kGimbalLock;
    if (std::abs(sinX) < kSteep) {
        euler = {std::asin(sinX), std::atan2(r.Get(0, 2), r.Get(2, 2)), std::atan2(r.Get(1, 0), r.Get(1, 1))};
    } else {
        // The arc sine is coarse here, and so is z. Taking y from the x axis with z undone makes up for it.
        if (!isUnique) cosX = 0;
        const float z = isUnique ? std::atan2(r.Get(1, 0), r.Get(1, 1)) : 0;
        const Vector3f xAxis = r.GetColumn(0) * std::cos(z) - r.GetColumn(1) * std::sin(z);
        euler = {std::atan2(sinX, cosX), std::atan2(-xAxis.z, xAxis.x), z};
    }
    euler = {MakeEulerPositive(euler.x), MakeEulerPositive(euler.y), MakeEulerPositive(euler.z)};
    return isUnique;
}

}  // namespace vexil
