#pragma once

#include <cstdint>

namespace vexil::net {

/// A sequence number of the protocol. It wraps from 0xFFFFFF to 0, so there is no "less", only "newer".
class Uint24 {
public:
    static constexpr uint32_t kMax = 0xFFFFFF;
    static constexpr uint32_t kHalfRange = kMax / 2;

    constexpr Uint24(uint32_t value = 0) : m_Value(value & kMax) {}

    constexpr uint32_t Value() const { return m_Value; }

    constexpr Uint24 operator+(uint32_t steps) const { return m_Value + steps; }
    constexpr Uint24 operator++(int) {
        const Uint24 before = *this;
        *this = before + 1;
        return before;
    }
    /// How many steps lead from `earlier` to this number.
    constexpr uint32_t StepsFrom(Uint24 earlier) const { return (m_Value - earlier.m_Value) & kMax; }
    constexpr bool IsNewerThan(Uint24 other) const { return other.StepsFrom(*this) > kHalfRange; }

    constexpr bool operator==(const Uint24&) const = default;

private:
    uint32_t m_Value;
};

}  // namespace vexil::net
