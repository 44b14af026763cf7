/*
 * Translates tags and layers between names and numbers through one process-wide registry, which a
 * `TagManager` stores but does not hold. The built-in names have to be registered before a lookup
 * can find them. A transfer works on copies of the names; reading then rebuilds the registry from
 * those copies, so the names from before are gone afterwards.
 */
#include "engine/scene/TagManager.h"

#include <map>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/object/DefineTransfer.h"
#include "engine/object/ManagerTable.h"
#include "engine/object/PPtr.h"

namespace vexil {
namespace {

using LayerNames = std::array<std::string, kLayerCount>;

// Tags are kept in both directions because a clash can leave them unequal. The transparent
// comparison lets `StringToTag` search with a `string_view` without building a string.
struct NameRegistry {
    std::map<std::string, int, std::less<>> tagsByName;
    std::map<int, std::string> namesByTag;
    std::map<std::string, int> layersByName;
    LayerNames layerNames;
};

NameRegistry gNames;

void ReportTaken(const std::string& what, const std::string& name) {
    const PPtr<Object> manager = GetManagerFromContext(kTagManagerIndex);
    LogInfo("Default GameObject " + what + ": " + name + " already registered", manager.GetInstanceID());
}

/// The game's tags in number order, closed by an empty name.
std::vector<std::string> ListUserTags() {
    std::vector<std::string> tags;
    for (const auto& [tag, name] : gNames.namesByTag) {
        if (tag >= kFirstUserTag && tag <= kLastUserTag) tags.push_back(name);
    }
    // A list that was read already ends in the empty name, which was registered like a tag; adding
    // another would lengthen the list with each round trip.
    if (tags.empty() || !tags.back().empty()) tags.emplace_back();
    return tags;
}

// A tag's number is its place in the list: the first gets 20000, the second 20001. Built-in layer
// names from the data are ignored, as only layers 8 to 31 are taken from it.
void ReplaceUserNames(const std::vector<std::string>& tags, const LayerNames& layers) {
    TagManager::RegisterDefaultTagsAndLayers();
    int tag = kFirstUserTag;
    for (const std::string& name : tags) RegisterTag(tag++, name);
    for (int layer = kFirstUserLayer; layer < kLayerCount; ++layer) RegisterLayer(layer, layers[layer]);
}

}  // namespace

template <class TransferFunction>
void TagManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);

    std::vector<std::string> tags = ListUserTags();
    LayerNames layers = gNames.layerNames;
    transfer.Transfer(tags, "tags", kMetaSimple);
    for (int layer = 0; layer < kLayerCount; ++layer) {
        const bool isBuiltin = layer < kFirstUserLayer;
        const std::string field = Format(isBuiltin ? "Builtin Layer %d" : "User Layer %d", layer);
        transfer.Transfer(layers[layer], field.c_str(), isBuiltin ? kMetaSimple | kMetaNotEditable : kMetaSimple);
    }
    if constexpr (TransferFunction::kIsReading) ReplaceUserNames(tags, layers);
}
VEXIL_DEFINE_TRANSFER(TagManager)

void TagManager::RegisterDefaultTagsAndLayers() {
    gNames = {};

    RegisterTag(kUntagged, "Untagged");
    RegisterTag(kRespawnTag, "Respawn");
    RegisterTag(kFinishTag, "Finish");
    RegisterTag(kEditorOnlyTag, "EditorOnly");
    RegisterTag(kMainCameraTag, "MainCamera");
    RegisterTag(kGameControllerTag, "GameController");
    RegisterTag(kPlayerTag, "Player");

    RegisterLayer(kDefaultLayer, "Default");
    RegisterLayer(kTransparentFXLayer, "TransparentFX");
    RegisterLayer(kIgnoreRaycastLayer, "Ignore Raycast");
    RegisterLayer(kWaterLayer, "Water");
}

// The reference points into the registry, so it must not be kept across a reload or a reset to the
// defaults.
const std::string& TagManager::TagToString(int tag) {
    static const std::string kUnknown;
    const auto found = gNames.namesByTag.find(tag);
    return found == gNames.namesByTag.end() ? kUnknown : found->second;
}

const std::string& TagManager::LayerToString(int layer) {
    return gNames.layerNames.at(layer);
}

// The two maps are filled independently. If "Enemy" is 20000 and comes again as 20001, the name
// still gives 20000, but 20001 also reads "Enemy", so later tags keep their places in the list.
void RegisterTag(int tag, const std::string& name) {
    // The empty name only marks the end of a list.
    if (!name.empty() && !gNames.tagsByName.emplace(name, tag).second) ReportTaken("Tag", name);
    if (!gNames.namesByTag.emplace(tag, name).second) ReportTaken("Tag for name", name);
}

// A layer outside 0 to 31 makes `at` throw.
void RegisterLayer(int layer, const std::string& name) {
    if (!gNames.layersByName.emplace(name, layer).second && !name.empty()) ReportTaken("BitMask", name);
    std::string& layerName = gNames.layerNames.at(layer);
    if (layerName.empty()) {
        layerName = name;
    } else {
        ReportTaken("BitMask for name", name);
    }
}

int StringToTag(std::string_view name) {
    const auto found = gNames.tagsByName.find(name);
    return found == gNames.tagsByName.end() ? kUndefinedTag : found->second;
}

}  // namespace vexil
