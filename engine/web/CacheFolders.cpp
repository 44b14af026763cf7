/*
 * Gives download folders their places on disk and keeps the list that describes a finished one. A
 * download is written under a random name in the temporary folder. The writer and the reader of
 * the list share one text format: a negative marker, the time, the number of files, then a line
 * for each name. A separate sweep clears the temporary folder of what stopped processes left.
 */
#include "engine/web/CacheFolders.h"

#include <algorithm>
#include <ctime>
#include <random>

#include "base/File.h"
#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "platform/storage/UserFolders.h"

namespace vexil {

constexpr const char* kTemporaryFolderName = "Temp";

GUID NewGUID() {
    std::random_device random;
    GUID guid;
    for (uint8_t& byte : guid) byte = static_cast<uint8_t>(random());
    return guid;
}

std::string GUIDToString(const GUID& guid) {
    std::string text;
    // The byte 0x1F becomes "f1", so 16 bytes give 32 characters.
    for (const uint8_t byte : guid) text += Format("%x%x", byte & 0xF, byte >> 4);
    return text;
}

std::string GetCachePath(const std::string& subPath, bool create) {
    const std::string dataFolder = GetPersistentDataPath();
    if (dataFolder.empty()) return {};
    const std::string path = AppendPathName(AppendPathName(dataFolder, "Vexil"), subPath);
    // Without `create` the path is answered whether or not anything lies there.
    return !create || CreateDirectoryRecursive(path) ? path : std::string();
}

std::string NewTemporaryCacheFolder() {
    return GetCachePath(AppendPathName(kTemporaryFolderName, GUIDToString(NewGUID())), true);
}

void RemoveAbandonedDownloads() {
    const std::string path = GetCachePath(kTemporaryFolderName, false);
    std::set<std::string> folders;
    if (!path.empty()) GetFolderContentsAtPath(path, folders);
    for (const std::string& folder : folders) {
        // A new one is empty, until its writer has put a lock there.
        std::set<std::string> files;
        GetFolderContentsAtPath(folder, files);
        if (!files.empty() && !IsFileOrDirectoryInUse(folder)) DeleteFileOrDirectory(folder);
    }
}

bool IsCacheFileName(const std::string& name) {
    // The two reserved names would clash with the cache's own files, and a newline would turn one
    // name into two lines of the list.
    constexpr const char* kTaken[] = {"", ".", "..", kCacheInfoFileName, kCacheLockFileName};
    return name.find_first_of("/\n") == std::string::npos && std::ranges::count(kTaken, name) == 0;
}

size_t WriteCacheInfoFile(const std::string& folder, const std::vector<std::string>& files) {
    std::string text = Format("-1\n%ld\n%zu\n", std::time(nullptr), files.size());
    for (const std::string& name : files) text += name + "\n";

    File file;
    const bool isWritten =
        file.Open(AppendPathName(folder, kCacheInfoFileName), File::Mode::kWrite, File::kSilent | File::kRetry) &&
        file.Write(text.data(), text.size()) && file.Close();
    // The text has at least its first three lines, so 0 can only mean failure.
    return isWritten ? text.size() : 0;
}

std::optional<CacheInfo> ReadCacheInfoFile(const std::string& folder) {
    enum Line { kMarker, kTime, kCount, kFirstName };
    std::string text;
    ReadStringFromFile(text, AppendPathName(folder, kCacheInfoFileName));
    const std::vector<std::string> lines = SplitString(text, '\n');
    if (lines.size() < kFirstName || StringToInt(lines[kMarker]) >= 0) return std::nullopt;

    const int count = StringToInt(lines[kCount]);
    // A count of 3 needs at least 6 lines. This refuses a list that was cut short, and keeps
    // `names + count` within the vector.
    if (count < 0 || lines.size() - kFirstName < static_cast<size_t>(count)) return std::nullopt;
    const auto names = lines.begin() + kFirstName;
    return CacheInfo{std::strtoll(lines[kTime].c_str(), nullptr, 10), {names, names + count}};
}

}  // namespace vexil
