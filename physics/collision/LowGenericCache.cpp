/*
 * Hands out blocks by an offset that only grows, so comparing it with `head` tells whether a block
 * still exists.
 */
#include "physics/collision/LowGenericCache.h"

#include <algorithm>

namespace ph {

LowCacheHandle LowGenericCache::reserve(size_t length) {
    if (bytes.empty() || length > bytes.size()) return {};

    const size_t leftInLap = bytes.size() - head % bytes.size();
    // Keeps blocks contiguous: in a ring of 100 with `head` at 90, a block of 20 starts at offset
    // 100.
    if (leftInLap < length) head += leftInLap;
    const LowCacheHandle handle{this, head};
    head += length;
    return handle;
}

LowCacheHandle LowGenericCache::storeBlock(std::span<const std::byte> source) {
    const LowCacheHandle handle = reserve(source.size());
    if (std::byte* block = resolve(handle)) std::ranges::copy(source, block);
    return handle;
}

std::byte* LowGenericCache::resolve(const LowCacheHandle& handle) {
    if (handle.ring != this || handle.offset + bytes.size() < head) return nullptr;
    return &bytes[handle.offset % bytes.size()];
}

}  // namespace ph
