#include "engine/scene/lifetime/GarbageCollectSharedAssets.h"

#include "base/Log.h"
#include "engine/assets/AssetBundle.h"
#include "engine/assets/PersistentManager.h"
#include "engine/object/ManagerTable.h"
#include "engine/scene/Component.h"
#include "engine/transfer/PPtrRemapTransfer.h"

namespace vexil {
namespace {

ScriptHeap* gScriptHeap = nullptr;

/// The bits of an object's collection mark.
enum Mark : uint8_t {
    kReached = 1,
    kProcessed = 2,    ///< Its references have been followed, or need not be.
    kLostWrapper = 4,  ///< A script component whose script instance the managed collector took.
};

bool HasMark(const Object& object, Mark mark) {
    return (object.GetCollectionMark() & mark) != 0;
}

void AddMarks(Object& object, uint8_t marks) {
    object.SetCollectionMark(object.GetCollectionMark() | marks);
}

bool IsUsed(const Object& object) {
    return HasMark(object, kProcessed);
}

Component* AsScriptComponent(Object* object) {
    return object && object->GetClassID() == ClassID::kMonoBehaviour ? static_cast<Component*>(object) : nullptr;
}

/// The marking half: follows references from the roots it is given, without loading anything.
class GarbageCollector final : public GenerateIDFunctor {
public:
    void Mark(Object& object) {
        if (HasMark(object, kReached)) return;
        if (object.IgnoresReferenceTracking()) {
            AddMarks(object, kReached | kProcessed);
        } else {
            AddMarks(object, kReached);
            m_Unprocessed.push_back(&object);
        }
    }

    /// Marks everything that the objects marked so far lead to.
    void Collect() {
        PPtrRemapTransfer transfer(*this, kTransferAssetCollection, /*writeBack=*/false);
        while (!m_Unprocessed.empty()) {
            Object& object = *m_Unprocessed.back();
            m_Unprocessed.pop_back();
            object.VirtualTransferRemap(transfer);
            AddMarks(object, kProcessed);
        }
    }

