#pragma once

#include <span>

#include "physics/foundation/LowMemory.h"

namespace ph {

class LowGenericCache;

/// Names a block in a ring. The default names nothing.
struct LowCacheHandle {
    const LowGenericCache* ring = nullptr;
    uint64_t offset = 0;
};

/// A ring of bytes in which contact methods keep data about a pair until the next step. Nothing is ever freed: new
/// blocks overwrite the oldest, and a method that finds its block gone computes it again.
class LowGenericCache {
public:
    explicit LowGenericCache(size_t size) : bytes(size) {}
    LowGenericCache(const LowGenericCache&) = delete;
    LowGenericCache& operator=(const LowGenericCache&) = delete;

    /// Sets aside `length` contiguous bytes. Names nothing when the ring is shorter than that.
    LowCacheHandle reserve(size_t length);

    /// Reserves a block and copies `source` into it.
    LowCacheHandle storeBlock(std::span<const std::byte> source);

    /// The block, which is not aligned; null when it belongs to another ring or has been overwritten.
    std::byte* resolve(const LowCacheHandle& handle);

private:
    LowArray<std::byte> bytes;
    uint64_t head = 0;  ///< Bytes handed out or skipped so far; it never wraps.
};

}  // namespace ph
