#pragma once

#include "physics/foundation/math/Mat33.h"

namespace ph {

/// A rigid transform as a matrix: rotate by `M`, then move by `t`. The default is the identity.
struct PhMat34 {
    PhMat33 M{};
    PhVec3 t{};

    constexpr bool operator==(const PhMat34&) const = default;
    bool isFinite() const { return M.isFinite() && t.isFinite(); }

    constexpr PhVec3 transform(const PhVec3& point) const { return M * point + t; }
    constexpr PhVec3 inverseTransform(const PhVec3& point) const { return M.transposeMultiply(point - t); }
    constexpr PhVec3 rotate(const PhVec3& direction) const { return M * direction; }
    constexpr PhVec3 inverseRotate(const PhVec3& direction) const { return M.transposeMultiply(direction); }

    /// The transform `inner` followed by this one.
    constexpr PhMat34 operator*(const PhMat34& inner) const { return {M * inner.M, transform(inner.t)}; }

    [[nodiscard]] constexpr PhMat34 inverse() const { return {M.transposed(), -M.transposeMultiply(t)}; }

    /// inverse() * other: the pose `other` as seen from this frame.
    constexpr PhMat34 inverseTimes(const PhMat34& other) const {
        return {M.transposed() * other.M, inverseTransform(other.t)};
    }
};

}  // namespace ph
