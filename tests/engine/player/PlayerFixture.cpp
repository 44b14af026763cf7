/*
 * Writes a small game to disk, starts the player on it and advances it frame by frame. Build makes
 * the data folder, StartEngine brings the engine up from it, and Start does both and loads the
 * first level. Build has to come first, since StartEngine reads the folder of the current bundle.
 */
#include "tests/engine/player/PlayerFixture.h"

#include "engine/object/TextAsset.h"
#include "engine/object/UseClass.h"
#include "engine/player/Player.h"
#include "engine/player/PlayerLoop.h"
#include "engine/settings/BuildSettings.h"

namespace vexil {

PlayerFixture::~PlayerFixture() {
    // A test may have shut the player down already, so this can be a second call.
    PlayerShutdown();
    EXPECT_EQ(Object::GetLoadedObjectCount(), 0u);
}

void PlayerFixture::AuthorGame(BundleAuthor& bundle) {
    // The third level is listed but gets no file.
    GetBuildSettings().levels = {"Levels/Title.level", "Levels/Stage.level", "Levels/Unbuilt.level"};

    GameObject& hero = bundle.AddGameObject("mainData", "hero");
    bundle.AddComponent<Probe>("mainData", hero);
    bundle.AddGameObject("mainData", "sword", &hero);
    bundle.AddGameObject("mainData", "lamp");

    GameObject& enemy = bundle.AddGameObject("level0", "enemy");
    bundle.AddComponent<Probe>("level0", enemy).target = &bundle.Add<TextAsset>("sharedassets1.assets");
}

Probe& PlayerFixture::FindProbe(const char* name) {
    return *GameObject::Find(name)->FindComponent<Probe>();
}

void PlayerFixture::Build(const Author& author) {
    m_Bundle.emplace(author, UseClass<Probe>);
}

bool PlayerFixture::StartEngine() {
    UseClass<Probe>();
    return PlayerInitEngineNoGraphics(m_Bundle->GetDataFolder(), m_Bundle->GetPath()) && PlayerInitEngineGraphics();
}

bool PlayerFixture::Start(const Author& author) {
    Build(author);
    const bool started = StartEngine() && PlayerLoadFirstLevel();
    // Drops what the probes wrote during start-up, so a test sees only later entries.
    Probe::TakeJournal();
    return started;
}

void PlayerFixture::RunFrame(double seconds) {
    m_Clock.Advance(seconds);
    PlayerLoop();
}

void PlayerFixture::ChangeLevel(int index, LevelLoadMode mode) {
    // The level is only requested here, and the frame loads it.
    LoadLevel({}, index, mode, true);
    RunFrame();
}

}  // namespace vexil
