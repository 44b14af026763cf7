#pragma once

#include <algorithm>
#include <cstdint>

#include "physics/foundation/LowMemory.h"

namespace ph {

/// Disjoint sets of indices. A set's root is its smallest member.
class LowUnionFind {
public:
    /// Makes room for the indices below `count`.
    void growToHold(uint32_t count) { parents.resize(count); }

    bool holds(uint32_t index) const { return index < parents.size(); }

    /// Makes an index a set of its own. Of its former set, only those may be used again that are isolated too.
    void isolate(uint32_t index) { parents[index] = index; }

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
