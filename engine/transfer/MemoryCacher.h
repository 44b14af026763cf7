#pragma once

#include <vector>

#include "engine/transfer/CacheBase.h"

namespace vexil {

/// A cache over the caller's byte array, which grows as it is written.
class MemoryCacher final : public WritableCache {
public:
    static constexpr size_t kBlockSize = 256;

    explicit MemoryCacher(std::vector<uint8_t>& bytes) : m_Bytes(bytes) {}

    std::span<const uint8_t> LockCacheBlock(size_t block) override;
    std::span<uint8_t> LockCacheBlockForWrite(size_t block) override;
    bool CompletedWriting(size_t length) override;
    size_t GetFileLength() const override { return m_Bytes.size(); }
    size_t GetCacheBlockSize() const override { return kBlockSize; }
    std::string GetPathName() const override { return "MemoryStream"; }

private:
    std::vector<uint8_t>& m_Bytes;
};

/// A read-only cache over blocks that someone else owns, such as those of a downloaded web stream.
class MemoryCacherReadBlocks final : public CacheBase {
public:
    static constexpr size_t kBlockSize = 102400;

    /// `blocks` holds `totalLength` bytes, `kBlockSize` to a block; the bytes must outlive the cache.
    MemoryCacherReadBlocks(std::span<const uint8_t* const> blocks, size_t totalLength, std::string name = "none");

    std::span<const uint8_t> LockCacheBlock(size_t block) override;
    size_t GetFileLength() const override { return m_Length; }
    size_t GetCacheBlockSize() const override { return kBlockSize; }
    std::string GetPathName() const override { return m_Name; }

private:
    std::vector<const uint8_t*> m_Blocks;
    size_t m_Length;
    std::string m_Name;
};

}  // namespace vexil
