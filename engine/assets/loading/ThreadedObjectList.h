#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory_resource>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "engine/object/Object.h"

namespace vexil {

/// The objects that the loading thread has read and the main thread has not yet activated.
///
/// Until it is activated an object is not in the instance-ID map, so no other thread can find it half read.
/// Activation enters it there and awakens it; no object awakens with the list's mutex held.
class ThreadedObjectList {
public:
    struct Entry {
        Object* object = nullptr;
        std::atomic<bool> isCompleted = false;
    };

    // The loading thread.

    /// The new entry is the loading thread's own, to put its object in, until that thread has called it completed.
    Entry& Append(InstanceID id);

    /// Lets the main thread activate entries a few per frame, and waits until it has taken them all.
    void AllowIntegrationAndWait();

    // Either thread, with the persistent manager locked.

    /// Nothing if there is no entry; null if the entry got no object.
    std::optional<Object*> Find(InstanceID id) const;

    // The main thread.

    /// Activates one object ahead of its turn. Null if it is not in the list, or if it is of the scene and a level
    /// manager asks for it while awakening, as only one from a damaged file does: the scene needs all its managers.
    Object* Activate(InstanceID id);

    /// While the loading thread allows it, activates entries in load order for about `seconds`, at least one.
    /// Never waits. Answers whether it stopped because the time was up.
    bool Integrate(double seconds);

    /// Activates every entry, in awake order. No load may be running.
    void IntegrateAll();

    bool IsEmpty() const;

private:
    using Entries = std::pmr::unordered_map<InstanceID, Entry>;

    Entries::iterator FindOldest();
    Object* Activate(Entries::iterator entry, std::unique_lock<std::mutex> lock);

    mutable std::mutex m_Mutex;  ///< Taken inside the persistent manager's lock and outside the object-map lock.
    std::condition_variable m_Emptied;
    std::pmr::unsynchronized_pool_resource m_EntryMemory;  ///< A level has thousands of entries, each for a moment.
    Entries m_Entries{&m_EntryMemory};
    std::deque<InstanceID> m_LoadOrder;  ///< May still name entries that were activated ahead of their turn.
    bool m_IsIntegrationAllowed = false;
    int m_AwakeningManagers = 0;  ///< For the main thread only.
};

}  // namespace vexil
