/*
 * Checks the disk cache for downloaded packages. A web stream unpacks a package into a temporary
 * folder and moves it into the current cache when it is complete; CachedDownload then opens it by
 * name and version and keeps it from being removed while in use. The tests make a new Cache over
 * the same folder to play a later run of the game, and look at the bytes used, the entries and the
 * files on disk. They cover making room, failed and interrupted downloads, and expiry.
 */
#include <sys/resource.h>

#include <csignal>
#include <ctime>

#include "base/text/Strings.h"
#include "engine/web/CachedDownload.h"
#include "engine/web/WebStreamErrors.h"
#include "tests/engine/web/WebFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;

class CacheTest : public WebFixture {
protected:
    // In seconds, as it is compared with times from std::time.
    static constexpr int kExpiration = 1000;

    // The name is the same each time, so a further call finds what earlier caches left on disk. It
    // replaces the current cache, so a reference from an earlier call is valid only while
    // something else holds that cache.
    static Cache& UseCache(uint64_t maximumBytes) {
        return *(GetCachingManager().currentCache = std::make_shared<Cache>("Shared", maximumBytes, kExpiration));
    }

    static Bytes PackOneFile(size_t size, const std::string& name = "file") {
        return TestPackage().AddFile(name, TestPackage::MakeNoise(size)).EndLevel().Pack();
    }

    static Bytes Read(const std::string& path) {
        std::string text;
        EXPECT_TRUE(ReadStringFromFile(text, path)) << path;
        return {text.begin(), text.end()};
    }
};

TEST_F(CacheTest, APackageBecomesAFolderThatALaterRunFinds) {
    // The order in the body is not that of the names, and the files cross the decoder's steps.
    const Bytes z = TestPackage::MakeNoise(300000, 1), a = TestPackage::MakeNoise(280000, 2);
    const Bytes package =
        TestPackage().AddFile("z", z).EndLevel().AddFile("empty", {}).AddFile("a", a).EndLevel().Pack();
    const DownloadKey key{"http://host/pack", 3};

    // The comma sets up the cache before the stream is created.
    const std::shared_ptr stream = (UseCache(1 << 20), VexilWebStream::Create({.cacheKey = key}));
    stream->AppendData(package, false);
    ASSERT_TRUE(WaitUntil([&] { return stream->GetBytesConsumed() > 400000; }));
    // All bytes have been handed over, but not yet declared to be the end, so even an update must
    // not make the stream ready.
    UpdateWebStreams();
    EXPECT_FALSE(stream->IsReady());
    stream->AppendData({}, true);
    // The stream completes during UpdateWebStreams, so the wait has to keep calling it.
    ASSERT_TRUE(WaitUntil([&] { return UpdateWebStreams(), stream->IsComplete(); }));
    EXPECT_EQ(stream->GetLevelsAvailable(), 2u);

    const uint64_t used = GetCachingManager().currentCache->GetBytesUsed();
    Cache& later = UseCache(1 << 20);
    const std::string folder = later.GetFolder(key);
    EXPECT_TRUE(m_Log.Contains("http://host/pack cached to " + folder));
    EXPECT_EQ(later.GetBytesUsed(), used);
    EXPECT_EQ(later.GetEntries().at(0).version, 3);
    EXPECT_EQ(Read(folder + "/z"), z);
    EXPECT_EQ(Read(folder + "/a"), a);
    EXPECT_FALSE(IsFileCreated(folder + "/__lock"));
    EXPECT_THAT(CachedDownload::Open(key)->GetInfo().files, ElementsAre("a", "empty", "z"));
    EXPECT_EQ(CachedDownload::Open({key.name, 4}), nullptr);

    // The same package again replaces its entry and does not add to the bytes used.
    EXPECT_TRUE(Unpack(package, key)->IsComplete());
    EXPECT_EQ(later.GetBytesUsed(), used);

    CachingManager& caches = GetCachingManager();
    // The full cache moves to the further ones, and one with room for a single byte becomes
    // current. Opening has to search both.
    caches.furtherCaches.push_back(std::exchange(caches.currentCache, std::make_shared<Cache>("New", 1, kExpiration)));
    EXPECT_TRUE(CachedDownload::Open(key)) << "from a cache that takes no new ones";
}

