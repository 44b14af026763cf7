#include "engine/assets/ResourceManager.h"
#include "engine/assets/loading/UnloadUnusedAssetsOperation.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/bindings/assets/AsyncOperationBindings.h"
#include "engine/scripting/objects/ComponentQueries.h"

namespace vexil {
namespace {

Object* Load(const std::string& path, MonoClass* type) {
    if (!type) RaiseNullException();

    for (const PPtr<Object> candidate : GetResourceManager().FindResourcesByPath(path)) {
        Object* asset = candidate.Dereference();
        if (IsInstanceOf(GetOrCreateScriptWrapper(asset), type)) return asset;

        const GameObject* prefab = ObjectCast<GameObject>(asset);
        if (Component* component = prefab ? GetComponentOfType(*prefab, type) : nullptr) return component;
    }
    return nullptr;
}

}  // namespace

void RegisterResourcesBindings() {
    InternalCalls calls("Resources");
    calls.Add<Load>("Load");
    calls.Add("UnloadUnusedAssets", [] { return CreateManagedOperation(UnloadUnusedAssetsOperation::Create()); });
}

}  // namespace vexil
