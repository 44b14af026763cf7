#pragma once

#include <string>

// Where the application keeps what belongs to the user. Each folder is created when it is asked for; the answer is
// empty if the user has no home or the folder cannot be made.

namespace vexil {

/// $XDG_DATA_HOME/halvane: preferences and the social client's data.
std::string GetUserDataFolder();

/// Files that scripts want to keep; inside the user data folder.
std::string GetDocumentsPath();

/// $XDG_CACHE_HOME/halvane: files that can be fetched or made again.
std::string GetCachesPath();

inline std::string GetPersistentDataPath() {
    return GetDocumentsPath();
}

inline std::string GetTemporaryCachePath() {
    return GetCachesPath();
}

}  // namespace vexil
