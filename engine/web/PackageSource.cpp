/*
 * Ties the files of a package to paths in the persistent manager, and loads the asset bundle among
 * them. `AddFiles` records the paths that loading and removal then go by.
 */
#include "engine/web/PackageSource.h"

#include "base/Log.h"
#include "engine/assets/AssetBundle.h"
#include "engine/assets/PersistentManager.h"

namespace vexil {
namespace {

PPtr<AssetBundle> FindBundleInFile(const std::string& path) {
    PersistentManager& persistent = AccessPersistentManager();
    // Held from finding the file to making the reference; released on return, before the caller
    // dereferences it.
    const auto lock = persistent.Lock();
    const SerializedFile* file = persistent.GetSerializedFile(path);
    for (const int32_t pathID : file ? file->GetAllLoadablePathIDs() : std::vector<int32_t>()) {
        if (file->GetClassID(pathID) != AssetBundle::kClassID) continue;
        return PPtr<AssetBundle>(persistent.GetInstanceIDFromPathAndFileID(path, pathID));
    }
    return {};
}

}  // namespace

bool PackageSource::AddFiles(const std::vector<std::string>& names) {
    const std::vector<std::string> paths = AccessPersistentManager().AddDownload(names);
    // Paths are kept even if there are fewer than names, so that `RemoveFiles` can withdraw them.
    for (size_t i = 0; i < paths.size(); ++i) m_Paths[names[i]] = paths[i];
    return paths.size() == names.size();
}

void PackageSource::RemoveFiles() const {
    PersistentManager* persistent = FindPersistentManager();
    if (!persistent) return;
    std::vector<std::string> paths;
    for (const auto& [name, path] : m_Paths) paths.push_back(path);
    persistent->RemoveDownload(paths);
}

AssetBundle* LoadAssetBundle(std::shared_ptr<const PackageSource> package) {
    if (!package) return nullptr;
    for (const auto& [name, path] : package->GetPaths()) {
        if (AssetBundle* bundle = FindBundleInFile(path).Dereference()) {
            // `package` is empty from here on, but the bundle now owns what the loop runs over,
            // and the function returns at once.
            bundle->m_Download = std::move(package);
            bundle->SetPersistent(false);  // So it can be deleted, and loaded again.
            return bundle;
        }
    }
    LogError("The package holds no asset bundle that can be loaded.");
    return nullptr;
}

}  // namespace vexil
