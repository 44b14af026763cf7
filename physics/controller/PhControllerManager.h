#pragma once

#include "physics/controller/PhController.h"
#include "physics/scene/DebugGeometryBuffer.h"

namespace ph {

/// Owns character controllers, of any scenes. Those of one scene stop each other. One thread uses it and its
/// controllers at a time, and a controller must be released before its scene.
class PhControllerManager {
public:
    /// Releases the controllers too.
    virtual void release() = 0;

    /// In order of creation, except that the last controller takes the place of a released one.
    virtual uint32_t getControllerCount() const = 0;
    /// Null for an index that is not below the count.
    virtual PhController* getController(uint32_t index) const = 0;

    /// Null for an invalid description, and when the allocator has no room.
    virtual PhController* createController(PhScene& scene, const PhControllerDesc& desc) = 0;
    /// During a step of the scene, the actor stays there until a later call of this manager.
    virtual void releaseController(PhController& controller) = 0;
    virtual void releaseAllControllers() = 0;

    /// Publishes where the moves have taken the controllers. Call it after `fetchResults` if they move during steps:
    /// their actors, which cannot, and report that, follow then.
    virtual void updateControllers() = 0;

    /// From the first call on, moves draw the boxes in which they look for obstacles. Valid until the next move.
    virtual PhDebugRenderable getDebugData() = 0;
    virtual void clearDebugData() = 0;

protected:
    ~PhControllerManager() = default;
};

/// The manager and its controllers live in the memory of `allocator`. Null without one, and when it has no room.
PhControllerManager* createControllerManager(PhUserAllocator* allocator);

inline void releaseControllerManager(PhControllerManager& manager) {
    manager.release();
}

}  // namespace ph
