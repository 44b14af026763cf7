#pragma once

#include <atomic>
#include <cstdint>

#include "physics/dynamics/DynHandle.h"
#include "physics/dynamics/containers/LowBitMap.h"
#include "physics/foundation/LowMemory.h"

namespace ph {

/// A moment in a context's life. Work is redone only when something it depends on has a later stamp.
using SimStamp = uint64_t;

/// What the objects of one context share to announce their changes.
struct SimChangeLog {
    uint32_t contextSlot = 0;
    SimStamp managerStamp = 1;   ///< Goes up with every manager update; geometry changes carry it.
    SimStamp dynamicsStamp = 1;  ///< Goes up with every dynamics update; changes of pose carry it.
    LowBitMap changedVolumes;    ///< The volumes whose bounds the next broad-phase update must refresh.

    /// By atom: the dynamics update in which it last moved. They lie together, because every step asks for all of them.
    LowArray<SimStamp> poseStamps;

    /// Something that contacts follow from has changed, other than where an atom is.
    bool contactsAreStale = false;

    float dt = 0;  ///< Of the latest dynamics update.

    /// An atom's sleep, or a tie between two atoms, changed since they were found. Atoms may ask for sleep on several
    /// threads at once.
    std::atomic<bool> islandsAreStale = false;
};

/// Base of the pooled objects that are named by handles of one type.
template <DynObjectType kHandleType>
class SimObject {
public:
    static constexpr DynObjectType kType = kHandleType;

    SimObject(SimChangeLog& changes, uint32_t index) : changes(changes), index(index) {}

    uint32_t getIndex() const { return index; }
    DynHandle getHandle() const { return DynMakeHandle(changes.contextSlot, kType, index); }

protected:
    SimChangeLog& changes;

private:
    uint32_t index;
};

}  // namespace ph
