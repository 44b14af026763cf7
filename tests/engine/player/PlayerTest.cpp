/*
 * Takes whole games, written as bundles by each test, through start, frames, pause, level changes
 * and shutdown. Start builds the bundle with the given function, starts the engine and loads the
 * first level; a test that must alter the files in between calls Build, StartEngine and
 * PlayerLoadFirstLevel itself. Results are read from Probe's journal of script callbacks, from the
 * log, from the objects still loaded and from recorded samples. The sound tests count in frames,
 * where one default RunFrame records 882 of them.
 */
#include "engine/player/Player.h"

#include <fstream>

#include "audio/System.h"
#include "base/FileSystem.h"
#include "engine/assets/PersistentManager.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/AudioSource.h"
#include "engine/object/TextAsset.h"
#include "engine/particles/EllipsoidParticleEmitter.h"
#include "engine/particles/ParticleRandom.h"
#include "engine/render/lights/LightmapSettings.h"
#include "engine/scene/PlayerState.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/scene/time/TimeManager.h"
#include "platform/overlay/Keyboard.h"
#include "tests/engine/player/PlayerFixture.h"
#include "tests/support/TestSounds.h"

namespace vexil {
namespace {

using testing::ElementsAre;

using PlayerTest = PlayerFixture;

/// What a level plays from its start: 5000 frames of a quarter of full scale.
void AddRadio(BundleAuthor& bundle, const char* level) {
    const std::string file = MakeWav(Signal(5000, 0.25f));
    // The clip lies in the shared file whichever level holds the source, so a source in level0
    // refers across files.
    AudioClip& clip = bundle.Add<AudioClip>("sharedassets0.assets");
    clip.SetAudioData({.is3D = false}, {file.begin(), file.end()});
    bundle.AddComponent<AudioSource>(level, bundle.AddGameObject(level, "radio")).SetAudioClip(&clip);
}

TEST_F(PlayerTest, StartsFromTheMandatoryManagersAlone) {
    ASSERT_TRUE(Start({}));
    EXPECT_EQ(ValidateManagerTable(), "");
    EXPECT_EQ(GetLoadedLevel(), 0);
}

TEST_F(PlayerTest, RunTimeInstanceIDsBeginBelowThoseOfTheManagers) {
    // IDs are never used twice, so only a new process shows the first.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // Runs in the child process of the death test below. In the threadsafe style that child starts
    // the program afresh and runs only this test, so no earlier object has used up an ID. Only the
    // exit status gets back, hence the bool.
    const auto isFirstID = [this](InstanceID expected) {
        Build({});
        const bool isFirst = StartEngine() && CreateObject<TextAsset>().GetInstanceID() == expected;
        // _exit runs no destructors, so the bundle has to be released by hand.
        m_Bundle.reset();
        return isFirst;
    };
    EXPECT_EXIT(_exit(isFirstID(-10002) ? 0 : 1), testing::ExitedWithCode(0), "");
}

TEST_F(PlayerTest, SaysWhyItCannotStart) {
    EXPECT_FALSE(PlayerInitEngineNoGraphics("/nowhere/Data", "/nowhere"));
    EXPECT_TRUE(m_Log.Contains("No mainData file was found, quitting player!\n"));

    // Each failed start is followed by PlayerShutdown, so that the next attempt begins from
    // nothing.
    EXPECT_FALSE(Start([](BundleAuthor& bundle) { bundle.managers[kBuildSettingsIndex] = nullptr; }));
    EXPECT_TRUE(m_Log.Contains("PlayerInitEngineNoGraphics settings: Could not preload global game manager #11\n"));
    PlayerShutdown();

    // An object of the wrong class gets past the first stage, which stopped at the missing manager
    // above, and is refused in the graphics stage.
    EXPECT_FALSE(Start([](BundleAuthor& bundle) { bundle.managers[kTagManagerIndex] = &CreateObject<TimeManager>(); }));
    EXPECT_TRUE(m_Log.Contains("PlayerInitEngineGraphics: Could not load global game manager #2\n"));
    PlayerShutdown();

    Build([](BundleAuthor& bundle) {
        GameObject& hero = bundle.AddGameObject("mainData", "hero");
        // The reference makes mainData depend on resources.assets. With that file deleted the
        // engine itself still starts, and the failure comes only when the first level is loaded.
        bundle.AddComponent<Probe>("mainData", hero).target = &bundle.Add<TextAsset>("resources.assets");
    });
    ASSERT_TRUE(DeleteFileOrDirectory(m_Bundle->GetDataFolder() + "/resources.assets"));
    EXPECT_TRUE(StartEngine() && !PlayerLoadFirstLevel());
    EXPECT_TRUE(m_Log.Contains("cannot start without its data file 'resources.assets'"));
}

TEST_F(PlayerTest, PausingIsAnnouncedOnceAndItsTimeNeverReachesTheGame) {
    ASSERT_TRUE(Start());
    for (int frame = 0; frame < 3; ++frame) RunFrame();
    Probe::TakeJournal();

    SetPlayerPause(PlayerState::kPaused);
    // The repeated pause changes nothing, so the journal holds one "true" and one "false".
    SetPlayerPause(PlayerState::kPaused);
    SetPlayerPause(PlayerState::kRunning);
    EXPECT_THAT(Probe::TakeJournal(), ElementsAre("hero:OnApplicationPause true", "hero:OnApplicationPause false"));
    // A minute goes by before this frame, yet the game sees its usual 0.02 seconds.
    RunFrame(60);
    EXPECT_FLOAT_EQ(GetTimeManager().GetDeltaTime(), 0.02f);

    Probe::TakeJournal();
    PlayerShutdown();
    // Scripts hear of the quit while they are still enabled.
    EXPECT_THAT(Probe::TakeJournal(), ElementsAre("hero:OnApplicationQuit", "hero:Disable", "hero:Destroy"));
}

TEST_F(PlayerTest, APauseHoldsTheSound) {
    ASSERT_TRUE(Start([](BundleAuthor& bundle) { AddRadio(bundle, "mainData"); }));
    RunFrame();
    Recording heard;
    heard.Start(GetAudioManager().GetSystem());
    // Only the last sample counts, since earlier ones belong to the state before. Three frames
    // take at most 3 * 882 = 2646 of the radio's 5000, so the silence cannot be the end of the
    // clip.
    for (const auto& [state, level] : {std::pair{PlayerState::kPaused, 0.0f}, {PlayerState::kRunning, 0.25f}}) {
        SetPlayerPause(state);
        RunFrame();
        EXPECT_EQ(heard.left.back(), level);
    }
}

TEST_F(PlayerTest, ANewLevelDoesNotMakeUpForItsLoadAndFirstPicture) {
    ASSERT_TRUE(Start());
    for (int frame = 0; frame < 3; ++frame) RunFrame();
    ChangeLevel(1);
    RunFrame(0.3);
    EXPECT_FLOAT_EQ(GetTimeManager().GetDeltaTime(), 0.02f);
}

TEST_F(PlayerTest, ALevelAskedForDuringShutdownIsNeverLoaded) {
    ASSERT_TRUE(Start());
    FindProbe("hero").on["Destroy"] = [] { LoadLevel({}, 1, LevelLoadMode::kSingle, true); };
    PlayerShutdown();

    // A request left over from the first game would be carried out by this second one, and would
    // bring in the enemy of level 1.
    ASSERT_TRUE(Start());
    EXPECT_FALSE(m_Log.Contains("Unloading"));
    EXPECT_EQ(GameObject::Find("enemy"), nullptr);
}

TEST_F(PlayerTest, FindsLevelsByNameAndIndex) {
    ASSERT_TRUE(Start());
    // The name is matched without regard to case. Index 0 lives in mainData, so level files count
    // from one less than the index: index 1 is level0, though its shared file is sharedassets1.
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
    GameObject& sword = *GameObject::Find("hero/sword")->GetGameObject();
    // Tells whether the sword is still loaded. It is asked first in the check below, so the plain
    // reference is read only if the object is alive.
    const PPtr<GameObject> kept = &sword;
    DontDestroyOnLoad(sword);
    // Being kept must not wake an object: the sword has to arrive in the new level still inactive.
    sword.DeactivateComponents();
    OpenKeyboard({});
    ChangeLevel(1);
    EXPECT_FALSE(IsKeyboardActive()) << "it would take the keys of the new level";

    std::vector<std::string> journal = Probe::TakeJournal();
    // Only the first five lines matter here. A shorter journal would be padded with empty strings
    // and fail the comparison. The kept hero is disabled before the change and enabled again after
    // the new level's enemy, and only then told of the level.
    journal.resize(5);
    EXPECT_THAT(journal, ElementsAre("hero:Disable", "enemy:Enable", "hero:OnTransformChanged 11", "hero:Enable",
                                     "hero:OnLevelWasLoaded 1"));
    EXPECT_EQ(GetLoadedLevel(), 1);
    EXPECT_TRUE(kept.GetIfLoaded() && !sword.IsActive());
    EXPECT_EQ(GameObject::Find("lamp"), nullptr);
    // Keeping an object leaves no trace in its flags: the component has the one set above, the
    // game object none.
    EXPECT_EQ(hero.GetHideFlags(), kHideFlagHidden);
    EXPECT_EQ(hero.GetGameObject()->GetHideFlags(), kHideFlagsNone);
}

TEST_F(PlayerTest, ParticlesComeOutTheSameEachTimeALevelIsPlayed) {
    ASSERT_TRUE(Start());
    // Moves the generator off its starting point, so that the check fails unless the level change
    // puts it back.
    gParticleRandom.ellipsoidEmitter.Next();
    ChangeLevel(1);
    EXPECT_EQ(gParticleRandom.ellipsoidEmitter.Next(), ParticleRandom().ellipsoidEmitter.Next());
}

TEST_F(PlayerTest, AKeptChildOutlivesAParentThatIsNotKept) {
    ASSERT_TRUE(Start());
    GameObject::Find("hero")->SetPosition({1, 2, 3});
    DontDestroyOnLoad(*GameObject::Find("hero/sword")->GetGameObject());
    ChangeLevel(1);

    const Transform* sword = GameObject::Find("/sword");
    ASSERT_NE(sword, nullptr);
    // The sword had its place from the hero. Cut loose, it must keep its position in the world and
    // become a root itself.
    EXPECT_EQ(sword->GetPosition(), Vector3f(1, 2, 3));
    EXPECT_EQ(GameObject::Find("hero"), nullptr);
}

TEST_F(PlayerTest, SmokeOfANewLevelRisesWhereAScriptPlacesIt) {
    ASSERT_TRUE(Start([](BundleAuthor& bundle) {
        AuthorGame(bundle);
        GameObject& smoke = bundle.AddGameObject("level0", "smoke");
        // So high a rate gives particles within a single frame. The check that the array is not
        // empty matters too, since the loop after it would accept an empty one.
        bundle.AddComponent<EllipsoidParticleEmitter>("level0", smoke).GetSettings().maxEmission = 1000;
    }));
    Probe& hero = FindProbe("hero");
    DontDestroyOnLoad(hero);
    hero.on["Update"] = [] {
        // The hero outlives the change, and its Update also runs while there is no smoke. The
        // emitter must wait for this move, or particles would start at the stored place, far from
        // x = 100.
        if (Transform* smoke = GameObject::Find("smoke")) smoke->SetPosition({100, 0, 0});
    };
    ChangeLevel(1);
    RunFrame();

    const ParticleArray& particles = GameObject::Find("smoke")->FindComponent<ParticleEmitter>()->GetParticles();
    EXPECT_FALSE(particles.empty());
    for (const Particle& particle : particles) EXPECT_NEAR(particle.position.x, 100, 5);
}

TEST_F(PlayerTest, AnAdditiveLoadStreamsInBesideTheSceneWhileFramesRun) {
    ASSERT_TRUE(Start([](BundleAuthor& bundle) {
        AuthorGame(bundle);
        bundle.Add<LightmapSettings>("level0");
    }));
    // The load advances only as frames run, so the loop below has to keep running them until it is
    // done.
    const auto load = LoadLevel("Stage", kNoLevelIndex, LevelLoadMode::kAdditive, false);
    while (!load->IsDone()) RunFrame();

    EXPECT_NE(GameObject::Find("lamp"), nullptr);
    EXPECT_NE(FindProbe("enemy").target.GetIfLoaded(), nullptr);
    EXPECT_EQ(GetLoadedLevel(), 0);
    EXPECT_EQ(Object::FindObjectsOfClass(ClassID::kLightmapSettings).size(), 1u) << "the scene's own";
    // The level's file must not stay open once its objects are in.
    EXPECT_FALSE(AccessPersistentManager().IsFileOpen(GetLevelPathsToLoad("Stage", kNoLevelIndex)->level));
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
    // The restart adds nothing to the recording: it holds the one frame played before, 882
    // samples.
    EXPECT_EQ(heard.left, Signal(882, 0.25f));
    heard.Start(GetAudioManager().GetSystem());
    RunFrame();
    // The source does not resume by itself after a restart. The frame before this call is silent,
    // so the sound sets in at sample 882.
    GameObject::Find("radio")->FindComponent<AudioSource>()->Play();
    RunFrame();
    EXPECT_EQ(FindOnset(heard.left), 882u);
    EXPECT_EQ(heard.left.back(), 0.25f);

    AudioClip& clip = *GameObject::Find("radio")->FindComponent<AudioSource>()->GetAudioClip();
    // A copy of a copy must carry enough to build its sound again, which the second restart below
    // puts to the test.
    auto& copy = static_cast<AudioClip&>(*CloneObjectNamed(*CloneObjectNamed(clip)));
    EXPECT_EQ(copy.GetLength(), clip.GetLength());
    GetAudioManager().ReinitChime();
    EXPECT_EQ(copy.GetLength(), clip.GetLength());
}

TEST_F(PlayerTest, ASoundInANewLevelIsHeardFromItsStartHoweverLongThatLoads) {
    ASSERT_TRUE(Start([](BundleAuthor& bundle) {
        AuthorGame(bundle);
        AddRadio(bundle, "level0");
    }));
    // The hero is not kept, so its destruction during the change makes the load last a second
    // longer.
    FindProbe("hero").on["Destroy"] = [&] { m_Clock.Advance(1); };
    ChangeLevel(1);
    Recording heard;
    heard.Start(GetAudioManager().GetSystem());
    RunFrame(0.2);
    // At 882 samples per 0.02 seconds the frame covers 8820, enough for the whole clip. An end at
    // exactly 5000 means that it began with the recording; had the second of loading counted, the
    // clip would have been over before.
    EXPECT_EQ(FindEnd(heard.left), 5000u);
}

TEST_F(PlayerTest, ACopyOfAStreamedClipStreamsToo) {
    const std::string file = MakeWav(Signal(5000, 0.25f));
    Build([&](BundleAuthor& bundle) {
        // In place of the bytes, whose number comes first, stands where they begin in the image.
        AudioClip& clip = bundle.Add<AudioClip>("sharedassets0.assets");
        // Only the length is real. The zeros are read as offset 0, where the file written below
        // has its first byte.
        clip.SetAudioData({.loadKind = AudioClip::LoadKind::kStreamFromFile}, std::vector<uint8_t>(file.size()));
        bundle.AddComponent<AudioSource>("mainData", bundle.AddGameObject("mainData", "radio")).SetAudioClip(&clip);
    });
    // Must come after Build, which makes the folder, and before the engine loads the clip.
    std::ofstream(m_Bundle->GetDataFolder() + "/sharedassets0.assets.streamingResourceImage") << file;
    ASSERT_TRUE(StartEngine() && PlayerLoadFirstLevel());
    AudioClip& clip = *GameObject::Find("radio")->FindComponent<AudioSource>()->GetAudioClip();
    EXPECT_TRUE(clip.GetMode() & Chime::kModeStream);
    EXPECT_GT(clip.GetLength(), 0);
    EXPECT_EQ(static_cast<AudioClip&>(*CloneObjectNamed(clip)).GetLength(), clip.GetLength());
}

TEST_F(PlayerTest, FiftyLevelChangesLeaveTheObjectCountFlat) {
    ASSERT_TRUE(Start());
    // The count is taken after a level change, so that both sides of the comparison have gone
    // through the same unloading.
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
