#include "engine/scene/lifetime/Destruction.h"

#include "base/Log.h"
#include "engine/scene/ComponentRules.h"
#include "engine/scene/Transform.h"
#include "engine/scene/time/DelayedCallManager.h"

namespace vexil {
namespace {

bool RefuseSecondDestruction() {
    LogError(
        "Destroying object multiple times. Don't use DestroyImmediate on the same object in OnDisable or OnDestroy.");
    return false;
}

/// Tells those of a subtree that do not know yet, and appends them to `told`. Scripts run, so nothing is held by
/// pointer.
void AnnounceDestruction(PPtr<GameObject> reference, std::vector<PPtr<GameObject>>& told) {
    GameObject* gameObject = reference.GetIfLoaded();
    if (gameObject && !gameObject->IsBeingDestroyed()) {
        told.push_back(reference);
        gameObject->WillDestroyGameObject();
        gameObject = reference.GetIfLoaded();
    }
    if (!gameObject) return;
    for (const PPtr<GameObject> child : ListChildObjects(*gameObject)) AnnounceDestruction(child, told);
}

/// Without a word, so that nothing can come in between.
void CutLinks(Transform& transform) {
    transform.RemoveFromParent();
    for (const PPtr<Transform> reference : transform.ListChildren()) {
        if (Transform* child = reference.GetIfLoaded()) child->RemoveFromParent();
    }
}

void DeleteHierarchy(GameObject& gameObject) {
    const Transform* told = gameObject.FindComponent<Transform>();
    for (size_t i = 0; i < gameObject.GetComponentCount(); ++i) {
        // A damaged level may give a game object several.
        auto* transform = ObjectCast<Transform>(gameObject.GetComponentAtIndex(i));
        if (!transform) continue;
        transform->RemoveFromParent();
        for (const PPtr<Transform> reference : transform->ListChildren()) {
            Transform* child = reference.GetIfLoaded();
            GameObject* owner = child ? child->GetGameObject() : nullptr;
            if (transform == told && owner && owner != &gameObject) {
                DeleteHierarchy(*owner);
            } else if (child) {
                child->SetParent(nullptr, Transform::Keep::kLocalPose);
            }
        }
        // Meanwhile a script that listens to the log may have linked others to it.
        CutLinks(*transform);
    }
    gameObject.DeleteWithComponents();
}

bool DestroyComponent(Component& component, bool skipDependencyCheck) {
    GameObject* owner = component.GetGameObject();
    if (component.IsDestructionUnderWay() || (owner && owner->IsBeingDestroyed())) return RefuseSecondDestruction();

    std::string error;
    if (owner && !skipDependencyCheck && !CanRemoveComponent(component, &error)) {
        LogError(error, component.GetInstanceID());
        return false;
    }

    const PPtr<Component> survivor = &component;
    if (owner && owner->MayHaveActiveComponents()) component.Deactivate(DeactivateOperation::kComponentRemoval);
    if (!survivor.GetIfLoaded()) return false;
    component.WillDestroyComponent();
    if (!survivor.GetIfLoaded()) return false;

    if (owner) {
        const int index = owner->IndexOfComponent(component);
        if (index >= 0) {
            owner->RemoveComponentAtIndex(index);
        } else {
            LogError("Component Removing internal failure");
        }
    }
    // The repair of a damaged level may leave one without a game object.
    if (auto* transform = ObjectCast<Transform>(&component)) CutLinks(*transform);
    Object::DeleteObject(&component);
    return true;
}

}  // namespace

bool DestroyObjectWithChecks(Object* object, bool skipDependencyCheck) {
    if (GetDisableImmediateDestruction()) {
        LogError(
            "Destroying object immediately is not permitted during physics trigger and contact callbacks. You must use "
            "Destroy instead.",
            PPtr<Object>(object).GetInstanceID());
        return false;
    }
    if (!object) return false;
    if (auto* component = ObjectCast<Component>(object)) return DestroyComponent(*component, skipDependencyCheck);

    if (auto* gameObject = ObjectCast<GameObject>(object)) {
        if (gameObject->IsBeingDestroyed()) return RefuseSecondDestruction();
        DestroyGameObjectHierarchy(*gameObject);
    } else {
        Object::DeleteObject(object);
    }
    return true;
}

void DestroyObjectDelayed(Object* object, float delay) {
    const auto destroy = [](Object* due, void*) { DestroyObjectWithChecks(due); };
    GetDelayedCallManager().ScheduleCall(destroy, object, delay, nullptr, 0, nullptr,
                                         kCallInFixedStep | kCallAfterUpdate);
}

void DestroyGameObjectHierarchy(GameObject& root) {
    // Scripts may move objects into the subtree while it is being told, so it is walked until nobody is new.
    const PPtr<GameObject> reference = &root;
    std::vector<PPtr<GameObject>> told;
    size_t toldBefore = 0;
    do {
        toldBefore = told.size();
        AnnounceDestruction(reference, told);
    } while (told.size() != toldBefore);

    // The root takes everything along, except those that were told and then moved out.
    for (const PPtr<GameObject> doomed : told) {
        if (GameObject* gameObject = doomed.GetIfLoaded()) DeleteHierarchy(*gameObject);
    }
}

}  // namespace vexil
