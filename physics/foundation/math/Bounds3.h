#pragma once

#include "physics/foundation/math/Mat34.h"

namespace ph {

/// An axis-aligned box, faces included. The default is empty: it holds nothing and grows to whatever it includes.
struct PhBounds3 {
    PhVec3 min{kMaxFloat};
    PhVec3 max{-kMaxFloat};

    static constexpr PhBounds3 fromCenterExtents(const PhVec3& center, const PhVec3& extents) {
        return {center - extents, center + extents};
    }

    static constexpr PhBounds3 everything() { return {PhVec3(-kMaxFloat), PhVec3(kMaxFloat)}; }

    constexpr bool operator==(const PhBounds3&) const = default;
    constexpr bool isEmpty() const { return min.x > max.x || min.y > max.y || min.z > max.z; }

    // Halving first keeps the bounds of a plane, which span all floats, from overflowing.
    constexpr PhVec3 center() const { return max * 0.5f + min * 0.5f; }
    constexpr PhVec3 extents() const { return max * 0.5f - min * 0.5f; }

    constexpr void include(const PhVec3& point) { include(PhBounds3{point, point}); }

    constexpr void include(const PhBounds3& other) {
        min = minimum(min, other.min);
        max = maximum(max, other.max);
    }

    /// A copy with every face moved outward by `margin`.
    [[nodiscard]] constexpr PhBounds3 fattened(float margin) const {
        return {min - PhVec3(margin), max + PhVec3(margin)};
    }

    /// The bounds of all that this box passes through in a straight motion.
    [[nodiscard]] constexpr PhBounds3 swept(const PhVec3& motion) const {
        return {min + minimum(motion, {}), max + maximum(motion, {})};
    }

    /// The bounds of this box after a rigid transform.
    [[nodiscard]] PhBounds3 transformed(const PhMat34& pose) const {
        return fromCenterExtents(pose.transform(center()), absolute(pose.M) * extents());
    }

    constexpr bool intersects(const PhBounds3& other) const {
        return min.x <= other.max.x && other.min.x <= max.x && min.y <= other.max.y && other.min.y <= max.y &&
               min.z <= other.max.z && other.min.z <= max.z;
    }

    constexpr bool contains(const PhVec3& point) const { return intersects({point, point}); }
    constexpr bool contains(const PhBounds3& other) const { return contains(other.min) && contains(other.max); }
};

}  // namespace ph
