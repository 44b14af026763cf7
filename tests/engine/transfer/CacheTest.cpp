/*
 * Checks the caches that hand out serialized data block by block, from a file, from a list of
 * memory blocks and from memory that a writer filled. One shared helper puts the same reads to
 * each kind through a BlockCacheReader and through DirectRead, with pieces that start and end
 * around block edges. The remaining tests are about the file cache alone: how many blocks it
 * stores, how many descriptors its instances hold open, and what it returns when the file cannot
 * be read.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <random>

#include "engine/transfer/BlockCacheReader.h"
#include "engine/transfer/BlockCacheWriter.h"
#include "engine/transfer/BlockMemoryCacher.h"
#include "engine/transfer/FileCacherRead.h"
#include "engine/transfer/MemoryCacher.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"

namespace vexil {
namespace {

constexpr size_t kFileBlockSize = 16384;

// The fixed seed gives the same bytes in each run. Zero is left out, so that bytes zeroed after a
// failed read cannot pass for data.
std::string RandomBytes(size_t count) {
    std::minstd_rand random(7);
    std::string bytes(count, '\0');
    for (char& byte : bytes) byte = static_cast<char>(1 + random() % 255);
    return bytes;
}

std::string ReadBytes(BlockCacheReader& reader, size_t count) {
    std::string bytes(count, '?');
    reader.ReadDirect(bytes.data(), count);
    return bytes;
}

/// Reads pieces of all sizes around the first block edges, and one byte too many.
void ExpectReadsMatch(CacheBase& cache, const std::string& data) {
    const size_t block = cache.GetCacheBlockSize();
    for (const size_t start : {size_t{0}, block - 100, block - 2, block}) {
        for (const size_t count : {size_t{4}, size_t{100}, block, 2 * block + 10}) {
            const CapturedLog log;
            // The limit lies 3 bytes past the piece, so the following read of 4 is one too long:
            // it gives zeros, leaves the position alone and is logged once.
            BlockCacheReader reader(cache, start, count + 3);
            ASSERT_EQ(ReadBytes(reader, count), data.substr(start, count)) << start << " + " << count;
            EXPECT_EQ(ReadBytes(reader, 4), std::string(4, '\0')) << "the next object's bytes stay hidden";
            EXPECT_EQ(reader.End(), start + count);
            EXPECT_EQ(log.Count("is corrupted!"), 1);
        }
    }
    std::string straddling(block + 2, '?');
    // Touches three blocks: the last byte of the first, the whole second and the first byte of the
    // third.
    cache.DirectRead(straddling.data(), block - 1, straddling.size());
    EXPECT_EQ(straddling, data.substr(block - 1, straddling.size()));
}

TEST(BlockCaches, EveryKindReadsTheSameAcrossBlockEdges) {
    // One byte short of four blocks, so that the last block is a partial one.
    const std::string data = RandomBytes(4 * MemoryCacherReadBlocks::kBlockSize - 1);
    const auto* bytes = reinterpret_cast<const uint8_t*>(data.data());

    const TemporaryFolder folder;
    FileCacherRead file(folder.Write("data", data), kFileBlockSize, 2);
    ExpectReadsMatch(file, data);

    std::vector<const uint8_t*> blocks;
    // The blocks point into data and are not copies, so data has to outlive the stream.
    for (size_t at = 0; at < data.size(); at += MemoryCacherReadBlocks::kBlockSize) blocks.push_back(bytes + at);
    MemoryCacherReadBlocks stream(blocks, data.size());
    ExpectReadsMatch(stream, data);

    BlockMemoryCacher memory(GetDefaultAllocator());
    BlockCacheWriter writer(memory);
    // The written part has to cover the furthest matching read, which ends at three of this
    // cache's blocks plus 10 bytes.
    writer.WriteBytes(bytes, 2000);
    ASSERT_TRUE(writer.CompleteWriting());
    ExpectReadsMatch(memory, data);
}

TEST(FileCacherRead, ExceedsItsStoreOnlyWhileBlocksAreLocked) {
    const TemporaryFolder folder;
    FileCacherRead cache(folder.Write("data", RandomBytes(40000)), kFileBlockSize, 2);
    const uint8_t* first = cache.LockCacheBlock(0).data();
    EXPECT_EQ(cache.LockCacheBlock(1).size(), 16384u);
    // The last block holds what is left of the file: 40000 - 2 * 16384 = 7232.
    EXPECT_EQ(cache.LockCacheBlock(2).size(), 7232u);
    EXPECT_EQ(cache.GetStoredBlockCount(), 3u);
    cache.UnlockCacheBlock(1);
    EXPECT_EQ(cache.GetStoredBlockCount(), 2u);
    EXPECT_EQ(cache.LockCacheBlock(0).data(), first);
}

TEST(FileCacherRead, SevenFilesShareFiveDescriptors) {
    const auto countDescriptors = [] {
        // The iterator's own descriptor is counted as well, but in each count, so it cancels out
        // in the differences.
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
    };
    const TemporaryFolder folder;
    const auto descriptorsBefore = countDescriptors();
    std::vector<std::unique_ptr<FileCacherRead>> caches;
    for (char name = 'a'; name < 'h'; ++name) {
        caches.push_back(std::make_unique<FileCacherRead>(folder.Write({name}, std::string(8, name)), 4, 2));
    }
    // Three rounds come back to files whose descriptor had to be given up for others in the
    // meantime.
    for (size_t turn = 0; turn < 3 * caches.size(); ++turn) {
        char byte = 0;
        caches[turn % caches.size()]->DirectRead(&byte, 5, 1);
        EXPECT_EQ(byte, static_cast<char>('a' + turn % caches.size()));
        EXPECT_LE(countDescriptors() - descriptorsBefore, 5);
    }
    caches.clear();
    EXPECT_EQ(countDescriptors(), descriptorsBefore);
}

TEST(FileCacherRead, ABlockThatCouldNotBeReadIsZeroedAndNotKept) {
    const TemporaryFolder folder;
    const CapturedLog log;
    FileCacherRead cache(folder.Write("data", "abcd"), kFileBlockSize, 2);
    // The file goes after the cache was made for it, so the failure comes with the first read of a
    // block.
    DeleteFileOrDirectory(folder / "data");
    std::string bytes = "????";
    ReadFileCache(cache, bytes.data(), 0, 4);
    EXPECT_EQ(bytes, std::string(4, '\0'));
    EXPECT_TRUE(log.Contains("Could not open file " + folder / "data" + " for read"));

    folder.Write("data", "abcd");
    // The same cache now delivers the data, which it could not do had it kept the zeroed block.
    ReadFileCache(cache, bytes.data(), 0, 4);
    EXPECT_EQ(bytes, "abcd");

    // Two of the four bytes lie past the end of the file; they are zeroed, and the failed check is
    // logged.
    cache.DirectRead(bytes.data(), 2, 4);
    EXPECT_EQ(bytes, std::string("cd\0\0", 4));
    EXPECT_TRUE(log.Contains("m_FileSize - position < size"));
}

}  // namespace
}  // namespace vexil
