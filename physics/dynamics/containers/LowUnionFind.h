#pragma once

#include <algorithm>
#include <cstdint>
#include <numeric>

#include "physics/foundation/LowMemory.h"

namespace ph {

/// Disjoint sets of indices. A set's root is its smallest member.
class LowUnionFind {
public:
    /// Makes every index below `count` a set of its own.
    void init(uint32_t count) {
        parents.resize(count);
        std::iota(parents.begin(), parents.end(), 0u);
    }

    uint32_t find(uint32_t index) {
        while (parents[index] != index) {
            parents[index] = parents[parents[index]];
            index = parents[index];
        }
        return index;
    }

    void unite(uint32_t a, uint32_t b) {
        const uint32_t rootA = find(a);
        const uint32_t rootB = find(b);
        parents[std::max(rootA, rootB)] = std::min(rootA, rootB);
    }

private:
    LowArray<uint32_t> parents;
};

}  // namespace ph
