/*
 * Streams bytes into a writable cache through one locked block at a time. The constructor locks
 * block 0, WriteBytes moves on as blocks fill, and CompleteWriting unlocks the last block before
 * it passes on the final length.
 */
#include "engine/transfer/BlockCacheWriter.h"

#include <algorithm>

#include "engine/transfer/TransferFlags.h"

namespace vexil {

BlockCacheWriter::BlockCacheWriter(WritableCache& cache)
    : m_Cache(cache), m_BlockSize(cache.GetCacheBlockSize()), m_Free(cache.LockCacheBlockForWrite(0)) {}

void BlockCacheWriter::WriteBytes(const void* source, size_t count) {
    const auto* input = static_cast<const uint8_t*>(source);
    while (count > 0) {
        // The next block is locked only once more bytes come, so data ending on a block boundary
        // adds no empty block.
        if (m_Free.empty()) {
            m_Cache.UnlockCacheBlock(m_Block);
            m_Free = m_Cache.LockCacheBlockForWrite(++m_Block);
        }
        const size_t length = std::min(count, m_Free.size());
        std::copy_n(input, length, m_Free.data());
        m_Free = m_Free.subspan(length);
        input += length;
        count -= length;
    }
}

void BlockCacheWriter::Align() {
    constexpr uint8_t kZeros[kStreamAlignment] = {};
    WriteBytes(kZeros, GetPaddingAt(GetPosition()));
}

bool BlockCacheWriter::CompleteWriting() {
    m_Cache.UnlockCacheBlock(m_Block);
    return m_Cache.CompletedWriting(GetPosition());
}

}  // namespace vexil
