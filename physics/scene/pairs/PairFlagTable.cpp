/*
 * Keeps each pair's flag bits in a hash map, and beside it, for both ids, a link that knows its
 * twin's position. The links let removeAllOf visit just the pairs of one id, and every removal has
 * to update map and links together.
 */
#include "physics/scene/pairs/PairFlagTable.h"

#include <algorithm>

#include "physics/foundation/containers/SwapRemove.h"

namespace ph {

PhContactPairFlags PairFlagTable::get(uint32_t a, uint32_t b) const {
    const PhPairHashMap::Entry* entry = pairs.find(a, b);
    return PhContactPairFlags::fromBits(entry != nullptr ? entry->value : 0);
}

void PairFlagTable::set(uint32_t a, uint32_t b, PhContactPairFlags flags) {
    const bool known = pairs.find(a, b) != nullptr;
    if (flags.any()) pairs.insert(a, b, flags.bits());

    if (flags.any() && !known) {
        linksById.resize(std::max<size_t>({linksById.size(), a + 1, b + 1}));
        linksById[a].push_back({b, static_cast<uint32_t>(linksById[b].size())});
        // The first link is already in place, so its index is the size less one.
        linksById[b].push_back({a, static_cast<uint32_t>(linksById[a].size() - 1)});
    } else if (!flags.any() && known) {
        // Searches the shorter of the two lists.
        if (linksById[a].size() > linksById[b].size()) std::swap(a, b);
        removePair(a, static_cast<uint32_t>(std::ranges::find(linksById[a], b, &Link::partner) - linksById[a].begin()));
    }
}

void PairFlagTable::removeAllOf(uint32_t id) {
    if (id >= linksById.size()) return;
    while (!linksById[id].empty()) removePair(id, 0);
}

void PairFlagTable::removePair(uint32_t id, uint32_t index) {
    // A copy, because removeLink overwrites this slot.
    const Link link = linksById[id][index];
    pairs.remove(id, link.partner);
    removeLink(id, index);
    removeLink(link.partner, link.indexAtPartner);
}

void PairFlagTable::removeLink(uint32_t id, uint32_t index) {
    PhArray<Link>& links = linksById[id];
    swapRemoveAt(links, index);
    // The last link has moved into the gap, so its twin must learn the new index.
    if (index < links.size()) linksById[links[index].partner][links[index].indexAtPartner].indexAtPartner = index;
}

}  // namespace ph
