#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// The keys of secure connections. Numbers are 32-bit words, least significant first.

namespace vexil::net {

/// A modulus of 512 bits.
constexpr size_t kRSAModulusWords = 16;

using RSABlock = std::array<uint32_t, kRSAModulusWords>;

struct RSAPublicKey {
    uint32_t exponent = 0;
    RSABlock modulus{};

    bool operator==(const RSAPublicKey&) const = default;
};

/// The two primes, in either order.
struct RSAPrivateKey {
    std::array<uint32_t, kRSAModulusWords / 2> p{}, q{};
};

}  // namespace vexil::net
