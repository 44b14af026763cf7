/*
 * Keeps objects between their reading and their activation. `m_Entries` finds them by ID and
 * `m_LoadOrder` remembers their turn; one mutex guards both. `Integrate` and the public `Activate`
 * take one object at a time, which is registered and then awakened, while `IntegrateAll` registers
 * all of them before the first awakens, so that the objects of a level can find each other.
 */
#include "engine/assets/loading/ThreadedObjectList.h"

#include "base/Clock.h"
#include "base/Log.h"
#include "engine/assets/loading/LoadedObjectAwakeQueue.h"

namespace vexil {
namespace {

bool IsOfClass(const Object* object, ClassID id) {
    return object && object->IsDerivedFrom(id);
}

}  // namespace

ThreadedObjectList::Entry& ThreadedObjectList::Append(InstanceID id) {
    const std::lock_guard lock(m_Mutex);
    m_LoadOrder.push_back(id);
    // The reference outlives the lock: an unordered map doesn't move its entries when others come
    // or go.
    return m_Entries[id];
}

void ThreadedObjectList::AllowIntegrationAndWait() {
    std::unique_lock lock(m_Mutex);
    m_IsIntegrationAllowed = true;
    // Waiting releases the mutex, so the main thread can get at the entries. With an empty list
    // this returns at once.
    m_Emptied.wait(lock, [this] { return m_Entries.empty(); });
    m_IsIntegrationAllowed = false;
}

std::optional<Object*> ThreadedObjectList::Find(InstanceID id) const {
    const std::lock_guard lock(m_Mutex);
    const auto entry = m_Entries.find(id);
    return entry != m_Entries.end() ? std::optional(entry->second.object) : std::nullopt;
}

bool ThreadedObjectList::IsEmpty() const {
    const std::lock_guard lock(m_Mutex);
    return m_Entries.empty();
}

Object* ThreadedObjectList::Activate(InstanceID id) {
    std::unique_lock lock(m_Mutex);
    const auto entry = m_Entries.find(id);
    if (entry == m_Entries.end()) return nullptr;
    if (!entry->second.isCompleted) {
        LogError("Internal thread activation error. Activating object that has not been fully thread loaded.");
        return nullptr;
    }
    const Object* object = entry->second.object;
    const bool isOfScene = IsOfClass(object, ClassID::kGameObject) || IsOfClass(object, ClassID::kComponent);
    // A refused object stays in the list and awakens in its turn. Assets are not refused.
    return isOfScene && m_AwakeningManagers > 0 ? nullptr : Activate(entry, std::move(lock));
}

bool ThreadedObjectList::Integrate(double seconds) {
    const double deadline = TimeSinceLaunch() + seconds;
    do {
        // If the loading thread holds the mutex, the work is left for a later call.
        std::unique_lock lock(m_Mutex, std::try_to_lock);
        if (!lock || !m_IsIntegrationAllowed || m_Entries.empty()) return false;
        const auto entry = FindOldest();
        if (!entry->second.isCompleted) {
            LogError("Stalling Integration because ThreadAwake for object is not completed");
            return false;
        }
        Activate(entry, std::move(lock));
    } while (TimeSinceLaunch() <= deadline);
    return true;
}

void ThreadedObjectList::IntegrateAll() {
    LoadedObjectAwakeQueue queue;
    {
        const std::lock_guard lock(m_Mutex);
        const ObjectMapLock mapLock;
        queue.Reserve(m_Entries.size());
        Object::ReserveInstanceIDsNoLock(m_Entries.size());
        for (const InstanceID id : m_LoadOrder) {
            // An ID whose entry was activated early yields an empty node and is skipped.
            const auto entry = m_Entries.extract(id);
            if (!entry || !entry.mapped().object) continue;
            Object::RegisterInstanceIDNoLock(*entry.mapped().object);
            queue.Add(*entry.mapped().object);
        }
        m_LoadOrder.clear();
    }
    // Both locks are released by now, as awakening may come back to this list.
    queue.AwakeAllSorted(AwakeMode::kLoadedOnThread);
}

// There must be an entry. Each one has its ID in `m_LoadOrder`, so dropping outdated IDs from the
// front ends at a valid one: with 7, 8, 9 and 7 already activated, it finds 8.
ThreadedObjectList::Entries::iterator ThreadedObjectList::FindOldest() {
    while (!m_Entries.contains(m_LoadOrder.front())) m_LoadOrder.pop_front();
    return m_Entries.find(m_LoadOrder.front());
}

Object* ThreadedObjectList::Activate(Entries::iterator entry, std::unique_lock<std::mutex> lock) {
    // Copied because erasing the entry destroys its key, and the ID is needed at the end.
    const InstanceID id = entry->first;
    Object* object = entry->second.object;
    m_Entries.erase(entry);
    // Registering before unlocking means that the loading thread always finds the object in one place or the other.
    if (object) Object::RegisterInstanceIDLocked(*object);
    if (m_Entries.empty()) {
        m_LoadOrder.clear();
        // The loading thread may go on once the mutex is free, while the last object is still
        // awakening.
        m_Emptied.notify_all();
    }
    lock.unlock();

    const bool isManager = IsOfClass(object, ClassID::kLevelGameManager);
    // A count and not a flag, because a manager may activate another one while it awakens.
    m_AwakeningManagers += isManager;
    if (object) AwakeLoadedObject(*object, AwakeMode::kLoadedOnThread);
    m_AwakeningManagers -= isManager;
    return Object::FindLoadedObject(id);  // A script may have destroyed it while it awakened.
}

}  // namespace vexil
