/*
 * Copies an object, or the whole subtree of the game object it belongs to. Blank copies are
 * created first, then the fields are carried over, the references are redirected and the copies
 * are awakened. The pairs of source and copy IDs tie these steps together. CloneObjectImpl and
 * CloneObject stop before the awakening, so their caller can still change the copies and then has
 * to pass the same pairs to AwakeClonedObjects. CloneObjectAt and CloneObjectNamed do everything.
 */
#include "engine/scene/lifetime/Cloning.h"

#include <algorithm>

#include "base/Log.h"
#include "base/memory/TemporaryAllocator.h"
#include "engine/assets/PersistentManager.h"
#include "engine/assets/loading/LoadedObjectAwakeQueue.h"
#include "engine/scene/Transform.h"
#include "engine/transfer/BinaryReadTransfer.h"
#include "engine/transfer/BinaryWriteTransfer.h"
#include "engine/transfer/BlockMemoryCacher.h"

namespace vexil {
namespace {

using ObjectList = std::vector<Object*, ContainerAllocator<Object*>>;

// While this is null, the fields of each source are taken from the object in memory.
bool (*gLacksStoredData)(Object&) = nullptr;

/// The object itself, or the game object of a component; otherwise null.
GameObject* GetOwningGameObject(Object& object) {
    const Component* component = ObjectCast<Component>(&object);
    return component ? component->GetGameObject() : ObjectCast<GameObject>(&object);
}

void CollectSubtree(GameObject& gameObject, ObjectList& objects) {
    objects.push_back(&gameObject);
    for (size_t i = 0; i < gameObject.GetComponentCount(); ++i) {
        if (Component* component = gameObject.GetComponentAtIndex(i)) objects.push_back(component);
    }

    const Transform* transform = gameObject.FindComponent<Transform>();
    for (size_t i = 0; transform && i < transform->GetChildCount(); ++i) {
        const Transform* child = transform->GetChild(i);
        GameObject* owner = child ? child->GetGameObject() : nullptr;
        // A child transform on the same game object would make this recursion endless.
        if (owner && owner != &gameObject) CollectSubtree(*owner, objects);
    }
}

ClonePairs CreateBlankCopies(const ObjectList& sources) {
    ClonePairs pairs;
    pairs.reserve(sources.size());
    const ObjectMapLock lock;
    for (const Object* source : sources) {
        const Object* copy = Object::CreateObjectOfClass(source->GetClassID(), 0, nullptr, CreationMode::kMapLocked);
        // A source for which no object can be created gets no pair, so the later steps skip it. If
        // it is the one to be cloned, the result is null.
        if (copy) pairs.emplace_back(source->GetInstanceID(), copy->GetInstanceID());
    }
    // From here on the order is that of the source IDs, not of the hierarchy.
    std::ranges::sort(pairs);
    return pairs;
}

/// For a source that no longer holds all its fields itself.
bool CopyStoredFields(Object& source, Object& copy) {
    if (!source.IsPersistent() || !AccessPersistentManager().ReadIntoCopy(source, copy)) return false;
    // The name comes from the source in memory, whatever the file says.
    copy.SetName(source.GetName());
    return true;
}

void CopyFields(Object& source, Object& copy, BlockMemoryCacher& buffer) {
    if (gLacksStoredData && gLacksStoredData(source)) {
        if (CopyStoredFields(source, copy)) return;
        LogError("The copy of '" + source.GetName() + "' is empty, because its data is in no file and no memory.");
    }
    BinaryWriteTransfer write(buffer, kTransferCloning);
    source.VirtualTransferWrite(write);
    // The writing must be complete before the reader below asks the buffer for its length. The
    // same buffer serves one object after another.
    write.CompleteWriting();

    BinaryReadTransfer read(buffer, 0, buffer.GetFileLength(), kTransferCloning);
    copy.VirtualTransferRead(read);
    read.End();
}

void MarkAsClone(Object& copy) {
    copy.SetName(copy.GetName() + "(Clone)");
}

/// The copy is a root. If its original has a parent, it is to look the same without one.
void MakeUpForParent(Object& source, Object& copy) {
    const GameObject* original = GetOwningGameObject(source);
    const Transform* transform = original ? original->FindComponent<Transform>() : nullptr;
    if (transform && transform->GetParent()) {
        // Relies on redirected references: before that, a copied component still names the game
        // object of its original.
        GetOwningGameObject(copy)->FindComponent<Transform>()->TakeWorldPoseOf(*transform);
    }
}

Object* AwakeAndFindSurvivor(const ClonePairs& pairs, PPtr<Object> copy) {
    AwakeClonedObjects(pairs);
    // Awakening runs scripts, which may destroy the copy. Looking it up through its reference then
    // gives null instead of a dangling pointer.
    return copy.GetIfLoaded();
}

}  // namespace

void SetCloningHook(bool (*lacksStoredData)(Object&)) {
    gLacksStoredData = lacksStoredData;
}

// Returns the copy of `source` itself: for a component the whole subtree of its game object is
// copied, but the result is the copied component. `pairs` is replaced.
Object* CloneObjectImpl(Object& source, ClonePairs& pairs) {
    TemporaryAllocator frameMemory;
    ObjectList sources(frameMemory);
    GameObject* root = GetOwningGameObject(source);
    // Of an inactive object, as prefabs are, the copy is active as a whole.
    const bool mustActivate = root && !root->IsActive();
    if (root) {
        CollectSubtree(*root, sources);
    } else {
        sources.push_back(&source);
    }
    pairs = CreateBlankCopies(sources);

    BlockMemoryCacher buffer(frameMemory);
    Object* result = nullptr;
    // Scripts come last, because their constructors may add to the original or take it apart.
    for (const bool scripts : {false, true}) {
        for (const auto& [sourceID, copyID] : pairs) {
            Object& copy = *Object::FindLoadedObject(copyID);
            if ((copy.GetClassID() == ClassID::kMonoBehaviour) != scripts) continue;
            CopyFields(*Object::FindLoadedObject(sourceID), copy, buffer);
            auto* gameObject = ObjectCast<GameObject>(&copy);
            // Comes after CopyFields, which would overwrite the flag with that of the source.
            if (gameObject && mustActivate) gameObject->SetActiveFlag(true);
            if (sourceID == source.GetInstanceID()) result = &copy;
        }
    }
    for (const auto& [sourceID, copyID] : pairs)
        RemapPPtrsInObject(*Object::FindLoadedObject(copyID), pairs, kRemapCloning);
    // A child without a game object is not copied. It stays with the original alone.
    for (const auto& [sourceID, copyID] : pairs) {
        // Needs the redirected links, because a child is kept only if its father is this copy.
        if (auto* transform = ObjectCast<Transform>(Object::FindLoadedObject(copyID))) transform->DropStrayChildren();
    }
    if (result) MakeUpForParent(source, *result);
    return result;
}

Object* CloneObject(Object& source, const Vector3f& position, const Quaternionf& rotation, ClonePairs& pairs) {
    Object* copy = CloneObjectImpl(source, pairs);
    if (!copy) return nullptr;
    MarkAsClone(*copy);

    const GameObject* root = GetOwningGameObject(*copy);
    if (Transform* transform = root ? root->FindComponent<Transform>() : nullptr) {
        // The copy is a root by now, so these world values replace the pose from MakeUpForParent,
        // while the scale worked out there stays.
        transform->SetPosition(position);
        transform->SetRotation(rotation);
    }
    return copy;
}

void AwakeClonedObjects(const ClonePairs& pairs) {
    // As their originals did: in the order in which those were made. The IDs of stored objects rise, others fall.
    ClonePairs inOrder = pairs;
    // Sources 9, -6, 4 and -2 are taken as 4, 9, -2, -6: those that are not negative first, then
    // the negative ones by their distance from zero.
    std::ranges::sort(inOrder, {},
                      [](const RemapPair& pair) { return std::pair(pair.first < 0, std::abs(pair.first)); });

    LoadedObjectAwakeQueue queue;
    queue.Reserve(pairs.size());
    for (const auto& [sourceID, copyID] : inOrder) {
        if (Object* copy = Object::FindLoadedObject(copyID)) {
            // The copies do not inherit flags such as no-save from their originals.
            copy->SetHideFlags(kHideFlagsNone);
            queue.Add(*copy);
        }
    }
    // All copies are queued before the first one awakes, so none is left out because of what a
    // script does meanwhile.
    queue.AwakeAll(AwakeMode::kCreated);
}

Object* CloneObjectAt(Object& source, const Vector3f& position, const Quaternionf& rotation) {
    ClonePairs pairs;
    const Object* copy = CloneObject(source, position, rotation, pairs);
    return AwakeAndFindSurvivor(pairs, copy);
}

Object* CloneObjectNamed(Object& source) {
    ClonePairs pairs;
    Object* copy = CloneObjectImpl(source, pairs);
    // Renamed before the awakening, so scripts already see the name with "(Clone)".
    if (copy) MarkAsClone(*copy);
    return AwakeAndFindSurvivor(pairs, copy);
}

}  // namespace vexil
