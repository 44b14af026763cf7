/*
 * Adds blocks on demand and frees them only on destruction; finishing a write sets the length and
 * leaves the blocks beyond it for the next writing.
 */
#include "engine/transfer/BlockMemoryCacher.h"

namespace vexil {

BlockMemoryCacher::~BlockMemoryCacher() {
    for (uint8_t* block : m_Blocks) m_Allocator.Deallocate(block);
}

std::span<uint8_t> BlockMemoryCacher::LockCacheBlockForWrite(size_t block) {
    while (m_Blocks.size() <= block) m_Blocks.push_back(static_cast<uint8_t*>(m_Allocator.Allocate(kBlockSize)));
    return {m_Blocks[block], kBlockSize};
}

bool BlockMemoryCacher::CompletedWriting(size_t length) {
    m_Length = length;
    return length <= m_Blocks.size() * kBlockSize;
}

}  // namespace vexil