TEST_F(CacheTest, TheOldestPackagesThatAreNotInUseMakeRoom) {
    const Cache& cache = UseCache(3500);
    // One that comes again takes only its own room.
    for (const char* name : {"first", "second", "third", "third"})
        ASSERT_TRUE(Unpack(PackOneFile(1000), {{name}})->IsComplete());
    const std::shared_ptr inUse = CachedDownload::Open({"first"});
    ASSERT_NE(inUse, nullptr);

    EXPECT_TRUE(Unpack(PackOneFile(500), {{"first"}})->IsComplete());
    EXPECT_EQ(Read(cache.GetFolder({"first"}) + "/file").size(), 1000u) << "whoever uses it reads on";
    // The package in use holds about 1000 of the 3500 bytes, so 3000 more cannot fit whatever else
    // is removed. The refusal removes nothing: "third" is still there at the end.
    EXPECT_STREQ(Unpack(PackOneFile(3000), {{"large"}})->GetError(), web_errors::kCacheIsFull);
    // "first" is older but in use, so "second" has to go.
    EXPECT_TRUE(Unpack(PackOneFile(1000), {{"fourth"}})->IsComplete());
    EXPECT_FALSE(CachedDownload::Open({"second"}));
    for (const char* name : {"first", "third", "fourth"}) EXPECT_TRUE(CachedDownload::Open({name})) << name;
}

TEST_F(CacheTest, OfLevelsWithOneNameThatOfThePackageOpenedLastLoads) {
    UseCache(1 << 20);
    for (const char* player : {"Ann", "Ben"}) ASSERT_TRUE(Unpack(PackOneFile(10, "BuildPlayer-Castle"), {{player}}));
    std::vector<std::shared_ptr<CachedDownload>> open;
    // The vector keeps all of them open. Ann's package is still open when it is opened again, and
    // that puts it in front of Ben's.
    for (const char* player : {"Ann", "Ben", "Ann"}) {
        open.push_back(CachedDownload::Open({player}));
        EXPECT_EQ(m_Persistent.FindStreamedFile("BuildPlayer-Castle"),
                  open.back()->GetPaths().at("BuildPlayer-Castle"));
    }
}

TEST_F(CacheTest, AFailedDownloadLeavesTheCacheAsItWas) {
    EXPECT_STREQ(Unpack(PackOneFile(10), {{"pack"}})->GetError(), web_errors::kCannotWriteFile) << "without a cache";

    const Cache& cache = UseCache(30000);
    ASSERT_TRUE(Unpack(PackOneFile(20000), {{"pack"}})->IsComplete());
    const uint64_t used = cache.GetBytesUsed();

    Bytes cut = PackOneFile(25000);
    cut.resize(cut.size() / 2);
    EXPECT_STREQ(Unpack(cut, {{"pack"}})->GetError(), web_errors::kBadLength);
    // These names would leave the folder, clash with the cache's own files or break the
    // information file, which lists one name per line.
    for (const char* name : {"../escaped", "a/b", "..", "__info", "__lock", "two\nlines", ""}) {
        EXPECT_STREQ(Unpack(PackOneFile(10, name), {{"pack"}})->GetError(), web_errors::kCannotWriteFile) << name;
    }

    EXPECT_STREQ(GetCachingManager().currentCache->MoveIn(m_UserFolder / "gone", {"pack"}, 10),
                 web_errors::kCannotMove);

    // Two files that both claim all of the body, 20000 bytes from 24 on.
    TestPackage package = TestPackage().AddFile("a", Bytes(10000)).AddFile("b", Bytes(10000)).EndLevel();
    Bytes body = package.GetBody();
    // Each entry has a big-endian offset, 0x18 = 24, and a size, 0x4E20 = 20000. The one at 16
    // ends at 24, where the files' bytes begin. Together the files claim 40000 bytes, more than
    // the cache's 30000.
    for (const size_t entry : {6, 16}) std::ranges::copy(Bytes{0, 0, 0, 24, 0, 0, 0x4E, 0x20}, &body[entry]);

    // The disk takes only the start of a file.
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // The hard limit stays as it is, since an ordinary process could not raise it again.
    const rlimit full{5000, limit.rlim_max};
    // By default this signal ends the process. Ignored, it lets the write fail with an error
    // instead.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const std::shared_ptr held = Unpack(PackOneFile(25000), {{"pack"}});
    // Any attempt to write these files would hit the size limit and give kCannotWriteFile, so
    // kCacheIsFull shows that the sizes were added up first.
    const char* errorOfOverlap = Unpack(package.Pack(body), {{"pack"}})->GetError();
    // Restored before the checks, whose own output could otherwise run into the limit.
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_STREQ(held->GetError(), web_errors::kCannotWriteFile);
    EXPECT_STREQ(errorOfOverlap, web_errors::kCacheIsFull) << "it is found out before anything is written";

    EXPECT_EQ(cache.GetBytesUsed(), used);
    EXPECT_EQ(Read(cache.GetFolder({"pack"}) + "/file"), TestPackage::MakeNoise(20000));
    std::set<std::string> leftOver;
    GetFolderContentsAtPath(GetCachePath("Temp", false), leftOver);
    // The failed stream in held still exists here, so the temporary folder was removed by the
    // failure and not by the destructor.
    EXPECT_THAT(leftOver, ElementsAre());
}

