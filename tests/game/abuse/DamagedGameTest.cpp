// The game is played on its own data files, with a few bytes of them overwritten.

#include <gtest/gtest.h>

#include <algorithm>

#include "base/FileSystem.h"
#include "engine/scene/lifetime/Levels.h"
#include "tests/game/abuse/DamagedBundle.h"
#include "tests/game/abuse/SeededRun.h"

namespace vexil {
namespace {

/// The settings and the resources are read only once in a launch.
constexpr int kRoundsPerLaunch = 10;
/// A level, and the frames to play in it: the menu, the stage, the lessons, the stage again and the picture between.
constexpr std::pair<int, int> kVisits[] = {{1, 10}, {3, 16}, {4, 8}, {3, 4}, {2, 2}};

/// Long frames, so that few of them get past the fades and countdowns.
void Play(TestApp& app, SeededRun& run, int frames) {
    constexpr int kFinger = 0;
    app.SetKey("W", true);
    app.SetKey("Left", true);
    for (int frame = 0; frame < frames; ++frame) {
        if (frame % 2 == 0) {
            app.Press(kFinger, run.ChoosePoint());
        } else {
            app.Release(kFinger);
        }
        app.clock.Advance(0.25);
        run.RunFrame(app);
    }
    app.SetKey("W", false);
    app.SetKey("Left", false);
}

/// Null if the application refuses to start.
std::unique_ptr<TestApp> Launch(const BundleCopy& bundle) {
    try {
        return std::make_unique<TestApp>(bundle.GetPath());
    } catch (const std::runtime_error& refusal) {
        EXPECT_TRUE(std::string_view(refusal.what()).starts_with("the application did not start"));
        return nullptr;
    }
}

/// A round damages the files anew, loads a level and plays in it.
TEST(DamagedGame, RunsOrSaysWhyNot) {
    SeededRun run(std::size(kVisits));
    DamagedBundle bundle;
    std::unique_ptr<TestApp> app;
    int played = 0;
    while (run.NextRound()) {
        if (run.GetRound() % kRoundsPerLaunch == 0) app.reset();
        bundle.Damage(run.random);
        run.SeedScripts();
        if (!app) app = Launch(bundle);
        if (!app) continue;

        const auto [level, frames] = kVisits[run.GetRound() % std::size(kVisits)];
        LoadLevel({}, level, LevelLoadMode::kSingle, true);
        Play(*app, run, frames);
        app->log.Clear();
        ++played;
    }
    EXPECT_GT(played, run.GetRound() / 2);
    std::fprintf(stderr, "%d levels were played\n", played);
}

TEST(KnownDamage, AManagerWithAComponentsClassAndPicturesWithoutTheirObjects) {
    const BundleCopy bundle;
    const std::string mainData = bundle.GetPath() + "/Data/mainData", stage = bundle.GetPath() + "/Data/level2";

    // In the table, an object's place and size are followed by a type ID and the class.
    const ObjectInfo& manager =
        *std::ranges::find(bundle.GetObjects().at(mainData), ClassID::kAudioManager, &ObjectInfo::classID);
    std::string bytes;
    ASSERT_TRUE(ReadStringFromFile(bytes, mainData));
    const size_t classPlace = bytes.rfind(std::string_view(reinterpret_cast<const char*>(&manager.byteStart), 8)) + 12;
    const std::string intact = ExchangeBytes(mainData, classPlace, {static_cast<char>(ClassID::kGUILayer)});
    EXPECT_EQ(Launch(bundle), nullptr);
    ExchangeBytes(mainData, classPlace, intact);

    // A component begins with the file and the path ID of its game object. Scripts still hold what is cut loose.
    for (const ObjectInfo& object : bundle.GetObjects().at(stage)) {
        if (object.classID == ClassID::kGUITexture) ExchangeBytes(stage, object.byteStart + 4, "\xff\xff");
    }
    TestApp app(bundle.GetPath());
    SeededRun run(1);
    LoadLevel({}, 3, LevelLoadMode::kSingle, true);
    Play(app, run, 16);
    EXPECT_TRUE(app.log.Contains("The component is not attached to any game object!"));
}

}  // namespace
}  // namespace vexil
