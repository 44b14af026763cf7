#include "engine/assets/AssetsForCopies.h"

#include <algorithm>
#include <functional>
#include <vector>

#include "engine/object/Object.h"
#include "engine/transfer/PPtrRemapTransfer.h"

namespace vexil {
namespace {

constexpr size_t kFewAssets = 32;
/// In a large scene a search takes milliseconds, so it waits for one more asset for each so many components.
constexpr size_t kComponentsPerAsset = 64;

/// In descending order, as the instance IDs of new objects count down.
std::vector<InstanceID> gAssets;
size_t gSearchAbove = kFewAssets;

/// Finds out which of the assets are referred to.
class UsedAssets final : public GenerateIDFunctor {
public:
    InstanceID GenerateInstanceID(InstanceID id, MetaFlags) override {
        const auto asset = std::ranges::lower_bound(gAssets, id, std::greater());
        if (asset != gAssets.end() && *asset == id) m_IsUsed[asset - gAssets.begin()] = true;
        return id;
    }

    bool Contains(size_t index) const { return m_IsUsed[index]; }

private:
    std::vector<bool> m_IsUsed = std::vector<bool>(gAssets.size());
};

/// Scripts and transforms are many, and refer to none.
bool CanUseAssets(const Object& component) {
    return component.GetClassID() != ClassID::kMonoBehaviour && component.GetClassID() != ClassID::kTransform;
}

}  // namespace

void AddAssetForCopies(Object& asset) {
    gAssets.push_back(asset.GetInstanceID());
}

void DeleteUnusedAssetsForCopies() {
    if (gAssets.size() <= gSearchAbove) return;

    const std::vector<Object*> components = Object::FindObjectsOfClass(ClassID::kComponent);
    UsedAssets used;
    PPtrRemapTransfer transfer(used, kTransferAssetCollection, /*writeBack=*/false);
    for (Object* component : components) {
        if (CanUseAssets(*component)) component->VirtualTransferRemap(transfer);
    }

    std::vector<InstanceID> remaining;
    for (size_t i = 0; i < gAssets.size(); ++i) {
        if (used.Contains(i)) {
            remaining.push_back(gAssets[i]);
        } else {
            Object::DeleteObject(Object::FindLoadedObject(gAssets[i]));
        }
    }
    gAssets = std::move(remaining);
    gSearchAbove = std::max(kFewAssets, 2 * gAssets.size() + components.size() / kComponentsPerAsset);
}

}  // namespace vexil
