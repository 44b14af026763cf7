/*
 * Checks MemoryPool, which hands out blocks of one size and reuses freed ones, and TempBlockArena,
 * which carves aligned pieces out of larger blocks and frees them together. Comparing addresses
 * shows when memory is reused.
 */
#include <gtest/gtest.h>

#include <set>

#include "base/memory/MemoryPool.h"
#include "base/memory/TemporaryAllocator.h"
#include "tests/base/CapturedLog.h"

namespace vexil {
namespace {

TEST(MemoryPool, HandsOutDistinctBlocksAndReusesTheLastFreed) {
    MemoryPool pool(2, 64);
    // The requested 2 bytes are raised to the size of a pointer.
    EXPECT_EQ(pool.GetBlockSize(), sizeof(void*));

    std::set<void*> blocks;
    for (int i = 0; i < 100; ++i) blocks.insert(pool.AllocateBlock());
    EXPECT_EQ(blocks.size(), 100u);

    pool.Deallocate(*blocks.rbegin());
    pool.Deallocate(*blocks.begin());
    pool.Deallocate(nullptr);
    // Freeing null changes nothing, so the block freed just before it comes back first.
    EXPECT_EQ(pool.Allocate(0), *blocks.begin());

    pool.DeallocateAll();
    blocks = {pool.AllocateBlock(), pool.AllocateBlock()};
    EXPECT_EQ(blocks.size(), 2u);

    CapturedLog log;
    EXPECT_EQ(pool.Allocate(pool.GetBlockSize() + 1), nullptr);
    EXPECT_TRUE(log.Contains("requested larger amount than block size!"));
}

TEST(TempBlockArena, AlignsGrowsAndKeepsOneBlockThatHoldsAWholeFrame) {
    TempBlockArena arena(1024);
    auto* first = static_cast<char*>(arena.AllocateFromBlocks(1, 4));
    // The first piece ends at offset 1, and alignment to 4 moves the next to offset 4.
    EXPECT_EQ(arena.AllocateFromBlocks(4, 4), first + 4);

    // The large request fills its own block exactly, and the first block is never revisited.
    arena.AllocateFromBlocks(200000, 4);
    arena.AllocateFromBlocks(1, 1);
    EXPECT_EQ(arena.GetBlockCount(), 3u);

    arena.FreeAllocations(false);
    EXPECT_EQ(arena.GetBlockCount(), 1u);
    void* latest = arena.AllocateFromBlocks(200000, 8);
    // Giving back the latest piece rewinds the arena, so an equal request gets the same address.
    arena.GiveBack(latest, 200000);
    EXPECT_EQ(arena.AllocateFromBlocks(200000, 8), latest);
    EXPECT_EQ(arena.GetBlockCount(), 1u);
    arena.FreeAllocations(true);
    EXPECT_EQ(arena.GetBlockCount(), 0u);
}

}  // namespace
}  // namespace vexil
