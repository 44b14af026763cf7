#pragma once

#include <cstring>

#include "engine/transfer/CacheBase.h"

namespace vexil {

/// Fills a cache from its start.
class BlockCacheWriter {
public:
    explicit BlockCacheWriter(WritableCache& cache);
    BlockCacheWriter(const BlockCacheWriter&) = delete;
    BlockCacheWriter& operator=(const BlockCacheWriter&) = delete;

    template <class T>
    void Write(const T& value) {
        if (sizeof(T) <= m_Free.size()) {
            std::memcpy(m_Free.data(), &value, sizeof(T));
            m_Free = m_Free.subspan(sizeof(T));
        } else {
            WriteBytes(&value, sizeof(T));
        }
    }

    void WriteBytes(const void* source, size_t count);

    /// Writes zeros up to the next multiple of 4 bytes.
    void Align();

    size_t GetPosition() const { return (m_Block + 1) * m_BlockSize - m_Free.size(); }

    /// Ends the cache's data at the current position. Nothing may be written afterwards.
    bool CompleteWriting();

private:
    WritableCache& m_Cache;
    size_t m_BlockSize;
    size_t m_Block = 0;
    std::span<uint8_t> m_Free;  ///< The unwritten rest of the locked block.
};

}  // namespace vexil
