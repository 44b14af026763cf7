/*
 * Creates and deletes objects and maps instance IDs to the live ones. Objects made at run time get
 * negative IDs from a falling counter, while only positive IDs are passed to the loader. Lookups
 * try the map first and then may load. Methods with the NoLock suffix and the plain lookups do not
 * take the map's mutex themselves; it is recursive, so a thread that holds it can still call the
 * locking variants.
 */
#include <algorithm>
#include <mutex>
#include <sparsehash/dense_hash_map>

#include "base/Hash.h"
#include "base/memory/Allocator.h"
#include "base/threads/CurrentThread.h"
#include "engine/object/Object.h"
#include "engine/object/ObjectLoader.h"

namespace vexil {
namespace {

// The hash table reserves two keys to mark empty and erased buckets. The counter starts below
// both, so no generated ID can equal them.
constexpr InstanceID kEmptyKey = -1;
constexpr InstanceID kDeletedKey = -2;
constexpr InstanceID kFirstCounterValue = -10;
constexpr InstanceID kCounterAfterStartUp = -10000;
constexpr InstanceID kInstanceIDStep = 2;

/// Gives a table of 131072 buckets, so that loading the first level never rebuilds it.
constexpr size_t kExpectedObjects = 65535;

struct InstanceIDHash {
    size_t operator()(InstanceID id) const { return HashInteger(static_cast<uint32_t>(id)); }
};

struct InstanceMap {
    InstanceMap() {
        objects.set_empty_key(kEmptyKey);
        objects.set_deleted_key(kDeletedKey);
    }

