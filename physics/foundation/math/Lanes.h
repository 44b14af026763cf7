#pragma once

#include <algorithm>
#include <array>
#include <functional>
#include <type_traits>

#include "physics/foundation/math/Float4.h"

namespace ph {

/// Four objects that are worked on side by side, one in each lane. A `part` is a pointer to a member of theirs, or a
/// function of one of them.
template <class T>
struct Lanes {
    std::array<const T*, kLaneCount> objects;

    const T& operator[](int lane) const { return *objects[lane]; }

    /// The four objects that `part` refers to.
    template <class Part>
    auto follow(Part part) const {
        using Result = std::invoke_result_t<Part, const T&>;
        static_assert(std::is_lvalue_reference_v<Result>);
        const auto of = [&](int lane) { return &std::invoke(part, *objects[lane]); };
        return Lanes<std::remove_cvref_t<Result>>{of(0), of(1), of(2), of(3)};
    }

    /// Four numbers as a `Float4` or an `Int4`, four vectors as a `Vec3x4`, or four truths as a comparison gives them.
    template <class Part>
    auto gather(Part part) const {
        const auto of = [&](int lane) -> decltype(auto) { return std::invoke(part, *objects[lane]); };
        return pack(of(0), of(1), of(2), of(3));
    }

    /// For a part that has four values itself: result i holds value i of every object.
    template <class Part>
    std::array<Float4, 4> gatherEach(Part part) const {
        const auto of = [&](int lane) -> Float4 { return std::invoke(part, *objects[lane]); };
        return transposed(of(0), of(1), of(2), of(3));
    }

    template <class Part>
    auto largest(Part part) const {
        const auto of = [&](int lane) { return std::invoke(part, *objects[lane]); };
        return std::max(std::max(of(0), of(1)), std::max(of(2), of(3)));
    }

private:
    static Int4 pack(bool a, bool b, bool c, bool d) { return Int4{a, b, c, d} != 0; }
    static Int4 pack(int a, int b, int c, int d) { return Int4{a, b, c, d}; }
    static Float4 pack(float a, float b, float c, float d) { return Float4{a, b, c, d}; }

    static Vec3x4 pack(Float4 a, Float4 b, Float4 c, Float4 d) {
        const auto components = transposed(a, b, c, d);
        return {components[0], components[1], components[2]};
    }

    static Vec3x4 pack(const PhVec3& a, const PhVec3& b, const PhVec3& c, const PhVec3& d) {
        return {pack(a.x, b.x, c.x, d.x), pack(a.y, b.y, c.y, d.y), pack(a.z, b.z, c.z, d.z)};
    }
};

}  // namespace ph
