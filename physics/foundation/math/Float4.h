#pragma once

#include <array>
#include <bit>

#include "physics/foundation/math/Vec3.h"

namespace ph {

/// Four floats that the compiler keeps in one vector register. As a 3-vector, its last lane is zero.
using Float4 = float __attribute__((vector_size(16)));

/// Four integers likewise. Comparing two `Float4` gives one, with all bits set in the lanes where the comparison holds.
using Int4 = int32_t __attribute__((vector_size(16)));

inline constexpr int kLaneCount = 4;

inline Float4 splat(float value) {
    return Float4{value, value, value, value};
}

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

inline Float4 absolute(Float4 v) {
    return std::bit_cast<Float4>(std::bit_cast<Int4>(v) & INT32_MAX);
}

/// As `std::min` and `std::max` do, these give `a` where the two cannot be compared.
inline Float4 minimum(Float4 a, Float4 b) {
    return b < a ? b : a;
}

inline Float4 maximum(Float4 a, Float4 b) {
    return a < b ? b : a;
}

inline Float4 squareRoot(Float4 v) {
    return Float4{std::sqrt(v[0]), std::sqrt(v[1]), std::sqrt(v[2]), std::sqrt(v[3])};
}

/// Lane j of result i is lane i of argument j.
inline std::array<Float4, 4> transposed(Float4 a, Float4 b, Float4 c, Float4 d) {
    const Float4 lowAB = __builtin_shufflevector(a, b, 0, 4, 1, 5);
    const Float4 lowCD = __builtin_shufflevector(c, d, 0, 4, 1, 5);
    const Float4 highAB = __builtin_shufflevector(a, b, 2, 6, 3, 7);
    const Float4 highCD = __builtin_shufflevector(c, d, 2, 6, 3, 7);
    return {__builtin_shufflevector(lowAB, lowCD, 0, 1, 4, 5), __builtin_shufflevector(lowAB, lowCD, 2, 3, 6, 7),
            __builtin_shufflevector(highAB, highCD, 0, 1, 4, 5), __builtin_shufflevector(highAB, highCD, 2, 3, 6, 7)};
}

/// Bit k is set if a comparison holds in lane k.
inline uint8_t laneBits(Int4 comparison) {
#ifdef __SSE__
    return static_cast<uint8_t>(__builtin_ia32_movmskps(std::bit_cast<Float4>(comparison)));
#else
    const Int4 bits = comparison & Int4{1, 2, 4, 8};
    return static_cast<uint8_t>(bits[0] | bits[1] | bits[2] | bits[3]);
#endif
}

/// Whether a comparison holds in any lane.
inline bool any(Int4 comparison) {
    return laneBits(comparison) != 0;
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

    Vec3x4 operator+(const Vec3x4& v) const { return {x + v.x, y + v.y, z + v.z}; }
    Vec3x4 operator-(const Vec3x4& v) const { return {x - v.x, y - v.y, z - v.z}; }
    Vec3x4 operator*(Float4 factors) const { return {x * factors, y * factors, z * factors}; }
    Vec3x4& operator+=(const Vec3x4& v) { return *this = *this + v; }
    Vec3x4& operator-=(const Vec3x4& v) { return *this = *this - v; }

    Vec3x4 cross(const PhVec3& v) const { return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x}; }

    /// The four dot products with one 3-vector.
    Float4 dot(Float4 v) const { return x * v[0] + y * v[1] + z * v[2]; }
};

inline Float4 dot(const Vec3x4& a, const Vec3x4& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

inline Vec3x4 cross(const Vec3x4& a, const Vec3x4& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

/// `a` in the lanes where a comparison holds, and `b` in the others.
inline Vec3x4 select(Int4 comparison, const Vec3x4& a, const Vec3x4& b) {
    return {comparison ? a.x : b.x, comparison ? a.y : b.y, comparison ? a.z : b.z};
}

}  // namespace ph
