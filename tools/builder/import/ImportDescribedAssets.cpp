/*
 * Turns described sources into assets in two passes. The first adds a draft for each entry and
 * hands back those whose fields are still unset, together with their sources. The second assigns
 * these fields through a finder and, for an animation clip, checks that its curves drive something
 * that is there. Meshes are finished in the first pass and do not come up in the second.
 */
#include "engine/animation/AnimationClip.h"
#include "engine/animation/binding/AnimationBindingCache.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

// An engine class goes before a script of the same name, as the script is looked up only when no
// concrete named class fits. The draft gets its script before it is handed out, and so before a
// field is assigned.
Draft& AddAsset(AssetLibrary& assets, const std::string& name, const SourceNode& className) {
    const ClassID id = FindConcreteClass(className.Text(), ClassID::kNamedObject);
    if (id != ClassID::kUndefined) return assets.Add(id, name, className.GetPlace());

    const Draft& script = *assets.Require(className, "MonoScript").front();
    Draft& asset = assets.Add(ClassID::kMonoBehaviour, name, className.GetPlace());
    asset.SetScript(script);
    return asset;
}

/// The game leaves alone what it cannot find, without a word. What materials have, only the game knows.
void CheckWhatCurvesDrive(Draft& clip, const SourceNode& fields, const DraftSet& drafts) {
    // The curves are read from the object, so the fields that were just assigned must first reach
    // it.
    clip.Commit();
    for (const FloatCurve& curve : static_cast<AnimationClip&>(clip.GetObject()).m_FloatCurves) {
        if (curve.classID == ClassID::kMaterial) continue;
        if (!Object::IsClassDerivedFrom(curve.classID, ClassID::kComponent)) {
            fields.Fail("the curve for '" + curve.attribute + "' needs the classID of a component or material");
        }
        // No draft is made of an abstract class, so a curve for one passes without a look at its
        // attribute.
        if (Object::GetClassInfo(curve.classID)->isAbstract) continue;
        // Made only to see which fields the class has. For a MonoBehaviour these depend on the
        // script, hence SetScript before the question.
        Draft component(curve.classID);
        if (curve.classID == ClassID::kMonoBehaviour) {
            if (!curve.script.GetInstanceID())
                fields.Fail("the curve for '" + curve.attribute + "' needs the name of its script");
            component.SetScript(drafts.Get(curve.script.GetInstanceID()));
        }
        if (IsAnimatable(component.GetFields().GetType(), curve.attribute)) continue;
        fields.Fail("a " + component.GetClassName() + " has no float or boolean '" + curve.attribute +
                    "' for a curve; its fields are " + ListMemberNames(component.GetFields()));
    }
}

}  // namespace

DescribedAssets DeclareDescribedAssets(const ContentFolder& folder, AssetLibrary& assets) {
    DescribedAssets described;
    for (const std::string& file : folder.ListFiles("assets", ".yaml")) {
        for (const auto& [name, source] : folder.Load(file).Entries()) {
            source.AllowKeys({"class", "fields"});
            Draft& asset = AddAsset(assets, name, source["class"]);
            if (asset.IsA("Mesh")) {
                // It refers to nothing, and the colliders of prefabs and levels ask it for its size.
                AssignField(asset.GetFields(), source["fields"], {});
                asset.Commit();
            } else {
                // The draft is kept by its address until the second pass, so it must stay where it
                // is in the meantime.
                described.emplace_back(&asset, source["fields"]);
            }
        }
    }
    return described;
}

void FillDescribedAssets(const DescribedAssets& described, const ReferenceFinder& find, const DraftSet& drafts) {
    for (const auto& [asset, fields] : described) {
        AssignField(asset->GetFields(), fields, find);
        if (asset->IsA("AnimationClip")) CheckWhatCurvesDrive(*asset, fields, drafts);
    }
}

}  // namespace vexil