TEST_F(CacheTest, TheRestOfAKilledGamesDownloadGoesWithTheNextStart) {
    const Bytes package = PackOneFile(300000);
    const auto listUnfinished = [] {
        std::set<std::string> folders;
        GetFolderContentsAtPath(GetCachePath("Temp", false), folders);
        return folders.size();
    };
    const auto download = [&] {
        const std::shared_ptr stream = VexilWebStream::Create({.cacheKey = DownloadKey{"pack"}});
        stream->AppendData(std::span(package).first(200000), false);
        EXPECT_TRUE(WaitUntil([&] { return stream->GetBytesConsumed() > 100000; }));
        return stream;
    };
    // The block runs in a child process, and SIGKILL lets no destructor run, so its half-written
    // folder stays behind for this process to find.
    EXPECT_EXIT(
        {
            UseCache(1 << 20);
            const std::shared_ptr unfinished = download();
            std::raise(SIGKILL);
        },
        testing::KilledBySignal(SIGKILL), "");
    EXPECT_EQ(listUnfinished(), 1u);
    const std::string justBegun = NewTemporaryCacheFolder();
    UseCache(1 << 20);
    EXPECT_EQ(listUnfinished(), 1u);
    // One folder is left both before and after the new cache, so this shows which: the one just
    // begun stayed and the killed process's went.
    EXPECT_TRUE(DeleteFileOrDirectory(justBegun));

    // A second instance leaves alone what is still being written.
    const std::shared_ptr running = download();
    Cache("Shared", 1 << 20, kExpiration);
    running->AppendData(std::span(package).subspan(200000), true);
    EXPECT_TRUE(WaitUntil([&] { return UpdateWebStreams(), running->IsComplete(); })) << running->GetError();
}

TEST_F(CacheTest, AnInformationFileCountsOnlyWhenWholeAndRecent) {
    const auto read = [&](const std::string& text) {
        m_UserFolder.Write("pack@3/__info", text);
        return ReadCacheInfoFile(m_UserFolder / "pack@3");
    };
    // In turn: nothing at all, a wrong first line, three names promised but two given, and a
    // negative count.
    for (const char* text : {"", "1\n1300000000\n0\n", "-1\n1300000000\n3\na\nb\n", "-1\n5\n-2\n"})
        EXPECT_FALSE(read(text)) << text;
    const CacheInfo info = read("-1\n1300000000\n\n2\na\nb\n").value();
    EXPECT_EQ(info.time, 1300000000);
    EXPECT_THAT(info.files, ElementsAre("a", "b"));

    Cache& cache = UseCache(100);
    {
        File user;
        ASSERT_TRUE(user.Open(m_UserFolder / "pack@3/__info", File::Mode::kRead));
        ASSERT_TRUE(user.Lock(File::LockMode::kShared, /*block=*/false));
        // The time in the file is long past, yet the shared lock held by user keeps the folder
        // from being deleted, and it is counted.
        cache.AddFolder(m_UserFolder / "pack@3", 10);
        EXPECT_EQ(cache.GetBytesUsed(), 10u) << "a level that is played does not lose its files";
    }
    // The lock ended with the block above. Adding the folder again judges it afresh, and this time
    // it is removed.
    cache.AddFolder(m_UserFolder / "pack@3", 10);
    EXPECT_EQ(cache.GetBytesUsed(), 0u);
    EXPECT_FALSE(IsDirectoryCreated(m_UserFolder / "pack@3"));
    read(Format("-1\n%ld\n0\n", std::time(nullptr) - kExpiration / 2));
    cache.AddFolder(m_UserFolder / "pack@3", 10);
    EXPECT_EQ(cache.GetBytesUsed(), 10u) << "not expired yet";
    m_UserFolder.Write("older@1/__info", Format("-1\n%ld\n0\n", std::time(nullptr) - kExpiration * 3 / 4));
    cache.AddFolder(m_UserFolder / "older@1", 10);
    // At three quarters of the expiry this folder is older than the other at one half, so it goes
    // to the front although it was added later. Its version comes from the "@1" in the folder's
    // name.
    EXPECT_EQ(cache.GetEntries().front().version, 1) << "the first to make room, as in a later run";
    // The low half of each byte is written first: 0x01 gives "10" and 0xAB gives "ba".
    EXPECT_THAT(GUIDToString({0x01, 0xAB}), testing::StartsWith("10ba00"));
}

}  // namespace
}  // namespace vexil