    InstanceID GenerateInstanceID(InstanceID id, MetaFlags) override {
        if (Object* object = Object::FindLoadedObject(id)) Mark(*object);
        return id;
    }

private:
    std::vector<Object*> m_Unprocessed;
};

void MarkRoots(GarbageCollector& collector, const std::vector<Object*>& objects) {
    for (Object* object : objects) {
        const bool isSceneObject = ObjectCast<GameObject>(object) && !object->IsPersistent();
        if (isSceneObject || object->IsNoSave() || ObjectCast<AssetBundle>(object)) collector.Mark(*object);
    }
    for (GameManager* manager : GetManagerTable().managers) {
        if (manager) collector.Mark(*manager);
    }
    collector.Collect();
}

/// Lets go of the wrappers and sees which of them survive a managed collection: scripts hold those.
void MarkObjectsHeldByScripts(GarbageCollector& collector, const std::vector<Object*>& objects, bool keepHeld) {
    std::vector<Object*> watched;
    for (Object* object : objects) {
        // The wrapper of a script component is its script instance, whose fields must go on holding what they hold.
        if (!object->HasScriptWrapperHandle() || (AsScriptComponent(object) && IsUsed(*object))) continue;
        object->MakeScriptWrapperWeak();
        watched.push_back(object);
    }

    if (gScriptHeap) gScriptHeap->CollectGarbage();

    for (Object* object : watched) {
        const bool isHeld = object->MakeScriptWrapperStrong();
        if (isHeld && keepHeld) collector.Mark(*object);
        if (!isHeld && AsScriptComponent(object)) AddMarks(*object, kLostWrapper);
    }
    collector.Collect();
}

/// What is left to do about the objects that remain once the unused game objects are gone.
struct SweepLists {
    std::vector<InstanceID> unusedScriptObjects;
    std::vector<InstanceID> scriptsToRestore;
    std::vector<InstanceID> unusedObjects;
};

SweepLists SortOutObjects() {
    SweepLists lists;
    for (const InstanceID id : Object::FindInstanceIDsOfClass(ClassID::kObject)) {
        Object* object = Object::FindLoadedObject(id);
        if (const Component* script = AsScriptComponent(object)) {
            if (!IsUsed(*script) && !script->GetGameObject()) {
                lists.unusedScriptObjects.push_back(id);
            } else if (HasMark(*script, kLostWrapper)) {
                lists.scriptsToRestore.push_back(id);
            }
        } else if (!IsUsed(*object)) {
            lists.unusedObjects.push_back(id);
        }
    }
    return lists;
}

/// Script components that are needed after all get new instances, and their fields from their files.
void RestoreScriptComponents(const std::vector<InstanceID>& ids) {
    // The fields come last, as they may refer to any of the instances.
    for (const InstanceID id : ids) {
        Component* script = AsScriptComponent(Object::FindLoadedObject(id));
        if (script && script->GetGameObject()) {
            gScriptHeap->RecreateScriptInstance(*script);
        } else if (script) {
            Object::DeleteWithAllocator(script);
        }
    }
    for (const InstanceID id : ids) {
        Component* script = AsScriptComponent(Object::FindLoadedObject(id));
        if (!script) continue;
        const PPtr<GameObject> owner = script->GetGameObject();
        AccessPersistentManager().ReloadFromDisk(*script);
        // The file may have changed since, so that the component no longer names the object that lists it.
        if (GameObject* survivor = owner.GetIfLoaded()) survivor->CheckConsistency();
    }
}

void DeleteUnusedObjects(const std::vector<InstanceID>& ids) {
    for (const InstanceID id : ids) {
        Object* object = Object::FindLoadedObject(id);
        if (!object || IsUsed(*object) || object->IsNoSave()) continue;
        if (ObjectCast<GameObject>(object)) {
            LogError("Marking game object for unloading BUG");
        } else {
            Object::DeleteWithAllocator(object);
        }
    }
}

/// A script leads on to its assets only now that it has its fields back.
void MarkWhatRestoredScriptsUse(GarbageCollector& collector, const std::vector<InstanceID>& ids) {
    for (const InstanceID id : ids) {
        Object* script = Object::FindLoadedObject(id);
        if (!script) continue;
        script->SetCollectionMark(0);
        collector.Mark(*script);
    }
    collector.Collect();
}

/// Script code may run during the sweep and destroy objects, so every step looks its object up afresh.
void Sweep(GarbageCollector& collector) {
    for (const InstanceID id : Object::FindInstanceIDsOfClass(ClassID::kGameObject)) {
        auto* gameObject = ObjectCast<GameObject>(Object::FindLoadedObject(id));
        if (gameObject && !IsUsed(*gameObject)) gameObject->DeleteAllComponents();
    }

    const SweepLists lists = SortOutObjects();
    for (const InstanceID id : lists.unusedScriptObjects) {
        Component* script = AsScriptComponent(Object::FindLoadedObject(id));
        if (script && gScriptHeap->PrepareScriptableObjectUnload(*script)) Object::DeleteWithAllocator(script);
    }
    RestoreScriptComponents(lists.scriptsToRestore);
    MarkWhatRestoredScriptsUse(collector, lists.scriptsToRestore);
    DeleteUnusedObjects(lists.unusedObjects);
}

}  // namespace

void SetScriptHeap(ScriptHeap* heap) {
    gScriptHeap = heap;
}

ScriptHeap* GetScriptHeap() {
    return gScriptHeap;
}

void GarbageCollectSharedAssets(bool keepObjectsHeldByScripts) {
    const std::vector<Object*> objects = Object::FindObjectsOfClass(ClassID::kObject);
    for (Object* object : objects) object->SetCollectionMark(0);

    GarbageCollector collector;
    MarkRoots(collector, objects);
    MarkObjectsHeldByScripts(collector, objects, keepObjectsHeldByScripts);

    PersistentManager& persistent = AccessPersistentManager();
    const auto persistentLock = persistent.Lock();
    const ObjectMapLock mapLock;
    Sweep(collector);

    const int loadedNow = static_cast<int>(Object::GetLoadedObjectCount());
    PrintConsole("\nUnloading %d unused Assets to reduce memory usage. Loaded Objects now: %d.\n",
                 static_cast<int>(objects.size()) - loadedNow, loadedNow);
    persistent.UnloadUnusedFiles();
}

}  // namespace vexil
