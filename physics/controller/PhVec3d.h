#pragma once

#include "physics/foundation/math/Bounds3.h"

namespace ph {

/// A position that keeps its precision far from the origin. Offsets from it are ordinary vectors.
struct PhVec3d {
    double x = 0;
    double y = 0;
    double z = 0;

    static constexpr PhVec3d fromFloat(const PhVec3& v) { return {v.x, v.y, v.z}; }
    constexpr PhVec3 toFloat() const { return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)}; }

    constexpr double& operator[](int axis) { return axis == 0 ? x : (axis == 1 ? y : z); }
    constexpr double operator[](int axis) const { return axis == 0 ? x : (axis == 1 ? y : z); }
    constexpr bool operator==(const PhVec3d&) const = default;

    constexpr PhVec3d operator+(const PhVec3& v) const { return {x + double{v.x}, y + double{v.y}, z + double{v.z}}; }
    constexpr PhVec3d operator-(const PhVec3& v) const { return *this + -v; }
    constexpr PhVec3 operator-(const PhVec3d& p) const { return PhVec3d{x - p.x, y - p.y, z - p.z}.toFloat(); }
};

/// An axis-aligned box around such a position, faces included. The default is empty.
struct PhBounds3d {
    PhVec3d center{};
    PhVec3 extents{-1};

    /// The box that is `bounds` when seen from `origin`.
    static constexpr PhBounds3d around(const PhVec3d& origin, const PhBounds3& bounds) {
        return {origin + bounds.center(), bounds.extents()};
    }

    constexpr PhBounds3 seenFrom(const PhVec3d& origin) const {
        return PhBounds3::fromCenterExtents(center - origin, extents);
    }
    constexpr PhBounds3 toFloat() const { return {(center - extents).toFloat(), (center + extents).toFloat()}; }

    constexpr bool contains(const PhBounds3d& other) const { return seenFrom(center).contains(other.seenFrom(center)); }
    constexpr bool intersects(const PhBounds3d& other) const {
        return seenFrom(center).intersects(other.seenFrom(center));
    }
};

}  // namespace ph
