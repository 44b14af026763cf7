#pragma once

#include <array>
#include <bit>

#include "physics/geo/RadixSorter.h"

namespace ph {

/// Merges the records of three 32-bit words that are the same bit for bit, so 0 and -0 stay apart.
template <typename Record>
struct VertexReducer {
    GeoScratch<Record> unique{};   ///< Ascending by the third word, then the second, then the first.
    GeoScratch<uint32_t> remap{};  ///< For each input record, its place in `unique`.

    static VertexReducer reduce(std::span<const Record> records) {
        const auto wordsOf = [](const Record& record) { return std::bit_cast<std::array<uint32_t, 3>>(record); };
        GeoRadixSorter sorter;
        GeoScratch<uint32_t> keys(records.size());
        std::span<const uint32_t> order;
        for (size_t word = 0; word < 3; ++word) {
            for (size_t index = 0; index < records.size(); ++index) keys[index] = wordsOf(records[index])[word];
            order = sorter.Sort(keys);
        }

        VertexReducer result;
        result.remap.resize(records.size());
        for (const uint32_t index : order) {
            if (result.unique.empty() || wordsOf(result.unique.back()) != wordsOf(records[index])) {
                result.unique.push_back(records[index]);
            }
            result.remap[index] = static_cast<uint32_t>(result.unique.size() - 1);
        }
        return result;
    }
};

}  // namespace ph
