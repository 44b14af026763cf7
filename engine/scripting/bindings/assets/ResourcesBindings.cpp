/*
 * Binds the loading of assets by path and the unloading of unused ones. `Load` returns the first
 * match among the assets at a path, either the asset itself or a component of a prefab.
 */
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
        // This may be the loading thread.
        Object* asset = Object::ResolveInstanceID(candidate.GetInstanceID());
        // The type is a managed class, so the asset's wrapper is tested. Asking for a `GameObject`
        // thus gives the prefab itself, before its components are considered.
        if (IsInstanceOf(GetOrCreateScriptWrapper(asset), type)) return asset;

        const GameObject* prefab = ObjectCast<GameObject>(asset);
        if (prefab && !ScriptReading::IsSceneOpen())
            RaiseVexilException(
                "A component of the prefab '%s' can only be loaded on the main thread, and not while a script is being "
                "read. Load it in Awake or Start instead.",
                path.c_str());
        if (Component* component = prefab ? GetComponentOfType(*prefab, type) : nullptr) return component;
    }
    return nullptr;
}

}  // namespace

void RegisterResourcesBindings() {
    InternalCalls calls("Resources");
    calls.Add("UnloadUnusedAssets", [] { return CreateManagedOperation(UnloadUnusedAssetsOperation::Create()); });
    // Opens only `Load`, which is added after it. `UnloadUnusedAssets` stays closed to
    // constructors and other threads.
    calls.AllowInConstructors();
    calls.Add<Load>("Load");
}

}  // namespace vexil
