#pragma once

#include <string>

// Where the application keeps what belongs to the user. Each folder is created when it is asked for; the answer is
// empty if the user has no home or the folder cannot be made. Each application has its own, named after it.

namespace vexil {

/// Before any folder is asked for. A game without a name has the engine's.
void SetApplicationName(const std::string& name);
const std::string& GetApplicationName();

/// $XDG_DATA_HOME/<the application's name>: preferences and the social client's data.
std::string GetUserDataFolder();

/// Files that scripts want to keep; inside the user data folder.
std::string GetDocumentsPath();

/// $XDG_CACHE_HOME/<the application's name>: files that can be fetched or made again.
std::string GetCachesPath();

inline std::string GetPersistentDataPath() {
    return GetDocumentsPath();
}

inline std::string GetTemporaryCachePath() {
    return GetCachesPath();
}

}  // namespace vexil
