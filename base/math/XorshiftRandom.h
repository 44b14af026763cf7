#pragma once

#include <cstdint>

#include "base/math/Vector3.h"

namespace vexil {

/// Marsaglia's xorshift128 generator.
class XorshiftRandom {
public:
    struct State {
        uint32_t x, y, z, w;
        bool operator==(const State&) const = default;
    };

    explicit constexpr XorshiftRandom(uint32_t seed = 0) { SetSeed(seed); }
    explicit constexpr XorshiftRandom(State state) : m_State(state) {}

    constexpr void SetSeed(uint32_t seed) {
        const auto next = [](uint32_t value) { return value * 1812433253u + 1; };
        m_State = {seed, next(seed), next(next(seed)), next(next(next(seed)))};
    }
    const State& GetState() const { return m_State; }

    uint32_t Next() {
        const auto [x, y, z, w] = m_State;
        const uint32_t t = x ^ (x << 11);
        m_State = {y, z, w, w ^ (w >> 19) ^ t ^ (t >> 8)};
        return m_State.w;
    }

    /// From 0 to 1, both included.
    float NextFloat() {
        constexpr uint32_t kMantissa = 0x7FFFFF;
        return static_cast<float>(Next() & kMantissa) * (1.0f / kMantissa);
    }

    /// Both ends are included.
    float RangeFloat(float min, float max) {
        const float f = NextFloat();
        return (1 - f) * max + f * min;
    }

    /// From `min` toward `max`, which is left out; it may be the smaller of the two.
    int32_t RangeInt(int32_t min, int32_t max);

    Vector3f OnUnitSphere();
    Vector3f InsideUnitSphere();

private:
    State m_State{};
};

}  // namespace vexil
