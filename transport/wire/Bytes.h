#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>

namespace vexil::net {

static_assert(std::endian::native == std::endian::little, "A few fields of the protocol are little-endian host words.");

using ByteSpan = std::span<const uint8_t>;

constexpr size_t BitsToBytes(size_t bits) {
    return (bits + 7) / 8;
}

/// A run of bits that starts at the top bit of its first byte.
struct BitSpan {
    BitSpan() = default;
    BitSpan(const uint8_t* data, size_t bits) : data(data), bits(bits) {}
    BitSpan(ByteSpan bytes) : data(bytes.data()), bits(bytes.size() * 8) {}

    ByteSpan Bytes() const { return {data, BitsToBytes(bits)}; }

    const uint8_t* data = nullptr;
    size_t bits = 0;
};

/// The bytes of a number as they lie in memory.
template <class Number>
    requires std::is_arithmetic_v<Number>
ByteSpan BytesOf(const Number& number) {
    return {reinterpret_cast<const uint8_t*>(&number), sizeof number};
}

inline ByteSpan BytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

}  // namespace vexil::net
