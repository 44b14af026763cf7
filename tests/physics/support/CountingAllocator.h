#pragma once

#include <atomic>
#include <limits>

#include "physics/foundation/Allocator.h"

namespace ph::test {

/// The C heap with a tally. It uninstalls itself when it goes.
class CountingAllocator final : public PhUserAllocatorDefault {
public:
    ~CountingAllocator() override {
        if (&userAllocator() == this) installUserAllocator(nullptr);
    }

    void* allocate(size_t size, PhMemoryTag tag) override {
        if (--left < 0) return nullptr;
        ++allocations;
        ++liveBlocks;
        return PhUserAllocatorDefault::allocate(size, tag);
    }

    void free(void* memory) override {
        if (memory != nullptr) --liveBlocks;
        PhUserAllocatorDefault::free(memory);
    }

    std::atomic<int> left = std::numeric_limits<int>::max();  ///< Until it runs out of memory.
    std::atomic<int> allocations = 0;
    std::atomic<int> liveBlocks = 0;
};

}  // namespace ph::test
