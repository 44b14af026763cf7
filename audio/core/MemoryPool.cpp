/*
 * Counts bytes against the limit before `malloc` is called, so that threads that allocate at once
 * cannot exceed it together.
 */
#include "audio/core/MemoryPool.h"

#include <cstdlib>
#include <cstring>

namespace Chime {

MemoryPool& MemoryPool::get() {
    static constinit MemoryPool pool;
    return pool;
}

bool MemoryPool::reserve(size_t size) {
    const size_t limit = m_Limit;
    size_t inUse = m_BytesInUse;
    do {
        // Written without `inUse + size`, which could wrap. A failed exchange reloads `inUse`, so
        // the test is made anew.
        if (size > limit || inUse > limit - size) return false;
    } while (!m_BytesInUse.compare_exchange_weak(inUse, inUse + size));
    return true;
}

void* MemoryPool::allocate(size_t size) {
    if (!reserve(size)) return nullptr;
    void* memory = std::malloc(size);
    if (!memory) m_BytesInUse -= size;
    return memory;
}

void* MemoryPool::allocateCleared(size_t size) {
    void* memory = allocate(size);
    return memory ? std::memset(memory, 0, size) : nullptr;
}

void MemoryPool::free(void* memory, size_t size) {
    std::free(memory);
    m_BytesInUse -= size;
}

}  // namespace Chime
