#include "engine/web/PackageSource.h"

#include "engine/assets/AssetBundle.h"
#include "engine/assets/PersistentManager.h"

namespace vexil {
namespace {

PPtr<AssetBundle> FindBundleInFile(const std::string& path) {
    PersistentManager& persistent = AccessPersistentManager();
    const auto lock = persistent.Lock();
    const SerializedFile* file = persistent.GetSerializedFile(path);
    for (const int32_t pathID : file ? file->GetAllLoadablePathIDs() : std::vector<int32_t>()) {
        if (file->GetClassID(pathID) != AssetBundle::kClassID) continue;
        return PPtr<AssetBundle>(persistent.GetInstanceIDFromPathAndFileID(path, pathID));
    }
    return {};
}

}  // namespace

void PackageSource::CloseFiles() const {
    PersistentManager* persistent = FindPersistentManager();
    if (!persistent) return;
    for (const std::string& path : m_OpenFiles) persistent->CloseFile(path);
}

AssetBundle* LoadAssetBundle(std::shared_ptr<const PackageSource> package) {
    if (!package) return nullptr;
    for (const std::string& path : package->GetOpenFiles()) {
        if (AssetBundle* bundle = FindBundleInFile(path).Dereference()) {
            bundle->m_Download = std::move(package);
            return bundle;
        }
    }
    return nullptr;
}

}  // namespace vexil
