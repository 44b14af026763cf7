#pragma once

#include "physics/api/impl/ObjectList.h"
#include "physics/api/impl/RefCountable.h"
#include "physics/api/impl/SDKWriteLockGuard.h"
#include "physics/foundation/Report.h"

namespace ph {

/// The SDK's resources of one kind, which the shapes of all scenes share. `Object` is a `RefCountable`. Safe on any
/// thread.
template <class Object, class Public>
class ResourceList {
public:
    /// Why a release is refused, in the words of one kind.
    struct Refusals {
        const char* stillUsed;
        const char* notListed;
    };

    explicit ResourceList(const ApiPhysicsSDK& owner) : sdk(owner) {}

    /// Lists what `load` returns: a `std::unique_ptr<Object>`, which is null after a failure.
    template <class Load>
    Object* create(Operation operation, Load load) {
        const auto guard = SDKWriteLockGuard::forResource(sdk, operation);
        if (!guard) return nullptr;
        const std::lock_guard lock(mutex);
        std::unique_ptr<Object> resource = load();
        return resource ? &resources.add(std::move(resource)) : nullptr;
    }

    void release(Operation operation, const Public& resource, const Refusals& refusals) {
        const auto guard = SDKWriteLockGuard::forResource(sdk, operation);
        if (!guard) return;
        const std::lock_guard lock(mutex);
        Object* found = resources.find(&resource);
        if (found != nullptr && found->getUseCount() == 0) {
            resources.remove(*found);
        } else {
            PhFoundationReport({PhErrorCode::kInvalidOperation, operation.where}, "PhysicsSDK::%s: %s", operation.name,
                               found != nullptr ? refusals.stillUsed : refusals.notListed);
        }
    }

    template <class Visit>
    void forEach(Visit visit) const {
        const std::lock_guard lock(mutex);
        for (const auto& resource : resources.all()) visit(*resource);
    }

    uint32_t size() const {
        const std::lock_guard lock(mutex);
        return resources.size();
    }

private:
    const ApiPhysicsSDK& sdk;
    mutable PhRecursiveMutex mutex;
    ObjectList<Object, Public> resources;
};

}  // namespace ph
