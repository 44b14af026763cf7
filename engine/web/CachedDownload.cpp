/*
 * Finds a package in the caches, locks it and hands its files to the persistent manager. The
 * current cache is asked first, then the further ones. A package already in use is found by its
 * folder and shared, so its files are added and its lock is taken just once.
 */
#include "engine/web/CachedDownload.h"

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "engine/assets/PersistentManager.h"

namespace vexil {

namespace {

// Weak, so that the last user's release ends the download and its lock.
std::map<std::string, std::weak_ptr<CachedDownload>> gDownloadsInUse;  ///< By folder.

}  // namespace

std::shared_ptr<CachedDownload> CachedDownload::Open(const DownloadKey& key) {
    std::erase_if(gDownloadsInUse, [](const auto& entry) { return entry.second.expired(); });
    std::vector caches = GetCachingManager().furtherCaches;
    caches.insert(caches.begin(), GetCachingManager().currentCache);
    for (const std::shared_ptr<Cache>& cache : caches) {
        const std::string folder = cache ? cache->GetFolder(key) : std::string();
        // Nothing is filed under an empty folder name, so a cache without the package is passed
        // over.
        if (const auto shared = gDownloadsInUse.find(folder); shared != gDownloadsInUse.end()) {
            const std::shared_ptr download = shared->second.lock();
            download->OfferFiles(folder);
            return download;
        }
        if (std::optional info = folder.empty() ? std::nullopt : ReadCacheInfoFile(folder)) {
            std::shared_ptr<CachedDownload> download(new CachedDownload(std::move(*info)));
            // A package that is found but cannot be used ends the search.
            if (!download->Use(folder)) return nullptr;
            gDownloadsInUse[folder] = download;
            return download;
        }
    }
    return nullptr;
}

bool CachedDownload::Use(const std::string& folder) {
    const std::string infoPath = AppendPathName(folder, kCacheInfoFileName);
    const bool isLocked = m_InfoFile.Open(infoPath, File::Mode::kRead, File::kSilent) &&
                          m_InfoFile.Lock(File::LockMode::kShared, /*block=*/true);
    // A download that ended just now may have taken the room.
    if (!isLocked || !IsFileCreated(infoPath)) return false;
    std::vector<std::string> names = m_Info.files;
    // The names come from disk; one with a slash could lead out of the folder.
    std::erase_if(names, [](const std::string& name) { return !IsCacheFileName(name); });
    if (!AddFiles(names)) return false;
    OfferFiles(folder);
    return true;
}

void CachedDownload::OfferFiles(const std::string& folder) const {
    for (const auto& [name, path] : GetPaths()) {
        AccessPersistentManager().SetDownloadedFile(path, AppendPathName(folder, name));
    }
}

CachedDownload::~CachedDownload() {
    // Runs before the members are destroyed, so the paths are withdrawn while `m_InfoFile` still
    // holds its lock.
    RemoveFiles();
}

}  // namespace vexil
