/*
 * Feeds the player data files that are cut short or have one word replaced, and checks that it
 * runs on or says why it stopped. The author functions fill a bundle with many kinds of managers
 * and components, so that the damage reaches the stored data of each. ForEachDamage rewrites one
 * file of the current bundle and calls back for each version. The tests then load that file
 * through a level change or a whole new start.
 */
#include "base/FileSystem.h"
#include "engine/assets/PersistentManager.h"
#include "engine/player/Player.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/settings/BuildSettings.h"
#include "tests/engine/player/PlayerFixture.h"

namespace vexil {
namespace {

// The ID must name a class that can be created, so callers leave out undefined, abstract and
// script classes first.
Object& CreateOfClass(ClassID id) {
    Object& object = *Object::CreateObjectOfClass(id);
    object.Reset();
    return object;
}

/// The main file holds every manager that needs no script runtime.
void AuthorEveryManager(BundleAuthor& bundle) {
    for (int slot = 0; slot < kManagerCount; ++slot) {
        const ClassID id = GetManagerTable().classIDs[slot];
        if (id == ClassID::kUndefined || id == ClassID::kMonoManager) continue;
        // Slots from kGlobalManagerCount on belong to level managers, which are stored as plain
        // objects of the first level. A global manager that the bundle already has is kept.
        if (slot >= kGlobalManagerCount) {
            bundle.writer.Add(kMainDataFileName, CreateOfClass(id));
        } else if (!bundle.managers[slot]) {
            bundle.managers[slot] = ObjectCast<GameManager>(&CreateOfClass(id));
        }
    }
}

/// Level 1 holds a parent, and a child with one component of every kind that needs no script runtime.
void AuthorEveryComponent(BundleAuthor& bundle) {
    // Level 1 is stored in "level0", because level 0 lives in the main file.
    GetBuildSettings().levels = {"Empty", "Full"};
    GameObject& parent = bundle.AddGameObject("level0", "parent");
    GameObject& child = bundle.AddGameObject("level0", "child", &parent);
    for (const ClassID id : Object::FindDerivedClasses(ClassID::kComponent, true)) {
        // AddGameObject has already given the child its transform.
        if (id == ClassID::kTransform || id == ClassID::kMonoBehaviour) continue;
        auto& component = static_cast<Component&>(CreateOfClass(id));
        bundle.writer.Add("level0", component);
        child.AttachComponent(component);
    }
}

class DamagedDataTest : public PlayerFixture {
protected:
    std::string Read(const std::string& file) {
        std::string bytes;
        EXPECT_TRUE(ReadStringFromFile(bytes, m_Bundle->GetDataFolder() + "/" + file));
        return bytes;
    }

    void Write(const std::string& file, const std::string& bytes) {
        EXPECT_TRUE(WriteBytesToFile(bytes.data(), bytes.size(), m_Bundle->GetDataFolder() + "/" + file));
    }

    /// Runs `use` with each word of the file replaced in turn by each of `words`.
    void ForEachDamage(const std::string& file, std::initializer_list<int32_t> words,
                       const std::function<void()>& use) {
        const std::string intact = Read(file);
        // Only whole words are replaced: in a file of 10 bytes the positions are 0 and 4, and the
        // last two bytes stay. Each version starts from the intact bytes, so damage does not add
        // up, but the last version remains in the file afterwards.
        for (size_t position = 0; position + sizeof(int32_t) <= intact.size(); position += sizeof(int32_t)) {
            for (const int32_t word : words) {
                std::string damaged = intact;
                damaged.replace(position, sizeof word, reinterpret_cast<const char*>(&word), sizeof word);
                if (damaged == intact) continue;
                Write(file, damaged);
                // Leaves only the messages of this version for `use` to look at.
                m_Log.Clear();
                use();
            }
        }
    }
};

TEST_F(DamagedDataTest, ACutMainFileStopsStartUpAndACutLevelKeepsTheScene) {
    ASSERT_TRUE(Start());
    Write("level0", Read("level0").substr(0, 100));
    ChangeLevel(1);
    EXPECT_TRUE(m_Log.Contains("The level file 'level0' couldn't be loaded"));
    EXPECT_NE(GameObject::Find("lamp"), nullptr);
    EXPECT_EQ(GetLoadedLevel(), 0);
    // The engine starts again from the same folder. StartEngine does that, while Start would first
    // write a new, intact bundle.
    PlayerShutdown();

    Write("mainData", Read("mainData").substr(0, 100));
    EXPECT_FALSE(StartEngine());
    EXPECT_TRUE(m_Log.Contains("mainData' is not a valid data file."));
}

// Single versions carry no expectation beyond getting through a load and a frame. Afterwards the
// player must still be able to leave for level 0.
TEST_F(DamagedDataTest, ALevelWithAnyOneWordChangedLoadsRunsAndGoes) {
    ASSERT_TRUE(Start(AuthorEveryComponent));
    // 1 and 2 are the path IDs of a game object and a transform, and the class IDs of GameObject and Component.
    ForEachDamage("level0", {0, 1, 2, -1}, [this] {
        ChangeLevel(1);
        RunFrame();
        // Closed so that the next level change opens the newly written bytes.
        AccessPersistentManager().CloseFile("level0");
    });
    ChangeLevel(0);
    EXPECT_EQ(GameObject::Find("parent"), nullptr);
}

TEST_F(DamagedDataTest, ALevelManagerThatNamesALightForItsTextureDoesNotWakeIt) {
    ASSERT_TRUE(Start([](BundleAuthor& bundle) {
        GetBuildSettings().levels = {"Empty", "Lit"};
        auto& manager = static_cast<RenderSettings&>(CreateOfClass(ClassID::kRenderSettings));
        auto& light = static_cast<Component&>(CreateOfClass(ClassID::kLight));
        RenderSettings::Settings settings;
        // Stores the light's ID in a reference meant for a texture, so following it from the
        // manager leads to a light.
        settings.haloTexture.SetInstanceID(light.GetInstanceID());
        manager.SetSettings(settings);
        bundle.writer.Add("level0", manager);
        bundle.AddGameObject("level0", "lamp").AttachComponent(light);
        bundle.writer.Add("level0", light);
    }));
    ChangeLevel(1);
    // One slot means that the light was registered once, through its game object and not through
    // the reference as well.
    EXPECT_EQ(GetRenderSettings().GetLightManager().GetSlots().size(), 1u);
}

TEST_F(DamagedDataTest, ManagersWithAnyOneWordChangedRunOrSayWhyNot) {
    Build(AuthorEveryManager);
    ForEachDamage(kMainDataFileName, {0, -1}, [this] {
        if (StartEngine() && PlayerLoadFirstLevel()) {
            for (int frame = 0; frame < 3; ++frame) RunFrame();
        } else {
            EXPECT_NE(m_Log.Text(), "");
        }
        // Runs after a failed start too, so shutdown has to cope with an engine that is only
        // partly up.
        PlayerShutdown();
    });
}

}  // namespace
}  // namespace vexil
