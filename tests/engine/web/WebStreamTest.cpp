/*
 * Packages are built in memory, whole or damaged, and fed to the code that reads them. Some tests
 * drive a single stage: the header parser with growing prefixes, the block queue, or the
 * decompressor. The others go through the whole stream, mostly by way of `Unpack`, which hands
 * over all bytes as final and waits until the stream is done before its error and levels are
 * looked at.
 */
#include <random>

#include "engine/web/CompressedFileStreamMemory.h"
#include "engine/web/WebStreamErrors.h"
#include "tests/engine/web/WebFixture.h"

namespace vexil {
namespace {

using WebStreamTest = WebFixture;
using enum WebStreamHeader::ParseResult;

// Noise hardly shrinks while half a million equal bytes nearly vanish, so the noise makes up most
// of the packed form. A cut 2000 bytes into the packed body therefore falls within the first
// level.
TestPackage MakeTwoLevels() {
    return TestPackage()
        .AddFile("b", TestPackage::MakeNoise(3000))
        .EndLevel()
        .AddFile("a", TestPackage::Bytes(500000, 7))
        .EndLevel();
}

TEST_F(WebStreamTest, AHeaderIsToldFromOtherBytesAsEarlyAsCanBe) {
    TestPackage package = MakeTwoLevels();
    const Bytes bytes = package.Pack();
    WebStreamHeader header;
    // One header object parses every prefix, so an incomplete attempt must leave it fit for the
    // next. No bytes at all count as incomplete, not as invalid.
    for (size_t size = 0; size < TestPackage::kHeaderSize; ++size) {
        ASSERT_EQ(header.Parse(std::span(bytes).first(size)), kIncomplete) << size;
    }
    ASSERT_EQ(header.Parse(std::span(bytes).first(TestPackage::kHeaderSize)), kParsed);
    EXPECT_EQ(header.engineVersion, "test");
    ASSERT_EQ(header.levels.size(), 2u);
    EXPECT_EQ(header.levels[1].decompressedEnd, package.GetBody().size());

    EXPECT_EQ(header.Parse(Bytes{'V', 'e', 'r'}), kInvalid);
    package.levelsNeeded = 3;
    EXPECT_EQ(header.Parse(package.Pack()), kInvalid);

    // Thirteen genuine bytes followed by nothing but 'a' never complete a header. One byte short
    // of kBlockSize the parser still waits, and at kBlockSize it gives up, so the wait has a
    // bound.
    Bytes endless(bytes.begin(), bytes.begin() + 13);
    endless.resize(BlockQueue::kBlockSize - 1, 'a');
    EXPECT_EQ(header.Parse(endless), kIncomplete);
    endless.push_back('a');
    EXPECT_EQ(header.Parse(endless), kInvalid);
}

TEST_F(WebStreamTest, ASmallPackageCannotFillTheMemory) {
    // Zeros pack 7000 to 1, and the header may announce any size.
    const Bytes package = TestPackage().AddFile("zeros", Bytes(48 << 20)).EndLevel().Pack();
    // 48 MiB are 50331648 bytes, so a package below 50000 bytes unpacks to over a thousand times
    // its size.
    EXPECT_LT(package.size(), 50000u);
    EXPECT_STREQ(Unpack(package)->GetError(), web_errors::kTooLarge);

    // Pictures of pages, grids and other plain drawings pack a thousand to one.
    const Bytes drawings = TestPackage()
                               .AddFile("lines", TestPackage::MakeNoise(50000))
                               .AddFile("paper", Bytes(48 << 20))
                               .EndLevel()
                               .Pack();
    // The body is as large as before, but the noise adds about 50000 packed bytes, which brings
    // the ratio below a thousand to one.
    EXPECT_TRUE(Unpack(drawings)->IsComplete());

    Bytes announced = MakeTwoLevels().Pack();
    announced.at(TestPackage::kHeaderSize + 8) = 0xFF;  // The highest byte of the body's size.
    EXPECT_STREQ(Unpack(announced)->GetError(), web_errors::kTooLarge);
}

TEST_F(WebStreamTest, BytesCrossToTheThreadInWholeBlocks) {
    BlockQueue queue;
    // The final flag releases the short rest: 300000 = 2 * 131072 + 37856. After it, `Take`
    // answers empty.
    queue.Append(Bytes(300000), true);
    for (const size_t size : {131072, 131072, 37856}) EXPECT_EQ(queue.Take().value().size(), size);
    EXPECT_FALSE(queue.Take());
}

TEST_F(WebStreamTest, ABodyFedInOddPiecesComesOutWhole) {
    const TestPackage package = MakeTwoLevels();
    Bytes packed = package.Pack();
    packed.resize(packed.size() + 100, 0xAB);  // What follows the body is ignored.

    CompressedFileStreamMemory memory;
    for (std::span rest = std::span(packed).subspan(TestPackage::kHeaderSize); !rest.empty();) {
        const size_t count = std::min<size_t>(rest.size(), 37);
        memory.Feed(rest.first(count));
        rest = rest.subspan(count);
    }
    memory.Finish();
    ASSERT_STREQ(memory.GetError(), nullptr);

    // "a" was added last, so its end is also the end of the body. Blocks are counted from the
    // start of the body: byte 250000 is byte 45200 of block 2.
    const PackageFile last = memory.ParseDirectory().value().at("a");
    Bytes body;
    for (size_t i = 0; i < last.end; ++i) body.push_back(memory.GetBlocks(last)[i / 102400][i % 102400]);
    EXPECT_EQ(body, package.GetBody());
}

TEST_F(WebStreamTest, EachKindOfDamageHasItsError) {
    const TestPackage package = MakeTwoLevels();
    constexpr size_t kBody = TestPackage::kHeaderSize;
    const auto changed = [](Bytes bytes, size_t at, uint8_t value) { return bytes.at(at) = value, bytes; };
    const auto cut = [](Bytes bytes, size_t size) { return bytes.resize(size), bytes; };
    // The first six cases harm the packed bytes. The last three harm the body before it is packed,
    // so it decompresses well and only the checks on levels and directory can notice.
    const std::pair<Bytes, const char*> cases[] = {
        {changed(package.Pack(), 0, 'X'), web_errors::kBadHeader},
        {cut(package.Pack(), kBody + 12), web_errors::kBadProperties},
        {changed(package.Pack(), kBody, 255), web_errors::kBadProperties},
        {changed(package.Pack(), kBody + 13, 255), web_errors::kBadBody},
        {cut(package.Pack(), kBody + 2000), web_errors::kBadLength},
        {{}, web_errors::kBadLength},
        {package.Pack(cut(package.GetBody(), 4000)), web_errors::kBadLength},  // The second level lies past the end.
        {package.Pack(changed(package.GetBody(), 0, 1)), web_errors::kBadDirectory},     // The count of files.
        {package.Pack(changed(package.GetBody(), 10, 255)), web_errors::kBadDirectory},  // The size of the first.
    };
    for (const auto& [bytes, error] : cases) {
        const std::shared_ptr stream = Unpack(bytes);
        EXPECT_STREQ(stream->GetError(), error);
        EXPECT_EQ(stream->GetLevelsAvailable(), 0u) << error;
    }
}

TEST_F(WebStreamTest, AMutatedPackageEndsCompleteOrWithAnError) {
    GetCachingManager().currentCache = std::make_shared<Cache>("Shared", 1 << 20, 1000);
    const TestPackage package =
        TestPackage().AddFile("a", Bytes(40, 1)).EndLevel().AddFile("b", Bytes(40, 2)).EndLevel();
    std::mt19937 random(3);
    for (int round = 0; round < 200; ++round) {
        // Flips a single bit. Over four rounds the flip falls in the body and in the packed bytes,
        // each with and without a cache key, and the fixed seed makes a failing round repeatable.
        const auto mutate = [&](Bytes bytes) { return bytes[random() % bytes.size()] ^= 1 << random() % 8, bytes; };
        const Bytes bytes = round % 2 ? mutate(package.Pack()) : package.Pack(mutate(package.GetBody()));
        const std::shared_ptr stream = Unpack(bytes, round % 4 < 2 ? std::optional(DownloadKey{"pack"}) : std::nullopt);
        // Exactly one of the two must hold. A flip inside a file's contents may well pass as
        // complete.
        EXPECT_NE(stream->IsComplete(), stream->GetError() != nullptr) << round;
    }
}

TEST_F(WebStreamTest, AStreamThatIsAbortedOrDroppedDoesNotWaitForMore) {
    const Bytes package = MakeTwoLevels().Pack();
    // The stream is dropped at the end of this statement, though its data was not marked as final.
    // A destructor that waited for the rest would hang here.
    VexilWebStream::Create({})->AppendData(package, false);

    const std::shared_ptr stream = VexilWebStream::Create({});
    stream->AppendData(std::span(package).first(1000), false);
    stream->Abort();
    ASSERT_TRUE(WaitUntil([&] { return stream->IsDone(); }));
    EXPECT_STREQ(stream->GetError(), web_errors::kBadLength);
}

}  // namespace
}  // namespace vexil
