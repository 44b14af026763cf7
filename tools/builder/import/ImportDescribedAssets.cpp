#include "tools/builder/FieldAssignment.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

Draft& AddAsset(AssetLibrary& assets, const std::string& name, const SourceNode& className) {
    const ClassID id = FindConcreteClass(className.Text(), ClassID::kNamedObject);
    if (id != ClassID::kUndefined) return assets.Add(id, name, className.GetPlace());

    const Draft& script = *assets.Require(className, "MonoScript").front();
    Draft& asset = assets.Add(ClassID::kMonoBehaviour, name, className.GetPlace());
    asset.SetScript(script);
    return asset;
}

}  // namespace

void ImportDescribedAssets(const ContentFolder& folder, AssetLibrary& assets) {
    std::vector<std::pair<Draft*, SourceNode>> described;
    for (const auto& [name, source] : folder.LoadDefinitions("assets")) {
        source.AllowKeys({"class", "fields"});
        described.emplace_back(&AddAsset(assets, name, source["class"]), source["fields"]);
    }
    // Only now, so that they can refer to each other.
    for (const auto& [asset, fields] : described) {
        AssignField(asset->GetFields(), fields, std::bind_front(&AssetLibrary::Require, &assets));
    }
}

}  // namespace vexil
