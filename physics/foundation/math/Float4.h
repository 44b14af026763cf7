#pragma once

#include <array>
#include <bit>

#include "physics/foundation/math/Vec3.h"

namespace ph {

/// Four floats that the compiler keeps in one vector register. As a 3-vector, its last lane is zero.
using Float4 = float __attribute__((vector_size(16)));

/// Four integers likewise. Comparing two `Float4` gives one, with all bits set in the lanes where the comparison holds.
using Int4 = int32_t __attribute__((vector_size(16)));

inline Float4 toFloat4(const PhVec3& v) {
    return Float4{v.x, v.y, v.z, 0};
}

inline PhVec3 toVec3(Float4 v) {
    return {v[0], v[1], v[2]};
}

/// The sum of the three components of a 3-vector.
inline float sum3(Float4 v) {
    return v[0] + v[1] + v[2];
}

inline float dot3(Float4 a, Float4 b) {
    return sum3(a * b);
}

/// The components of a 3-vector moved on by one place.
inline Float4 yzx(Float4 v) {
    return Float4{v[1], v[2], v[0], v[3]};
}

inline Float4 cross3(Float4 a, Float4 b) {
    return yzx(a * yzx(b) - yzx(a) * b);
}

inline Float4 absolute(Float4 v) {
    return std::bit_cast<Float4>(std::bit_cast<Int4>(v) & INT32_MAX);
}

/// Whether a comparison holds in any lane.
inline bool any(Int4 comparison) {
    const auto halves = std::bit_cast<std::array<uint64_t, 2>>(comparison);
    return (halves[0] | halves[1]) != 0;
}

/// Bit k is set if a comparison holds in lane k.
inline uint8_t laneBits(Int4 comparison) {
    const auto halves = std::bit_cast<std::array<uint64_t, 2>>(comparison & Int4{1, 2, 4, 8});
    const uint64_t both = halves[0] | halves[1];
    return static_cast<uint8_t>(both | both >> 32);
}

/// Four 3-vectors side by side, one in each lane.
struct Vec3x4 {
    Float4 x;
    Float4 y;
    Float4 z;

    PhVec3 get(int lane) const { return {x[lane], y[lane], z[lane]}; }

    void set(int lane, const PhVec3& v) {
        x[lane] = v.x;
        y[lane] = v.y;
        z[lane] = v.z;
    }

    Vec3x4 operator-(const PhVec3& v) const { return {x - v.x, y - v.y, z - v.z}; }
    Vec3x4 cross(const PhVec3& v) const { return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x}; }

    /// The four dot products with one 3-vector.
    Float4 dot(Float4 v) const { return x * v[0] + y * v[1] + z * v[2]; }
};

}  // namespace ph
