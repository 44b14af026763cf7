#pragma once

#include "physics/dynamics/contacts/SimContactCallbackPatch.h"
#include "physics/dynamics/contacts/SimContactCallbackQuat.h"
#include "physics/dynamics/contacts/SimContactManager.h"
#include "physics/dynamics/containers/LowPool.h"
#include "physics/dynamics/context/SimWorkers.h"

namespace ph {

/// The contact managers of a context, and the update that generates their contacts.
class SimNarrowPhase {
public:
    SimNarrowPhase(SimChangeLog& changes, SimWorkers& workers) : changes(changes), workers(workers) {}

    /// Null when the pool is full.
    SimContactManager* createManager(const DynManagerDesc& desc, const SimBodyShape& first, const SimBodyShape& second,
                                     float bounceThreshold);
    void releaseManager(SimContactManager& manager);
    SimContactManager* getManager(uint32_t index) { return managers.lookup(index); }

    void activate(SimContactManager& manager);
    void deactivate(SimContactManager& manager);

    void update();

    PhVec3 gravity;  ///< Tells which way bodies settle. An atom is pulled by its own acceleration.

    /// Visits the managers whose touch state changed in the last update, in order of their index.
    template <class Visitor>
    void forEachTouchChange(Visitor&& visit) const {
        touchChanges.forEach([&](uint32_t index) { visit(managers[index]); });
    }

    template <class Visitor>
    void forEachRespondingManager(Visitor&& visit) const {
        activeManagers.forEach([&](uint32_t index) {
            if (managers[index].responds()) visit(managers[index]);
        });
    }

    /// Writes a handle for each of the manager's contacts.
    void getConstraints(const SimContactManager& manager, DynHandle* handles);

    /// Null when the handle is not of this step, or its manager has lost its contacts since.
    SimExternalContact* getExternalContact(DynHandle handle);

private:
    struct ExternalContactEntry {
        SimContactCallback* callback;
        uint32_t position;
    };

    /// What the update must know of a manager to leave it alone. Most pairs rest, and in a crowd even a look at each
    /// would cost more than all the contacts that are generated.
    struct ManagedPair {
        static constexpr uint32_t kNoAtom = UINT32_MAX;

        uint32_t manager;
        uint32_t firstAtom;  ///< The lower index, or the only one.
        uint32_t otherAtom;
    };

    void orderManagers();
    void crossSeams(const PhVec3& down);
    bool mayHaveChanged(const ManagedPair& pair) const;

    SimChangeLog& changes;
    SimWorkers& workers;
    LowPool<SimContactManager, 256, 4096> managers;
    // Each has room for as many callbacks as there can be managers.
    LowPool<SimContactCallbackPatch, 32, 32768> patchCallbacks;
    LowPool<SimContactCallbackQuat, 32, 32768> quatCallbacks;
    LowBitMap activeManagers;

    /// The active managers, as the update takes them: in the order of their atoms, which is also that of the islands,
    /// so that contacts are generated where they were solved.
    LowArray<ManagedPair> updateOrder;
    bool updateOrderIsStale = false;
    LowArray<ManagedPair> pairs;  ///< By manager.
    LowArray<uint32_t> placesByAtom;

    LowBitMap newManagers;         ///< Those that were activated after the last update.
    SimStamp lastUpdateStamp = 0;  ///< The dynamics stamp at that time.

    LowBitMap touchChanges;
    LowBitMap pairsAtSeams;
    LowArray<ExternalContactEntry> externalContacts;  ///< By handle index.
    LowArray<SimContactCallback*> describedContacts;  ///< The callbacks that were asked for handles.
};

}  // namespace ph
