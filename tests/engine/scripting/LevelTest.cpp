/*
 * Authors a small game with levels, shared assets and resources whose scripts refer to each other
 * within and across files, and starts the player on it. AuthorGame fills the TestBundle, and
 * PlayerWithLevels starts the engine on that bundle, loads the first level and steps the clock by
 * hand; kEngine gives this type to the script tests under the name LevelTests. The test at the end
 * makes bundles of its own instead, changes one byte in a file and expects that file to be refused
 * once the scripts are known.
 */
#include <gtest/gtest.h>

#include "base/FileSystem.h"
#include "engine/assets/BuiltinResourceTable.h"
#include "engine/assets/PersistentManager.h"
#include "engine/assets/ResourceManager.h"
#include "engine/object/TextAsset.h"
#include "engine/player/Player.h"
#include "engine/player/PlayerLoop.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/settings/BuildSettings.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestBundle.h"

namespace vexil {
namespace {

constexpr int kLinkCount = 200;
constexpr const char* kAssets = "sharedassets0.assets";

// The field holds a managed object, so it gets the wrapper of the target, which is created here if
// there is none yet.
void SetReference(MonoBehaviour& script, const char* field, Object& target) {
    StoreReference(FieldNamed<MonoObject*>(script.GetInstance(), field), GetOrCreateScriptWrapper(&target));
}

// Each call makes a new asset, also for a class that was added before: Link gets one for the ring
// and another for the pairs. Components in other files then reach their script across files.
MonoScript& AddScriptAsset(BundleAuthor& bundle, const char* className) {
    MonoScript& script = MonoScript::Create(className, "", "engine_scripting_test_scripts.dll");
    bundle.writer.Add(kAssets, script);
    return script;
}

/// Scripts that refer to each other in a ring, and all to one asset.
void AuthorRing(BundleAuthor& bundle, MonoBehaviour& settings) {
    MonoScript& script = AddScriptAsset(bundle, "Link");
    std::vector<MonoBehaviour*> links;
    for (int i = 0; i < kLinkCount; ++i) {
        GameObject& owner = bundle.AddGameObject("level1", std::to_string(i));
        MonoBehaviour& link = *links.emplace_back(&bundle.AddComponent<MonoBehaviour>("level1", owner));
        link.SetScript(&script);
        StoreReference(FieldNamed<MonoString*>(link.GetInstance(), "label"), MonoStringNew("link " + owner.GetName()));
        SetReference(link, "owner", owner);
        SetReference(link, "settings", settings);
    }
    // This needs a second pass, because a link refers to one that is made after it. The remainder
    // closes the ring: link 199 gets (199 + 1) % 200, which is link 0.
    for (int i = 0; i < kLinkCount; ++i) SetReference(*links[i], "next", *links[(i + 1) % kLinkCount]);
}

/// A prefab with pairs of scripts, of which the first knows the second.
void AuthorPairs(BundleAuthor& bundle) {
    MonoScript& script = AddScriptAsset(bundle, "Link");
    GameObject& owner = bundle.AddGameObject("resources.assets", "pairs");
    // All 200 components sit on one game object, and only the first of each pair has its next
    // field set.
    for (int pair = 0; pair < kLinkCount / 2; ++pair) {
        MonoBehaviour& first = bundle.AddComponent<MonoBehaviour>("resources.assets", owner);
        MonoBehaviour& second = bundle.AddComponent<MonoBehaviour>("resources.assets", owner);
        for (MonoBehaviour* link : {&first, &second}) link->SetScript(&script);
        SetReference(first, "next", second);
    }
    GetResourceManager().AddResource("Pairs", &owner);
}

void AuthorGame(BundleAuthor& bundle) {
    // The first level is stored as mainData and the others count from level0, so Recorded is
    // level0, Ring is level1 and Eager is level2. The file names used below must keep to this
    // order.
    GetBuildSettings().levels = {"Empty.level", "Recorded.level", "Ring.level", "Eager.level"};
    bundle.managers[kMonoManagerIndex] = &CreateObject<MonoManager>();
    bundle.managers[kResourceManagerIndex] = &CreateObject<ResourceManager>();
    // The classes have to be there before any script is set, as the authors write straight into
    // the fields of the managed instances.
    LoadTestAssemblies();

    GameObject& recorded = bundle.AddGameObject("level0", "recorded");
    for (const char* className : {"Recorder", "Newcomer", "Sleeper"}) {
        bundle.AddComponent<MonoBehaviour>("level0", recorded).SetScript(&AddScriptAsset(bundle, className));
    }

    MonoBehaviour& settings = bundle.Add<MonoBehaviour>("resources.assets");
    settings.SetScript(&AddScriptAsset(bundle, "Settings"));
    settings.SetName("shared");
    GetResourceManager().AddResource("Settings/Shared", &settings);
    // A second asset of another type under the same path, so that the path alone does not tell
    // which one is meant.
    GetResourceManager().AddResource("Settings/Shared", &bundle.Add<TextAsset>("resources.assets"));
    AuthorRing(bundle, settings);
    AuthorPairs(bundle);

    for (const char* className : {"Builder", "SelfAware"}) {
        GameObject& eager = bundle.AddGameObject("level2", className);
        bundle.AddComponent<MonoBehaviour>("level2", eager).SetScript(&AddScriptAsset(bundle, className));
    }
}

class PlayerWithLevels {
public:
    PlayerWithLevels() {
        // The steps build on each other, and the first that fails ends the chain. The exception
        // carries the captured log, since the steps themselves tell only success or failure.
        if (!PlayerInitEngineNoGraphics(m_Bundle.GetDataFolder(), m_Bundle.GetPath()) || !PlayerInitEngineGraphics() ||
            !PlayerLoadFirstLevel()) {
            throw std::runtime_error(m_Log.Text());
        }
    }
    ~PlayerWithLevels() { PlayerShutdown(); }

