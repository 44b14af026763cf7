/*
 * Tries the write locks of all scenes one after the other, or none for resource calls under
 * asynchronous mesh creation.
 */
#include "physics/api/impl/SDKWriteLockGuard.h"

#include "physics/api/impl/ApiPhysicsSDK.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {

SDKWriteLockGuard::SDKWriteLockGuard(const ApiPhysicsSDK& sdk, Operation operation) {
    for (const auto& scene : sdk.getScenes()) {
        if (!locks.emplace_back(scene->getWriteMutex(), std::try_to_lock)) {
            // If the third scene is busy, the first two are let go here.
            locks.clear();
            acquired = false;
            reportBusyScene(operation);
            return;
        }
    }
}

SDKWriteLockGuard SDKWriteLockGuard::forResource(const ApiPhysicsSDK& sdk, Operation operation) {
    // An empty guard still tests true, so the caller goes on.
    if (sdkParameters.isOn(PhParameter::kAsynchronousMeshCreation)) return {};
    return {sdk, operation};
}

}  // namespace ph
