#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "base/memory/Allocator.h"

namespace vexil {

/// Large blocks served by a bump pointer. Not thread-safe.
class TempBlockArena {
public:
    explicit TempBlockArena(size_t defaultBlockSize) : m_DefaultBlockSize(defaultBlockSize) {}

    /// `alignment` is a power of two, no larger than that of std::max_align_t.
    void* AllocateFromBlocks(size_t size, size_t alignment);

    /// Makes the latest allocation's room free again at once. Any other waits for `FreeAllocations`.
    void GiveBack(const void* memory, size_t size);

    /// Takes back everything. Unless `freeAll`, one block is kept that would have held it all, within reason, so that a
    /// steady frame never asks the heap.
    void FreeAllocations(bool freeAll);

    size_t GetBlockCount() const { return m_Blocks.size(); }

private:
    struct Block {
        std::unique_ptr<std::byte[]> memory;
        size_t size;
        size_t used = 0;
    };

    void AddTempBlock(size_t size);

    std::vector<Block> m_Blocks;
    size_t m_DefaultBlockSize;
};

/// The main thread's arena for memory that lasts until the end of the frame.
TempBlockArena& FrameTempBlocks();

/// Empties FrameTempBlocks.
void FreeFrameTempAllocations(bool freeAll);

/// An allocator over an arena; Deallocate does nothing.
class TemporaryAllocator final : public BaseAllocator {
public:
    explicit TemporaryAllocator(TempBlockArena& arena = FrameTempBlocks()) : m_Arena(arena) {}

    void* Allocate(size_t size) override { return m_Arena.AllocateFromBlocks(size, alignof(std::max_align_t)); }
    void Deallocate(void*) override {}

private:
    TempBlockArena& m_Arena;
};

}  // namespace vexil
