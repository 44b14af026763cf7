#pragma once

#include "physics/foundation/containers/PairHashMap.h"
#include "physics/scene/PublicTypes.h"

namespace ph {

/// The flags of unordered pairs of small ids. Forgetting an id costs only as much as it has pairs.
class PairFlagTable {
public:
    PhContactPairFlags get(uint32_t a, uint32_t b) const;
    /// No flags removes the pair.
    void set(uint32_t a, uint32_t b, PhContactPairFlags flags);
    void removeAllOf(uint32_t id);

    /// Each value holds the bits of the pair's flags.
    std::span<const PhPairHashMap::Entry> getEntries() const { return pairs.getEntries(); }
    size_t size() const { return pairs.size(); }

private:
    /// One end of a pair.
    struct Link {
        uint32_t partner;
        uint32_t indexAtPartner;  ///< Of the other end.
    };

    void removePair(uint32_t id, uint32_t index);
    void removeLink(uint32_t id, uint32_t index);

    PhPairHashMap pairs;
    PhArray<PhArray<Link>> linksById;
};

}  // namespace ph
