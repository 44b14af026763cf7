#pragma once

#include <optional>
#include <set>

#include "engine/assets/loading/PreloadLevelOperation.h"
#include "engine/object/Object.h"

namespace vexil {

/// Stands for a level that is asked for by name, or that is not one of the build's.
constexpr int kNoLevelIndex = -1;

/// The two files of a level.
struct LevelPaths {
    std::string level;
    std::string sharedAssets;
    int index;

    bool operator==(const LevelPaths&) const = default;
};

/// Finds a level by `index` or, with `kNoLevelIndex`, by `name`; a downloaded level goes before one of the build.
/// Logs an error if there is none.
std::optional<LevelPaths> GetLevelPathsToLoad(const std::string& name, int index);

/// Whether a downloaded level of that name is at hand.
bool BuildPlayerFileExists(const std::string& levelName);

/// Queues the load of the level that `GetLevelPathsToLoad` finds; null if there is none, or if it would take the place
/// of the level that is just coming.
AsyncOperationRef<PreloadLevelOperation> LoadLevel(const std::string& name, int index, LevelLoadMode mode,
                                                   bool mustCompleteNextFrame);

/// What the player remembers from one level to the next.
struct LevelState {
    int loadedLevel = kNoLevelIndex;
    bool isBeingLeft = false;  ///< Its scripts hear that they go.
    std::string loadedFile;
    std::set<InstanceID> keptObjects;
};

LevelState& GetLevelState();

inline int GetLoadedLevel() {
    return GetLevelState().loadedLevel;
}

/// The name by which the loaded level is found again, also if it is a downloaded one.
std::string GetLoadedLevelName();

/// Lets an object, with its components and children, survive level changes.
void DontDestroyOnLoad(const Object& object);

}  // namespace vexil
