#pragma once

#include <map>

#include "engine/object/GameManager.h"
#include "engine/object/PPtr.h"

namespace vexil {

/// The directory of the assets that scripts load by path. Being listed does not keep an asset in memory.
class ResourceManager final : public GlobalGameManager {
    VEXIL_CLASS(ResourceManager, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    bool IgnoresReferenceTracking() const override { return true; }

    /// Every asset under `path`, in any letter case, in the order they were added.
    std::vector<PPtr<Object>> FindResourcesByPath(std::string_view path) const;

    void AddResource(std::string_view path, PPtr<Object> asset);

private:
    std::multimap<std::string, PPtr<Object>> m_Container;  ///< By lower-case path.
};

ResourceManager& GetResourceManager();

}  // namespace vexil
