/*
 * Combines whole sets one 64-bit word at a time, with a shorter set read as if padded with zeros.
 */
#include "physics/dynamics/containers/LowBitMap.h"

namespace ph {

uint32_t LowBitMap::count() const {
    uint32_t total = 0;
    for (const Word bits : words) total += static_cast<uint32_t>(std::popcount(bits));
    return total;
}

void LowBitMap::addAll(const LowBitMap& other) {
    words.resize(std::max(words.size(), other.words.size()));
    for (size_t w = 0; w < other.words.size(); ++w) words[w] |= other.words[w];
}

// Sized to the longer, so stale words past `a` are overwritten with zero.
void LowBitMap::assignAndNot(const LowBitMap& a, const LowBitMap& b) {
    words.resize(std::max(a.words.size(), b.words.size()));
    for (size_t w = 0; w < words.size(); ++w) words[w] = a.word(w) & ~b.word(w);
}

// With one word in `a` and two in `b`, indices 0 to 127 are complemented, and 128 onwards still
// read as clear.
void LowBitMap::assignNor(const LowBitMap& a, const LowBitMap& b) {
    words.resize(std::max(a.words.size(), b.words.size()));
    for (size_t w = 0; w < words.size(); ++w) words[w] = ~(a.word(w) | b.word(w));
}

}  // namespace ph
