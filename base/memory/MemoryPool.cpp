/*
 * Hands out fixed-size blocks from a linked list threaded through the free blocks themselves. An
 * empty list makes Allocate add a bubble, whose blocks enter the list through Deallocate just as
 * returned ones do.
 */
#include "base/memory/MemoryPool.h"

#include <algorithm>
#include <new>

#include "base/Log.h"

namespace vexil {

// With 8-byte pointers, 20 bytes become 24. The block count uses the rounded size, so m_BlockSize
// must stay declared first.
MemoryPool::MemoryPool(size_t blockSize, size_t bubbleSize)
    : m_BlockSize(std::max<size_t>(1, (blockSize + sizeof(FreeBlock) - 1) / sizeof(FreeBlock)) * sizeof(FreeBlock)),
      m_BlocksPerBubble(std::max<size_t>(1, bubbleSize / m_BlockSize)) {
    AllocNewBubble();
}

void* MemoryPool::Allocate(size_t size) {
    if (size > m_BlockSize) {
        LogError("requested larger amount than block size!");
        return nullptr;
    }
    if (!m_FreeList) AllocNewBubble();
    FreeBlock* block = m_FreeList;
    // Still null if no bubble could be added.
    if (block) m_FreeList = block->next;
    return block;
}

void MemoryPool::Deallocate(void* block) {
    // The link overwrites the start of the block's old contents.
    if (block) m_FreeList = new (block) FreeBlock{m_FreeList};
}

void MemoryPool::DeallocateAll() {
    // Invalidates blocks still in use too; the next Allocate starts a new bubble.
    m_Bubbles.clear();
    m_FreeList = nullptr;
}

void MemoryPool::AllocNewBubble() {
    std::byte* bubble = new (std::nothrow) std::byte[m_BlocksPerBubble * m_BlockSize];
    if (!bubble) return LogError("out of memory!");
    m_Bubbles.emplace_back(bubble);

    // Backwards, so that blocks are handed out in address order.
    for (size_t i = m_BlocksPerBubble; i-- > 0;) Deallocate(bubble + i * m_BlockSize);
}

}  // namespace vexil
