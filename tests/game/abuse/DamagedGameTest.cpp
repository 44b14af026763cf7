// The game is played on its own data files, with a few bytes of them overwritten.

#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "base/FileSystem.h"
#include "engine/scene/lifetime/Levels.h"
#include "tests/game/abuse/BundleCopy.h"
#include "tests/game/abuse/SeededRun.h"

namespace vexil {
namespace {

namespace fs = std::filesystem;

/// The settings and the resources are read only once in a launch.
constexpr int kRoundsPerLaunch = 10;
/// A level, and the frames to play in it: the menu, the stage, the lessons, the stage again and the picture between.
constexpr std::pair<int, int> kVisits[] = {{1, 10}, {3, 16}, {4, 8}, {3, 4}, {2, 2}};
/// Beyond these, a large object is mostly pixels, samples or vertices.
constexpr int kTellingBytes = 400;
constexpr int kDrawsForRareClasses = 300;

/// A copy of the bundle that can be damaged again and again.
class DamagedBundle : public BundleCopy {
public:
    /// Replaces the last damage. A file of many objects is hit more often, and in some rounds far more.
    void Damage(std::mt19937& random) {
        for (; !m_Patches.empty(); m_Patches.pop_back()) {
            const Patch& patch = m_Patches.back();
            ExchangeBytes(patch.path, patch.position, patch.original);
        }

        const size_t objectsPerHit = random() % 2 ? 40 : 400;
        for (const auto& [path, objects] : GetObjects()) {
            const size_t mostHits = objects.size() / objectsPerHit + 1;
            const size_t hits = objects.size() < 100 ? random() % 8 == 0 : random() % (mostHits + 1);
            for (size_t hit = 0; hit < hits; ++hit) {
                const size_t place = ChoosePlace(random, path);
                m_Patches.push_back({path, place, ExchangeBytes(path, place, ChooseBytes(random, objects.size()))});
            }
        }
    }

private:
    struct Patch {
        std::string path;
        size_t position;
        std::string original;
    };

    size_t ChoosePlace(std::mt19937& random, const std::string& path) const {
        const std::vector<ObjectInfo>& objects = GetObjects().at(path);
        if (random() % 50 == 0) {
            // The table of objects follows the last of them.
            const size_t table = objects.back().byteStart + objects.back().byteSize;
            return table + random() % (fs::file_size(path) - table - sizeof(int32_t));
        }
        const ObjectInfo& object = ChooseObject(random, objects);
        const int size = std::max(object.byteSize, 1);
        size_t offset = random() % (random() % 3 == 0 ? size : std::min(size, kTellingBytes));
        // Counted from either end.
        if (random() % 4 == 0) offset = size - 1 - offset;
        return object.byteStart + offset / 4 * 4;
    }

    /// The few cameras and fonts are hit about as often as the many transforms.
    static const ObjectInfo& ChooseObject(std::mt19937& random, const std::vector<ObjectInfo>& objects) {
        std::map<ClassID, const ObjectInfo*> oneOfEachClass;
        for (int draw = random() % 3 == 0 ? 1 : kDrawsForRareClasses; draw > 0; --draw) {
            const ObjectInfo& object = objects[random() % objects.size()];
            oneOfEachClass[object.classID] = &object;
        }
        return *std::next(oneOfEachClass.begin(), random() % oneOfEachClass.size())->second;
    }

    static std::string ChooseBytes(std::mt19937& random, size_t objectCount) {
        constexpr uint32_t kNaN = 0x7FC00000, kInfinity = 0x7F800000, kHugeFloat = 0x7E000000;
        const size_t words[] = {0,
                                1,
                                0xFFFF,
                                0xFFFFFFFF,
                                0x7FFFFFFF,
                                0x80000000,
                                kNaN,
                                kInfinity,
                                kHugeFloat,
                                random() % 200,
                                random() % objectCount,
                                random()};
        const auto word = static_cast<uint32_t>(words[random() % std::size(words)]);
        return {reinterpret_cast<const char*>(&word), random() % 4 == 0 ? 1 : sizeof word};
    }

    std::vector<Patch> m_Patches;
};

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
