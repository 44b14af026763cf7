#pragma once

#include <source_location>

#include "physics/foundation/Mutex.h"

namespace ph {

/// Reports a call that was refused for an invalid argument, as "<classWord>::<operation>: <reason>". The operation is
/// the function that `call` lies in.
void reportRefusal(const char* classWord, const char* reason,
                   std::source_location call = std::source_location::current());

/// Reports that the operation which `call` lies in was skipped, because another thread holds a scene.
void reportBusyScene(std::source_location call);

/// Holds a scene's write lock for one public call, if that is possible without waiting. If not, it reports the call as
/// skipped and tests false.
class WriteLockGuard {
public:
    explicit WriteLockGuard(PhRecursiveMutex& writeMutex, std::source_location call = std::source_location::current())
        : lock(writeMutex, std::try_to_lock) {
        if (!lock) reportBusyScene(call);
    }

    explicit operator bool() const { return lock.owns_lock(); }

private:
    std::unique_lock<PhRecursiveMutex> lock;
};

}  // namespace ph
