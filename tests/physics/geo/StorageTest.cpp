/*
 * Covers the storage helpers: an index sorter that remembers its last order, chunk headers and
 * index lists in either byte order, and a byte array that also takes single bits and files. Sorter
 * and array both carry state from call to call, so the order of calls matters: each sort starts
 * from the previous ranks, and reading a stream uses it up.
 */
#include <gmock/gmock.h>

#include <cstdio>
#include <numeric>

#include "physics/geo/BlockArray.h"
#include "physics/geo/Chunk.h"
#include "physics/geo/RadixSorter.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

std::vector<int> bytesOf(const GeoBlockArray& array) {
    std::vector<int> values;
    for (const std::byte byte : array.GetBytes()) values.push_back(std::to_integer<int>(byte));
    return values;
}

TEST(RadixSorter, SortsStablyFromThePreviousOrder) {
    RandomGeometry random;
    // Carried from one check to the next, just as the sorter keeps its ranks. Among equal keys the
    // previous order decides, so starting afresh each time would give other ranks.
    std::vector<uint32_t> expected(2000);
    std::iota(expected.begin(), expected.end(), 0);
    std::vector<uint32_t> unsignedKeys;
    std::vector<int32_t> signedKeys;
    std::vector<float> floatKeys;
    for (size_t i = 0; i < expected.size(); ++i) {
        // The mask leaves the second-lowest byte zero in every key, so that digit cannot change
        // the order.
        unsignedKeys.push_back(random.below(UINT32_MAX) & 0xF0F000FF);
        // Only 600 values for 2000 entries guarantee equal keys, without which stability would go
        // untested.
        signedKeys.push_back(static_cast<int32_t>(random.below(600)) - 300);
        floatKeys.push_back(std::floor(random.between(-50, 50)) * 0.37f);
    }

    const auto check = [&](std::span<const uint32_t> ranks, const auto& keys) {
        std::ranges::stable_sort(expected, {}, [&](uint32_t index) { return keys[index]; });
        EXPECT_THAT(expected, ElementsAreArray(ranks));
    };
    GeoRadixSorter sorter;
    check(sorter.Sort(unsignedKeys), unsignedKeys);
    check(sorter.Sort(signedKeys), signedKeys);
    check(sorter.SortFloats(floatKeys), floatKeys);
    // None of the first three key sets was already in order; sorting the same floats again is, and
    // counts as a hit as well as a sort.
    EXPECT_EQ(sorter.GetCoherenceHits(), 0u);
    check(sorter.SortFloats(floatKeys), floatKeys);
    EXPECT_EQ(sorter.GetCoherenceHits(), 1u);
    EXPECT_EQ(sorter.GetSortCount(), 4u);

    const auto ranks = sorter.SortFloats(std::array{3.0f, -2.0f, 0.5f, -0.25f});
    // Ranks are indices into the input, smallest value first: -2 sits at 1, -0.25 at 3, 0.5 at 2
    // and 3 at 0. Fewer keys than before must also work.
    EXPECT_THAT(std::vector(ranks.begin(), ranks.end()), ElementsAre(1, 3, 2, 0));
}

TEST(Chunk, HeaderHasItsExactBytesInBothOrders) {
    GeoBlockArray little;
    GeoBlockArray big;
    ChunkWriter(little, std::endian::little).WriteInnerHeader("ABCD", 5);
    ChunkWriter(big, std::endian::big).WriteInnerHeader("ABCD", 5);
    // The fourth byte records the byte order, 1 for little and 0 for big. Only the closing number
    // is swapped; the tag's letters keep their order.
    EXPECT_THAT(bytesOf(little), ElementsAre(0x49, 0x43, 0x45, 1, 0x41, 0x42, 0x43, 0x44, 5, 0, 0, 0));
    EXPECT_THAT(bytesOf(big), ElementsAre(0x49, 0x43, 0x45, 0, 0x41, 0x42, 0x43, 0x44, 0, 0, 0, 5));

    // The reader is not told the byte order and has to take it from the header.
    EXPECT_EQ(ChunkReader(big).ReadInnerHeader("ABCD"), 5u);
    // The read position belongs to the array, so a new reader carries on where the last one
    // stopped.
    EXPECT_FALSE(ChunkReader(big).ReadInnerHeader("ABCD")) << "the stream has ended";
    EXPECT_FALSE(ChunkReader(little).ReadInnerHeader("ABCE"));
}

TEST(Chunk, IndicesTakeTheNarrowestWidth) {
    for (const auto& [largest, width] : {std::pair{255u, 1u}, {256, 2}, {65535, 2}, {65536, 4}}) {
        const std::array<uint32_t, 3> indices{7, largest, 0};
        GeoBlockArray stream;
        ChunkWriter writer(stream, std::endian::big);
        writer.WriteChunkTag("TAG");
        writer.WriteIndicesCompact<uint32_t>(indices);
        // Eight bytes come before the indices, so the total is 11 for 255, 14 for 256 and 20 for
        // 65536.
        EXPECT_EQ(stream.GetBytes().size(), 8 + 3 * width);

        std::array<uint32_t, 3> loaded;
        ChunkReader reader(stream);
        ASSERT_TRUE(reader.ReadChunkTag("TAG"));
        // Neither width nor byte order is passed in; the reader must recover both from the stream.
        reader.ReadIndicesCompact<uint32_t>(loaded);
        EXPECT_EQ(loaded, indices);
    }
}

TEST(BlockArray, PadsBitsToAByteAndSurvivesAFile) {
    GeoBlockArray array;
    for (const bool bit : {true, false, true}) array.PushBit(bit);
    // Whole bytes cannot start in the middle of one, so the bits 101 are first filled up with
    // zeros to 0xA0, highest bit first. The last single bit becomes 0x80 in the same way.
    array.StoreBuffer(std::array{std::byte{7}});
    array.PushBit(true);

    // The process id keeps test runs that share a temporary directory apart.
    const std::string path = testing::TempDir() + "block-array-" + std::to_string(getpid());
    GeoBlockArray loaded;
    EXPECT_TRUE(array.Export(path.c_str()));
    EXPECT_TRUE(loaded.Import(path.c_str()));
    std::remove(path.c_str());
    // A failed import must leave the earlier contents alone, as the comparison below shows.
    EXPECT_FALSE(loaded.Import(path.c_str()));
    EXPECT_THAT(bytesOf(loaded), ElementsAre(0xA0, 7, 0x80));
}

}  // namespace
}  // namespace ph::test
