/*
 * Lets standard containers and single objects live in memory from the user's allocator. Lists fail
 * by exception, while `createWith` returns null, so its callers must check. What `createWith` made
 * must go back through `destroyWith` with the same allocator.
 */
#pragma once

#include <memory>
#include <memory_resource>

#include "physics/foundation/Allocator.h"

namespace ph {

/// The allocator of one manager, as the source of its lists.
class ControllerMemory final : public std::pmr::memory_resource {
public:
    explicit ControllerMemory(PhUserAllocator& allocator) : allocator(allocator) {}

private:
    void* do_allocate(size_t size, size_t) override {
        void* block = allocator.allocate(size, PhMemoryTag::kArray);
        // A memory resource may not return null; containers would write to it.
        if (block == nullptr) throw std::bad_alloc();
        return block;
    }
    void do_deallocate(void* block, size_t, size_t) override { allocator.free(block); }
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

    PhUserAllocator& allocator;
};

/// Null when the allocator has no room.
template <class T, class... Arguments>
T* createWith(PhUserAllocator& allocator, Arguments&&... arguments) {
    void* block = allocator.allocate(sizeof(T), PhMemoryTag::kPersistent);
    if (!block) return nullptr;
    try {
        return new (block) T(std::forward<Arguments>(arguments)...);
    } catch (...) {
        // The constructor has thrown, so no object exists that could be destroyed later to free
        // the block.
        allocator.free(block);
        throw;
    }
}

template <class T>
void destroyWith(PhUserAllocator& allocator, T& object) {
    // Finds the start of the whole object, which a reference to one of its bases need not point
    // to. It has to happen before the destructor runs, as the cast needs a living object.
    void* block = dynamic_cast<void*>(&object);
    std::destroy_at(&object);
    allocator.free(block);
}

}  // namespace ph
