#include "engine/player/Player.h"

#include <gmock/gmock.h>

#include "audio/System.h"
#include "base/Clock.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/AudioSource.h"
#include "engine/object/TextAsset.h"
#include "engine/object/UseClass.h"
#include "engine/player/PlayerLoop.h"
#include "engine/scene/DelayedCallManager.h"
#include "engine/scene/Levels.h"
#include "engine/scene/PlayerState.h"
#include "engine/scene/TimeManager.h"
#include "engine/settings/BuildSettings.h"
#include "tests/base/CapturedLog.h"
#include "tests/support/Probe.h"
#include "tests/support/TestBundle.h"
#include "tests/support/TestSounds.h"

namespace vexil {
namespace {

using testing::ElementsAre;

/// Level 0 "Title" holds "hero" with a child "sword", and "lamp". Level 1 "Stage" holds "enemy", which uses an asset.
void AuthorGame(BundleAuthor& bundle) {
    GetBuildSettings().levels = {"Levels/Title.level", "Levels/Stage.level", "Levels/Unbuilt.level"};

    GameObject& hero = bundle.AddGameObject("mainData", "hero");
    bundle.AddComponent<Probe>("mainData", hero);
    bundle.AddGameObject("mainData", "sword", &hero);
    bundle.AddGameObject("mainData", "lamp");

    GameObject& enemy = bundle.AddGameObject("level0", "enemy");
    bundle.AddComponent<Probe>("level0", enemy).target = &bundle.Add<TextAsset>("sharedassets1.assets");
}

Probe& FindProbe(const char* name) {
    return *GameObject::Find(name)->FindComponent<Probe>();
}

class PlayerTest : public testing::Test {
protected:
    ~PlayerTest() override {
        PlayerShutdown();
        EXPECT_EQ(Object::GetLoadedObjectCount(), 0u);
    }

    bool Start(const std::function<void(BundleAuthor&)>& author = AuthorGame) {
        m_Bundle.emplace(author, UseClass<Probe>);
        UseClass<Probe>();
        const bool started = PlayerInitEngineNoGraphics(m_Bundle->GetDataFolder(), m_Bundle->GetPath()) &&
                             PlayerInitEngineGraphics() && PlayerLoadFirstLevel();
        Probe::TakeJournal();
        return started;
    }

    void RunFrame(double seconds = 0.02) {
        m_Clock.Advance(seconds);
        PlayerLoop();
    }

    void ChangeLevel(int index, LevelLoadMode mode = LevelLoadMode::kSingle) {
        LoadLevel({}, index, mode, true);
        RunFrame();
    }

