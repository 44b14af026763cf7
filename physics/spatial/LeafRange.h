#pragma once

#include <cstdint>

namespace ph::Spatial {

/// The triangles of a leaf, by their positions in the leaf order of a model.
struct LeafRange {
    static constexpr uint32_t kCountBits = 4;

    /// As it is stored: the count less one in the low four bits, the first position above them.
    static LeafRange unpack(uint32_t entry) { return {entry >> kCountBits, (entry & ((1u << kCountBits) - 1)) + 1}; }
    uint32_t pack() const { return first << kCountBits | (count - 1); }

    uint32_t first;
    uint32_t count;
};

}  // namespace ph::Spatial
