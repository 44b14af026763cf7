#include "base/FileSystem.h"
#include "engine/assets/PersistentManager.h"
#include "engine/player/Player.h"
#include "engine/settings/BuildSettings.h"
#include "tests/engine/player/PlayerFixture.h"

namespace vexil {
namespace {

/// Level 1 holds a parent, and a child with one component of every kind that needs no script runtime.
void AuthorEveryComponent(BundleAuthor& bundle) {
    GetBuildSettings().levels = {"Empty", "Full"};
    GameObject& parent = bundle.AddGameObject("level0", "parent");
    GameObject& child = bundle.AddGameObject("level0", "child", &parent);
    for (const ClassID id : Object::FindDerivedClasses(ClassID::kComponent, true)) {
        if (id == ClassID::kTransform || id == ClassID::kMonoBehaviour) continue;
        auto& component = *static_cast<Component*>(Object::CreateObjectOfClass(id));
        component.Reset();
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
};

TEST_F(DamagedDataTest, ACutMainFileStopsStartUpAndACutLevelKeepsTheScene) {
    ASSERT_TRUE(Start());
    Write("level0", Read("level0").substr(0, 100));
    ChangeLevel(1);
    EXPECT_TRUE(m_Log.Contains("The level file 'level0' couldn't be loaded"));
    EXPECT_NE(GameObject::Find("lamp"), nullptr);
    EXPECT_EQ(GetLoadedLevel(), 0);
    PlayerShutdown();

    Write("mainData", Read("mainData").substr(0, 100));
    EXPECT_FALSE(StartEngine());
    EXPECT_TRUE(m_Log.Contains("mainData' is not a valid data file."));
}

// Small numbers make a reference name another object, or none, and turn counts and modes into other valid ones.
TEST_F(DamagedDataTest, ALevelWithAnyOneWordChangedLoadsRunsAndGoes) {
    ASSERT_TRUE(Start(AuthorEveryComponent));
    const std::string sound = Read("level0");
    for (size_t position = 0; position + sizeof(int32_t) <= sound.size(); position += sizeof(int32_t)) {
        for (const int32_t word : {0, 1, 2, -1}) {
            std::string damaged = sound;
            damaged.replace(position, sizeof word, reinterpret_cast<const char*>(&word), sizeof word);
            if (damaged == sound) continue;
            AccessPersistentManager().CloseFile("level0");
            Write("level0", damaged);
            ChangeLevel(1);
            RunFrame();
            m_Log.Clear();
        }
    }
    ChangeLevel(0);
    EXPECT_EQ(GameObject::Find("parent"), nullptr);
}

}  // namespace
}  // namespace vexil
