/*
 * Reads a level on the loading thread and hands it over on the main thread. `Perform` first loads
 * the assets that the shared-assets file lists and waits until the main thread has taken them;
 * then it reads the level's own objects, which stay in the list until `IntegrateMainThread` passes
 * them to the hook for the mode. The results need no lock of their own: the loading thread writes
 * them before it announces the main-thread step, and then it waits.
 */
#include "engine/assets/loading/PreloadLevelOperation.h"

#include "base/Log.h"
#include "engine/assets/PersistentManager.h"
#include "engine/assets/loading/PreloadData.h"
#include "engine/assets/loading/PreloadHooks.h"
#include "engine/assets/loading/PreloadManager.h"

namespace vexil {
namespace {

// Progress stays here from the end of reading until `SetDone` in the main-thread step makes it 1.
constexpr float kProgressWhenRead = 0.9f;

struct LevelContents {
    std::vector<int32_t> pathIDs;  ///< The level managers come first.
    size_t managerCount = 0;
};

/// A level file lists its managers first. The global ones are loaded already, and an added level brings only its
/// lightmaps. Nothing if the file is damaged so that a global manager would be loaded a second time.
std::optional<LevelContents> ChooseObjects(const SerializedFile& file, LevelLoadMode mode) {
    const ClassID wantedManagers =
        mode == LevelLoadMode::kAdditive ? ClassID::kLightmapSettings : ClassID::kLevelGameManager;
    LevelContents contents;
    auto entry = file.GetObjects().begin();
    const auto end = file.GetObjects().end();
    // Managers that are not wanted are stepped over, not kept. A file with three managers, one of
    // them the lightmap settings, and five other objects gives an added level six path IDs and a
    // `managerCount` of 1.
    for (; entry != end && Object::IsClassDerivedFrom(entry->classID, ClassID::kGameManager); ++entry) {
        if (Object::IsClassDerivedFrom(entry->classID, wantedManagers)) contents.pathIDs.push_back(entry->pathID);
    }
    contents.managerCount = contents.pathIDs.size();
    for (; entry != end; ++entry) {
        if (Object::IsClassDerivedFrom(entry->classID, ClassID::kGlobalGameManager)) return std::nullopt;
        contents.pathIDs.push_back(entry->pathID);
    }
    return contents;
}

}  // namespace

AsyncOperationRef<PreloadLevelOperation> PreloadLevelOperation::LoadLevel(std::string levelPath,
                                                                          std::string sharedAssetsPath, int levelIndex,
                                                                          LevelLoadMode mode,
                                                                          bool mustCompleteNextFrame) {
    AsyncOperationRef<PreloadLevelOperation> operation(new PreloadLevelOperation);
    operation->m_LevelPath = std::move(levelPath);
    operation->m_SharedAssetsPath = std::move(sharedAssetsPath);
    operation->m_LevelIndex = levelIndex;
    operation->m_Mode = mode;
    operation->m_MustCompleteNextFrame = mustCompleteNextFrame;
    // Comes last, because a running loading thread may take the operation as soon as it is queued,
    // and it reads the fields without a lock.
    GetPreloadManager().AddToQueue(*operation);
    return operation;
}

void PreloadLevelOperation::Perform() {
    PersistentManager& persistent = AccessPersistentManager();
    if (!m_SharedAssetsPath.empty()) LoadPreloadList();
    if (m_LevelPath.empty()) {
        // Without a level there is no main-thread step, so the operation has to call `SetDone`
        // itself.
        persistent.AllowIntegrationAndWait();
        SetDone();
        return;
    }

    persistent.LoadFileCompletelyThreaded(m_SharedAssetsPath);
    // The list has to be empty before the level's objects enter it, since those must not be
    // activated a few at a time.
    persistent.AllowIntegrationAndWait();
    // A failure doesn't end the operation here: the main-thread step still has to log it and call
    // `SetDone`.
    m_HasFailed = !LoadLevelObjects();
    SetProgress(kProgressWhenRead);
}

void PreloadLevelOperation::LoadPreloadList() {
    PersistentManager& persistent = AccessPersistentManager();
    // The lock also keeps the main thread from deleting the list while it is read.
    const auto lock = persistent.Lock();
    const InstanceID id = persistent.GetInstanceIDFromPathAndFileID(m_SharedAssetsPath, PreloadData::kPathID);
    // A file without a list preloads nothing, and an asset that can't be loaded doesn't make the
    // level fail.
    if (const auto* preload = ObjectCast<PreloadData>(persistent.LoadObjectOnLoadingThread(id))) {
        for (const PPtr<Object> asset : preload->m_Assets) persistent.LoadObjectOnLoadingThread(asset.GetInstanceID());
    }
}

bool PreloadLevelOperation::LoadLevelObjects() {
    PersistentManager& persistent = AccessPersistentManager();
    const auto lock = persistent.Lock();
    const SerializedFile* file = persistent.GetSerializedFile(m_LevelPath);
    if (!file) return false;

    const std::optional<LevelContents> contents = ChooseObjects(*file, m_Mode);
    if (!contents) return false;
    std::optional<std::vector<InstanceID>> ids = persistent.LoadLevelObjectsThreaded(m_LevelPath, contents->pathIDs);
    if (!ids) return false;
    // Both members are set only on success, so after a failure they are still empty and zero. The
    // count is right only while the IDs come in the order of `pathIDs`.
    m_LoadedObjects = std::move(*ids);
    m_LevelManagerCount = contents->managerCount;
    return true;
}

void PreloadLevelOperation::IntegrateMainThread() {
    const PreloadHooks& hooks = GetPreloadHooks();
    // Comes before the hooks so that the textures read with the level are uploaded when its
    // objects awaken.
    hooks.uploadQueuedTextures();

    const auto managers = std::span(m_LoadedObjects).first(m_LevelManagerCount);
    if (m_HasFailed) {
        LogError("The level file '" + m_LevelPath + "' couldn't be loaded because it is missing or damaged.");
    } else if (m_Mode == LevelLoadMode::kSingle) {
        hooks.completeLevelLoad(m_LevelIndex, m_LevelPath, managers);
    } else if (m_Mode == LevelLoadMode::kMainData) {
        hooks.finishMainDataLoad(managers);
    } else {
        // The scene stays, so the objects can awaken right here; in the other modes that is left
        // to the hook.
        AccessPersistentManager().IntegrateAllThreadedObjects();
        hooks.finishAdditiveLevelLoad(m_LevelPath, m_LoadedObjects);
    }
    // Comes after the hooks, because `WillReplaceScene` answers true for a single level only until
    // the operation is done.
    SetDone();
}

}  // namespace vexil
