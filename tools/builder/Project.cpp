/*
 * Reads all sources of a game in the constructor and leaves the result as drafts in the public
 * members. The steps build on each other: the managers come first, then tags and layers, scripts,
 * built-in resources, the game's own assets, prefabs and at last the levels. The drafts share one
 * `DraftSet`, and `m_Assets` finds them by name for each later step. Settings for assets and
 * managers are applied late, so that they override what the earlier steps have stored.
 */
#include "tools/builder/Project.h"

#include <algorithm>
#include <set>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "engine/assets/BuiltinResourceTable.h"
#include "engine/scene/TagManager.h"
#include "tools/builder/FieldAssignment.h"
#include "tools/builder/SceneBuilder.h"
#include "tools/builder/import/ImportScripts.h"
#include "tools/builder/import/PrimitiveMeshes.h"

namespace vexil {
namespace {

constexpr const char* kProjectFile = "project.yaml";

/// The project's own constants, and the colours of the palette whose names they leave free.
SourceNode::Variables LoadConstants(const std::string& folder) {
    const auto list = [](const SourceNode& map) {
        const auto entries = map.Entries();
        return SourceNode::Variables(entries.begin(), entries.end());
    };
    SourceNode::Variables colors, constants;
    if (const std::string palette = AppendPathName(folder, "palette.yaml"); IsFileCreated(palette)) {
        colors = list(SourceNode::Load(palette));
    }
    if (const auto own = SourceNode::Load(AppendPathName(folder, kProjectFile)).Find("constants")) {
        // The palette is in scope here, so that a constant can be defined by one of its colours.
        constants = list(own->With(colors));
    }
    // `merge` moves only the names that `constants` lacks, so on a clash the project's own value
    // stays.
    constants.merge(colors);
    return constants;
}

// A missing key gives an empty list, and a single text counts as a list of one.
std::vector<std::string> ReadTexts(const SourceNode& map, const std::string& key) {
    std::vector<std::string> texts;
    if (const auto list = map.Find(key)) {
        for (const SourceNode& item : list->OneOrMore()) texts.push_back(item.Text());
    }
    return texts;
}

// The table's name matches with or without its extension, so "Soft.psd" fits an asset "Soft". The
// class has to agree as well, since assets of different classes can share a name.
bool IsReservedFor(const BuiltinResourceInfo& info, const AssetLibrary::Entry& asset) {
    const bool namesAgree = asset.name == info.name || asset.name == DeletePathNameExtension(info.name);
    return namesAgree && asset.draft->GetObject().GetClassID() == info.classID;
}

}  // namespace

Project::Project(const BuildFolders& folders, const std::vector<std::string>& assemblies,
                 const std::string& productName) {
    const ContentFolder content(folders.content, LoadConstants(folders.content));
    // The project file is read a second time here. `LoadConstants` had to read it without
    // constants, and now they are in scope for the other settings.
    const SourceNode settings = content.Load(kProjectFile);
    settings.AllowKeys(
        {"constants", "tags", "layers", "contacts", "managers", "mipmaps", "assets", "resources", "levels"});

    CreateManagers();
    DeclareTagsAndLayers(settings);
    // `ReadLayer` asks the tag manager for names, so the layers have to be declared by now.
    if (const auto contacts = settings.Find("contacts")) DeclareContacts(*contacts);
    assemblyFiles = ImportScripts(folders.managed, assemblies, *managers[kMonoManagerIndex], m_Assets);
    // The built-in resources are matched with their table before the game's own assets are
    // imported, so a game's asset of the same name cannot take the place of one.
    ImportBuiltinResources(ContentFolder(folders.resources, {}));
    AddQuadMesh(m_Assets);
    // These assets have names but no contents yet. Prefabs can refer to them already, and they can
    // refer to prefabs when they are filled below.
    const DescribedAssets described = ImportFolder(content);
    if (const auto mipMapped = settings.Find("mipmaps")) {
        for (const SourceNode& pattern : mipMapped->OneOrMore()) {
            for (Draft* texture : m_Assets.Require(pattern, "Texture2D")) AddMipMaps(*texture, m_Assets);
        }
    }

    // The constructor builds all prefabs and adds their names to `m_Assets`, so this has to come
    // before the described assets are filled.
    SceneBuilder scenes(m_Assets, content);
    FillDescribedAssets(described, scenes.GetSharedReferences(), m_Assets.GetDrafts());
    if (const auto assetSettings = settings.Find("assets")) ApplyAssetSettings(*assetSettings);
    std::set<std::string> levelNames;
    for (const SourceNode& level : settings["levels"].Items()) {
        // By a name that two levels share, scripts could load only the first.
        const std::string name = DeletePathNameExtension(GetLastPathNameComponent(level.Text()));
        // Compared in lower case and without folder or extension: "a/Cave.yaml" and "b/cave.yaml"
        // clash.
        if (!levelNames.insert(ToLowerString(name)).second) level.Fail("there is a level named '" + name + "' already");
        // `levels` and the list in the build settings grow together, so a level has the same index
        // in both.
        levels.push_back(scenes.BuildLevel(level));
        (*managers[kBuildSettingsIndex])["levels"].Append().Set(level.Text());
    }
    if (levels.empty()) settings["levels"].Fail("there must be at least one level");

    ListShaders();
    if (const auto resources = settings.Find("resources")) ListResources(*resources);
    (*managers[kPlayerSettingsIndex])["productName"].Set(productName);
    // Comes last, so it can override values set above, such as the product name, and can refer to
    // assets and prefabs.
    if (const auto managerSettings = settings.Find("managers")) ApplyManagerSettings(*managerSettings, scenes);
}

void Project::CreateManagers() {
    for (size_t slot = 0; slot < managers.size(); ++slot) {
        const ClassID id = GetManagerTable().classIDs[slot];
        // The slot stays null, so code that walks `managers` has to expect that.
        if (id == ClassID::kUndefined) continue;
        managers[slot] = &drafts.Create(id);
        // Field initializers of scripts ask them. That of the scripts has to be awake first.
        if (slot == kMonoManagerIndex) continue;
        // The engine's own table now points to the object of the draft, so engine code that runs
        // during the build finds the manager there.
        GetManagerTable().managers[slot] = static_cast<GameManager*>(&managers[slot]->GetObject());
    }
}

void Project::DeclareTagsAndLayers(const SourceNode& settings) {
    Draft& manager = *managers[kTagManagerIndex];
    manager["tags"].Set(ReadTexts(settings, "tags"));
    if (const auto layers = settings.Find("layers")) {
        for (const auto& [number, name] : layers->Entries()) {
            // The fields are named after the numbers, such as "User Layer 8". A number outside the
            // game's range has no such field and is refused.
            Field* layer = manager.GetFields().Find("User Layer " + number);
            if (!layer) name.Fail(Format("a game's layers are %d to %d", kFirstUserLayer, kLayerCount - 1));
            layer->Set(name.Text());
        }
    }
    manager.Commit();  // Makes the names known.
}

void Project::DeclareContacts(const SourceNode& contacts) {
    // One row of bits for each layer, all zero at first: once contacts are declared, a layer that
    // no entry mentions touches nothing.
    std::vector<uint32_t> matrix(kLayerCount);
    for (const auto& [name, others] : contacts.Entries()) {
        const auto layer = static_cast<size_t>(ReadLayer(others.MakeScalar(name)));
        for (const SourceNode& item : others.OneOrMore()) {
            const auto other = static_cast<size_t>(ReadLayer(item));
            // Each contact is stored from both sides, so the source needs to name it only once.
            // Layers 8 and 9 set bit 9 in row 8, which is 512, and bit 8 in row 9, which is 256.
            matrix[layer] |= 1u << other;
            matrix[other] |= 1u << layer;
        }
    }
    (*managers[kPhysicsManagerIndex])["m_LayerCollisionMatrix"].Set(matrix);
}

void Project::ImportBuiltinResources(const ContentFolder& folder) {
    AddPrimitiveMeshes(m_Assets);
    // Filled at once, unlike the game's own described assets. There are no prefabs yet, so names
    // are looked up in the library alone.
    FillDescribedAssets(ImportFolder(folder), std::bind_front(&AssetLibrary::Require, &m_Assets), m_Assets.GetDrafts());
    for (const BuiltinResourceInfo& info : GetBuiltinResourceTable()) {
        for (const AssetLibrary::Entry& asset : m_Assets.GetEntries()) {
            // A resource of the table without a matching asset stays out of the map. Should
            // several match, the last one holds.
            if (IsReservedFor(info, asset)) builtinResources[info.pathID] = asset.draft;
        }
    }
}

DescribedAssets Project::ImportFolder(const ContentFolder& folder) {
    // Declared before the importers run, so that the names exist from the start. Materials follow
    // shaders and pictures, since a material refers to both.
    DescribedAssets described = DeclareDescribedAssets(folder, m_Assets);
    ImportShaders(folder, m_Assets);
    ImportPictures(folder, m_Assets);
    ImportFonts(folder, m_Assets);
    ImportMaterials(folder, m_Assets);
    ImportModels(folder, m_Assets);
    ImportSounds(folder, m_Assets);
    return described;
}

// The settings are nested by class and then by name or pattern. Patterns are applied in the order
// of the source, so for an asset that two of them match, the later one overrides the fields that
// both set.
void Project::ApplyAssetSettings(const SourceNode& settings) {
    for (const auto& [className, byName] : settings.Entries()) {
        for (const auto& [pattern, fields] : byName.Entries()) {
            const std::vector<AssetLibrary::Entry> assets = m_Assets.Find(pattern, className);
            if (assets.empty()) fields.Fail("there is no " + className + " named '" + pattern + "'");
            for (const AssetLibrary::Entry& asset : assets) {
                AssignField(asset.draft->GetFields(), fields, std::bind_front(&AssetLibrary::Require, &m_Assets));
            }
        }
    }
}

void Project::ListShaders() {
    for (const auto& [name, shader] : m_Assets.Find("*", "Shader")) {
        // Names with this ending are passed over, so the mapper lists a shader only under its
        // other names.
        if (name.ends_with(".shader")) continue;
        (*managers[kScriptMapperIndex])["m_Shaders.m_ObjectToName"].Append().Set(
            std::pair(shader->GetReference(), name));
    }
}

void Project::ListResources(const SourceNode& folders) {
    Field& container = (*managers[kResourceManagerIndex])["m_Container"];
    for (const auto& [folder, byClass] : folders.Entries()) {
        for (const auto& [className, patterns] : byClass.Entries()) {
            for (const SourceNode& pattern : patterns.OneOrMore()) {
                // Called only for its complaint when nothing matches. The entries come from
                // `Find`, because the drafts that `Require` answers lack the names needed for the
                // paths.
                m_Assets.Require(pattern, className);
                for (const auto& [name, asset] : m_Assets.Find(pattern.Text(), className)) {
                    // Paths are stored in lower case: the asset "Wolf" in the folder "Enemies"
                    // becomes "enemies/wolf".
                    container.Append().Set(
                        std::pair(ToLowerString(AppendPathName(folder, name)), asset->GetReference()));
                }
            }
        }
    }
}

void Project::ApplyManagerSettings(const SourceNode& settings, SceneBuilder& scenes) {
    for (const auto& [className, fields] : settings.Entries()) {
        // Slots without a manager are null and have to be skipped.
        const auto isNamed = [&](const Draft* manager) { return manager && manager->GetClassName() == className; };
        const auto manager = std::ranges::find_if(managers, isNamed);
        if (manager == managers.end()) fields.Fail("there is no global manager '" + className + "'");
        AssignField((*manager)->GetFields(), fields, scenes.GetSharedReferences());
    }
}

}  // namespace vexil
