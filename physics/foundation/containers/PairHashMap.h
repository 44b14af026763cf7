#pragma once

#include <optional>
#include <span>

#include "physics/foundation/Allocator.h"

namespace ph {

/// Maps an unordered pair of ids to a value: (a, b) and (b, a) are one entry. The entries lie densely in one array.
/// Pointers to entries last until the next insertion or removal.
class PhPairHashMap {
public:
    using Id = uint32_t;

    struct Entry {
        Id id0;  ///< The smaller id.
        Id id1;
        uint32_t value;
    };

    const Entry* find(Id a, Id b) const;

    /// Adds the pair. An existing entry keeps its value unless `overwrite` is set.
    Entry& insert(Id a, Id b, uint32_t value, bool overwrite = true);

    /// Returns the value the pair had. The last entry takes the freed place.
    std::optional<uint32_t> remove(Id a, Id b);

    /// Forgets every pair but keeps the memory.
    void reset();

    /// Forgets every pair and frees the memory.
    void clear() { *this = {}; }

    size_t size() const { return entries.size(); }
    std::span<const Entry> getEntries() const { return entries; }

private:
    static constexpr uint32_t kEndOfChain = UINT32_MAX;

    size_t bucketOf(Id low, Id high) const;
    uint32_t indexOf(Id a, Id b) const;
    void link(uint32_t index);
    void unlink(uint32_t index);
    void grow();

    PhArray<uint32_t, PhMemoryTag::kPairMapLinks> buckets;  ///< First entry of each chain; a power of two of them.
    PhArray<uint32_t, PhMemoryTag::kPairMapLinks> next;     ///< Per entry, the next one of its chain.
    PhArray<Entry, PhMemoryTag::kPairMapEntries> entries;
};

}  // namespace ph
