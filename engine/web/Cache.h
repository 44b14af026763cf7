#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace vexil {

/// Names a package in a cache.
struct DownloadKey {
    std::string name;
    int32_t version = 0;
};

/// Keeps unpacked packages on disk, a folder for each, within a budget: the oldest make room for new ones. Any thread
/// may use it.
class Cache {
public:
    struct Entry {
        std::string folder;
        uint64_t size;
        int32_t version;
    };

    /// Takes up the packages that earlier runs left under `name`.
    Cache(std::string name, uint64_t maximumBytes, int32_t expirationSeconds);

    /// A hash of the name, an at sign and the version.
    static std::string FolderNameForDownload(const DownloadKey& key);
    /// Where the package lies, if the cache holds it. Empty if the user has no data folder.
    std::string GetFolder(const DownloadKey& key) const;

    /// Makes a complete temporary folder the package of `key`, in place of the present one and of as many old ones as
    /// it needs room for. While the present one is in use it stays, and the new one is not needed. Answers the error,
    /// or null.
    const char* MoveIn(const std::string& temporaryFolder, const DownloadKey& key, uint64_t size);

    /// Registers a complete folder, or deletes it if it has expired and is not in use.
    void AddFolder(const std::string& folder, uint64_t size);

    /// Deletes the oldest folders that are not in use until so many bytes are free; none if that would not be enough.
    bool FreeSpace(uint64_t bytes);
    bool CanFreeSpace(uint64_t bytes) const;

    uint64_t GetBytesUsed() const;
    /// The oldest first.
    std::vector<Entry> GetEntries() const;

private:
    bool HasRoom(uint64_t bytesUsed, uint64_t bytes) const { return bytesUsed + bytes <= m_MaximumBytes; }
    void Forget(const std::string& folder);

    const std::string m_Name;
    const uint64_t m_MaximumBytes;
    const int32_t m_ExpirationSeconds;

    mutable std::recursive_mutex m_Mutex;
    std::multimap<int64_t, Entry> m_Entries;  ///< By time of writing.
};

/// The caches of the process. Main thread only; a download keeps the cache that it started with.
struct CachingManager {
    std::shared_ptr<Cache> currentCache;  ///< Takes the downloads; null until the application makes one.
    std::vector<std::shared_ptr<Cache>> furtherCaches;
};

CachingManager& GetCachingManager();

}  // namespace vexil
