#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>

namespace ph {

/// Thomas Wang's 32-bit integer mix, with right shifts that keep the sign.
constexpr uint32_t PhHashPair32(uint32_t key) {
    const auto shiftSigned = [](uint32_t value, int bits) {
        return static_cast<uint32_t>(static_cast<int32_t>(value) >> bits);
    };
    key += ~(key << 15);
    key ^= shiftSigned(key, 10);
    key += key << 3;
    key ^= shiftSigned(key, 6);
    key += ~(key << 11);
    return key ^ shiftSigned(key, 16);
}

/// The smallest power of two that is greater than `value`, which must be below 2^31.
constexpr uint32_t PhNextPowerOfTwo(uint32_t value) {
    return std::bit_ceil(value + 1);
}

/// The reflected CRC-32 (polynomial 0xEDB88320) without the usual inversions at the start and the end.
uint32_t PhChecksum32(std::span<const std::byte> bytes);

}  // namespace ph
