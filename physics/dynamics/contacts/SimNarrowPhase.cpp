#include "physics/dynamics/contacts/SimNarrowPhase.h"

namespace ph {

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
}

void SimNarrowPhase::deactivate(SimContactManager& manager) {
    manager.deactivate();
    manager.invalidateIslands();
    activeManagers.clear(manager.getIndex());
}

void SimNarrowPhase::update() {
    ++changes.managerStamp;
    externalContacts.clear();

    activeManagers.forEach([this](uint32_t index) { workers.add(index, 1, kManagersPerSubTask); });
    workers.run([this](std::span<const uint32_t> batch, SimThreadContext& thread) {
        for (const uint32_t index : batch) {
            if (managers[index].update(thread)) thread.touchChanges.set(index);
        }
    });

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
