#include "engine/web/CachedDownload.h"

#include "base/text/PathNames.h"
#include "engine/assets/PersistentManager.h"

namespace vexil {

std::shared_ptr<CachedDownload> CachedDownload::Open(const DownloadKey& key) {
    std::vector caches = GetCachingManager().furtherCaches;
    caches.insert(caches.begin(), GetCachingManager().currentCache);
    for (const std::shared_ptr<Cache>& cache : caches) {
        const std::string folder = cache ? cache->GetFolder(key) : std::string();
        if (std::optional info = folder.empty() ? std::nullopt : ReadCacheInfoFile(folder)) {
            return std::shared_ptr<CachedDownload>(new CachedDownload(folder, std::move(*info)));
        }
    }
    return nullptr;
}

CachedDownload::CachedDownload(const std::string& folder, CacheInfo info) : m_Info(std::move(info)) {
    if (m_InfoFile.Open(AppendPathName(folder, kCacheInfoFileName), File::Mode::kRead)) {
        m_InfoFile.Lock(File::LockMode::kShared, /*block=*/true);
    }

    PersistentManager& persistent = AccessPersistentManager();
    for (const std::string& name : m_Info.files) {
        if (!IsCacheFileName(name) || persistent.IsFileOpen(name)) continue;
        if (persistent.SetPathRemap(name, AppendPathName(folder, name))) m_OpenFiles.push_back(name);
    }
}

CachedDownload::~CachedDownload() {
    if (PersistentManager* persistent = FindPersistentManager()) {
        for (const std::string& name : m_OpenFiles) persistent->SetPathRemap(name, {});
    }
    CloseFiles();
}

}  // namespace vexil
