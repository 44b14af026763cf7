#pragma once

#include <cstring>
#include <optional>

#include "engine/transfer/CacheBase.h"
#include "engine/transfer/TransferFlags.h"

namespace vexil {

/// Reads one range of a cache. A read that leaves the range reports the file as corrupted, once, and yields zeros.
class BlockCacheReader {
public:
    /// Starts at `position` and may read `size` bytes.
    BlockCacheReader(CacheBase& cache, size_t position, size_t size);
    BlockCacheReader(const BlockCacheReader&) = delete;
    BlockCacheReader& operator=(const BlockCacheReader&) = delete;
    ~BlockCacheReader() { UnlockBlock(); }

    template <class T>
    void Read(T& value) {
        if (sizeof(T) <= GetBytesLeftInBlock()) {
            std::memcpy(&value, m_Cursor, sizeof(T));
            m_Cursor += sizeof(T);
        } else {
            ReadDirect(&value, sizeof(T));
        }
    }

    /// Reads any number of bytes; whole blocks bypass the cache's block store.
    void ReadDirect(void* destination, size_t count);

    void Skip(size_t count) {
        if (count <= GetBytesLeftInBlock()) {
            m_Cursor += count;
        } else {
            Seek(GetPosition() + count);
        }
    }

    void Seek(size_t position);
    void Align() { Skip(GetPaddingAt(GetPosition() - m_FileStart)); }
    /// For a file that lies inside another, at any offset: alignment counts from its start.
    void SetFileStart(size_t position) { m_FileStart = position; }

    /// Whether `count` more bytes lie in the range; if not, the file is reported as corrupted.
    bool CheckAvailable(size_t count) { return CheckBounds(GetPosition(), count); }

    /// Releases the cache and answers the position reached.
    size_t End();

    /// In bytes from the start of the cache.
    size_t GetPosition() const { return m_BlockPosition + static_cast<size_t>(m_Cursor - m_BlockBegin); }
    bool IsOutOfBounds() const { return m_OutOfBounds; }
    const CacheBase& GetCache() const { return m_Cache; }

private:
    size_t GetBytesLeftInBlock() const { return static_cast<size_t>(m_BlockEnd - m_Cursor); }
    bool CheckBounds(size_t position, size_t count);
    void LockBlockAtPosition();
    void UnlockBlock();

    const uint8_t* m_Cursor = nullptr;
    const uint8_t* m_BlockBegin = nullptr;
    const uint8_t* m_BlockEnd = nullptr;  ///< Never beyond the range, so the fast paths need no other test.
    size_t m_BlockPosition;               ///< Position of `m_BlockBegin`; with no block locked, the position itself.
    std::optional<size_t> m_LockedBlock;
    CacheBase& m_Cache;
    size_t m_BlockSize;
    size_t m_FileStart = 0;
    size_t m_RangeStart;
    size_t m_RangeEnd;
    bool m_OutOfBounds = false;
};

}  // namespace vexil
