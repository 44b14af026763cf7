#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "physics/foundation/LowMemory.h"

namespace ph {

/// A set of indices, one bit each. It grows as bits are set; bits beyond its end read as clear.
class LowBitMap {
public:
    bool test(uint32_t index) const { return (word(index / kWordBits) & mask(index)) != 0; }

    void set(uint32_t index) {
        growToHold(index);
        words[index / kWordBits] |= mask(index);
    }

    void clear(uint32_t index) {
        if (index / kWordBits < words.size()) words[index / kWordBits] &= ~mask(index);
    }

    void clearAll() { std::ranges::fill(words, 0); }

    void growToHold(uint32_t index) {
        if (index / kWordBits >= words.size()) words.resize(index / kWordBits + 1);
    }

    /// The four bits from `first`, which is a multiple of four.
    uint32_t nibble(uint32_t first) const { return word(first / kWordBits) >> first % kWordBits & 0xF; }

    uint32_t count() const;

    void addAll(const LowBitMap& other);

    /// Becomes the bits of `a` that are not in `b`.
    void assignAndNot(const LowBitMap& a, const LowBitMap& b);

    /// Becomes the bits that are in neither, up to the length of the longer.
    void assignNor(const LowBitMap& a, const LowBitMap& b);

    /// Calls `visit(index)` for every set bit, in increasing order.
    template <class Visitor>
    void forEach(Visitor&& visit) const {
        for (uint32_t w = 0; w < words.size(); ++w) {
            for (Word bits = words[w]; bits != 0; bits &= bits - 1) {
                visit(w * kWordBits + static_cast<uint32_t>(std::countr_zero(bits)));
            }
        }
    }

private:
    using Word = uint64_t;
    static constexpr uint32_t kWordBits = 64;

    static Word mask(uint32_t index) { return Word{1} << index % kWordBits; }
    Word word(size_t w) const { return w < words.size() ? words[w] : 0; }

    LowArray<Word> words;
};

}  // namespace ph
