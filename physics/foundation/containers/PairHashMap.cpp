/*
 * Keeps pairs in a dense array and finds them through chains of indices: a bucket holds the first
 * index of a chain, and `next` holds the following ones. Lookup and insertion put the smaller id
 * first before hashing, so both orders of a pair reach the same chain. Between calls, each stored
 * entry is linked in exactly one chain, and removal relinks the entry it moves.
 */
#include "physics/foundation/containers/PairHashMap.h"

#include <algorithm>

#include "physics/foundation/containers/Hash.h"

namespace ph {

const PhPairHashMap::Entry* PhPairHashMap::find(Id a, Id b) const {
    const uint32_t index = indexOf(a, b);
    return index != kEndOfChain ? &entries[index] : nullptr;
}

PhPairHashMap::Entry& PhPairHashMap::insert(Id a, Id b, uint32_t value, bool overwrite) {
    if (const uint32_t index = indexOf(a, b); index != kEndOfChain) {
        if (overwrite) entries[index].value = value;
        return entries[index];
    }
    // Growing must come before the push, because it relinks just the entries already stored. With
    // 4 entries in 4 buckets it asks for room for 5 and gets 8.
    if (entries.size() == buckets.size()) grow();
    entries.push_back({std::min(a, b), std::max(a, b), value});
    link(static_cast<uint32_t>(entries.size() - 1));
    return entries.back();
}

std::optional<uint32_t> PhPairHashMap::remove(Id a, Id b) {
    const uint32_t index = indexOf(a, b);
    if (index == kEndOfChain) return std::nullopt;

    const uint32_t value = entries[index].value;
    const auto last = static_cast<uint32_t>(entries.size() - 1);
    unlink(index);
    if (index != last) {
        // Chains store positions, so the last entry leaves its chain under the old index before it
        // is copied and linked under the new one.
        unlink(last);
        entries[index] = entries[last];
        link(index);
    }
    entries.pop_back();
    return value;
}

void PhPairHashMap::reset() {
    if (entries.empty()) return;
    entries.clear();
    std::ranges::fill(buckets, kEndOfChain);
}

size_t PhPairHashMap::bucketOf(Id low, Id high) const {
    return PhHashPair32(low ^ std::rotl(high, 16)) & (buckets.size() - 1);
}

uint32_t PhPairHashMap::indexOf(Id a, Id b) const {
    // This also covers a table without buckets, where the mask in `bucketOf` would wrap around to
    // all ones.
    if (entries.empty()) return kEndOfChain;
    const auto [low, high] = std::minmax(a, b);
    uint32_t index = buckets[bucketOf(low, high)];
    while (index != kEndOfChain && (entries[index].id0 != low || entries[index].id1 != high)) index = next[index];
    return index;
}

void PhPairHashMap::link(uint32_t index) {
    uint32_t& head = buckets[bucketOf(entries[index].id0, entries[index].id1)];
    next[index] = head;
    head = index;
}

void PhPairHashMap::unlink(uint32_t index) {
    // The walk has no test for the end of the chain, so the entry must be linked and its ids
    // unchanged.
    uint32_t* slot = &buckets[bucketOf(entries[index].id0, entries[index].id1)];
    while (*slot != index) slot = &next[*slot];
    *slot = next[index];
}

void PhPairHashMap::grow() {
    const auto count = static_cast<uint32_t>(entries.size());
    const uint32_t tableSize = PhNextPowerOfTwo(count + 1);
    entries.reserve(tableSize);
    next.resize(tableSize);
    buckets.assign(tableSize, kEndOfChain);
    for (uint32_t index = 0; index < count; ++index) link(index);
}

}  // namespace ph
