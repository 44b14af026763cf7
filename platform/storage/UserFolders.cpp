#include "platform/storage/UserFolders.h"

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "platform/Device.h"

namespace vexil {
namespace {

constexpr const char* kApplicationFolderName = "halvane";

std::string ProvideFolder(const std::string& parent, const char* name) {
    const std::string path = AppendPathName(parent, name);
    return IsAbsoluteFilePath(parent) && CreateDirectoryRecursive(path) ? path : std::string();
}

std::string GetBaseFolder(const char* variable, const char* defaultInHome) {
    const std::string chosen = GetHostSetting(variable);
    return IsAbsoluteFilePath(chosen) ? chosen : AppendPathName(GetHostSetting("HOME"), defaultInHome);
}

}  // namespace

std::string GetUserDataFolder() {
    return ProvideFolder(GetBaseFolder("XDG_DATA_HOME", ".local/share"), kApplicationFolderName);
}

std::string GetDocumentsPath() {
    return ProvideFolder(GetUserDataFolder(), "Documents");
}

std::string GetCachesPath() {
    return ProvideFolder(GetBaseFolder("XDG_CACHE_HOME", ".cache"), kApplicationFolderName);
}

}  // namespace vexil
