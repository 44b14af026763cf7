/*
 * Gives caches a default direct read, which copies block by block between lock and unlock, and
 * cuts a block's length to the end of the data.
 */
#include "engine/transfer/CacheBase.h"

#include <algorithm>

namespace vexil {

void CacheBase::DirectRead(void* destination, size_t position, size_t count) {
    ReadFileCache(*this, destination, position, count);
}

size_t CacheBase::GetBlockLength(size_t block) const {
    // Clamping the start keeps the subtraction from wrapping for a block past the end: with 600
    // bytes in blocks of 256, block 2 has 88 bytes and block 3 has none.
    const size_t start = std::min(block * GetCacheBlockSize(), GetFileLength());
    return std::min(GetCacheBlockSize(), GetFileLength() - start);
}

void ReadFileCache(CacheBase& cache, void* destination, size_t position, size_t count) {
    const size_t blockSize = cache.GetCacheBlockSize();
    auto* output = static_cast<uint8_t*>(destination);
    while (count > 0) {
        const size_t block = position / blockSize;
        const size_t offset = position % blockSize;
        const size_t length = std::min(count, blockSize - offset);
        output = std::copy_n(cache.LockCacheBlock(block).data() + offset, length, output);
        cache.UnlockCacheBlock(block);
        position += length;
        count -= length;
    }
}

}  // namespace vexil
