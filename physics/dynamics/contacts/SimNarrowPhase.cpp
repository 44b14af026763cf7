#include "physics/dynamics/contacts/SimNarrowPhase.h"

#include <utility>

namespace ph {
namespace {

uint32_t lowerIndexOf(const SimBodyAtom* a, const SimBodyAtom* b) {
    return std::min(a ? a->getIndex() : UINT32_MAX, b ? b->getIndex() : UINT32_MAX);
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
    callback->init(*manager, bounceThreshold);
    manager->init(desc, first, second, *callback);
    firstAtoms.resize(managers.capacity());
    firstAtoms[manager->getIndex()] = lowerIndexOf(first.getAtom(), second.getAtom());
    return manager;
}

void SimNarrowPhase::releaseManager(SimContactManager& manager) {
    deactivate(manager);
    manager.detach();
    if (manager.settings.modifiableContacts) {
        quatCallbacks.free(static_cast<SimContactCallbackQuat&>(manager.getCallback()));
    } else {
        patchCallbacks.free(static_cast<SimContactCallbackPatch&>(manager.getCallback()));
    }
    touchChanges.clear(manager.getIndex());
    managers.free(manager);
}

void SimNarrowPhase::activate(SimContactManager& manager) {
    manager.activate();
    manager.invalidateIslands();
    activeManagers.set(manager.getIndex());
    updateOrderIsStale = true;
}

void SimNarrowPhase::deactivate(SimContactManager& manager) {
    manager.deactivate();
    manager.invalidateIslands();
    activeManagers.clear(manager.getIndex());
    updateOrderIsStale = true;
}

void SimNarrowPhase::orderManagers() {
    placesByAtom.clear();
    uint32_t count = 0;
    activeManagers.forEach([&](uint32_t index) {
        if (firstAtoms[index] >= placesByAtom.size()) placesByAtom.resize(firstAtoms[index] + 1);
        ++placesByAtom[firstAtoms[index]];
        ++count;
    });
    uint32_t place = 0;
    for (uint32_t& ofAtom : placesByAtom) place += std::exchange(ofAtom, place);
    updateOrder.resize(count);
    activeManagers.forEach([this](uint32_t index) { updateOrder[placesByAtom[firstAtoms[index]]++] = index; });
}

void SimNarrowPhase::update() {
    ++changes.managerStamp;
    externalContacts.clear();

    if (std::exchange(updateOrderIsStale, false)) orderManagers();
    constexpr uint32_t kManagersPerBatch = 128;
    const auto updateRange = [this](uint32_t first, uint32_t end, SimThreadContext& thread) {
        for (const uint32_t index : std::span(updateOrder).subspan(first, end - first)) {
            if (managers[index].update(thread)) thread.touchChanges.set(index);
        }
    };
    workers.runRanges(static_cast<uint32_t>(updateOrder.size()), kManagersPerBatch, updateRange);

    touchChanges.clearAll();
    workers.forEachThreadContext([this](SimThreadContext& thread) {
        touchChanges.addAll(thread.touchChanges);
        thread.touchChanges.clearAll();
    });
    forEachTouchChange([](const SimContactManager& manager) { manager.invalidateIslands(); });
}

void SimNarrowPhase::getConstraints(const SimContactManager& manager, DynHandle* handles) {
    SimContactCallback& callback = manager.getCallback();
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
    return contact && contact->handle == handle ? contact : nullptr;
}

}  // namespace ph