    CapturedLog m_Log;
    ManualClock m_Clock;
    std::optional<TestBundle> m_Bundle;
};

TEST_F(PlayerTest, StartsFromTheMandatoryManagersAlone) {
    ASSERT_TRUE(Start({}));
    EXPECT_EQ(ValidateManagerTable(), "");
    EXPECT_EQ(GetLoadedLevel(), 0);
    EXPECT_LE(CreateObject<TextAsset>().GetInstanceID(), -10002);
}

TEST_F(PlayerTest, SaysWhyItCannotStart) {
    EXPECT_FALSE(PlayerInitEngineNoGraphics("/nowhere/Data", "/nowhere"));
    EXPECT_TRUE(m_Log.Contains("No mainData file was found, quitting player!\n"));

    EXPECT_FALSE(Start([](BundleAuthor& bundle) { bundle.managers[kBuildSettingsIndex] = nullptr; }));
    EXPECT_TRUE(m_Log.Contains("PlayerInitEngineNoGraphics settings: Could not preload global game manager #11\n"));
    PlayerShutdown();

    EXPECT_FALSE(Start([](BundleAuthor& bundle) { bundle.managers[kTagManagerIndex] = &CreateObject<TimeManager>(); }));
    EXPECT_TRUE(m_Log.Contains("PlayerInitEngineGraphics: Could not load global game manager #2\n"));
}

TEST_F(PlayerTest, AFrameRunsItsStepsInTheOrderScriptsRelyOn) {
    ASSERT_TRUE(Start());
    RunFrame();
    RunFrame();
    Probe::TakeJournal();

    Probe& hero = FindProbe("hero");
    static std::pair<const char*, uint32_t> passes[] = {{"frame start", kCallAtFrameStart},
                                                        {"fixed call", kCallInFixedStep},
                                                        {"after update", kCallAfterUpdate},
                                                        {"end of frame", kCallAtEndOfFrame}};
    for (auto& [name, mode] : passes) {
        const auto note = [](Object*, void* text) { Probe::Note(*static_cast<const char**>(text)); };
        GetDelayedCallManager().ScheduleCall(note, &hero, 0, &name, DelayedCallManager::kRepeatAlways, nullptr, mode);
    }
    hero.on["Update"] = [] { PlayerLoop(); };

    RunFrame(0.05);
    EXPECT_THAT(Probe::TakeJournal(),
                ElementsAre("frame start", "hero:FixedUpdate", "fixed call", "hero:FixedUpdate", "fixed call",
                            "hero:Update", "after update", "hero:LateUpdate", "after update", "end of frame"));
    EXPECT_EQ(m_Log.Count("PlayerLoop called recursively!"), 1);
}

TEST_F(PlayerTest, PausingIsAnnouncedOnceAndItsTimeNeverReachesTheGame) {
    ASSERT_TRUE(Start());
    for (int frame = 0; frame < 3; ++frame) RunFrame();
    Probe::TakeJournal();

    SetPlayerPause(PlayerState::kPaused);
    SetPlayerPause(PlayerState::kPaused);
    SetRunInBackground(true);
    EXPECT_THAT(Probe::TakeJournal(), ElementsAre("hero:OnApplicationPause true", "hero:OnApplicationPause false"));
    RunFrame(60);
    EXPECT_FLOAT_EQ(GetTimeManager().GetDeltaTime(), 0.02f);

    Probe::TakeJournal();
    PlayerShutdown();
    EXPECT_THAT(Probe::TakeJournal(), ElementsAre("hero:OnApplicationQuit", "hero:Disable", "hero:Destroy"));
}

TEST_F(PlayerTest, FindsLevelsByNameAndIndex) {
    ASSERT_TRUE(Start());
    EXPECT_EQ(GetLevelPathsToLoad("STAGE", kNoLevelIndex), (LevelPaths{"level0", "sharedassets1.assets", 1}));
    EXPECT_EQ(GetLevelPathsToLoad("", 0), (LevelPaths{"mainData", "sharedassets0.assets", 0}));
    for (const char* name : {"Unbuilt", "Unknown"}) EXPECT_EQ(GetLevelPathsToLoad(name, kNoLevelIndex), std::nullopt);
    EXPECT_EQ(m_Log.Count("has not been added to the build settings"), 2);
}

TEST_F(PlayerTest, ALevelChangeKeepsOnlyWhatIsMarked) {
    ASSERT_TRUE(Start());
    Probe& hero = FindProbe("hero");
    hero.SetHideFlags(kHideFlagHidden);
    DontDestroyOnLoad(hero);
    ChangeLevel(1);

    std::vector<std::string> journal = Probe::TakeJournal();
    journal.resize(5);
    EXPECT_THAT(journal, ElementsAre("hero:Disable", "enemy:Enable", "hero:OnTransformChanged 11", "hero:Enable",
                                     "hero:OnLevelWasLoaded 1"));
    EXPECT_EQ(GetLoadedLevel(), 1);
    EXPECT_NE(GameObject::Find("hero/sword"), nullptr);
    EXPECT_EQ(GameObject::Find("lamp"), nullptr);
    EXPECT_EQ(hero.GetHideFlags(), kHideFlagHidden);
    EXPECT_EQ(hero.GetGameObject()->GetHideFlags(), kHideFlagsNone);
}

TEST_F(PlayerTest, AnAdditiveLoadStreamsInBesideTheSceneWhileFramesRun) {
    ASSERT_TRUE(Start());
    const auto load = LoadLevel("Stage", kNoLevelIndex, LevelLoadMode::kAdditive, false);
    while (!load->IsDone()) RunFrame();

    EXPECT_NE(GameObject::Find("lamp"), nullptr);
    EXPECT_NE(FindProbe("enemy").target.GetIfLoaded(), nullptr);
    EXPECT_EQ(GetLoadedLevel(), 0);
}

TEST_F(PlayerTest, AStoredSourceIsHeardAndItsClipOutlastsARestartOfTheSoundEngine) {
    ASSERT_TRUE(Start([](BundleAuthor& bundle) {
        const std::string file = MakeWav(Signal(5000, 0.25f));
        AudioClip& clip = bundle.Add<AudioClip>("sharedassets0.assets");
        clip.SetAudioData({.is3D = false}, {file.begin(), file.end()});
        bundle.AddComponent<AudioSource>("mainData", bundle.AddGameObject("mainData", "radio")).SetAudioClip(&clip);
    }));
    Recording heard;
    heard.Start(GetAudioManager().GetSystem());
    RunFrame();

    GetAudioManager().ReinitChime();
    EXPECT_EQ(heard.left, Signal(882, 0.25f));
    heard.Start(GetAudioManager().GetSystem());
    RunFrame();
    GameObject::Find("radio")->FindComponent<AudioSource>()->Play();
    RunFrame();
    EXPECT_EQ(FindOnset(heard.left), 882u);
    EXPECT_EQ(heard.left.back(), 0.25f);
}

TEST_F(PlayerTest, FiftyLevelChangesLeaveTheObjectCountFlat) {
    ASSERT_TRUE(Start());
    ChangeLevel(0);
    const size_t objectsInTitle = Object::GetLoadedObjectCount();
    for (int round = 0; round < 25; ++round) {
        ChangeLevel(1);
        ChangeLevel(0);
        ASSERT_EQ(Object::GetLoadedObjectCount(), objectsInTitle);
    }
}

}  // namespace
}  // namespace vexil
