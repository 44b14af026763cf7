#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

namespace vexil {

/// Packs fields into one number that compares as they would, the first one first. They may take 128 bits in all.
class SortKey {
public:
    __extension__ using Bits = unsigned __int128;

    /// A value beyond the signed range of so many bits counts as its end.
    void Append(int32_t value, int bits) {
        const int64_t half = int64_t{1} << (bits - 1);
        Push(std::clamp<int64_t>(value, -half, half - 1) + half, bits);
    }

    void Append(bool value) { Push(value, 1); }

    /// 32 bits. It must be a number.
    void Append(float value) {
        constexpr uint32_t kSign = 1u << 31;
        // The sum turns -0 into 0.
        const auto bits = std::bit_cast<uint32_t>(value + 0.0f);
        Push(bits & kSign ? ~bits : bits | kSign, 32);
    }

    Bits Get() const { return m_Bits; }

private:
    void Push(uint64_t field, int bits) { m_Bits = m_Bits << bits | field; }

    Bits m_Bits = 0;
};

}  // namespace vexil
