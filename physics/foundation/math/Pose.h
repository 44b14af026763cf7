#pragma once

#include "physics/foundation/math/Mat34.h"

namespace ph {

/// A rigid transform in compact form: rotate by `q`, then move by `p`. The default is the identity.
struct PhPose {
    PhQuat q{};
    PhVec3 p{};

    static PhPose fromMatrix(const PhMat34& matrix) { return {matrix.M.toQuat(), matrix.t}; }
    constexpr PhMat34 toMatrix() const { return {PhMat33(q), p}; }

    constexpr bool operator==(const PhPose&) const = default;
    bool isFinite() const { return q.isFinite() && p.isFinite(); }

    constexpr PhVec3 transform(const PhVec3& point) const { return q.rotate(point) + p; }
    constexpr PhVec3 inverseTransform(const PhVec3& point) const { return q.inverseRotate(point - p); }
    constexpr PhVec3 rotate(const PhVec3& direction) const { return q.rotate(direction); }
    constexpr PhVec3 inverseRotate(const PhVec3& direction) const { return q.inverseRotate(direction); }

    /// The transform `inner` followed by this one.
    constexpr PhPose operator*(const PhPose& inner) const { return {q * inner.q, transform(inner.p)}; }

    [[nodiscard]] constexpr PhPose inverse() const { return {q.conjugate(), -q.inverseRotate(p)}; }

    /// inverse() * other: the pose `other` as seen from this frame.
    constexpr PhPose inverseTimes(const PhPose& other) const {
        return {q.conjugate() * other.q, inverseTransform(other.p)};
    }
};

}  // namespace ph