    void RunFrames(int count) {
        for (int frame = 0; frame < count; ++frame) {
            m_Clock.Advance(TestEngine::kFrameSeconds);
            PlayerLoop();
        }
    }

private:
    // The log and the clock are declared before the bundle, so both are in place while it is
    // authored. The destructor shuts the player down while all three still exist.
    CapturedLog m_Log;
    ManualClock m_Clock;
    TestBundle m_Bundle{AuthorGame};
};

const UseScriptTestEngine<PlayerWithLevels> kEngine("LevelTests");

TEST(FirstLevel, FilesThatWereOpenBeforeTheScriptsAreCheckedAgainstTheirFieldsToo) {
    for (const auto& [path, name] :
         {std::pair{kMainDataFileName, kMainDataFileName}, {kBuiltinResourcesPath, kBuiltinResourcesFileName}}) {
        const TestBundle bundle([&](BundleAuthor& author) {
            author.managers[kMonoManagerIndex] = &CreateObject<MonoManager>();
            LoadTestAssemblies();
            MonoScript& script = AddScriptAsset(author, "Link");
            GameObject& owner = author.AddGameObject(path, "owner");
            author.AddComponent<MonoBehaviour>(path, owner).SetScript(&script);
        });
        const std::string file = bundle.GetDataFolder() + "/" + name;
        std::string bytes;
        ASSERT_TRUE(ReadStringFromFile(bytes, file));
        // The digit is the last byte but one. A 0 becomes 1 and anything else becomes 0, so it
        // differs in every case while the length of the file stays the same.
        char& lastDigit = bytes[bytes.size() - 2];
        lastDigit = lastDigit == '0' ? '1' : '0';
        ASSERT_TRUE(WriteBytesToFile(bytes.data(), bytes.size(), file));

        const CapturedLog log;
        const ManualClock clock;
        ASSERT_TRUE(PlayerInitEngineNoGraphics(bundle.GetDataFolder(), bundle.GetPath()));
        EXPECT_TRUE(AccessPersistentManager().GetSerializedFile(path));  // As for a built-in shader.
        ASSERT_TRUE(PlayerInitEngineGraphics());
        // The main data is itself the first level, so refusing it makes the load fail. Without the
        // built-in resources the level still loads.
        EXPECT_EQ(PlayerLoadFirstLevel(), path != kMainDataFileName);
        EXPECT_FALSE(AccessPersistentManager().GetSerializedFile(path));
        EXPECT_TRUE(log.Contains("it was built for other stored fields of Link.")) << log.Text();
        PlayerShutdown();
    }
}

}  // namespace
}  // namespace vexil
