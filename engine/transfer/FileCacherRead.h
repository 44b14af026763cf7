#pragma once

#include <vector>

#include "base/File.h"
#include "engine/transfer/CacheBase.h"

namespace vexil {

/// A cache over a file on disk that keeps its most recently used blocks.
///
/// All such caches share a pool of at most five open files, and the pool has no lock: use them from one thread at
/// a time. Bytes that cannot be read are reported and come back as zeros.
class FileCacherRead final : public CacheBase {
public:
    static constexpr size_t kMaxOpenFiles = 5;

    /// More than `maxBlocks` blocks are kept only while more than that are locked.
    FileCacherRead(const std::string& path, size_t blockSize, size_t maxBlocks);
    ~FileCacherRead() override;

    std::span<const uint8_t> LockCacheBlock(size_t block) override;
    void UnlockCacheBlock(size_t block) override;
    void DirectRead(void* destination, size_t position, size_t count) override;
    size_t GetFileLength() const override { return m_FileSize; }
    size_t GetCacheBlockSize() const override { return m_BlockSize; }
    std::string GetPathName() const override { return m_Path; }

    size_t GetStoredBlockCount() const { return m_Blocks.size(); }

private:
    struct CacheBlock {
        size_t index = 0;
        std::vector<uint8_t> data;
        bool isComplete = false;  ///< False after a failed read: the block is dropped when it is unlocked.
        int lockCount = 0;
        uint64_t lastUse = 0;
    };

    std::vector<CacheBlock>::iterator FindBlock(size_t index);
    void EvictBlock();
    bool ReadFromDisk(void* destination, size_t position, size_t count);

    std::string m_Path;
    size_t m_FileSize;
    size_t m_BlockSize;
    size_t m_MaxBlocks;
    uint64_t m_UseCounter = 0;
    std::vector<CacheBlock> m_Blocks;
    File m_File;
};

}  // namespace vexil
