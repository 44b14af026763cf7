#pragma once

#include "base/File.h"
#include "engine/web/Cache.h"
#include "engine/web/CacheFolders.h"
#include "engine/web/PackageSource.h"

namespace vexil {

/// A package of the download cache in use. The cache does not delete it to make room meanwhile.
class CachedDownload final : public PackageSource {
public:
    /// Null unless one of the caches holds the package. All who use it at the same time share it. Its levels
    /// come before those of the same names in packages that were opened earlier.
    static std::shared_ptr<CachedDownload> Open(const DownloadKey& key);
    ~CachedDownload() override;

    const CacheInfo& GetInfo() const { return m_Info; }

private:
    explicit CachedDownload(CacheInfo info) : m_Info(std::move(info)) {}

    bool Use(const std::string& folder);
    /// Makes its files the latest of their names.
    void OfferFiles(const std::string& folder) const;

    CacheInfo m_Info;
    File m_InfoFile;  ///< Holds the lock that marks the folder as in use.
};

}  // namespace vexil
