#pragma once

#include "physics/api/impl/Refusals.h"
#include "physics/foundation/threads/Mutex.h"

namespace ph {

/// Holds a scene's write lock for one public call, if that is possible without waiting. If not, it reports the call as
/// skipped and tests false.
class WriteLockGuard {
public:
    WriteLockGuard(PhRecursiveMutex& writeMutex, Operation operation) : lock(writeMutex, std::try_to_lock) {
        if (!lock) reportBusyScene(operation);
    }

    explicit operator bool() const { return lock.owns_lock(); }

private:
    std::unique_lock<PhRecursiveMutex> lock;
};

}  // namespace ph
