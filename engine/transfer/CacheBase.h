#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

namespace vexil {

/// Bytes cut into blocks of one size, which a stream locks one at a time. Not thread-safe.
class CacheBase {
public:
    CacheBase() = default;
    CacheBase(const CacheBase&) = delete;
    CacheBase& operator=(const CacheBase&) = delete;
    virtual ~CacheBase() = default;

    /// The bytes of a block that starts inside the data, valid until it is unlocked. The last block may be short.
    virtual std::span<const uint8_t> LockCacheBlock(size_t block) = 0;
    virtual void UnlockCacheBlock(size_t /*block*/) {}

    /// Copies bytes without filling the block store.
    virtual void DirectRead(void* destination, size_t position, size_t count);

    virtual size_t GetFileLength() const = 0;
    virtual size_t GetCacheBlockSize() const = 0;
    virtual std::string GetPathName() const = 0;

protected:
    /// How many bytes of the data lie in `block`.
    size_t GetBlockLength(size_t block) const;
};

/// A cache that can also be filled.
class WritableCache : public CacheBase {
public:
    /// A whole block to write into; the data grows as needed.
    virtual std::span<uint8_t> LockCacheBlockForWrite(size_t block) = 0;

    /// Ends the data at `length` bytes.
    virtual bool CompletedWriting(size_t length) = 0;
};

/// Copies a range that lies inside the data by locking each of its blocks in turn.
void ReadFileCache(CacheBase& cache, void* destination, size_t position, size_t count);

}  // namespace vexil
