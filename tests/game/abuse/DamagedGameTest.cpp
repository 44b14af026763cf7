// The game is played on its own data files, with a few bytes of them overwritten.

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "engine/assets/files/SerializedFile.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scripting/bindings/math/RandomBindings.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "tests/game/abuse/Rounds.h"
#include "tests/support/TestApp.h"

namespace vexil {
namespace {

namespace fs = std::filesystem;

/// Each on files that are damaged anew.
constexpr int kLoadsPerLaunch = 10;
/// A level, and the frames to play in it: the menu, the stage, the lessons, the stage again and the picture between.
constexpr std::pair<int, int> kVisits[] = {{1, 10}, {3, 16}, {4, 8}, {3, 4}, {2, 2}};
/// Beyond these, an object is all pixels, samples or vertices.
constexpr int kTellingBytes = 400;

/// A copy of the bundle that can be damaged again and again.
class DamagedBundle {
public:
    DamagedBundle() {
        fs::create_directory(m_Folder / "Data");
        for (const fs::directory_entry& entry : fs::directory_iterator(HALVANE_BUNDLE "/Data")) {
            const std::string copy = m_Folder / ("Data/" + entry.path().filename().string());
            fs::copy(entry.path(), copy, fs::copy_options::recursive);
            const CapturedLog quiet;
            const auto file = entry.is_regular_file() ? SerializedFile::InitializeRead(copy, 1024, 2) : nullptr;
            if (file && !file->GetObjects().empty()) m_Objects[copy] = file->GetObjects();
        }
    }

    const std::string& GetPath() const { return m_Folder.Path(); }

    /// Replaces the last damage. A file of many objects is hit more often, and in some rounds far more.
    void Damage(std::mt19937& random) {
        for (; !m_Patches.empty(); m_Patches.pop_back()) Exchange(m_Patches.back());

        const size_t objectsPerHit = random() % 2 ? 40 : 400;
        for (const auto& [path, objects] : m_Objects) {
            const size_t mostHits = objects.size() / objectsPerHit + 1;
            const size_t hits = objects.size() < 100 ? random() % 8 == 0 : random() % (mostHits + 1);
            for (size_t hit = 0; hit < hits; ++hit) {
                Overwrite(path, ChoosePlace(random, path), ChooseBytes(random, objects.size()));
            }
        }
    }

private:
    struct Patch {
        std::string path;
        size_t position;
        std::string bytes;
    };

    size_t ChoosePlace(std::mt19937& random, const std::string& path) const {
        const std::vector<ObjectInfo>& objects = m_Objects.at(path);
        if (random() % 50 == 0) {
            // The table of objects follows the last of them.
            const size_t table = objects.back().byteStart + objects.back().byteSize;
            return table + random() % (fs::file_size(path) - table - sizeof(int32_t));
        }
        const ObjectInfo& object = objects[random() % objects.size()];
        return object.byteStart + random() % std::clamp(object.byteSize, 1, kTellingBytes) / 4 * 4;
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

    void Overwrite(const std::string& path, size_t position, std::string bytes) {
        Exchange(m_Patches.emplace_back(Patch{path, position, std::move(bytes)}));
    }

    static void Exchange(Patch& patch) {
        std::fstream file(patch.path, std::ios::in | std::ios::out | std::ios::binary);
        std::string old = patch.bytes;
        file.seekg(patch.position).read(old.data(), std::ssize(old));
        file.seekp(patch.position).write(patch.bytes.data(), std::ssize(old));
        patch.bytes = old;
    }

    TemporaryFolder m_Folder;
    std::map<std::string, std::vector<ObjectInfo>> m_Objects;  ///< By the path of their file.
    std::vector<Patch> m_Patches;
};

/// Long frames, so that few of them get past the fades and countdowns.
void Play(TestApp& app, std::mt19937& random, int frames) {
    constexpr int kFinger = 0;
    app.SetKey("W", true);
    app.SetKey("Left", true);
    for (int frame = 0; frame < frames; ++frame) {
        if (frame % 2 == 0) {
            app.Press(kFinger, {static_cast<float>(random() % 480), static_cast<float>(random() % 320)});
        } else {
            app.Release(kFinger);
        }
        app.clock.Advance(0.25);
        app.RunFrames();
    }
    app.SetKey("W", false);
    app.SetKey("Left", false);
}

TEST(DamagedGame, RunsOrSaysWhyNot) {
    // The runtime outlives the copy.
    ASSERT_TRUE(InitializeMonoRuntime({HALVANE_BUNDLE "/Data/Managed"}, HALVANE_BUNDLE "/Data/Managed"));
    DamagedBundle bundle;
    ForEachSeed(1, [&](int seed) {
        std::mt19937 random(seed);
        GetScriptRandom().SetSeed(seed);
        bundle.Damage(random);
        try {
            TestApp app(bundle.GetPath());
            for (int load = 0; load < kLoadsPerLaunch; ++load) {
                const auto [level, frames] = kVisits[load % std::size(kVisits)];
                LoadLevel({}, level, LevelLoadMode::kSingle, true);
                Play(app, random, frames);
                app.log.Clear();
                bundle.Damage(random);
            }
        } catch (const std::runtime_error& refusal) {
            EXPECT_TRUE(std::string_view(refusal.what()).starts_with("the application did not start"));
        }
    });
}

}  // namespace
}  // namespace vexil
