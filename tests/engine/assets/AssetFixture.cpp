/*
 * Builds the small world of objects and files that the asset tests load from. AddNode makes an
 * object in memory and enters it with the writer, Save writes the files and deletes the objects,
 * and a later load must then read them back from disk. The references of a Node are transferred
 * with a different flag each, save for link, which has none.
 */
#include "tests/engine/assets/AssetFixture.h"

#include "engine/assets/AssetClasses.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/assets/loading/PreloadHooks.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/object/DefineTransfer.h"
#include "engine/object/UseClass.h"

namespace vexil {

template <class Pass>
void Node::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(value, "value");
    transfer.Transfer(link, "link");
    transfer.Transfer(owned, "owned", kMetaStrongReference);
    transfer.Transfer(kept, "kept", kMetaKeepOnRemap);
    transfer.Transfer(cleared, "cleared", kMetaClearOnClone);
    transfer.Transfer(parent, "parent", kMetaClearIfUnmapped);
}

VEXIL_DEFINE_TRANSFER(Node)

void Node::AwakeAfterLoad(AwakeMode mode) {
    awakeMode = mode;
    awakeOrder.push_back(GetName());
    if (onAwake) onAwake(*this);
}

AssetFixture::AssetFixture() {
    using enum ClassID;
    SetCurrentDirectory(folder.Path());
    Object::SetMaxClassID(200);
    UseAssetClasses();
    UseClass<EagerNode, StandIn<kGameObject>, StandIn<kComponent>, StandIn<kRigidbody>, StandIn<kMonoBehaviour>,
             StandIn<kFont>, StandIn<kMaterial>, StandIn<kRenderSettings, LevelGameManager>,
             StandIn<kLightmapSettings, LevelGameManager>>();
    Object::RegisterAllClassesAndBuildMatrix();
}

// The hooks and the statics of Node outlive a test, so they are reset here. Objects go before
// their classes, by which they are looked up.
AssetFixture::~AssetFixture() {
    DeletePreloadManager();
    GetPreloadHooks() = {};
    Node::onAwake = nullptr;
    Node::awakeOrder.clear();
    UnloadAllObjects();
    CleanupBuiltinResources();
    Object::CleanupAllClasses();
}

Node& AssetFixture::AddNode(const std::string& file, const std::string& name, ClassID classID) {
    auto& node = *static_cast<Node*>(Object::CreateObjectOfClass(classID));
    node.SetName(name);
    // The caller fills in the node afterwards; its contents are read when the files are written,
    // not here.
    writer.Add(file, node);
    return node;
}

void AssetFixture::Save() {
    writer.WriteTo(folder.Path());
    // The writer still refers to the nodes, which the next call deletes.
    writer = {};
    UnloadAllObjects();
}

void AssetFixture::UnloadAllObjects() {
    const ObjectMapLock lock;
    for (Object* object : Object::FindObjectsOfClass(ClassID::kObject)) Object::DeleteWithAllocator(object);
}

}  // namespace vexil
