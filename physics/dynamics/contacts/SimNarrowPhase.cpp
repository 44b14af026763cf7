/*
 * Owns the contact managers with their callbacks and brings the contacts of active pairs up to
 * date. `update` sorts the pairs by atom if the active set has changed, regenerates on the workers
 * those that may have changed, merges what each thread has noted, and then treats pairs at seams
 * one by one. Islands are invalidated last, as a seam can still reverse a touch change. Handles to
 * single contacts are given out on request and their table is emptied by the next `update`.
 */
#include "physics/dynamics/contacts/SimNarrowPhase.h"

#include <algorithm>
#include <array>
#include <utility>

#include "physics/dynamics/contacts/SimSeam.h"

namespace ph {
namespace {

// A shape without an atom gets the greatest index, so that `createManager` sorts it second: no
// atom and atom 7 give 7 as `firstAtom`. That one is used as an index unchecked, so at least one
// shape must have an atom.
uint32_t indexOf(const SimBodyAtom* atom) {
    return atom ? atom->getIndex() : UINT32_MAX;
}

}  // namespace

SimContactManager* SimNarrowPhase::createManager(const DynManagerDesc& desc, const SimBodyShape& first,
                                                 const SimBodyShape& second, float bounceThreshold) {
    SimContactManager* manager = managers.allocate(changes);
    if (!manager) return nullptr;
    SimContactCallback* callback = nullptr;
    if (desc.modifiableContacts) {
        callback = quatCallbacks.allocate();
    } else {
        callback = patchCallbacks.allocate();
    }
    // `SimContactManager::init` already calls `lostTouch` and `rest` on the callback, which is
    // therefore tied to its manager first.
    callback->init(*manager, bounceThreshold);
    manager->init(desc, first, second, *callback);
    pairs.resize(managers.capacity());
    const auto [firstAtom, otherAtom] = std::minmax({indexOf(first.getAtom()), indexOf(second.getAtom())});
    pairs[manager->getIndex()] = {manager->getIndex(), firstAtom, otherAtom};
    return manager;
}

void SimNarrowPhase::releaseManager(SimContactManager& manager) {
    deactivate(manager);
    manager.detach();
    // Tells which pool the callback came from, so `modifiableContacts` must not change during the
    // life of a manager.
    if (manager.settings.modifiableContacts) {
        quatCallbacks.free(static_cast<SimContactCallbackQuat&>(manager.getCallback()));
    } else {
        patchCallbacks.free(static_cast<SimContactCallbackPatch&>(manager.getCallback()));
    }
    // The index can be given to another manager, which must not inherit the touch change.
    touchChanges.clear(manager.getIndex());
    managers.free(manager);
}

void SimNarrowPhase::activate(SimContactManager& manager) {
    manager.activate();
    manager.invalidateIslands();
    activeManagers.set(manager.getIndex());
    // Neither atom need have moved since the last update, so `mayHaveChanged` would otherwise pass
    // over the pair.
    newManagers.set(manager.getIndex());
    updateOrderIsStale = true;
}

void SimNarrowPhase::deactivate(SimContactManager& manager) {
    manager.deactivate();
    manager.invalidateIslands();
    activeManagers.clear(manager.getIndex());
    updateOrderIsStale = true;
}

// A counting sort that puts pairs with the same first atom next to each other. First atoms 2, 0, 2
// give the counts 1, 0, 2, which become the starting places 0, 1, 1; each pair then takes the
// place of its atom and moves it on by one.
void SimNarrowPhase::orderManagers() {
    placesByAtom.clear();
    uint32_t count = 0;
    activeManagers.forEach([&](uint32_t index) {
        const uint32_t atom = pairs[index].firstAtom;
        if (atom >= placesByAtom.size()) placesByAtom.resize(atom + 1);
        ++placesByAtom[atom];
        ++count;
    });
    uint32_t place = 0;
    for (uint32_t& ofAtom : placesByAtom) place += std::exchange(ofAtom, place);
    updateOrder.resize(count);
    activeManagers.forEach(
        [this](uint32_t index) { updateOrder[placesByAtom[pairs[index].firstAtom]++] = pairs[index]; });
}

bool SimNarrowPhase::mayHaveChanged(const ManagedPair& pair) const {
    // An atom that was moved after the last update has the same stamp as one that the solver had moved before it.
    const auto hasMoved = [this](uint32_t atom) { return changes.poseStamps[atom] >= lastUpdateStamp; };
    // Only a coarse sieve: a pair let through in vain is checked again by its manager, but one
    // held back would keep outdated contacts.
    return hasMoved(pair.firstAtom) || (pair.otherAtom != ManagedPair::kNoAtom && hasMoved(pair.otherAtom)) ||
           newManagers.test(pair.manager);
}

void SimNarrowPhase::update() {
    ++changes.managerStamp;
    for (SimContactCallback* callback : describedContacts) callback->dropDescriptions();
    describedContacts.clear();
    externalContacts.clear();

    if (std::exchange(updateOrderIsStale, false)) orderManagers();
    const bool updatesAll = std::exchange(changes.contactsAreStale, false);
    const SimGravity pull(gravity);
    constexpr uint32_t kManagersPerBatch = 128;
    // Runs on several threads at once, so touch changes and seams are noted in the thread's own
    // context. A range must not exceed `kManagersPerBatch`, the size of `due`. Collecting the
    // pairs first lets all their shapes be prefetched before the first is updated.
    const auto updateRange = [&](uint32_t first, uint32_t end, SimThreadContext& thread) {
        std::array<uint32_t, kManagersPerBatch> due;
        size_t dueCount = 0;
        for (const ManagedPair& pair : std::span(updateOrder).subspan(first, end - first)) {
            if (updatesAll || mayHaveChanged(pair)) due[dueCount++] = pair.manager;
        }
        const std::span changed = std::span(due).first(dueCount);
        for (const uint32_t index : changed) managers[index].prefetchShapes();
        for (const uint32_t index : changed) {
            SimContactManager& manager = managers[index];
            if (manager.update(thread, pull)) thread.touchChanges.set(index);
            if (manager.canBothMove()) continue;  // Seams are between the pieces of a level.
            const SimSeam seam(manager, thread, pull.direction);
            if (manager.mayBeAtSeam() || manager.isLoadBehind() || (manager.hasSlidIn() && seam.leadsDown()) ||
                seam.leadsAside()) {
                thread.pairsAtSeams.set(index);
            }
        }
    };
    workers.runRanges(static_cast<uint32_t>(updateOrder.size()), kManagersPerBatch, updateRange);
    // Not before all ranges are done, because `mayHaveChanged` reads it there.
    newManagers.clearAll();
    lastUpdateStamp = changes.dynamicsStamp;

    touchChanges.clearAll();
    pairsAtSeams.clearAll();
    workers.forEachThreadContext([this](SimThreadContext& thread) {
        touchChanges.addAll(thread.touchChanges);
        thread.touchChanges.clearAll();
        pairsAtSeams.addAll(thread.pairsAtSeams);
        thread.pairsAtSeams.clearAll();
    });
    crossSeams(pull.direction);
    forEachTouchChange([](const SimContactManager& manager) { manager.invalidateIslands(); });
}

/// One pair after the other, as the first of two pieces decides about the second.
void SimNarrowPhase::crossSeams(const PhVec3& down) {
    if (pairsAtSeams.count() == 0) return;
    // A single task, which keeps the pairs in sequence and still provides a thread context. The
    // first loop is through with all pairs before any crosses a seam in the second.
    workers.run(1, [this, &down](uint32_t, SimThreadContext& thread) {
        pairsAtSeams.forEach([&](uint32_t index) {
            SimSeam seam(managers[index], thread, down);
            seam.tellOthersOfPassage();
            seam.leaveSideways();
            seam.leaveCrack();
        });
        pairsAtSeams.forEach([&](uint32_t index) {
            // A pair may be in the set for another reason, such as a load behind a mesh.
            // `mayBeAtSeam` implies that `update` found the pair touching, so a touch change noted
            // for it can only be a beginning. If `cross` ends the touch, that change is void; a
            // pair that touched before has now changed.
            if (!managers[index].mayBeAtSeam() || !SimSeam(managers[index], thread, down).cross()) return;
            // A pair that has only just begun to touch never did.
            if (touchChanges.test(index)) {
                touchChanges.clear(index);
            } else {
                touchChanges.set(index);
            }
        });
    });
}

// `handles` needs room for each external contact of the manager. A contact keeps the handle from
// an earlier call, and one whose index does not survive being packed into a handle gets
// `kDynNoHandle`.
void SimNarrowPhase::getConstraints(const SimContactManager& manager, DynHandle* handles) {
    SimContactCallback& callback = manager.getCallback();
    describedContacts.push_back(&callback);
    uint32_t position = 0;
    for (SimExternalContact& contact : callback.getExternalContacts()) {
        const auto index = static_cast<uint32_t>(externalContacts.size());
        const bool fitsInHandle = index == DynHandleIndex(index);
        if (contact.handle == kDynNoHandle && fitsInHandle) {
            contact.handle = DynMakeHandle(changes.contextSlot, DynObjectType::kExternalContact, index);
            externalContacts.push_back({&callback, position});
        }
        handles[position++] = contact.handle;
    }
}

SimExternalContact* SimNarrowPhase::getExternalContact(DynHandle handle) {
    if (DynHandleIndex(handle) >= externalContacts.size()) return nullptr;
    const ExternalContactEntry& entry = externalContacts[DynHandleIndex(handle)];
    SimExternalContact* contact = entry.callback->findExternalContact(entry.position);
    // The index is only part of a handle, so the whole is compared: one with a valid index but
    // another type or context finds nothing.
    return contact && contact->handle == handle ? contact : nullptr;
}

}  // namespace ph
