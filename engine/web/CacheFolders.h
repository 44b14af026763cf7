#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The download cache on disk: under "Vexil" in the persistent data folder, a folder for each cache, and in that one
// for each package.

namespace vexil {

inline constexpr const char* kCacheInfoFileName = "__info";
inline constexpr const char* kCacheLockFileName = "__lock";

using GUID = std::array<uint8_t, 16>;

GUID NewGUID();
/// Two hexadecimal digits to a byte, the low one first.
std::string GUIDToString(const GUID& guid);

/// Empty if the user has no data folder, or if the folder was to be created and could not be.
std::string GetCachePath(const std::string& subPath, bool create);
/// A new, empty folder for a package that is being written; empty on failure.
std::string NewTemporaryCacheFolder();
/// Deletes the temporary folders of processes that ended while they were writing.
void RemoveAbandonedDownloads();

/// Whether a package may name a file so: it stays inside the folder, and the information file can list it.
bool IsCacheFileName(const std::string& name);

/// What a package's folder says of itself.
struct CacheInfo {
    int64_t time = 0;  ///< Of writing, in seconds since 1970.
    std::vector<std::string> files;
};

/// Answers the size of the file; 0 on failure.
size_t WriteCacheInfoFile(const std::string& folder, const std::vector<std::string>& files);
/// Nothing unless the file is there and whole.
std::optional<CacheInfo> ReadCacheInfoFile(const std::string& folder);

}  // namespace vexil
