#pragma once

#include <cstddef>
#include <memory>
#include <vector>

namespace vexil {

/// A free list of equal blocks, carved out of large bubbles. It never shrinks before DeallocateAll. Not thread-safe.
class MemoryPool {
public:
    /// Sizes are in bytes. The block size is raised to a multiple of a pointer's.
    MemoryPool(size_t blockSize, size_t bubbleSize);

    /// A whole block; null, with an error logged, when `size` exceeds a block or the heap is exhausted.
    void* Allocate(size_t size);
    void* AllocateBlock() { return Allocate(m_BlockSize); }
    /// The block freed last is the next one handed out. Null is ignored.
    void Deallocate(void* block);
    void DeallocateAll();

    size_t GetBlockSize() const { return m_BlockSize; }

private:
    struct FreeBlock {
        FreeBlock* next;
    };

    void AllocNewBubble();

    size_t m_BlockSize;
    size_t m_BlocksPerBubble;
    std::vector<std::unique_ptr<std::byte[]>> m_Bubbles;
    FreeBlock* m_FreeList = nullptr;
};

/// The main thread's pool for nodes of one size.
template <size_t kBlockSize>
MemoryPool& GetSharedPool() {
    constexpr size_t kBubbleSize = 32 * 1024;
    // Never destroyed: static containers return their nodes to it at exit.
    static auto* const pool = new MemoryPool(kBlockSize, kBubbleSize);
    return *pool;
}

/// Lets a list, set or ordered map of the main thread take its nodes from the shared pool of their size.
template <class T>
struct PoolAllocator {
    using value_type = T;

    PoolAllocator() = default;
    template <class U>
    PoolAllocator(const PoolAllocator<U>&) {}

    T* allocate(size_t count) { return static_cast<T*>(GetSharedPool<sizeof(T)>().Allocate(count * sizeof(T))); }
    void deallocate(T* node, size_t) { GetSharedPool<sizeof(T)>().Deallocate(node); }

    bool operator==(const PoolAllocator&) const = default;
};

}  // namespace vexil
