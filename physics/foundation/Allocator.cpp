/*
 * Routes the library's memory requests to one process-wide allocator and falls back to the C heap
 * while none is installed. The pointer is neither owned nor guarded by a lock, so the allocator
 * must outlive its blocks and be exchanged only while no other thread allocates.
 */
#include "physics/foundation/Allocator.h"

#include <cstdlib>

namespace ph {
namespace {

PhUserAllocator* installedAllocator = nullptr;

}  // namespace

void* PhUserAllocatorDefault::allocate(size_t size, PhMemoryTag) {
    return std::malloc(size);
}

void* PhUserAllocatorDefault::reallocate(void* memory, size_t size) {
    return std::realloc(memory, size);
}

void PhUserAllocatorDefault::free(void* memory) {
    std::free(memory);
}

PhUserAllocator& userAllocator() {
    if (installedAllocator != nullptr) return *installedAllocator;

    // Never destroyed: static objects give their memory back to it at exit.
    alignas(PhUserAllocatorDefault) static std::byte storage[sizeof(PhUserAllocatorDefault)];
    // Placement new builds the object on the first call, so obtaining the default allocator takes
    // no memory from any heap.
    static PhUserAllocator* const heap = new (storage) PhUserAllocatorDefault;
    return *heap;
}

void installUserAllocator(PhUserAllocator* allocator) {
    installedAllocator = allocator;
}

void* allocateOrThrow(size_t size, PhMemoryTag tag) {
    void* memory = userAllocator().allocate(size, tag);
    if (memory == nullptr) throw std::bad_alloc();
    return memory;
}

}  // namespace ph
