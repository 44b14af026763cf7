/*
 * Sorts loaded objects into groups by class and awakens them group by group. Only instance IDs are
 * queued and each is looked up anew, so an object destroyed by an earlier awakening is not reached
 * through a stale pointer.
 */
#include "engine/assets/loading/LoadedObjectAwakeQueue.h"

#include <algorithm>

namespace vexil {
namespace {

void Repair(Object& object) {
    object.CheckOwner();
    object.CheckConsistency();
}

}  // namespace

void LoadedObjectAwakeQueue::Reserve(size_t count) {
    // Each group gets the full room, since the split by class is not known yet.
    for (std::vector<InstanceID>& group : m_Groups) group.reserve(count);
}

void LoadedObjectAwakeQueue::Add(const Object& object) {
    m_Groups[GetGroup(object.GetClassID())].push_back(object.GetInstanceID());
}

template <class Action>
void LoadedObjectAwakeQueue::ForEachLiveObject(Action action) const {
    for (const std::vector<InstanceID>& group : m_Groups) {
        for (const InstanceID id : group) {
            if (Object* object = Object::FindOrLoadObject(id)) action(*object);
        }
    }
}

void LoadedObjectAwakeQueue::AwakeAll(AwakeMode mode) const {
    if (IsLoadedFromFile(mode)) ForEachLiveObject(Repair);
    ForEachLiveObject([mode](Object& object) { object.AwakeAfterLoad(mode); });
}

void LoadedObjectAwakeQueue::AwakeAllSorted(AwakeMode mode) {
    for (std::vector<InstanceID>& group : m_Groups) std::ranges::sort(group);
    AwakeAll(mode);
}

LoadedObjectAwakeQueue::Group LoadedObjectAwakeQueue::GetGroup(ClassID id) {
    // The order of the tests matters: the component test further down would also claim a component
    // class that has its own group.
    if (id == ClassID::kMonoBehaviour) return kScripts;
    if (id == ClassID::kRigidbody) return kRigidbodies;
    if (id == ClassID::kGameObject || Object::IsClassDerivedFrom(id, ClassID::kComponent)) return kSceneObjects;
    return kOthers;
}

void AwakeLoadedObject(Object& object, AwakeMode mode) {
    Repair(object);
    object.AwakeAfterLoad(mode);
}

}  // namespace vexil
