/*
 * Brings the class system up and down and clears the world of objects in between. The removals
 * work on lists of instance IDs and look each object up when its turn comes, because removing one
 * may take others with it. Game objects are first destroyed through DestroyObjectWithChecks, which
 * can run scripts, and DeleteRemainingObjects then frees whatever is left directly.
 */
#include "engine/scene/World.h"

#include <ranges>

#include "engine/object/ManagerTable.h"
#include "engine/object/ObjectLoader.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/TagManager.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/messages/MessageHandler.h"

namespace vexil {
namespace {

/// Calls `action` with each object of class `T` that exists now and still does when its turn comes.
template <class T, class Action>
void ForEachObject(Action action) {
    for (const InstanceID id : Object::FindInstanceIDsOfClass(T::kClassID)) {
        if (T* object = PPtr<T>(id).GetIfLoaded()) action(*object);
    }
}

void DestroyGameObjects(bool includeNoSave) {
    ForEachObject<GameObject>([includeNoSave](GameObject& gameObject) {
        if (!gameObject.IsPersistent() && (includeNoSave || !gameObject.IsNoSave()))
            DestroyObjectWithChecks(&gameObject);
    });
}

void DeleteObjectsButManagers(bool includeNoSave) {
    ForEachObject<Object>([includeNoSave](Object& object) {
        // Managers are left for later, so that the other objects are gone before them.
        if (!ObjectCast<GameManager>(&object) && (includeNoSave || !object.IsNoSave()))
            Object::DeleteWithAllocator(&object);
    });
}

}  // namespace

void RegisterClassesAndMessages() {
    Object::RegisterAllClassesAndBuildMatrix();
    GetMessageHandler().InitializeMessageIdentifiers();
    InitializeManagerTableClassIDs(GetManagerTable());
    TagManager::RegisterDefaultTagsAndLayers();
}

void InitializeClassesAndHandlers() {
    Object::InitializeAllClasses();
    BuildMessageHandlerTables();
}

void CleanupClassesAndMessages() {
    GetMessageHandler() = {};
    Object::CleanupAllClasses();
}

void DestroySceneGameObjects() {
    // The second round takes the objects that scripts created in the first.
    DestroyGameObjects(false);
    DestroyGameObjects(false);
}

void DestroyLevelManagers() {
    for (const InstanceID id : CollectLevelManagerIDs()) DestroyObjectWithChecks(Object::FindLoadedObject(id));
}

void DestroyAllGameObjects() {
    DestroyGameObjects(false);
    // Takes the no-save objects, and with them any that appeared during the first round.
    DestroyGameObjects(true);
}

void DeleteRemainingObjects() {
    // Comes first, so that no reference followed during the deletion can load an object again.
    SetObjectLoader(nullptr);
    const ObjectMapLock lock;

    // Components point straight at their game object, so they must not outlast it.
    ForEachObject<GameObject>([](GameObject& gameObject) { gameObject.DeleteAllComponents(); });
    DeleteObjectsButManagers(false);
    DeleteObjectsButManagers(true);
    // Goes backwards through the table, so a manager is deleted before those in the slots ahead of
    // it.
    for (GameManager* manager : GetManagerTable().managers | std::views::reverse) {
        if (manager) Object::DeleteWithAllocator(manager);
    }
    // Takes managers that are not in the table, which both earlier rounds passed over.
    ForEachObject<Object>([](Object& object) { Object::DeleteWithAllocator(&object); });
}

}  // namespace vexil
