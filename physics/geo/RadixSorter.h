#pragma once

#include <span>

#include "physics/geo/GeoContainer.h"

namespace ph {

/// Finds the ascending order of 32-bit keys in linear time, without moving them.
///
/// A sort starts from the order of the previous one if that had as many keys. So keys that are still in order cost
/// one pass, and sorting by one key after another orders by the last key first, with earlier keys breaking ties.
class GeoRadixSorter {
public:
    /// Each returns the ranks: the index of the smallest key first. They last until the next sort.
    std::span<const uint32_t> Sort(std::span<const uint32_t> keys);
    std::span<const uint32_t> Sort(std::span<const int32_t> keys);
    std::span<const uint32_t> SortFloats(std::span<const float> keys);

    uint32_t GetSortCount() const { return sortCount; }

    /// How many sorts found the keys in order already.
    uint32_t GetCoherenceHits() const { return coherenceHits; }

private:
    template <typename Key>
    std::span<const uint32_t> sortKeys(std::span<const Key> keys);

    GeoContainer<uint32_t> ranks;
    GeoContainer<uint32_t> spareRanks;
    uint32_t sortCount = 0;
    uint32_t coherenceHits = 0;
};

}  // namespace ph
