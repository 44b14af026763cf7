/*
 * Builds the paths of the application's folders from the environment and the application's name,
 * and creates them on request. An empty string stands for failure and passes from one step to the
 * next. Nothing but the name is remembered, so each call works its path out anew.
 */
#include "platform/storage/UserFolders.h"

#include <algorithm>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "platform/Device.h"

namespace vexil {
namespace {

constexpr const char* kNameless = "Vexil";
constexpr size_t kLongestFolderName = 255;  ///< In bytes, on most file systems.

std::string gApplicationName = kNameless;

std::string GetApplicationFolderName() {
    std::string name = ToLowerString(gApplicationName);
    // `length` is measured in bytes and steps back over UTF-8 continuation bytes. If a character
    // of three bytes begins at byte 254, the cut at 255 would split it, so 254 bytes are kept.
    size_t length = std::min(name.size(), kLongestFolderName);
    while (length < name.size() && (name[length] & 0xC0) == 0x80) --length;  // Not within a character.
    name.resize(length);
    // A slash in the name would otherwise make a folder within a folder.
    std::ranges::replace(name, '/', '-');
    // A hidden folder, or the one above.
    if (name.starts_with('.')) name.front() = '-';
    return name;
}

std::string ProvideFolder(const std::string& parent, const std::string& name) {
    const std::string path = AppendPathName(parent, name);
    // A relative parent is refused, since its folder would depend on the current working
    // directory.
    return IsAbsoluteFilePath(parent) && CreateDirectoryRecursive(path) ? path : std::string();
}

std::string GetBaseFolder(const char* variable, const char* defaultInHome) {
    const std::string chosen = GetHostSetting(variable);
    // A relative path in the variable is treated as if it were not set.
    return IsAbsoluteFilePath(chosen) ? chosen : AppendPathName(GetHostSetting("HOME"), defaultInHome);
}

}  // namespace

// A change after a folder has been handed out sends later requests to another folder, while the
// files already written stay in the old one.
void SetApplicationName(const std::string& name) {
    gApplicationName = name.empty() ? kNameless : name;
}

const std::string& GetApplicationName() {
    return gApplicationName;
}

std::string GetUserDataFolder() {
    return ProvideFolder(GetBaseFolder("XDG_DATA_HOME", ".local/share"), GetApplicationFolderName());
}

std::string GetDocumentsPath() {
    return ProvideFolder(GetUserDataFolder(), "Documents");
}

std::string GetCachesPath() {
    return ProvideFolder(GetBaseFolder("XDG_CACHE_HOME", ".cache"), GetApplicationFolderName());
}

}  // namespace vexil
