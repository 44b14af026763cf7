/*
 * Sorts indices rather than keys, one byte at a time from the lowest, after mapping each key to an
 * unsigned number of the same order. The ranks survive between calls, both as a first guess and to
 * break ties.
 */
#include "physics/geo/RadixSorter.h"

#include <algorithm>
#include <array>
#include <bit>
#include <numeric>

namespace ph {
namespace {

constexpr uint32_t kSignBit = 0x80000000;
constexpr int kPasses = 4;

using Histogram = std::array<uint32_t, 256>;

// Each of these maps a key to an unsigned number that sorts the same way.

uint32_t orderedBits(uint32_t key) {
    return key;
}

uint32_t orderedBits(int32_t key) {
    return static_cast<uint32_t>(key) ^ kSignBit;
}

uint32_t orderedBits(float key) {
    const auto bits = std::bit_cast<uint32_t>(key);
    // Negative floats grow in magnitude with their bits, so all bits are flipped; the others only
    // gain the top bit. -1 becomes 0x407FFFFF and 1 becomes 0xBF800000.
    return (bits & kSignBit) != 0 ? ~bits : bits | kSignBit;
}

template <typename Key>
uint8_t digitOf(Key key, int pass) {
    return static_cast<uint8_t>(orderedBits(key) >> (8 * pass));
}

}  // namespace

template <typename Key>
std::span<const uint32_t> GeoRadixSorter::sortKeys(std::span<const Key> keys) {
    if (keys.empty()) return {};
    ++sortCount;
    if (ranks.size() != keys.size()) {
        ranks.resize(keys.size());
        spareRanks.resize(keys.size());
        std::iota(ranks.begin(), ranks.end(), 0);
    }
    if (std::ranges::is_sorted(ranks, {}, [&](uint32_t index) { return keys[index]; })) {
        ++coherenceHits;
        return ranks;
    }

    uint32_t differences = 0;
    for (const Key key : keys) differences |= orderedBits(key) ^ orderedBits(keys[0]);
    for (int pass = 0; pass < kPasses; ++pass) {
        // Such a pass would leave the order as it is.
        const bool allShareDigit = static_cast<uint8_t>(differences >> (8 * pass)) == 0;
        if (allShareDigit) continue;

        Histogram nextSlot{};
        for (const Key key : keys) ++nextSlot[digitOf(key, pass)];
        std::exclusive_scan(nextSlot.begin(), nextSlot.end(), nextSlot.begin(), 0u);
        // Going through the ranks in their present order keeps the pass stable. Without that,
        // later bytes would undo the work of earlier ones and ties would lose the previous sort's
        // order.
        for (const uint32_t index : ranks) spareRanks[nextSlot[digitOf(keys[index], pass)]++] = index;
        ranks.swap(spareRanks);
    }
    return ranks;
}

std::span<const uint32_t> GeoRadixSorter::Sort(std::span<const uint32_t> keys) {
    return sortKeys(keys);
}

std::span<const uint32_t> GeoRadixSorter::Sort(std::span<const int32_t> keys) {
    return sortKeys(keys);
}

std::span<const uint32_t> GeoRadixSorter::SortFloats(std::span<const float> keys) {
    return sortKeys(keys);
}

}  // namespace ph
