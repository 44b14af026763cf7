/*
 * Reads a range of a cached file through at most one locked block at a time. `m_Cursor` runs
 * through that block, and large reads bypass it for whole blocks. The first access outside the
 * range is reported and ends reading for good: from then on the bounds check fails and
 * `ReadDirect` gives zeros.
 */
#include "engine/transfer/BlockCacheReader.h"

#include <algorithm>

#include "base/Log.h"

namespace vexil {

BlockCacheReader::BlockCacheReader(CacheBase& cache, size_t position, size_t size)
    : m_BlockPosition(position),
      m_Cache(cache),
      m_BlockSize(cache.GetCacheBlockSize()),
      m_RangeStart(position),
      m_RangeEnd(std::min(position + size, cache.GetFileLength())) {}

void BlockCacheReader::ReadDirect(void* destination, size_t count) {
    auto* output = static_cast<uint8_t*>(destination);
    // A locked block ends at the range's end at the latest, so what fits in it needs no check.
    // Anything longer is checked as a whole before the first byte is copied.
    if (count > GetBytesLeftInBlock() && !CheckAvailable(count)) {
        std::fill_n(output, count, uint8_t{0});
        return;
    }
    while (count > 0) {
        const size_t position = GetPosition();
        size_t length = 0;
        // With blocks of 100, reading 330 bytes from position 50 copies 50, reads 200 directly and
        // copies the last 80.
        if (position % m_BlockSize == 0 && count >= m_BlockSize) {
            length = count - count % m_BlockSize;
            m_Cache.DirectRead(output, position, length);
        } else {
            // Both pointers are null while no block is locked, so this covers that case and a
            // used-up block.
            if (m_Cursor == m_BlockEnd) LockBlockAtPosition();
            length = std::min(count, GetBytesLeftInBlock());
            std::copy_n(m_Cursor, length, output);
        }
        Skip(length);
        output += length;
        count -= length;
    }
}

// Locks nothing itself; the next read does. The end of the range is a valid position.
void BlockCacheReader::Seek(size_t position) {
    if (CheckBounds(position, 0)) {
        UnlockBlock();
        m_BlockPosition = position;
    }
}

size_t BlockCacheReader::End() {
    CheckAvailable(0);
    UnlockBlock();
    return GetPosition();
}

bool BlockCacheReader::CheckBounds(size_t position, size_t count) {
    if (m_OutOfBounds) return false;
    if (position >= m_RangeStart && position <= m_RangeEnd && count <= m_RangeEnd - position) return true;
    m_OutOfBounds = true;
    // With no block locked, later reads cannot pass on leftover bytes and must come back to the
    // failed check.
    UnlockBlock();
    DebugLog("The file '" + m_Cache.GetPathName() +
                 "' is corrupted! Remove it and launch vexil again!\n[Position out of bounds!]",
             kLogFatalError);
    return false;
}

void BlockCacheReader::LockBlockAtPosition() {
    UnlockBlock();
    // Position 250 in blocks of 100 locks block 2, which starts at 200, and puts the cursor 50
    // bytes in.
    const size_t position = GetPosition();
    m_LockedBlock = position / m_BlockSize;
    m_BlockPosition = *m_LockedBlock * m_BlockSize;

    const std::span<const uint8_t> bytes = m_Cache.LockCacheBlock(*m_LockedBlock);
    m_BlockBegin = bytes.data();
    m_BlockEnd = m_BlockBegin + std::min(bytes.size(), m_RangeEnd - m_BlockPosition);
    m_Cursor = m_BlockBegin + (position - m_BlockPosition);
}

void BlockCacheReader::UnlockBlock() {
    if (m_LockedBlock) {
        // While a block is locked this field holds its start, otherwise the reading position,
        // which must be taken before the pointers are cleared.
        m_BlockPosition = GetPosition();
        m_Cursor = m_BlockBegin = m_BlockEnd = nullptr;
        m_Cache.UnlockCacheBlock(*m_LockedBlock);
        m_LockedBlock.reset();
    }
}

}  // namespace vexil
