/*
 * Computes a checksum byte by byte from a table of 256 remainders built at compile time.
 */
#include "physics/foundation/containers/Hash.h"

#include <array>

namespace ph {
namespace {

constexpr std::array<uint32_t, 256> makeCrcTable() {
    constexpr uint32_t kPolynomial = 0xEDB88320;
    std::array<uint32_t, 256> table{};
    for (uint32_t byte = 0; byte < table.size(); ++byte) {
        uint32_t remainder = byte;
        // Byte 0x80 shifts down to 1 in seven rounds, and the eighth leaves the polynomial itself.
        for (int bit = 0; bit < 8; ++bit) remainder = (remainder >> 1) ^ ((remainder & 1) != 0 ? kPolynomial : 0);
        table[byte] = remainder;
    }
    return table;
}

}  // namespace

uint32_t PhChecksum32(std::span<const std::byte> bytes) {
    static constexpr std::array<uint32_t, 256> kTable = makeCrcTable();
    uint32_t value = 0;
    // Starting from zero, leading zero bytes change nothing, so they do not affect the result.
    for (const std::byte byte : bytes) value = kTable[(value ^ std::to_integer<uint32_t>(byte)) & 0xFF] ^ (value >> 8);
    return value;
}

}  // namespace ph
