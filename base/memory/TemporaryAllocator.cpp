/*
 * Serves short-lived memory by moving an offset through the last block of a list, adding a block
 * when that one has no room. Earlier blocks are not revisited; FreeAllocations empties the list or
 * merges it into a single block, which ends the life of what was handed out before.
 */
#include "base/memory/TemporaryAllocator.h"

#include <algorithm>

namespace vexil {

void* TempBlockArena::AllocateFromBlocks(size_t size, size_t alignment) {
    if (m_Blocks.empty()) AddTempBlock(size);

    // Rounds up to the alignment: with 13 bytes used and an alignment of 8, (13 + 7) & ~7 gives
    // 16.
    size_t offset = (m_Blocks.back().used + alignment - 1) & ~(alignment - 1);
    if (offset + size > m_Blocks.back().size) {
        AddTempBlock(size);
        offset = 0;
    }
    Block& block = m_Blocks.back();
    block.used = offset + size;
    return block.memory.get() + offset;
}

void TempBlockArena::GiveBack(const void* memory, size_t size) {
    if (m_Blocks.empty()) return;
    Block& block = m_Blocks.back();
    // Only memory that ends exactly at the bump offset matches. Alignment padding in front of it
    // stays used.
    if (size <= block.used && memory == block.memory.get() + block.used - size) block.used -= size;
}

void TempBlockArena::FreeAllocations(bool freeAll) {
    constexpr size_t kLargestKeptBlock = 8 << 20;
    if (freeAll) m_Blocks.clear();
    // Blocks of 128, 128 and 300 KB become one of 556 KB; a total above 8 MB is capped there.
    if (m_Blocks.size() > 1 || (!m_Blocks.empty() && m_Blocks.front().size > kLargestKeptBlock)) {
        size_t total = 0;
        for (const Block& block : m_Blocks) total += block.size;
        m_Blocks.clear();
        AddTempBlock(std::min(total, kLargestKeptBlock));
    }
    if (!m_Blocks.empty()) m_Blocks.front().used = 0;
}

void TempBlockArena::AddTempBlock(size_t size) {
    size = std::max(size, m_DefaultBlockSize);
    m_Blocks.push_back({std::make_unique_for_overwrite<std::byte[]>(size), size});
}

TempBlockArena& FrameTempBlocks() {
    constexpr size_t kBlockSize = 128 * 1024;
    static TempBlockArena arena(kBlockSize);
    return arena;
}

void FreeFrameTempAllocations(bool freeAll) {
    FrameTempBlocks().FreeAllocations(freeAll);
}

}  // namespace vexil
