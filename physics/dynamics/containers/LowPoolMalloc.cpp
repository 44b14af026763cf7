/*
 * Serves small requests from three pools of fixed-size elements and passes larger ones on to the
 * general allocator. A pool's free list runs through the free memory itself, and a new block is
 * fetched when the list is empty. No element records its pool, so allocating and freeing both work
 * it out from the size. One mutex guards all three pools.
 */
#include "physics/dynamics/containers/LowPoolMalloc.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <new>

#include "physics/foundation/LowMemory.h"

namespace ph {
namespace {

/// Elements of one size, chained through their first bytes while they are free.
class BlockPool {
public:
    explicit constexpr BlockPool(size_t elementSize) : elementSize(elementSize) {}

    bool fits(size_t size) const { return size <= elementSize; }

    void* allocate() {
        if (!freeList) addBlock();
        Link* element = freeList;
        freeList = element->next;
        return element;
    }

    // The link overwrites the start of the element, so an element must hold at least a pointer.
    void free(void* element) { freeList = new (element) Link{freeList}; }

    void releaseBlocks() {
        while (Link* block = blocks) {
            // The link lies inside the block, so it is read before the block goes.
            blocks = block->next;
            LowMemFree(block);
        }
        freeList = nullptr;
    }

private:
    struct Link {
        Link* next;
    };

    static constexpr size_t kBlockSize = 4096;

    void addBlock() {
        auto* block = static_cast<std::byte*>(LowMemAllocOrThrow(kBlockSize));
        // The first element chains the blocks; the others are handed out in address order.
        blocks = new (block) Link{blocks};
        // Freed from the top down, so the lowest ends up first in the list. With 32-byte elements,
        // offsets run from 4064 to 32: 127 elements, as the one at 0 holds the link.
        for (size_t offset = kBlockSize - elementSize; offset > 0; offset -= elementSize) free(block + offset);
    }

    size_t elementSize;
    Link* freeList = nullptr;
    Link* blocks = nullptr;
};

std::mutex poolMutex;
// Ascending, as the first pool that fits is taken: 12 bytes come from the 16-byte pool.
constinit std::array sizeClasses{BlockPool(8), BlockPool(16), BlockPool(32)};

BlockPool* sizeClassFor(size_t size) {
    const auto found = std::ranges::find_if(sizeClasses, [size](const BlockPool& pool) { return pool.fits(size); });
    return found == sizeClasses.end() ? nullptr : &*found;
}

}  // namespace

void* LowPoolMalloc::allocate(size_t size) {
    const std::scoped_lock lock(poolMutex);
    BlockPool* pool = sizeClassFor(size);
    return pool ? pool->allocate() : LowMemAllocOrThrow(size);
}

void LowPoolMalloc::free(void* memory, size_t size) {
    const std::scoped_lock lock(poolMutex);
    if (BlockPool* pool = sizeClassFor(size)) {
        pool->free(memory);
    } else {
        LowMemFree(memory);
    }
}

void LowPoolMalloc::releaseBlocks() {
    const std::scoped_lock lock(poolMutex);
    for (BlockPool& pool : sizeClasses) pool.releaseBlocks();
}

}  // namespace ph
