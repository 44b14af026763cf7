/*
 * Interpolates directions and builds perpendicular ones. Slerp and OrthoNormalize both fall back
 * on OrthoNormalVector when their two inputs are parallel and fix no second direction.
 */
#include "base/math/Vector3.h"

#include "base/math/Matrix3x3.h"

namespace vexil {

Vector3f Slerp(const Vector3f& a, const Vector3f& b, float t) {
    constexpr float kParallel = 0.99999f;
    const float lengthA = Magnitude(a);
    const float lengthB = Magnitude(b);
    if (lengthA < Vector3f::kEpsilon || lengthB < Vector3f::kEpsilon) return Lerp(a, b, t);

    // From (2, 0, 0) to (0, 4, 0) at t = 0.5 the cosine is 0, so the direction turns 45 degrees
    // about z and the length is 3.
    const float cosine = Dot(a, b) / (lengthA * lengthB);
    if (cosine > kParallel) return Lerp(a, b, t);

    const Vector3f direction = a / lengthA;
    Matrix3x3f turn;
    // Opposite vectors have no usable cross product, so any perpendicular axis serves.
    if (cosine < -kParallel) {
        turn.SetAxisAngle(OrthoNormalVector(direction), t * kPi);
    } else {
        turn.SetAxisAngle(Normalize(Cross(a, b)), t * std::acos(cosine));
    }
    return turn.MultiplyVector3(direction) * Lerp(lengthA, lengthB, t);
}

Vector3f OrthoNormalVector(const Vector3f& n) {
    constexpr float kHalfRoot2 = 0.70710677f;
    // Picks the pair of components whose squares sum to at least a half, so the root is never near
    // zero.
    if (std::abs(n.z) > kHalfRoot2) {
        const float k = 1 / std::sqrt(n.y * n.y + n.z * n.z);
        return {0, -n.z * k, n.y * k};
    }
    const float k = 1 / std::sqrt(n.x * n.x + n.y * n.y);
    return {-n.y * k, n.x * k, 0};
}

void OrthoNormalize(Vector3f& a, Vector3f& b) {
    a = NormalizeSafe(a, Vector3f::kXAxis);
    // Removes the part of b along a, which is right only because a already has unit length.
    b -= a * Dot(a, b);
    b = Magnitude(b) < Vector3f::kEpsilon ? OrthoNormalVector(a) : Normalize(b);
}

}  // namespace vexil
