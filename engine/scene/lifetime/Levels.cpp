/*
 * Turns a level's name or index into the pair of files to load, queues the load, and holds the
 * state that outlasts a level. Loading first resolves the paths, then checks whether the old level
 * is just being left, so a level that can't be found is logged in either case.
 */
#include "engine/scene/lifetime/Levels.h"

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "engine/assets/PersistentManager.h"
#include "engine/settings/BuildSettings.h"

namespace vexil {
namespace {

constexpr std::string_view kDownloadedLevelPrefix = "BuildPlayer-";

LevelState gLevelState;

/// Empty if there is none.
std::string FindDownloadedLevel(const std::string& levelName) {
    return AccessPersistentManager().FindStreamedFile(std::string(kDownloadedLevelPrefix) + levelName);
}

}  // namespace

bool BuildPlayerFileExists(const std::string& levelName) {
    return !FindDownloadedLevel(levelName).empty();
}

std::optional<LevelPaths> GetLevelPathsToLoad(const std::string& name, int index) {
    if (index == kNoLevelIndex) {
        // Downloaded levels are looked up only for requests by name; an index goes straight to the
        // build settings. For the name "Cave" the streamed file is "BuildPlayer-Cave", and its
        // assets are in the file at the same path with ".sharedAssets" added.
        if (const std::string path = FindDownloadedLevel(name); !path.empty()) {
            return LevelPaths{path, path + ".sharedAssets", kNoLevelIndex};
        }
        index = GetBuildSettings().GetLevelIndex(name);
    }

    const std::string path = GetBuildSettings().GetLevelFileName(index);
    // Index 3 pairs the level file with "sharedassets3.assets". A level found by name also returns
    // its build index here, not kNoLevelIndex.
    if (!path.empty() && IsFileCreated(path)) return LevelPaths{path, Format("sharedassets%d.assets", index), index};

    LogError(
        Format("Level '%s' (%d) couldn't be loaded because it has not been added to the build settings.\n"
               "To add a level to the build settings use the menu File->Build Settings...",
               name.c_str(), index));
    return std::nullopt;
}

AsyncOperationRef<PreloadLevelOperation> LoadLevel(const std::string& name, int index, LevelLoadMode mode,
                                                   bool mustCompleteNextFrame) {
    const std::optional<LevelPaths> paths = GetLevelPathsToLoad(name, index);
    if (!paths) return nullptr;
    // Scripts are called as their objects go with the old level. A level that they load then would replace the new one.
    if (mode == LevelLoadMode::kSingle && gLevelState.isBeingLeft) return nullptr;
    return PreloadLevelOperation::LoadLevel(paths->level, paths->sharedAssets, paths->index, mode,
                                            mustCompleteNextFrame);
}

LevelState& GetLevelState() {
    return gLevelState;
}

std::string GetLoadedLevelName() {
    // A loaded file "BuildPlayer-Cave" in some folder gives "Cave", the name that
    // FindDownloadedLevel adds the prefix to again.
    const std::string file = GetLastPathNameComponent(gLevelState.loadedFile);
    return file.starts_with(kDownloadedLevelPrefix) ? file.substr(kDownloadedLevelPrefix.size())
                                                    : GetBuildSettings().GetLevelName(gLevelState.loadedLevel);
}

void DontDestroyOnLoad(const Object& object) {
    gLevelState.keptObjects.insert(object.GetInstanceID());
}

}  // namespace vexil
