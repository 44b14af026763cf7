/*
 * Gives scene objects the parts that show a mesh, and finds these parts again later. A rigid mesh
 * sits on the object itself, while one with bones sits on a child, with the bones as further
 * descendants of the object. `AddModel` builds either layout, and the other functions look in both
 * places, so that their callers need not know which one an object has.
 */
#include "tools/builder/ModelObjects.h"

namespace vexil {
namespace {

constexpr const char* kSkinName = "Skin";

// The class name is the key, so this finds a component that a source has described under its plain
// class name, and a second call adds nothing.
Draft& GetOrAddComponent(SceneObject& object, ClassID id) {
    const std::string& key = Object::ClassIDToName(id);
    Draft* component = object.FindComponentByKey(key);
    return component ? *component : object.AddComponent(key, id);
}

/// Answers the bones' transforms, in the model's order, and then that of what carries still parts.
std::vector<PPtr<Object>> AddBones(SceneObject& root, const Model& model) {
    std::vector<SceneObject*> objects;
    std::vector<PPtr<Object>> transforms;
    for (const Model::Bone& bone : model.bones) {
        // Looks among the objects made so far, so a bone has to come after its parent in the
        // model. A negative parent stands for the root.
        SceneObject& parent = bone.parent < 0 ? root : *objects[static_cast<size_t>(bone.parent)];
        objects.push_back(&parent.GetOrAddChild(bone.name));
        Draft& transform = objects.back()->GetTransform();
        transform["m_LocalPosition"].Set(bone.position);
        transform["m_LocalRotation"].Set(bone.rotation);
        transforms.push_back(transform.GetReference());
    }
    // Comes last, so that the indices of the bones stay as they are: after 20 bones it has index
    // 20.
    if (model.HasStillParts()) transforms.push_back(root.GetTransform().GetReference());
    return transforms;
}

}  // namespace

void AddModel(SceneObject& object, const SourceNode& name, const AssetLibrary& assets) {
    const PPtr<Object> mesh = assets.Require(name, "Mesh").front()->GetReference();
    const auto model = assets.skinnedModels.find(name.Text());
    if (model == assets.skinnedModels.end()) {
        const SceneObject* skin = object.FindChild(kSkinName);
        if (skin && skin->FindOfClass("SkinnedMeshRenderer")) {  // Both would be seen.
            name.Fail("'" + object.GetName() + "' has a model with bones already, which no other replaces");
        }
        // A rigid mesh may follow another: the components are reused and only the mesh changes.
        GetOrAddComponent(object, ClassID::kMeshFilter)["m_Mesh"].Set(mesh);
        GetOrAddComponent(object, ClassID::kMeshRenderer);
        return;
    }
    // Stricter than the rigid case, as even an earlier model with bones is refused.
    if (object.FindChild(kSkinName) || object.FindOfClass("MeshFilter")) {
        name.Fail("'" + object.GetName() + "' has a model already, which one with bones does not replace");
    }

    Draft& renderer = GetOrAddComponent(object.GetOrAddChild(kSkinName), ClassID::kSkinnedMeshRenderer);
    renderer["m_Mesh"].Set(mesh);
    renderer["m_Bones"].Set(AddBones(object, model->second));
    renderer["m_Quality"].Set(1);  // One bone carries each vertex.

    for (const AssetLibrary::Entry& clip : assets.Find(name.Text() + "/*", "AnimationClip")) {
        GetOrAddComponent(object, ClassID::kAnimation)["m_Animations"].Append().Set(clip.draft->GetReference());
    }
}

// A solid model comes first, then the skin, and only then another renderer on the object, so that
// a trail does not hide the model.
Draft* FindRenderer(SceneObject& object) {
    if (Draft* solid = object.FindOfClass("MeshRenderer")) return solid;
    const SceneObject* skin = object.FindChild(kSkinName);
    Draft* worn = skin ? skin->FindOfClass("Renderer") : nullptr;
    return worn ? worn : object.FindOfClass("Renderer");
}

void ShareLayerWithSkin(SceneObject& object) {
    SceneObject* skin = object.FindChild(kSkinName);
    if (!skin || !skin->FindOfClass("SkinnedMeshRenderer")) return;
    Field& layer = skin->GetGameObject()["m_Layer"];
    // A new field is zero, so equal bytes mean that the skin is still on layer 0.
    if (layer.ToBytes() == Field(layer.GetType()).ToBytes()) layer = object.GetGameObject()["m_Layer"];
}

Field* FindMesh(SceneObject& object) {
    // The filter is asked first, because beside it the renderer is not what stores the mesh. A
    // renderer without a field "m_Mesh" gives null.
    Draft* filter = object.FindOfClass("MeshFilter");
    Draft* holder = filter ? filter : FindRenderer(object);
    return holder ? holder->GetFields().Find("m_Mesh") : nullptr;
}

}  // namespace vexil
