#pragma once

#include <cstddef>

namespace ph {

/// The allocator for tiny arrays, shared by all contexts and threads. Requests of up to 32 bytes are cut from
/// 4 KiB blocks in three size classes; larger ones go straight to `LowMemAlloc`.
class LowPoolMalloc {
public:
    /// Throws `std::bad_alloc` when memory is exhausted.
    static void* allocate(size_t size);

    /// `size` is what was asked for.
    static void free(void* memory, size_t size);

    /// Gives every block back. Nothing that was allocated may be in use.
    static void releaseBlocks();
};

}  // namespace ph
