#include "physics/foundation/threads/SyncEvent.h"

namespace ph {

void PhSyncEvent::set() {
    // Notifying under the lock lets a waiter destroy the event as soon as it wakes.
    const std::scoped_lock lock(guard);
    signalled = true;
    changed.notify_all();
}

void PhSyncEvent::reset() {
    const std::scoped_lock lock(guard);
    signalled = false;
}

void PhSyncEvent::wait() {
    std::unique_lock lock(guard);
    changed.wait(lock, [this] { return signalled; });
}

bool PhSyncEvent::isSet() const {
    const std::scoped_lock lock(guard);
    return signalled;
}

}  // namespace ph
