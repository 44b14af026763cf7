/*
 * Keeps a multimap from lower-case paths to assets, filled from stored data or by `AddResource`,
 * and lowers the case of each path it is asked for.
 */
#include "engine/assets/ResourceManager.h"

#include "base/text/Strings.h"
#include "engine/object/DefineTransfer.h"
#include "engine/object/ManagerTable.h"

namespace vexil {

template <class Pass>
void ResourceManager::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    // Stored keys are taken as they are, so they must already be lower case or no lookup finds
    // them.
    transfer.Transfer(m_Container, "m_Container");
}

VEXIL_DEFINE_TRANSFER(ResourceManager)

std::vector<PPtr<Object>> ResourceManager::FindResourcesByPath(std::string_view path) const {
    std::vector<PPtr<Object>> assets;
    const auto [first, last] = m_Container.equal_range(ToLowerString(path));
    for (auto entry = first; entry != last; ++entry) assets.push_back(entry->second);
    return assets;
}

void ResourceManager::AddResource(std::string_view path, PPtr<Object> asset) {
    m_Container.emplace(ToLowerString(path), asset);
}

ResourceManager& GetResourceManager() {
    return GetManager<ResourceManager>(kResourceManagerIndex);
}

}  // namespace vexil
