#pragma once

#include <array>

#include "engine/object/ManagerTable.h"
#include "tools/builder/AssetLibrary.h"
#include "tools/builder/DataBuilder.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {

class SceneBuilder;

/// Everything that the sources of one game describe, as drafts.
class Project {
public:
    /// Reads all sources. The engine's classes must be registered.
    Project(const BuildFolders& folders, const std::vector<std::string>& assemblies, const std::string& productName);

    DraftSet drafts;
    std::array<Draft*, kGlobalManagerCount> managers{};  ///< Null where the engine lacks the class.
    std::map<int32_t, Draft*> builtinResources;          ///< By path ID.
    std::vector<std::vector<Draft*>> levels;             ///< Each in load order.
    std::vector<std::string> assemblyFiles;              ///< All that the player must find in "Managed".

private:
    void CreateManagers();
    void DeclareTagsAndLayers(const SourceNode& settings);
    void DeclareContacts(const SourceNode& contacts);
    void ImportBuiltinResources(const ContentFolder& folder);
    /// Answers the described assets, which are still empty.
    DescribedAssets ImportFolder(const ContentFolder& folder);
    void ApplyAssetSettings(const SourceNode& settings);
    void ListShaders();
    void ListResources(const SourceNode& folders);
    void ApplyManagerSettings(const SourceNode& settings, SceneBuilder& scenes);

    AssetLibrary m_Assets{drafts};
};

}  // namespace vexil
