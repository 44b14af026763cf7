/*
 * Turns hexadecimal text, integers and runs of bits into byte vectors or text that tests can join
 * with + and compare.
 */
#pragma once

#include <string>
#include <vector>

#include "transport/wire/Bytes.h"

// Writing expected bytes down by hand.

namespace vexil::net {

using Bytes = std::vector<uint8_t>;

/// Pairs of hexadecimal digits; spaces between pairs are ignored.
inline Bytes Hex(std::string_view text) {
    Bytes bytes;
    // A pair takes two steps, one by `at++` in the body and one by the loop, so "12 34" is read at
    // 0 and 3.
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] != ' ')
            bytes.push_back(static_cast<uint8_t>(std::stoi(std::string(text.substr(at++, 2)), nullptr, 16)));
    }
    return bytes;
}

inline Bytes ToBytes(ByteSpan bytes) {
    return {bytes.begin(), bytes.end()};
}

inline Bytes LittleEndian(uint64_t value, size_t length) {
    // `length` is at most 8, the size of the value. LittleEndian(0x0102, 2) gives 02 01.
    return ToBytes(BytesOf(value).first(length));
}

inline Bytes BigEndian(uint64_t value, size_t length) {
    const Bytes reversed = LittleEndian(value, length);
    return {reversed.rbegin(), reversed.rend()};
}

inline Bytes operator+(Bytes head, const Bytes& tail) {
    for (const uint8_t byte : tail) head.push_back(byte);
    return head;
}

/// As zeros and ones.
inline std::string ToText(BitSpan bits) {
    std::string text;
    // The highest bit of a byte comes first, so 0x05 gives "00000101", and its first three bits
    // alone "000".
    for (size_t i = 0; i < bits.bits; ++i) text += bits.data[i / 8] & 0x80 >> i % 8 ? '1' : '0';
    return text;
}

}  // namespace vexil::net
