#pragma once

#include <map>
#include <memory>

#include "engine/object/NamedObject.h"
#include "engine/object/PPtr.h"

namespace vexil {

/// One entry of a bundle.
struct AssetInfo {
    static const char* GetTypeString() { return "AssetInfo"; }

    template <class Pass>
    void Transfer(Pass& transfer) {
        transfer.Transfer(preloadIndex, "preloadIndex");
        transfer.Transfer(preloadSize, "preloadSize");
        transfer.Transfer(asset, "asset");
    }

    /// The range of the bundle's preload table that the asset needs.
    int32_t preloadIndex = 0;
    int32_t preloadSize = 0;
    PPtr<Object> asset;
};

/// The directory of a downloadable bundle of assets. It outlives level changes, but keeps none of its assets loaded.
class AssetBundle final : public NamedObject {
    VEXIL_CLASS(AssetBundle, NamedObject)
    VEXIL_DECLARE_TRANSFER()

public:
    AssetBundle() { SetHideFlags(kHideFlagNoSave); }

    bool IgnoresReferenceTracking() const override { return true; }

    std::vector<PPtr<Object>> m_PreloadTable;
    std::multimap<std::string, AssetInfo> m_Container;
    AssetInfo m_MainAsset;

    /// Keeps the download that holds the bundle's bytes, a web stream or a cached copy, for as long as the bundle
    /// lives.
    std::shared_ptr<const void> m_Download;
};

}  // namespace vexil
