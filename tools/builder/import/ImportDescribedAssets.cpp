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

DescribedAssets DeclareDescribedAssets(const ContentFolder& folder, AssetLibrary& assets) {
    DescribedAssets described;
    for (const auto& [name, source] : folder.LoadDefinitions("assets")) {
        source.AllowKeys({"class", "fields"});
        described.emplace_back(&AddAsset(assets, name, source["class"]), source["fields"]);
    }
    return described;
}

void FillDescribedAssets(const DescribedAssets& described, const ReferenceFinder& find) {
    for (const auto& [asset, fields] : described) AssignField(asset->GetFields(), fields, find);
}

}  // namespace vexil