    google::dense_hash_map<InstanceID, Object*, InstanceIDHash> objects{kExpectedObjects};
    std::recursive_mutex mutex;
    InstanceID counter = kFirstCounterValue;
};

InstanceMap gMap;
ObjectLoader* gLoader = nullptr;

}  // namespace

void SetObjectLoader(ObjectLoader* loader) {
    gLoader = loader;
}

Object::~Object() {
    const ObjectMapLock lock;
    // The entry may belong to another object, or be absent if this one was never registered, so it
    // is erased only when it points here.
    if (FindLoadedObject(m_InstanceID) == this) gMap.objects.erase(m_InstanceID);
    SetScriptWrapper(nullptr);
}

Object* Object::CreateObjectOfClass(ClassID id, InstanceID instanceID, BaseAllocator* allocator, CreationMode mode) {
    const ClassInfo* info = GetClassInfo(id);
    if (!info || !info->factory) return nullptr;
    if (!allocator) allocator = &GetDefaultAllocator();

    Object* object = info->factory(*allocator);
    object->m_Allocator = allocator;
    object->m_InstanceID = instanceID;

    const bool isLocked = mode == CreationMode::kMapLocked;
    if (instanceID == 0) {
        isLocked ? AssignNewInstanceIDNoLock(*object) : AssignNewInstanceID(*object);
    } else if (mode != CreationMode::kOtherThread) {
        // An object made for another thread with a given ID stays out of the map until it is
        // registered separately.
        isLocked ? RegisterInstanceIDNoLock(*object) : RegisterInstanceIDLocked(*object);
    }
    return object;
}

void Object::DeleteObject(Object* object) {
    if (!object) return;
    // Has to precede the destructor, because the ID is read from the object.
    if (object->IsPersistent() && gLoader) gLoader->ForgetDeletedObject(object->GetInstanceID());

    // Not under the object-map lock. A destructor that follows a reference waits for a running load, which needs it.
    DeleteWithAllocator(object);
}

void Object::DeleteWithAllocator(Object* object) {
    BaseAllocator* allocator = object->m_Allocator;
    // Finds the start of the complete object, which is the address to free even if the base lies
    // at an offset. This and the allocator must be read before the destructor ends the object's
    // life.
    void* memory = dynamic_cast<void*>(object);
    object->~Object();
    allocator->Deallocate(memory);
}

void Object::AssignNewInstanceID(Object& object) {
    const ObjectMapLock lock;
    AssignNewInstanceIDNoLock(object);
}

void Object::AssignNewInstanceIDNoLock(Object& object) {
    // The first ID is -12, the next -14.
    gMap.counter -= kInstanceIDStep;
    object.m_InstanceID = gMap.counter;
    RegisterInstanceIDNoLock(object);
}

void Object::RegisterInstanceIDLocked(Object& object) {
    const ObjectMapLock lock;
    RegisterInstanceIDNoLock(object);
}

void Object::RegisterInstanceIDNoLock(Object& object) {
    // Inserting does not overwrite, so with a duplicate ID the object registered first stays in
    // the map.
    gMap.objects.insert({object.m_InstanceID, &object});
}

void Object::ReserveInstanceIDsNoLock(size_t count) {
    // Makes room in one step: with 1000 entries and a count of 500, the table is sized for 1500.
    gMap.objects.resize(gMap.objects.size() + count);
}

void Object::ResetInstanceIDCounter() {
    const ObjectMapLock lock;
    // The smaller value wins, so the counter never moves back to IDs already given out: -500
    // becomes -10000, but -12000 stays.
    gMap.counter = std::min(gMap.counter, kCounterAfterStartUp);
}

Object* Object::FindLoadedObject(InstanceID id) {
    // The hash table must not be searched for its two reserved keys.
    if (id == 0 || id == kEmptyKey || id == kDeletedKey) return nullptr;
    const auto found = gMap.objects.find(id);
    return found == gMap.objects.end() ? nullptr : found->second;
}

Object* Object::FindLoadedObjectLocked(InstanceID id) {
    const ObjectMapLock lock;
    return FindLoadedObject(id);
}

Object* Object::LoadPersistentObject(InstanceID id) {
    return id > 0 && gLoader ? gLoader->LoadObjectAndAwake(id) : nullptr;
}

Object* Object::FindOrLoadObject(InstanceID id) {
    Object* loaded = FindLoadedObject(id);
    return loaded ? loaded : LoadPersistentObject(id);
}

Object* Object::ResolveInstanceID(InstanceID id) {
    if (CurrentThread::IsMain()) return FindOrLoadObject(id);
    // Off the main thread the map is read under the lock, which is released again before the
    // loader is called.
    if (Object* loaded = FindLoadedObjectLocked(id)) return loaded;
    return id > 0 && gLoader ? gLoader->LoadObjectOnLoadingThread(id) : nullptr;
}

bool Object::IsInstanceIDAvailable(InstanceID id) {
    return FindLoadedObject(id) || (id > 0 && gLoader && gLoader->IsObjectAvailable(id));
}

void Object::ClearLoadedInstanceIDs(InstanceID* ids, size_t count) {
    const ObjectMapLock lock;
    // Zeroes the IDs that have a live object and keeps the rest: if only 6 is loaded, 4, 6, 8
    // becomes 4, 0, 8.
    std::replace_if(ids, ids + count, FindLoadedObject, 0);
}

size_t Object::GetLoadedObjectCount() {
    return gMap.objects.size();
}

std::vector<Object*> Object::FindObjectsOfClass(ClassID id) {
    std::vector<Object*> found;
    for (const auto& [instanceID, object] : gMap.objects) {
        if (object->IsDerivedFrom(id)) found.push_back(object);
    }
    return found;
}

std::vector<InstanceID> Object::FindInstanceIDsOfClass(ClassID id) {
    std::vector<InstanceID> found;
    for (const Object* object : FindObjectsOfClass(id)) found.push_back(object->GetInstanceID());
    // The hash table has no useful order; sorting makes the result independent of it.
    std::sort(found.begin(), found.end());
    return found;
}

void Object::LockObjectMap() {
    gMap.mutex.lock();
}

void Object::UnlockObjectMap() {
    gMap.mutex.unlock();
}

}  // namespace vexil
