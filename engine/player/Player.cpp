/*
 * Takes the player from an empty process to a loaded first level and back. Each of the two engine
 * stages is followed by loading managers from the main data file, whose error text is printed and
 * turned into false. The first level is loaded through the preload manager, but the call waits for
 * it to finish. Shutdown copes with a start that stopped half-way by checking which managers
 * exist.
 */
#include "engine/player/Player.h"

#include <memory>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/PathNames.h"
#include "base/threads/CurrentThread.h"
#include "engine/assets/BuiltinResourceTable.h"
#include "engine/assets/PersistentManager.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/host/PlayerPrefs.h"
#include "engine/host/QuitRequest.h"
#include "engine/host/ScreenManager.h"
#include "engine/input/Touches.h"
#include "engine/player/GlobalManagers.h"
#include "engine/player/Modules.h"
#include "engine/player/PlayerLoop.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/PlayerState.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/TimeManager.h"
#include "engine/settings/BuildSettings.h"

namespace vexil {
namespace {

// Null until the main data file has been found, which PlayerShutdown takes as the sign that there
// is no engine to shut down.
std::unique_ptr<PersistentManager> gPersistentManager;

void PrepareQuit() {
    // The input manager stands in for the rest: if it is missing, the start did not get far enough
    // for anyone to be told.
    if (!GetManagerFromContext(kInputManagerIndex)) return;

    // Set before the message goes out, so that scripts which receive it already find the request
    // in place.
    SetQuitRequested(true);
    SendMessageToAllGameObjects(messages::kOnApplicationQuit);
    CallManager(kNetworkManagerIndex, &GameManager::NotifyQuit);
    CallManager(kMasterServerInterfaceIndex, &GameManager::NotifyQuit);
    GetScreenManager().SetCursorInsideWindow(false);
    StopPreloadManager();
}

/// Without one of them the game would go on with an empty picture.
bool HasFilesOfFirstLevel() {
    PersistentManager& persistent = AccessPersistentManager();
    // Held until the return, because the file pointers and the list of external references belong
    // to the persistent manager.
    const auto lock = persistent.Lock();
    const SerializedFile* mainData = persistent.GetSerializedFile(kMainDataFileName);
    if (!mainData) return false;
    for (const FileIdentifier& external : mainData->GetExternalRefs()) {
        if (persistent.GetSerializedFile(external.pathName)) continue;
        LogError("The game cannot start without its data file '" + external.pathName + "', which cannot be read.");
        return false;
    }
    return true;
}

}  // namespace

bool PlayerInitEngineNoGraphics(const std::string& dataFolder, const std::string& applicationFolder) {
    CurrentThread::MarkAsMain();
    SetQuitRequested(false);
    if (!IsFileCreated(AppendPathName(dataFolder, kMainDataFileName))) {
        PrintConsole("No mainData file was found, quitting player!\n");
        return false;
    }

    gPersistentManager = std::make_unique<PersistentManager>();
    // With "/game" as the application folder, the built-in resources are looked for in
    // "/game/Data", under their own file name.
    gPersistentManager->SetPathRemap(
        kBuiltinResourcesPath,
        AppendPathName(AppendPathName(applicationFolder, kDataFolderName), kBuiltinResourcesFileName));
    // From here on the bare name of the main data file is enough, and the later stages rely on
    // that.
    SetCurrentDirectory(dataFolder);

    InitializeEngine();
    // A failure here leaves hooks and classes in place; PlayerShutdown takes them down.
    const std::string error = PlayerPreloadGlobalManagers(kMainDataFileName);
    if (!error.empty()) PrintConsole("PlayerInitEngineNoGraphics settings: %s\n", error.c_str());
    return error.empty();
}

bool PlayerInitEngineGraphics() {
    InitializeEngineGraphics();
    // Visits the preloaded slots again as well. A slot for which the file holds no global manager
    // gets a default one and is no error.
    const std::string error = PlayerLoadGlobalManagers(kMainDataFileName);
    if (!error.empty()) {
        PrintConsole("PlayerInitEngineGraphics: %s\n", error.c_str());
        return false;
    }
    return true;
}

bool PlayerLoadFirstLevel() {
    ForcePlayerState(PlayerState::kRunning);
    ResetPlayerLoop();
    // Assigns a whole new state, so objects kept during an earlier run are forgotten too.
    GetLevelState() = {.loadedLevel = 0};
    RebuildManagerTable();
    ApplyScreenShape();

    // They were opened before the scripts were there. Opened again, they are checked against their stored fields too.
    for (const char* file : {kMainDataFileName, kBuiltinResourcesPath}) AccessPersistentManager().CloseFile(file);
    if (!HasFilesOfFirstLevel()) return false;
    const auto load = LoadLevel({}, 0, LevelLoadMode::kMainData, true);
    GetPreloadManager().WaitForAllAsyncOperationsToComplete();
    // Done after the wait, so that time starts with the level in place and not with its load.
    GetTimeManager().ResetTime();
    // There may be no load at all, and one that is done may still have failed, hence three tests.
    return load && load->IsDone() && !load->HasFailed();
}

void PlayerShutdown(bool cleanupEngine) {
    ForcePlayerState(PlayerState::kPaused);
    PrepareQuit();
    PlayerPrefs::Sync();
    if (cleanupEngine && gPersistentManager) ShutdownEngine();
    // Once more, because scripts also save while they are being destroyed.
    PlayerPrefs::Sync();
    // Likewise, they may have asked for a level.
    DeletePreloadManager();
    InputShutdown();
    // Goes last, after the objects and the preload manager, which work with its files.
    gPersistentManager.reset();
}

}  // namespace vexil
