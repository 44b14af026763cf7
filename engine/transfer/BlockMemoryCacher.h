#pragma once

#include <vector>

#include "base/memory/Allocator.h"
#include "engine/transfer/CacheBase.h"

namespace vexil {

/// A cache of separate blocks from an allocator of the caller's choice. It keeps its blocks from one writing to the
/// next, so copying many objects through it allocates only for the largest.
class BlockMemoryCacher final : public WritableCache {
public:
    static constexpr size_t kBlockSize = 256;

    explicit BlockMemoryCacher(BaseAllocator& allocator) : m_Allocator(allocator), m_Blocks(allocator) {}
    ~BlockMemoryCacher() override;

    std::span<const uint8_t> LockCacheBlock(size_t block) override { return {m_Blocks[block], GetBlockLength(block)}; }
    std::span<uint8_t> LockCacheBlockForWrite(size_t block) override;
    bool CompletedWriting(size_t length) override;
    size_t GetFileLength() const override { return m_Length; }
    size_t GetCacheBlockSize() const override { return kBlockSize; }
    std::string GetPathName() const override { return "MemoryStream"; }

private:
    BaseAllocator& m_Allocator;
    std::vector<uint8_t*, ContainerAllocator<uint8_t*>> m_Blocks;
    size_t m_Length = 0;
};

}  // namespace vexil
