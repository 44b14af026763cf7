/*
 * Serves blocks as views straight into memory owned by others, either one growing byte array or a
 * list of separate read-only blocks.
 */
#include "engine/transfer/MemoryCacher.h"

#include <algorithm>

namespace vexil {

std::span<const uint8_t> MemoryCacher::LockCacheBlock(size_t block) {
    return {m_Bytes.data() + block * kBlockSize, GetBlockLength(block)};
}

std::span<uint8_t> MemoryCacher::LockCacheBlockForWrite(size_t block) {
    // Growing may move the array, which ends earlier spans. The maximum keeps locking an early
    // block from cutting off later ones.
    m_Bytes.resize(std::max(m_Bytes.size(), (block + 1) * kBlockSize));
    return {m_Bytes.data() + block * kBlockSize, kBlockSize};
}

bool MemoryCacher::CompletedWriting(size_t length) {
    m_Bytes.resize(length);
    return true;
}

// Capping the length keeps GetBlockLength from counting bytes in blocks that were not given.
MemoryCacherReadBlocks::MemoryCacherReadBlocks(std::span<const uint8_t* const> blocks, size_t totalLength,
                                               std::string name)
    : m_Blocks(blocks.begin(), blocks.end()),
      m_Length(std::min(totalLength, blocks.size() * kBlockSize)),
      m_Name(std::move(name)) {}

std::span<const uint8_t> MemoryCacherReadBlocks::LockCacheBlock(size_t block) {
    return {m_Blocks[block], GetBlockLength(block)};
}

}  // namespace vexil
