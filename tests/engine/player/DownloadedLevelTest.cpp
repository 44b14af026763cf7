/*
 * Plays levels that arrive as a package through a stream or from a cache, and follows how long
 * they stay playable. PackTwoLevels authors a scratch bundle and copies its files into a package.
 * A test appends the bytes to a stream, runs frames until the stream is complete, and loads the
 * levels by name, without an index. The levels vanish when the last stream or cached package that
 * holds them is released. The last test covers completions of asynchronous operations, which are
 * also run by frames.
 */
#include "engine/assets/PersistentManager.h"
#include "engine/object/TextAsset.h"
#include "engine/object/UseClass.h"
#include "engine/player/Player.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/time/AsyncCompletion.h"
#include "engine/web/CachedDownload.h"
#include "engine/web/VexilWebStream.h"
#include "tests/base/WaitUntil.h"
#include "tests/engine/player/PlayerFixture.h"
#include "tests/support/TestPackage.h"

namespace vexil {
namespace {

using DownloadedLevelTest = PlayerFixture;

/// The levels "Cave" and "Peak", each with one object of its name. Much lies between them.
TestPackage::Bytes PackTwoLevels() {
    TestPackage package;
    const auto author = [&](BundleAuthor& bundle) {
        for (const std::string name : {"Cave", "Peak"}) {
            // The probe's target goes to a second file, so a level is whole only if both of its
            // files can be found.
            const std::string level = "BuildPlayer-" + name, assets = level + ".sharedAssets";
            bundle.AddComponent<Probe>(level, bundle.AddGameObject(level, name)).target =
                &bundle.Add<TextAsset>(assets);
            package.AddFile(level, bundle.writer.ToBytes(level))
                .AddFile(assets, bundle.writer.ToBytes(assets))
                .EndLevel();
            package.AddFile(name + ".noise", TestPackage::MakeNoise(200000, name[0]));
        }
    };
    // Building the bundle runs the author function, which fills `package`. The bundle itself is
    // discarded on return.
    const TestBundle scratch(author, UseClass<Probe>);
    return package.Pack();
}

TEST_F(DownloadedLevelTest, TheFirstLevelPlaysWhileTheRestStillArrives) {
    const TestPackage::Bytes package = PackTwoLevels();
    ASSERT_TRUE(Start());
    std::shared_ptr stream = VexilWebStream::Create({});
    const auto play = [&](const char* name) {
        // The level is only asked for here, and the next frame loads it.
        LoadLevel(name, kNoLevelIndex, LevelLoadMode::kSingle, true);
        RunFrame();
        ASSERT_NE(GameObject::Find(name), nullptr) << m_Log.Text();
        EXPECT_NE(FindProbe(name).target.Dereference(), nullptr);
        EXPECT_EQ(GetLoadedLevelName(), name);
    };

    // The cut comes after Cave but before Peak, as the noise of 200000 bytes lies between them.
    stream->AppendData(std::span(package).first(140001), false);
    // No frame runs in this wait. The bytes are consumed without one, but the stream turns ready
    // only in a frame.
    ASSERT_TRUE(WaitUntil([&] { return stream->GetBytesConsumed() > 0; }));
    EXPECT_FALSE(stream->IsReady());
    // Levels are published before anything else of a frame runs.
    FindProbe("hero").on["FixedUpdate"] = FindProbe("hero").on["Update"] = [&] { EXPECT_TRUE(stream->IsReady()); };
    RunFrame();
    EXPECT_EQ(stream->GetLevelsAvailable(), 1u);
    EXPECT_FALSE(BuildPlayerFileExists("Peak"));
    play("Cave");

    stream->AppendData(std::span(package).subspan(140001), true);
    // Each poll runs a frame, since it takes frames to publish what has arrived.
    ASSERT_TRUE(WaitUntil([&] { return RunFrame(), stream->IsComplete(); }));
    play("Peak");
    play("Cave");

    // This is the only reference to the stream, so its files are closed and its levels withdrawn
    // here.
    stream.reset();
    EXPECT_FALSE(AccessPersistentManager().IsFileOpen("BuildPlayer-Cave.sharedAssets"));
    EXPECT_FALSE(BuildPlayerFileExists("Cave"));
}

TEST_F(DownloadedLevelTest, ALevelStaysForAsLongAsOnePackageHasIt) {
    const TestPackage::Bytes package = PackTwoLevels();
    ASSERT_TRUE(Start());
    std::vector<std::shared_ptr<VexilWebStream>> streams;
    for (int i = 0; i < 3; ++i) {
        streams.push_back(VexilWebStream::Create({}));
        streams.back()->AppendData(package, true);
        ASSERT_TRUE(WaitUntil([&] { return RunFrame(), streams.back()->IsComplete(); }));
    }
    // With streams A, B and C this drops A, then C, then B, so the level has to outlast both the
    // oldest and the newest package.
    for (const int dropped : {0, 1, 0}) {
        LoadLevel("Cave", kNoLevelIndex, LevelLoadMode::kSingle, true);
        RunFrame();
        ASSERT_NE(GameObject::Find("Cave"), nullptr) << m_Log.Text();
        EXPECT_NE(FindProbe("Cave").target.Dereference(), nullptr);
        streams.erase(streams.begin() + dropped);
    }
    EXPECT_FALSE(BuildPlayerFileExists("Cave"));
}

TEST_F(DownloadedLevelTest, TheLevelsOfACachedPackagePlayInALaterRunToo) {
    const TestPackage::Bytes bytes = PackTwoLevels();
    const TemporaryFolder userFolder;
    // Set before the cache is made, so that its files go to the temporary folder.
    setenv("XDG_DATA_HOME", userFolder.Path().c_str(), true);
    GetCachingManager().currentCache = std::make_shared<Cache>("Shared", 1 << 24, 1000);
    const DownloadKey key{"levels", 1};
    ASSERT_TRUE(Start());
    {
        // The inner scope releases the stream, so Cave is gone after it although the package stays
        // in the cache.
        const std::shared_ptr stream = VexilWebStream::Create({.cacheKey = key});
        stream->AppendData(bytes, true);
        ASSERT_TRUE(WaitUntil([&] { return RunFrame(), stream->IsComplete(); })) << stream->GetError();
    }
    EXPECT_FALSE(BuildPlayerFileExists("Cave"));

    // Opened by its key alone, with no stream. This object now keeps the levels playable until it
    // is reset.
    std::shared_ptr package = CachedDownload::Open(key);
    ASSERT_NE(package, nullptr);
    for (const char* name : {"Cave", "Peak", "Cave"}) {
        LoadLevel(name, kNoLevelIndex, LevelLoadMode::kSingle, true);
        RunFrame();
        ASSERT_NE(GameObject::Find(name), nullptr) << m_Log.Text();
        EXPECT_NE(FindProbe(name).target.Dereference(), nullptr);
    }
    package.reset();
    EXPECT_FALSE(BuildPlayerFileExists("Cave"));
    // The manager outlives the test, so the cache is taken out of it again.
    GetCachingManager() = {};
}

TEST_F(DownloadedLevelTest, AStreamMayOutliveThePlayer) {
    const TestPackage::Bytes package = PackTwoLevels();
    ASSERT_TRUE(Start());
    const std::shared_ptr stream = VexilWebStream::Create({});
    stream->AppendData(package, true);
    ASSERT_TRUE(WaitUntil([&] { return RunFrame(), stream->IsComplete(); }));
    // The stream is released after this, when the test body ends, and has to manage without a
    // player.
    PlayerShutdown();
}

TEST_F(DownloadedLevelTest, ACompletionRunsOnceAfterItsOperationUnlessItsTargetIsGone) {
    struct Operation final : AsyncOperation {
        bool IsDone() const override { return isDone; }
        float GetProgress() const override { return 0; }
        bool isDone = false;
    };
    ASSERT_TRUE(Start());
    const AsyncOperationRef<Operation> operation(new Operation);
    std::string journal;
    // The journal gets the target's name when the completion is called, and "disposed" when its
    // data is let go.
    const auto wait = [&](const char* target) {
        CallWhenAsyncOperationDone(
            operation.get(),
            [](Object* object, void* text) { *static_cast<std::string*>(text) += object->GetName() + " "; },
            GameObject::Find(target), &journal, [](void* text) { *static_cast<std::string*>(text) += "disposed "; });
    };

    wait("hero");
    wait("lamp");
    RunFrame();
    DestroyObjectWithChecks(GameObject::Find("lamp")->GetGameObject());
    RunFrame();
    // The lamp is gone, so its completion is disposed of without a call, although the operation is
    // not done. The hero's goes on waiting.
    EXPECT_EQ(journal, "disposed ");
    operation->isDone = true;
    // Two frames, to show that the second one does not call the completion again.
    RunFrame();
    RunFrame();
    EXPECT_EQ(journal, "disposed hero disposed ");
}

}  // namespace
}  // namespace vexil
