#pragma once

#include "physics/api/impl/Refusals.h"
#include "physics/foundation/Allocator.h"
#include "physics/foundation/threads/Mutex.h"

namespace ph {

class ApiPhysicsSDK;

/// Holds the write locks of all scenes for one call, if that is possible without waiting. If not, it holds none,
/// reports the call as skipped and tests false.
class SDKWriteLockGuard {
public:
    SDKWriteLockGuard(const ApiPhysicsSDK& sdk, Operation operation);

    /// For a call on a shared resource. With `PhParameter::kAsynchronousMeshCreation` it locks nothing.
    static SDKWriteLockGuard forResource(const ApiPhysicsSDK& sdk, Operation operation);

    explicit operator bool() const { return acquired; }

private:
    SDKWriteLockGuard() = default;

    PhArray<std::unique_lock<PhRecursiveMutex>, PhMemoryTag::kTemporary> locks;
    bool acquired = true;
};

}  // namespace ph
