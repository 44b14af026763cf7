/*
 * Keeps downloaded packages in folders on disk and a list of them, keyed by time, in memory. The
 * constructor rebuilds the list from the folders that have an info file; `MoveIn` then swaps a
 * finished download into place, frees space and lists it. Folders found in use are neither
 * replaced nor deleted. Methods lock the mutex and call each other while holding it, so one thread
 * must be able to lock it again.
 */
#include "engine/web/Cache.h"

#include <lzma.h>

#include <cstdio>
#include <ctime>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "engine/web/CacheFolders.h"
#include "engine/web/WebStreamErrors.h"

namespace vexil {
namespace {

int32_t GetVersionOfFolder(const std::string& folder) {
    const std::string name = GetLastPathNameComponent(folder);
    // Undoes `FolderNameForDownload`: a name ending in "@7" gives 7, one without "@" gives 0.
    const size_t at = name.rfind('@');
    return at == std::string::npos ? 0 : StringToInt(name.substr(at + 1));
}

uint64_t MeasureFolder(const std::string& folder, const CacheInfo& info) {
    uint64_t size = GetFileLength(AppendPathName(folder, kCacheInfoFileName));
    for (const std::string& name : info.files) size += GetFileLength(AppendPathName(folder, name));
    return size;
}

bool Rename(const std::string& from, const std::string& to) {
    return std::rename(from.c_str(), to.c_str()) == 0;
}

}  // namespace

Cache::Cache(std::string name, uint64_t maximumBytes, int32_t expirationSeconds)
    : m_Name(std::move(name)), m_MaximumBytes(maximumBytes), m_ExpirationSeconds(expirationSeconds) {
    RemoveAbandonedDownloads();
    std::set<std::string> folders;
    if (const std::string path = GetCachePath(m_Name, false); !path.empty()) GetFolderContentsAtPath(path, folders);
    for (const std::string& folder : folders) {
        // A folder without a readable info file gets no entry, so its bytes are not counted and
        // `FreeSpace` passes it over.
        if (const std::optional info = ReadCacheInfoFile(folder)) AddFolder(folder, MeasureFolder(folder, *info));
    }
}

std::string Cache::FolderNameForDownload(const DownloadKey& key) {
    const uint64_t hash = lzma_crc64(reinterpret_cast<const uint8_t*>(key.name.data()), key.name.size(), 0);
    return Format("%016lx@%d", hash, key.version);
}

std::string Cache::GetFolder(const DownloadKey& key) const {
    return GetCachePath(AppendPathName(m_Name, FolderNameForDownload(key)), false);
}

const char* Cache::MoveIn(const std::string& temporaryFolder, const DownloadKey& key, uint64_t size) {
    const std::lock_guard lock(m_Mutex);
    if (GetCachePath(m_Name, true).empty()) return web_errors::kCannotMove;
    // Users of the present package go on with it, and so does anyone who asks for it again meanwhile.
    const std::string folder = GetFolder(key);
    // Null is the answer for success, yet the temporary folder is left where it is.
    if (IsFileOrDirectoryInUse(folder)) return nullptr;
    if (!CanFreeSpace(size)) return web_errors::kCacheIsFull;

    // The present package steps aside, so that it can come back if the new one does not get in.
    const std::string aside = temporaryFolder + ".old";
    const bool replaces = IsDirectoryCreated(folder);
    if (replaces && !Rename(folder, aside)) return web_errors::kCannotRemoveOld;
    if (!Rename(temporaryFolder, folder)) {
        if (replaces) Rename(aside, folder);
        return web_errors::kCannotMove;
    }
    if (replaces) DeleteFileOrDirectory(aside);

    // The old entry names the folder that now holds the new package; left in the list, it could
    // make `FreeSpace` delete what has just been moved in.
    Forget(folder);
    FreeSpace(size);
    AddFolder(folder, size);
    return nullptr;
}

void Cache::AddFolder(const std::string& folder, uint64_t size) {
    const int64_t time = ReadCacheInfoFile(folder).value_or(CacheInfo()).time;
    const std::lock_guard lock(m_Mutex);
    Forget(folder);
    // With an expiration of 3600 at time 10000, 6399 has expired and 6400 has not; a time of 0 or
    // less does not expire.
    const bool hasExpired = time > 0 && time < std::time(nullptr) - m_ExpirationSeconds;
    if (hasExpired && !IsFileOrDirectoryInUse(folder)) {
        DeleteFileOrDirectory(folder);
    } else {
        m_Entries.insert({time, {folder, size, GetVersionOfFolder(folder)}});
    }
}

void Cache::Forget(const std::string& folder) {
    std::erase_if(m_Entries, [&](const auto& entry) { return entry.second.folder == folder; });
}

bool Cache::CanFreeSpace(uint64_t bytes) const {
    const std::lock_guard lock(m_Mutex);
    uint64_t used = GetBytesUsed();
    for (const auto& [time, entry] : m_Entries) {
        // With entries of 40, 30 and 30 bytes and the first folder in use, `used` falls from 100
        // to 70 and then 40, stopping as soon as there is room.
        if (!HasRoom(used, bytes) && !IsFileOrDirectoryInUse(entry.folder)) used -= entry.size;
    }
    return HasRoom(used, bytes);
}

bool Cache::FreeSpace(uint64_t bytes) {
    const std::lock_guard lock(m_Mutex);
    // Nothing is deleted if even all idle folders together would not make enough room.
    if (!CanFreeSpace(bytes)) return false;

    uint64_t used = GetBytesUsed();
    for (auto entry = m_Entries.begin(); entry != m_Entries.end() && !HasRoom(used, bytes);) {
        const std::string& folder = entry->second.folder;
        // A folder already gone gives back its bytes as well; one that is in use or cannot be
        // deleted keeps its entry, so the room is tested again at the end.
        if (!IsDirectoryCreated(folder) || (!IsFileOrDirectoryInUse(folder) && DeleteFileOrDirectory(folder))) {
            used -= entry->second.size;
            entry = m_Entries.erase(entry);
        } else {
            ++entry;
        }
    }
    return HasRoom(used, bytes);
}

uint64_t Cache::GetBytesUsed() const {
    const std::lock_guard lock(m_Mutex);
    uint64_t used = 0;
    for (const auto& [time, entry] : m_Entries) used += entry.size;
    return used;
}

std::vector<Cache::Entry> Cache::GetEntries() const {
    const std::lock_guard lock(m_Mutex);
    std::vector<Entry> entries;
    for (const auto& [time, entry] : m_Entries) entries.push_back(entry);
    return entries;
}

CachingManager& GetCachingManager() {
    static CachingManager manager;
    return manager;
}

}  // namespace vexil
