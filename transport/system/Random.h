#pragma once

#include <cstddef>
#include <cstdint>
#include <random>
#include <span>

namespace vexil::net {

/// MT19937, seeded by Knuth's multiplicative generator. Predictable, so never a source of secrets.
class MersenneTwister {
public:
    static constexpr uint32_t kDefaultSeed = 4357;

    explicit MersenneTwister(uint32_t seed = kDefaultSeed) { Seed(seed); }

    void Seed(uint32_t seed);
    uint32_t Next() { return static_cast<uint32_t>(m_Engine()); }

private:
    std::mt19937 m_Engine;
};

// The process-wide twister. Any thread may use it.
void seedMT(uint32_t seed);
uint32_t randomMT();
/// Takes one output for every four bytes or part of four.
void fillBufferMT(std::span<uint8_t> buffer);

/// Bytes from the operating system's random source, for keys, primes and cookies.
void FillSecureRandom(std::span<std::byte> buffer);

}  // namespace vexil::net
